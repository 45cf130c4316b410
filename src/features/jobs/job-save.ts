import { guarded } from '#core/guard';
import { withRecord } from '#core/records';
import type { Job, SeriesFrequency } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { crewDispatchAssign } from '#features/crew/crew';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { renderDocs } from '#features/documents/doc-list';
import { scheduling } from '#features/documents/schedule-approved';
import { updateNotif } from '#features/notices/bell';
import { _pqDel } from '#features/photos/photo-queue';
import { geoStampJob } from '#features/places/geocoding';
import { railRenderBanner, railSyncStatuses } from '#features/rail/rail';
import { renderWeek } from '#features/schedule/schedule';
import { autoLogKmForJob, autoLogKmHomeIfDayFinished, isJobKmTicked } from '#features/travel/trips';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { jobDraft } from './job-draft';
import { jobFields, unlockAllSteps } from './job-form';
import { addJobLine } from './job-lines';
import { renderJobs } from './job-list';
import { editedJob, findJob, stampStatus } from './job-record';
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
  if (!fields.date) {
    toast('Pick a slot for this job first');
    unlockAllSteps();
    autoOpenJobSlotPicker(SLOT_DELAY_MS);
    return;
  }
  if (!fields.type) {
    toast('Add a job description');
    unlockAllSteps();
    flashField('j-type');
    return;
  }

  const { record, photos } = jobDraft.opened;
  const before = findJob(record?.id) ?? record;
  const job = editedJob(fields);
  stampStatus(job, before);
  const startsSeries = control('j-recur').checked && !job.seriesId;
  if (startsSeries) startSeries(job);
  logChanges(before, job, LOGGED_FIELDS);
  if (before) logLines(before.lineItems, job.lineItems, job);

  lists.jobs = withRecord(lists.jobs, job);
  save(K.jobs, lists.jobs);
  jobDraft.opened.savedAs = job.id;
  const linked = linkScheduledQuote(job.id);
  closeScreen('m-job');

  guarded('schedule', renderWeek);
  guarded('jobs', renderJobs);
  guarded('job coordinates', () => geoStampJob(job.id));
  guarded('job to its crew member', () => crewDispatchAssign(before?.assignedTo ?? '', job));
  for (const { id, pending } of photos) if (pending) guarded('removed photo', () => _pqDel(id));
  if (linked) toast('Job scheduled from quote ✓');
  else if (startsSeries) toast(record ? 'Job is now recurring' : 'Recurring job set up');
  if (!startsSeries) followUp(job, before?.status === 'done');
}

function startSeries(job: Job): void {
  Object.assign(job, {
    seriesId: `s_${Date.now()}`,
    seriesFreq: control('j-freq').value as SeriesFrequency,
    seriesStart: job.date,
    seriesHidden: false,
  } satisfies Partial<Job>);
}

/** Ties the approved quote that the form was opened for to its job. */
function linkScheduledQuote(jobId: string): boolean {
  const quote = lists.docs.find(({ id }) => id === scheduling._scheduleFromDocId);
  scheduling._scheduleFromDocId = null;
  if (!quote) return false;
  lists.docs = withRecord(lists.docs, { ...quote, jobId });
  save(K.docs, lists.docs);
  guarded('documents', renderDocs);
  return true;
}

function followUp(job: Job, wasDone: boolean): void {
  if (job.railRepairId) guarded('status to the property manager', railSyncStatuses);
  guarded('work orders', railRenderBanner);
  const justDone = job.status === 'done' && !wasDone;
  if (justDone && job.address) guarded('kilometres', () => logDrive(job));
  guarded('next job of the series', () => advanceSeries(job.id));
  if (justDone) {
    setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(job)), INVOICE_DELAY_MS);
  }
  guarded('bell', updateNotif);
}

function logDrive(job: Job): void {
  const day = job.dateTo || job.date || '';
  const logDriveHome = () => void autoLogKmHomeIfDayFinished(day);
  if (isJobKmTicked(job.id, day)) logDriveHome();
  else autoLogKmForJob(job, logDriveHome);
}
