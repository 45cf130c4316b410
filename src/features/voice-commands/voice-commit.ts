/*
 * Moves what was confirmed by voice from the shared voice session into the stored records. The
 * pending fields are emptied first, then a job is saved or finished, and a document is stored or,
 * if wanted, sent. A path that completes writes its outcome to the voice log and shows the saved
 * card. One that is refused, or has a question to ask, hands over the screen and returns null. A
 * sending is passed up as a promise nobody awaits here, so the card appears before it is known
 * whether the document left.
 */
import { guarded } from '#core/guard';
import { isClosed, isFinished } from '#core/job-statuses';
import type { Doc, Job } from '#core/types';
import { logChanges } from '#data/change-log';
import { find, put } from '#data/records';
import { recipientOf } from '#features/documents/doc-recipient';
import { endBilledJob } from '#features/documents/job-billing';
import { takeOffered } from '#features/documents/offered-invoice';
import { geoStampJob } from '#features/places/geocoding';
import { swipeDone } from '#features/schedule/swipe-done';
import { _vlogEnd } from '#features/voice/voice-log';
import type { SendDecision } from '#features/voice/voice-pending';
import { voice } from '#features/voice/voice-session';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceDocHasPhotos, isDoc, refusalOf } from './voice-doc-checks';
import { sendConfirmed } from './voice-doc-sending';
import { confirmAnew } from './voice-invoice-job';
import { _voiceMarkDonePostInvoice } from './voice-invoice-offer';
import { _voiceDocReadbackText } from './voice-read-back';
import { checkAgain, NO_JOB, showGone, showLapse, showRefusal } from './voice-refusals';
import { _voiceShowSavedCard } from './voice-saved-card';
import { hasWorkToBill } from './voice-unclear-work';

export interface Committed {
  /** Whether a document that is on its way to its customer has left in the end. */
  readonly sending: Promise<boolean> | null;
}

/**
 * The one place where what was confirmed by voice is saved, sent or finished. Null when something else has
 * the last word: why nothing was done, or the next question.
 */
export function _voiceCommitJob(): Committed | null {
  const {
    _voicePendingJob: record,
    _voicePendingKind: kind,
    _voicePendingMeta: meta,
    _voicePendingChecks: checks,
  } = voice;
  if (!record) return null;
  // Emptied before anything is stored, because the steps below may set a new pending record, as
  // sendStored does, and a later clearing would wipe it. A second commit also finds nothing to
  // save twice. _voicePendingKind itself stays as it was.
  Object.assign(voice, {
    _voicePendingJob: null,
    _voicePendingMeta: null,
    _voicePendingChecks: null,
    _voiceSlotCtx: null,
    _voicePendingKindLast: kind,
  });
  if (isDoc(record)) {
    return kind === 'send' ? sendStored(record, checks) : saveDoc(record, meta ?? {}, checks);
  }
  const saved = kind === 'jobdone' ? finishJob(record) : saveJob(record);
  if (saved) showSaved(saved, checks);
  return saved && { sending: null };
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
  // Looked up anew by id, since the job may have been closed or removed between the question and
  // the answer.
  const job = find('jobs', id);
  if (!job || isClosed(job)) {
    showGone(job ? `That job is already ${job.status}` : NO_JOB);
    return null;
  }
  const offersInvoice = hasWorkToBill(job);
  swipeDone(id, !offersInvoice);
  _vlogEnd('marked-done');
  if (!offersInvoice) return find('jobs', id) ?? job;
  _voiceMarkDonePostInvoice(id);
  // The job is marked done by now; null only keeps the saved card from covering the invoice
  // question.
  return null;
}

function sendStored(confirmed: Doc, checks: readonly string[] | null): Committed | null {
  const doc = find('docs', confirmed.id);
  if (!doc) {
    showGone(`${confirmed.number} isn’t there any more`);
    return null;
  }
  const refusal = refusalOf(doc);
  if (refusal) {
    showRefusal(doc, refusal);
    return null;
  }
  // What was heard is compared, not the fields. If the total was read as 200 dollars and the
  // stored document now says 250, the texts differ and nothing is sent.
  if (_voiceDocReadbackText(doc) !== _voiceDocReadbackText(confirmed)) {
    checkAgain(doc.number);
    // The kind is still 'send', so the new round asks about the stored version under the same
    // strict rule.
    voice._voicePendingJob = doc;
    _voiceConfirmStart();
    return null;
  }
  const sending = sendConfirmed([doc]);
  _vlogEnd('sent');
  showSaved(doc, checks);
  return { sending };
}

function saveDoc(doc: Doc, meta: SendDecision, checks: readonly string[] | null): Committed | null {
  const isOfJob = voice._voicePendingKindLast === 'invjob';
  const { jobId } = doc;
  const taken = takeOffered(doc, !isOfJob);
  if (taken.is !== 'stored') {
    showLapse(taken, () => confirmAnew(jobId ?? ''));
    return null;
  }
  const saved = taken.invoice;
  if (jobId) {
    // The invoice is there by now: finishing the job offers no second one.
    if (meta.markDone) guarded('finished job', () => swipeDone(jobId));
    // Has to follow swipeDone: billedByVoice passes over a job that isn't finished yet.
    billedByVoice(jobId);
  }
  // A refusal here stops only the sending; the document stays stored and is logged without
  // "-sent".
  const isSending = Boolean(meta.sendIt) && !refusalOf(saved);
  if (isSending && !isOfJob) voice._voicePendingKindLast = 'send-after-save';
  const sending = isSending ? sendConfirmed([saved]) : null;
  const outcome = isOfJob ? 'invoiced-job' : `saved-${saved.type}`;
  _vlogEnd(isSending ? `${outcome}-sent` : outcome);
  const notes = isOfJob && isSending ? [...(checks ?? []), ...sendingNotes(saved)] : checks;
  showSaved(saved, notes, isSending);
  return { sending };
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
