/** What a job's status means for the lists of work. */
import type { Job } from './types';

type WithStatus = Pick<Job, 'status'>;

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
  return Boolean(job.doneAt) && !isClosed(job) && !job.openedByPayment;
}

/** What a job becomes again whose invoice was deleted. */
export function unbilledStatus({ doneAt }: Job): 'done' | 'confirmed' {
  return doneAt ? 'done' : 'confirmed';
}

/** Whether a job still takes its time: billed before the work, it does until its last day is over. */
export function keepsItsPlace(job: Job, today: string): boolean {
  const { status, doneAt, date, dateTo } = job;
  if (!date || status === 'cancelled' || status === 'finalised') return false;
  return !isBilled(job) || (!doneAt && (dateTo || date) >= today);
}
