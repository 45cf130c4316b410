/** The last drive of a day closes its chain: from the last stop that was logged back home. */
import { jobOccursOnDay, todayStr } from '#core/days';
import { isClosed } from '#core/job-statuses';
import type { Trip } from '#core/types';
import { HOME_ADDR } from '#data/business';
import { lists } from '#data/lists';
import { googleRouteBetween } from '#features/places/road-routing';
import { toast } from '#ui/message-bar';
import { _dayStops } from './day-stops';
import {
  _kmSaveUnresolved,
  addMeasured,
  driveId,
  placeLabel,
  retryDistance,
} from './trip-distances';
import {
  destinationOf,
  isBooked,
  isVisitKmTicked,
  kmLogged,
  lacksKm,
  tripsOfDay,
  wayOf,
} from './trips';
import { _activeVehicleId, _kmVehId } from './vehicles';

const FAILED = 'Google couldn’t verify the road route';

/** The days whose trip home is being measured. */
const _homeKmLogging = new Set<string>();

/** Logs the trip home of a day, or fills in the distance of one that has none yet. */
export function logKmHome(date: string, automatic = false): void {
  const logged = homeTrip(date);
  if (logged && !lacksKm(logged)) {
    toast('Trip home already logged for this day');
    return;
  }
  if (_homeKmLogging.has(date)) return;
  const vehicleId = logged ? _kmVehId(logged) : _activeVehicleId();
  const last = lastLink(date, vehicleId);
  if (!last) {
    toast('Tap the KM button on a job or visit first to start the chain');
    return;
  }
  _homeKmLogging.add(date);
  googleRouteBetween(destinationOf(last), HOME_ADDR, (leg, code) => {
    _homeKmLogging.delete(date);
    if (logged) {
      retryDistance(logged.id, leg, placeLabel(last.to));
    } else if (!homeTrip(date)) {
      const trip = tripHome(date, vehicleId, last);
      if (!leg) _kmSaveUnresolved(trip, code, FAILED);
      else tellLogged(addMeasured(trip, leg.km), automatic);
    }
  });
}

function homeTrip(date: string): Trip | undefined {
  return tripsOfDay(date).find((trip) => trip.homeReturn);
}

function tripHome(date: string, vehicleId: string, last: Trip): Trip {
  return {
    id: driveId(date, 'home'),
    date,
    from: placeLabel(last.to),
    to: 'Home',
    purpose: 'Return home',
    isReturn: false,
    tripType: 'work',
    homeReturn: true,
    vehicleId,
  };
}

function tellLogged(trip: Trip, automatic: boolean): void {
  toast(`${automatic ? 'Day finished ✓ ' : ''}${trip.km}km logged (${wayOf(trip)})`);
}

/** The last logged trip of the day's chain; trips that no stop belongs to any more come first. */
function lastLink(date: string, vehicleId: string): Trip | undefined {
  const stops = _dayStops(date, vehicleId).map(({ id }) => id);
  const place = (trip: Trip) => stops.indexOf(trip.jobId || trip.docId || trip.id);
  return tripsOfDay(date)
    .filter((trip) => trip.cardLogged && destinationOf(trip) && _kmVehId(trip) === vehicleId)
    .sort((a, b) => place(a) - place(b) || (a.loggedAt ?? 0) - (b.loggedAt ?? 0))
    .at(-1);
}

/** Logs the trip home once nothing of today is left to drive to; answers whether it did. */
export function autoLogKmHomeIfDayFinished(date: string): boolean {
  const isOpen = kmLogged() && !homeTrip(date) && !_homeKmLogging.has(date);
  if (date !== todayStr() || !isOpen || !isDayFinished(date)) return false;
  if (!lastLink(date, _activeVehicleId())) return false;
  logKmHome(date, true);
  return true;
}

function isDayFinished(date: string): boolean {
  const jobs = lists.jobs.filter((job) => !job.seriesHidden && jobOccursOnDay(job, date));
  return (
    jobs.length > 0 &&
    jobs.every(isClosed) &&
    !_dayStops(date).some(({ id, kind }) =>
      kind === 'visit' ? !isVisitKmTicked(id, date) : kind === 'trip' && isStillBooked(id, date),
    )
  );
}

function isStillBooked(tripId: string, date: string): boolean {
  return tripsOfDay(date).some((trip) => trip.id === tripId && isBooked(trip));
}
