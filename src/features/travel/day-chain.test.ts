import { beforeEach, expect, test, vi } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc, Job, Trip } from '#core/types';
import { BIZ, setHome } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { googleDayLeg, googleRouteBetween } from '#features/places/road-routing';
import { toast } from '#ui/message-bar';
import { _dayStops, _prevStopAddr } from './day-stops';
import { realizeTrip } from './planned-trips';
import { autoLogKmHomeIfDayFinished, logKmHome } from './trip-home';
import { autoKmForJob, autoLogKmForJob, logKmFromCard, logKmFromVisit } from './trip-logging';

vi.mock('#features/places/road-routing', () => ({
  googleDayLeg: vi.fn(),
  googleRouteBetween: vi.fn(),
}));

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
  const leg = { km: Number(answer), distanceMeters: 0, duration: '' };
  const [found, code] = typeof answer === 'number' ? [leg] : [null, answer];
  vi.mocked(googleDayLeg).mockImplementation((_day, _stop, _vehicle, done) => done(found, code));
  vi.mocked(googleRouteBetween).mockImplementation((_from, _to, done) => done(found, code));
}

test('the day’s chain: jobs, visits and planned work trips by time, untimed ones last', () => {
  hold('jobs', [
    { ...job, id: 'untimed', time: '' },
    { ...job, id: 'odd', time: '', address: 12 as never },
    { ...job, id: 'cancelled', status: 'cancelled' },
    { ...job, id: 'nowhere', address: ' ' },
    { ...job, id: 'hidden', seriesHidden: true },
  ]);
  hold('docs', [
    { ...visit, visitTime: '08:00' },
    { ...visit, id: 'sent', status: 'sent' },
  ]);
  hold('kms', [
    pickup,
    { ...pickup, id: 'private', tripType: 'personal' },
    { ...pickup, id: 'other car', vehicleId: 'veh_2' },
  ]);
  const stops = _dayStops(today, 'v1').map(({ id }) => id);
  expect(stops).toEqual(['t1', 'cancelled', 'd1', 'untimed', 'odd']);
  expect(_prevStopAddr(today, '', 't1', 'v1')).toBeNull();
  expect(_prevStopAddr(today, '', 'd1', 'v1')).toBe('2 Bay St, Hill');
  expect(_prevStopAddr(today, '07:30', 'elsewhere', 'v1')).toBe('Depot, Northcote');
  expect(_prevStopAddr(today, '06:30', 'elsewhere', 'v1')).toBeNull();
});

test('a job’s KM button logs the drive once', () => {
  hold('jobs', [{ ...job, type: 'Tap' }]);
  hold('kms', [{ ...pickup, status: 'done' }]);
  logKmFromCard('j1');
  logKmFromCard('j1');
  expect(toast).toHaveBeenLastCalledWith('KMs already logged for this job today');
  expect(lists.kms.slice(1)).toMatchObject([
    { from: 'Depot', to: '2 Bay St', toFull: job.address, purpose: 'Tap', km: 12.3, jobId: 'j1' },
  ]);
});

test('without a distance the drive is kept, and the next press fills it in', () => {
  hold('docs', [visit]);
  roadIs('HTTP_503');
  logKmFromVisit('d1');
  expect(toast).toHaveBeenLastCalledWith(
    'Trip saved without the km — Road distance is temporarily unavailable — your trip has been kept for retry. Tap KM again in signal, or add it in Expenses.',
  );
  logKmFromVisit('d1');
  expect(lists.kms).toMatchObject([{ docId: 'd1', km: 0, needsKm: true, kmFailure: 'HTTP_503' }]);
  roadIs(0);
  logKmFromVisit('d1');
  expect(lists.kms).toMatchObject([{ docId: 'd1', km: 0, kmMethod: 'google_routes' }]);
  expect(lists.kms[0]?.needsKm).toBeUndefined();
});

test('two devices that log the same drive make one trip', () => {
  const logged = [1, 2].map(() => {
    hold('jobs', [job]);
    hold('kms', []);
    autoLogKmForJob(job, () => {});
    logKmHome(today);
    return lists.kms.map(({ id }) => id);
  });
  expect(logged[0]).toHaveLength(2);
  expect(logged[0]).toEqual(logged[1]);

  // Moved to another day by hand, the trip is another drive.
  hold(
    'kms',
    lists.kms.map((trip) => ({ ...trip, date: '2026-01-01' })),
  );
  logKmFromCard('j1');
  expect(lists.kms).toHaveLength(3);
});

test.each<[string, Partial<Job>, string]>([
  ['on one day', { date: '2026-04-03' }, '2026-04-03'],
  ['that goes on', { date: '2026-04-03', ongoing: true }, '2026-04-05'],
  ['of a week', { date: '2026-04-03', dateTo: '2026-04-09', multiDay: true }, '2026-04-05'],
  ['that ended', { date: '2026-04-01', dateTo: '2026-04-04', ongoing: true }, '2026-04-04'],
  ['still ahead', { date: '2026-04-08', ongoing: true }, '2026-04-08'],
])('the drive to work %s belongs to the day on which it is made', (_, work, day) => {
  vi.stubEnv('TZ', 'Australia/Sydney');
  // Daylight saving has ended a few hours ago.
  vi.useFakeTimers({ now: new Date('2026-04-05T06:00:00'), toFake: ['Date'] });
  const done = { ...job, ...work };
  hold('jobs', [done]);
  logKmFromCard('j1');
  autoKmForJob(done, () => {});
  autoLogKmForJob(done, () => {});
  vi.useRealTimers();
  vi.unstubAllEnvs();
  expect(lists.kms).toMatchObject([{ date: day, jobId: 'j1' }]);
});

test('a finished job logs nothing and asks for no route where km aren’t logged', () => {
  BIZ.kmEnabled = false;
  const done = vi.fn();
  autoLogKmForJob(job, done);
  autoKmForJob(job, done);
  expect(done.mock.calls).toEqual([[null], [null]]);
  expect(googleDayLeg).not.toHaveBeenCalled();
  expect(lists.kms).toEqual([]);
});

test('the day ends with the trip home once its jobs, visits and booked trips are behind', () => {
  hold('jobs', [job, { ...job, id: 'j2', time: '09:00', status: 'confirmed' }]);
  hold('docs', [visit]);
  hold('kms', [{ ...pickup, time: '12:00' }]);
  logKmFromCard('j1');
  expect(autoLogKmHomeIfDayFinished(today)).toBe(false);
  hold(
    'jobs',
    lists.jobs.map((one) => ({ ...one, status: 'paid' })),
  );
  expect(autoLogKmHomeIfDayFinished(today)).toBe(false);
  logKmFromVisit('d1');
  expect(lists.kms.some((trip) => trip.homeReturn)).toBe(false);
  realizeTrip('t1');
  expect(lists.kms.at(-1)).toMatchObject({ homeReturn: true, from: 'Depot', to: 'Home', km: 12.3 });
  expect(toast).toHaveBeenLastCalledWith('Day finished ✓ 12.3km logged (Depot → Home)');
  expect(googleRouteBetween).toHaveBeenCalledExactlyOnceWith(
    'Depot, Northcote',
    '1 Home St, Hill',
    expect.any(Function),
  );
});

test('a planned trip is logged, and its series goes on once', () => {
  const series = { ...pickup, seriesId: 'ts_1', seriesFreq: 'weekday', isReturn: true } as const;
  hold('kms', [{ ...series, date: '2026-06-26' }]);
  roadIs('STOP_NOT_FOUND');
  realizeTrip('t1');
  roadIs(8);
  realizeTrip('t1');
  expect(lists.kms).toMatchObject([
    { status: 'done', cardLogged: true, km: 8, totalKm: 16, from: 'Home' },
    { status: 'booked', date: '2026-06-29', seriesId: 'ts_1', km: 0 },
  ]);
});
