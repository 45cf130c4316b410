import { isFinished } from '#core/job-statuses';
import type { Doc, Job } from '#core/types';
import { newDoc } from '#features/documents/doc-editor';
import { recipientOf } from '#features/documents/doc-recipient';
import { buildInvoiceFromJob, invoiceOfJob } from '#features/documents/invoice-from-job';
import type { VoiceFields } from '#features/voice/voice-intent';
import { _vlogEnd, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus, _voiceShowResult } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _voiceConfirmStart, voiceDiscardPending } from './voice-confirmation';
import { _voiceDocHasPhotos, _voiceDocHasUnpricedCrew, refusalOf } from './voice-doc-checks';
import { _voiceJobDesc } from './voice-labels';
import { giveUp, leaveVoice, outcomeCard } from './voice-outcome';
import { _voiceChoose } from './voice-pick-list';
import { _voiceResolveJobs } from './voice-records';

/** Makes the invoice of a job, which the confirmation then saves, or sends, and ends the job with. */
export function _voiceInvoiceJob(fields: VoiceFields, transcript: string): void | Promise<void> {
  const jobs = _voiceResolveJobs(fields, true).filter((job) => !invoiceOfJob(job.id));
  if (jobs.length) {
    return _voiceChoose(jobs, fields, _voiceJobDesc, (job) => _voiceConfirmInvJob(job, fields));
  }
  giveUp(
    { outcome: 'invjob-nomatch', status: 'No job to invoice', spoken: '' },
    transcript,
    'Couldn’t find a job to invoice matching that (jobs already invoiced don’t count). Your words are safe below.',
  );
}

function _voiceConfirmInvJob(job: Job, { sendIt }: VoiceFields): void {
  const invoice = buildInvoiceFromJob(job);
  if (!invoice) {
    offerEditor(job);
    return;
  }
  const isSendable = refusalOf(invoice) === null;
  const checks = checksOf(invoice, sendIt === true);
  voice._voicePendingKind = 'invjob';
  voice._voicePendingJob = invoice;
  voice._voicePendingChecks = checks;
  voice._voicePendingMeta = {
    jobId: job.id,
    sendIt: sendIt === true && isSendable,
    canSend: sendIt !== true && isSendable,
    markDone: !isFinished(job),
  };
  _vlogSet('checks', checks);
  _voiceConfirmStart();
}

/** Why it stays a draft, or where it goes. */
function checksOf(invoice: Doc, isAsked: boolean): string[] {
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
  if (isAsked && !refusal) {
    // Read on the card of what was confirmed.
    checks.push(`sending to ${recipientOf(invoice) || 'the property manager'}`);
    if (!_voiceDocHasPhotos(invoice)) checks.push('no photos attached');
  }
  return checks;
}

function offerEditor(job: Job): void {
  _vlogEnd('invjob-unbillable');
  voice._voiceState = 'idle';
  _voiceSetStatus('That job has nothing billable yet');
  const open = () => leaveVoice(() => newDoc('invoice', job.id));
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
