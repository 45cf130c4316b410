/** The drive that brings a vehicle home closes its day. */
import { HOME } from '#core/day-chain';
import { localTimeStr, todayStr } from '#core/days';
import { isClosed } from '#core/job-statuses';
import type { Trip } from '#core/types';
import { jobsOn } from '#data/day-work';
import { find } from '#data/records';
import { toast } from '#ui/message-bar';
import { drivesOf, isHomeKmLogged, vehiclesOut } from './day-drives';
import {
  _kmSaveUnresolved,
  addMeasured,
  allLogged,
  driveId,
  measured,
  _kmResolve,
} from './trip-distances';
import { kmLogged, lacksKm, tripsOfDay, wayOf } from './trips';
import { _activeVehicleId } from './vehicles';

const FAILED = 'Google couldn’t verify the road route';

/** The days whose trip home is being measured. */
const _homeKmLogging = new Set<string>();

/** Logs the trip home of a day, or fills in the distance of one that has none yet. */
export async function logKmHome(date: string, automatic = false): Promise<void> {
  if (_homeKmLogging.has(date)) return;
  _homeKmLogging.add(date);
  try {
    // It begins where the last of them ends.
    await allLogged(date);
    await logHome(date, automatic);
  } finally {
    _homeKmLogging.delete(date);
  }
}

async function logHome(date: string, automatic: boolean): Promise<void> {
  const unmeasured = tripsOfDay(date).find((trip) => trip.homeReturn && lacksKm(trip));
  const out = vehiclesOut(date);
  if (out.length) {
    // Whoever presses the button means the vehicle in use.
    for (const id of automatic ? out : out.slice(0, 1)) await logVehicleHome(date, id, automatic);
  } else if (unmeasured) {
    await _kmResolve(unmeasured);
  } else {
    toast(
      isHomeKmLogged(date)
        ? 'Trip home already logged for this day'
        : 'Tap the KM button on a job or visit first to start the chain',
    );
  }
}

async function logVehicleHome(date: string, vehicleId: string, automatic: boolean): Promise<void> {
  const trip = tripHome(date, vehicleId);
  // Whoever presses the button is home. One that logs itself ends the day, whatever else comes.
  const time = !automatic && date === todayStr() ? localTimeStr(new Date()) : undefined;
  const road = await measured(trip);
  // Another device may have logged it meanwhile.
  if (!vehiclesOut(date).includes(vehicleId)) return;
  if (road.needsKm) {
    _kmSaveUnresolved({ ...trip, time }, road, FAILED);
    return;
  }
  const logged = addMeasured({ ...trip, time }, road);
  toast(`${automatic ? 'Day finished ✓ ' : ''}${logged.km}km logged (${wayOf(logged)})`);
}

function tripHome(date: string, vehicleId: string): Trip {
  return {
    id: driveId(date, `home_${vehicleId}`),
    date,
    to: HOME,
    purpose: 'Return home',
    isReturn: false,
    tripType: 'work',
    homeReturn: true,
    vehicleId,
  };
}

/** Logs the trip home once nothing of today is left to drive to; answers whether it does. */
export function autoLogKmHomeIfDayFinished(date: string): boolean {
  const isDue =
    kmLogged() &&
    date === todayStr() &&
    !_homeKmLogging.has(date) &&
    isDayFinished(date) &&
    vehiclesOut(date).length > 0;
  if (isDue) void logKmHome(date, true);
  return isDue;
}

function isDayFinished(date: string): boolean {
  const jobs = jobsOn(date);
  const isAhead = drivesOf(date, _activeVehicleId()).some(
    ({ id, trip }) => !trip && !find('jobs', id),
  );
  return jobs.length > 0 && jobs.every(isClosed) && !isAhead;
}
