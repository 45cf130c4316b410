import { guarded } from '#core/guard';
import type { Job, JobStatus } from '#core/types';
import { logEventOn } from '#data/change-log';
import { amend, put } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { timerStopForJob } from '#features/timer/job-timer';
import { stampsOf } from './job-record';
import { advanceSeries } from './job-series';

/** Stores the status that somebody has chosen and tells whoever works on the job; answers the new record. */
export function setJobStatus(job: Job, status: JobStatus): Job {
  const changed = withStatus(job, status);
  put('jobs', changed);
  tellStatus(changed);
  return changed;
}

/**
 * Like `setJobStatus`, for what follows from documents and payments: what somebody has chosen meanwhile on
 * another device stands.
 */
export function amendJobStatus(job: Job, status: JobStatus, fields: Partial<Job> = {}): void {
  const changed = { ...withStatus(job, status), ...fields };
  amend('jobs', job.id, changed);
  tellStatus(changed);
}

function withStatus(job: Job, status: JobStatus): Job {
  const stamped = { ...job, status, ...stampsOf({ ...job, status }, job) };
  return logEventOn(stamped, 'set-status', status);
}

function tellStatus({ id, status }: Job): void {
  guarded('next job of the series', () => advanceSeries(id));
  guarded('job to its crew member', () => crewSyncJobById(id));
  if (status === 'done') guarded('job timer', () => timerStopForJob(id));
}
