/*
 * Checks which events reach the desktop host's `show`, and what a logout does to reminders. Each
 * test starts under a new user id with the quiet time already over, on faked timers. `happens`
 * raises one event and answers the running total of calls to `show`, failed ones included, so the
 * expected numbers build up within a test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { BIZ, resetBusiness } from '#data/business';
import { setDemoMode } from '#data/mode';
import { setSession } from '#data/session';
import type { LocalNotifications } from '#platform/local-notifications';
import { desktopNotify, desktopNotifyReset, noticesCaughtUp } from './notifications';
import { NOTIF_SELFTEST_ID } from './reminder-service';

const show = vi.fn<(notice: object) => Promise<{ ok: boolean }>>();
const reminders = { getPending: vi.fn(), cancel: vi.fn(async () => {}) };
let business = 0;

/** Each test has a business of its own, whose first pull ended long ago. */
beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('window', { kestravonDesktop: { notif: { now: show } } });
  vi.stubGlobal('phoneBridge', {
    Plugins: { LocalNotifications: reminders as Partial<LocalNotifications> },
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  show.mockReset().mockResolvedValue({ ok: true });
  resetBusiness();
  logIn(`owner${business++}`);
  noticesCaughtUp();
  // The quiet time lasts ten seconds from the first `noticesCaughtUp`; events after this step are
  // told.
  vi.advanceTimersByTime(10_000);
});

function logIn(id: string) {
  setSession({ access_token: 'token', user: { id } });
}

async function happens(id: string, kind = 'doc') {
  desktopNotify({ title: 'Quote approved', kind, id, open: 'd1' });
  // A step of zero lets pending promises settle, so that a failed `show` is dealt with before the
  // next event.
  await vi.advanceTimersByTimeAsync(0);
  return show.mock.calls.length;
}

test('an event is told once, also when two polls find it at the same time', async () => {
  const notice = { title: 'Invoice paid', body: 'INV-7', kind: 'doc', id: 'paidd1', open: 'd1' };
  // Both calls run before any promise settles, so the event has to be marked at once, not when
  // `show` succeeds.
  expect([desktopNotify(notice), desktopNotify(notice)]).toEqual([true, false]);
  expect(await happens('paidd1')).toBe(1);
  expect(show).toHaveBeenCalledWith({
    id: expect.any(Number),
    title: 'Invoice paid',
    body: 'INV-7',
    extra: { kind: 'doc', id: 'd1' },
  });
  // The same record in another role, and what has no name.
  expect([await happens('paidd1', 'job'), await happens(''), await happens('')]).toEqual([2, 3, 4]);
});

test('what was outstanding at the start is never told, however late the first pull comes', async () => {
  logIn('another');
  vi.advanceTimersByTime(60_000);
  expect(await happens('before the pull')).toBe(0);
  noticesCaughtUp();
  vi.advanceTimersByTime(9000);
  // A second call after nine seconds doesn't start the ten seconds again: one second later `news`
  // is told.
  noticesCaughtUp();
  expect(await happens('with the pull')).toBe(0);
  vi.advanceTimersByTime(1000);
  expect([await happens('before the pull'), await happens('with the pull')]).toEqual([0, 0]);
  expect(await happens('news')).toBe(1);
});

test('what could not be shown is tried again; what was switched off is not kept', async () => {
  show.mockRejectedValueOnce(new Error('no host'));
  // The first `show` fails and leaves `e1` open, the second succeeds, the third event is a repeat:
  // 1, 2, 2.
  expect([await happens('e1'), await happens('e1'), await happens('e1')]).toEqual([1, 2, 2]);
  BIZ.notify.on = false;
  expect(await happens('e2')).toBe(2);
  BIZ.notify.on = true;
  setDemoMode(true);
  expect(await happens('e2')).toBe(2);
  setDemoMode(false);
  expect(await happens('e2')).toBe(3);
});

test('200 newer events push out the oldest', async () => {
  for (let event = 0; event <= 200; event++) await happens(`e${event}`);
  // `e1` has to come first: telling `e0` again would push it out.
  expect([await happens('e1'), await happens('e0')]).toEqual([201, 202]);
});

test('a logout takes the reminders along, and the next login starts quietly', async () => {
  reminders.getPending.mockResolvedValue([{ id: 7 }, { id: NOTIF_SELFTEST_ID }]);
  desktopNotifyReset();
  await vi.advanceTimersByTimeAsync(0);
  // The self-test's own reminder stays.
  expect(reminders.cancel).toHaveBeenCalledWith([{ id: 7 }]);
  // Time alone doesn't end the quiet: no `noticesCaughtUp` has followed the reset.
  vi.advanceTimersByTime(60_000);
  expect(await happens('outstanding')).toBe(0);
});
