/*
 * Checks the search for slots, the clash test and the form's note against a diary of held jobs and
 * trips. Lists, business and clock are shared state, so they are set afresh before each test, and
 * a test then holds just the records it needs. The expected numbers follow from the costs in the
 * finder: minutes of driving plus 30 for a day of waiting.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Coordinates, Job, Trip } from '#core/types';
import { resetBusiness, setHome } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold } from '#data/lists';
import { slotAutoFind, slotClashAt, type SlotSearch } from './slot-finder';
import { _slotWhenSub } from './slot-note';

const MONDAY = '2026-06-22';
const TUESDAY = '2026-06-23';
const SATURDAY = '2026-06-27';

/** Places on a line to the north; 10 km of it take 20 minutes. */
const at = (km: number): Coordinates => ({ lat: -27 + km / 111.2, lng: 153 });

beforeEach(() => {
  // Only Date is faked, real timers go on. Six o'clock lies before the first start at 07:00, so
  // Monday is still wholly open.
  vi.useFakeTimers({ now: new Date(`${MONDAY}T06:00:00`), toFake: ['Date'] });
  forgetLists('vlm_');
  resetBusiness();
});

afterEach(() => {
  vi.useRealTimers();
  // Takes back the time zone that one test sets, which would otherwise shift the dates of the
  // tests after it.
  vi.unstubAllEnvs();
});

function jobAt(km: number, fields: Partial<Job>): Job {
  const address = `${km} Coast Rd`;
  return { id: `j${km}`, address, geoKey: address.toLowerCase(), ...at(km), ...fields };
}

/**
 * Shortens proposals to day of the month and time, best first: "26 07:00".
 */
const starts = (search: SlotSearch) =>
  slotAutoFind(search).proposals.map(({ date, time }) => `${date.slice(8)} ${time}`);

test('a day later wins when it saves more than half an hour of driving', () => {
  setHome('Home', at(0));
  // Monday is free, an hour's drive from home each way; on Tuesday somebody is next door.
  hold('jobs', [
    jobAt(50, { date: TUESDAY, time: '07:00', duration: '3 hr', customerName: 'Ann' }),
  ]);
  const { proposals, target } = slotAutoFind({ target: at(50), durMins: 90 });
  expect(target).toEqual(at(50));
  // Ann's job ends at 600, and 5 minutes of driving give 605, which is 10:05. Driving costs 5 + 55
  // = 60, and one day of waiting adds 30.
  expect(proposals[0]).toMatchObject({
    date: TUESDAY,
    dayName: 'Tomorrow',
    time: '10:05',
    gapS: 600,
    beforeName: 'Ann',
    inMins: 5,
    homeOutMins: 55,
    travelCost: 60,
    score: 90,
    unknownLeg: false,
  });
  // No waiting, but 55 minutes each way: 110, so Tuesday wins by 20.
  expect(proposals[1]).toMatchObject({ date: MONDAY, homeMins: 55, travelCost: 110, score: 110 });
});

test('a drive that nobody can estimate counts as a modest one and takes no time', () => {
  const trip: Trip = { id: 'k1', date: MONDAY, time: '09:00', scheduled: true, status: 'booked' };
  hold('kms', [trip]);
  const [first] = slotAutoFind({ target: at(0) }).proposals;
  // The trip has no place and no home is set, so both legs count 20 in the cost. The start stays
  // at 07:00, and the 120 minutes until the trip stay whole.
  expect(first).toMatchObject({ time: '07:00', usable: 120, travelCost: 40, unknownLeg: true });
  // Without a target there is nowhere to drive to, so unknown legs cost nothing.
  expect(slotAutoFind({}).proposals[0]).toMatchObject({ travelCost: 0, unknownLeg: false });
});

// A single named day skips the check for working days, which is why the Saturdays are found. An
// afternoon moves the start from 420 to 720 and takes those 300 minutes off the usable time, so
// 360 minutes no longer fit.
test.each<[string, SlotSearch, string[]]>([
  [
    'a range keeps to working days',
    { fromDate: '2026-06-26', toDate: '2026-06-29' },
    ['26 07:00', '29 07:00'],
  ],
  ['a day off that is named', { fromDate: SATURDAY, toDate: SATURDAY }, ['27 07:00']],
  [
    'a day that is named long before',
    { fromDate: '2027-04-03', toDate: '2027-04-03' },
    ['03 07:00'],
  ],
  ['a length that no day has', { durMins: 600 }, []],
  ['an afternoon after a free morning', { toDate: MONDAY, partOfDay: 'afternoon' }, ['22 12:00']],
  ['an afternoon that is too short', { toDate: MONDAY, partOfDay: 'afternoon', durMins: 360 }, []],
])('%s', (_, search, found) => {
  expect(starts(search)).toEqual(found);
});

test('the search ends after six weeks, also when a day in them has 25 hours', () => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  // Comes after the zone is set, because a time without an offset is read as local time.
  vi.setSystemTime(new Date('2026-03-31T06:00:00'));
  const { proposals, scannedDays } = slotAutoFind({ fromDate: '2026-03-31' });
  // Six weeks of five working days. Sydney's clocks go back on Sunday 5 April within them.
  expect(scannedDays).toBe(30);
  // The weekend isn't searched but counts as waiting: 6 April is six days on, 6 × 30 = 180.
  expect(proposals.map(({ date, score }) => [date, score]).slice(0, 5)).toEqual([
    ['2026-03-31', 0],
    ['2026-04-01', 30],
    ['2026-04-02', 60],
    ['2026-04-03', 90],
    ['2026-04-06', 180],
  ]);
});

// Ann has no duration and takes an hour, so 08:00 and 10:00 merely touch her job. 23:30 for 120
// minutes runs 90 minutes into Tuesday, where Bob starts at minute 60. A time that can't be read
// clashes with nothing.
test.each([
  ['09:30', 60, 'Ann'],
  ['08:30', 60, 'Ann'],
  ['10:00', 60, undefined],
  ['08:00', 60, undefined],
  ['23:30', 120, 'Bob'],
  ['soon', 60, undefined],
])('%s for %i minutes clashes with %s', (time, minutes, name) => {
  hold('jobs', [
    { id: 'j1', date: MONDAY, time: '09:00', customerName: 'Ann', assignedTo: 'sam' },
    { id: 'j2', date: TUESDAY, time: '01:00', customerName: 'Bob' },
  ]);
  expect(slotClashAt(MONDAY, time, minutes)?.name).toBe(name);
  // Leaving out the job that was hit removes the clash.
  expect(slotClashAt(MONDAY, time, minutes, name === 'Ann' ? 'j1' : 'j2')).toBeUndefined();
});

// Today is Monday. Bob's hour ends at 13:00, so from then on both jobs count as earlier.
test.each([
  ['2026-06-21', '09:00', 'In the past — tap to move it'],
  [MONDAY, '', '2 other jobs that day'],
  [MONDAY, '08:30', '⚠ Overlaps Ann'],
  [MONDAY, '10:00', 'Free until 12:00pm · then Bob'],
  [MONDAY, '13:00', 'Clear from 1:00pm · 2 earlier that day'],
  [TUESDAY, '13:00', 'Nothing else booked that day'],
])('the form says of %s %s: %s', (date, time, note) => {
  hold('jobs', [
    { id: 'j1', date: MONDAY, time: '09:00', customerName: 'Ann' },
    { id: 'j2', date: MONDAY, time: '12:00', customerName: 'Bob' },
  ]);
  expect(_slotWhenSub(date, time, 60)).toBe(note);
});
