/** Logs the drive to a job or a site visit, from its KM button or because the job is done. */
import { kmTimeOf, workDayOf } from '#core/drive-days';
import { dashed } from '#core/text';
import type { Doc, Job, Trip } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { customerOf } from '#data/names';
import { editJob } from '#features/jobs/job-form';
import { lacksSignal } from '#features/places/route-service';
import { geoRecAddr } from '#features/places/travel-estimate';
import { flashField } from '#ui/flash-field';
import { toast, toastAction } from '#ui/message-bar';
import {
  _kmSaveUnresolved,
  addMeasured,
  driveId,
  logging,
  measured,
  placeLabel,
  removeTrip,
  _kmResolve,
} from './trip-distances';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { countedKm, driveDayOf, kmLogged, lacksKm, tripsOfDay, wayOf } from './trips';
import { _activeVehicleId } from './vehicles';

export function logKmFromCard(jobId: string, date?: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  if (!geoRecAddr(job)) {
    toast('Add an address to this job to log KM');
    editJob(jobId);
    flashField('j-addr');
    return;
  }
  void logOnPress(driveToJob(job, date), 'KMs already logged for this job today');
}

export function logKmFromVisit(docId: string): void {
  const visit = find('docs', docId);
  if (!visit || !geoRecAddr(visit)) {
    toast('Add a site address to this quote first');
    return;
  }
  void logOnPress(driveToVisit(visit), 'KMs already logged for this visit');
}

function driveToJob(job: Job, day?: string): Trip {
  const purpose = job.type || customerOf(job) || 'Work';
  const date = driveDayOf(job, day);
  return {
    ...driveTo(job, date, purpose, workDayOf(job, day)),
    jobId: job.id,
    time: kmTimeOf(job, date),
  };
}

function driveToVisit(visit: Doc): Trip {
  const { id, visitDate = '', visitTime = '' } = visit;
  const purpose = dashed('Quote visit', customerOf(visit));
  return { ...driveTo(visit, visitDate, purpose), docId: id, time: visitTime };
}

function driveTo(stop: Job | Doc, date: string, purpose: string, bookedFor = date): Trip {
  const address = geoRecAddr(stop);
  return {
    id: driveId(bookedFor, stop.id),
    date,
    to: placeLabel(address),
    toFull: address,
    purpose,
    isReturn: false,
    tripType: 'work',
    cardLogged: true,
    vehicleId: _activeVehicleId(),
  };
}

/** A second press fills in the distance that the first one couldn't get. */
async function logOnPress(drive: Trip, alreadyLogged: string): Promise<void> {
  const { date = '', docId } = drive;
  const logged = loggedTrip(drive);
  if (logged && !lacksKm(logged)) {
    toast(alreadyLogged);
    return;
  }
  await logging(date, () => (logged ? _kmResolve(logged) : logPressed(drive)));
  // It may have been the last thing that the day waited for.
  if (docId && !logged) autoLogKmHomeIfDayFinished(date);
}

async function logPressed(drive: Trip): Promise<void> {
  const road = await measured(drive);
  if (loggedTrip(drive)) return;
  if (road.needsKm) {
    _kmSaveUnresolved(drive, road);
    return;
  }
  const trip = addMeasured(drive, road);
  toast(`${trip.km}km logged (${wayOf(trip)})`);
}

/** The drive to the same job or visit on that day, in whichever vehicle. */
function loggedTrip({ date = '', jobId, docId }: Trip): Trip | undefined {
  return tripsOfDay(date).find(
    (trip) => trip.cardLogged && (jobId ? trip.jobId === jobId : trip.docId === docId),
  );
}

/**
 * Logs the drive to a job that was just done. Where more than the signal is missing for its distance it
 * logs nothing and answers null: the caller offers the form.
 */
export async function autoKmForJob(job: Job, date?: string): Promise<Trip | null> {
  const drive = { ...driveToJob(job, date), autoLogged: true };
  return logDone(job, drive, (road) =>
    lacksSignal(road.kmFailure) ? _kmSaveUnresolved(drive, road) : null,
  );
}

/** Logs the drive to a job that was saved as done, with its distance or waiting for it. */
export async function autoLogKmForJob(job: Job): Promise<void> {
  const drive = driveToJob(job);
  const automatic = { ...drive, purpose: `Job: ${drive.purpose}`, autoLogged: true };
  const trip = await logDone(job, automatic, (road) => _kmSaveUnresolved(automatic, road));
  if (trip?.autoLogged && !lacksKm(trip)) toast(`KM logged: ${trip.km}km (${wayOf(trip)})`);
}

/**
 * Offers to remove the drive that marking a job done has logged: it may have been the wrong job. Most are
 * opened again to add work, and were driven to.
 */
export function offerToRemoveDrive({ id }: Job): void {
  if (!kmLogged()) return;
  const logged = lists.kms.filter(({ jobId, autoLogged }) => jobId === id && autoLogged);
  const drive = logged.toSorted((one, other) => (one.loggedAt ?? 0) - (other.loggedAt ?? 0)).at(-1);
  if (!drive) return;
  const km = lacksKm(drive) ? 'drive' : `${countedKm(drive)} km`;
  toastAction('Job re-opened', `Remove its ${km}?`, () => removeTrip(drive));
}

/** What a crew member has done is no drive of the owner's vehicle. */
async function logDone(
  job: Job,
  drive: Trip,
  keep: (road: Partial<Trip>) => Trip | null,
): Promise<Trip | null> {
  if (!kmLogged() || !drive.toFull || job.assignedTo) return null;
  return logging(drive.date ?? '', async () => {
    const road = await measured(drive);
    // Its KM button may have been pressed meanwhile.
    return loggedTrip(drive) ?? (road.needsKm ? keep(road) : addMeasured(drive, road));
  });
}
