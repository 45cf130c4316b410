/*
 * Takes the progress of hints through set-up, upload, reset and a lost connection, with fetch
 * answered by `backend`, which keeps one set per person in `rows`. A test sets `rows` to null to
 * cut the connection, or fills `held` to delay an answer. The variables inside the progress module
 * live on from one test to the next, so the tests that depend on them run coachProgressInit first,
 * while storage, `rows` and the session are set anew.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BIZ } from '#data/business';
import { setSession } from '#data/session';
import { removeKey, storedKeys, writeText } from '#data/storage';
import { toast } from '#ui/message-bar';
import { _coachHashDeviceId, _coachWeakHash } from './coach-device';
import {
  _coachProgressReady,
  _coachSeenObject,
  coachProgressInit,
  coachProgressPush,
  coachResetForThisDevice,
  coachSeenLoad,
} from './coach-progress';

/** The backend's rows by person, or null while it doesn't answer. */
let rows: Record<string, object> | null;
/** Holds back what the backend answers next. */
let held: Promise<void> | undefined;

/**
 * Takes `held` and clears it before waiting, so one request is delayed and those after it pass.
 * `rows` is looked at after the wait: what counts is its state when the answer is let go.
 */
const backend = vi.fn(async (address: string, options: RequestInit) => {
  const wait = held;
  held = undefined;
  await wait;
  if (!rows) throw new TypeError('Failed to fetch');
  if (options.method !== 'POST') {
    const person = /user_id=eq\.(\w+)/.exec(address)![1]!;
    return Response.json(rows[person] ? [{ seen: rows[person] }] : []);
  }
  const { user_id, seen } = JSON.parse(String(options.body)) as { user_id: string; seen: object };
  rows[user_id] = seen;
  return new Response(null, { status: 201 });
});

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('fetch', backend);
  vi.stubGlobal('navigator', { onLine: true });
  for (const key of storedKeys()) removeKey(key);
  rows = {};
  BIZ.coachSeen = {};
  signIn('anna');
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function signIn(id: string): void {
  setSession({ access_token: 'token', user: { id } });
}

/**
 * Looks for the prefix alone, as the rest of the key holds the person and the hashed device.
 */
const resetWaits = () => storedKeys().some((key) => key.startsWith('vlm_coach_reset_v2_'));

test('a device is known by a salted hash, also where there is no SHA-256', async () => {
  expect(await _coachHashDeviceId('device')).toMatch(/^h_[0-9a-f]{64}$/);
  vi.stubGlobal('crypto', {});
  expect(await _coachHashDeviceId('device')).toBe(
    `h_${_coachWeakHash('tolvaring-marks-v8|device')}`,
  );
  // FNV-1a of "a" is known.
  expect(_coachWeakHash('a')).toMatch(/^e40c292c[0-9a-f]{8}$/);
});

test('only proper ids of hints are passed on, 160 at most', () => {
  const many = Object.fromEntries(Array.from({ length: 200 }, (_, at) => [`id${at}`, 1]));
  expect(Object.keys(_coachSeenObject(many))).toHaveLength(160);
  // 'yes' becomes 1 and 0 is dropped; a space, a dot and an 81st character each break the pattern
  // for ids.
  const odd = { good_1: 'yes', 'a-b': true, off: 0, 'a b': 1, 'a.b': 1, ['x'.repeat(81)]: 1 };
  expect(_coachSeenObject(odd)).toEqual({ good_1: 1, 'a-b': 1 });
  // An array's index would pass as the id "0", so an array has to count as no set at all.
  expect([_coachSeenObject(['a']), _coachSeenObject(null)]).toEqual([{}, {}]);
});

test('what was dismissed here and what the backend knows come together', async () => {
  writeText('vlm_coach_seen', '{"older":1}');
  rows = { anna: { elsewhere: 1 } };
  expect(await coachProgressInit()).toBe(true);
  expect([BIZ.coachSeen, _coachProgressReady()]).toEqual([{ older: 1, elsewhere: 1 }, true]);
  // The backend's row lacks `older`, so the set-up has queued an upload, which leaves after 250
  // ms.
  await vi.advanceTimersByTimeAsync(250);
  expect(rows).toEqual({ anna: { older: 1, elsewhere: 1 } });

  // Somebody else at this device has not seen them.
  removeKey('vlm_coach_seen');
  signIn('ben');
  expect(_coachProgressReady()).toBe(false);
  await coachProgressInit();
  expect(BIZ.coachSeen).toEqual({});
});

test('without an answer hints show only where the device knows what was dismissed', async () => {
  rows = null;
  // The first call looks for a stored set before it writes one itself, so it still counts the
  // device as fresh.
  expect([await coachProgressInit(), _coachProgressReady()]).toEqual([false, false]);
  // The set-up has left a set behind.
  expect([await coachProgressInit(), _coachProgressReady()]).toEqual([false, true]);
});

test('a reset stands, whatever is under way and whenever the backend hears of it', async () => {
  rows = { anna: { one: 1 } };
  await coachProgressInit();
  let answer = () => {};
  held = new Promise((resolve) => (answer = resolve));
  const older = coachProgressPush();
  // Lets the upload start, so that it carries `one` and the sequence number from before the reset.
  await vi.advanceTimersByTimeAsync(0);
  await coachResetForThisDevice();
  expect(toast).toHaveBeenLastCalledWith('Hints will show again on this device');
  expect([BIZ.coachSeen, coachSeenLoad()]).toEqual([{}, {}]);
  answer();
  await older;
  // The older upload succeeded, but the reset has raised the sequence since, so it may not clear
  // the mark.
  expect(resetWaits()).toBe(true);
  await coachProgressPush();
  expect([rows, resetWaits()]).toEqual([{ anna: {} }, false]);

  // Offline: the next set-up sends it before it reads anything.
  rows = null;
  await coachResetForThisDevice();
  // Waits until the reset's own upload has failed, too; otherwise it could still succeed once
  // `rows` is back.
  await coachProgressPush();
  rows = { anna: { one: 1 } };
  expect(await coachProgressInit()).toBe(true);
  expect([rows, BIZ.coachSeen, resetWaits()]).toEqual([{ anna: {} }, {}, false]);

  setSession(null);
  await coachResetForThisDevice();
  expect(toast).toHaveBeenLastCalledWith('Log in to show hints again');
});
