/** What the logbook knows of a day. The Schedule asks for every job of every repaint. */
import { HOME } from '#core/day-chain';
import { _localDay, todayStr } from '#core/days';
import { kmDayOf, workDayOf } from '#core/drive-days';
import type { Period } from '#core/financial-years';
import { _inPeriod } from '#core/money';
import { toNumber } from '#core/numbers';
import { streetOf } from '#core/text';
import type { Job, Trip } from '#core/types';
import { BIZ } from '#data/business';
import { indexed } from '#data/indexed';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { maySave } from '#data/roles';
import { byTime } from '#features/schedule/timeline-days';

const tripsByDay = indexed('kms', ({ date = '' }) => date);

/** All trips of a day, booked ones included, as they're stored. */
export function tripsOfDay(date: string): readonly Trip[] {
  return tripsByDay().get(date) ?? [];
}

/** Whether this business logs kilometres, and this login for it: else no screen offers to. */
export function kmLogged(): boolean {
  return BIZ.kmEnabled !== false && maySave('kms');
}

/** Planned ahead and not driven yet: it stands on the Schedule and counts for nothing. */
export function isBooked(trip: Trip): boolean {
  return trip.scheduled === true && trip.status === 'booked';
}

/** The trips that were driven in a period, both days included; what is planned isn't yet. */
export function drivenBetween({ start, end }: Period, today = todayStr()): Trip[] {
  const last = end < today ? end : today;
  return lists.kms.filter(
    (trip) => !isBooked(trip) && _inPeriod(_localDay(trip.date), start, last),
  );
}

/** The booked trips of a day, by time. */
export function tripsOnDate(date: string): Trip[] {
  return tripsOfDay(date)
    .filter(isBooked)
    .sort((a, b) => byTime(a.time, b.time));
}

/** The id that the drive to a stop has on every device: it names the day that the work was booked for. */
export function sharedDriveId(day: string, what: string): string {
  return `k_${day}_${what}`;
}

/**
 * The drive that is logged to a job, or to its work of one day. Some note the day that a job was booked for,
 * though it was done before; and one to work that was done early stays its drive when the job is opened again.
 */
function loggedDriveTo(job: Job, day?: string): Trip | undefined {
  const work = workDayOf(job, day);
  return [...tripsOfDay(kmDayOf(job, day)), ...tripsOfDay(work), ...earlyDriveTo(job, work)].find(
    (trip) => trip.cardLogged && trip.jobId === job.id,
  );
}

/** Not one that somebody has moved to another day by hand. */
function earlyDriveTo({ id, date = '', doneAt }: Job, work: string): Trip[] {
  const drive = doneAt && find('kms', sharedDriveId(work, id));
  if (!drive || !drive.date) return [];
  return _localDay(doneAt) <= drive.date && drive.date < date ? [drive] : [];
}

/** The day on which the drive to a job, or to its work of one day, stands or will stand in the logbook. */
export function driveDayOf(job: Job, day?: string): string {
  return loggedDriveTo(job, day)?.date ?? kmDayOf(job, day);
}

export function isJobKmTicked(job: Job, day?: string): boolean {
  return loggedDriveTo(job, day) !== undefined;
}

export function isVisitKmTicked(docId: string, date: string): boolean {
  return tripsOfDay(date).some((trip) => trip.cardLogged && trip.docId === docId);
}

/**
 * Nobody knows its distance yet. On another device it may have been measured meanwhile: then the
 * distance counts, whatever this one has noted.
 */
export function lacksKm(trip: Trip): boolean {
  return trip.needsKm === true && !trip.totalKm;
}

/** Where the odometer's km went that no other trip of the day explains. */
export const UNKNOWN = 'Unknown';

export function isUnexplained({ from, kmMethod }: Trip): boolean {
  return from === UNKNOWN && kmMethod === 'odometer';
}

/** The distance that the logbook counts. */
export function countedKm({ totalKm, km }: Trip): number {
  return toNumber(totalKm ?? km);
}

/** Where a trip went, as fully as it's known. */
export function destinationOf(trip: Trip): string {
  return trip.toFull || trip.to || '';
}

/** '12 Smith St → Home' */
export function wayOf({ from, to, toFull }: Trip): string {
  return `${from || HOME} → ${to || streetOf(toFull)}`;
}
