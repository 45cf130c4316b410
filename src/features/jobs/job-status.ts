import { guarded } from '#core/guard';
import { withRecord } from '#core/records';
import type { Job, JobStatus } from '#core/types';
import { logEventOn } from '#data/change-log';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { crewSyncJobById } from '#features/crew/crew';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { newDoc } from '#features/documents/doc-editor';
import { updateNotif } from '#features/notices/bell';
import { renderWeek } from '#features/schedule/schedule';
import { timerStopForJob } from '#features/timer/job-timer';
import { closeScreen } from '#ui/screens';
import { renderJobs } from './job-list';
import { findJob, stampStatus } from './job-record';
import { advanceSeries } from './job-series';

const INVOICE_DELAY_MS = 400;

/** The status buttons of the job detail. */
export function quickJobStatus(jobId: string, status: JobStatus): void {
  const job = findJob(jobId);
  if (!job) return;
  const changed = setJobStatus(job, status);
  if (status !== 'done' || job.status === 'done') return;
  // The invoice offer would lie behind the detail.
  closeScreen('m-jobd');
  setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(changed)), INVOICE_DELAY_MS);
}

/** Puts a job among the quotes to send and opens its quote; it waits there if that isn't saved. */
export function quoteFromJob(jobId: string): void {
  const job = findJob(jobId);
  if (!job) return;
  setJobStatus(job, 'quote-pending');
  newDoc('quote', jobId);
}

/** Stores a job's new status and tells all who show the job or work on it; answers the new record. */
export function setJobStatus(job: Job, status: JobStatus): Job {
  const changed: Job = { ...job, status };
  stampStatus(changed, job);
  lists.jobs = withRecord(lists.jobs, logEventOn(changed, 'set-status', status));
  save(K.jobs, lists.jobs);
  guarded('next job of the series', () => advanceSeries(job.id));
  guarded('job to its crew member', () => crewSyncJobById(job.id));
  if (status === 'done') guarded('job timer', () => timerStopForJob(job.id));
  guarded('schedule', renderWeek);
  guarded('jobs', renderJobs);
  guarded('bell', updateNotif);
  return changed;
}
