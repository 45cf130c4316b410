import { guarded } from '#core/guard';
import { isClosed, isFinished } from '#core/job-statuses';
import type { Doc, Job } from '#core/types';
import { logChanges } from '#data/change-log';
import { find, put } from '#data/records';
import { autoInvoice } from '#features/documents/auto-invoice';
import { recipientOf } from '#features/documents/doc-recipient';
import { endBilledJob, otherInvoiceFor } from '#features/documents/job-billing';
import { storeOffered } from '#features/documents/store-document';
import { geoStampJob } from '#features/places/geocoding';
import { swipeDone } from '#features/schedule/swipe-done';
import { _vlogEnd } from '#features/voice/voice-log';
import { _voiceShowResult } from '#features/voice/voice-panel';
import type { SendDecision } from '#features/voice/voice-pending';
import { voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { nothing } from '#ui/paint';
import { hasWorkChanged } from './voice-changed-work';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceDocHasPhotos, isDoc, refusalOf } from './voice-doc-checks';
import { sendConfirmed } from './voice-doc-sending';
import { confirmAnew } from './voice-invoice-job';
import { _voiceMarkDonePostInvoice } from './voice-invoice-offer';
import { _voiceDocReadbackText } from './voice-read-back';
import { showGone, showRefusal } from './voice-refusals';
import { _voiceShowSavedCard } from './voice-saved-card';
import { hasWorkToBill } from './voice-unclear-work';

const NO_JOB = 'That job isn’t there any more';

/**
 * The one place where what was confirmed by voice is saved, sent or finished. Where a document is on
 * its way to the customer it answers with the end of that: whether it has left.
 */
export function _voiceCommitJob(): Promise<boolean> | null {
  const {
    _voicePendingJob: record,
    _voicePendingKind: kind,
    _voicePendingMeta: meta,
    _voicePendingChecks: checks,
  } = voice;
  if (!record) return null;
  Object.assign(voice, {
    _voicePendingJob: null,
    _voicePendingMeta: null,
    _voicePendingChecks: null,
    _voiceSlotCtx: null,
    _voicePendingKindLast: kind,
  });
  if (!isDoc(record)) {
    const saved = kind === 'jobdone' ? finishJob(record) : saveJob(record);
    if (saved) showSaved(saved, checks);
    return null;
  }
  if (kind === 'send') return sendStored(record, checks);
  return saveDoc(record, meta ?? {}, checks);
}

/** Says, in place of any closing word, why nothing was done. */
function refuse(reason: string): null {
  voice._voiceSkipSayWord = true;
  showGone(reason);
  return null;
}

function showSaved(record: Job | Doc, checks: readonly string[] | null, isSending?: boolean): void {
  voice._voiceSavedJobId = record.id;
  _voiceShowSavedCard(record, checks ?? [], isSending);
}

function saveJob(job: Job): Job {
  const saved = logChanges(null, { ...job }, []);
  put('jobs', saved);
  // The next search for a slot measures the drive from here.
  guarded('job coordinates', () => geoStampJob(job.id));
  _vlogEnd('saved-job');
  return find('jobs', job.id) ?? saved;
}

/** Null when something else has the screen now. */
function finishJob({ id }: Job): Job | null {
  const job = find('jobs', id);
  if (!job || isClosed(job)) {
    refuse(job ? `That job is already ${job.status}` : NO_JOB);
    return null;
  }
  const offersInvoice = hasWorkToBill(job);
  autoInvoice._suppressAutoInvOnce = offersInvoice;
  swipeDone(id);
  _vlogEnd('marked-done');
  if (!offersInvoice) return find('jobs', id) ?? job;
  voice._voiceSkipSayWord = true;
  _voiceMarkDonePostInvoice(id);
  return null;
}

function sendStored(confirmed: Doc, checks: readonly string[] | null): Promise<boolean> | null {
  const doc = find('docs', confirmed.id);
  if (!doc) return refuse(`${confirmed.number} isn’t there any more`);
  const refusal = refusalOf(doc);
  if (refusal) {
    voice._voiceSkipSayWord = true;
    showRefusal(doc, refusal);
    return null;
  }
  if (_voiceDocReadbackText(doc) !== _voiceDocReadbackText(confirmed)) {
    // Nobody has agreed to send what it says by now.
    voice._voiceSkipSayWord = true;
    toast(`${doc.number} has just been changed — check it again`);
    voice._voicePendingJob = doc;
    // With new buttons: the second half of a double click must not press them.
    _voiceShowResult(nothing);
    _voiceConfirmStart();
    return null;
  }
  const sending = sendConfirmed([doc]);
  _vlogEnd('sent');
  showSaved(doc, checks);
  return sending;
}

function saveDoc(
  doc: Doc,
  meta: SendDecision,
  checks: readonly string[] | null,
): Promise<boolean> | null {
  const isOfJob = voice._voicePendingKindLast === 'invjob';
  const { jobId } = doc;
  if (jobId && !find('jobs', jobId)) return refuse(NO_JOB);
  // Somebody else has billed it while the card was waiting.
  if (jobId && otherInvoiceFor(doc)) return refuse('That job has been invoiced already');
  if (isOfJob && jobId && hasWorkChanged([doc])) {
    voice._voiceSkipSayWord = true;
    confirmAnew(jobId);
    return null;
  }
  const saved = storeOffered(doc);
  if (jobId) {
    // The invoice is there by now: finishing the job offers no second one.
    if (meta.markDone) guarded('finished job', () => swipeDone(jobId));
    billedByVoice(jobId);
  }
  const isSending = Boolean(meta.sendIt) && !refusalOf(saved);
  if (isSending && !isOfJob) voice._voicePendingKindLast = 'send-after-save';
  const sending = isSending ? sendConfirmed([saved]) : null;
  const outcome = isOfJob ? 'invoiced-job' : `saved-${saved.type}`;
  _vlogEnd(isSending ? `${outcome}-sent` : outcome);
  const notes = isOfJob && isSending ? [...(checks ?? []), ...sendingNotes(saved)] : checks;
  showSaved(saved, notes, isSending);
  return sending;
}

function sendingNotes(invoice: Doc): string[] {
  const to = `sending to ${recipientOf(invoice) || 'the property manager'}`;
  return _voiceDocHasPhotos(invoice) ? [to] : [to, 'no photos attached'];
}

/** A finished job leaves the Schedule with its last invoice; open work stays there. */
export function billedByVoice(jobId: string): void {
  const job = find('jobs', jobId);
  if (job && isFinished(job)) guarded('invoiced job', () => endBilledJob(jobId));
}
