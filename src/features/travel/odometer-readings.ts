/** The odometer of each vehicle at both ends of a day's driving. */
import { isObject, parseObject } from '#core/text';
import type { OdometerReading } from '#core/types';
import { lists } from '#data/lists';
import { find, putShared, receive, remove } from '#data/records';
import { readText, removeKey, writeText } from '#data/storage';
import { dk, K } from '#data/store';
import { _activeVehicleId, DEFAULT_VEHICLE_ID } from './vehicles';

export type DayReading = Pick<OdometerReading, 'start' | 'end'>;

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

/** A vehicle's readings by day. */
export function getOdoReadings(vehicleId = _activeVehicleId()): Record<string, DayReading> {
  const readings: Record<string, DayReading> = {};
  for (const { vid, date, start, end } of lists.odo) {
    if (!date || (vid || DEFAULT_VEHICLE_ID) !== vehicleId) continue;
    readings[date] = { ...(start != null && { start }), ...(end != null && { end }) };
  }
  return readings;
}

/**
 * The one writer of readings; with neither value there is none. `startFound` says that the start
 * was worked out and not read.
 */
export function setOdoReading(
  vehicleId: string,
  date: string,
  start: number | null | undefined,
  end: number | null | undefined,
  startFound = false,
): void {
  if (!date) return;
  const stored = odoReading(vehicleId, date);
  if (start == null && end == null) {
    if (stored) remove('odo', stored.id);
    return;
  }
  const same =
    stored &&
    (stored.start ?? null) === (start ?? null) &&
    (stored.end ?? null) === (end ?? null) &&
    Boolean(stored.startFound) === startFound;
  if (same) return;
  // The phone reads the start of the day, and somebody else may note its end.
  putShared('odo', {
    ...stored,
    id: _odoId(vehicleId, date),
    vid: vehicleId,
    date,
    start: start ?? undefined,
    end: end ?? undefined,
    startFound: startFound || undefined,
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
