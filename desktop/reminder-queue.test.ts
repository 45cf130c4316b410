import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CHANNELS } from './channels';
import { BrowserWindow, freshRuntime, ipcMain, Notification, system } from './electron-for-tests';
import { installNotifIpc } from './reminder-queue';

vi.mock('electron', () => import('./electron-for-tests'));

const NINE = new Date('2026-03-02T09:00:00').getTime();
let lines: string[];

beforeEach(() => {
  vi.useFakeTimers({ now: NINE - 60_000 });
  freshRuntime();
  lines = [];
  vi.spyOn(console, 'log').mockImplementation((line: string) => void lines.push(line));
});

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

function ask(channel: string, value?: unknown) {
  return ipcMain.ask(channel, value);
}

function reminder(id: unknown, at: number, more: object = {}) {
  return { id, title: 'Upcoming job', body: 'Smith', schedule: { at }, ...more };
}

function shownTitles() {
  return Notification.shown.map((notification) => notification.options.title);
}

test('a due reminder is shown at the next sweep, once, and the timer stops with the queue', () => {
  const queue = installNotifIpc();
  ask(CHANNELS.schedule, [reminder(7, NINE)]);
  vi.advanceTimersByTime(65_000);
  expect(shownTitles()).toEqual(['Upcoming job']);
  expect(lines[0]).toMatch(
    /^\[NOTIF\] fire id=7 supported=true late=\d{1,4}ms {2}"Upcoming job — Smith"$/,
  );
  expect(queue.size()).toBe(0);
  expect(vi.getTimerCount()).toBe(0);
});

test.each([
  ['asleep until exactly five minutes late', 300_000, 1],
  ['a millisecond later than that', 300_001, 0],
])('a reminder found %s', (_case, late, shown) => {
  const queue = installNotifIpc();
  ask(CHANNELS.schedule, [reminder(7, NINE)]);
  vi.setSystemTime(NINE + late);
  queue._sweep();
  expect(Notification.shown).toHaveLength(shown);
  expect(queue.size()).toBe(0);
});

test('an id holds one reminder, in the order and with the content of its last scheduling', () => {
  const queue = installNotifIpc();
  const answer = ask(CHANNELS.schedule, [
    reminder('17', NINE),
    reminder('abc', NINE),
    reminder(undefined, NINE),
    reminder(18, NINE),
    reminder(19, NINE),
    reminder(17, NINE + 1000, { title: 'Moved', extra: { kind: 'job' } }),
    reminder(19, NINE - 120_000),
  ]);
  expect(answer).toEqual({ ok: true, count: 2 });
  expect(queue.ids()).toEqual([18, 17]);
  expect(lines).toEqual(['[NOTIF] refused a non-numeric id: "abc"']);
  expect(ask(CHANNELS.getPending)).toEqual({
    notifications: [
      { id: 18, title: 'Upcoming job', body: 'Smith', extra: {} },
      { id: 17, title: 'Moved', body: 'Smith', extra: { kind: 'job' } },
    ],
  });
});

test.each([
  ['cancels', CHANNELS.cancel, [{ id: 7 }]],
  ['replaces', CHANNELS.schedule, [reminder(7, NINE + 3_600_000)]],
])('a reminder that is due is shown before a rebuild %s it', (_case, channel, value) => {
  installNotifIpc();
  ask(CHANNELS.schedule, [reminder(7, NINE)]);
  vi.setSystemTime(NINE + 1);
  ask(channel, value);
  expect(shownTitles()).toEqual(['Upcoming job']);
});

test('a notice is shown at once and answers whether the system took it', () => {
  installNotifIpc();
  expect(ask(CHANNELS.now, { body: 'Paid' })).toEqual({ ok: true });
  expect(shownTitles()).toEqual(['Kestravon']);
  expect(ask(CHANNELS.now)).toEqual({ ok: false });
  system.notifications = false;
  expect(ask(CHANNELS.now, { body: 'Paid' })).toEqual({ ok: false });
  expect(ask(CHANNELS.permission)).toEqual({ display: 'denied' });
});

test('a click that must first make the window reaches its page once that listens', () => {
  let window: BrowserWindow | undefined;
  installNotifIpc({
    getWindow: () => window as never,
    makeWindow: () => (window = new BrowserWindow()),
  });
  ask(CHANNELS.now, { id: 3, extra: { kind: 'job', id: 'j1' } });
  Notification.shown[0]!.emit('click');
  expect(window!.webContents.sent).toEqual([]);

  const click = [CHANNELS.click, { notification: { id: 3, extra: { kind: 'job', id: 'j1' } } }];
  ipcMain.emit(CHANNELS.listening);
  expect(window!.webContents.sent).toEqual([click]);
  Notification.shown[0]!.emit('click');
  expect(window!.webContents.sent).toEqual([click, click]);
});
