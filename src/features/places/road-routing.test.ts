/*
 * Checks the distances between places against a faked backend that records each request and makes
 * up its legs from `metres`, or refuses with a code from `refused`. A test sets up the day's
 * drives, the address book or the jobs, then asks for a leg through legTo or between, which turn
 * success and failure alike into one plain value. The number and content of the requests matter as
 * much as the distances, since a day should cost a single one. Before each test the stored routes
 * are removed and the fixtures are set back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Drive } from '#core/day-chain';
import { efFetch } from '#data/backend-client';
import { setHome } from '#data/business';
import { hold, lists } from '#data/lists';
import { removeKey } from '#data/storage';
import { googleDayLeg, googleRouteBetween } from './road-routing';
import type { RouteLocation } from './route-cache';
import { _grHash } from './route-cache';
import { googleRouteErrorMessage } from './route-service';

vi.mock('#data/backend-client');

const DAY = '2026-03-02';
const HOME = { lat: -27.47, lng: 153.02 };

interface Request {
  action: 'route' | 'geocode';
  address: string;
  locations: RouteLocation[];
}

const requests: Request[] = [];
/** Metres from each address on to the next place. */
let metres: Record<string, number | undefined> = {};
/** Codes in place of a route that leads to an address. */
let refused: Record<string, string> = {};
let geocoded: object = {};

vi.mocked(efFetch).mockImplementation(async (_name, body) => {
  const request = body as Request;
  requests.push(request);
  if (request.action === 'geocode') return Response.json(geocoded);
  const { locations } = request;
  // One refused address anywhere fails the whole request, so a bad stop spoils the day's round
  // even for the legs that don't touch it.
  const bad = locations.find(({ address }) => refused[address]);
  if (bad) return Response.json({ code: refused[bad.address] }, { status: 400 });
  // One leg fewer than places, each measured by where it starts. An address missing from `metres`
  // gives a leg without a distance, which the routing takes as unknown.
  const legs = locations.slice(0, -1).map((from) => ({ distanceMeters: metres[from.address] }));
  return Response.json({ legs });
});

/** Its km, or the code for why there are none. */
type Answer = number | string | undefined;

function between(from: string, to: string): Promise<Answer> {
  // The leg itself is tested, not its km, so that a distance of 0 isn't mistaken for a failure.
  return new Promise((resolve) =>
    googleRouteBetween(from, to, (leg, code) => resolve(leg ? leg.km : code)),
  );
}

/**
 * The drive has to be the very object from `drives`, because googleDayLeg finds its position by
 * identity.
 */
async function legTo(stopId: string): Promise<Answer> {
  return googleDayLeg(
    drives,
    drives.find(({ id }) => id === stopId)!,
  ).then(
    ({ km }) => km,
    ({ message }: Error) => message,
  );
}

let drives: Drive[] = [];

/** A day's drives to jobs at these addresses: a, b, c, … */
function driveTo(...addresses: string[]): void {
  // Each drive starts where the one before ended, the first at Home. As `end` equals `to`, no stop
  // is doubled, and the round is home, the stops, home.
  drives = addresses.map((to, at) => {
    return { id: 'abcd'.charAt(at), from: addresses[at - 1] ?? 'Home', to, end: to };
  });
}

beforeEach(() => {
  // Only Date is faked: the age of stored routes can be set while real timers go on running.
  vi.useFakeTimers({ now: new Date(`${DAY}T08:00`), toFake: ['Date'] });
  removeKey('vlm_google_route_cache_v1');
  requests.length = 0;
  // Km are rounded to one decimal: 12,345 m gives 12.3, and 12,350 m gives 12.4.
  metres = { '1 Home St': 12_345, '1 First St': 12_350, '2 Second St': 2000 };
  refused = {};
  hold('savedAddrs', []);
  hold('jobs', []);
  driveTo('1 First St', '2 Second St', '3 Third St');
  setHome('1 Home St', HOME);
});

afterEach(() => {
  vi.useRealTimers();
});

test('a day is measured once, from home round all its stops', async () => {
  // Asked together, both legs wait for the same request; the third, asked later, is read from the
  // stored route. The drive home has no distance here, which harms nobody as long as that leg
  // isn't asked for.
  const legs = await Promise.all([legTo('a'), legTo('b')]);
  expect(legs).toEqual([12.3, 12.4]);
  expect(await legTo('c')).toBe(2);
  expect(requests.map(({ locations }) => locations.map(({ address }) => address))).toEqual([
    ['1 Home St', '1 First St', '2 Second St', '3 Third St', '1 Home St'],
  ]);

  // After exactly a week the stored legs still serve; after another week and a millisecond the day
  // is measured again.
  vi.setSystemTime(Date.now() + 7 * 24 * 60 * 60 * 1000);
  await legTo('a');
  expect(requests).toHaveLength(1);
  vi.setSystemTime(Date.now() + 7 * 24 * 60 * 60 * 1000 + 1);
  await legTo('a');
  expect(requests).toHaveLength(2);
});

test('a bad place costs only the legs that touch it, other trouble costs all', async () => {
  // The round fails for both, and each leg is then asked for alone: home to the first stop
  // succeeds, while the leg to the third is refused again.
  refused = { '3 Third St': 'ZERO_RESULTS' };
  expect(await legTo('a')).toBe(12.3);
  expect(await legTo('c')).toBe('ZERO_RESULTS');
  requests.length = 0;
  // This code doesn't blame a place, so asking for the single leg would be no help; the failure is
  // passed on after one request.
  refused = { '3 Third St': 'GOOGLE_KEY_INVALID' };
  expect(await legTo('a')).toBe('GOOGLE_KEY_INVALID');
  expect(requests).toHaveLength(1);
});

test('no distance is only between equal addresses a distance', async () => {
  // Without their flat numbers, both texts become “1 first st”, so the leg is 0 km and needs no
  // request. Between “3 Third St” and “5 Fifth St” a missing distance means unknown instead.
  driveTo('4/1 First Street', 'Unit 7, 1 First St', '3 Third St', '5 Fifth St');
  expect(await legTo('b')).toBe(0);
  expect(requests).toHaveLength(0);
  expect(await legTo('d')).toBe('ROUTE_FAILED');
});

test('the same Place ID and house number are one place, a Place ID alone isn’t', async () => {
  // The stamp counts only while its key equals the normalised address, and it is found by the
  // drive's id; hence the ids a, b, c below.
  const stamped = (id: string, address: string) => ({
    id,
    address,
    googlePlaceId: 'p9',
    googleGeoKey: address.toLowerCase(),
  });
  // The first two still differ once normalised, by “qld 4032”, but share the number 9 and the
  // Place ID. The third has the same Place ID but number 11, so its missing distance isn't taken
  // for 0.
  const spellings = ['9 Dock Road, Chermside QLD 4032', '9 Dock Rd, Chermside', '11 Dock Rd'];
  driveTo(...spellings);
  hold(
    'jobs',
    spellings.map((address, at) => stamped('abcd'.charAt(at), address)),
  );
  expect(await legTo('b')).toBe(0);
  expect(await legTo('c')).toBe('ROUTE_FAILED');
});

test('"Home" and nicknames stand for whole addresses', async () => {
  // Being verified, the entry goes straight into the route with its Place ID and isn't geocoded
  // first.
  hold('savedAddrs', [
    { id: 's', nick: 'Barn', address: '1 First St', verified: true, googlePlaceId: 'p1' },
  ]);
  expect(await between('home', 'barn')).toBe(12.3);
  expect(requests[0]!.locations).toMatchObject([
    { address: '1 Home St' },
    { address: '1 First St', placeId: 'p1' },
  ]);
  setHome('', null);
  expect(await between('Home', 'barn')).toBe('HOME_NOT_SET');
  expect(await legTo('a')).toBe('HOME_NOT_SET');
  // An empty text isn't “Home”, so it fails as a location and not for the missing home address.
  expect(await between('', 'barn')).toBe('INVALID_LOCATIONS');
});

test.each([
  ['Bayside', 12.3, true],
  ['Perth', 'ADDRESS_UNCERTAIN', false],
])('a doubtful place is looked up first: found in %s', async (suburb, answer, verified) => {
  // Without `verified` the entry has to be geocoded before any route is asked for. The home
  // location carries no coordinates, so the search is centred by _saBias instead.
  hold('savedAddrs', [{ id: 's', address: '8 Hill St Bayside', ...HOME }]);
  geocoded = {
    placeId: 'p8',
    formattedAddress: `${suburb === 'Perth' ? 9 : 8} Hill St, ${suburb}`,
    ...(suburb === 'Perth' ? { lat: -31.95, lng: 115.86 } : HOME),
  };
  expect(await between('Home', '8 hill street bayside')).toBe(answer);
  expect(requests[0]).toMatchObject({ action: 'geocode', biasLat: HOME.lat, radiusKm: 200 });
  // A hit in Perth, with another house number, must leave the entry as doubtful as it was; only
  // the matching one marks it verified.
  expect(!!lists.savedAddrs[0]!.verified).toBe(verified);
});

test('the key of a route is the same in every version', () => {
  // The literal pins the hash: with another result, routes stored under the old keys would no
  // longer be found.
  expect(_grHash('abc')).toBe('7aigaz');
});

// The last two rows, a text that is no code and no code at all, get the general message.
test.each([
  ['GOOGLE_KEY_MISSING', /configuration/],
  ['HTTP_429', /busy/],
  ['ADDRESS_UNCERTAIN', /needs checking/],
  ['HOME_NOT_SET', /home address/],
  ['Failed to fetch', /temporarily unavailable/],
  [undefined, /temporarily unavailable/],
])('%s is told in words', (code, words) => {
  expect(googleRouteErrorMessage(code)).toMatch(words);
});
