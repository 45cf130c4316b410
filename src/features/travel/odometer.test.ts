import { beforeEach, expect, test, vi } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Trip } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { openM } from '#ui/screens';
import { byDayDriven } from './day-drives';
import { logDiscrepancyAsPersonal, submitOdometerReading } from './odometer';
import { reconcileDayOdo } from './odometer-days';
import { getOdoReadings, setOdoReading } from './odometer-readings';

vi.mock('#ui/screens', () => ({ openM: vi.fn(), closeM: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  paint: vi.fn(),
  control: () => ({ value: '' }),
}));

const today = todayStr();
const yesterday = addDays(today, -1);

beforeEach(() => {
  vi.resetAllMocks();
  forgetLists('vlm_');
});

function droveYesterday(...trips: Partial<Trip>[]): void {
  hold(
    'kms',
    trips.map((trip, at) => ({ id: `k_${at}`, date: yesterday, ...trip })),
  );
}

const sixty: Partial<Trip> = { km: 60, totalKm: 60 };
const flagged: Partial<Trip> = { km: 0, totalKm: 0, needsKm: true };

test.each(['', 'abc', '0', -5])('%o is no odometer reading', async (text) => {
  expect(await submitOdometerReading(text)).toBe(false);
  expect(lists.odo).toEqual([]);
});

test('a reading starts today, closes yesterday and leaves older days alone', async () => {
  setOdoReading('v1', addDays(today, -5), 40_000, null);
  setOdoReading('v1', yesterday, 45_000, null);
  droveYesterday(sixty);
  expect(await submitOdometerReading('45100.4')).toBe(45_100);
  expect(getOdoReadings('v1')).toEqual({
    [addDays(today, -5)]: { start: 40_000 },
    [yesterday]: { start: 45_000, end: 45_100 },
    [today]: { start: 45_100 },
  });
  expect(toast).toHaveBeenLastCalledWith('Odometer recorded: 45,100 ✓');
  expect(openM).toHaveBeenCalledExactlyOnceWith('m-odogap');
  logDiscrepancyAsPersonal();
  expect(lists.kms[1]).toMatchObject({ date: yesterday, totalKm: 40, tripType: 'personal' });
});

test.each<[string, Partial<Trip>[], object]>([
  ['its few missing km are rounding', [{ km: 96, totalKm: 96 }], { totalKm: 96 }],
  ['they belong to the trip without a distance', [flagged, sixty], { totalKm: 40 }],
  ['two trips still need theirs', [flagged, flagged], flagged],
])('nobody is asked about yesterday when %s', async (_why, trips, first) => {
  setOdoReading('v1', yesterday, 45_000, null);
  droveYesterday(...trips);
  await submitOdometerReading(45_100);
  expect(openM).not.toHaveBeenCalled();
  expect(lists.kms[0]).toMatchObject(first);
});

test('without a reading yesterday is worked out from its trips, unless one has no distance', async () => {
  droveYesterday(sixty, flagged);
  await submitOdometerReading(45_100);
  expect(getOdoReadings('v1')[yesterday]).toBeUndefined();
  expect(toast).toHaveBeenCalledWith(
    'Yesterday has 1 trip with no km — add the distance and the odometer will sort itself out.',
  );
  droveYesterday(sixty);
  await submitOdometerReading(45_100);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_040, end: 45_100 });
});

test('a reading that is given again also puts yesterday and its trips right', async () => {
  droveYesterday(sixty);
  await submitOdometerReading(45_900);
  await submitOdometerReading(45_100);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_040, end: 45_100 });
  expect(lists.kms).toMatchObject([{ odoStart: 45_040, odoEnd: 45_100 }]);

  setOdoReading('v1', yesterday, 45_000, 45_070);
  await submitOdometerReading(45_200);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_000, end: 45_070 });
});

test.each([4_510, 451_000])(
  '%i after 45,000 only counts when somebody says so',
  async (reading) => {
    setOdoReading('v1', yesterday, 45_000, null);
    droveYesterday(sixty);
    expect(await submitOdometerReading(reading)).toBe(false);
    expect(getOdoReadings('v1')).toEqual({ [yesterday]: { start: 45_000 } });
    vi.mocked(ask).mockResolvedValue(true);
    expect(await submitOdometerReading(reading)).toBe(reading);
    expect(getOdoReadings('v1')[today]).toEqual({ start: reading });
    expect(openM).not.toHaveBeenCalled();
  },
);

test('whoever confirms a lower reading takes back the last one, with what trips took from it', async () => {
  const before = addDays(today, -2);
  setOdoReading('v1', before, 30_000, 30_330);
  setOdoReading('v1', yesterday, 30_330, null);
  hold('kms', [
    { id: 'k_0', date: before, ...sixty },
    { id: 'k_1', date: before, ...flagged },
    { id: 'k_2', date: yesterday, km: 5, totalKm: 5 },
  ]);
  reconcileDayOdo(before, 'v1');
  reconcileDayOdo(yesterday, 'v1');
  expect(lists.kms).toMatchObject([{}, { totalKm: 270, odoEnd: 30_330 }, { odoStart: 30_330 }]);
  vi.mocked(ask).mockResolvedValue(true);
  await submitOdometerReading(30_100);
  expect(getOdoReadings('v1')).toEqual({
    [before]: { start: 30_000 },
    [yesterday]: { start: 30_095, end: 30_100 },
    [today]: { start: 30_100 },
  });
  expect(lists.kms).toMatchObject([{ odoEnd: 30_060 }, flagged, { odoStart: 30_095 }]);
  expect(lists.kms[1]?.odoEnd).toBeUndefined();
});

test('private km shrink with each drive that is remembered, and grow when it’s deleted', async () => {
  setOdoReading('v1', yesterday, 45_000, null);
  await submitOdometerReading(45_100);
  logDiscrepancyAsPersonal();
  const privateKm = (...work: number[]) => {
    const trips = work.map((km, at) => ({ id: `k_${at}`, date: yesterday, km, totalKm: km }));
    hold('kms', [lists.kms[0]!, ...trips]);
    reconcileDayOdo(yesterday, 'v1');
    return lists.kms[0];
  };
  expect(privateKm()).toMatchObject({ totalKm: 100 });
  expect(privateKm(30)).toMatchObject({ totalKm: 70 });
  expect(privateKm(30, 75)).toMatchObject({ totalKm: 0 });
  expect(lists.kms[0]?.needsKm).toBeUndefined();
  expect(byDayDriven(lists.kms).flat()).toHaveLength(2);
  expect(privateKm(75)).toMatchObject({ totalKm: 25 });
});

test('the right reading puts right a day that began with a mistyped one', async () => {
  setOdoReading('v1', yesterday, 2005, null);
  droveYesterday(sixty, flagged);
  reconcileDayOdo(yesterday, 'v1');
  vi.mocked(ask).mockResolvedValue(true);
  await submitOdometerReading(20_100);
  expect(lists.kms[1]).toMatchObject(flagged);
  droveYesterday(sixty);
  await submitOdometerReading(20_110);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 20_050, end: 20_110 });
  expect(lists.kms).toMatchObject([{ odoStart: 20_050, odoEnd: 20_110 }]);
  expect(openM).not.toHaveBeenCalled();
});
