import { jobOccursOnDay, todayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import { indexed } from './indexed';

/** What lies on a day, whatever its status. */

const LONG = 'on several days';

const jobsByDay = indexed('jobs', ({ seriesHidden, ongoing, multiDay, date }) => {
  if (seriesHidden) return undefined;
  return ongoing || multiDay ? LONG : date;
});

const visitsByDay = indexed('docs', ({ type, visitDate }) =>
  type === 'quote' ? visitDate : undefined,
);

/** Work on several days comes last. */
export function jobsOn(day: string, today = todayStr()): Job[] {
  const jobs = jobsByDay();
  const long = jobs.get(LONG) ?? [];
  return [...(jobs.get(day) ?? []), ...long.filter((job) => jobOccursOnDay(job, day, today))];
}

/** The quotes whose site visit is or was on that day. */
export function visitsOn(day: string): readonly Doc[] {
  return visitsByDay().get(day) ?? [];
}
