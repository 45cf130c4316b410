/**
 * How drives get their distance on the road: from where the day's chain has them begin. When a day
 * changes, the distances that the app has measured follow; what somebody typed stays.
 */
import { type Drive, HOME } from '#core/day-chain';
import { addDays, todayStr } from '#core/days';
import { freshId, grouped } from '#core/records';
import { streetOf } from '#core/text';
import type { Trip } from '#core/types';
import { lists } from '#data/lists';
import { amend, change, find, put, putShared, remove } from '#data/records';
import { BAD_PLACE, googleDayLeg } from '#features/places/road-routing';
import { codeOf, googleRouteErrorMessage } from '#features/places/route-service';
import { toast } from '#ui/message-bar';
import { drivesOf, drivesWith, placeInDay } from './day-drives';
import { reconcileDayOdo } from './odometer-days';
import { kmLogged, lacksKm, sharedDriveId, wayOf } from './trips';
import { _kmVehId } from './vehicles';

/** Trips that were deleted here: their delete would also take a later one with the same id. */
const deletedIds = new Set<string>();

export function removeTrip(trip: Trip): void {
  remove('kms', trip.id);
  deletedIds.add(trip.id);
  settleDay(trip);
}

/**
 * The id that a drive has on whichever device logs it, so that two that log it make one trip. Where
 * that id has gone to another day with its trip, the drive gets a new one.
 */
export function driveId(date: string, what: string): string {
  const id = sharedDriveId(date, what);
  return find('kms', id) || deletedIds.has(id) ? freshId('k_') : id;
}

/** The part of an address that trips are labelled with; home when there is none. */
export function placeLabel(address: string | null | undefined): string {
  return streetOf(address ?? undefined) || HOME;
}

/** What a distance from the route function sets. */
function roadKm(km: number, isReturn?: boolean): Partial<Trip> {
  return {
    km,
    totalKm: isReturn ? km * 2 : km,
    needsKm: undefined,
    kmFailure: undefined,
    kmMethod: 'google_routes',
    kmCalculatedAt: new Date().toISOString(),
  };
}

/** What the road sets on a drive, logged already or about to be: its way and distance, or why there's none. */
export async function measured(trip: Trip): Promise<Partial<Trip>> {
  const drives = drivesWith(trip);
  const drive = drives.find((one) => one.trip?.id === trip.id);
  // The chain leaves personal trips out.
  if (!drive) return unmeasured('STOP_NOT_FOUND');
  const key = keyOf(drive);
  unmet.set(key, undefined);
  try {
    const { km } = await googleDayLeg(drives, drive);
    unmet.delete(key);
    return { ...wayFields(trip, drive), ...roadKm(km, trip.isReturn) };
  } catch (failure) {
    const code = codeOf(failure, 'ROUTE_FAILED');
    unmet.set(key, code);
    return { ...wayFields(trip, drive), ...unmeasured(code) };
  }
}

function wayFields({ toFull }: Trip, { from, to }: Drive): Partial<Trip> {
  return {
    from: placeLabel(from),
    fromFull: from,
    ...(toFull && { to: placeLabel(to), toFull: to }),
    measured: { from, to },
  };
}

function unmeasured(kmFailure: string): Partial<Trip> {
  return { km: 0, totalKm: 0, needsKm: true, kmFailure };
}

/** The drives that are being measured for the logbook, with their days. */
const underWay = new Map<Promise<unknown>, string>();

/** Runs what measures a drive and logs it. */
export async function logging<T>(date: string, log: () => Promise<T>): Promise<T> {
  const logged = log();
  underWay.set(logged, date);
  try {
    return await logged;
  } finally {
    underWay.delete(logged);
  }
}

/** Waits until no drive of a day is being measured any more. */
export async function allLogged(date: string): Promise<void> {
  for (const [logged, day] of underWay) if (day === date) await Promise.allSettled([logged]);
}

/** Logs a drive with the distance that was measured, and answers it. */
export function addMeasured(trip: Trip, road: Partial<Trip>): Trip {
  const logged = { ...trip, ...road, loggedAt: Date.now() };
  put('kms', logged);
  settleDay(trip);
  return logged;
}

/** Keeps a drive whose distance can't be had now: it counts for nothing until somebody knows. */
export function _kmSaveUnresolved(
  trip: Trip,
  road: Partial<Trip>,
  reason = googleRouteErrorMessage(road.kmFailure),
): Trip {
  const flagged: Trip = { ...trip, ...road, loggedAt: Date.now() };
  // Another device may have measured the same drive: its distance must win. One that somebody has deleted
  // is logged anew.
  putShared('kms', flagged, flagged);
  // Its road has just been asked for in vain.
  reconcileDayOdo(trip.date ?? '', _kmVehId(trip));
  const why = reason.replace(/\.$/, '') || 'couldn’t work out the distance';
  toast(`Trip saved without the km — ${why}. Tap KM again in signal, or add it in Expenses.`);
  return flagged;
}

/** Logs a drive whose places and distance somebody gave, in its place of the day. */
export function logGiven(trip: Trip, km: number): Trip {
  const logged = {
    ...trip,
    ...roadKm(km, trip.isReturn),
    after: placeInDay(trip),
    loggedAt: Date.now(),
  };
  put('kms', logged);
  settleDay(logged);
  return logged;
}

/** A press on the KM button of a trip without a distance asks for it again. */
export async function _kmResolve(trip: Trip): Promise<void> {
  const road = await measured(trip);
  const before = find('kms', trip.id);
  // Somebody may have typed the distance meanwhile.
  if (!before || !lacksKm(before)) return;
  if (road.needsKm) {
    toast('Google still can’t verify that route — add the distance in Expenses.');
    return;
  }
  const filled = change('kms', trip.id, road);
  if (!filled) return;
  settleDay(filled);
  toast(`${filled.km}km filled in (${wayOf(filled)})`);
}

/** Brings the rest of a trip's day into line once the trip was logged, changed or deleted. */
export function settleDay(trip: Trip): void {
  const [date, vehicleId] = [trip.date ?? '', _kmVehId(trip)];
  reconcileDayOdo(date, vehicleId);
  void measureAnew(date, vehicleId);
}

/** The drives that have been asked for in vain, and why: another change doesn't ask for them again. */
const unmet = new Map<string, string | undefined>();

/**
 * Measures the drives that begin or end elsewhere by now. Without signal each keeps its km until the day's
 * next answer.
 */
async function measureAnew(date: string, vehicleId: string): Promise<void> {
  const asked = new Set<string>();
  for (;;) {
    const drive = drivesOf(date, vehicleId).find(
      (one) => isOutdated(one) && !asked.has(keyOf(one)),
    );
    if (!drive?.trip) return;
    const key = keyOf(drive);
    asked.add(key);
    const road = await measured(drive.trip);
    if (road.needsKm) continue;
    // Answers come late: the day or the trip may have changed again.
    const now = drivesOf(date, vehicleId).find(({ trip }) => trip?.id === drive.trip!.id);
    if (!now?.trip || !isOutdated(now) || keyOf(now) !== key) continue;
    amend('kms', now.trip.id, road);
    reconcileDayOdo(date, vehicleId);
  }
}

function keyOf({ trip, from, to }: Drive): string {
  return JSON.stringify([trip?.id, trip?.isReturn, from, to]);
}

function isOutdated(drive: Drive): boolean {
  const { trip } = drive;
  // The odometer's distance is worked out by itself.
  if (!trip?.measured || trip.kmMethod === 'odometer') return false;
  return lacksKm(trip) || isElsewhere(drive);
}

function isElsewhere({ trip, from, to }: Drive): boolean {
  const way = trip?.measured;
  return way !== undefined && (way.from !== from || way.to !== to);
}

/** For how long devices may have logged without hearing of each other, in days. */
const APART_DAYS = 7;

/**
 * Measures anew what has changed in the last days with the records: a job's address, its time, or what
 * another device has logged. What couldn't be measured waits for the signal.
 */
export function settleRecentDays(): void {
  if (!kmLogged()) return;
  const since = addDays(todayStr(), -APART_DAYS);
  const recent = lists.kms.filter(({ date = '', measured }) => measured && date >= since);
  for (const [trip] of grouped(recent, (one) => `${one.date} ${_kmVehId(one)}`).values()) {
    const [date, vehicleId] = [trip!.date!, _kmVehId(trip!)];
    const isNews = (drive: Drive) => isOutdated(drive) && !unmet.has(keyOf(drive));
    if (drivesOf(date, vehicleId).some(isNews)) void measureAnew(date, vehicleId);
  }
}

/** The signal may be back: asks again for all but the places that nobody could find. */
export function measureUnmet(): void {
  for (const [key, failure = ''] of unmet) if (!BAD_PLACE.includes(failure)) unmet.delete(key);
  settleRecentDays();
}
