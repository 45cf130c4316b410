import { kmDayOf } from '#core/drive-days';
import { guarded } from '#core/guard';
import { isBilled } from '#core/job-statuses';
import { freshId } from '#core/records';
import type { Job, SeriesFrequency } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { find, put, putShared } from '#data/records';
import { crewDispatchAssign } from '#features/crew/crew-dispatch';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { tellDearerInvoice, worthOf } from '#features/documents/cheaper-work';
import { askAgain, endBilledJob } from '#features/documents/job-billing';
import { tieScheduledQuote } from '#features/documents/schedule-approved';
import { _pqDel } from '#features/photos/photo-queue';
import { geoStampJob } from '#features/places/geocoding';
import { railSyncStatuses } from '#features/rail/manager-reports';
import { autoLogKmHomeIfDayFinished } from '#features/travel/trip-home';
import { autoLogKmForJob } from '#features/travel/trip-logging';
import { isJobKmTicked } from '#features/travel/trips';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { jobDraft } from './job-draft';
import { jobFields, unlockAllSteps } from './job-form';
import { addJobLine } from './job-lines';
import { editedJob, stampsOf } from './job-record';
import { advanceSeries } from './job-series';
import { autoOpenJobSlotPicker } from './job-when';

const SLOT_DELAY_MS = 300;
const INVOICE_DELAY_MS = 400;

const LOGGED_FIELDS = [
  'date',
  'time',
  'status',
  'price',
  'type',
  'address',
  'duration',
  'assignedTo',
  'notes',
  'siteContact',
];

/** Saves the job form, then does what follows from it. Nothing that follows can undo the save. */
export function saveJob(): void {
  // A line that was typed but not added is meant to be there.
  if (control('j-line-desc').value.trim()) addJobLine();
  const fields = jobFields();
  // A year that is only half typed is no date yet.
  if (fields.date < '2000') {
    toast('Pick a slot for this job first');
    openSteps();
    autoOpenJobSlotPicker(SLOT_DELAY_MS);
    return;
  }
  if (!fields.type) {
    toast('Add a job description');
    openSteps();
    flashField('j-type');
    return;
  }

  const { record, photos } = jobDraft.opened;
  const before = find('jobs', record?.id) ?? record;
  const edited = editedJob(fields);
  const startsSeries = control('j-recur').checked && !edited.seriesId;
  const job = logged(before, {
    ...edited,
    ...stampsOf(edited, before),
    // Whoever marks it billed by hand has billed it elsewhere.
    ...(edited.invoiceDeleted &&
      isBilled(edited) &&
      edited.status !== before?.status && { invoiceDeleted: false }),
    ...(startsSeries && newSeries(edited)),
  });
  const worth = worthOf(job.id);
  // Somebody else may be booking the same work.
  if (jobDraft.opened.madeFrom) putShared('jobs', job);
  else put('jobs', job);
  jobDraft.opened.savedAs = job.id;
  const linked = tieScheduledQuote(job.id);
  askAgain(before ?? job, job);
  closeScreen('m-job');

  guarded('job coordinates', () => geoStampJob(job.id));
  const saved = find('jobs', job.id) ?? job;
  guarded('job to its crew member', () => crewDispatchAssign(before?.assignedTo ?? '', saved));
  for (const { id, pending } of photos) if (pending) guarded('removed photo', () => _pqDel(id));
  if (linked) toast('Job scheduled from quote ✓');
  else if (startsSeries) toast(record ? 'Job is now recurring' : 'Recurring job set up');
  tellDearerInvoice(job.id, worth);
  followUp(job, before?.status === 'done');
}

/** What is missing may stand in any step. */
function openSteps(): void {
  jobDraft.opened.stepsOpen = true;
  unlockAllSteps();
}

function logged(before: Job | null, job: Job): Job {
  const changed = logChanges(before, job, LOGGED_FIELDS);
  return before ? logLines(before.lineItems, job.lineItems, changed) : changed;
}

function newSeries({ id, date }: Job): Partial<Job> {
  // The same for whoever else lets the job recur at the same time.
  const seriesId = `s_${id}`;
  return {
    // A job that is made of its quote again has the id of the one that was deleted with its series.
    seriesId: find('stoppedSeries', seriesId) ? freshId('s_') : seriesId,
    seriesFreq: control('j-freq').value as SeriesFrequency,
    seriesStart: date,
    seriesHidden: false,
  };
}

function followUp(job: Job, wasDone: boolean): void {
  if (job.railRepairId) guarded('status to the property manager', railSyncStatuses);
  const justDone = job.status === 'done' && !wasDone;
  if (justDone && job.address) void logDrive(job);
  guarded('next job of the series', () => advanceSeries(job.id));
  if (justDone) {
    setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(job)), INVOICE_DELAY_MS);
  } else if (job.status === 'done') {
    // What was still to bill may have been taken off it.
    guarded('invoiced job', () => endBilledJob(job.id));
  }
}

async function logDrive(job: Job): Promise<void> {
  const day = kmDayOf(job);
  if (!isJobKmTicked(job)) await autoLogKmForJob(job);
  autoLogKmHomeIfDayFinished(day);
}
