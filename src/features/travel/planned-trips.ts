/** A planned trip becomes a logged one when it has been driven, and its series moves on. */
import type { Trip } from '#core/types';
import { lists } from '#data/lists';
import { change, find, isSinceRestore, seed, seedNext } from '#data/records';
import { maySave } from '#data/roles';
import { nextSeriesDate } from '#features/jobs/job-series';
import { toast } from '#ui/message-bar';
import { originOf } from './day-drives';
import { logging, measured, placeLabel, settleDay } from './trip-distances';
import { autoLogKmHomeIfDayFinished } from './trip-home';
import { wayOf } from './trips';
import { _kmVehId } from './vehicles';

/** Logs a planned trip with its distance, or waiting for it. */
export async function realizeTrip(tripId: string): Promise<void> {
  const planned = find('kms', tripId);
  if (!planned) return;
  const { date = '' } = planned;
  await logging(date, () => logPlanned(planned));
  // It may have been the last thing that the day waited for.
  autoLogKmHomeIfDayFinished(date);
}

async function logPlanned(planned: Trip): Promise<void> {
  const road = await measured(planned);
  const trip = change('kms', planned.id, {
    status: 'done',
    cardLogged: true,
    loggedAt: Date.now(),
    ...road,
  });
  // It may have been deleted while its way was measured.
  if (!trip) return;
  advanceTripSeries(trip);
  settleDay(trip);
  toast(
    road.needsKm
      ? 'Trip marked done — couldn’t work out the km yet. Add it in the KM log when you’re in signal.'
      : `${trip.km}km logged (${wayOf(trip)})`,
  );
}

/** Books the next trip of a series, once for each that was driven and on whichever device. */
function advanceTripSeries(trip: Trip): void {
  const { id, seriesId, seriesAdvanced } = trip;
  if (!seriesId || seriesAdvanced) return;
  const next = successor(trip);
  change('kms', id, { seriesAdvanced: true });
  if (next) seedNext('kms', next);
}

/** The same as `renewVisits` for trips: a restore took the next one away, and this one was driven after it. */
export function renewTrips(replaced: readonly Trip[]): void {
  if (!maySave('kms')) return;
  const ids = new Set(replaced.map(({ id }) => id));
  for (const trip of lists.kms) {
    if (!trip.seriesAdvanced || !ids.has(nextId(trip))) continue;
    const next = isSinceRestore(trip, 'seriesAdvanced') && successor(trip);
    if (next) seed('kms', next);
  }
}

function nextId({ date, seriesId, seriesFreq }: Trip): string {
  return date && seriesId && seriesFreq ? `t_${seriesId}_${nextSeriesDate(date, seriesFreq)}` : '';
}

/** Undefined when it doesn't repeat, or its series has a trip on that day. */
function successor(trip: Trip): Trip | undefined {
  const { date, time, seriesId, seriesFreq } = trip;
  const next = date && seriesFreq && nextSeriesDate(date, seriesFreq);
  const isTaken = lists.kms.some((other) => other.seriesId === seriesId && other.date === next);
  if (!seriesId || !next || isTaken) return undefined;
  const vehicleId = _kmVehId(trip);
  const booked: Trip = {
    id: nextId(trip),
    scheduled: true,
    status: 'booked',
    date: next,
    time,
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
  };
  const from = originOf(booked).from;
  return { ...booked, from: placeLabel(from), fromFull: from };
}
