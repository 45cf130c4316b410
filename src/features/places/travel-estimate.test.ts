/*
 * Checks the estimates made on the device: rounding of drive times, their labels, and which
 * coordinates count for a record.
 */
import { beforeEach, expect, test } from 'vitest';
import { hold } from '#data/lists';
import { geoDriveMins, geoKmBetween, geoRecCoords, geoTravelLabel } from './travel-estimate';

const HERE = { lat: -27.47, lng: 153.02 };
const THERE = { lat: -27.5, lng: 153.1 };

beforeEach(() => {
  hold('savedAddrs', [{ id: 'sa_1', key: '1 lake st', address: '1 Lake St', ...THERE }]);
});

// The road factor comes first: 57 km straight is 75.24 km by road, at 75 km/h about 60.2 minutes,
// rounded to 60. At 0 km the minimum of 5 applies.
test.each([
  [null, null, ''],
  [0, 5, '5 min drive'],
  [10, 20, '20 min drive'],
  [30, 45, '45 min drive'],
  [57, 60, '1 hr drive'],
  [100, 105, '1h 45m drive'],
])('%s km straight take %s minutes: "%s"', (km, minutes, label) => {
  expect(geoDriveMins(km)).toBe(minutes);
  expect(geoTravelLabel(minutes)).toBe(label);
});

test('coordinates on a record count only for the address that they were found for', () => {
  const job = { id: 'j1', ...HERE, geoKey: '1 lake st' };
  expect(geoRecCoords({ ...job, address: ' 1 Lake  ST ' })).toEqual(HERE);
  // The address has been changed since: the address book knows the new one, or nobody does.
  expect(geoRecCoords({ ...job, geoKey: '9 old st', address: '1 Lake St' })).toEqual(THERE);
  expect(geoRecCoords({ ...job, siteAddress: '5 New St' })).toBeNull();
  // The id and address keep the job from passing as a plain point, so its outdated coordinates
  // aren't used.
  expect(geoKmBetween(HERE, { ...job, address: '5 New St' })).toBeNull();
  expect(geoKmBetween(HERE, THERE)).toBeCloseTo(8.57, 1);
});
