/** What lies on which day of the Schedule. */
import {
  addDays,
  addMins,
  durToMins,
  DY,
  fmtDate,
  fmtTime,
  isScheduledVisit,
  todayStr,
  UNTIMED,
  weekdayOf,
} from '#core/days';
import { keepsItsPlace } from '#core/job-statuses';
import { byText } from '#core/text';
import type { Doc, Job } from '#core/types';
import { jobsOn, visitsOn } from '#data/day-work';

/** How far the timeline reaches, in days before and after today. */
export const TL_BACK = 14;
export const TL_FWD = 30;

export function tlDates(today = todayStr()): string[] {
  return Array.from({ length: TL_BACK + 1 + TL_FWD }, (_, at) => addDays(today, at - TL_BACK));
}

/** The jobs that are drawn on a day. */
export function jobsOnDate(day: string, today = todayStr()): Job[] {
  return (
    jobsOn(day, today)
      // Cancelled jobs stay in view, though others may take their time.
      .filter((job) => job.status === 'cancelled' || keepsItsPlace(job, today))
      .sort((a, b) => byTime(a.time, b.time))
  );
}

export function visitQuotesOnDate(day: string): Doc[] {
  return visitsOn(day).filter(isScheduledVisit);
}

export function byTime(a: string | undefined, b: string | undefined): number {
  return byText(a || UNTIMED, b || UNTIMED);
}

export function dayBandLabel(day: string, today: string): string {
  if (day === today) return 'Today';
  return day === addDays(today, 1) ? 'Tomorrow' : shortDay(day);
}

/** '2026-06-23' as 'Tue 23 Jun'. */
export function shortDay(day: string): string {
  return fmtDate(day).replace(/ \d+$/, '');
}

/** '2026-06-23' as 'Tue 23/6'. */
export function weekdayAndDate(day: string): string {
  return `${DY[weekdayOf(day)]} ${dayAndMonth(day)}`;
}

/** '2026-06-23' as '23/6'. */
export function dayAndMonth(day: string): string {
  return `${Number(day.slice(8))}/${Number(day.slice(5, 7))}`;
}

/** When something finishes, as '9:30am'; '' without a start or a length. */
export function tlEndAt(
  start: string | undefined,
  duration: string | undefined,
  usual = 0,
): string {
  const minutes = durToMins(duration) || usual;
  return start && minutes ? fmtTime(addMins(start, minutes)) : '';
}
