/*
 * Exercises the timer, the job states and the reminders together on a fake clock, with the phone's
 * real store and outbox between them. Each test starts from emptied storage, employee mode and
 * three jobs on one day. What would be sent is read from the outbox, and what would ring from a
 * map filled by a fake notification plugin.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { EMPLOYEE_MODE_KEY } from '#data/roles';
import { removeKey, storedKeys, writeText } from '#data/storage';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { freshNews } from './phone-events';
import { empSetState } from './phone-job-state';
import { empScheduleNotifSync } from './phone-reminders';
import { empOnPulled } from './phone-shell';
import { _empOutbox, _empSave, EMP_K, empJobById, empTimes } from './phone-store';
import { empJobMs, empRunning, empStartTimer } from './phone-timer';

vi.mock('#platform/browser-adapter', async (original) => ({
  ...(await original<object>()),
  IS_WEB_APP: false,
}));

/**
 * Eight in the morning at +10:00. The hours expected in the reminder test hold only if a job's
 * 12:00 is read in that same zone.
 */
const NOW = Date.parse('2026-02-04T08:00:00+10:00');
const HOUR = 3_600_000;

/** What is to ring, by its title. */
let pending: Map<number, { id: number; title: string; schedule: { at: Date } }>;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  for (const key of storedKeys()) removeKey(key);
  writeText(EMPLOYEE_MODE_KEY, '1');
  vi.stubGlobal('document', { visibilityState: 'hidden', getElementById: () => null });
  pending = new Map();
  vi.stubGlobal('phoneBridge', {
    Plugins: {
      LocalNotifications: {
        checkPermissions: async () => ({ display: 'granted' }),
        getPending: async () => [...pending.values()],
        cancel: async (gone: { id: number }[]) => gone.forEach(({ id }) => pending.delete(id)),
        // Keyed by id, so a reminder scheduled again under the same id replaces the earlier one.
        schedule: async (wanted: { id: number; title: string; schedule: { at: Date } }[]) =>
          wanted.forEach((reminder) => pending.set(reminder.id, reminder)),
      },
    },
  });
  const day = { date: '2026-02-04', empState: '' };
  _empSave(EMP_K.jobs, [
    { id: 'fence', type: 'Fence', time: '12:00', ...day },
    { id: 'roof', type: 'Roof', time: '14:00', ...day },
    { id: 'early', type: 'Started', time: '08:15', ...day },
  ]);
});

afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

const told = () =>
  _empOutbox().map(({ type, payload }) => `${type} ${'jobId' in payload && payload.jobId}`);

test('one timer runs at a time, and a finished job ends its own before it is reported', async () => {
  empStartTimer('fence');
  vi.setSystemTime(NOW + 2 * HOUR);
  empStartTimer('fence');
  empStartTimer('roof');
  expect(toast).toHaveBeenLastCalledWith('Timer moved here — Fence stopped');
  expect([empJobMs('fence'), empRunning()?.jobId]).toEqual([2 * HOUR, 'roof']);

  // Answering no must leave no trace: the state stays empty, and the list of events below has no
  // extra stop for the roof.
  vi.mocked(ask).mockResolvedValueOnce(false);
  await empSetState('roof', 'done');
  expect(empJobById('roof')!.empState).toBe('');
  vi.mocked(ask).mockResolvedValue(true);
  // A second press while the question was open reports nothing twice.
  await Promise.all([empSetState('roof', 'done'), empSetState('roof', 'done')]);
  // The order matters as well as the count: each stop comes before what follows it, and the roof's
  // hours are closed before the job is reported done.
  expect(told()).toEqual([
    'time.started fence',
    'time.stopped fence',
    'time.started roof',
    'time.stopped roof',
    'job.done roof',
  ]);
  expect(empTimes().every(({ end }) => end)).toBe(true);
});

test('whoever works on a job for days sets out again each morning', async () => {
  await empSetState('fence', 'onway');
  await empSetState('fence', 'onway');
  expect(empJobById('fence')!.empState).toBe('onway');
  // Nothing rewrites the stored job overnight. empJobs reads an onway said on another day as
  // empty, so the third call reports again: three calls, two events.
  vi.setSystemTime(NOW + 24 * HOUR);
  expect(empJobById('fence')!.empState).toBe('');
  await empSetState('fence', 'onway');
  expect(told()).toEqual(['job.onway fence', 'job.onway fence']);
});

test('jobs ring half an hour ahead, and a knock outlives the rebuild', async () => {
  const ringing = () =>
    [...pending.values()].map(({ title, schedule }) => [
      title,
      (schedule.at.getTime() - NOW) / HOUR,
    ]);
  // A stored lead of 0 minutes must not move the rings, which are still expected half an hour
  // ahead.
  writeText(EMP_K.settings, '{"jobLeadMin":0}');
  empScheduleNotifSync();
  await vi.advanceTimersByTimeAsync(500);
  // 12:00 less half an hour is 11:30, 3.5 hours after 08:00; 14:00 gives 5.5 in the same way. The
  // job at 08:15 would have rung at 07:45, already past, so it is absent.
  expect(ringing()).toEqual([
    ['Upcoming job', 3.5],
    ['Upcoming job', 5.5],
  ]);

  vi.mocked(ask).mockResolvedValue(true);
  await empSetState('fence', 'done');
  Object.assign(freshNews, { work: true, message: true });
  empOnPulled();
  await vi.advanceTimersByTimeAsync(600);
  // Finishing the fence removes its reminder and leaves the roof's. Both knocks remain, the second
  // titled by the fallback because no business name is stored.
  expect(ringing().map(([title]) => title)).toEqual(['Upcoming job', 'New work', 'Your boss']);
});
