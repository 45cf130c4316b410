/**
 * Where records are and how long the drive between them takes, from what the device knows: the slot
 * picker asks for every gap of every day, so nothing here waits. The logbook never uses it.
 */
import type { Coordinates, StoredRecord } from '#core/types';
import { _geoNorm } from './address-keys';
import { _saFind } from './saved-addresses';
import { haversineKm, ROAD_FACTOR } from './straight-line';

/** A job, a quote with a site visit, or anything else with an address. */
interface Located extends Partial<StoredRecord>, Partial<Coordinates> {
  readonly address?: string;
  readonly siteAddress?: string;
  /** The address that the coordinates belong to. */
  readonly geoKey?: string;
}

/** The place of an address or a nickname that the address book knows; null otherwise. */
export function geoKnown(address: string | undefined): Coordinates | null {
  const entry = address ? _saFind(address) : null;
  if (!entry || entry.quarantined) return null;
  const { lat, lng } = entry;
  return lat == null || lng == null ? null : { lat, lng };
}

export function geoRecAddr(record: Located): string {
  // One odd record must not keep the others from being placed.
  return String(record.address || record.siteAddress || '').trim();
}

function geoRecKey(record: Located): string {
  return _geoNorm(record.geoKey);
}

/** Whether the coordinates on a record still belong to its address. */
export function geoRecFresh(record: Located): boolean {
  const address = _geoNorm(geoRecAddr(record));
  return !!address && record.lat != null && record.lng != null && geoRecKey(record) === address;
}

export function geoRecCoords(record: Located): Coordinates | null {
  if (geoRecFresh(record)) return { lat: record.lat!, lng: record.lng! };
  return geoKnown(geoRecAddr(record));
}

/** Straight-line km between two points or records; null when the place of one isn't known. */
export function geoKmBetween(
  one: Located | null | undefined,
  other: Located | null | undefined,
): number | null {
  const [from, to] = [placeOf(one), placeOf(other)];
  return from && to ? haversineKm(from.lat, from.lng, to.lat, to.lng) : null;
}

function placeOf(thing: Located | null | undefined): Coordinates | null {
  if (!thing) return null;
  return _geoIsPoint(thing) ? thing : geoRecCoords(thing);
}

/** Plain coordinates are taken as they are; those on a record may belong to an older address. */
function _geoIsPoint(thing: Located): thing is Coordinates {
  return thing.lat != null && thing.lng != null && !thing.id && !geoRecAddr(thing);
}

/** Minutes behind the wheel for a straight-line distance, in steps of 5. */
export function geoDriveMins(straightKm: number | null): number | null {
  if (straightKm === null) return null;
  const km = straightKm * ROAD_FACTOR;
  const kmPerHour = km < 5 ? 28 : km < 15 ? 38 : km < 40 ? 55 : 75;
  return Math.max(5, Math.round(((km / kmPerHour) * 60) / 5) * 5);
}

export function geoTravelMins(
  one: Located | null | undefined,
  other: Located | null | undefined,
): number | null {
  return geoDriveMins(geoKmBetween(one, other));
}

/** '20 min drive', '1 hr drive', '1h 45m drive'. */
export function geoTravelLabel(minutes: number | null | undefined): string {
  if (minutes == null) return '';
  if (minutes < 60) return `${minutes} min drive`;
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
  return rest ? `${hours}h ${rest}m drive` : `${hours} hr drive`;
}
