/** The chain of a day, as the records have it by now: whoever wants to know where a drive begins asks here. */
import {
  _kmDriveOrder,
  type Day,
  dayChain,
  type Drive,
  HOME,
  possibleDrives,
} from '#core/day-chain';
import { localDayStr, localTimeStr } from '#core/days';
import { byText, folded, streetOf } from '#core/text';
import type { Trip } from '#core/types';
import { jobsOn, visitsOn } from '#data/day-work';
import { isSamePlace } from '#features/places/road-routing';
import { countedKm, driveDayOf, isBooked, isUnexplained, lacksKm, tripsOfDay } from './trips';
import { _activeVehicleId, _kmVehId } from './vehicles';

function dayOf(date: string, all: readonly Trip[], vehicleId?: string): Day {
  const own = all.filter((trip) => !vehicleId || _kmVehId(trip) === vehicleId);
  return {
    // What was done early is no stop any more.
    jobs: jobsOn(date).filter((job) => driveDayOf(job, date) === date),
    visits: visitsOn(date),
    trips: own.filter((trip) => !isBooked(trip)),
    booked: own.filter(isBooked),
    driven: new Set(
      all.flatMap(({ cardLogged, jobId, docId }) => (cardLogged && (jobId || docId)) || []),
    ),
    isHome,
  };
}

function isHome(address: string): boolean {
  return address === HOME || isSamePlace(address, HOME);
}

export function drivesOf(
  date: string,
  vehicleId: string,
  trips: readonly Trip[] = tripsOfDay(date),
): Drive[] {
  return dayChain(dayOf(date, trips, vehicleId));
}

/** The chain of a trip's day with the trip in it as one that was driven, logged already or not. */
export function drivesWith(trip: Trip): Drive[] {
  const driven = isBooked(trip) ? { ...trip, status: 'done' } : trip;
  return drivesOf(trip.date ?? '', _kmVehId(trip), [...othersOfDay(trip), driven]);
}

/** Where a trip begins that is driven when it says, and the drive that ended there; none at home. */
export function originOf(trip: Trip): { readonly from: string; readonly before?: Drive } {
  const drives = drivesWith(trip);
  const at = drives.findIndex((drive) => drive.trip?.id === trip.id);
  const from = drives[at]?.from ?? HOME;
  return { from, ...(from !== HOME && { before: drives[at - 1] }) };
}

function othersOfDay({ id, date = '' }: Trip): Trip[] {
  return tripsOfDay(date).filter((other) => other.id !== id);
}

/** The trips of a day as they were driven, the same on every device; those of all vehicles without one. */
export function drivenTrips(date: string, vehicleId?: string): Trip[] {
  return _kmDriveOrder(dayOf(date, tripsOfDay(date), vehicleId));
}

/**
 * Driven trips by day, the earliest first, each day's in the order in which they were driven. A trip home
 * is none while another drive has brought the vehicle there, nor are unexplained km once all are explained.
 */
export function byDayDriven(trips: readonly Trip[], vehicleId?: string): Trip[][] {
  const wanted = new Set(
    trips.filter(
      (trip) => !(trip.homeReturn || isUnexplained(trip)) || lacksKm(trip) || countedKm(trip) > 0,
    ),
  );
  const days = [...new Set(trips.map(({ date = '' }) => date))].sort(byText);
  return days.map((day) => drivenTrips(day, vehicleId).filter((trip) => wanted.has(trip)));
}

/**
 * The place in its day of a trip that has no time: behind the last drive that ended where it begins.
 * Undefined where none did; then the trip changes no other drive.
 */
export function placeInDay(trip: Trip): readonly string[] | undefined {
  const { date = '', from = '', fromFull, tripType, crewId, loggedAt = Date.now() } = trip;
  if (tripType === 'personal' || crewId) return undefined;
  const start = fromFull || from;
  // Whoever types a way from home once the trip home is logged has been home.
  const drives = possibleDrives(dayOf(date, othersOfDay(trip), _kmVehId(trip))).filter(
    (drive) => !drive.trip?.homeReturn || (drive.trip.loggedAt ?? 0) <= loggedAt,
  );
  const beginsAfter = ({ end }: Drive) => isMeant(start, end);
  const now = new Date(loggedAt);
  const isOver = ({ trip: logged, time = '' }: Drive) =>
    logged || `${date} ${time}` <= `${localDayStr(now)} ${localTimeStr(now)}`;
  // Where the vehicle has been comes before where it's still expected.
  let at = drives.findLastIndex((drive) => isOver(drive) && beginsAfter(drive));
  if (at < 0 && !isHome(start)) {
    at = drives.findIndex(beginsAfter);
    if (at < 0) return undefined;
  }
  // Nobody is expected at a cancelled job, and the chain passes it by. Whoever begins there has been there, and
  // the ways there and back that came next began there, too.
  const before = drives[at]?.from ?? '';
  for (let next = at + 1; drives[next]?.from === before; next++) {
    if (isOver(drives[next]!) && drives[next]!.end === before) at = next;
  }
  return drives
    .slice(0, at + 1)
    .map(({ id }) => id)
    .toReversed();
}

/** Forms and trips name a place by the first part of its address as well. */
function isMeant(text: string, place: string): boolean {
  return folded(text) === folded(streetOf(place)) || isSamePlace(text, place);
}

/** Where a vehicle stands after the last drive of a day that is logged; undefined before there is one. */
export function whereIs(date: string, vehicleId: string): string | undefined {
  const driven = drivesOf(date, vehicleId).filter(({ trip }) => trip);
  // The trip home stays when the drives before it were logged by mistake.
  return driven.some(({ trip }) => !trip!.homeReturn) ? driven.at(-1)!.end : undefined;
}

/** The vehicles that were driven on a day, the one in use first, and where they are. */
function placesOf(date: string): [vehicleId: string, place: string][] {
  const vehicles = new Set([_activeVehicleId(), ...tripsOfDay(date).map(_kmVehId)]);
  return [...vehicles].flatMap((vehicleId) => {
    const place = whereIs(date, vehicleId);
    return place === undefined ? [] : [[vehicleId, place]];
  });
}

/** The vehicles that a day's drives haven't brought home yet, the one in use first. */
export function vehiclesOut(date: string): string[] {
  return placesOf(date).flatMap(([vehicleId, place]) => (isHome(place) ? [] : vehicleId));
}

/** Whether all vehicles that were driven on a day are home again. */
export function isHomeKmLogged(date: string): boolean {
  const places = placesOf(date);
  return places.length > 0 && places.every(([, place]) => isHome(place));
}
