import { guarded } from '#core/guard';
import type { Job, JobStatus } from '#core/types';
import { logEventOn } from '#data/change-log';
import { find, put } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { newDoc } from '#features/documents/doc-editor';
import { timerStopForJob } from '#features/timer/job-timer';
import { closeScreen } from '#ui/screens';
import { stampsOf } from './job-record';
import { advanceSeries } from './job-series';

const INVOICE_DELAY_MS = 400;

/** The status buttons of the job detail. */
export function quickJobStatus(jobId: string, status: JobStatus): void {
  const job = find('jobs', jobId);
  if (!job) return;
  const changed = setJobStatus(job, status);
  if (status !== 'done' || job.status === 'done') return;
  // The invoice offer would lie behind the detail.
  closeScreen('m-jobd');
  setTimeout(() => guarded('invoice offer', () => checkAutoInvoice(changed)), INVOICE_DELAY_MS);
}

/** Opens a new quote for a job, which waits for it once the quote is saved. */
export function quoteFromJob(jobId: string): void {
  if (find('jobs', jobId)) newDoc('quote', jobId);
}

/** Stores a job's new status and tells whoever works on it; answers the new record. */
export function setJobStatus(job: Job, status: JobStatus): Job {
  const stamped = { ...job, status, ...stampsOf({ ...job, status }, job) };
  const changed = logEventOn(stamped, 'set-status', status);
  put('jobs', changed);
  guarded('next job of the series', () => advanceSeries(job.id));
  guarded('job to its crew member', () => crewSyncJobById(job.id));
  if (status === 'done') guarded('job timer', () => timerStopForJob(job.id));
  return changed;
}
