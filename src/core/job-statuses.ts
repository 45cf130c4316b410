/** What a job's status means for the lists of work. */
import { todayStr } from './days';
import type { Job, JobStatus } from './types';

type WithStatus = Pick<Job, 'status'>;
type WithDays = Pick<Job, 'status' | 'date' | 'dateTo' | 'doneAt'>;

/** An invoice is out for it, or it was closed as paid by hand. */
export function isBilled({ status }: WithStatus): boolean {
  return status === 'invoiced' || status === 'paid' || status === 'finalised';
}

/** The work itself is over, billed or not. */
export function isFinished(job: WithStatus): boolean {
  return job.status === 'done' || isBilled(job);
}

/** Nothing is left to do on site. */
export function isClosed(job: WithStatus): boolean {
  return job.status === 'cancelled' || isFinished(job);
}

/**
 * Somebody has opened it again after it was done: it stays open until somebody marks it done, whatever is
 * sent or paid meanwhile.
 */
export function isOpenedAgain(job: Job): boolean {
  // Older versions of the app opened ongoing work at a part payment without noting that.
  const isByPayment = job.openedByPayment ?? job.ongoing;
  return Boolean(job.doneAt) && !isClosed(job) && !isByPayment;
}

/** Whether somebody still has to go there: an invoice may be out before the work. */
export function isToDo(job: WithDays, today = todayStr()): boolean {
  return !isClosed(job) || (isBilled(job) && keepsItsPlace(job, today));
}

/** What a job becomes again whose invoice was deleted. */
export function unbilledStatus({ doneAt }: Job): 'done' | 'confirmed' {
  return doneAt ? 'done' : 'confirmed';
}

/** What somebody has set the status to, and when, as far as the job's history goes back. */
export function pastStatuses({ _log = [] }: Job): { status?: JobStatus; t: number }[] {
  return _log
    .filter(({ a, f }) => a === 'set-status' || f === 'status')
    .map(({ a, f, n, t }) => ({
      status: (a === 'set-status' ? f : n) as JobStatus | undefined,
      t,
    }));
}

/** When somebody marked it done, the last time that they did; NaN where nobody has. */
export function lastDoneAt(job: Job): number {
  const done = pastStatuses(job).findLast(({ status }) => status === 'done');
  return done?.t ?? Date.parse(job.doneAt ?? '');
}

/** Whether a job still takes its time: billed before the work, it does until its last day is over. */
export function keepsItsPlace(job: WithDays, today: string): boolean {
  const { status, doneAt, date, dateTo } = job;
  if (!date || status === 'cancelled' || status === 'finalised') return false;
  return !isBilled(job) || (!doneAt && (dateTo || date) >= today);
}
