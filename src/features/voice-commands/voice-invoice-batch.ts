/*
 * Drafts the invoices for a set of jobs, shows and reads them out as one batch, and waits for one
 * answer, spoken or tapped. The batch waits in `voice._voiceBatch`, and `takeBatch` removes it, so
 * the first answer counts and a later one finds nothing. Before storing, the drafts are compared
 * with the jobs as they are now: a change starts the question over, otherwise each is stored and,
 * if that was the answer, those without a refusal are sent.
 */
import { guarded } from '#core/guard';
import { isFinished } from '#core/job-statuses';
import { counted, spaced } from '#core/text';
import type { Job } from '#core/types';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { offerByNow, takeOffered } from '#features/documents/offered-invoice';
import { swipeDone } from '#features/schedule/swipe-done';
import { _voiceSetStatus } from '#features/voice/voice-panel';
import type { BatchDraft, InvoiceBatch } from '#features/voice/voice-pending';
import { _voiceCanHearAnswers } from '#features/voice/voice-recogniser';
import { _voiceEndRound, _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _voiceMintToken } from '#features/voice/voice-token';
import { toast } from '#ui/message-bar';
import { show } from '#ui/tabs';
import { hearAnswer, saveOrDiscard, sendOr } from './voice-answer';
import {
  _voiceRenderBatchConfirm,
  offersSend,
  sendsSome,
  summaryOf,
  totalOf,
  wayOn,
} from './voice-batch-card';
import { billedByVoice } from './voice-commit';
import { refusalOf } from './voice-doc-checks';
import { sendConfirmed } from './voice-doc-sending';
import { type CardButton, endTake, leaveVoice, outcomeCard } from './voice-outcome';
import { checkAgain, showGone } from './voice-refusals';
import { askWhatIsCharged, spokenUnclear, unclearQuestions } from './voice-unclear-work';

/** The drafted invoices of a day: shown, and stored together on one answer, or not at all. */

const ANSWER_MS = 9000;

export async function confirmBatch(
  jobIds: readonly string[],
  sendReq: boolean,
  isOn: () => boolean,
): Promise<void> {
  // Others may have changed them since the last question.
  const jobs = jobIds.flatMap((id) => find('jobs', id) ?? []);
  // Passes on ids, not jobs, so that the next round reads the jobs afresh.
  const buildAnew = () => confirmAnew(jobIds, sendReq);
  const batch: InvoiceBatch = { drafts: draftsOf(jobs), sendReq };
  // No job gave an invoice, so there is no batch to confirm. The question about charges gets
  // `buildAnew` as its way back here.
  if (!batch.drafts.length) {
    askWhatIsCharged(jobs, buildAnew);
    return;
  }
  voice._voiceState = 'confirming';
  voice._voiceBatch = batch;
  // Cleared first and made anew only where something would be sent, so a batch that is only saved
  // never keeps the token of an earlier question.
  voice._voiceToken = null;
  if (sendsSome(batch)) _voiceMintToken();
  _voiceRenderBatchConfirm(batch, unclearQuestions(jobs, buildAnew), buttonsOf(batch));
  await _voiceSpeak(spaced(summaryOf(batch), spokenUnclear(jobs), wayOn(batch)));
  // A tap can end the round while the summary is still being spoken; then there is nothing left to
  // listen for.
  if (isOn()) await _voiceBatchListen(isOn);
}

/**
 * Opens a round with a check of its own, since `takeBatch` ends the old one before a commit gets
 * here.
 */
function confirmAnew(jobIds: readonly string[], sendReq: boolean): void {
  void _voiceRound((isOn) => confirmBatch(jobIds, sendReq, isOn));
}

export function draftsOf(jobs: readonly Job[]): BatchDraft[] {
  const drafts: BatchDraft[] = [];
  for (const job of jobs) {
    // None is stored yet: their places keep the numbers apart.
    const doc = buildInvoiceFromJob(job, drafts.length);
    // A job that gives no invoice uses up no number. With the second of three jobs left out, the
    // offsets passed are 0, 1 and 1 again.
    if (doc) drafts.push({ doc, markDone: !isFinished(job), refusal: refusalOf(doc) });
  }
  return drafts;
}

/**
 * With one of three drafts refused the button says "Send 2 of 3"; with none refused, just "Send".
 * Gold goes to sending where it's offered, otherwise to saving.
 */
function buttonsOf(batch: InvoiceBatch): CardButton[] {
  const { drafts } = batch;
  const sendable = drafts.filter(({ refusal }) => !refusal).length;
  const isSend = offersSend(batch);
  const save = drafts.length === 1 ? 'Save as draft' : 'Save all as drafts';
  const isAll = sendable === drafts.length;
  const send = isAll ? 'Send' : `Send ${sendable} of ${drafts.length}`;
  return [
    ...(isSend
      ? [{ label: send, press: () => _voiceBatchCommit(true), look: 'gold' } as const]
      : []),
    { label: save, press: () => _voiceBatchCommit(false), look: isSend ? undefined : 'gold' },
    { label: 'Cancel', press: voiceBatchDiscard },
  ];
}

/** Only the two words, or a tap, send anything: a plain yes is no answer where some would go. */
export async function _voiceBatchListen(isOn: () => boolean): Promise<void> {
  const batch = voice._voiceBatch;
  if (!batch) return;
  const isSend = sendsSome(batch);
  // Without a way to hear answers the card stays up and its buttons do the rest.
  if (!_voiceCanHearAnswers()) {
    _voiceSetStatus(isSend ? 'Tap Send or Save on the card' : 'Tap Save on the card');
    return;
  }
  const answer = await hearAnswer<'send' | 'save' | 'discard'>(
    {
      name: 'batch',
      window: ANSWER_MS,
      takes: isSend ? sendOr('save', 'discard') : saveOrDiscard(),
      token: 'send',
      again: wayOn(batch),
    },
    isOn,
  );
  // A tap may have settled the batch while this was listening; going on would only find it taken.
  if (!isOn()) return;
  if (answer === 'discard') voiceBatchDiscard();
  else if (answer) _voiceBatchCommit(answer === 'send');
  else {
    // No answer isn't a no: the batch stays in the session and the buttons still work.
    _voiceSetStatus('Tap Save or say the word when ready');
    await _voiceSpeak(`${counted(batch.drafts.length, 'invoice')} still to be saved.`);
  }
}

/** Whoever takes it ends the question: it's stored once, whatever is still heard. */
function takeBatch(): InvoiceBatch | null {
  const batch = voice._voiceBatch;
  voice._voiceBatch = null;
  _voiceEndRound();
  voice._voiceState = 'idle';
  // A second tap gets here empty-handed, and its caller stops at the null.
  if (!batch) toast('Nothing waiting');
  return batch;
}

function voiceBatchDiscard(): void {
  if (!takeBatch()) return;
  endTake(
    {
      outcome: 'batch-discarded',
      status: 'Cancelled — nothing invoiced',
      spoken: 'Cancelled. Nothing invoiced.',
    },
    outcomeCard('Batch cancelled — no invoices created.', []),
  );
}

function _voiceBatchCommit(isSend: boolean): void {
  const batch = takeBatch();
  if (!batch) return;
  const docs = batch.drafts.map(({ doc }) => doc);
  // One changed job sends the whole batch back before anything is stored, as the total that was
  // read out no longer holds. A job that is gone doesn't do that: it's left out further down.
  if (docs.some((doc) => offerByNow(doc).is === 'changed')) {
    checkAgain('That work');
    confirmAnew(
      docs.flatMap(({ jobId }) => jobId ?? []),
      batch.sendReq,
    );
    return;
  }
  const left: string[] = [];
  // Drafts that can't be stored drop out of `saved`, and their customers are named on the card.
  const saved = batch.drafts.flatMap((draft) => {
    const stored = store(draft);
    if (!stored) left.push(customerOf(draft.doc) || 'a client');
    return stored ?? [];
  });
  // Filtered after storing, because `store` may add a refusal that the draft didn't have.
  const sent = isSend ? saved.filter(({ refusal }) => !refusal) : [];
  if (!saved.length) {
    showGone('Those jobs have been invoiced already');
    return;
  }
  const invoices = counted(saved.length, 'invoice');
  const isSending = sent.length > 0;
  // Three saved with one refused gives 2 sending and 1 kept. Where nothing is sent it stays 0, as
  // the card's title already says that all are saved.
  const kept = isSending ? saved.length - sent.length : 0;
  endTake(
    {
      sending: isSending ? sendConfirmed(sent.map(({ doc }) => doc)) : undefined,
      outcome: isSending ? 'batch-invoiced-sent' : 'batch-invoiced',
      did: `batch:${saved.length}${isSending ? `/sent${sent.length}` : ''}`,
      status: isSending ? `${counted(sent.length, 'invoice')} sending` : `${invoices} saved`,
      spoken: isSending
        ? `${counted(sent.length, 'invoice')} sending, ${saved.length} saved.`
        : `${invoices} saved as ${saved.length === 1 ? 'draft' : 'drafts'}.`,
    },
    outcomeCard(
      isSending ? `${invoices} — ${sent.length} sending ✓` : `${invoices} saved ✓`,
      [
        `Total ${totalOf(saved.map(({ doc }) => doc))}`,
        kept ? `${kept} saved as draft${reasonOf(saved)}` : '',
        left.length ? `Invoiced or deleted meanwhile: ${left.join(', ')}` : '',
      ],
      [{ label: 'View invoices', press: () => leaveVoice(() => show('docs')) }],
    ),
  );
}

function reasonOf(saved: readonly BatchDraft[]): string {
  // The reason is given only if it's the same for all that were refused; mixed reasons give none.
  // `every` is true for an empty list too, but this is called only when at least one was kept
  // back.
  const refused = saved.filter(({ refusal }) => refusal);
  return refused.every(({ refusal }) => refusal === 'email') ? ' (no email)' : '';
}

/** Null when the job has been billed, or deleted, while the card was waiting. */
function store(draft: BatchDraft): BatchDraft | null {
  const { doc, markDone, refusal } = draft;
  const taken = takeOffered(doc);
  // Any other result leaves this job as it is, and the rest of the batch goes on.
  if (taken.is !== 'stored') return null;
  const { invoice } = taken;
  const jobId = doc.jobId ?? '';
  // The invoice is there by now: finishing the job offers no second one.
  if (markDone) guarded('finished job', () => swipeDone(jobId));
  billedByVoice(jobId);
  // A refusal that the card has shown stands. Only a draft without one is checked again, on the
  // invoice as it was stored.
  return { ...draft, doc: invoice, refusal: refusal ?? refusalOf(invoice) };
}
