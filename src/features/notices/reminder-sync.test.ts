import { beforeEach, expect, test, vi } from 'vitest';
import { BIZ, resetBusiness } from '#data/business';
import { hold } from '#data/lists';
import { setDemoMode } from '#data/mode';
import type { LocalNotifications, ScheduledReminder } from '#platform/local-notifications';
import { toast } from '#ui/message-bar';
import { initNotifications, scheduleNotifSync, syncNotifications } from './reminder-sync';
import { notifSelfTest } from './test-reminder';

/** A reminder service as phones and the desktop have it. */
let pending: Map<number, ScheduledReminder>;
let service: LocalNotifications;

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-06-23T12:00') });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  pending = new Map();
  service = {
    createChannel: vi.fn(async () => {}),
    checkPermissions: async () => ({ display: 'granted' }),
    requestPermissions: async () => ({ display: 'granted' }),
    getPending: async () => [...pending.values()],
    cancel: async (reminders) => reminders.forEach(({ id }) => pending.delete(id)),
    schedule: async (reminders) => reminders.forEach((one) => pending.set(one.id, one)),
    addListener: vi.fn(() => ({ remove() {} })),
  };
  vi.stubGlobal('phoneBridge', { Plugins: { LocalNotifications: service } });
  resetBusiness();
  holdTodo('13:00');
});

function holdTodo(time: string) {
  hold('todos', [{ id: 't1', text: 'Call Ann', date: '2026-06-23', time }]);
}

function titles() {
  return Array.from(pending.values(), ({ title }) => title);
}

test('a burst of changes ends in one rebuild', async () => {
  const schedule = vi.spyOn(service, 'schedule');
  for (let change = 0; change < 3; change++) {
    scheduleNotifSync();
    vi.advanceTimersByTime(1400);
  }
  expect(schedule).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(100);
  expect(schedule).toHaveBeenCalledOnce();
});

test('of two rebuilds at once the newer one counts', async () => {
  const slow = service.getPending;
  vi.spyOn(service, 'getPending').mockImplementationOnce(async () => {
    await new Promise((resolve) => setTimeout(resolve, 500));
    return slow();
  });
  const older = syncNotifications();
  hold('todos', []);
  const newer = syncNotifications();
  await vi.advanceTimersByTimeAsync(500);
  await Promise.all([older, newer]);
  expect(titles()).toEqual([]);
});

test('what stays waits all the while, or it would be lost when it falls due just then', async () => {
  await syncNotifications();
  pending.set(1, { id: 1, title: 'Old' } as ScheduledReminder);
  const { cancel } = service;
  let waiting: string[] = [];
  vi.spyOn(service, 'cancel').mockImplementation(async (reminders) => {
    await cancel(reminders);
    waiting = titles();
  });
  await syncNotifications();
  expect(waiting).toEqual(['Reminder']);
});

test('a rebuild replaces everything but the test reminder; the demo leaves all alone', async () => {
  await syncNotifications();
  await notifSelfTest();
  await notifSelfTest();
  expect(toast).toHaveBeenLastCalledWith('Test reminder sent — it should appear in a few seconds');
  setDemoMode(true);
  hold('todos', []);
  await syncNotifications();
  setDemoMode(false);
  expect(titles()).toEqual(['Reminder', 'Kestravon']);
  BIZ.notify.on = false;
  await syncNotifications();
  expect(titles()).toEqual(['Kestravon']);
});

test('a service that fails once has the whole set after the next rebuild', async () => {
  vi.spyOn(service, 'cancel').mockRejectedValueOnce(new Error('busy'));
  vi.spyOn(service, 'schedule').mockRejectedValueOnce(new Error('busy'));
  pending.set(1, { id: 1, title: 'Old' } as ScheduledReminder);
  await syncNotifications();
  await syncNotifications();
  expect(titles()).toEqual(['Reminder']);
});

test.each<[string, () => void, string]>([
  [
    'there is no service',
    () => vi.stubGlobal('phoneBridge', undefined),
    'Reminders only work in the app, not a browser tab',
  ],
  [
    'the service fails',
    () => vi.spyOn(service, 'schedule').mockRejectedValue(new Error('no host')),
    'Couldn’t send the test reminder — the app could not reach the notification service',
  ],
  [
    'notifications are blocked',
    () => {
      service.checkPermissions = service.requestPermissions = async () => ({ display: 'denied' });
    },
    'This device says notifications are blocked for Kestravon — turn them on in your device settings',
  ],
])('the test says so when %s', async (_, setUp, message) => {
  setUp();
  await notifSelfTest();
  expect(toast).toHaveBeenLastCalledWith(message);
});

test('each new day is reminded of, also with reminders that were off at the start', async () => {
  hold('jobs', [{ id: 'j1', status: 'confirmed', date: '2026-06-25', time: '07:00' }]);
  BIZ.notify.on = false;
  await initNotifications();
  BIZ.notify.on = true;
  expect(titles()).toEqual([]);
  await vi.advanceTimersByTimeAsync(12.1 * 3_600_000);
  expect(titles()).toEqual(['Upcoming job', 'Tomorrow’s first job']);
});
