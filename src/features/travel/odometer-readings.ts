/**
 * What the odometer of each vehicle showed on which day. Somebody reads it on some mornings; the days from one
 * reading to the next follow from their trips, the latest first. Each ends where the next one begins, so what
 * no trip explains was driven on the day of the earlier reading:
 *
 *     Fri  45,000 is read       45,000 → 45,166
 *     Sat  60 km of trips       45,166 → 45,226
 *     Mon  45,226 is read       45,226 →
 */
import { addDays, daysBetween } from '#core/days';
import { byText, isObject, parseObject } from '#core/text';
import type { OdometerReading, Trip } from '#core/types';
import { indexed } from '#data/indexed';
import { lists } from '#data/lists';
import { find, putShared, receive, remove } from '#data/records';
import { readText, removeKey, writeText } from '#data/storage';
import { dk, K } from '#data/store';
import { countedKm, isBooked, isUnexplained, lacksKm, tripsOfDay } from './trips';
import { _activeVehicleId, _kmVehId, DEFAULT_VEHICLE_ID } from './vehicles';

/** A day's odometer at both ends. */
export interface DayReading {
  readonly start?: number | undefined;
  readonly end?: number | undefined;
  /** The readings around it are days apart: what no trip explains may have been driven on any of them. */
  readonly isLong?: true | undefined;
}

/** What somebody has read on a morning. */
export interface MorningReading extends OdometerReading {
  readonly date: string;
  readonly start: number;
}

/** Nobody drives that far in a day: a reading is mistyped. */
const FARTHEST_KM = 1000;

/** The single object that older versions kept all readings in, as it was found. */
const ODO_LEGACY_KEY = 'vlm_odometer_legacy';
/** The stamp of a converted reading: it loses every merge against one that somebody gave. */
const MIGRATED_U = 1;

/** The same on every device, so that a vehicle has one reading a day. */
export function _odoId(vehicleId: string, date: string): string {
  return `${vehicleId}:${date}`;
}

export function odoReading(vehicleId: string, date: string): OdometerReading | undefined {
  return find('odo', _odoId(vehicleId, date));
}

const readByVehicle = indexed(
  'odo',
  ({ vid, date, start, startFound }) =>
    date && start && !startFound ? vid || DEFAULT_VEHICLE_ID : undefined,
  (one, other) => byText(one.date, other.date),
);

/** What somebody has read of a vehicle's odometer, the earliest first. */
export function morningReadings(vehicleId: string): readonly MorningReading[] {
  return (readByVehicle().get(vehicleId) ?? []) as readonly MorningReading[];
}

/** What is known of a vehicle's odometer, by day. */
export function getOdoReadings(vehicleId = _activeVehicleId()): Record<string, DayReading> {
  const known: Record<string, DayReading> = {};
  for (const { vid, date } of lists.odo) {
    if (!date || (vid || DEFAULT_VEHICLE_ID) !== vehicleId) continue;
    for (const day of [addDays(date, -1), date]) {
      if (!known[day]) Object.assign(known, odometerAround(day, vehicleId));
    }
  }
  return known;
}

/**
 * The same for one day and those that are worked out with it: a trip that is added between two readings changes
 * all days since the earlier one.
 */
export function odometerAround(date: string, vehicleId: string): Record<string, DayReading> {
  const readings = morningReadings(vehicleId);
  const at = readings.findLastIndex((reading) => reading.date <= date);
  const [last, next] = [readings[at], readings[at + 1]];
  if (last && next && follows(last, next)) return daysFrom(last, next, vehicleId);
  if (last?.date !== date) return dayBeforeReading(date, vehicleId);
  return { [date]: { start: last.start, end: next ? undefined : last.end } };
}

/** Whether a vehicle can have gone from one reading to the other: else one is mistyped, or it's another car. */
export function follows(
  last: MorningReading,
  next: Pick<MorningReading, 'date' | 'start'>,
): boolean {
  const km = next.start - last.start;
  return km >= 0 && km < FARTHEST_KM * daysBetween(last.date, next.date);
}

function daysFrom(
  { date, start }: MorningReading,
  next: MorningReading,
  vehicleId: string,
): Record<string, DayReading> {
  const days: Record<string, DayReading> = {};
  let end: number | undefined = next.start;
  for (let day = addDays(next.date, -1); day > date && end; day = addDays(day, -1)) {
    const trips = tripsIn(vehicleId, day);
    if (!trips.length) continue;
    const begin: number | undefined = trips.some(isUnmeasured)
      ? undefined
      : end - measuredKm(trips);
    days[day] = { start: begin, end };
    end = begin;
  }
  if (addDays(date, 1) === next.date) return { [date]: { start, end } };
  // The odometer tells the one distance that a day lacks, but not how many of a weekend's km were that drive.
  const isKnown = end && !tripsIn(vehicleId, date).some(isUnmeasured);
  return { ...days, [date]: isKnown ? { start, end, isLong: true } : { start } };
}

/** Before the first reading of all, and where those around it don't fit, only the day before one is known. */
function dayBeforeReading(date: string, vehicleId: string): Record<string, DayReading> {
  const end =
    odoReading(vehicleId, addDays(date, 1))?.start ?? odoReading(vehicleId, date)?.end ?? 0;
  const trips = tripsIn(vehicleId, date);
  const driven = measuredKm(trips);
  const isKnown = driven > 0 && driven < end && !trips.some(isUnmeasured);
  return isKnown ? { [date]: { start: end - driven, end } } : {};
}

/** What the odometer has told of a drive holds while its day is read at both ends. */
function isUnmeasured(trip: Trip): boolean {
  return lacksKm(trip) || (trip.kmMethod === 'odometer' && !isUnexplained(trip));
}

function tripsIn(vehicleId: string, date: string): Trip[] {
  return tripsOfDay(date).filter((trip) => !isBooked(trip) && _kmVehId(trip) === vehicleId);
}

/** In whole km, without those that the odometer itself has told. */
function measuredKm(trips: readonly Trip[]): number {
  const measured = trips.filter(({ kmMethod }) => kmMethod !== 'odometer');
  return Math.round(measured.reduce((sum, trip) => sum + countedKm(trip), 0));
}

/** The one writer of readings; with neither value there is none. */
export function setOdoReading(
  vehicleId: string,
  date: string,
  start: number | null | undefined,
  end: number | null | undefined,
): void {
  if (!date) return;
  const stored = odoReading(vehicleId, date);
  if (start == null && end == null) {
    if (stored) remove('odo', stored.id);
    return;
  }
  const same =
    stored && (stored.start ?? null) === (start ?? null) && (stored.end ?? null) === (end ?? null);
  if (same) return;
  // The phone reads the start of the day, and somebody else may note its end.
  putShared('odo', {
    ...stored,
    id: _odoId(vehicleId, date),
    vid: vehicleId,
    date,
    start: start ?? undefined,
    end: end ?? undefined,
    startFound: undefined,
  });
}

/** Turns what older versions stored into readings, once; every device does so by itself. */
export function _odoMigrate(): void {
  const text = readText(dk(K.odo));
  const older = parseObject(text);
  if (!text || !older) return;
  writeText(dk(ODO_LEGACY_KEY), text);
  receive('odo', ...readingsOf(older));
  removeKey(dk(K.odo));
}

/** By vehicle and day; before there were vehicles, by day alone. */
export function readingsOf(older: Record<string, unknown>): OdometerReading[] {
  const vehicles =
    older._pv === 1 && isObject(older.veh) ? older.veh : { [DEFAULT_VEHICLE_ID]: older };
  return Object.entries(vehicles).flatMap(([vid, days]) =>
    Object.entries(isObject(days) ? days : {}).flatMap(([date, reading]) => {
      const { start, end } = isObject(reading) ? reading : { start: reading };
      if (typeof start !== 'number' && typeof end !== 'number') return [];
      return {
        id: _odoId(vid, date),
        vid,
        date,
        ...(typeof start === 'number' && { start }),
        ...(typeof end === 'number' && { end }),
        _u: MIGRATED_U,
      };
    }),
  );
}
