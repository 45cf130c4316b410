/*
 * Follows a reading from the moment somebody gives it: what is stored, which earlier days it ends,
 * whether a question about missing km opens, and how the trips change. Most tests seed readings
 * and trips, call submitOdometerReading, and may then answer with logDiscrepancyAsPersonal, which
 * logs the missing km as personal trips. The answer has to come after a reading, because the gaps
 * lie between stored readings. Screens are mocked, so a call of openM stands for a question that
 * was asked. The last test runs the same steps over random weeks and compares the logbook with the
 * km that were driven.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays, fmtDate, todayStr, weekdayOf } from '#core/days';
import { pick, randomNumbers, type Random } from '#core/random-versions-for-tests';
import type { Trip } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { put } from '#data/records';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { paint } from '#ui/paint';
import { openM } from '#ui/screens';
import { byDayDriven } from './day-drives';
import { logDiscrepancyAsPersonal, submitOdometerReading } from './odometer';
import { reconcileDayOdo } from './odometer-days';
import { getOdoReadings, setOdoReading } from './odometer-readings';
import { countedKm } from './trips';

vi.mock('#ui/screens', () => ({ openM: vi.fn(), closeM: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  paint: vi.fn(),
  control: () => ({ value: '' }),
}));

/**
 * Taken from the real clock when the module loads. Tests that move the clock later still count
 * their dates from this day.
 */
const today = todayStr();
const yesterday = addDays(today, -1);

beforeEach(() => {
  // Also drops the answers given to ask, so a confirmation from one test can't let a doubtful
  // reading through in the next.
  vi.resetAllMocks();
  forgetLists('vlm_');
});

afterEach(() => vi.useRealTimers());

/**
 * Replaces the whole list of trips, so a second call in a test forgets the first one's trips and
 * what was worked out for them.
 */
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

// The day with 40,000 gets no end because 5,000 km in four days is more than the 1,000 a day that
// follows allows. Yesterday runs 100 km with 60 logged, which leaves the 40 that are asked about.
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

// All three days run 100 km. With 96 logged, the remaining 4 are below WORTH_ASKING_KM. With one
// distance lacking, the trip takes the 40 that the other leaves. With two lacking, the odometer
// can't tell them apart, and the day stays open.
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
  // The same reading again stores nothing new, but it still reconciles yesterday, which now begins
  // at 45,100 − 60 = 45,040.
  await submitOdometerReading(45_100);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_040, end: 45_100 });
});

test('a reading that is given again also puts yesterday and its trips right', async () => {
  droveYesterday(sixty);
  await submitOdometerReading(45_900);
  await submitOdometerReading(45_100);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_040, end: 45_100 });
  expect(lists.kms).toMatchObject([{ odoStart: 45_040, odoEnd: 45_100 }]);

  // The noted end of 45,070 gives way: once the next morning's reading follows from this one, the
  // day ends where that reading begins.
  setOdoReading('v1', yesterday, 45_000, 45_070);
  await submitOdometerReading(45_200);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 45_000, end: 45_200 });
});

// One reading lies below the last, the other is 406,000 km above it after a single day. Until ask
// answers true, nothing is stored. Once confirmed, yesterday's reading counts as the mistyped one
// and is removed, so there is no gap left to ask about.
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
  // The flagged trip took 330 − 60 = 270 km from a reading that is about to be withdrawn.
  expect(lists.kms).toMatchObject([{}, { totalKm: 270, odoEnd: 30_330 }, { odoStart: 30_330 }]);
  vi.mocked(ask).mockResolvedValue(true);
  // 30,100 is below yesterday's 30,330 but follows from the 30,000 before it, so only yesterday's
  // reading goes. Its 5 km now count back from today, to 30,095, and the trip that had 270 km
  // lacks a distance again.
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
  // Each call swaps in a new set of work trips beside the personal one, which has to stay first
  // because the checks read lists.kms[0].
  const privateKm = (...work: number[]) => {
    const trips = work.map((km, at) => ({ id: `k_${at}`, date: yesterday, km, totalKm: km }));
    hold('kms', [lists.kms[0]!, ...trips]);
    reconcileDayOdo(yesterday, 'v1');
    return lists.kms[0];
  };
  expect(privateKm()).toMatchObject({ totalKm: 100 });
  expect(privateKm(30)).toMatchObject({ totalKm: 70 });
  // 105 km of work are more than the 100 of the day, so the personal trip falls to 0. It keeps its
  // mark as worked out instead of being flagged as lacking km, which is why it can grow again to
  // 25 afterwards.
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
  // 18,095 km in a day can't follow, so the confirmed reading removes 2005. With no earlier
  // reading left, the trip without a distance must not be given any km.
  await submitOdometerReading(20_100);
  expect(lists.kms[1]).toMatchObject(flagged);
  droveYesterday(sixty);
  await submitOdometerReading(20_110);
  expect(getOdoReadings('v1')[yesterday]).toEqual({ start: 20_050, end: 20_110 });
  expect(lists.kms).toMatchObject([{ odoStart: 20_050, odoEnd: 20_110 }]);
  expect(openM).not.toHaveBeenCalled();
});

/** Saves a trip as the form does, or what has become known of it. */
function log(trip: Partial<Trip> & { id: string; date: string }): void {
  // Fields that aren't passed keep their stored values, including worked-out odometer values. To
  // clear one, such as needsKm, a caller has to pass it as undefined.
  put('kms', { ...lists.kms.find(({ id }) => id === trip.id), ...trip });
  reconcileDayOdo(trip.date, 'v1');
}

/**
 * These are days counted back from today, whatever weekday the test runs on; yesterday plays the
 * Sunday.
 */
const friday = addDays(today, -3);
const saturday = addDays(today, -2);
const ofFriday = `since ${fmtDate(friday)} that isn't in your trip log.`;

// The odometer moved 226 km and the trips explain 46 + 30. Saturday is counted back from the new
// reading, 45,226 − 30 = 45,196, and the other 150 km fall on Friday, the day of the earlier
// reading.
test('a reading ends all days since the last one, and their private km are those of the first', async () => {
  setOdoReading('v1', friday, 45_000, null);
  log({ id: 'k_fri', date: friday, km: 46, totalKm: 46 });
  log({ id: 'k_sat', date: saturday, km: 30, totalKm: 30 });
  await submitOdometerReading(45_226);
  const question = `Your odometer shows 150km ${ofFriday}`;
  expect(paint).toHaveBeenLastCalledWith('odo-gap-text', question);
  logDiscrepancyAsPersonal();
  const odometers = () =>
    byDayDriven(lists.kms)
      .flat()
      .map(({ date, odoStart, odoEnd }) => [date, odoStart, odoEnd]);
  expect(odometers()).toEqual([
    [friday, 45_000, 45_046],
    [friday, 45_046, 45_196],
    [saturday, 45_196, 45_226],
  ]);
  // Without its distance, the days before this trip can't be counted back, so Friday has no known
  // end. The 150 private km are kept until the 100 km are entered, and then shrink to 50.
  log({ id: 'k_forgotten', date: yesterday, ...flagged });
  expect(lists.kms).toContainEqual(expect.objectContaining({ tripType: 'personal', km: 150 }));
  log({ id: 'k_forgotten', date: yesterday, km: 100, totalKm: 100, needsKm: undefined });
  expect(odometers()).toEqual([
    [friday, 45_000, 45_046],
    [friday, 45_046, 45_096],
    [saturday, 45_096, 45_126],
    [yesterday, 45_126, 45_226],
  ]);
});

test('a weekend’s km are no drive to work: they wait until the distance of that is known', async () => {
  setOdoReading('v1', friday, 45_000, null);
  log({ id: 'k_fri', date: friday, ...flagged });
  log({ id: 'k_sun', date: yesterday, km: 30, totalKm: 30 });
  await submitOdometerReading(45_226);
  expect(openM).not.toHaveBeenCalled();
  expect(lists.kms).toMatchObject([flagged, { odoStart: 45_196, odoEnd: 45_226 }]);

  // With 46 km known, Friday ends at 45,196 and has 150 km unexplained. The reading a day later
  // adds 10 more for today, hence the 160 in the question.
  log({ id: 'k_fri', date: friday, km: 46, totalKm: 46, needsKm: undefined });
  vi.useFakeTimers({ now: new Date(`${addDays(today, 1)}T06:00`), toFake: ['Date'] });
  await submitOdometerReading(45_236);
  expect(paint).toHaveBeenLastCalledWith('odo-gap-text', `Your odometer shows 160km ${ofFriday}`);
  logDiscrepancyAsPersonal();
  const personal = lists.kms.filter(({ tripType }) => tripType === 'personal');
  expect(personal).toMatchObject([
    { date: friday, totalKm: 150 },
    { date: today, totalKm: 10 },
  ]);
});

test('the next reading asks about all days that nobody was asked about', async () => {
  const lastWeek = addDays(friday, -7);
  // An older version left its weekends open.
  setOdoReading('v1', lastWeek, 44_900, null);
  // Two stretches are open by the next reading, 100 km and 226 km, and one answer logs a personal
  // trip for each. The Saturday reading that turns up later splits the second: Friday's trip
  // shrinks to 100 and the remaining 126 km belong to Saturday.
  setOdoReading('v1', friday, 45_000, null);
  await submitOdometerReading(45_226);
  logDiscrepancyAsPersonal();
  // Another phone had no signal on Saturday.
  setOdoReading('v1', saturday, 45_100, null);
  vi.useFakeTimers({ now: new Date(`${addDays(today, 1)}T06:00`), toFake: ['Date'] });
  await submitOdometerReading(45_226);
  logDiscrepancyAsPersonal();
  expect(lists.kms).toMatchObject([
    { date: lastWeek, totalKm: 100 },
    { date: friday, totalKm: 100 },
    { date: saturday, totalKm: 126 },
  ]);
});

// Every day has 100 km logged, so a wrong reading leaves one day short by what its neighbour has
// too much. For 45,010 that is −90 and +90, for 45,180 it is +80 and −80, and for 45,130 it is +30
// and −30.
test.each([
  ['mistyped too low', 45_010],
  ['mistyped too high', 45_180],
  ['given after the first drive', 45_130],
])('a reading that was %s asks nobody about km that are logged', async (_how, reading) => {
  vi.useFakeTimers({ toFake: ['Date'] });
  for (const [at, km] of [45_000, reading, 45_200, 45_340].entries()) {
    const date = addDays(today, at);
    vi.setSystemTime(`${date}T06:00`);
    // A reading that is too high may open the question on the second morning already; only the
    // third morning, when the right reading is in, must stay quiet.
    vi.mocked(openM).mockClear();
    await submitOdometerReading(km);
    log({ id: `k_${at}`, date, km: 100, totalKm: 100 });
    if (at === 2) expect(openM).not.toHaveBeenCalled();
  }
  // Private km beside them are still asked about.
  logDiscrepancyAsPersonal();
  expect(lists.kms.at(-1)).toMatchObject({ date: addDays(today, 2), totalKm: 40 });
});

test('a trip of late June may get its distance only in July', async () => {
  vi.useFakeTimers({ now: new Date('2026-06-29T06:00'), toFake: ['Date'] });
  setOdoReading('v1', '2026-06-26', 45_000, null);
  log({ id: 'k_fri', date: '2026-06-26', ...flagged });
  await submitOdometerReading(45_200);
  vi.setSystemTime('2026-07-01T06:00');
  await submitOdometerReading(45_200);
  expect(openM).not.toHaveBeenCalled();
  log({ id: 'k_fri', date: '2026-06-26', km: 50, totalKm: 50, needsKm: undefined });
  // Gaps are looked for in the tax year of 31 days ago, here 1 June, so a gap that ended on 29
  // June still counts after the turn of the year.
  vi.setSystemTime('2026-07-02T06:00');
  await submitOdometerReading(45_200);
  // Another device that still shows the question logs nothing twice.
  for (const _device of [1, 2]) logDiscrepancyAsPersonal();
  expect(lists.kms).toMatchObject([{ totalKm: 50 }, { date: '2026-06-26', totalKm: 150 }]);
});

// 4,000 km in 21 days stay far below the 21,000 that could follow, so the reading needs no
// confirmation.
test('somebody who comes back from three weeks of holidays is asked about them', async () => {
  setOdoReading('v1', addDays(today, -21), 45_000, null);
  await submitOdometerReading(49_000);
  expect(ask).not.toHaveBeenCalled();
  logDiscrepancyAsPersonal();
  expect(lists.kms).toMatchObject([{ totalKm: 4000 }]);
});

test('another car’s odometer leaves the readings of the one before alone', async () => {
  setOdoReading('v1', friday, 245_000, 245_100);
  setOdoReading('v1', saturday, 245_100, null);
  vi.mocked(ask).mockResolvedValue(true);
  // 12 follows neither from Saturday's reading nor from Friday's. That tells another car from a
  // typing mistake, so no reading is removed.
  await submitOdometerReading(12);
  expect(getOdoReadings('v1')).toEqual({
    [friday]: { start: 245_000, end: 245_100 },
    [saturday]: { start: 245_100 },
    [today]: { start: 12 },
  });
});

/**
 * Some weeks as they're lived. The odometer is read on some mornings, and now and then mistyped; trips are logged
 * late or without a distance. Answers what the logbook has beyond the km that were driven for work, and privately.
 */
async function liveThrough(random: Random): Promise<[work: number, personal: number]> {
  // True about once in oneIn calls; a fraction works as well, so 1.2 means five times in six.
  const happens = (oneIn: number) => random() < 1 / oneIn;
  let [odometer, work, personal] = [45_000, 0, 0];
  let later: (() => void)[] = [];
  let [isMistyped, isOver] = [false, false];
  const read = async (km: number) => {
    vi.mocked(openM).mockClear();
    // The true reading is confirmed when there is doubt and a mistyped one is taken back. A slip
    // of 900 km can still get in without doubt, since up to 1,000 km a day can follow.
    vi.mocked(ask).mockResolvedValue(km === odometer);
    await submitOdometerReading(km);
    const isAsked = vi.mocked(openM).mock.calls.length > 0;
    // Whoever closes the question is asked again, and whoever has mistyped the reading may not look at it.
    if (isAsked && (isOver || happens(km === odometer ? 2 : 3))) logDiscrepancyAsPersonal();
  };
  const drive = (id: string, date: string) => {
    const km = 5 + Math.floor(random() * 60);
    odometer += km;
    work += km;
    // The undefined fields matter: the trip may meanwhile hold a distance that the odometer told,
    // and its mark has to go along with the flag.
    const known: Partial<Trip> = { km, totalKm: km, needsKm: undefined, kmMethod: undefined };
    const isLost = happens(6);
    const save = () => log({ id, date, tripType: 'work', ...(isLost ? flagged : known) });
    // Order counts in later: a delayed save of the flagged trip is queued before its real
    // distance. The other way round, the flag would overwrite the km.
    if (happens(5)) later.push(save);
    else save();
    // The odometer may have told it meanwhile.
    if (isLost) later.push(() => log({ id, date, ...known }));
    // Tells the caller that this day must get no private km.
    return isLost;
  };
  setOdoReading('v1', '2026-03-01', odometer, null);
  for (let day = '2026-03-02'; day < '2026-04-01'; day = addDays(day, 1)) {
    const isWeekend = weekdayOf(day) % 6 === 0;
    // The reading comes before the day's drives, as a morning reading marks where the day before
    // ended.
    vi.setSystemTime(`${day}T06:00`);
    // isMistyped rules out a second slip in a row and forces the true reading on the next morning.
    if (!isMistyped && happens(8)) {
      await read(odometer + pick(random, [900, 90_000, -3000, -40_000]));
      isMistyped = true;
    } else if (isMistyped || !happens(isWeekend ? 1.2 : 3)) {
      await read(odometer);
      isMistyped = false;
    }
    const trips = Array.from({ length: isWeekend ? 0 : Math.floor(random() * 4) }, (_, at) =>
      drive(`k_${day}_${at}`, day),
    );
    // The odometer can't tell a drive to work from a private one on the same day.
    if (!trips.includes(true) && happens(isWeekend ? 2 : 6)) {
      odometer += 40;
      personal += 40;
    }
    if (happens(3)) {
      for (const save of later) save();
      later = [];
    }
  }
  // Everything held back is logged before the closing readings, since a day with a missing
  // distance is passed over without a question. Nothing is driven in April, so both readings show
  // the same km, and isOver makes sure that a question gets its answer.
  for (const save of later) save();
  isOver = true;
  for (const day of ['2026-04-01', '2026-04-02']) {
    vi.setSystemTime(`${day}T06:00`);
    await read(odometer);
  }
  const logged = (type: string) =>
    lists.kms.reduce((sum, trip) => sum + (trip.tripType === type ? countedKm(trip) : 0), 0);
  // Both are 0 when the logbook matches; above 0 it has km that nobody drove, below 0 some are
  // missing.
  return [logged('work') - work, logged('personal') - personal];
}

test('the logbook of random weeks has every km of the odometer', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const weeks = Number(process.env.KESTRAVON_SEEDS ?? 60);
  const wrong: unknown[] = [];
  for (let seed = 1; seed <= weeks; seed++) {
    // The setup before each test runs just once for all these weeks, so the lists have to be
    // emptied for each seed.
    forgetLists('vlm_');
    const beyond = await liveThrough(randomNumbers(seed * 7919));
    // The seed is kept beside the two differences, so that a failing run can be repeated alone.
    if (beyond.some((km) => km !== 0)) wrong.push([seed, ...beyond]);
  }
  expect(wrong).toEqual([]);
});
