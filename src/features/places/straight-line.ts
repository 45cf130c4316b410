import type { Coordinates } from '#core/types';

const EARTH_RADIUS_KM = 6371;

/** How much longer the road is than the straight line, as a rule. */
export const ROAD_FACTOR = 1.32;

/** Great-circle distance; the places are in degrees. */
export function haversineKm(lat1: number, lng1: number, lat2: number, lng2: number): number {
  const radians = Math.PI / 180;
  const a =
    Math.sin(((lat2 - lat1) * radians) / 2) ** 2 +
    Math.cos(lat1 * radians) *
      Math.cos(lat2 * radians) *
      Math.sin(((lng2 - lng1) * radians) / 2) ** 2;
  return 2 * EARTH_RADIUS_KM * Math.atan2(Math.sqrt(a), Math.sqrt(1 - a));
}

/** Straight-line km between two places; null when one of them isn't known. */
export function _saDistanceKm(
  one: Partial<Coordinates> | null | undefined,
  other: Partial<Coordinates> | null | undefined,
): number | null {
  if (one?.lat == null || one.lng == null || other?.lat == null || other.lng == null) return null;
  return haversineKm(one.lat, one.lng, other.lat, other.lng);
}
