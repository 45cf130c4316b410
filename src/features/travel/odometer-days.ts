/**
 * The tax logbook wants the odometer at both ends of every trip. One reading and the distances give
 * the rest of a day, and a day with both readings gives the one distance that nobody knows. What is
 * worked out here is marked and follows when the day changes; what somebody typed stays.
 */
import type { Trip } from '#core/types';
import { lists } from '#data/lists';
import { amend } from '#data/records';
import { toast } from '#ui/message-bar';
import { drivenTrips } from './day-drives';
import { _odoId, type DayReading, getOdoReadings, odometerAround } from './odometer-readings';
import { countedKm, isUnexplained, lacksKm, wayOf } from './trips';
import { _activeVehicleId, _kmVehId, DEFAULT_VEHICLE_ID } from './vehicles';

/** Fewer km than this get lost in the rounding of a day's trips. */
export const WORTH_ASKING_KM = 5;

/** Works out what readings and distances tell of a day, and of those that follow from it; stores what is new. */
export function reconcileDayOdo(date: string, vehicleId = _activeVehicleId()): void {
  const known = { [date]: {}, ...odometerAround(date, vehicleId) };
  for (const [day, reading] of Object.entries(known)) reconcileTrips(day, vehicleId, reading);
}

function reconcileTrips(date: string, vehicleId: string, reading: DayReading): void {
  const trips = drivenTrips(date, vehicleId);
  if (!trips.length) return;
  const measured = _odoFillGap(trips, reading);
  const left = unexplainedKm(measured ?? trips, reading);
  // What is left of several days isn't driven on the last trip of one.
  const isWhole = !reading.isLong || (left >= 0 && left < WORTH_ASKING_KM);
  const chained = chainOdometer(measured ?? trips, isWhole ? reading : { start: reading.start });
  for (const [at, trip] of trips.entries()) {
    const changes = differences(trip, chained[at]!);
    if (Object.keys(changes).length) amend('kms', trip.id, changes);
  }
  const found = measured?.find((trip) => trip.kmMethod === 'odometer' && !isUnexplained(trip));
  if (found) toast(`${countedKm(found)}km worked out from your odometer (${wayOf(found)})`);
}

/**
 * The trips with the distance that both readings leave for the only trip without one; null when
 * they tell nothing new. One that came from a mistyped reading is worked out again, and what was taken
 * for private shrinks with each drive that somebody remembers.
 */
function _odoFillGap(trips: readonly Trip[], reading: DayReading): Trip[] | null {
  const unmeasured = trips.filter((trip) => lacksKm(trip) || trip.kmMethod === 'odometer');
  const [trip] = unmeasured;
  if (!trip || unmeasured.length > 1) return null;
  // Private km stay while a trip that was logged since has no distance.
  if (isUnexplained(trip) && reading.end == null) return null;
  const left = unexplainedKm(
    trips.filter((other) => other !== trip),
    reading,
  );
  // Less than a km is the rounding of the readings.
  const gap = left >= (isUnexplained(trip) ? 1 : 0) ? left : 0;
  if (gap === countedKm(trip)) return null;
  const filled: Trip =
    gap || isUnexplained(trip)
      ? {
          ...trip,
          km: trip.isReturn ? gap / 2 : gap,
          totalKm: gap,
          kmMethod: 'odometer',
          needsKm: undefined,
        }
      : { ...trip, km: 0, totalKm: 0, kmMethod: undefined, needsKm: true };
  return trips.map((other) => (other === trip ? filled : other));
}

/** What a day's odometer shows beyond its trips, to a tenth of a km; 0 where it isn't known at both ends. */
export function unexplainedKm(trips: readonly Trip[], { start, end }: DayReading): number {
  if (start == null || end == null) return 0;
  const logged = trips.reduce((sum, trip) => sum + countedKm(trip), 0);
  return Math.round((end - start - logged) * 10) / 10;
}

/** The trips, given as they were driven, with the odometer values that follow from each other. */
function chainOdometer(trips: readonly Trip[], reading: DayReading): Trip[] {
  const starts = trips.map((trip) => (trip.odoStartFound ? null : (trip.odoStart ?? null)));
  const ends = trips.map((trip) => (trip.odoEndFound ? null : (trip.odoEnd ?? null)));
  const last = trips.length - 1;
  starts[0] ??= reading.start ?? null;
  ends[last] ??= reading.end ?? null;
  // Values spread one trip further in each round, forwards and backwards.
  for (let round = 0; round < trips.length + 2; round++) {
    for (const [at, trip] of trips.entries()) {
      const km = countedKm(trip);
      if (!lacksKm(trip)) {
        ends[at] ??= plus(starts[at], km);
        starts[at] ??= plus(ends[at], -km);
      }
      if (at === last) continue;
      starts[at + 1] ??= ends[at]!;
      ends[at] ??= starts[at + 1]!;
    }
  }
  return trips.map((trip, at) => {
    const [odoStart, odoEnd] = [starts[at], ends[at]];
    return {
      ...trip,
      odoStart,
      odoEnd,
      odoStartFound: (odoStart != null && isFound(trip.odoStart, trip.odoStartFound)) || undefined,
      odoEndFound: (odoEnd != null && isFound(trip.odoEnd, trip.odoEndFound)) || undefined,
      odoWarn: (odoStart != null && odoEnd != null && odoEnd < odoStart) || undefined,
    };
  });
}

function plus(odometer: number | null | undefined, km: number): number | null {
  return odometer == null ? null : Math.round(odometer + km);
}

function isFound(stored: number | null | undefined, marked: boolean | undefined): boolean {
  return stored == null || marked === true;
}

const WORKED_OUT = [
  'km',
  'totalKm',
  'needsKm',
  'kmMethod',
  'odoStart',
  'odoEnd',
  'odoStartFound',
  'odoEndFound',
  'odoWarn',
] as const satisfies readonly (keyof Trip)[];

function differences(before: Trip, now: Trip): Partial<Trip> {
  const changed = WORKED_OUT.filter((field) => (before[field] ?? null) !== (now[field] ?? null));
  return Object.fromEntries(changed.map((field) => [field, now[field] ?? undefined]));
}

/** What all days were last reconciled from. */
let settled: readonly unknown[] = [];

/** Reconciles every day of which an odometer tells something. */
export function reconcileAllDaysOdo(): void {
  const sources = () => [lists.kms, lists.odo, lists.jobs, lists.docs];
  if (sources().every((list, place) => list === settled[place])) return;
  const days = new Map<string, Parameters<typeof reconcileTrips>>();
  for (const trip of lists.kms) {
    const [date = '', vehicleId] = [trip.date, _kmVehId(trip)];
    if ((trip.odoStart ?? trip.odoEnd) != null) {
      days.set(_odoId(vehicleId, date), [date, vehicleId, {}]);
    }
  }
  for (const vehicleId of new Set(lists.odo.map(({ vid }) => vid || DEFAULT_VEHICLE_ID))) {
    for (const [date, reading] of Object.entries(getOdoReadings(vehicleId))) {
      days.set(_odoId(vehicleId, date), [date, vehicleId, reading]);
    }
  }
  for (const day of days.values()) reconcileTrips(...day);
  settled = sources();
}
