/*
 * Checks how the texts of the trip form turn into the fields to store, and which address a text
 * stands for. loggedFields compares the form as typed with the form as it was shown, and with the
 * stored trip if there is one, so each case starts from a complete form and overrides only what it
 * is about. New trips start from BLANK, edits from the pair of stored and shown. A null result
 * means that the form can't be saved yet.
 */
import { expect, test } from 'vitest';
import type { Trip } from '#core/types';
import { addressMeant, loggedFields, type TripForm } from './trip-record';
import { UNKNOWN } from './trips';

/**
 * Complete but for a distance, so a case without km or odometer values has to give null.
 */
const BLANK: TripForm = {
  date: '2026-06-23',
  from: 'Home',
  to: 'Depot',
  purpose: '',
  km: '',
  odoStart: '',
  odoEnd: '',
  isReturn: false,
  tripType: 'work',
  vehicleId: 'v1',
};

// Odometer values win over typed km: 45278 − 45230 = 48, although 5 was typed. Both ways, those 48
// km are the whole drive, so km is 24 and totalKm 48. From 9 to 7 the difference is −2, so the
// typed 5 counts.
test.each<[string, Partial<TripForm>, Partial<Trip> | null]>([
  ['typed km', { km: '12.3' }, { km: 12.3, totalKm: 12.3 }],
  ['typed km both ways', { km: '12.3', isReturn: true }, { km: 12.3, totalKm: 24.6 }],
  ['the odometer', { km: '5', odoStart: '45230', odoEnd: '45278' }, { km: 48, odoEnd: 45_278 }],
  [
    'the odometer both ways',
    { odoStart: '45230', odoEnd: '45278', isReturn: true },
    { km: 24, totalKm: 48 },
  ],
  ['no backwards odometer', { km: '5', odoStart: '9', odoEnd: '7' }, { km: 5, odoStart: 9 }],
  ['nothing without a distance', {}, null],
  ['nothing below zero', { km: '-3' }, null],
  ['nothing without a destination', { km: '5', to: '' }, null],
])('a new trip takes %s', (_what, typed, expected) => {
  const fields = loggedFields({ ...BLANK, ...typed }, BLANK);
  if (expected) expect(fields).toMatchObject(expected);
  else expect(fields).toBeNull();
});

const stored: Trip = {
  id: 'k_1',
  date: '2026-06-23',
  from: 'Home',
  to: '2 Bay St',
  toFull: '2 Bay St, Bayside',
  km: 12.3,
  totalKm: 12.3,
  kmMethod: 'google_routes',
  odoStart: 100,
  odoStartFound: true,
  odoEnd: 112,
  odoEndFound: true,
};
/**
 * Has to show the same values as stored, since any difference between the two forms counts as
 * something typed. The odometer tells 12 km here and km says 12.3: the Found flags on stored keep
 * the 12 from replacing it.
 */
const shown: TripForm = { ...BLANK, to: '2 Bay St', km: '12.3', odoStart: '100', odoEnd: '112' };

test.each<[string, Partial<TripForm>, Partial<Trip>]>([
  [
    'keeps a distance that odometer values were worked out from',
    { purpose: 'Tap' },
    { purpose: 'Tap' },
  ],
  [
    'takes a new distance',
    { km: '14' },
    { km: 14, totalKm: 14, kmMethod: undefined, measured: undefined },
  ],
  [
    'takes an odometer that was read',
    { odoEnd: '120' },
    { km: 20, totalKm: 20, odoEnd: 120, odoEndFound: undefined },
  ],
  [
    'forgets the address of another destination',
    { to: 'Depot' },
    { to: 'Depot', toFull: undefined },
  ],
  ['doubles a distance both ways', { isReturn: true }, { isReturn: true, totalKm: 24.6 }],
  ['measures no way from where somebody typed', { from: 'Depot' }, { measured: undefined }],
])('an edit %s', (_what, typed, expected) => {
  // Can't be null here: shown has a date, both places and a distance, and no case empties one.
  const fields = loggedFields({ ...shown, ...typed }, shown, stored)!;
  expect(fields).toMatchObject(expected);
  // A field to be forgotten must be present with the value undefined. Saving spreads these fields
  // over the stored trip, where an absent key would leave the old value standing.
  expect(Object.keys(fields)).toEqual(expect.arrayContaining(Object.keys(expected)));
  // Without a new distance km stays out of the result, even where the total changes: 12.3 both
  // ways gives only totalKm 24.6.
  if (!('km' in expected)) expect(fields).not.toHaveProperty('km');
});

test('private km that somebody gives a day of their own don’t follow the odometer any more', () => {
  // An unknown start together with the method 'odometer' is what makes a trip unexplained; either
  // alone doesn't.
  const found: Trip = { ...stored, from: UNKNOWN, to: UNKNOWN, kmMethod: 'odometer' };
  const open: TripForm = { ...shown, from: UNKNOWN, to: UNKNOWN, tripType: 'personal' };
  const moved = loggedFields({ ...open, date: '2026-06-24' }, open, found);
  expect(moved).toEqual({ date: '2026-06-24', kmMethod: undefined });
  // A destination alone doesn't say when or from where the km were driven, so the method stays
  // untouched.
  expect(loggedFields({ ...open, to: 'Beach' }, open, found)).not.toHaveProperty('kmMethod');
});

test('an odometer that was read tells the whole way, also when it becomes one there and back', () => {
  // Has no Found flags, so both odometer values count as read by somebody and not as worked out
  // from the distance.
  const read: Trip = { id: 'k_1', km: 48, totalKm: 48, odoStart: 45_230, odoEnd: 45_278 };
  const open: TripForm = { ...BLANK, km: '48', odoStart: '45230', odoEnd: '45278' };
  const bothWays = loggedFields({ ...open, isReturn: true }, open, read);
  expect(bothWays).toMatchObject({ km: 24, totalKm: 48 });
  // The form as it would open on the saved return trip, with the one-way 24 in it. Only isReturn
  // changes next, and the distance must come from the odometer again: doubling or keeping the 24
  // would lose the 48.
  const shownAs: TripForm = { ...open, isReturn: true, km: '24' };
  const back = loggedFields({ ...shownAs, isReturn: false }, shownAs, { ...read, ...bothWays });
  expect(back).toMatchObject({ km: 48, totalKm: 48 });
});

test('a trip without a distance is not saved before it has one', () => {
  // The zero counts as missing only because needsKm is set and there is no total; a stored 0
  // without that flag could be saved.
  const flagged: Trip = { ...stored, km: 0, totalKm: 0, needsKm: true, kmFailure: 'HTTP_429' };
  const empty = { ...shown, km: '' };
  expect(loggedFields(empty, empty, flagged)).toBeNull();
  const fields = { ...flagged, ...loggedFields({ ...empty, km: '7' }, empty, flagged) };
  expect(fields).toMatchObject({ km: 7, needsKm: undefined, kmFailure: undefined });
});

test.each([
  ['2 bay st ', '2 Bay St, Bayside VIC'],
  ['Depot', '9 Dock Rd, Northcote'],
  ['Bunbury', 'Bunbury'],
])('%o in the form means %o', (text, address) => {
  // Order matters: both places at 2 Bay St match the first text, and the earlier one wins. The
  // entry without an address is passed over, and a text that matches nothing comes back as typed.
  const places = [
    { address: '2 Bay St, Bayside VIC' },
    { address: undefined },
    { label: 'Depot', address: '9 Dock Rd, Northcote' },
    { address: '2 Bay St, Perth' },
  ];
  expect(addressMeant(text, places)).toBe(address);
});
