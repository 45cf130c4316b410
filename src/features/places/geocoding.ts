/** The one door to finding out where an address is, and the places that records carry with them. */
import { todayStr } from '#core/days';
import { guarded } from '#core/guard';
import type { Coordinates, Job } from '#core/types';
import { wait } from '#core/waits';
import { lists } from '#data/lists';
import { _sbPulled, SB_ENABLED } from '#data/mode';
import { amend, find } from '#data/records';
import { _geoNorm } from './address-keys';
import { geocodeAddress } from './public-geocoder';
import { codeOf, googleGeocodeAddress } from './route-service';
import { _saBias, _saStore } from './saved-addresses';
import { geoKnown, geoRecAddr, geoRecFresh } from './travel-estimate';

/** The public geocoder takes one request a second. */
const GEO_MIN_GAP = 1100;
const _geoMissTTL = 10 * 60_000;
const GEO_BACKFILL_MAX = 8;
const BACKFILL_DELAY_MS = 4000;
const BACKFILL_WAITS = 7;

type Waiting = (place: Coordinates | null) => void;

/** By address: when it was looked up in vain, and who waits for it. */
const _geoMiss = new Map<string, number>();
const _geoInflight = new Map<string, Waiting[]>();
let lastLookup: Promise<void> = Promise.resolve();
let _geoLastAt = 0;

/** Finds an address: at once when it's known, else when its turn comes; null when it isn't found. */
export function geoResolve(address: string | undefined, done: Waiting): void {
  const key = _geoNorm(address);
  const known = geoKnown(address);
  if (!address || !key || known || wasMissed(key)) {
    done(known);
    return;
  }
  const waiting = _geoInflight.get(key);
  if (waiting) {
    waiting.push(done);
    return;
  }
  _geoInflight.set(key, [done]);
  lastLookup = lastLookup.then(() => takeTurn(address, key));
}

function wasMissed(key: string): boolean {
  const missedAt = _geoMiss.get(key);
  if (missedAt === undefined) return false;
  if (Date.now() - missedAt < _geoMissTTL) return true;
  _geoMiss.delete(key);
  return false;
}

async function takeTurn(address: string, key: string): Promise<void> {
  const pause = _geoLastAt + GEO_MIN_GAP - Date.now();
  if (pause > 0) await wait(pause);
  _geoLastAt = Date.now();
  const place = await lookUp(address);
  const waiting = _geoInflight.get(key) ?? [];
  _geoInflight.delete(key);
  if (place) guarded('address book', () => _saStore(address, place));
  else _geoMiss.set(key, Date.now());
  for (const done of waiting) guarded('located address', () => done(place));
}

async function lookUp(address: string): Promise<Coordinates | null> {
  try {
    return await googleGeocodeAddress(address, _saBias());
  } catch (failure) {
    // Only where the backend can't ask at all: the public geocoder knows no better than it.
    if (!/^(?:NOT_AUTHENTICATED$|NOT_CONFIGURED$|GOOGLE_)/.test(codeOf(failure, ''))) return null;
    return new Promise((resolve) => geocodeAddress(address, resolve));
  }
}

/** Puts the place of its address on a job, and the Place ID that names it in routes. */
export function geoStampJob(jobId: string, done?: (stamped: boolean) => void): void {
  stamp('jobs', jobId, done);
}

export function geoStampDoc(docId: string, done?: (stamped: boolean) => void): void {
  stamp('docs', docId, done);
}

function stamp(
  list: 'jobs' | 'docs',
  id: string,
  done: (stamped: boolean) => void = () => {},
): void {
  const record = find(list, id);
  if (record) void _googleStampRecord(list, id);
  const address = record ? geoRecAddr(record) : '';
  if (!record || !address || geoRecFresh(record)) {
    done(false);
    return;
  }
  const geoKey = _geoNorm(address);
  geoResolve(address, (place) => {
    const isSame = place !== null && addressKey(list, id) === geoKey;
    if (isSame) amend(list, id, { lat: place.lat, lng: place.lng, geoKey });
    done(isSame);
  });
}

/** The geocoder's first answer counts: a job's address was written for people to find. */
async function _googleStampRecord(list: 'jobs' | 'docs', id: string): Promise<void> {
  const record = find(list, id);
  const address = record ? geoRecAddr(record) : '';
  const googleGeoKey = _geoNorm(address);
  if (!address || (record?.googlePlaceId && record.googleGeoKey === googleGeoKey)) return;
  const hit = await googleGeocodeAddress(address).catch(() => null);
  // It may have been edited or deleted meanwhile.
  if (hit && addressKey(list, id) === googleGeoKey) {
    amend(list, id, { googlePlaceId: hit.placeId, googleGeoKey });
  }
}

function addressKey(list: 'jobs' | 'docs', id: string): string {
  const record = find(list, id);
  return record ? _geoNorm(geoRecAddr(record)) : '';
}

let _geoBackfilled = false;

/** Once a run: locates some of the jobs that have no place yet, those ahead first. */
export function geoBackfill(): void {
  if (_geoBackfilled) return;
  _geoBackfilled = true;
  setTimeout(() => backfillWhenPulled(BACKFILL_WAITS), BACKFILL_DELAY_MS);
}

/** Before the first merge a stamp would go onto an outdated copy of a job. */
function backfillWhenPulled(waitsLeft: number): void {
  if (SB_ENABLED && !_sbPulled && waitsLeft > 0) {
    setTimeout(() => backfillWhenPulled(waitsLeft - 1), BACKFILL_DELAY_MS);
  } else {
    guarded('places of jobs', backfill);
  }
}

function backfill(): void {
  const today = todayStr();
  const unplaced = lists.jobs.filter((job) => geoRecAddr(job) && !geoRecFresh(job)).sort(byDay);
  const ahead = unplaced.filter(({ date = '' }) => date >= today);
  const past = unplaced.filter(({ date = '' }) => date < today).toReversed();
  let lookups = 0;
  for (const job of [...ahead, ...past]) {
    const address = geoRecAddr(job);
    const place = geoKnown(address);
    if (place) amend('jobs', job.id, { ...place, geoKey: _geoNorm(address) });
    else if (lookups++ < GEO_BACKFILL_MAX) geoStampJob(job.id);
  }
}

function byDay(one: Job, other: Job): number {
  return String(one.date ?? '').localeCompare(String(other.date ?? ''));
}
