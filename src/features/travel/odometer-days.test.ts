/*
 * Checks how the odometer values of a day's trips follow from its reading and their distances.
 * Each test stores one reading and some trips for vehicle v1, reconciles the day, and looks at
 * what was written back into lists.kms. Some then replace a list with changed copies and reconcile
 * again, to show that worked-out values move while typed ones stay.
 */
import { beforeEach, expect, test } from 'vitest';
import type { OdometerReading, Trip } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { reconcileAllDaysOdo, reconcileDayOdo } from './odometer-days';

const DAY = '2026-06-23';

beforeEach(() => {
  forgetLists('vlm_');
});

/**
 * Ids come from the position, so the first trip is k_0; the tests below find trips by that id or
 * by index. A trip without a vehicleId counts for v1.
 */
function aDay(reading: Partial<OdometerReading>, ...trips: Partial<Trip>[]): void {
  hold('odo', [{ id: `v1:${DAY}`, vid: 'v1', date: DAY, ...reading }]);
  hold(
    'kms',
    trips.map((trip, at) => ({ id: `k_${at}`, date: DAY, ...trip })),
  );
  reconcileDayOdo(DAY, 'v1');
}

function odometers(): unknown[] {
  return lists.kms.map(({ odoStart, odoEnd }) => [odoStart ?? null, odoEnd ?? null]);
}

const ten: Partial<Trip> = { km: 10, totalKm: 10 };
const twenty: Partial<Trip> = { km: 20, totalKm: 20 };

// In the second case the reading has no start, so the day's start comes from its trips: 45,030 −
// 30 = 45,000. In the third, the typed 500 spreads both ways: back over 10 km to 490, on over 20
// km to 520.
test.each<[string, Partial<OdometerReading>, Partial<Trip>[], unknown[]]>([
  [
    'from the start',
    { start: 45_000 },
    [ten, twenty],
    [
      [45_000, 45_010],
      [45_010, 45_030],
    ],
  ],
  [
    'back from the end',
    { end: 45_030 },
    [ten, twenty],
    [
      [45_000, 45_010],
      [45_010, 45_030],
    ],
  ],
  [
    'around what was typed',
    {},
    [ten, { ...twenty, odoStart: 500 }, ten],
    [
      [490, 500],
      [500, 520],
      [520, 530],
    ],
  ],
  [
    'across a trip to the same address',
    { start: 100 },
    [ten, { km: 0, totalKm: 0 }, ten],
    [
      [100, 110],
      [110, 110],
      [110, 120],
    ],
  ],
  [
    'not over a trip that is only booked',
    { start: 100, end: 110 },
    [{ scheduled: true, status: 'booked', time: '06:00' }, ten],
    [
      [null, null],
      [100, 110],
    ],
  ],
  [
    'for this vehicle alone',
    { start: 100 },
    [{ ...twenty, vehicleId: 'veh_2' }, ten],
    [
      [null, null],
      [100, 110],
    ],
  ],
])('odometer values follow %s', (_how, reading, trips, expected) => {
  aDay(reading, ...trips);
  expect(odometers()).toEqual(expected);
});

// Rows stay in stored order and only the values show the chain: the early job starts at 100, the
// late one at 110, the way home at 120.
test('trips chain as they were driven: by the time of their job, the way home last', () => {
  hold('jobs', [
    { id: 'early', date: DAY, time: '08:00' },
    { id: 'late', date: DAY, time: '13:00' },
  ]);
  aDay(
    { start: 100 },
    { ...ten, homeReturn: true },
    { ...ten, jobId: 'late' },
    {
      ...ten,
      jobId: 'early',
    },
  );
  expect(lists.kms.map(({ odoStart }) => odoStart)).toEqual([120, 110, 100]);
});

test('what was worked out follows a corrected distance and reading, what was typed stays', () => {
  // The typed 125 holds although 110 + 10 would give 120.
  aDay({ start: 100 }, ten, { ...ten, odoEnd: 125 });
  expect(odometers()).toEqual([
    [100, 110],
    [110, 125],
  ]);
  hold(
    'kms',
    lists.kms.map((trip) => (trip.id === 'k_0' ? { ...trip, ...twenty } : trip)),
  );
  hold(
    'odo',
    lists.odo.map((reading) => ({ ...reading, start: 90 })),
  );
  reconcileAllDaysOdo();
  expect(odometers()).toEqual([
    [90, 110],
    [110, 125],
  ]);
});

test('a trip on which the odometer runs backwards is marked until it is put right', () => {
  aDay({}, { ...ten, odoStart: 45_100, odoEnd: 45_090 });
  expect(lists.kms).toMatchObject([{ odoWarn: true, odoStart: 45_100, odoEnd: 45_090 }]);
  hold(
    'kms',
    lists.kms.map((trip) => ({ ...trip, odoEnd: 45_110 })),
  );
  reconcileDayOdo(DAY, 'v1');
  expect(lists.kms[0]?.odoWarn).toBeUndefined();
});

const flagged: Partial<Trip> = { km: 0, totalKm: 0, needsKm: true };

// The day runs 100 km and 30 are logged, so 70 are left; a return trip stores half of that as its
// one-way km. With an end of 45,030 nothing is left, and the flag stays.
test.each<[string, Partial<OdometerReading>, Partial<Trip>[], Partial<Trip>]>([
  ['what the others leave', { end: 45_100 }, [flagged], { km: 70, totalKm: 70 }],
  ['both ways', { end: 45_100 }, [{ ...flagged, isReturn: true }], { km: 35, totalKm: 70 }],
  ['nothing beside another one', { end: 45_100 }, [flagged, flagged], flagged],
  ['nothing when nothing is left', { end: 45_030 }, [flagged], flagged],
  ['nothing without both readings', {}, [flagged], flagged],
])('a trip without a distance gets %s', (_what, reading, trips, expected) => {
  aDay({ start: 45_000, ...reading }, { km: 30, totalKm: 30 }, ...trips);
  expect(lists.kms[1]).toMatchObject(expected);
});

test('a distance from a mistyped reading follows the right one', () => {
  aDay({ start: 45_000, end: 45_900 }, { km: 30, totalKm: 30 }, flagged);
  const correct = (end: number) => {
    hold(
      'odo',
      lists.odo.map((reading) => ({ ...reading, end })),
    );
    reconcileDayOdo(DAY, 'v1');
    return lists.kms[1];
  };
  // Only a distance marked as coming from the odometer is worked out again: 90 − 30 = 60. An end
  // of 45,020 is less than the 30 km logged, so the trip loses its distance and is flagged once
  // more.
  expect(correct(45_090)).toMatchObject({ totalKm: 60, odoEnd: 45_090 });
  expect(correct(45_020)).toMatchObject(flagged);
});
