/*
 * These tests run the logging of drives, the trip home and planned trips against the real
 * in-memory lists, with just the road routing replaced. A test fills the lists with `hold`, sets
 * the route's answer with `roadIs`, presses a button or calls the automatic path, and then reads
 * `lists.kms` and the messages. The lists and `BIZ` are shared state, which `beforeEach` puts
 * back. Button handlers return before their work is done, so `settled` has to run before anything
 * is checked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc, Job, Trip } from '#core/types';
import { BIZ, setHome } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { noteDelete } from '#data/known-deletes';
import { hold, lists } from '#data/lists';
import { googleDayLeg } from '#features/places/road-routing';
import { toast, toastAction } from '#ui/message-bar';
import { realizeTrip, renewTrips } from './planned-trips';
import { autoLogKmHomeIfDayFinished, logKmHome } from './trip-home';
import {
  autoKmForJob,
  autoLogKmForJob,
  logKmFromCard,
  logKmFromVisit,
  offerToRemoveDrive,
} from './trip-logging';

// Vitest moves this call above the imports, so the modules under test get the fake route function
// as well.
vi.mock('#features/places/road-routing', () => ({
  googleDayLeg: vi.fn(),
  isSamePlace: (one: string, other: string) => one === other,
}));

/**
 * The trip home logs itself just for the current day, so the job, the visit and the pickup are all
 * dated today.
 */
const today = todayStr();
const job: Job = {
  id: 'j1',
  date: today,
  time: '08:00',
  status: 'done',
  address: '2 Bay St, Hill',
};
const visit: Doc = {
  id: 'd1',
  type: 'quote',
  number: 'Q1',
  visitDate: today,
  visitTime: '11:00',
  siteAddress: '9 Dock Rd, Hill',
};
const pickup: Trip = {
  id: 't1',
  date: today,
  time: '07:00',
  scheduled: true,
  status: 'booked',
  to: 'Depot',
  toFull: 'Depot, Northcote',
};

beforeEach(() => {
  vi.clearAllMocks();
  forgetLists('vlm_');
  BIZ.kmEnabled = true;
  setHome('1 Home St, Hill', null);
  roadIs(12.3);
});

/** What the route function answers from now on: a distance, or an error code. */
function roadIs(answer: number | string): void {
  vi.mocked(googleDayLeg).mockImplementation(async () => {
    if (typeof answer === 'string') throw new Error(answer);
    return { km: answer, distanceMeters: 0, duration: '' };
  });
}

/** All that follows from an answer has been done by then. */
async function settled(): Promise<void> {
  // The fake route answers through promises alone, and those callbacks run before the timer's, so
  // one turn of the timer is enough.
  await new Promise((done) => setTimeout(done));
}

test('a job’s KM button logs the drive once', async () => {
  hold('jobs', [{ ...job, type: 'Tap' }]);
  // The pickup at 07:00 comes before the job at 08:00, which is why the drive is expected to start
  // at the depot and not at home.
  hold('kms', [{ ...pickup, status: 'done' }]);
  logKmFromCard('j1');
  // This press comes before the first has its distance, so both find nothing logged at first.
  // `logPressed` looks again after measuring, which leaves two trips in all: the pickup and one
  // drive.
  logKmFromCard('j1');
  await settled();
  expect(lists.kms).toHaveLength(2);
  logKmFromCard('j1');
  expect(toast).toHaveBeenLastCalledWith('KMs already logged for this job today');
  expect(lists.kms.slice(1)).toMatchObject([
    { from: 'Depot', to: '2 Bay St', toFull: job.address, purpose: 'Tap', km: 12.3, jobId: 'j1' },
  ]);
});

test('without a distance the drive is kept, and the next press fills it in', async () => {
  hold('docs', [visit]);
  roadIs('HTTP_503');
  logKmFromVisit('d1');
  await settled();
  expect(toast).toHaveBeenLastCalledWith(
    'Trip saved without the km — Road distance is temporarily unavailable — your trip has been kept for retry. Tap KM again in signal, or add it in Expenses.',
  );
  logKmFromVisit('d1');
  await settled();
  expect(lists.kms).toMatchObject([{ docId: 'd1', km: 0, needsKm: true, kmFailure: 'HTTP_503' }]);
  // A distance of 0 is an answer, not a gap. The trip keeps `km: 0` but loses `needsKm`, so a
  // further press would find it already logged.
  roadIs(0);
  logKmFromVisit('d1');
  await settled();
  expect(lists.kms).toMatchObject([{ docId: 'd1', km: 0, kmMethod: 'google_routes' }]);
  expect(lists.kms[0]?.needsKm).toBeUndefined();
});

test('two devices that log the same drive make one trip', async () => {
  const logged: string[][] = [];
  for (const device of [0, 1]) {
    // Emptying the trips stands for a second device that hasn't heard of the first. The ids agree
    // because `driveId` is given the same day and stop, or the same day and vehicle for the trip
    // home.
    hold('jobs', [job]);
    hold('kms', []);
    await autoLogKmForJob(job);
    await logKmHome(today);
    logged[device] = lists.kms.map(({ id }) => id);
  }
  expect(logged[0]).toHaveLength(2);
  expect(logged[0]).toEqual(logged[1]);

  // Moved to another day by hand, the trip is another drive.
  hold(
    'kms',
    lists.kms.map((trip) => ({ ...trip, date: '2026-01-01' })),
  );
  // The moved trip still has the id that today's drive would get. The new drive must be added next
  // to it, not written over it or taken for it.
  logKmFromCard('j1');
  await settled();
  expect(lists.kms).toHaveLength(3);
});

// The clock stands at 5 April. Work on the 3rd alone keeps the 3rd; work that goes on, or runs
// from the 3rd to the 9th, counts for the 5th; work that ended on the 4th stops there; and work
// that begins on the 8th isn't pulled back to today.
test.each<[string, Partial<Job>, string]>([
  ['on one day', { date: '2026-04-03' }, '2026-04-03'],
  ['that goes on', { date: '2026-04-03', ongoing: true }, '2026-04-05'],
  ['of a week', { date: '2026-04-03', dateTo: '2026-04-09', multiDay: true }, '2026-04-05'],
  ['that ended', { date: '2026-04-01', dateTo: '2026-04-04', ongoing: true }, '2026-04-04'],
  ['still ahead', { date: '2026-04-08', ongoing: true }, '2026-04-08'],
])('the drive to work %s belongs to the day on which it is made', async (_, work, day) => {
  // The zone has to be set before the date below is made, as a date and time without an offset is
  // read as local time. Six in the morning in Sydney is still 20:00 on 4 April in UTC, so a day
  // taken from UTC would fail here.
  vi.stubEnv('TZ', 'Australia/Sydney');
  // Daylight saving has ended a few hours ago.
  vi.useFakeTimers({ now: new Date('2026-04-05T06:00:00'), toFake: ['Date'] });
  const done = { ...job, ...work };
  hold('jobs', [done]);
  logKmFromCard('j1');
  // The button and both automatic paths run at once for the same drive, and the list may hold just
  // one trip afterwards.
  await Promise.all([autoKmForJob(done), autoLogKmForJob(done)]);
  vi.useRealTimers();
  vi.unstubAllEnvs();
  expect(lists.kms).toMatchObject([{ date: day, jobId: 'j1' }]);
});

test.each<[string, boolean, Partial<Job>]>([
  ['km aren’t logged', false, {}],
  ['a crew member has done it', true, { assignedTo: 'sam' }],
])('a finished job logs nothing and asks for no route where %s', async (_why, kmEnabled, work) => {
  BIZ.kmEnabled = kmEnabled;
  await autoLogKmForJob({ ...job, ...work });
  expect(await autoKmForJob({ ...job, ...work })).toBeNull();
  expect(googleDayLeg).not.toHaveBeenCalled();
  expect(lists.kms).toEqual([]);
});

// Lost signal can be made up for later, so the drive is kept with `needsKm`. A missing home
// address can't be cured by trying again: nothing is stored, and the null answer lets the caller
// offer the form.
test.each<[string, object[]]>([
  ['Failed to fetch', [{ needsKm: true, km: 0, jobId: 'j1' }]],
  ['HOME_NOT_SET', []],
])('the drive to a finished job is kept only where signal is missing: %s', async (why, kept) => {
  roadIs(why);
  const trip = await autoKmForJob(job);
  expect(trip ? [trip] : []).toMatchObject(kept);
  expect(lists.kms).toMatchObject(kept);
});

test('a job that is opened again offers to remove the drive that marking it done has logged', async () => {
  hold('jobs', [job]);
  logKmFromCard('j1');
  await settled();
  offerToRemoveDrive(job);
  expect(toastAction).not.toHaveBeenCalled();
  // The drive from the button press has no `autoLogged`, so there was nothing to offer. The far
  // day keeps this automatic one from being taken for the drive already logged today.
  await autoKmForJob(job, '2099-01-01');
  BIZ.kmEnabled = false;
  offerToRemoveDrive(job);
  expect(toastAction).not.toHaveBeenCalled();
  BIZ.kmEnabled = true;
  offerToRemoveDrive(job);
  const [, offer, remove] = vi.mocked(toastAction).mock.lastCall!;
  expect(offer).toBe('Remove its 12.3 km?');
  // Removing takes away the automatic drive and leaves the one that was logged by hand.
  remove();
  expect(lists.kms).toMatchObject([{ date: today }]);
});

test('the day ends with the trip home once its jobs, visits and booked trips are behind', async () => {
  hold('jobs', [job, { ...job, id: 'j2', time: '09:00', status: 'confirmed' }]);
  hold('docs', [visit]);
  logKmFromCard('j1');
  await settled();
  // The second job is still only confirmed, so the day isn't over.
  expect(autoLogKmHomeIfDayFinished(today)).toBe(false);
  hold(
    'jobs',
    lists.jobs.map((one) => ({ ...one, status: 'paid' })),
  );
  // Both jobs are paid now, but the visit at 11:00 has no trip yet and counts as still ahead.
  expect(autoLogKmHomeIfDayFinished(today)).toBe(false);
  hold('kms', [...lists.kms, { ...pickup, time: '12:00' }]);
  // Logging a visit checks for the end of the day by itself. The booked trip at 12:00 still holds
  // the trip home back.
  logKmFromVisit('d1');
  await settled();
  expect(lists.kms.some((trip) => trip.homeReturn)).toBe(false);
  await realizeTrip('t1');
  await settled();
  expect(lists.kms.at(-1)).toMatchObject({ homeReturn: true, from: 'Depot', to: 'Home', km: 12.3 });
  expect(toast).toHaveBeenLastCalledWith('Day finished ✓ 12.3km logged (Depot → Home)');
  expect(autoLogKmHomeIfDayFinished(today)).toBe(false);
});

test('a planned trip is logged, and its series goes on once', async () => {
  // 26 June 2026 is a Friday, so the next weekday in the series is Monday 29 June, as expected
  // below.
  const series = { ...pickup, seriesId: 'ts_1', seriesFreq: 'weekday', isReturn: true } as const;
  hold('kms', [{ ...series, date: '2026-06-26' }]);
  // The first attempt gets no distance and the second does. The list must still hold one driven
  // trip and one successor, with 8 km counted both ways as 16.
  roadIs('STOP_NOT_FOUND');
  await realizeTrip('t1');
  roadIs(8);
  await realizeTrip('t1');
  expect(lists.kms).toMatchObject([
    { status: 'done', cardLogged: true, km: 8, totalKm: 16, from: 'Home' },
    { status: 'booked', date: '2026-06-29', seriesId: 'ts_1', km: 0 },
  ]);

  // A restore that this device hadn't heard of took the next one away.
  const [driven, next] = lists.kms as [Trip, Trip];
  // The delete was noted at 4 and the restore happened at 5, so the delete no longer holds. The
  // trip comes back with `_u: 6`, one past the restore.
  hold('settings', [{ id: 'restore', restoredAt: 5 }]);
  hold('kms', [driven]);
  noteDelete('km', next.id, 4);
  renewTrips([next]);
  expect(lists.kms).toEqual([driven, { ...next, _u: 6 }]);
  hold('settings', []);
});
