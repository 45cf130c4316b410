/*
 * Turns the drafted invoices of one batch into a card and into the sentences that go with it,
 * without changing the batch. Whether a draft goes out is decided in one place, from the batch's
 * send request and the draft's own refusal, and the badges, the question and the spoken hint
 * follow from that. Whether answers can be heard is the other input: it decides if the wording
 * asks for speech or points to the buttons.
 */
import { docTotal, dollars } from '#core/money';
import { counted } from '#core/text';
import type { Doc } from '#core/types';
import { customerOf } from '#data/names';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import type { BatchDraft, InvoiceBatch } from '#features/voice/voice-pending';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import { badge, listRow, voiceList } from './voice-list';
import { type CardButton, cardButtons } from './voice-outcome';
import { tokenBlock, tokenWords } from './voice-token-block';

/** What is shown and said of the drafted invoices of a day, before somebody has answered. */

export function sendsSome(batch: InvoiceBatch): boolean {
  return batch.drafts.some((draft) => willSend(batch, draft));
}

/** Where no answer can be heard, the card decides about sending, too. */
export function offersSend(batch: InvoiceBatch): boolean {
  const isSendable = batch.drafts.some(({ refusal }) => !refusal);
  // Without a send request, two drafts of which one is refused still leave something sendable, so
  // sending is offered if no answer can be heard. Where one can be heard, the same batch is
  // offered for saving only.
  return sendsSome(batch) || (isSendable && !_voiceCanHearAnswers());
}

/**
 * A refusal outweighs the request: with sendReq set and a refusal of 'email' the draft is kept
 * back.
 */
function willSend({ sendReq }: InvoiceBatch, { refusal }: BatchDraft): boolean {
  return sendReq && !refusal;
}

export function summaryOf({ drafts }: InvoiceBatch): string {
  const unfinished = drafts.filter(({ markDone }) => markDone).length;
  const jobs = unfinished ? `, ${counted(unfinished, 'job')} to mark done` : '';
  const total = totalOf(drafts.map(({ doc }) => doc));
  return `${counted(drafts.length, 'invoice')} drafted${jobs}. Total ${total}.`;
}

/**
 * Sending is asked for with the token words, while saving takes a plain yes.
 */
export function wayOn(batch: InvoiceBatch): string {
  if (!_voiceCanHearAnswers()) {
    const way = offersSend(batch) ? 'send or save' : 'save';
    return sendsSome(batch)
      ? `Tap ${way} on the card.`
      : `Nothing sent yet — tap ${way} on the card.`;
  }
  if (sendsSome(batch)) {
    return `Say ${tokenWords()} to send ${whichGo(batch, 'the')}, or save them as drafts.`;
  }
  const these = batch.drafts.length === 1 ? 'it as draft' : 'them as drafts';
  return `Nothing sent yet — say yes to save ${these}.`;
}

/** "them all", or "the 2" when others stay behind. */
function whichGo(batch: InvoiceBatch, some: string): string {
  const count = batch.drafts.length;
  const going = batch.drafts.filter((draft) => willSend(batch, draft)).length;
  // Of three drafts with one refused, two go: “the 2” in the hint, “these 2” on the card. Callers
  // check sendsSome first, so a count of zero isn't worded here.
  if (going === count) return count === 1 ? 'it' : 'them all';
  return going === 1 ? 'one of them' : `${some} ${going}`;
}

export function totalOf(docs: readonly Doc[]): string {
  return dollars(docs.reduce((sum, doc) => sum + docTotal(doc), 0));
}

export function _voiceRenderBatchConfirm(
  batch: InvoiceBatch,
  unclear: Paintable,
  buttons: readonly CardButton[],
): void {
  const { drafts } = batch;
  const total = totalOf(drafts.map(({ doc }) => doc));
  _voiceSetStatus(`${drafts.length} drafted — ${total}`);
  // The notices about kept-back drafts depend on sendReq: if nobody asked to send, a refusal shows
  // just as a badge on its row.
  _voiceShowResult(
    voiceList(
      `${counted(drafts.length, 'invoice')} drafted — ${total}`,
      drafts.map((draft) => draftRow(draft, willSend(batch, draft))),
      html`${batch.sendReq ? keptBack(drafts) : nothing} ${unclear} ${questionOf(batch)}
      ${cardButtons(buttons)}`,
    ),
  );
}

/**
 * Two refusals share one badge; the notices in keptBack tell them apart.
 */
const REFUSED = { email: 'NO EMAIL', crew: 'NO PRICE', zero: 'NO PRICE' };

function draftRow({ doc, markDone, refusal }: BatchDraft, isSent: boolean): TemplateResult {
  return listRow({
    title: html`${customerOf(doc) || 'Client'} <span class="soft">${doc.number}</span>`,
    line: doc.description,
    side: html`${totalOf([doc])} ${markDone ? badge('+DONE', 'green') : nothing}
    ${isSent ? badge('SEND', 'gold') : nothing}
    ${refusal ? badge(REFUSED[refusal], 'orange') : nothing}`,
  });
}

/** Whatever was to be sent and can't be is named: nobody may think that it went out. */
function keptBack(drafts: readonly BatchDraft[]): TemplateResult[] {
  const reasons = [
    ['email', 'No email on file for'],
    ['crew', 'Crew-added line needs pricing for'],
    ['zero', 'Nothing to pay yet for'],
  ] as const;
  // A reason that fits no draft yields an empty array, which flatMap drops, so no empty notice
  // appears. Two drafts without an email share one notice and read “saved as drafts”.
  return reasons.flatMap(([reason, text]) => {
    const names = drafts
      .filter(({ refusal }) => refusal === reason)
      .map(({ doc }) => customerOf(doc) || 'a client');
    const saved = names.length === 1 ? 'saved as a draft' : 'saved as drafts';
    return names.length
      ? html`<p class="notice orange">
          ${text} ${names.join(', ')} — ${saved} instead of sending.
        </p>`
      : [];
  });
}

function questionOf(batch: InvoiceBatch): Paintable {
  if (sendsSome(batch)) {
    return tokenBlock(
      `Say this to send ${whichGo(batch, 'these')}`,
      '… or just save them as drafts below',
    );
  }
  const count = batch.drafts.length;
  const these = count === 1 ? 'this draft' : `these ${count} drafts`;
  const how = _voiceCanHearAnswers()
    ? `Say “yes” to save ${these}, or “no” to discard`
    : `Tap below to ${offersSend(batch) ? 'send or save' : 'save'} ${these}, or Cancel`;
  return html`<div class="voice-question">
    <p>Nothing sent yet.</p>
    <p>${how}</p>
  </div>`;
}
