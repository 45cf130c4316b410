import { localDayStr, localTimeStr, todayStr } from './days';
import { isFinished, lastDoneAt } from './job-statuses';
import type { Job } from './types';

/**
 * The day of a job's work that is driven to on `day`, or by now: work over several days is driven to on each,
 * and nothing is booked before its first.
 */
export function workDayOf(job: Job, day = bookedDay(job)): string {
  const { date = '' } = job;
  return date > day ? date : day;
}

/** The day of the drive to that work: what was done early was driven to by then. */
export function kmDayOf(job: Job, day?: string): string {
  const work = workDayOf(job, day);
  const done = doneAt(job);
  return done && localDayStr(done) < work ? localDayStr(done) : work;
}

/** The time of the drive to a job on a day: that of the job, unless it was done before its day. */
export function kmTimeOf(job: Job, day: string): string {
  const done = day < (job.date ?? '') ? doneAt(job) : undefined;
  return done ? localTimeStr(done) : (job.time ?? '');
}

function bookedDay({ ongoing, multiDay, date = '', dateTo }: Job): string {
  const today = todayStr();
  const isLong = ongoing || (multiDay && dateTo);
  if (!isLong || today < date) return date;
  return dateTo && dateTo < today ? dateTo : today;
}

/** Undefined while a job is open, and for one that was billed before the work. */
function doneAt(job: Job): Date | undefined {
  const at = isFinished(job) ? lastDoneAt(job) : NaN;
  return Number.isNaN(at) ? undefined : new Date(at);
}
