import { guarded } from '#core/guard';
import type { Job, JobStatus } from '#core/types';
import { logEventOn } from '#data/change-log';
import { put } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { timerStopForJob } from '#features/timer/job-timer';
import { stampsOf } from './job-record';
import { advanceSeries } from './job-series';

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
