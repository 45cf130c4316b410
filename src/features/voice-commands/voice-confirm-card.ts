/*
 * Draws the card for the record waiting in the voice session: heading, lines, the question to
 * answer and the buttons. It reads the pending kind, the send decision and the slot offer afresh
 * at each drawing, so a change to them shows only once the card is rendered again. The same
 * predicates from the confirm buttons choose the heading, the hint and the button labels, which
 * keeps the wording in step with what a tap does. Documents and jobs get separate line builders,
 * and both pass their lines through one helper that drops the empty ones.
 */
import { fmtDate, fmtTime, jobEnd } from '#core/days';
import { docTotal, dollars, hasGst } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { geoTravelLabel } from '#features/places/travel-estimate';
import { _voiceShowResult, enableMic } from '#features/voice/voice-panel';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { voice } from '#features/voice/voice-session';
import { html, nothing, type Paintable, type TemplateResult } from '#ui/paint';
import {
  _voiceCanSendUndecided,
  _voiceIsSendAction,
  canFindAnother,
  canKeepAsDraft,
  voiceConfirmSave,
  voiceConfirmSendNow,
  voiceReadAgain,
  voiceSaveDraft,
  voiceSlotAnother,
} from './voice-confirm-buttons';
import { confirmVerb, voiceDiscardPending } from './voice-confirmation';
import { isDoc } from './voice-doc-checks';
import { questionsOfInvoice } from './voice-invoice-job';
import { ownerQuestions } from './voice-invoice-owner';
import { _voiceJobDesc } from './voice-labels';
import { quantityOf } from './voice-read-back';
import { currentSlot } from './voice-slot-words';
import { spokenFrequency } from './voice-times';
import { tokenBlock } from './voice-token-block';

/** A line of a card; what is missing takes none. */
export type CardRow = Paintable | false | undefined;

/** What waits to be confirmed, as it would be saved or sent, and the buttons to do so. */
export function _voiceRenderConfirmCard(): void {
  const record = voice._voicePendingJob;
  if (!record) return;
  _voiceShowResult(
    html`<div class="card voice-card">
        <h2 class="card-title">${heading()}</h2>
        ${isDoc(record) ? html`${docLines(record)} ${openQuestions(record)}` : jobLines(record)}
        ${question()}
      </div>
      ${buttons()}`,
  );
  enableMic();
}

/** What only a person can tell of an invoice; no answer leaves it open. */
function openQuestions(doc: Doc): Paintable {
  // An invoice made from a job and a freshly dictated document have different questions; a stored
  // document about to be sent has none.
  const { _voicePendingKind: kind } = voice;
  if (kind === 'invjob') return questionsOfInvoice(doc);
  return kind === 'doc' ? ownerQuestions(doc) : nothing;
}

function heading(): string {
  if (_voiceIsSendAction()) return 'Ready to send';
  return voice._voicePendingKind === 'jobdone' ? 'Ready to mark done' : 'Ready to save';
}

function docLines(doc: Doc): TemplateResult {
  const { _voicePendingKind: kind, _voicePendingMeta: meta } = voice;
  const customer = customerOf(doc);
  const job = find('jobs', doc.jobId);
  // Kinds without an entry fall back to number and type, such as "QT-007 — quote".
  const titles: Partial<Record<typeof kind, Paintable>> = {
    invjob: html`<b>Invoice from job — ${doc.number}</b>`,
    send: html`<b>Send ${doc.type} ${doc.number}</b>`,
  };
  return rows([
    titles[kind] ?? `${doc.number} — ${doc.type}`,
    kind === 'send' && customer ? `To: ${customer}` : customer,
    kind === 'doc' && doc.siteAddress,
    kind === 'doc' && job && `For the job: ${_voiceJobDesc(job)}`,
    ...itemRows(doc, kind === 'doc'),
    kind === 'invjob' && meta?.markDone && 'Job will be marked done',
    kind !== 'send' && meta?.sendIt && 'Sends after you confirm',
  ]);
}

/** The lines of a document and their total. */
export function itemRows(doc: Doc, asksForPrices = false): CardRow[] {
  // The amount is the price of one, not multiplied: quantity 3 at a price of 50 shows "3 × "
  // before the amount for 50, and quantity 1 shows the amount alone. A price of 0 or less turns
  // into "price?" only where prices are asked for; elsewhere it is printed as an amount.
  const items = (doc.items ?? []).map((line) => {
    const quantity = quantityOf(line);
    const price = toNumber(line.price);
    const isMissing = asksForPrices && price <= 0;
    const amount = isMissing ? html`<span class="voice-warning">price?</span>` : dollars(price);
    return html`${line.desc} — ${quantity === 1 ? '' : `${quantity} × `}${amount}`;
  });
  return [...items, html`<b>Total ${totalOf(doc)}</b>`];
}

export function totalOf(doc: Doc): string {
  return `${dollars(docTotal(doc))}${hasGst(doc) ? ' inc. GST' : ''}`;
}

function jobLines(job: Job): TemplateResult {
  const customer = customerOf(job);
  if (voice._voicePendingKind === 'jobdone') {
    const when = `${fmtDate(job.date)}${job.time ? ` ${fmtTime(job.time)}` : ''}`;
    return rows([
      html`<b>Mark as done</b>`,
      customer && html`<b>${customer}</b>`,
      `${job.type || 'Job'} — ${when}`,
      job.address,
    ]);
  }
  // The end is shown only behind a start time; a job without a time shows just its date.
  const end = jobEnd(job);
  const price = toNumber(job.price);
  return rows([
    `${fmtDate(job.date)}${job.time ? ` — ${fmtTime(job.time)}${end && ` → ${fmtTime(end)}`}` : ''}`,
    customer,
    job.type,
    price > 0 && dollars(price),
    job.seriesFreq && `Repeats every ${spokenFrequency(job.seriesFreq)}`,
    job.address,
    ...slotStory(),
  ]);
}

/** Why the job stands where it does. */
function slotStory(): CardRow[] {
  const offer = voice._voiceSlotCtx;
  const slot = currentSlot();
  if (offer?.kind !== 'job' || !slot) return [];
  const { beforeName, afterName, inMins, homeMins, outMins } = slot;
  // Minutes are compared with undefined, not tested for truth, so a drive of 0 minutes still gets
  // its label. The legs before and after also need a name to refer to; the one from home doesn't.
  const drives = [
    beforeName && inMins !== undefined && `${geoTravelLabel(inMins)} from ${beforeName}`,
    homeMins !== undefined && `${geoTravelLabel(homeMins)} from home`,
    afterName && outMins !== undefined && `${geoTravelLabel(outMins)} on to ${afterName}`,
  ].filter(Boolean);
  const wanted = fmtTime(offer.wantedTime) || 'That time';
  // The index counts from 0, so idx 0 in a list of three reads "Slot 1 of 3 found". A single
  // opening gets no count, and canFindAnother offers no button for it either.
  return [
    offer.clashName &&
      html`<span class="voice-warning">${wanted} was taken by ${offer.clashName} — moved</span>`,
    drives.length > 0 && html`<span class="soft">🚗 ${drives.join(' · ')}</span>`,
    offer.list.length > 1 &&
      html`<span class="soft">Slot ${offer.idx + 1} of ${offer.list.length} found</span>`,
  ];
}

export function rows(lines: readonly CardRow[]): TemplateResult {
  return html`${lines.map((line) => (line ? html`<p class="card-line">${line}</p>` : nothing))}`;
}

function question(): Paintable {
  // A token means that two words have to be said, so the yes-or-no hint must not appear with it.
  // The draft hint is added only when the draft button is there too.
  if (voice._voiceToken) {
    return tokenBlock(
      _voiceIsSendAction() ? 'Say this to send' : 'Say this to send it',
      canKeepAsDraft() ? '… or Save as a draft below' : '',
    );
  }
  const verb = confirmVerb();
  return html`<p class="voice-question">
    ${
      _voiceCanHearAnswers()
        ? `Say “yes” to ${verb}, or “no” to discard`
        : `Tap below to ${verb}, or Discard`
    }
  </p>`;
}

function buttons(): TemplateResult {
  // With a draft possible, the gold button goes through voiceConfirmSendNow, which sets sendIt and
  // stops at an unpriced crew line. Otherwise it commits the record with the decision it already
  // carries. A stored document being sent gets no draft button, because canKeepAsDraft excludes
  // the kind 'send'.
  return html`<div class="voice-buttons" id="voice-manual-save">
      ${
        canKeepAsDraft()
          ? html`<button type="button" class="btn gold" @click=${voiceConfirmSendNow}>
                ${saveLabel()}
              </button>
              <button type="button" class="btn" @click=${voiceSaveDraft}>Save as draft</button>`
          : html`<button type="button" class="btn gold wide" @click=${voiceConfirmSave}>
              ${saveLabel()}
            </button>`
      }
    </div>
    <div class="voice-buttons">
      ${
        canFindAnother()
          ? html`<button type="button" class="btn wide" @click=${voiceSlotAnother}>
              Find another slot
            </button>`
          : nothing
      }
      <button type="button" class="btn" @click=${voiceReadAgain}>Read it again</button>
      <button type="button" class="btn danger" @click=${voiceDiscardPending}>Discard</button>
    </div>`;
}

function saveLabel(): string {
  if (voice._voicePendingKind === 'jobdone') return 'Mark Done';
  if (_voiceCanSendUndecided()) return 'Send now';
  return _voiceIsSendAction() ? 'Send Now' : 'Save';
}
