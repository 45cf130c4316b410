/*
 * Runs the address book, its background checks and the lookup behind travel estimates against the
 * real list store, with only the backend client mocked. Each test starts with an empty book, a
 * home and a clock that moves only when told to. Tests put entries in with hold, or let _saStore
 * make them, and then read the lists back or ask _saFind. Geocoder replies are scripted at
 * efFetch, so the turning of responses into codes is exercised too.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SavedAddress } from '#core/types';
import { efFetch } from '#data/backend-client';
import { setHome } from '#data/business';
import { hold, lists } from '#data/lists';
import { _saConfidence } from './address-confidence';
import { _saLoose, savedAddressId } from './address-keys';
import { _saQuarantineConflicts, savedAddressMigrate } from './saved-address-checks';
import { _saFind, _saStore } from './saved-addresses';
import { geoKnown } from './travel-estimate';

vi.mock('#data/backend-client');

const BRISBANE = { lat: -27.47, lng: 153.02 };
const TOWNSVILLE = { lat: -19.26, lng: 146.82 };

/**
 * The address doubles as the id, so expectations can name an entry by its text. Without overrides
 * an entry is unverified, has no key and lies at BRISBANE.
 */
function entry(address: string, fields: Partial<SavedAddress> = {}): SavedAddress {
  return { id: address, address, ...BRISBANE, ...fields };
}

/** What the geocoder says, address by address: a place, or a code for why it has none. */
function answer(byAddress: Record<string, object | number>): void {
  // A number becomes a response with an empty body, which surfaces as a code such as HTTP_503. An
  // address that isn't listed gets status 200 without a placeId, which still fails, with
  // ZERO_RESULTS.
  vi.mocked(efFetch).mockImplementation(async (_name, body) => {
    const reply = byAddress[(body as { address: string }).address];
    if (typeof reply === 'number') return new Response('', { status: reply });
    return Response.json(reply ?? { code: 'ZERO_RESULTS' });
  });
}

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-03-02T08:00') });
  vi.clearAllMocks();
  hold('savedAddrs', []);
  setHome('1 Home St', BRISBANE);
});

afterEach(() => {
  vi.useRealTimers();
});

test.each([
  ['Unit 3 12 Smith Street, Bayside', '3/12 smith st bayside'],
  ['3 / 12 SMITH  ST. Bayside', '3/12 smith st bayside'],
  ['4 Mount Gravatt Road', '4 mt gravatt rd'],
])('%s is compared as %s', (text, key) => {
  expect(_saLoose(text)).toBe(key);
});

test('a place has the same id on every device', () => {
  // New entries take their id from the key alone, so a changed result would give places that are
  // already stored a second id.
  expect(savedAddressId('abc')).toBe('sa_96354');
});

test('a text finds the one place that it means, by nickname first, and no place when there are two', () => {
  // Quarantine takes an entry out of the address index but not out of the nickname index, so
  // 'barn' is still found while '9 Old Rd' isn't.
  const barn = entry('5 Low Rd, Bayside', { nick: 'Barn', quarantined: true });
  const smith = entry('12 Smith St, Bayside', { aliases: ['The corner block'] });
  hold('savedAddrs', [
    barn,
    smith,
    entry('7 Lake St', { nick: 'Depot' }),
    entry('8 Lake St', { nick: 'depot' }),
    entry('9 Old Rd', { quarantined: true }),
  ]);
  const found = ['barn', '12 smith street bayside', 'the corner block', 'Depot', '9 Old Rd', ''];
  expect(found.map((text) => _saFind(text)?.id)).toEqual([
    barn.id,
    smith.id,
    smith.id,
    undefined,
    undefined,
    undefined,
  ]);
  // geoKnown goes through _saFind but turns down a quarantined entry, even one found by nickname.
  expect(geoKnown('barn')).toBeNull();
  expect(geoKnown('12 Smith Street, Bayside')).toEqual(BRISBANE);
});

test('a place is kept once, however it is written', () => {
  _saStore('12 Smith St, Bayside', BRISBANE);
  _saStore('12 smith st  Bayside', TOWNSVILLE);
  // This spelling has another key, so the entry is found through its address: uses and coordinates
  // are refreshed, but the address text stays that of the second call.
  _saStore('12 Smith Street, Bayside', BRISBANE);
  _saStore(' , ', BRISBANE);
  expect(lists.savedAddrs).toMatchObject([
    { label: '12 Smith St', address: '12 smith st  Bayside', uses: 3, ...BRISBANE },
  ]);
});

const NEAR = { ...BRISBANE, formattedAddress: '12 Smith St, Bayside QLD 4178' };

test.each<[string, object, number]>([
  ['12 Smith Bayside', NEAR, 0.83],
  ['12 Smith Bayside', { ...NEAR, lat: -25, lng: 153 }, 0.43],
  ['12 Smith Bayside', { ...NEAR, ...TOWNSVILLE }, 0.18],
  ['12 Smith Bayside', { ...NEAR, partialMatch: true }, 0.65],
  ['12 Smith St Bayside 4178', { ...NEAR, suburb: 'Bayside', locationType: 'ROOFTOP' }, 1],
  ['99 Other Parade', NEAR, 0.45],
])('%s and what the geocoder found match by so much', (asked, hit, score) => {
  const found = hit as typeof NEAR;
  expect(_saConfidence(asked, found, { ...BRISBANE, radiusKm: 200 })).toBe(score);
});

test('of two namesakes far apart the weaker one no longer answers', () => {
  // The first three share the street part '1 main st'. Northtown loses to the verified entry;
  // against the third, also unverified, it would lose by its shorter address, 20 characters to 22.
  hold('savedAddrs', [
    entry('1 Main St, Northtown', TOWNSVILLE),
    entry('1 Main Street, Bayside', { verified: true }),
    entry('1 Main St Bayside West'),
    entry('2 Main St', TOWNSVILLE),
  ]);
  expect(_saQuarantineConflicts()).toBe(true);
  expect(lists.savedAddrs.filter((place) => place.quarantined)).toMatchObject([
    { id: '1 Main St, Northtown', quarantineReason: 'conflicting_location' },
  ]);
  // A second pass finds the legacy marks and the quarantine in place and amends nothing, so the
  // list is still the same array.
  expect(_saQuarantineConflicts()).toBe(false);
});

test('the most useful unchecked places are verified first, and only a "no match" speaks against one', async () => {
  const good = { placeId: 'p1', formattedAddress: '3 Hill St, Bayside', ...BRISBANE };
  answer({ '3 Hill St Bayside': good });
  // Ten entries qualify for a batch of eight: the nicknamed one, the one with 5 uses, then six of
  // these.
  hold('savedAddrs', [
    ...Array.from({ length: 8 }, (_, at) => entry(`${at} Far Away`, { uses: 1 })),
    entry('3 Hill St Bayside', { uses: 5 }),
    entry('77 Nowhere', { nick: 'Shed' }),
    entry('1 Checked', { uses: 9, checkedAt: Date.now() - 1000 }),
  ]);
  void savedAddressMigrate();
  // The running flag is set before the first wait, so this second call asks for nothing.
  void savedAddressMigrate();
  // Enough for the 2,500 ms delay and eight pauses of 150 ms. The run must finish, as its flag
  // outlives the test and would stop the next one's run.
  await vi.advanceTimersByTimeAsync(10_000);
  const asked = vi.mocked(efFetch).mock.calls.map(([, body]) => (body as SavedAddress).address);
  expect(asked).toHaveLength(8);
  expect(asked.slice(0, 2)).toEqual(['77 Nowhere', '3 Hill St Bayside']);
  expect(_saFind('3 Hill St Bayside')).toMatchObject({ verified: true, googlePlaceId: 'p1' });
  expect(_saFind('Shed')).toMatchObject({ quarantined: true, quarantineReason: 'not_verified' });
});

test('a check without an answer leaves all places alone', async () => {
  answer({ '1 First St': 503 });
  hold('savedAddrs', [entry('1 First St'), entry('2 Second St')]);
  void savedAddressMigrate();
  await vi.advanceTimersByTimeAsync(10_000);
  // HTTP_503 isn't among the codes that speak against a place, so the run ends before the second
  // address.
  expect(efFetch).toHaveBeenCalledTimes(1);
  const checked = lists.savedAddrs.filter((place) => place.checkedAt || place.quarantined);
  expect(checked).toEqual([]);
});
