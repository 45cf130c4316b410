/**
 * The chain of a day: the vehicle starts at home, drives to the day's stops in the order in which
 * the Schedule shows them, and ends at home. Each trip's distance is the way into its stop, so every
 * stretch of road counts once.
 */
import { isScheduledVisit, jobOccursOnDay, todayStr } from '#core/days';
import { lists } from '#data/lists';
import { geoRecAddr } from '#features/places/travel-estimate';
import { byTime } from '#features/schedule/timeline-days';
import { destinationOf, tripsOfDay } from './trips';
import { _activeVehicleId, _kmVehId } from './vehicles';

export interface DayStop {
  /** Id of the job, of the quote with the site visit, or of the planned trip. */
  readonly id: string;
  readonly kind: 'job' | 'visit' | 'trip';
  readonly time: string;
  /** The whole address. */
  readonly addr: string;
}

/**
 * Jobs belong to no vehicle, and cancelled and crew jobs count as well: somebody may have driven
 * there. Of the planned trips only this vehicle's, and never personal ones.
 */
export function _dayStops(date: string, vehicleId = _activeVehicleId()): DayStop[] {
  const today = todayStr();
  const stops: DayStop[] = [];
  const add = (kind: DayStop['kind'], id: string, time = '', addr = '') => {
    if (addr.trim()) stops.push({ id, kind, time, addr: addr.trim() });
  };
  for (const job of lists.jobs) {
    if (!job.seriesHidden && jobOccursOnDay(job, date, today)) {
      add('job', job.id, job.time, geoRecAddr(job));
    }
  }
  for (const doc of lists.docs) {
    if (doc.visitDate === date && isScheduledVisit(doc)) {
      add('visit', doc.id, doc.visitTime, geoRecAddr(doc));
    }
  }
  for (const trip of tripsOfDay(date)) {
    const isStop = trip.scheduled && trip.tripType !== 'personal' && _kmVehId(trip) === vehicleId;
    if (isStop) add('trip', trip.id, trip.time, destinationOf(trip));
  }
  return stops.sort((a, b) => byTime(a.time, b.time));
}

/**
 * The address that the way to a stop, or to wherever somebody is at a time, begins at; null for home.
 */
export function _prevStopAddr(
  date: string,
  time?: string,
  stopId?: string,
  vehicleId = _activeVehicleId(),
): string | null {
  const stops = _dayStops(date, vehicleId);
  const place = stops.findIndex(({ id }) => id === stopId);
  if (place >= 0) return stops[place - 1]?.addr ?? null;
  return stops.findLast((stop) => byTime(stop.time, time) <= 0)?.addr ?? null;
}
