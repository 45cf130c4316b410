/** What lies on which day of the Schedule. */
import {
  addDays,
  addMins,
  durToMins,
  DY,
  fmtDate,
  fmtTime,
  isScheduledVisit,
  jobOccursOnDay,
  todayStr,
  UNTIMED,
  weekdayOf,
} from '#core/days';
import { keepsItsPlace } from '#core/job-statuses';
import { byText } from '#core/text';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';

/** How far the timeline reaches, in days before and after today. */
export const TL_BACK = 14;
export const TL_FWD = 30;

export function tlDates(today = todayStr()): string[] {
  return Array.from({ length: TL_BACK + 1 + TL_FWD }, (_, at) => addDays(today, at - TL_BACK));
}

/** The jobs of each of the days, found in one pass over the jobs of all years. */
export function jobsByDay(days: readonly string[], today: string): Map<string, Job[]> {
  const byDay = new Map<string, Job[]>(days.map((day) => [day, []]));
  for (const job of lists.jobs) {
    // Cancelled jobs stay in view, though others may take their time.
    const isShown = job.status === 'cancelled' || keepsItsPlace(job, today);
    if (job.seriesHidden || !isShown) continue;
    const possible = job.ongoing || job.multiDay ? days : [job.date ?? ''];
    for (const day of possible) {
      if (jobOccursOnDay(job, day, today)) byDay.get(day)?.push(job);
    }
  }
  for (const jobs of byDay.values()) jobs.sort((a, b) => byTime(a.time, b.time));
  return byDay;
}

export function jobsOnDate(day: string, today = todayStr()): Job[] {
  return jobsByDay([day], today).get(day) ?? [];
}

export function visitQuotesOnDate(day: string, visits = lists.docs): Doc[] {
  return visits.filter((doc) => doc.visitDate === day && isScheduledVisit(doc));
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
