/*
 * Finds the job that was meant, builds its invoice and leaves it in the shared voice session for
 * the confirmation card, together with its warnings and what may be done with it. Nothing is
 * stored here. If no invoice can be built, the user is led to the editor or asked what is charged.
 * Answers come back through `confirmAnew`, which looks the job up again and rebuilds the invoice
 * from its present state.
 */
import { isOpen } from '#core/job-account';
import { isBilled, isFinished } from '#core/job-statuses';
import type { Doc, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { find } from '#data/records';
import { writeInvoice } from '#features/documents/doc-lifecycle';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { unclearWork } from '#features/documents/unclear-work';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _vlogEnd, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { nothing, type Paintable } from '#ui/paint';
import { _voiceConfirmStart, voiceDiscardPending } from './voice-confirmation';
import { _voiceDocHasUnpricedCrew, refusalOf } from './voice-doc-checks';
import { _voiceJobDesc } from './voice-labels';
import { giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveJobs } from './voice-records';
import { askWhatIsCharged, unclearQuestions } from './voice-unclear-work';

/** Whether the invoice on the card is to be sent: it's built anew after each answer. */
let isSendAsked = false;

/** Makes the invoice of a job, which the confirmation then saves, or sends, and ends the job with. */
export function _voiceInvoiceJob(fields: VoiceFields, transcript: string): void | Promise<void> {
  const jobs = _voiceResolveJobs(fields, isUnbilled);
  if (jobs.length) {
    return _voiceChoose(jobs, fields, _voiceJobDesc, (job) => {
      // Kept outside the pending invoice because `confirmAnew` gets only a job id and would
      // otherwise lose the wish to send.
      isSendAsked = fields.sendIt === true;
      _voiceConfirmInvJob(job);
    });
  }
  giveUp(
    { outcome: 'invjob-nomatch', status: 'No job to invoice' },
    transcript,
    'Couldn’t find a job to invoice matching that (jobs already invoiced don’t count). Your words are safe below.',
  );
}

/** Billed jobs get new work; others may have nothing yet, and an invoice that is written by hand. */
function isUnbilled(job: Job): boolean {
  const account = accountOf(job);
  // A job that was never billed passes even with nothing to charge, which is how it reaches
  // `offerEditor`. Once it has an invoice, only an open account lets it through.
  const isNew = !isBilled(job) && !account.invoices.length;
  return job.status !== 'cancelled' && (isOpen(account) || isNew);
}

function _voiceConfirmInvJob(job: Job): void {
  const invoice = buildInvoiceFromJob(job);
  if (!invoice) {
    // Empty means neither pieces to bill nor work with an unclear charge. If something is merely
    // unclear, an answer can still lead to an invoice, so it's asked for.
    const isEmpty = !accountOf(job).pieces.length && !unclearWork(job).length;
    if (isEmpty) offerEditor(job);
    else askWhatIsCharged([job], () => confirmAnew(job.id));
    return;
  }
  const isSendable = refusalOf(invoice) === null;
  const checks = checksOf(invoice, isSendAsked);
  // All the pending fields are set before `_voiceConfirmStart`, which is handed nothing and has to
  // find them in the session.
  voice._voicePendingKind = 'invjob';
  voice._voicePendingJob = invoice;
  voice._voicePendingChecks = checks;
  // `sendIt` and `canSend` are never both true: a sendable invoice has the first if sending was
  // asked for and the second if not. A refused one has neither and can only be saved.
  voice._voicePendingMeta = {
    jobId: job.id,
    sendIt: isSendAsked && isSendable,
    canSend: !isSendAsked && isSendable,
    markDone: !isFinished(job),
  };
  _vlogSet('checks', checks);
  _voiceConfirmStart();
}

/** What the card asks beside the invoice that waits on it. */
export function questionsOfInvoice({ jobId }: Doc): Paintable {
  const job = find('jobs', jobId);
  return job ? unclearQuestions([job], () => confirmAnew(job.id)) : nothing;
}

/** After an answer, or a change from elsewhere. */
export function confirmAnew(jobId: string): void {
  // The job may have been removed while the card waited; then the pending invoice is dropped with
  // it.
  const job = find('jobs', jobId);
  if (job) _voiceConfirmInvJob(job);
  else voiceDiscardPending();
}

/** Why it stays a draft. */
function checksOf(invoice: Doc, isAsked: boolean): string[] {
  // The crew warning is given even if nobody asked to send, the other two only if sending was
  // asked for. It also takes the place of the one about a zero total.
  const refusal = refusalOf(invoice);
  const checks: string[] = [];
  if (isAsked && refusal === 'email') {
    checks.push('no email on file — saving as a draft instead of sending');
  }
  if (_voiceDocHasUnpricedCrew(invoice)) {
    checks.push('a crew-added line still needs a price — saving as a draft');
  } else if (isAsked && refusal === 'zero') {
    checks.push('it totals $0.00 — saving as a draft instead of sending');
  }
  return checks;
}

/**
 * Ends the attempt before the card appears: the session is idle and no invoice is pending from
 * here, so the card's buttons only open the editor or discard.
 */
function offerEditor(job: Job): void {
  _vlogEnd('invjob-unbillable');
  voice._voiceState = 'idle';
  _voiceSetStatus('That job has nothing billable yet');
  const open = () => leaveVoice(() => writeInvoice(job));
  _voiceShowResult(
    outcomeCard(
      'Nothing to bill yet',
      [
        `${_voiceJobDesc(job)} has no price, lines, or approved quote to bill from — open the invoice editor to build it by hand.`,
      ],
      [
        { label: 'Open the invoice editor', press: open, look: 'gold' },
        { label: 'Cancel', press: voiceDiscardPending },
      ],
    ),
  );
}
