/*
 * Holds jobs and documents in the shared lists, then asks the timeline's day functions and the two
 * lists of past jobs what they make of them. The table tests hold a single job j1 and look at
 * where it turns up. Today is passed in as a fixed date, so the results don't hang on the clock.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Job } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold } from '#data/lists';
import { pastCompletedJobs, unfinishedPastJobs } from './past-jobs';
import { dayBandLabel, jobsOnDate, tlDates, tlEndAt } from './timeline-days';

const TODAY = '2026-06-23';

// The lists outlive a test, so the records of one would be counted in the next.
beforeEach(() => {
  forgetLists('vlm_');
});

test.each<[string, Partial<Job>, string[]]>([
  ['an ordinary job', { date: '2026-06-25' }, ['2026-06-25']],
  ['ongoing work that has begun', { date: '2026-06-01', ongoing: true }, [TODAY]],
  ['ongoing work still ahead', { date: '2026-06-30', ongoing: true }, ['2026-06-30']],
  [
    'work of several days',
    { date: '2026-06-22', dateTo: '2026-06-24', multiDay: true },
    ['2026-06-22', TODAY, '2026-06-24'],
  ],
  ['a cancelled job', { date: TODAY, status: 'cancelled' }, [TODAY]],
  ['a job that was done and billed', { date: TODAY, status: 'invoiced', doneAt: 'x' }, []],
  ['a job billed before the work', { date: '2026-06-25', status: 'paid' }, ['2026-06-25']],
  ['a hidden job of a series', { date: TODAY, seriesHidden: true }, []],
])('%s lies on its days', (_, job, days) => {
  // The job is looked for on all 45 days of the window, so a day too many fails as well as a day
  // too few.
  hold('jobs', [{ id: 'j1', ...job }]);
  expect(tlDates(TODAY).filter((day) => jobsOnDate(day, TODAY).length)).toEqual(days);
});

test('a day goes by time, with untimed jobs at its end', () => {
  // The untimed job is held first, so it comes last only if it is sorted there: byTime puts
  // UNTIMED in place of an empty time.
  const times = ['', '14:00', '08:00'];
  hold(
    'jobs',
    times.map((time) => ({ id: time || 'untimed', date: TODAY, time })),
  );
  expect(jobsOnDate(TODAY, TODAY).map(({ id }) => id)).toEqual(['08:00', '14:00', 'untimed']);
});

test('days and finish times read as people say them', () => {
  expect([TODAY, '2026-06-24', '2026-07-01'].map((day) => dayBandLabel(day, TODAY))).toEqual([
    'Today',
    'Tomorrow',
    'Wed 1 Jul',
  ]);
  // 23:30 and 60 minutes run past midnight. Without a duration the usual 60 minutes count; without
  // a start there is no finish.
  expect(tlEndAt('23:30', '1 hr', 60)).toBe('12:30am');
  expect(tlEndAt('08:00', '', 60)).toBe('9:00am');
  expect(tlEndAt('', '1 hr', 60)).toBe('');
});

// Completed jobs reach back 14 days, so 9 June is in and 8 June is out. Unfinished ones have no
// such limit: a booking of 2025 still counts.
test.each<[string, Partial<Job>, 'unfinished' | 'past' | 'neither']>([
  ['confirmed yesterday', { date: '2026-06-22', status: 'confirmed' }, 'unfinished'],
  ['booked last year', { date: '2025-06-22', status: 'pending' }, 'unfinished'],
  ['that lasts until today', { date: '2026-06-20', dateTo: TODAY, multiDay: true }, 'neither'],
  ['under way without an end', { date: '2026-06-01', ongoing: true }, 'neither'],
  ['cancelled', { date: '2026-06-22', status: 'cancelled' }, 'neither'],
  ['done 14 days ago', { date: '2026-06-09', status: 'done' }, 'past'],
  ['done 15 days ago', { date: '2026-06-08', status: 'done' }, 'neither'],
  ['paid long ago, its invoice since deleted', { date: '2026-01-08', status: 'paid' }, 'neither'],
])('a job %s: %s', (_, job, list) => {
  hold('jobs', [{ id: 'j1', ...job }]);
  const found = {
    unfinished: unfinishedPastJobs(TODAY).length,
    past: pastCompletedJobs(TODAY).length,
  };
  // Spreading false adds nothing, so 'neither' expects 0 in both lists.
  expect(found).toEqual({ unfinished: 0, past: 0, ...(list !== 'neither' && { [list]: 1 }) });
});

test('a job whose invoice is paid is finished, unless somebody has opened it again', () => {
  hold('jobs', [{ id: 'j1', date: '2026-06-01', status: 'confirmed' }]);
  hold('docs', [{ id: 'd1', number: 'INV-001', type: 'invoice', status: 'paid', jobId: 'j1' }]);
  expect(unfinishedPastJobs(TODAY)).toEqual([]);
  // The paid invoice is still held. A doneAt beside an open status is what tells a reopened job
  // from one that was never marked.
  hold('jobs', [{ id: 'j1', date: '2026-06-01', status: 'confirmed', doneAt: '2026-06-01' }]);
  expect(unfinishedPastJobs(TODAY)).toHaveLength(1);
});
