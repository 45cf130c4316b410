import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { freshRuntime, Notification } from './electron-for-tests';
import { isQuitting, setQuitting } from './quitting';
import type { UpdateClient, UpdateReport } from './update-client';
import { FIRST_CHECK_DELAY_MS, installUpdater, WEEK_MS } from './updater';

vi.mock('electron', () => import('./electron-for-tests'));

const DAY_MS = 86_400_000;
const NOW = Date.parse('2026-03-02T09:00:00Z');
const realPlatform = process.platform;
let userData: string;

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.spyOn(console, 'log').mockImplementation(() => {});
  userData = mkdtempSync(join(tmpdir(), 'kestravon-update-'));
  freshRuntime({ userData });
  setQuitting(false);
});

afterEach(() => {
  Object.defineProperty(process, 'platform', { value: realPlatform });
  vi.useRealTimers();
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

function startUpdater({ platform = 'darwin', lastCheckAt = 0 } = {}) {
  Object.defineProperty(process, 'platform', { value: platform });
  if (lastCheckAt) {
    writeFileSync(join(userData, 'desktop-update.json'), JSON.stringify({ lastCheckAt }));
  }
  let report!: (report: UpdateReport) => void;
  const client = {
    listen: vi.fn<UpdateClient['listen']>((follow) => (report = follow)),
    check: vi.fn<UpdateClient['check']>(),
    restart: vi.fn<UpdateClient['restart']>(),
  };
  const phases: string[] = [];
  const updater = installUpdater({
    client,
    onState: () => phases.push(updater.getState().phase),
  });
  updater.start();
  return { updater, client, phases, report: (what: UpdateReport) => report(what) };
}

/** How long until the next check; undefined when none comes within eight days. */
async function nextCheck(check: ReturnType<typeof vi.fn>): Promise<number | undefined> {
  const [before, start] = [check.mock.calls.length, Date.now()];
  while (Date.now() < start + 8 * DAY_MS && vi.getTimerCount()) {
    await vi.advanceTimersToNextTimerAsync();
    if (check.mock.calls.length > before) return Date.now() - start;
  }
  return undefined;
}

function notices() {
  return Notification.shown.map(({ options }) => `${options.title}: ${options.body}`);
}

test.each([
  ['never', 0, FIRST_CHECK_DELAY_MS],
  ['eight days ago', NOW - 8 * DAY_MS, 1000],
  ['two days ago', NOW - 2 * DAY_MS, 5 * DAY_MS],
  ['in a year, by a clock that was wrong', NOW + 365 * DAY_MS, WEEK_MS],
])('the last check was %s', async (_, lastCheckAt, wait) => {
  const { client, report } = startUpdater({ lastCheckAt });
  expect(await nextCheck(client.check)).toBe(wait);
  report({ what: 'none' });
  expect(await nextCheck(client.check)).toBe(WEEK_MS);
  expect(notices()).toEqual([]);
});

test('a check by hand moves the week, says how it went, and is refused while one is under way', async () => {
  const { updater, client, report } = startUpdater({ lastCheckAt: NOW - 3 * DAY_MS });
  expect(await updater.checkNow()).toBe(true);
  expect(await updater.checkNow()).toBe(false);
  report({ what: 'none' });
  expect(notices()).toEqual(['Kestravon is up to date: You already have the latest Mac version.']);
  expect(await nextCheck(client.check)).toBe(WEEK_MS);
});

test('a failure is told once, and only to who asked', async () => {
  const { updater, client, report } = startUpdater();
  client.check.mockImplementation(() => {
    report({ what: 'error', failure: new Error('no network') });
    throw new Error('no network');
  });
  await nextCheck(client.check);
  expect([updater.getState().phase, notices()]).toEqual(['idle', []]);
  expect(await updater.checkNow()).toBe(false);
  client.check.mockRejectedValue(new Error('no feed'));
  expect(await updater.checkNow()).toBe(false);
  expect(notices()).toEqual([
    'Couldn’t check for updates: Kestravon will try again next week, or you can check again from the menu.',
    'Couldn’t check for updates: Check your signal and try again from the menu.',
  ]);
  expect(await nextCheck(client.check)).toBe(WEEK_MS);
});

test('an update downloads, waits for a restart, and nothing more is checked', async () => {
  const { updater, client, phases, report } = startUpdater();
  await nextCheck(client.check);
  report({ what: 'available', version: '1.1.0' });
  const percents = [99.6, -3, undefined].map((percent) => {
    report({ what: 'progress', percent });
    return updater.getState().percent;
  });
  expect(percents).toEqual([100, 0, 0]);
  expect(updater.restartAndInstall()).toBe(false);
  report({ what: 'downloaded' });
  expect(phases.filter((phase, place) => phase !== phases[place - 1])).toEqual([
    'checking',
    'downloading',
    'downloaded',
  ]);
  expect(await updater.checkNow()).toBe(true);
  expect(notices()).toEqual([
    'Kestravon update ready: Restart when convenient to install version 1.1.0.',
    'Kestravon update ready: Restart when convenient to install the downloaded update.',
  ]);
  expect(await nextCheck(client.check)).toBeUndefined();

  client.restart.mockImplementationOnce(() => {
    throw new Error('read-only disk');
  });
  expect([updater.restartAndInstall(), isQuitting]).toEqual([false, false]);
  expect([updater.restartAndInstall(), isQuitting]).toEqual([true, true]);
  report({ what: 'error', failure: new Error('not signed') });
  expect([updater.getState().phase, isQuitting]).toEqual(['downloaded', false]);
});

test.each(['win32', 'linux'])('on %s nothing is ever checked', async (platform) => {
  const { updater, client } = startUpdater({ platform });
  expect(updater.getState().phase).toBe('disabled');
  expect(await updater.checkNow()).toBe(false);
  expect([client.listen.mock.calls, vi.getTimerCount()]).toEqual([[], 0]);
});
