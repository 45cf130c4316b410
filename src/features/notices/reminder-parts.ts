import { _localDay } from '#core/days';
import { isToDo } from '#core/job-statuses';
import type { Job } from '#core/types';

/** What the system keeps with a notification and gives back with its click. */
export interface ClickTarget {
  /** A key of `OPENERS` in `notice-clicks`. With any other a click only shows the window. */
  kind: string;
  /** The record to open. */
  id?: string;
  /** The record that a to-do is linked to. */
  jobId?: string;
}

export interface Reminder {
  /** Names the reminder: its later version replaces it. */
  key: string;
  at: Date;
  title: string;
  body: string;
  extra: ClickTarget;
}

/** The moment of a day and a time of day; an invalid date, which never comes, without either. */
export function momentOf(day = '', time = ''): Date {
  return new Date(`${_localDay(day)}T${time}`);
}

/** Work that somebody has agreed to and nobody has done. */
export function isAhead(job: Job, today: string): boolean {
  return !job.seriesHidden && job.status !== 'quote-pending' && isToDo(job, today);
}
