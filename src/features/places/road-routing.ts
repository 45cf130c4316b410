/** Every km of the logbook: road distances as the backend's route function measures them. */
import { type Drive, HOME } from '#core/day-chain';
import { guarded } from '#core/guard';
import { isObject } from '#core/text';
import { HOME_ADDR } from '#data/business';
import { find } from '#data/records';
import { _geoNorm, _saLoose } from './address-keys';
import { _grCached, _grPut, type RouteLeg, type RouteLocation, routeKey } from './route-cache';
import {
  askRouteService,
  type Bias,
  codeOf,
  googleGeocodeAddress,
  NO_SUCH_PLACE,
} from './route-service';
import { _saBias, _saFind, _saVerifyRecord } from './saved-addresses';

type Answer<T> = (result: T | null, code?: string) => void;

/** One bad place makes the whole day's round fail, but not the leg that is asked for. */
export const BAD_PLACE: readonly string[] = [
  ...NO_SUCH_PLACE,
  'LEG_COUNT',
  'ADDRESS_NOT_VERIFIED',
  'ADDRESS_UNCERTAIN',
];

/** Requests under way, by their key: who asks the same meanwhile waits for the same answer. */
const _grInflight = new Map<string, Promise<RouteLeg[]>>();

/** The leg between two addresses, as somebody typed or stored them. */
export function googleRouteBetween(from: string, to: string, done: Answer<RouteLeg>): void {
  void answer(async () => legBetween(_grLocation(withHome(from)), _grLocation(withHome(to))), done);
}

async function answer<T>(work: () => Promise<T>, done: Answer<T>): Promise<void> {
  let result: T | null = null;
  let code: string | undefined;
  try {
    result = await work();
  } catch (failure) {
    code = codeOf(failure, 'ROUTE_FAILED');
  }
  guarded('road distance', () => done(result, code));
}

/**
 * The leg of one of a day's drives; a failure's message is its code. The whole day is asked for at once:
 * every drive then finds its leg in the same answer, and a day costs one request.
 */
export async function googleDayLeg(drives: readonly Drive[], drive: Drive): Promise<RouteLeg> {
  const home = _grLocation(withHome(HOME));
  const round = [home];
  let at = 0;
  for (const one of drives) {
    if (one === drive) at = round.length - 1;
    const placeId = _grPlaceForStop(one);
    round.push(_grLocation(withHome(one.to), placeId));
    // Somebody drove back to where the vehicle had stood.
    if (one.end !== one.to) round.push(round.at(-2)!);
  }
  if (drives.at(-1)?.end !== HOME) round.push(home);
  const [from, to] = [round[at]!, round[at + 1]!];
  if (areSame(from, to)) return NO_WAY;
  try {
    return known((await googleRouteLocations(round))[at]);
  } catch (failure) {
    if (!BAD_PLACE.includes(codeOf(failure, ''))) throw failure;
    return legBetween(from, to);
  }
}

const NO_WAY: RouteLeg = { km: 0, distanceMeters: 0, duration: '' };

async function legBetween(from: RouteLocation, to: RouteLocation): Promise<RouteLeg> {
  if (areSame(from, to)) return NO_WAY;
  return known((await googleRouteLocations([from, to]))[0]);
}

function known(leg: RouteLeg | undefined): RouteLeg {
  if (!leg) throw new Error('ROUTE_FAILED');
  return leg;
}

/** Whether two texts name one place: addresses, nicknames of the address book, or "Home". */
export function isSamePlace(one: string, other: string): boolean {
  const [here, there] = [one, other].map((text) =>
    _grLocation(isHomeText(text) ? HOME_ADDR : text),
  );
  return areSame(here!, there!);
}

/**
 * Flats of one building are the same place too, and so is a house in two spellings. A Place ID alone may
 * be the street's or the suburb's.
 */
function areSame(one: RouteLocation, other: RouteLocation): boolean {
  const building = ({ address }: RouteLocation) => _saLoose(address).replace(/^\w+\//, '');
  const [here, there] = [building(one), building(other)];
  if (here === there) return here !== '';
  const number = /^\d\S*/.exec(here)?.[0];
  return (
    !!number &&
    number === /^\d\S*/.exec(there)?.[0] &&
    !!one.placeId &&
    one.placeId === other.placeId
  );
}

/** Forms write "Home" where the business's home address is meant. */
function withHome(address: string): string {
  if (!isHomeText(address)) return address;
  if (!HOME_ADDR.trim()) throw new Error('HOME_NOT_SET');
  return HOME_ADDR;
}

function isHomeText(address: string): boolean {
  return _geoNorm(address) === 'home';
}

/** A place by its address or its nickname in the address book. */
function _grLocation(text: string, stampedPlaceId?: string): RouteLocation {
  const _input = text.trim();
  const entry = guarded('address book', () => _saFind(_input));
  if (!entry) return { address: _input, ...(stampedPlaceId && { placeId: stampedPlaceId }) };

  const placeId = stampedPlaceId || entry.googlePlaceId || entry.placeId;
  const { verified, quarantined, lat, lng } = entry;
  const location = {
    address: entry.address || _input,
    _savedId: entry.id,
    _input,
    _needsVerify: !verified || !!quarantined,
  };
  if (placeId) return { ...location, placeId };
  // Coordinates that nobody has verified may lie in another town.
  return verified && lat != null && lng != null ? { ...location, lat, lng } : location;
}

/** The Place ID on the record that a drive leads to, as long as it belongs to the address there. */
function _grPlaceForStop({ id, to }: Drive): string | undefined {
  const record = find('jobs', id) ?? find('docs', id);
  return record?.googleGeoKey === _geoNorm(to) ? record.googlePlaceId : undefined;
}

/**
 * The legs between the places, one fewer than there are places. Between different ones no distance means
 * that it's unknown.
 */
async function googleRouteLocations(
  locations: readonly RouteLocation[],
): Promise<(RouteLeg | undefined)[]> {
  const places = await _grPrepareLocations(locations);
  const legs = await _googleRouteResolved(places);
  return legs.map((leg, at) =>
    leg.distanceMeters || areSame(places[at]!, places[at + 1]!) ? leg : undefined,
  );
}

/** Verifies the doubtful places of the address book: a wrong town must not get into the logbook. */
async function _grPrepareLocations(locations: readonly RouteLocation[]): Promise<RouteLocation[]> {
  const prepared: RouteLocation[] = [];
  for (const location of locations) {
    prepared.push(await verifiedLocation(location, _grBiasPoint(prepared.at(-1))));
  }
  return prepared;
}

async function verifiedLocation(
  location: RouteLocation,
  bias: Bias | null,
): Promise<RouteLocation> {
  const entry = location._needsVerify ? find('savedAddrs', location._savedId) : undefined;
  if (!entry) return location;
  const asked = (entry.address || location.address || location._input || '').trim();
  const hit = await googleGeocodeAddress(asked, bias);
  if (!_saVerifyRecord(entry, asked, hit, bias)) throw new Error('ADDRESS_UNCERTAIN');
  return { address: hit.formattedAddress, placeId: hit.placeId, lat: hit.lat, lng: hit.lng };
}

/** Near the place before, else near home. */
function _grBiasPoint(before: RouteLocation | undefined): Bias | null {
  const { lat, lng } = before ?? {};
  return Number.isFinite(lat) && Number.isFinite(lng)
    ? { lat: lat!, lng: lng!, radiusKm: 200 }
    : _saBias();
}

async function _googleRouteResolved(locations: readonly RouteLocation[]): Promise<RouteLeg[]> {
  if (locations.length < 2 || locations.some(({ address, placeId }) => !address && !placeId)) {
    throw new Error('INVALID_LOCATIONS');
  }
  const key = routeKey(locations);
  const known = _grCached(key) ?? _grInflight.get(key);
  if (known) return known;
  const request = measure(locations).finally(() => _grInflight.delete(key));
  _grInflight.set(key, request);
  return request;
}

async function measure(locations: readonly RouteLocation[]): Promise<RouteLeg[]> {
  const { legs } = await askRouteService({ action: 'route', locations }, 'legs');
  if (!Array.isArray(legs) || legs.length !== locations.length - 1) throw new Error('LEG_COUNT');
  const measured = legs.map(readLeg);
  _grPut(routeKey(locations), measured);
  return measured;
}

function readLeg(leg: unknown): RouteLeg {
  const { distanceMeters, duration } = isObject(leg) ? leg : {};
  const metres = typeof distanceMeters === 'number' && distanceMeters > 0 ? distanceMeters : 0;
  return {
    km: Math.round(metres / 100) / 10,
    distanceMeters: Math.round(metres),
    duration: typeof duration === 'string' ? duration : '',
  };
}
