/*
 * Checks what becomes of the business data on a device when a session opens, is refused or ends,
 * and when the demo runs over it. Each test first puts the device into a known state, mostly
 * through deviceOf, then sets or stores a session and calls showApp, initAuth, authLogout or the
 * demo functions. The results are read back from the lists, the outbox and storage, while the
 * mocked showLogin and hideLogin tell which way the app went. Session, lists and mode live in
 * modules that the tests share, so the setup before each test has to clear them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { storeSession } from '#data/backend-client';
import { BIZ, HOME_ADDR } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { setDemoMode } from '#data/mode';
import { _enqueue, forgetOutbox, unsentCount } from '#data/outbox';
import {
  AUTH_KEY,
  LAST_EMAIL_KEY,
  OWNER_TAG_KEY,
  SB_SESSION,
  type Session,
  setSession,
} from '#data/session';
import { setSetting } from '#data/settings-store';
import { readText, removeKey, storedKeys, writeText } from '#data/storage';
import { ask, tell } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { show } from '#ui/tabs';
import { endDemo, startDemo } from './device-data';
import { authLogout } from './log-out';
import { initAuth, showApp } from './session-opening';
import { hideLogin, showLogin } from './sign-in-screen';

vi.mock('./sign-in-screen', () => ({ showLogin: vi.fn(), hideLogin: vi.fn() }));
vi.mock('#features/coach/coach-progress');
vi.mock('#ui/tabs', () => ({ show: vi.fn(), tabHooks: {} }));

const MINE = '11111111-1111-4111-8111-111111111111';
const THEIRS = '22222222-2222-4222-8222-222222222222';

/**
 * Stands in for the classes of the document's root. It isn't emptied between tests, but each
 * opening sets or removes is-sup anew before a test reads it.
 */
const rootClasses = new Set<string>();

beforeEach(() => {
  // Must come first: it would also undo the spies and answers set up after it.
  vi.resetAllMocks();
  // The step that startWork schedules for 4 s later stays pending unless a test moves the time on.
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Every test starts without signal; one that needs the backend stubs its own fetch.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')));
  const toggle = (name: string, on: boolean) =>
    on ? rootClasses.add(name) : rootClasses.delete(name);
  vi.stubGlobal('document', {
    getElementById: () => ({ classList: { add() {}, remove() {} }, toggleAttribute() {} }),
    querySelectorAll: () => [],
    documentElement: { classList: { toggle, remove: (name: string) => toggle(name, false) } },
  });
  for (const key of storedKeys()) removeKey(key);
  for (const owner of [MINE, THEIRS]) forgetOutbox(owner);
  forgetLists('vlm_');
  setSession(null);
  setDemoMode(false);
});

/**
 * Has no refresh token, so initAuth would not try to renew it. `claims` is where a test names
 * another business or a role.
 */
function session(id: string, claims: object = {}): Session {
  return { access_token: 'token', user: { id, app_metadata: claims } };
}

/** A device that holds a business, with changes that never went up. */
function deviceOf(owner: string, unsent: number): void {
  // showApp compares this tag with the owner of the session to tell whether the device changes
  // hands.
  writeText(OWNER_TAG_KEY, owner);
  hold('jobs', [{ id: 'j1' }]);
  BIZ.name = 'Gutters & Co';
  // Each change gets its own record: 2 gives j0 and j1, which count as two unsent changes.
  const outbox = Array.from({ length: unsent }, (_, index) => ({
    type: 'jobs',
    recordId: `j${index}`,
    op: 'upsert',
    ts: index,
  }));
  writeText(`quorvel_outbox_${owner}`, JSON.stringify(outbox));
}

test('the same owner finds everything as it was', async () => {
  deviceOf(MINE, 2);
  setSession(session(MINE));
  await showApp();
  expect(hideLogin).toHaveBeenCalled();
  expect(ask).not.toHaveBeenCalled();
  expect(lists.jobs).toHaveLength(1);
  expect(unsentCount(MINE)).toBe(2);
});

test('another owner gets an empty device, when nothing is lost by it', async () => {
  // With nothing unsent, mayReplace agrees without a question and the wipe goes ahead.
  deviceOf(THEIRS, 0);
  writeText('quorvel_last_email', 'jo@example.com');
  setSession(session(MINE));
  await showApp();
  expect(readText(OWNER_TAG_KEY)).toBe(MINE);
  expect([lists.jobs, BIZ.name]).toEqual([[], '']);
  expect(readText('quorvel_last_email')).toBe('jo@example.com');
  // The tab on show may still hold what was painted for the other business.
  expect(show).toHaveBeenCalledWith('week');
});

// The space after the words matters: '1 unsent change ' followed by 'from' would not match a wrong
// plural.
test.each([
  [1, false, '1 unsent change '],
  [3, false, '3 unsent changes '],
  [3, true, '3 unsent changes '],
])('a switch that would lose %i unsent changes needs a clear yes', async (unsent, yes, words) => {
  deviceOf(THEIRS, unsent);
  writeText(LAST_EMAIL_KEY, 'jo@example.com');
  // Stored, not just set, because the outcome under AUTH_KEY is checked below: a no removes it, a
  // yes leaves it for the next start.
  storeSession(session(MINE));
  vi.mocked(ask).mockImplementation(async () => {
    // Meanwhile nothing may work for the new session on the old data.
    expect(SB_SESSION).toBeNull();
    return yes;
  });
  await showApp();
  expect(vi.mocked(tell).mock.calls[0]?.[0]).toContain(`${words}from jo@example.com`);
  expect(readText(OWNER_TAG_KEY)).toBe(yes ? MINE : THEIRS);
  expect(lists.jobs).toHaveLength(yes ? 0 : 1);
  // Else the next start would open with this account and ask again.
  expect(readText(AUTH_KEY) === null).toBe(!yes);
  expect(SB_SESSION?.user?.id).toBe(yes ? MINE : undefined);
  expect(vi.mocked(hideLogin).mock.calls).toHaveLength(yes ? 1 : 0);
});

test('who has lost access to a business isn’t told to log into the same account again', async () => {
  deviceOf(THEIRS, 1);
  writeText(LAST_EMAIL_KEY, 'jo@example.com');
  const { user, ...tokens } = session(MINE);
  // The address equals the last one used, so the login is the same and just its business differs.
  // As fetch fails, no invitation turns up and the question about discarding follows.
  storeSession({ ...tokens, user: { ...user!, email: 'jo@example.com' } });
  await showApp();
  expect(tell).not.toHaveBeenCalled();
  expect(ask).toHaveBeenCalledWith(
    expect.stringContaining('you no longer have access to'),
    expect.anything(),
  );
});

// The device holds two changes, one of type jobs and one of type exp. Office staff can send both,
// so 2 are left; a supervisor can't send the exp one, so 2 − 1 = 1 is left after accepting.
test.each([
  ['office', 2, 'Accept to send the 2 unsent changes that this device has for it.'],
  [
    'supervisor',
    1,
    'Accept to send the 1 unsent change that this device has for it. 1 unsent change that a supervisor can’t send will be discarded if you accept.',
  ],
])('who is invited again as %s goes back with what they can send', async (role, left, offer) => {
  deviceOf(THEIRS, 1);
  _enqueue(THEIRS, { type: 'exp', recordId: 'e1', op: 'upsert', ts: 1 });
  writeText(LAST_EMAIL_KEY, 'jo@example.com');
  const { user, ...tokens } = session(MINE);
  storeSession({ ...tokens, user: { ...user!, email: 'jo@example.com' } });
  const requests: string[] = [];
  // One reply serves every request; the bodies are kept to show that the last one accepted the
  // invitation.
  vi.stubGlobal('fetch', async (_: string, { body }: RequestInit) => {
    requests.push(String(body));
    return Response.json({
      pending: [{ owner_uid: THEIRS, owner_email: 'boss@example.com', role }],
      live: true,
    });
  });
  const reload = vi.fn();
  vi.stubGlobal('location', { reload });
  vi.mocked(ask).mockResolvedValueOnce(true);
  await showApp();
  expect(vi.mocked(ask).mock.calls).toEqual([
    [`boss@example.com has invited you to their business again. ${offer}`, expect.anything()],
  ]);
  expect(requests.at(-1)).toContain('"accept"');
  expect(reload).toHaveBeenCalled();
  // The tag stays with the inviting owner: after an accepted invitation showApp stops before the
  // wipe.
  expect([readText(OWNER_TAG_KEY), unsentCount(THEIRS)]).toEqual([THEIRS, left]);
});

test('a session whose business is unclear opens nothing', async () => {
  deviceOf(MINE, 0);
  // The claim is cut to 20 characters and so names no valid owner. Although the user's own id
  // matches the device, nothing may open.
  setSession(session(MINE, { sup_owner: MINE.slice(0, 20) }));
  await showApp();
  expect(toast).toHaveBeenCalledWith(
    'Couldn’t confirm whose data this device holds — not opening. Try again.',
  );
  expect(showLogin).toHaveBeenCalled();
  expect(hideLogin).not.toHaveBeenCalled();
  expect(lists.jobs).toHaveLength(1);
});

test('the root is marked for a restricted supervisor only', async () => {
  deviceOf(THEIRS, 0);
  // The order counts: the second round also shows that the class is taken off again when the role
  // changes.
  for (const [role, marked] of [
    ['supervisor', true],
    ['office', false],
  ] as const) {
    setSession(session(MINE, { sup_owner: THEIRS, sup_role: role }));
    await showApp();
    expect(rootClasses.has('is-sup')).toBe(marked);
  }
});

test('at start the app opens without signal, and not on an unreadable session', async () => {
  deviceOf(MINE, 0);
  // The refresh token makes initAuth attempt a renewal, which fails here. The app opens all the
  // same, because the device holds this owner's business.
  writeText(AUTH_KEY, JSON.stringify({ ...session(MINE), refresh_token: 'once' }));
  await initAuth();
  expect(hideLogin).toHaveBeenCalledOnce();

  setSession(null);
  // JSON that breaks off counts as no session. The device still carries its owner's tag, which
  // alone must not open the app.
  writeText(AUTH_KEY, '{"access_token":');
  await initAuth();
  expect(showLogin).toHaveBeenCalledOnce();
  expect(hideLogin).toHaveBeenCalledOnce();
});

test('logging out asks again when changes cannot be sent', async () => {
  deviceOf(MINE, 2);
  setSession(session(MINE));
  // Yes to logging out, then no to losing the two changes.
  vi.mocked(ask).mockResolvedValueOnce(true).mockResolvedValueOnce(false);
  // Not awaited yet: fake time stands still until the next line moves it, so waiting here could
  // hang.
  const refused = authLogout();
  await vi.advanceTimersByTimeAsync(5000);
  await refused;
  expect(vi.mocked(ask).mock.calls[1]?.[0]).toContain('2 changes haven’t reached the cloud');
  expect(SB_SESSION).not.toBeNull();
  expect(lists.jobs).toHaveLength(1);

  await authLogout({ unasked: true });
  expect(SB_SESSION).toBeNull();
  expect([lists.jobs, BIZ.name]).toEqual([[], '']);
  expect(storedKeys().filter((key) => key.startsWith('vlm_') || key.includes(MINE))).toEqual([]);
  expect(readText(OWNER_TAG_KEY)).toBeNull();
});

test('the demo neither sees nor touches the business beneath it', () => {
  deviceOf(MINE, 2);
  setSetting({ name: 'Smith Plumbing', homeAddr: '1 High St' });
  // Pairs of key and value, so the comparison at the end notices a changed value as well as an
  // added or lost key.
  const before = storedKeys().map((key) => [key, readText(key)]);
  startDemo();
  expect([storedKeys(), lists.jobs, BIZ.name, HOME_ADDR]).toEqual([[], [], '', '']);
  // These three writes would show up in the business's own data if the demo shared its lists,
  // settings or storage.
  hold('jobs', [{ id: 'dj1' }]);
  setSetting({ name: 'Demo', homeAddr: 'Nowhere' });
  writeText('vlm_device_preference', 'demo');
  endDemo();
  expect(storedKeys().map((key) => [key, readText(key)])).toEqual(before);
  expect([lists.jobs, BIZ.name, HOME_ADDR]).toEqual([
    [{ id: 'j1' }],
    'Smith Plumbing',
    '1 High St',
  ]);
});
