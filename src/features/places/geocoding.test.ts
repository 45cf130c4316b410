/*
 * Runs the geocoding queue against a faked clock, a backend that answers from `code`, and a
 * stubbed public geocoder. Each test loads the modules anew through start, asks for places or
 * stamps, and then moves the clock to let the queue take its turns. What reached the backend, and
 * when, is read from `asked`; the effects on records are read from the lists.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Job } from '#core/types';

const PLACE = { lat: -27.5, lng: 153 };
/**
 * Without a zone this is local time, so the day is 2 March wherever the tests run; the order of
 * the backfill depends on that.
 */
const OPENED = new Date('2026-03-02T08:00').getTime();

/** When the backend was asked for which address, in milliseconds from the start. */
let asked: [address: string, at: number][];
/** The backend's code for why it finds nothing. */
let code = '';
const publicGeocoder = vi.fn();

// `asked` and `code` are read at each call, not when the mock is set up, so a test can change the
// backend's answer halfway.
vi.mock('#data/backend-client', () => ({
  efFetch: async (_name: string, { address }: { address: string }) => {
    asked.push([address, Date.now() - OPENED]);
    if (code) return Response.json({ code }, { status: 400 });
    return Response.json({ placeId: `place of ${address}`, formattedAddress: address, ...PLACE });
  },
}));

/** The app as it is after a start: nothing waits, nothing was missed. */
async function start(jobs: Job[] = []) {
  // The queue, the misses and the once-a-run flag live in module variables, so only a fresh import
  // clears them. The lists are imported after the reset too, so that the test and geocoding share
  // the same ones.
  vi.resetModules();
  const { hold, lists } = await import('#data/lists');
  hold('jobs', jobs);
  return { hold, lists, ...(await import('./geocoding')) };
}

beforeEach(() => {
  vi.useFakeTimers({ now: OPENED });
  vi.stubGlobal('fetch', publicGeocoder);
  asked = [];
  code = '';
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('addresses are looked up one by one, each once, and known ever after', async () => {
  const { geoResolve, lists } = await start();
  const found: string[] = [];
  // The second spelling has the same key as the first and joins its waiters instead of asking. The
  // empty address is answered at once, which is why it comes first in `found`.
  for (const address of ['1 First St', ' 1 first  ST', '2 Second St', '3 Third St', '']) {
    geoResolve(address, (place) => found.push(`${address}: ${place?.lat}`));
  }
  await vi.advanceTimersByTimeAsync(5000);
  expect(asked).toEqual([
    ['1 First St', 0],
    ['2 Second St', 1100],
    ['3 Third St', 2200],
  ]);
  expect(found).toEqual([
    ': undefined',
    '1 First St: -27.5',
    ' 1 first  ST: -27.5',
    '2 Second St: -27.5',
    '3 Third St: -27.5',
  ]);
  // The address book knows this one: “Street” and “St” come to the same loose key, so no fourth
  // request is made.
  geoResolve('2 Second Street', (place) => expect(place).toEqual(PLACE));
  expect(asked).toHaveLength(3);
  expect(lists.savedAddrs).toHaveLength(3);
});

test('what was not found is asked for again after ten minutes', async () => {
  const { geoResolve } = await start();
  code = 'ZERO_RESULTS';
  const done = vi.fn();
  geoResolve('9 Nowhere', done);
  // The miss dates from 0 s. At 599 s it still answers; at exactly 600 s it has expired, as the
  // age must be below ten minutes.
  await vi.advanceTimersByTimeAsync(599_000);
  geoResolve('9 nowhere', done);
  await vi.advanceTimersByTimeAsync(1000);
  expect(asked).toHaveLength(1);
  geoResolve('9 nowhere', done);
  await vi.advanceTimersByTimeAsync(0);
  expect(asked).toHaveLength(2);
  expect(done.mock.calls).toEqual([[null], [null], [null]]);
  expect(publicGeocoder).not.toHaveBeenCalled();
});

// The suburb is the last word that can be one: “bayside” in the first two rows, after skipping
// “4178” and “qld”. “12 St” has none, so the first candidate is taken.
test.each([
  ['12 Smith St, Bayside QLD 4178', 'Bayside, Brisbane', true],
  ['12 Smith St, Bayside QLD 4178', 'Elsewhere, Perth', false],
  ['12 St', 'Elsewhere, Perth', true],
])('without the backend, %s is taken for %s: %s', async (address, name, isTaken) => {
  const { geoResolve } = await start();
  code = 'NOT_CONFIGURED';
  publicGeocoder.mockImplementation(async () =>
    Response.json([{ lat: '-27.5', lon: '153', display_name: `Smith St, ${name}` }]),
  );
  const done = vi.fn();
  geoResolve(address, done);
  await vi.advanceTimersByTimeAsync(0);
  expect(done).toHaveBeenCalledWith(isTaken ? PLACE : null);
});

test('a job whose address changes while it is looked up gets no place', async () => {
  const { geoStampJob, hold, lists } = await start([
    { id: 'a', address: '1 First St' },
    { id: 'b', address: '2 Second St' },
  ]);
  geoStampJob('a');
  geoStampJob('b');
  // Both lookups are under way by now. Job b's answers come back for “2 second st”, no longer
  // match its address, and are discarded.
  hold(
    'jobs',
    lists.jobs.map((job) => (job.id === 'b' ? { ...job, address: '5 Fifth St' } : job)),
  );
  await vi.advanceTimersByTimeAsync(5000);
  expect(lists.jobs).toMatchObject([
    { ...PLACE, geoKey: '1 first st', googlePlaceId: 'place of 1 First St' },
    { id: 'b', address: '5 Fifth St' },
  ]);
  // toMatchObject ignores extra properties, so their absence has to be checked separately.
  expect(lists.jobs[1]).not.toHaveProperty('lat');
  expect(lists.jobs[1]).not.toHaveProperty('googlePlaceId');
});

test('after the start a few jobs are located, those ahead first, once the backend’s are merged', async () => {
  const days = ['2026-01-05', '2026-03-04', '2026-02-20', '2026-03-02', '2025-01-01'];
  const jobs = Array.from({ length: 10 }, (_, at) => ({
    id: `${at}`,
    address: `${at} Long Rd`,
    date: days[at] ?? '2024-01-01',
    googlePlaceId: 'known',
    googleGeoKey: `${at} long rd`,
  }));
  const { geoBackfill } = await start(jobs);
  geoBackfill();
  geoBackfill();
  // The first look comes after 4 s and up to seven more follow, 4 s apart: without a merge the
  // work starts at 32 s.
  await vi.advanceTimersByTimeAsync(31_999);
  expect(asked).toEqual([]);
  await vi.advanceTimersByTimeAsync(20_000);
  const order = asked.map(([address]) => Number(address[0]));
  expect(order).toHaveLength(8);
  // Today and later come first in ascending order (3, 1), then the past from the latest back (2,
  // 0, 4). Ten jobs lack a place, but a run looks up eight.
  expect(order.slice(0, 5)).toEqual([3, 1, 2, 0, 4]);
});
