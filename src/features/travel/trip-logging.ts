/** Logs the drive to a job or a site visit, from its KM button or because the job is done. */
import { kmDayOf } from '#core/days';
import { dashed } from '#core/text';
import type { Doc, Job, Trip } from '#core/types';
import { find } from '#data/records';
import { customerOf } from '#data/names';
import { editJob } from '#features/jobs/job-form';
import { googleDayLeg } from '#features/places/road-routing';
import type { RouteLeg } from '#features/places/route-cache';
import { geoRecAddr } from '#features/places/travel-estimate';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { _prevStopAddr } from './day-stops';
import {
  _kmSaveUnresolved,
  addMeasured,
  driveId,
  placeLabel,
  retryDistance,
} from './trip-distances';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { kmLogged, lacksKm, tripsOfDay, wayOf } from './trips';
import { _activeVehicleId, _kmVehId } from './vehicles';

/** A drive to a stop of the day's chain. */
interface Drive {
  readonly stop: 'jobId' | 'docId';
  readonly id: string;
  readonly date: string;
  readonly time: string | undefined;
  readonly address: string;
  readonly purpose: string;
}

export function logKmFromCard(jobId: string, date?: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  if (!geoRecAddr(job)) {
    toast('Add an address to this job to log KM');
    editJob(jobId);
    flashField('j-addr');
    return;
  }
  logOnPress(driveToJob(job, date), 'KMs already logged for this job today');
}

export function logKmFromVisit(docId: string): void {
  const visit = find('docs', docId);
  if (!visit || !geoRecAddr(visit)) {
    toast('Add a site address to this quote first');
    return;
  }
  logOnPress(driveToVisit(visit), 'KMs already logged for this visit');
}

function driveToJob(job: Job, date = kmDayOf(job)): Drive {
  const { id, time, type } = job;
  return {
    stop: 'jobId',
    id,
    date,
    time,
    address: geoRecAddr(job),
    purpose: type || customerOf(job) || 'Work',
  };
}

function driveToVisit(visit: Doc): Drive {
  const { id, visitDate = '', visitTime } = visit;
  return {
    stop: 'docId',
    id,
    date: visitDate,
    time: visitTime,
    address: geoRecAddr(visit),
    purpose: dashed('Quote visit', customerOf(visit)),
  };
}

/** A second press fills in the distance that the first one couldn't get. */
function logOnPress(drive: Drive, alreadyLogged: string): void {
  const { stop, id, date } = drive;
  const pending = _kmPending(stop, id, date);
  if (!pending && loggedTrip(drive)) {
    toast(alreadyLogged);
    return;
  }
  const vehicleId = pending ? _kmVehId(pending) : _activeVehicleId();
  googleDayLeg(date, id, vehicleId, (leg, code) => {
    if (pending) {
      retryDistance(pending.id, leg, originOf(drive, vehicleId));
    } else if (!loggedTrip(drive)) {
      const trip = tripOf(drive, vehicleId);
      if (leg) tellLogged(addMeasured(trip, leg.km));
      else _kmSaveUnresolved(trip, code);
      // It may have been the last thing that the day waited for.
      if (stop === 'docId') autoLogKmHomeIfDayFinished(date);
    }
  });
}

function tellLogged(trip: Trip): void {
  toast(`${trip.km}km logged (${wayOf(trip)})`);
}

function loggedTrip({ stop, id, date }: Drive): Trip | undefined {
  return tripsOfDay(date).find((trip) => trip.cardLogged && trip[stop] === id);
}

/** The trip to a job or a visit that still has no distance. */
function _kmPending(stop: 'jobId' | 'docId', id: string, date: string): Trip | undefined {
  return tripsOfDay(date).find((trip) => trip.cardLogged && lacksKm(trip) && trip[stop] === id);
}

function originOf({ date, time, id }: Drive, vehicleId: string): string {
  return placeLabel(_prevStopAddr(date, time, id, vehicleId));
}

function tripOf(drive: Drive, vehicleId: string): Trip {
  const { stop, id, date, address, purpose } = drive;
  return {
    id: driveId(date, id),
    date,
    from: originOf(drive, vehicleId),
    to: placeLabel(address),
    toFull: address,
    purpose,
    isReturn: false,
    tripType: 'work',
    [stop]: id,
    cardLogged: true,
    vehicleId,
  };
}

/**
 * Logs the drive to a job that was just done; answers null when no distance can be had, and then
 * logs nothing: the caller offers the form.
 */
export function autoKmForJob(job: Job, done: (trip: Trip | null) => void, date?: string): void {
  logDone(driveToJob(job, date), done, (trip, leg) => leg && addMeasured(trip, leg.km));
}

/** Logs the drive to a job that was saved as done, with its distance or waiting for it. */
export function autoLogKmForJob(job: Job, done: (trip: Trip | null) => void): void {
  const drive = driveToJob(job);
  logDone(drive, done, (trip, leg, code) => {
    const automatic = { ...trip, purpose: `Job: ${drive.purpose}`, autoLogged: true };
    if (!leg) return _kmSaveUnresolved(automatic, code);
    const logged = addMeasured(automatic, leg.km);
    toast(`KM logged: ${leg.km}km (${wayOf(logged)})`);
    return logged;
  });
}

function logDone(
  drive: Drive,
  done: (trip: Trip | null) => void,
  keep: (trip: Trip, leg: RouteLeg | null, code?: string) => Trip | null,
): void {
  if (!kmLogged() || !drive.address) {
    done(null);
    return;
  }
  const vehicleId = _activeVehicleId();
  googleDayLeg(drive.date, drive.id, vehicleId, (leg, code) => {
    // Its KM button may have been pressed meanwhile.
    done(loggedTrip(drive) ?? keep(tripOf(drive, vehicleId), leg, code));
  });
}
