import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Job, TimeEntry } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { toast } from '#ui/message-bar';
import { nothing } from '#ui/paint';
import {
  endTimersOfDoneJobs,
  jobTimeMs,
  runningTimer,
  timerOverrun,
  timerSessionMs,
  timerStart,
  timerStop,
  timerStopForJob,
} from './job-timer';
import { againstBooked } from './timer-block';
import { endAfter } from './timer-overrun';
import { fmtDur } from './timer-texts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T08:00') });
  vi.clearAllMocks();
  BIZ.timerEnabled = true;
  hold('jobs', [
    { id: 'a', customerName: 'Ann' },
    { id: 'b', type: 'Deck' },
  ]);
  hold('timeEntries', []);
});

afterEach(() => {
  vi.useRealTimers();
});

function session(fields: Partial<TimeEntry>): TimeEntry {
  return { id: 'tm', jobId: 'a', start: new Date().toISOString(), end: null, who: '', ...fields };
}

test('one timer runs at a time, and none starts unasked', () => {
  timerStart('a');
  expect(toast).toHaveBeenLastCalledWith('Timer started');
  expect(timerStart('a')).toEqual(runningTimer());
  expect(toast).toHaveBeenCalledTimes(1);

  vi.advanceTimersByTime(80 * MINUTE);
  timerStart('b');
  expect(toast).toHaveBeenLastCalledWith('Timer moved to this job — Ann stopped at 1h 20m');
  expect(lists.timeEntries).toMatchObject([{ jobId: 'a' }, { jobId: 'b', end: null }]);
  expect(timerStop('a')).toBeUndefined();
  timerStop();
  expect(toast).toHaveBeenLastCalledWith('Timer stopped — just started on this job');
  expect(runningTimer()).toBeUndefined();

  BIZ.timerEnabled = false;
  timerStart('a');
  timerStart('gone');
  expect(lists.timeEntries).toHaveLength(2);
});

test('the crew’s sessions count for the job and are theirs to end', () => {
  hold('timeEntries', [session({ id: 'crew', who: 'cr_1' })]);
  vi.advanceTimersByTime(13 * HOUR);
  expect(jobTimeMs('a')).toBe(13 * HOUR);
  expect([runningTimer(), timerStop(), timerOverrun()]).toEqual([undefined, undefined, undefined]);
});

test('of timers that two devices started apart, each ends with its job and all with a third', () => {
  const both = [session({ id: 'tm_1' }), session({ id: 'tm_2', jobId: 'b' })];
  const running = () => lists.timeEntries.filter(({ end }) => !end).map(({ jobId }) => jobId);
  hold('timeEntries', both);
  timerStopForJob('a');
  expect(running()).toEqual(['b']);
  hold('timeEntries', both);
  hold('jobs', [{ id: 'c' }]);
  timerStart('c');
  expect(running()).toEqual(['c']);
});

test('a timer that two devices started on one job is one', () => {
  hold('timeEntries', [session({ id: 'tm_1' })]);
  vi.advanceTimersByTime(5 * MINUTE);
  hold('timeEntries', [session({ id: 'tm_2' }), ...lists.timeEntries]);
  vi.advanceTimersByTime(HOUR);
  expect(jobTimeMs('a')).toBe(65 * MINUTE);
  timerStop();
  expect([runningTimer(), jobTimeMs('a')]).toEqual([undefined, 65 * MINUTE]);
});

test('marking the job done ends its timer, also while timers are off', () => {
  hold('timeEntries', [session({})]);
  BIZ.timerEnabled = false;
  timerStopForJob('b');
  expect(runningTimer()).toBeDefined();
  timerStopForJob('a');
  expect(runningTimer()).toBeUndefined();
});

test('the timer of a job that was done on another device ends with it, and counts once', () => {
  const [doneAt, later, again] = [1, 2, 3].map((hours) =>
    new Date(Date.now() + hours * HOUR).toISOString(),
  ) as [string, string, string];
  const log = { a: 'set-status', by: '' };
  hold('jobs', [
    { id: 'a', status: 'done', doneAt },
    { id: 'b', status: 'invoiced', doneAt },
    { id: 'c', status: 'confirmed', doneAt },
    // Opened again, and done a second time.
    { id: 'd', status: 'invoiced', doneAt, _log: [{ ...log, f: 'done', t: Date.parse(again) }] },
  ]);
  const start = new Date(Date.now() + 42_000).toISOString();
  const corrected = endAfter(start, '10:00');
  hold('timeEntries', [
    session({ id: 'both', end: doneAt }),
    session({ id: 'again' }),
    session({ id: 'alone', jobId: 'b' }),
    session({ id: 'back there', jobId: 'b', start: later }),
    session({ id: 'opened again', jobId: 'c' }),
    session({ id: 'up to 10am', jobId: 'd', start, end: corrected }),
    session({ id: 'done again', jobId: 'd', start: later }),
  ]);
  endTimersOfDoneJobs();
  expect(lists.timeEntries.map(({ id, end }) => [id, end])).toEqual([
    ['both', doneAt],
    ['alone', doneAt],
    ['back there', null],
    ['opened again', null],
    ['up to 10am', corrected],
    ['done again', again],
  ]);
});

test('timers that two devices started on a job that is done by now count once, in any order', () => {
  const at = (minutes: number) => new Date(Date.now() + minutes * MINUTE).toISOString();
  hold('jobs', [{ id: 'a', status: 'done', doneAt: at(60) }]);
  const first = session({ id: 'first' });
  const second = session({ id: 'second', start: at(30) });
  for (const sessions of [
    [first, second],
    [second, first],
    [first, { ...second, end: at(60) }],
  ]) {
    hold('timeEntries', sessions);
    endTimersOfDoneJobs();
    expect([runningTimer(), jobTimeMs('a')]).toEqual([undefined, HOUR]);
  }
});

test('a timer counts as forgotten after more than twelve hours', () => {
  hold('timeEntries', [session({})]);
  vi.advanceTimersByTime(12 * HOUR);
  expect(timerOverrun()).toBeUndefined();
  vi.advanceTimersByTime(MINUTE);
  expect(timerOverrun()).toBeDefined();
});

test.each([
  ['08:00', '17:30', 9.5],
  ['23:00', '02:30', 3.5],
  ['23:00', '23:00', 24],
])('from %s to %s are %s hours', (from, to, hours) => {
  const start = new Date(`2026-03-31T${from}:42`).toISOString();
  expect(timerSessionMs(session({ start, end: endAfter(start, to) }))).toBe(hours * HOUR);
});

test.each([
  [59_000, 'just started'],
  [-HOUR, 'just started'],
  [45 * MINUTE, '45m'],
  [4 * HOUR, '4h'],
  [260 * MINUTE, '4h 20m'],
  [720 * HOUR, '720h'],
])('%s ms read %s', (time, text) => {
  expect(fmtDur(time)).toBe(text);
});

test.each<[Partial<Job>, number, string]>([
  [{ status: 'done', duration: '3 hr' }, 184, ''],
  [{ status: 'done', duration: '3 hr' }, 185, '5m over'],
  [{ status: 'paid', duration: '3 hr' }, 120, '1h under'],
  [{ status: 'confirmed', duration: '3 hr' }, 300, ''],
  [{ status: 'done', duration: '' }, 300, ''],
])('a job %j that took %s minutes: %s', (job, minutes, words) => {
  const line = againstBooked({ id: 'a', ...job }, minutes * MINUTE);
  if (line === nothing) expect(words).toBe('');
  else {
    const { strings, values } = line as { strings: readonly string[]; values: unknown[] };
    expect(`${values[0]}${strings[1]}`).toMatch(new RegExp(`^${words} what you booked`));
  }
});
