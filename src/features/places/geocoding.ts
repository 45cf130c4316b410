import { notBuilt } from '#core/not-built';
import type { Coordinates } from '#core/types';

export function geoBackfill(): void {
  notBuilt('geoBackfill');
}

export function geoStampDoc(docId: string, done?: (stamped: boolean) => void): void {
  notBuilt('geoStampDoc');
  void [docId, done];
}

export function geoStampJob(jobId: string, done?: (stamped: boolean) => void): void {
  notBuilt('geoStampJob');
  void [jobId, done];
}

/** Looks an address up on the public geocoder; `display` is the name of the place that it found. */
export function geocodeAddress(
  address: string,
  done: (coords: Coordinates | null, place?: { display: string }) => void,
): void {
  notBuilt('geocodeAddress');
  void [address, done];
}
