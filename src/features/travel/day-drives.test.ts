import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { addDays, todayStr } from '#core/days';
import { kmDayOf } from '#core/drive-days';
import type { Doc, Job, Trip } from '#core/types';
import { efFetch } from '#data/backend-client';
import { BIZ, setHome } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { change, find, put, receive, recordHooks } from '#data/records';
import { removeKey } from '#data/storage';
import { setJobStatus } from '#features/jobs/job-status';
import type { RouteLocation } from '#features/places/route-cache';
import { ask } from '#ui/dialogs';
import { byDayDriven, drivenTrips, originOf } from './day-drives';
import { realizeTrip } from './planned-trips';
import { measureUnmet, settleRecentDays } from './trip-distances';
import { tripDraft } from './trip-draft';
import { tripFormNow } from './trip-form';
import { autoLogKmHomeIfDayFinished, logKmHome } from './trip-home';
import { autoKmForJob, logKmFromCard, logKmFromVisit } from './trip-logging';
import type { TripForm } from './trip-record';
import { delKm, saveKm } from './trip-save';
import { countedKm, isJobKmTicked, tripsOfDay, wayOf } from './trips';
import { setActiveVehicle } from './vehicles';

vi.mock('#data/backend-client');
vi.mock('#ui/screens', () => ({ closeScreen: vi.fn() }));
// Replaces the reading of the form on screen, so typed() decides what saveKm gets to see.
vi.mock('./trip-form', () => ({ tripFormNow: vi.fn() }));

/**
 * A country with one road and a house at every km of it, home at 0: "12 Long Rd" is 12 km from there. So
 * what a day's driving adds up to is plain.
 */
const at = (km: number) => `${km} Long Rd, Hill QLD`;
/**
 * Read once from the real clock. The fake clock is set from this value later, so a run that passes
 * midnight still has one and the same day.
 */
const today = todayStr();
const tomorrow = addDays(today, 1);

let hasSignal = true;
/** Answers that are held back, the latest first. */
let late: (() => void)[] | null = null;

// Set once for the whole run. A test that swaps this implementation has to put it back itself,
// because clearing mocks forgets calls and keeps implementations.
vi.mocked(efFetch).mockImplementation(async (_name, body) => {
  if (!hasSignal) throw new Error('Failed to fetch');
  // While late is an array, an answer waits here until somebody calls its entry. Unshift puts the
  // newest first, so taking from the front answers requests in reverse order.
  if (late) await new Promise<void>((answer) => late!.unshift(answer));
  // parseInt stops at the first character that is no digit, so "12 Long Rd, Hill QLD" gives 12.
  const places = (body as { locations: RouteLocation[] }).locations.map(({ address }) =>
    parseInt(address, 10),
  );
  // The index counts from the shortened list, so it points at the place before. Places 0, 10 and
  // 12 give legs of 10000 and 2000 metres.
  const legs = places.slice(1).map((place, from) => Math.abs(place - places[from]!) * 1000);
  return Response.json({ legs: legs.map((distanceMeters) => ({ distanceMeters })) });
});

beforeEach(() => {
  vi.clearAllMocks();
  forgetLists('vlm_');
  // Without this, a distance measured in an earlier test could be answered from the cache, and
  // tests about missing signal or counted requests would depend on their order.
  removeKey('vlm_google_route_cache_v1');
  BIZ.kmEnabled = true;
  setHome(at(0), null);
  setActiveVehicle('v1');
  hasSignal = true;
  late = null;
  // Changing a record is enough to have recent days measured again; the tests rely on this when
  // they edit an address or receive a trip.
  recordHooks.changed = settleRecentDays;
  // Just Date is faked. Timers stay real, since settled() and expect.poll wait on them. Half past
  // twelve puts some of the stops below in the past and others still ahead.
  vi.useFakeTimers({ now: new Date(`${today}T12:30`), toFake: ['Date'] });
});

afterEach(() => vi.useRealTimers());

/** All that follows from an answer has been done by then. */
async function settled(): Promise<void> {
  // A real timer fires after the promise callbacks that are already queued, and those they queue
  // in turn, so a chain of mocked answers has run out by then.
  await new Promise((done) => setTimeout(done));
  // The fake clock stands still by itself. One millisecond more gives the next action a later
  // timestamp than this one, which matters where the order of logging decides.
  vi.setSystemTime(Date.now() + 1);
}

function job(id: string, time: string, km: number, more: Partial<Job> = {}): string {
  // The extra fields come last, so they can override the date and status given here. The id is
  // returned so that a call can stand inside press().
  put('jobs', { id, date: today, time, address: at(km), status: 'confirmed', ...more });
  return id;
}

function visit(id: string, time: string, km: number): string {
  const quote: Doc = { id, type: 'quote', number: id };
  put('docs', { ...quote, visitDate: today, visitTime: time, siteAddress: at(km) });
  return id;
}

function booked(id: string, time: string, km: number, more: Partial<Trip> = {}): string {
  // A trip that is planned but not yet driven; pressing its id is what turns it into a driven one.
  const trip: Trip = { id, date: today, scheduled: true, status: 'booked', vehicleId: 'v1' };
  put('kms', { ...trip, time, to: at(km), toFull: at(km), ...more });
  return id;
}

async function press(id: string): Promise<void> {
  // The id alone tells which button is meant: jobs are searched first, then documents, and what is
  // left is taken for a booked trip. Ids therefore have to differ between the three kinds.
  if (find('jobs', id)) logKmFromCard(id);
  else if (find('docs', id)) logKmFromVisit(id);
  else await realizeTrip(id);
  await settled();
}

async function goHome(): Promise<void> {
  await logKmHome(today);
  await settled();
}

/**
 * A new form as it opens, with its numbers as text. typed() lays its changes over this, so a row
 * names just the fields it cares about.
 */
const BLANK: TripForm = {
  date: today,
  from: 'Home',
  to: '',
  purpose: 'Materials',
  km: '',
  odoStart: '',
  odoEnd: '',
  isReturn: false,
  tripType: 'work',
  vehicleId: 'v1',
};

/** Saves the trip form: on a new trip, or on a stored one with what is changed. */
async function typed(form: Partial<TripForm>, trip: Trip | null = null): Promise<void> {
  // What the form showed when it opened, before any typing. For a stored trip that is its own
  // date, places and km.
  const shown: TripForm = {
    ...BLANK,
    ...(trip && { date: trip.date!, from: trip.from!, to: trip.to!, km: String(trip.km) }),
  };
  // saveKm works on this shared draft, so it has to be filled before the call. A null editKmId
  // stands for a new trip.
  Object.assign(tripDraft, { editKmId: trip?.id ?? null, trip, drive: null, shown });
  // Shown and typed values differ in exactly the fields passed in, so a changed km can be told
  // from one that was left as it was.
  vi.mocked(tripFormNow).mockReturnValue({ ...shown, ...form });
  saveKm();
  await settled();
}

async function deleted(trip: Trip): Promise<void> {
  Object.assign(tripDraft, { editKmId: trip.id });
  // Answers the question before deleting with yes; it has to be in place before delKm runs.
  vi.mocked(ask).mockResolvedValue(true);
  await delKm();
  await settled();
}

function tripTo(km: number): Trip {
  // Finds the first trip by house number, whether its destination is stored short or in full.
  // "Home" parses to NaN and so matches no number.
  return lists.kms.find(({ to }) => parseInt(to ?? '', 10) === km)!;
}

function kmOf(date: string): number {
  return tripsOfDay(date).reduce((sum, trip) => sum + countedKm(trip), 0);
}

/** Home → 10 → 12 → Home, 24 km. */
async function plainDay(): Promise<void> {
  await press(job('a', '08:00', 10));
  await press(job('b', '10:00', 12));
  await goHome();
}

/** Home → 10, and home by itself. */
async function finishedDay(): Promise<void> {
  // The job is done before it is pressed, so nothing is left open on the day and the trip home
  // logs itself: 10 out and 10 back.
  await press(job('a', '08:00', 10, { status: 'done' }));
  autoLogKmHomeIfDayFinished(today);
  await settled();
  expect(kmOf(today)).toBe(20);
}

// A row holds the day's description, what happens on it, and the km expected at its end.
test.each<[string, () => Promise<void>, number]>([
  ['that goes as planned', plainDay, 24],
  [
    'on which a visit was quoted on the spot',
    async () => {
      // 37 + 1 + 38 = 76. Sending the quote must not take the visit out of the chain, or the job
      // would be measured from home.
      await press(visit('v', '08:00', 37));
      change('docs', 'v', { status: 'sent' });
      await press(job('a', '10:00', 38));
      await goHome();
    },
    76,
  ],
  [
    'on which the quote went out before the KM button was pressed',
    async () => {
      // The visit is pressed last but lies first in the day, so the job's drive, logged before it,
      // has to shrink from 38 km to 1.
      change('docs', visit('v', '08:00', 37), { status: 'sent' });
      await press(job('a', '10:00', 38));
      await press('v');
      await goHome();
    },
    76,
  ],
  [
    'on which nobody was home and the job moved',
    async () => {
      await press(job('a', '08:00', 37));
      change('jobs', 'a', { date: tomorrow });
      await press(job('b', '10:00', 38));
      await goHome();
    },
    76,
  ],
  [
    'with a trip typed in before a job',
    async () => {
      await typed({ to: at(37), km: '37' });
      await press(job('a', '10:00', 38));
      await goHome();
    },
    76,
  ],
  [
    'that went there and back from a job that was cancelled at the door',
    async () => {
      // A cancelled job is no stop until somebody begins a trip there. Then the way there and back
      // starts at 10 as well: 10 + 2 × 25 + 20 + 30 = 110.
      job('a', '08:00', 10, { status: 'cancelled' });
      await press(booked('t', '09:00', 35, { isReturn: true }));
      await typed({ from: at(10), to: at(30), km: '20' });
      await press('a');
      await goHome();
    },
    110,
  ],
  [
    'with a way there and back before a job',
    async () => {
      // A way there and back leaves the vehicle where it began, so the job is still 12 km away: 10
      // + 12 + 12 = 34.
      await press(booked('t', '07:00', 5, { isReturn: true }));
      await press(job('a', '09:00', 12));
      await goHome();
    },
    34,
  ],
  [
    'that ends with a way there and back',
    async () => {
      // The booked trip starts at the job although that is logged later: 66 + 2 × 1 + 66 = 134.
      job('a', '09:00', 66);
      await press(booked('t', '12:00', 67, { isReturn: true }));
      await press('a');
      await goHome();
    },
    134,
  ],
  [
    'that goes on after lunch at home',
    async () => {
      // The forgotten stop goes in before the first trip home, 10 + 2 + 2 + 14 = 28, and the
      // afternoon from home adds 30 + 30, which makes 88.
      await plainDay();
      await press(job('c', '15:00', 30));
      await press(job('forgotten', '11:00', 14));
      await goHome();
    },
    88,
  ],
  [
    'that had seemed to be over',
    async () => {
      // The trip home that logged itself moves behind the new job: 10 + 20 + 30 = 60.
      await finishedDay();
      await press(job('b', '15:00', 30));
    },
    60,
  ],
  [
    'on which one of two ways from home was a mistake',
    async () => {
      // The trip to 13 began at home, and deleting the other one must not change that: 20 + 13 +
      // 13 = 46.
      await finishedDay();
      await typed({ to: at(11), km: '11', isReturn: true });
      await typed({ to: at(13), km: '13' });
      await deleted(tripTo(11));
      await goHome();
    },
    46,
  ],
  [
    'that went on from the last job, and not from home',
    async () => {
      // With the typed trip gone, nothing says any more that the vehicle left home again, so the
      // job follows the one at 10: 10 + 2 + 12 = 24.
      await finishedDay();
      await typed({ to: at(11), km: '11' });
      await deleted(tripTo(11));
      await press(job('b', '15:00', 12));
    },
    24,
  ],
  [
    'with a trip typed in afterwards',
    async () => {
      // The short name "10 Long Rd" has to be recognised as the first job's address. The trip then
      // goes in behind it: 10 + 10 + 8 + 12 = 40.
      await plainDay();
      await typed({ from: '10 Long Rd', to: at(20), km: '10' });
    },
    40,
  ],
  [
    'with a way from home typed in afterwards',
    async () => {
      await plainDay();
      await typed({ to: at(11), km: '11' });
      await goHome();
    },
    46,
  ],
  [
    'with a trip corrected afterwards',
    async () => {
      await plainDay();
      await typed({ from: at(10), to: at(20), km: '10' });
      await typed({ to: at(11), km: '1' }, tripTo(20));
    },
    24,
  ],
  [
    'with a trip deleted afterwards',
    async () => {
      await plainDay();
      await typed({ from: at(10), to: at(20), km: '10' });
      await deleted(tripTo(20));
    },
    24,
  ],
  [
    'with a trip moved to another day',
    async () => {
      await plainDay();
      await typed({ date: tomorrow }, tripTo(12));
      expect(kmOf(tomorrow)).toBe(12);
    },
    20,
  ],
  [
    'with a trip that somebody typed the distance of',
    async () => {
      // Typed km outlast re-measuring. When the drive before is deleted, 2.5 stays, although the
      // way from home would now be 12, and the trip home adds 12.
      await plainDay();
      await typed({ km: '2.5' }, tripTo(12));
      await deleted(tripTo(10));
    },
    14.5,
  ],
  [
    'with stops that nobody drove to',
    async () => {
      job('cancelled', '07:00', 50, { status: 'cancelled' });
      job('crew', '09:00', 60, { assignedTo: 'sam' });
      await plainDay();
    },
    24,
  ],
  [
    'with drives that aren’t the vehicle’s work',
    async () => {
      // The personal trip adds its 0.1 km but does not move the vehicle, and neither does the
      // crew's trip: 10 + 0.1 + 2 + 12 = 24.1.
      await press(job('a', '08:00', 10));
      await typed({ from: at(10), to: at(90), km: '0.1', tripType: 'personal' });
      const crewTrip: Trip = { id: 'k_crew', date: today, to: at(80), crewId: 'sam', jobId: 'a' };
      put('kms', { ...crewTrip, km: 0, totalKm: 0, loggedAt: Date.now() });
      await press(job('b', '10:00', 12));
      await goHome();
    },
    24.1,
  ],
  [
    'with two vehicles',
    async () => {
      // Both vehicles start at home, so the second job is 12 km away and not 2. Going home twice
      // brings in both: 20 + 24 = 44.
      hold('vehicles', [{ id: 'v1' }, { id: 'v2' }]);
      await press(job('a', '08:00', 10));
      setActiveVehicle('v2');
      await press(job('b', '10:00', 12));
      await goHome();
      await goHome();
    },
    44,
  ],
  [
    'whose answers come late and out of order',
    async () => {
      for (const [id, time, km] of [
        ['a', '08:00', 66],
        ['b', '09:00', 1],
        ['c', '10:00', 67],
      ] as const) {
        job(id, time, km, { status: 'done' });
      }
      late = [];
      // The jobs are logged side by side, in reverse of the list and without waiting for one
      // another, which is how several swipes in a row would overlap.
      const swiped = lists.jobs.toReversed().map(async (done) => {
        await autoKmForJob(done);
        autoLogKmHomeIfDayFinished(today);
      });
      await expect.poll(() => late).not.toHaveLength(0);
      // An answer can set off further requests, which land in the same array, so this goes on
      // until none is left waiting. In the end 66 + 65 + 66 + 67 = 264.
      while (late.length) {
        late.shift()!();
        await settled();
      }
      await Promise.all(swiped);
    },
    264,
  ],
  [
    'of which another device knew more',
    async () => {
      await plainDay();
      const trip: Trip = { id: 'k_2', date: today, from: '10 Long Rd', to: at(20), km: 10 };
      // The after list puts the trip behind the drive to job a, so the drive to b now starts at 20
      // here, too.
      receive('kms', { ...trip, totalKm: 10, after: ['a'], vehicleId: 'v1' });
      await settled();
    },
    40,
  ],
  [
    'that was put right without signal',
    async () => {
      await press(job('a', '08:00', 10));
      await press(job('b', '10:00', 12));
      hasSignal = false;
      await typed({ from: at(10), to: at(20), km: '10' });
      // 10 + 2 + 10: without signal the drive to 12 keeps its old 2 km, although it now starts at
      // 20. Once there is signal it becomes 8, and 12 home makes 40.
      expect(kmOf(today)).toBe(22);
      hasSignal = true;
      await goHome();
    },
    40,
  ],
  [
    'without signal until the evening',
    async () => {
      hasSignal = false;
      await plainDay();
      expect(kmOf(today)).toBe(0);
      hasSignal = true;
      measureUnmet();
      await settled();
    },
    24,
  ],
  [
    'on which an address was corrected, back and again',
    async () => {
      await plainDay();
      // The job at 10 lies on the way, so the day is twice the distance to the farther one. Going
      // back to 12 and out again shows that an earlier answer doesn't stick.
      for (const km of [20, 12, 20]) {
        change('jobs', 'b', { address: at(km) });
        await settled();
        expect(kmOf(today)).toBe(2 * km);
      }
    },
    40,
  ],
  [
    'on which an address was corrected without signal',
    async () => {
      await plainDay();
      hasSignal = false;
      change('jobs', 'b', { address: at(20) });
      await settled();
      expect(kmOf(today)).toBe(24);
      hasSignal = true;
      measureUnmet();
      await settled();
    },
    40,
  ],
])('the logbook of a day %s has the kilometres that were driven', async (_day, happens, km) => {
  await happens();
  // Compared with a tolerance because fractions such as 0.1 don't add up exactly in floating
  // point.
  expect(kmOf(today)).toBeCloseTo(km, 5);
});

test('a place that nobody finds is asked for once', async () => {
  await press(job('a', '08:00', 10));
  // Forgets the request for the first address, so that the count below covers just the one that
  // can't be found.
  vi.mocked(efFetch).mockClear();
  const answer = vi.mocked(efFetch).getMockImplementation()!;
  vi.mocked(efFetch).mockImplementation(async () => Response.json({ code: 'ZERO_RESULTS' }));
  change('jobs', 'a', { address: 'Nowhere' });
  await settled();
  const requests = vi.mocked(efFetch).mock.calls.length;
  expect(requests).toBeGreaterThan(0);
  // Neither a change that leaves the address alone nor a fresh round of measuring may ask again
  // for a place already reported as not found.
  change('jobs', 'a', { notes: 'Gate code 12' });
  measureUnmet();
  await settled();
  vi.mocked(efFetch).mockImplementation(answer);
  expect(efFetch).toHaveBeenCalledTimes(requests);
});

/** Numbers that are the same in every run. */
function dice(seed: number): (sides: number) => number {
  let state = seed;
  return (sides) => {
    // The product stays below 2^53, so the arithmetic is exact. The state must not be 0, or it
    // would stay 0. Starting at 7919 it becomes 382258049, and a roll of 5 sides gives 4.
    state = (state * 48_271) % 2_147_483_647;
    return state % sides;
  };
}

test('random days add up to the road driven, in whatever order they are logged', async () => {
  // Late enough for the stops, which begin at 10:00 and number six at most, to lie in the past.
  vi.setSystemTime(`${today}T21:00`);
  for (let seed = 1; seed <= 100; seed++) {
    forgetLists('vlm_');
    const roll = dice(seed * 7919);
    const stops = Array.from({ length: 2 + roll(5) }, (_, hour) => {
      // Rolls are drawn in a fixed order, so a seed stands for one particular day. Of four kinds,
      // two are jobs, one is a visit and one a way there and back.
      const [time, km, kind] = [`${10 + hour}:00`, 1 + roll(90), roll(4)];
      if (kind < 2) return { km, id: job(`job${hour}`, time, km) };
      if (kind === 2) return { km, id: visit(`visit${hour}`, time, km) };
      return { km, isReturn: true, id: booked(`trip${hour}`, time, km, { isReturn: true }) };
    });
    let [road, place] = [0, 0];
    for (const { km, isReturn } of stops) {
      // The expected road follows the planned order, not the order of logging. A way there and
      // back counts double and leaves the place as it was.
      road += Math.abs(km - place) * (isReturn ? 2 : 1);
      if (!isReturn) place = km;
    }
    const shuffled = stops
      .map((stop) => ({ ...stop, turn: roll(1000) }))
      .toSorted((one, other) => one.turn - other.turn);
    for (const { id } of shuffled) {
      await press(id);
      // What has been driven to leaves the day in many ways.
      if (roll(3) === 0) change('jobs', id, { date: tomorrow });
      if (roll(3) === 0) change('docs', id, { status: 'sent' });
      // Going home too early is part of the test: that trip has to end up behind stops that are
      // logged after it.
      if (roll(6) === 0) await goHome();
    }
    await goHome();
    // The seed is compared along with the sum so that a failure names the day to repeat. The last
    // place is added for the way home.
    expect([seed, kmOf(today)]).toEqual([seed, road + place]);
    // A right sum could hide a wrong order, so the drives without the trip home are also checked
    // against the stops by time.
    const order = drivenTrips(today, 'v1').filter(({ homeReturn }) => !homeReturn);
    expect(order.map(({ id, jobId, docId }) => jobId ?? docId ?? id)).toEqual(
      stops.map(({ id }) => id),
    );
  }
});

/**
 * A day as it happens: what its driver does, hour by hour, what of it the logbook hears at once or
 * later, and where the car has really been. Answers the km that it has driven for work.
 */
async function liveThrough(roll: (sides: number) => number): Promise<number> {
  let [road, place] = [0, 0];
  const drive = (km: number, isReturn = false) => {
    road += Math.abs(km - place) * (isReturn ? 2 : 1);
    if (!isReturn) place = km;
  };
  let unlogged: string[] = [];
  const log = async (id: string) => {
    // Makes a new array instead of changing the old one, so the loops that log everything
    // outstanding can go on over the list they started with.
    unlogged = unlogged.filter((other) => other !== id);
    const done = find('jobs', id);
    // About half of the jobs that are still on are logged by being finished, which may also log
    // the trip home; the rest go through the button.
    if (done && done.status !== 'cancelled' && roll(2)) {
      change('jobs', id, { status: 'done' });
      await autoKmForJob(done);
      autoLogKmHomeIfDayFinished(today);
      await settled();
    } else {
      if (find('docs', id) && roll(2)) change('docs', id, { status: 'sent' });
      await press(id);
    }
    // What has been driven to may leave the day.
    if (done && roll(4) === 0) change('jobs', id, { date: tomorrow });
  };
  const errand = async (km: number) => {
    const isReturn = roll(2) > 0;
    const from = place ? at(place) : 'Home';
    // The form gets the distance one way. For a way there and back it is the flag that has to
    // double it, as drive() does.
    await typed({ from, to: at(km), km: String(Math.abs(km - place)), isReturn });
    drive(km, isReturn);
  };
  const driveHome = async ({ km, time }: { km: number; time: string }) => {
    drive(0);
    // Looks for a trip home at this very hour, so that one from earlier in the day isn't mistaken
    // for it.
    const isNoted = () => lists.kms.some((trip) => trip.homeReturn && trip.time === time);
    await goHome();
    // "Tap the KM button on a job or visit first": nothing says yet that the car was out.
    if (!isNoted()) {
      for (const id of unlogged) await log(id);
      await goHome();
    }
    // "Trip home already logged": it has logged itself, and only driving on from there says more.
    if (!isNoted()) await errand(km);
  };

  const hours = Array.from({ length: 4 + roll(8) }, (_, at) => {
    const [hour, what] = [7 + at, roll(12)];
    // At most eleven hours are made and the rolled part is a multiple of 12, so no two hours of a
    // day share a house number.
    const km = 1 + roll(8) * 12 + at;
    const [time, isBookedAhead] = [`${String(hour).padStart(2, '0')}:00`, roll(3) > 0];
    return { hour, what, km, time, isBookedAhead, id: `${what}_${hour}` };
  });
  type Hour = (typeof hours)[number];
  const book = ({ id, what, time, km }: Hour) => {
    // Values from 8 up book nothing: they are the ways home and the errands, which come up
    // unplanned.
    if (what < 4) job(id, time, km);
    else if (what === 4) visit(id, time, km);
    else if (what === 5) booked(id, time, km, { isReturn: true });
    else if (what === 6) job(id, time, km, { assignedTo: 'sam' });
    else if (what === 7) job(id, time, km, { status: 'cancelled' });
  };
  vi.setSystemTime(`${today}T06:00`);
  for (const hour of hours) if (hour.isBookedAhead) book(hour);
  for (const hour of hours) {
    const { id, what, time, km, isBookedAhead } = hour;
    vi.setSystemTime(`${today}T${time}`);
    // Signal is missing in about one hour of five. When it is there, what earlier hours couldn't
    // measure is made up for before anything new happens.
    hasSignal = roll(5) > 0;
    if (hasSignal) measureUnmet();
    await settled();
    if (!isBookedAhead) book(hour);
    if (what < 6) {
      // The car has been there whether or not the logbook hears of it, so the road counts before
      // logging is decided.
      drive(km, what === 5);
      if (roll(4)) await log(id);
      else unlogged.push(id);
      // Nobody opened the door.
      if (what === 3) change('jobs', id, { status: 'cancelled' });
    } else if (what === 8 || what === 9) {
      // Somebody who has been home says so, or drives on from there.
      if (place) await driveHome(hour);
    } else if (what > 9) {
      await errand(km);
    }
    if (roll(4) === 0) for (const late of unlogged) await log(late);
  }
  // The last of them may end after midnight.
  vi.setSystemTime(roll(2) ? `${today}T21:00` : `${tomorrow}T01:00`);
  // The sum is compared exactly, so drives without a distance have to be measured before the day
  // closes.
  hasSignal = true;
  measureUnmet();
  await settled();
  for (const id of unlogged) await log(id);
  drive(0);
  await goHome();
  return road;
}

test('the logbook of random days has the road that was driven', async () => {
  // The environment variable allows longer runs without touching the test.
  const days = Number(process.env.KESTRAVON_SEEDS ?? 100);
  const wrong: unknown[] = [];
  for (let seed = 1; seed <= days; seed++) {
    forgetLists('vlm_');
    const road = await liveThrough(dice(seed * 7919));
    // Whole kilometres can be compared exactly. Mismatches are collected with seed, logged and
    // driven km, so one run shows them together.
    if (kmOf(today) !== road) wrong.push([seed, kmOf(today), road]);
  }
  expect(wrong).toEqual([]);
});

test('the trip home gives way to one that somebody typed, until that is deleted', async () => {
  const lastWay = () => wayOf(byDayDriven(lists.kms).flat().at(-1)!);
  await plainDay();
  await typed({ from: at(12), to: 'Home', km: '12' });
  // The full address shows that the typed trip is the one listed, and 24 that the logged trip home
  // no longer counts beside it; both together would give 36.
  expect([lastWay(), kmOf(today)]).toEqual([`${at(12)} → Home`, 24]);
  await deleted(lists.kms.find(({ to, homeReturn }) => to === 'Home' && !homeReturn)!);
  expect([lastWay(), kmOf(today)]).toEqual(['12 Long Rd → Home', 24]);
});

test('work that is done a day early is driven to that day, and not on its own', async () => {
  await press(job('a', '08:00', 10));
  const early: Partial<Job> = { date: tomorrow, status: 'done', doneAt: new Date().toISOString() };
  // Done today, so it belongs to today's chain despite its date: 10 + 2 + 12 = 24.
  await autoKmForJob(find('jobs', job('b', '07:00', 12, early))!);
  await goHome();
  expect(kmOf(today)).toBe(24);

  vi.setSystemTime(new Date(`${tomorrow}T16:00`));
  expect(isJobKmTicked(find('jobs', 'b')!, tomorrow)).toBe(true);
  // The other way round, a job finished a day late keeps its drive on its own day.
  expect(kmDayOf(setJobStatus(find('jobs', 'a')!, 'done'))).toBe(today);
  await press(job('c', '15:00', 10, { date: tomorrow }));
  // 10 km from home: were the early job still a stop of this day, the drive would start at 12 and
  // be 2 km long.
  expect(kmOf(tomorrow)).toBe(10);

  // As older versions logged it.
  change('kms', tripTo(12).id, { date: tomorrow });
  await press('b');
  expect(lists.kms.filter(({ jobId }) => jobId === 'b')).toHaveLength(1);
});

test('work that is done early has one drive, whatever was pressed before and whenever it is done again', async () => {
  const done = async (id: string) => {
    const finished = setJobStatus(find('jobs', id)!, 'done');
    await autoKmForJob(finished, kmDayOf(finished));
    await settled();
  };
  const drivesTo = (id: string) =>
    lists.kms.flatMap((trip) => (trip.jobId === id && trip.date) || []);
  await press(job('a', '07:00', 10, { date: tomorrow }));
  await done('a');
  // The button had already logged the drive on the job's own day, so finishing it early adds no
  // second one.
  expect(drivesTo('a')).toEqual([tomorrow]);

  await done(job('b', '08:00', 12, { date: tomorrow }));
  setJobStatus(find('jobs', 'b')!, 'confirmed');
  // Reopening the job doesn't forget the drive, so finishing it again the next day must leave the
  // one from today alone.
  expect(isJobKmTicked(find('jobs', 'b')!, tomorrow)).toBe(true);
  vi.setSystemTime(new Date(`${tomorrow}T16:00`));
  await done('b');
  expect(drivesTo('b')).toEqual([today]);

  // Booked anew, it's driven to again.
  const later = addDays(tomorrow, 7);
  setJobStatus(find('jobs', 'b')!, 'confirmed');
  change('jobs', 'b', { date: later });
  vi.setSystemTime(new Date(`${later}T16:00`));
  await done('b');
  // A new date is a new visit to the place, so here a second drive is right.
  expect(drivesTo('b').toSorted()).toEqual([today, later]);
});

test('forms begin where the vehicle is by then', async () => {
  const from = (time: string) =>
    originOf({ id: 'new', date: today, time, scheduled: true, vehicleId: 'v1' }).from;
  job('a', '08:00', 10);
  booked('t', '09:00', 30, { isReturn: true });
  job('other', '10:00', 40);
  // Nothing is logged yet, so the planned stops count by their time. At 09:30 the way there and
  // back has returned to 10, not stayed at 30.
  expect(['07:00', '08:30', '09:30', '11:00'].map(from)).toEqual(['Home', at(10), at(10), at(40)]);
  setActiveVehicle('v2');
  hold('vehicles', [{ id: 'v1' }, { id: 'v2' }]);
  await press('other');
  // The job at 40 was driven by the other vehicle, so v1 is expected no farther than 10.
  expect(from('11:00')).toBe(at(10));
});
