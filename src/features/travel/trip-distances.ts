/** How automatic trips get into the logbook: with their distance on the road, or waiting for it. */
import { freshId } from '#core/records';
import { streetOf } from '#core/text';
import type { Trip } from '#core/types';
import { change, find, put, putShared } from '#data/records';
import type { RouteLeg } from '#features/places/route-cache';
import { googleRouteErrorMessage } from '#features/places/route-service';
import { toast } from '#ui/message-bar';
import { reconcileDayOdo } from './odometer-days';
import { _kmVehId } from './vehicles';
import { lacksKm, wayOf } from './trips';

/** Trips that were deleted here: their delete would also take a later one with the same id. */
const deletedIds = new Set<string>();

export function noteDeleted(tripId: string): void {
  deletedIds.add(tripId);
}

/**
 * The id that a drive has on whichever device logs it, so that two that log it make one trip. Where
 * that id has gone to another day with its trip, the drive gets a new one.
 */
export function driveId(date: string, what: string): string {
  const id = `k_${date}_${what}`;
  return find('kms', id) || deletedIds.has(id) ? freshId('k_') : id;
}

/** The part of an address that trips are labelled with; home when there is none. */
export function placeLabel(address: string | null | undefined): string {
  return streetOf(address ?? undefined) || 'Home';
}

/** What a distance from the route function sets. */
export function roadKm(km: number, isReturn?: boolean): Partial<Trip> {
  return {
    km,
    totalKm: isReturn ? km * 2 : km,
    needsKm: undefined,
    kmFailure: undefined,
    kmMethod: 'google_routes',
    kmCalculatedAt: new Date().toISOString(),
  };
}

/** Logs a trip with its distance, and answers it. */
export function addMeasured(trip: Trip, km: number): Trip {
  const measured = { ...trip, ...roadKm(km, trip.isReturn), loggedAt: Date.now() };
  put('kms', measured);
  reconcileDayOdo(trip.date ?? '', _kmVehId(trip));
  return measured;
}

/** Keeps a trip whose distance can't be had now: it counts for nothing until somebody knows. */
export function _kmSaveUnresolved(
  trip: Trip,
  code: string | undefined,
  reason = googleRouteErrorMessage(code),
): Trip {
  const flagged: Trip = {
    ...trip,
    km: 0,
    totalKm: 0,
    needsKm: true,
    kmFailure: code || 'ROUTE_FAILED',
    loggedAt: Date.now(),
  };
  // Another device may have measured the same drive: its distance must win. One that somebody has deleted
  // is logged anew.
  putShared('kms', flagged, flagged);
  const why = reason.replace(/\.$/, '') || 'couldn’t work out the distance';
  toast(`Trip saved without the km — ${why}. Tap KM again in signal, or add it in Expenses.`);
  return flagged;
}

/** A press on the KM button of a flagged trip has brought an answer. */
export function retryDistance(tripId: string, leg: RouteLeg | null, from: string): void {
  if (leg) _kmResolve(tripId, leg.km, from);
  else toast('Google still can’t verify that route — add the distance in Expenses.');
}

/** Fills the distance of a flagged trip in; its label follows, as the way may begin elsewhere now. */
function _kmResolve(tripId: string, km: number, from: string): void {
  const before = find('kms', tripId);
  // Somebody may have typed the distance meanwhile.
  if (!before || !lacksKm(before)) return;
  const trip = change('kms', tripId, { ...roadKm(km, before.isReturn), from });
  if (!trip) return;
  reconcileDayOdo(trip.date ?? '', _kmVehId(trip));
  toast(`${km}km filled in (${wayOf(trip)})`);
}
