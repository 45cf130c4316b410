/*
 * Checks a day's free time from stored records through to clock strings: booked jobs go into the
 * held lists, come back as diary items, and slotGaps cuts those out of the working hours. Gaps are
 * joined into one string, so an empty one means that no gap is long enough. Clock, records and the
 * shared BIZ settings are set afresh before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, Trip } from '#core/types';
import { BIZ, resetBusiness } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold } from '#data/lists';
import { slotGaps } from './slot-gaps';
import { slotItemsOnDate, takenOnDate, type Who } from './slot-items';
import { _slotHHMM } from './slot-times';

const TODAY = '2026-06-22';
const TUESDAY = '2026-06-23';
const WEDNESDAY = '2026-06-24';

beforeEach(() => {
  // Only Date is faked, so timers stay real; 10:07 lies between quarters, which makes the rounding
  // up to 10:15 visible.
  vi.useFakeTimers({ now: new Date(`${TODAY}T10:07:00`), toFake: ['Date'] });
  forgetLists('vlm_');
  resetBusiness();
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
});

/**
 * Each job gets an id by its place, as the diary leaves out jobs without one; a date of its own
 * replaces Tuesday.
 */
function book(...jobs: readonly Partial<Job>[]): void {
  hold(
    'jobs',
    jobs.map((job, place) => ({ id: `j${place}`, date: TUESDAY, ...job })),
  );
}

/** A day's free time, such as '07:00-16:00'. */
function free(date = TUESDAY, who?: Who): string {
  return slotGaps(date, takenOnDate(date, undefined, who))
    .map(({ s, e }) => `${_slotHHMM(s)}-${_slotHHMM(e)}`)
    .join(' ');
}

// A missing or unreadable length counts as 60 minutes: in the row on breaks, jobs end at 08:29 and
// 09:58, so 08:29-08:58 is dropped and 09:58-10:28 stays.
test.each<[string, Partial<Job>[], string]>([
  ['an empty day', [], '07:00-16:00'],
  ['an early job', [{ time: '05:00' }], '06:00-16:00'],
  ['an evening job', [{ time: '18:00', duration: '1 hr' }], '07:00-18:00'],
  [
    'one job after another, and a length that says nothing',
    [{ time: '10:00', duration: 'a while' }, { time: '09:00' }],
    '07:00-09:00 11:00-16:00',
  ],
  [
    'breaks of 29 and of 30 minutes',
    [{ time: '07:29' }, { time: '08:58' }, { time: '10:28', duration: '8 hr' }],
    '09:58-10:28',
  ],
  ['what takes no time', [{ time: '' }, { time: '09:00', ongoing: true }], '07:00-16:00'],
  ['a finished job', [{ time: '07:00', status: 'done', doneAt: 'x' }], '08:00-16:00'],
  ['a job billed before the work', [{ time: '07:00', status: 'invoiced' }], '08:00-16:00'],
  ['a job done and paid', [{ time: '07:00', status: 'paid', doneAt: 'x' }], '07:00-16:00'],
  ['a cancelled job', [{ time: '07:00', status: 'cancelled' }], '07:00-16:00'],
])('%s leaves its free time', (_, jobs, gaps) => {
  book(...jobs);
  expect(free()).toBe(gaps);
});

test('work over several days fills them, from its start on the first', () => {
  book({ date: TODAY, dateTo: TUESDAY, multiDay: true, time: '14:00' });
  expect([TODAY, TUESDAY, WEDNESDAY].map((day) => free(day))).toEqual([
    '10:15-14:00',
    '',
    '07:00-16:00',
  ]);
});

test('work that was billed before its last day keeps it, and goes when that is over', () => {
  const job: Partial<Job> = { date: '2026-06-19', multiDay: true, status: 'paid' };
  book({ ...job, dateTo: TODAY }, { ...job, multiDay: false, ongoing: true });
  expect(free(TODAY)).toBe('');
  vi.setSystemTime(new Date(`${TUESDAY}T06:00:00`));
  // Ongoing work without an end date blocks nothing, so only the items can show that it has gone.
  expect(slotItemsOnDate(TUESDAY)).toEqual([]);
});

test('an evening past midnight takes the next morning too, but opens no early hours', () => {
  // 22:00 plus 240 minutes ends at 1560: Tuesday's part is cut off at 1440, and 0 to 120 is
  // carried into Wednesday.
  book({ time: '22:00', duration: '4 hr' });
  expect([free(TUESDAY), free(WEDNESDAY)]).toEqual(['07:00-22:00', '07:00-16:00']);
  BIZ.workHours = { 3: { enabled: true, start: '00:00', end: '08:00' } };
  expect(free(WEDNESDAY)).toBe('02:00-08:00');
});

test('today starts at the next quarter of an hour, until its hours have run out', () => {
  expect(free(TODAY)).toBe('10:15-16:00');
  // 15:40 rounds up to 15:45, which leaves 15 minutes until 16:00, less than the shortest gap of
  // 30.
  vi.setSystemTime(new Date(`${TODAY}T15:40:00`));
  expect(free(TODAY)).toBe('');
});

test('each person has a diary, and visits and trips are the owner’s', () => {
  book({ time: '07:00', duration: '2 hr', assignedTo: 'sam' }, { time: '12:00' });
  const visit: Partial<Doc> = { type: 'quote', visitDate: TUESDAY, visitTime: '09:00' };
  const trip: Partial<Trip> = { date: TUESDAY, time: '15:30', scheduled: true, status: 'booked' };
  // Q2 must take no time: the owner's 07:00-09:00 stays whole although its visit is at 08:00.
  hold('docs', [
    { id: 'd1', number: 'Q1', ...visit },
    { id: 'd2', number: 'Q2', ...visit, visitTime: '08:00', status: 'sent' },
  ] as Doc[]);
  hold('kms', [{ id: 'k1', ...trip }]);
  expect([free(TUESDAY), free(TUESDAY, ''), free(TUESDAY, 'sam')]).toEqual([
    '10:00-12:00 13:00-15:30',
    '07:00-09:00 10:00-12:00 13:00-15:30',
    '09:00-16:00',
  ]);
});

test('hours that make no sense count as the usual ones', () => {
  BIZ.workHours = { 2: { enabled: true, start: '10:00', end: '09:00' } };
  expect(free()).toBe('10:00-16:00');
  // The usual end of 16:00 steps in; it lies before 17:00, so the negative span is dropped.
  BIZ.workHours = { 2: { enabled: true, start: '17:00', end: '' } };
  expect(free()).toBe('');
});

test('a change of the records shows at once, however they got there', () => {
  // Read once before the change, so that a result kept from this call would show up below.
  expect(free()).toBe('07:00-16:00');
  book({ time: '07:00' });
  expect(free()).toBe('08:00-16:00');
});

test('the night that daylight saving ends is a day like any other', () => {
  // The zone is set first, since a date string without an offset is read as local time.
  vi.stubEnv('TZ', 'Australia/Sydney');
  vi.setSystemTime(new Date('2026-04-05T09:00:00'));
  book(
    { date: '2026-04-04', time: '23:00', duration: '5 hr' },
    { date: '2026-04-05', time: '12:00' },
  );
  expect(free('2026-04-05')).toBe('09:00-12:00 13:00-16:00');
  expect(free('2026-04-06')).toBe('07:00-16:00');
});
