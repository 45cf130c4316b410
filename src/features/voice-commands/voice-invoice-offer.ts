/*
 * Builds the invoice of a job that was just marked done and offers to send it, save it as a draft
 * or leave it. The invoice waits in `voice._voiceMarkDoneInv`, and the first tap or spoken answer
 * takes it from there, so a later one finds nothing. If it can't be stored as it was offered, the
 * user is told and can get a new offer. Sending by voice takes the spoken token, while an invoice
 * with an unpriced crew line or a zero total gets neither a token nor a send button.
 */
import { docTotal } from '#core/money';
import { spaced } from '#core/text';
import type { Doc, Job } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { recipientOf } from '#features/documents/doc-recipient';
import { viewDoc } from '#features/documents/doc-viewer';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { takeOffered } from '#features/documents/offered-invoice';
import { emailWithPDF } from '#features/documents/send-document';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceEndRound, _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceMintToken } from '#features/voice/voice-token';
import { _wakeRearmNow } from '#features/voice/wake-capture';
import { toast } from '#ui/message-bar';
import { html } from '#ui/paint';
import { hearAnswer, sendOr } from './voice-answer';
import { billedByVoice } from './voice-commit';
import { type CardRow, totalOf } from './voice-confirm-card';
import { type Refusal, refusalOf } from './voice-doc-checks';
import { sendConfirmed } from './voice-doc-sending';
import { type CardButton, endTake, leaveVoice, outcomeCard } from './voice-outcome';
import { showLapse } from './voice-refusals';
import { _voiceSpokenMoney } from './voice-times';
import { tokenBlock, tokenWords } from './voice-token-block';
import { askWhatIsCharged, spokenUnclear, unclearQuestions } from './voice-unclear-work';

/** Offers the invoice of a job that has just been marked done by voice. Only the job is done yet. */

const ANSWER_MS = 9000;

/** `isAnew` after an answer, or a change from elsewhere: whoever only listens has to hear what it comes to. */
export function _voiceMarkDonePostInvoice(jobId: string, isAnew = false): void {
  const job = find('jobs', jobId);
  const invoice = buildInvoiceFromJob(job);
  // There is a job but no invoice for it yet, so what is charged has to be settled first. Each
  // answer runs this function again with `isAnew`, which makes the new total part of what is
  // spoken.
  if (job && !invoice) {
    askWhatIsCharged([job], () => _voiceMarkDonePostInvoice(jobId, true), ['Job’s done.']);
    return;
  }
  // A job without an invoice has returned above, so this is the case of a job that is gone: the
  // round ends and the wake listening is set up again.
  if (!job || !invoice) {
    _voiceEndRound();
    voice._voiceState = 'idle';
    _wakeRearmNow();
    return;
  }
  void _voiceRound(async (isOn) => {
    const refusal = refusalOf(invoice);
    voice._voiceMarkDoneInv = invoice;
    voice._voiceState = 'confirming';
    // A token from an earlier card must not fit this offer. `offerToSend` mints a new one;
    // `offerDraft` leaves it null.
    voice._voiceToken = null;
    // A missing email address doesn't lead to `offerDraft`: such an invoice is complete, and Send
    // then saves it and shows it instead of mailing it.
    if (refusal === 'crew' || refusal === 'zero') await offerDraft(job, invoice, refusal);
    else await offerToSend(job, invoice, isAnew, isOn);
  });
}

/**
 * Has no send button and doesn't listen afterwards; the draft and "No invoice" buttons are the
 * ways on.
 */
async function offerDraft(job: Job, invoice: Doc, refusal: Refusal): Promise<void> {
  const isCrew = refusal === 'crew';
  _voiceSetStatus(isCrew ? 'Job done — price the crew line' : 'Job done — price the invoice');
  showOffer(job, [
    isCrew
      ? `A crew-added line on ${invoice.number} still needs a price. It can be saved as a draft, but it cannot be sent yet.`
      : `${invoice.number} totals $0.00. It can be saved as a draft, but it cannot be sent yet.`,
  ]);
  await _voiceSpeak(
    spaced(
      'Job done.',
      spokenUnclear([job]),
      isCrew
        ? 'A crew-added line still needs a price, so the invoice cannot be sent yet.'
        : 'The invoice has no price yet, so it cannot be sent.',
    ),
  );
}

async function offerToSend(
  job: Job,
  invoice: Doc,
  isAnew: boolean,
  isOn: () => boolean,
): Promise<void> {
  // Minted before the card and the spoken hint are made, since both tell the user the words to
  // say.
  _voiceMintToken();
  _voiceSetStatus('Job done — send the invoice?');
  showOffer(
    job,
    [
      `Invoice ${invoice.number} — ${customerOf(invoice) || 'client'}`,
      html`<b>${totalOf(invoice)}</b>`,
    ],
    [{ label: 'Send invoice', press: () => _voiceMarkDoneInvCommit(true), look: 'gold' }],
  );
  const who = recipientOf(invoice).split('@')[0] || 'the client';
  const way = _voiceCanHearAnswers()
    ? `Want me to send the invoice to ${who}? ${wayOn()}`
    : `Tap send on the card to invoice ${who}, or leave it as a draft.`;
  const lead = isAnew ? `It comes to ${_voiceSpokenMoney(docTotal(invoice))} now.` : 'Job’s done.';
  await _voiceSpeak(spaced(lead, spokenUnclear([job]), way));
  // The offer can be tapped away while it's still being spoken; then there is nothing left to
  // listen for.
  if (isOn()) await _voiceMarkDoneInvListen(isOn);
}

function wayOn(how = ''): string {
  return `Say ${tokenWords()} to send it${how}, or save it as a draft.`;
}

/**
 * The buttons to save a draft and to make no invoice are on every offer; `send` comes before them
 * where sending is possible. An answer to an unclear charge rebuilds the whole offer.
 */
function showOffer(job: Job, lines: readonly CardRow[], send: readonly CardButton[] = []): void {
  const buttons: CardButton[] = [
    ...send,
    { label: 'Save invoice as draft', press: () => _voiceMarkDoneInvCommit(false) },
    { label: 'No invoice', press: voiceMarkDoneNoInv },
  ];
  const words = tokenBlock('Say this to send it', '… or save it as a draft below');
  const unclear = unclearQuestions([job], () => _voiceMarkDonePostInvoice(job.id, true));
  _voiceShowResult(outcomeCard('Job marked done ✓', lines, buttons, html`${unclear} ${words}`));
}

/** A plain yes is no answer: only the two words, or a tap, send it. */
export async function _voiceMarkDoneInvListen(isOn: () => boolean): Promise<void> {
  // Without a token or a way to hear, the status line points to the buttons that can still be
  // used.
  if (!voice._voiceToken || !_voiceCanHearAnswers()) {
    _voiceSetStatus(voice._voiceToken ? 'Tap Send or Save on the card' : 'Tap Save on the card');
    return;
  }
  const answer = await hearAnswer<'send' | 'draft' | 'none'>(
    {
      name: 'md-inv',
      window: ANSWER_MS,
      takes: sendOr('draft', 'none'),
      token: 'send',
      again: wayOn(' as it is'),
    },
    isOn,
  );
  // A tap may have settled the offer while the answer was awaited, and acting on it now would take
  // the offer a second time.
  if (!isOn()) return;
  if (answer === 'none') voiceMarkDoneNoInv();
  else if (answer) _voiceMarkDoneInvCommit(answer === 'send');
  else {
    // Neither the invoice nor the round is touched after silence or an unclear answer, so the
    // buttons keep working.
    _voiceSetStatus('Tap Save or say the token when ready');
    await _voiceSpeak('The invoice still waits.');
  }
}

/** Whoever takes it ends the question: it's stored once, whatever is still heard. */
function takeOffer(): Doc | null {
  // Read and cleared in one go, before anything else can run. A double tap on Send gets the
  // invoice once, then null and the message.
  const invoice = voice._voiceMarkDoneInv;
  voice._voiceMarkDoneInv = null;
  _voiceEndRound();
  voice._voiceState = 'idle';
  if (!invoice) toast('Nothing waiting');
  return invoice;
}

function _voiceMarkDoneInvCommit(isSend: boolean): void {
  const offered = takeOffer();
  if (!offered) return;
  const jobId = offered.jobId ?? '';
  const taken = takeOffered(offered);
  // Anything but `stored` means no invoice was made. If the price went from $100 to $400 while the
  // card waited, the callback offers it again at $400, and that needs its own go-ahead.
  if (taken.is !== 'stored') {
    showLapse(taken, () => _voiceMarkDonePostInvoice(jobId, true));
    return;
  }
  const { invoice } = taken;
  billedByVoice(jobId);
  // Takes the id of the stored invoice, not that of the job.
  voice._voiceSavedJobId = invoice.id;
  voice._voicePendingKindLast = 'invjob';
  // Judged again on the stored invoice. Only without a refusal is it said to be sending; otherwise
  // a wish to send ends as "Saved as a draft."
  const refusal = refusalOf(invoice);
  if (isSend && refusal === 'crew') toast('Price the crew-added line before sending');
  const isSending = isSend && !refusal;
  endTake(
    {
      sending: isSending ? sendConfirmed([invoice]) : undefined,
      outcome: isSending ? 'md-invoiced-sent' : 'md-invoiced-draft',
      status: isSending ? 'Invoice sending' : 'Invoice saved as draft',
      spoken: isSending ? 'Invoice sending.' : 'Saved as a draft.',
    },
    outcomeCard(
      `Invoice ${invoice.number} ${isSending ? 'sending' : 'saved'} ✓`,
      [`${customerOf(invoice)} — ${totalOf(invoice)}`],
      [{ label: 'View invoice', press: () => leaveVoice(() => viewDoc(invoice.id)) }],
    ),
  );
  // Without an address it's shown instead, to be shared or printed.
  if (isSend && refusal === 'email') void emailWithPDF(invoice.id, true);
}

function voiceMarkDoneNoInv(): void {
  // Only the offer is dropped. The job was marked done before it was made and stays so.
  if (!takeOffer()) return;
  endTake(
    {
      outcome: 'md-no-invoice',
      status: 'Job done — no invoice',
      spoken: 'No worries, job’s done.',
    },
    outcomeCard('Job marked done — no invoice created.', []),
  );
}
