/*
 * Tests measuring routes and finding addresses for signed-in people, and the geocoder search that
 * needs no login. The backend answers these requests by itself unless its settings name a route
 * service. One test sets such a service to a small local server, watches requests being passed on,
 * and resets the setting because the tests share the backend.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { text } from 'node:stream/consumers';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from '../server';
import { send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let person: Session;

beforeAll(async () => {
  backend = await startBackend();
  person = await signUp(backend, 'person@example.com');
});

afterAll(() => backend.close());

async function ask(body: object, session: Session | undefined = person) {
  return send(backend, '/functions/v1/google-route', { method: 'POST', body, session });
}

/**
 * Gives one distance for each leg, so there is one fewer than there are locations: four places
 * give three numbers.
 */
async function metres(...locations: object[]): Promise<number[]> {
  const { body } = await ask({ action: 'route', locations });
  return body.legs.map((leg: { distanceMeters: number }) => leg.distanceMeters);
}

async function geocode(address: string, bias = {}) {
  return (await ask({ action: 'geocode', address, ...bias })).body;
}

const BARDON = { address: '12 High Street, Bardon QLD 4065' };

test('a day’s legs come in order, and an id or coordinates lead to the same place as the address', async () => {
  const toowoomba = { address: '5 Brisbane St, Toowoomba' };
  const [there, stay, back] = await metres(BARDON, toowoomba, toowoomba, BARDON);
  // The bounds leave room for how the road is estimated: somewhere between 110 and 150 kilometres.
  expect(there).toBeGreaterThan(110_000);
  expect(there).toBeLessThan(150_000);
  // Staying at the same address is a leg of 0 and not left out, which keeps legs and stops in
  // step. The way back is as long as the way there.
  expect([stay, back]).toEqual([0, there]);
  const { placeId, lat, lng } = await geocode('12 high st, bardon');
  // The last place has the text 'Here' beside its coordinates. The equal distance shows that the
  // coordinates count and not the text.
  expect(await metres({ placeId }, toowoomba, { address: 'Here', lat, lng })).toEqual([
    there,
    there,
  ]);
});

test('an address is found with what the app judges it by', async () => {
  expect(await geocode(BARDON.address)).toMatchObject({
    formattedAddress: '12 High Street, Bardon QLD 4065, Australia',
    suburb: 'Bardon',
    postcode: '4065',
    state: 'QLD',
    country: 'Australia',
    partialMatch: false,
    locationType: 'ROOFTOP',
  });
  const sydney = { biasLat: -33.87, biasLng: 151.21, radiusKm: 200 };
  // Paddington exists in more than one state. The circle of 200 km around Sydney settles it for
  // New South Wales, but a state written in the address outweighs the circle, as the next line
  // shows.
  expect((await geocode('3 Given Tce, Paddington', sydney)).state).toBe('NSW');
  expect((await geocode('3 Given Tce, Paddington QLD', sydney)).state).toBe('QLD');
  // A postcode that doesn't fit still finds a place, marked as a partial match so that the app can
  // doubt it.
  expect(await geocode('3 Given Tce, Paddington 4999')).toMatchObject({ partialMatch: true });
  expect((await geocode('1 Vulture St, South Brisbane')).suburb).toBe('South Brisbane');
});

// An address containing certain error codes is answered with that code, which lets a test bring
// about those failures. One location makes no leg and 101 are too many. The address with 9999
// digits must be refused like any other, within the time limit of a test.
test.each([
  [{ action: 'geocode', address: 'Home' }, 'ZERO_RESULTS'],
  [{ action: 'geocode', address: 'GOOGLE_KEY_INVALID, Bardon' }, 'GOOGLE_KEY_INVALID'],
  [{ action: 'route', locations: [BARDON, { address: 'Nowhere' }] }, 'NOT_FOUND'],
  [{ action: 'route', locations: [BARDON, { address: 'RATE_LIMITED, Bardon' }] }, 'RATE_LIMITED'],
  [{ action: 'route', locations: [BARDON] }, 'INVALID_ARGUMENT'],
  [{ action: 'route', locations: Array.from({ length: 101 }, () => BARDON) }, 'INVALID_ARGUMENT'],
  [{ action: 'geocode', address: `${'1'.repeat(9999)}a1 Bardon` }, 'ZERO_RESULTS'],
  [{ action: 'route', locations: [BARDON, null] }, 'INVALID_LOCATION'],
  [{}, 'INVALID_ARGUMENT'],
])('%j is refused with %s', async (body, code) => {
  expect(await ask(body)).toMatchObject({ status: 400, body: { code } });
});

test('only people who are signed in are answered, and a service that is set up gets their requests', async () => {
  const request = { action: 'route', locations: [BARDON, BARDON] };
  // Sent without the helper, because passing undefined to ask would bring in its default, the
  // signed-in person.
  const anyone = await send(backend, '/functions/v1/google-route', {
    method: 'POST',
    body: request,
  });
  expect(anyone).toMatchObject({ status: 401, body: { code: 'NOT_AUTHENTICATED' } });

  const service = createServer(async (incoming, outgoing) => {
    const asked = JSON.parse(await text(incoming));
    // The unusual status 429 and the echo of request and key make it visible that the answer is
    // passed on as it came and that the key was sent in its header.
    outgoing.writeHead(429).end(JSON.stringify({ asked, key: incoming.headers['x-api-key'] }));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((resolve) => service.listen(0, '127.0.0.1', resolve));
  const { port } = service.address() as AddressInfo;
  backend.settings.routeService = { address: `http://127.0.0.1:${port}`, key: 'secret' };
  expect(await ask(request)).toMatchObject({
    status: 429,
    body: { asked: request, key: 'secret' },
  });
  service.close();
  // close only stops new connections. One kept open could still be reused, so all are ended to
  // make the service truly unreachable for the next request.
  service.closeAllConnections();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect((await ask(request)).body).toEqual({ code: 'SERVICE_UNREACHABLE' });
  // Without this, later requests in this file would go on to a server that has stopped.
  backend.settings.routeService = null;
});

test('the public geocoder lists the towns that a text may mean', async () => {
  const search = async (address: string) => {
    const query = new URLSearchParams({
      format: 'json',
      limit: '5',
      countrycodes: 'au',
      q: address,
    });
    const response = await fetch(`${backend.address}/geocoder/search?${query}`);
    // Pages of any origin may read the answer in a browser.
    expect(response.headers.get('access-control-allow-origin')).toBe('*');
    return response.json();
  };
  // Without a state the text fits two towns, and both are listed instead of one being chosen.
  expect((await search('3 Church St, Richmond')).map(nameOf)).toEqual([
    '3 Church St, Richmond, New South Wales, 2753, Australia',
    '3 Church St, Richmond, Victoria, 3121, Australia',
  ]);
  const [found] = await search(BARDON.address);
  // Rounded to a tenth of a degree, which is about eleven kilometres, so the check is for the
  // right area and not an exact point.
  expect([Number(found.lat).toFixed(1), Number(found.lon).toFixed(1)]).toEqual(['-27.5', '153.0']);
  expect(await search('Home')).toEqual([]);
});

function nameOf(candidate: { display_name: string }): string {
  return candidate.display_name;
}
