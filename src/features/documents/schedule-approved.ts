/** From an approved quote to a booked job: the job form, opened straight on its slot picker. */
import { todayStr } from '#core/days';
import { isFinished } from '#core/job-statuses';
import { paragraphs } from '#core/text';
import type { Doc } from '#core/types';
import { accountOfQuote } from '#data/job-accounts';
import { change, find } from '#data/records';
import { jobDraft } from '#features/jobs/job-draft';
import { editJob, openJobForm, unlockAllSteps } from '#features/jobs/job-form';
import { autoOpenJobSlotPicker } from '#features/jobs/job-when';
import { toast } from '#ui/message-bar';
import { leadOn } from '#ui/next-screen';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { shownAddress } from './doc-recipient';

const VIEWER_CLOSED_MS = 400;

/** The approved quote that the open job form schedules; forgotten when that form closes unsaved. */
export const scheduling = { _scheduleFromDocId: null as string | null };

/** Takes the user to the slot picker for an approved quote. */
export function scheduleQuoteNow(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  const job = find('jobs', doc.jobId);
  // A job keeps its link to the property manager's work order. Another one that is over stays as it was done.
  if (job && (job.railRepairId || !isFinished(job))) scheduleLinkedJob(docId);
  else scheduleFromQuote(docId);
}

/** Opens a new job filled from a quote; the two are tied together when the job is saved. */
export function scheduleFromQuote(docId: string): void {
  const quote = find('docs', docId);
  if (!quote) return;
  closeScreen('m-docd');
  openJobForm('Schedule Approved Work', {
    date: todayStr(),
    status: 'confirmed',
    customerId: quote.customerId,
    customerName: quote.customerName,
    custEmail: shownAddress(quote),
    custEmailTyped: quote.custEmailTyped,
    phone: quote.phone,
    address: quote.siteAddress,
    siteContact: quote.siteContact,
    type: quote.description || `Job from quote ${quote.number}`,
    notes: jobNotes(quote),
    photos: quote.photos,
    sourceEmail: quote.sourceEmail,
  });
  scheduling._scheduleFromDocId = docId;
  jobDraft.opened.madeFrom = docId;
  unlockAllSteps();
  autoOpenJobSlotPicker();
}

/**
 * Ties the quote that the job form was opened for to the job that it made; false without one. The invoices that
 * bill the quote already are that job's, where theirs is gone: the work isn't billed again.
 */
export function tieScheduledQuote(jobId: string): boolean {
  const quote = find('docs', scheduling._scheduleFromDocId);
  scheduling._scheduleFromDocId = null;
  if (!quote) return false;
  const work = accountOfQuote(quote).pieces.find(({ id }) => id === quote.id);
  for (const invoice of work?.invoices ?? []) {
    if (!find('jobs', invoice.jobId)) change('docs', invoice.id, { jobId });
  }
  change('docs', quote.id, { jobId });
  return true;
}

function jobNotes({ number, sourceEmail, approvedExternal, visitNotes, notes }: Doc): string {
  const origin = sourceEmail
    ? `Quote request ${number}`
    : `From ${approvedExternal ? 'approved ' : ''}quote ${number}`;
  return paragraphs(
    origin,
    visitNotes && `Site visit notes:\n${visitNotes}`,
    notes && `Quote notes / terms:\n${notes}`,
  );
}

/**
 * Opens the job that an approved quote was written for. A second job would lose the property
 * manager's link to the first.
 */
export function scheduleLinkedJob(docId: string): void {
  const quote = find('docs', docId);
  const job = find('jobs', quote?.jobId);
  if (!job) return;
  closeScreen('m-docd');
  toast('Pick a slot for this work');
  leadOn(VIEWER_CLOSED_MS, () => {
    editJob(job.id);
    control('j-status').value = 'confirmed';
    autoOpenJobSlotPicker();
  });
}
