/** A planned trip becomes a logged one when it has been driven, and its series moves on. */
import type { Trip } from '#core/types';
import { lists } from '#data/lists';
import { change, find, seedNext } from '#data/records';
import { nextSeriesDate } from '#features/jobs/job-series';
import { googleDayLeg } from '#features/places/road-routing';
import { renderWeek } from '#features/schedule/schedule';
import { toast } from '#ui/message-bar';
import { _prevStopAddr } from './day-stops';
import { reconcileDayOdo } from './odometer-days';
import { placeLabel, roadKm } from './trip-distances';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { wayOf } from './trips';
import { _kmVehId } from './vehicles';

/** Marks a planned trip done from its row on the Schedule. */
export function swipeTripDone(tripId: string): void {
  const trip = find('kms', tripId);
  if (!trip || trip.status === 'done') {
    // The row that was swiped away comes back.
    renderWeek();
    if (trip) toast('Already done');
    return;
  }
  realizeTrip(tripId);
}

/** Logs a planned trip with its distance, or waiting for it. */
export function realizeTrip(tripId: string, done?: (trip: Trip | null) => void): void {
  const planned = find('kms', tripId);
  if (!planned) {
    done?.(null);
    return;
  }
  const { date = '', time } = planned;
  const vehicleId = _kmVehId(planned);
  googleDayLeg(date, tripId, vehicleId, (leg, code) => {
    const from = placeLabel(_prevStopAddr(date, time, tripId, vehicleId));
    const trip = change('kms', tripId, {
      status: 'done',
      cardLogged: true,
      from,
      loggedAt: Date.now(),
      ...(leg
        ? roadKm(leg.km, planned.isReturn)
        : { km: 0, totalKm: 0, needsKm: true, kmFailure: code || 'ROUTE_FAILED' }),
    });
    // It may have been deleted while its way was measured.
    if (!trip) {
      done?.(null);
      return;
    }
    advanceTripSeries(trip);
    if (leg) {
      reconcileDayOdo(date, vehicleId);
      toast(`${leg.km}km logged (${wayOf(trip)})`);
    } else {
      toast(
        'Trip marked done — couldn’t work out the km yet. Add it in the KM log when you’re in signal.',
      );
    }
    // It may have been the last thing that the day waited for.
    autoLogKmHomeIfDayFinished(date);
    done?.(trip);
  });
}

/** Books the next trip of a series, once for each that was driven and on whichever device. */
function advanceTripSeries(trip: Trip): void {
  const { id, date, time, seriesId, seriesFreq, seriesAdvanced } = trip;
  if (!date || !seriesId || !seriesFreq || seriesAdvanced) return;
  change('kms', id, { seriesAdvanced: true });
  const next = nextSeriesDate(date, seriesFreq);
  const isTaken = lists.kms.some((other) => other.seriesId === seriesId && other.date === next);
  if (!next || isTaken) return;
  const vehicleId = _kmVehId(trip);
  const startsElsewhere = trip.from !== 'Home' && !_prevStopAddr(next, time, undefined, vehicleId);
  seedNext('kms', {
    id: `t_${seriesId}_${next}`,
    scheduled: true,
    status: 'booked',
    date: next,
    time,
    from: startsElsewhere ? trip.from : 'Home',
    fromFull: trip.fromFull,
    to: trip.to,
    toFull: trip.toFull,
    purpose: trip.purpose,
    duration: trip.duration || '30 min',
    isReturn: trip.isReturn,
    vehicleId,
    seriesId,
    seriesFreq,
    seriesStart: trip.seriesStart,
    tripType: trip.tripType ?? 'work',
    km: 0,
    totalKm: 0,
    cardLogged: false,
  });
}
