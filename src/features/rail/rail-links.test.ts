/*
 * Follows invites from being issued to becoming a connection, being taken back or expiring, with
 * the rail's answers mocked and the clock faked. Tests put invites straight into the list and then
 * ask through railPollLink, railAskAbout or railCloseCode. What the rail answers decides whether
 * the invite stays, turns into a connection or is revoked. Later passes come from the timer that
 * railPollLink leaves behind, so they run only when a test advances the clock.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { sbRefreshToken } from '#data/backend-client';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { removeKey } from '#data/storage';
import { toast } from '#ui/message-bar';
import { railCall } from './rail-call';
import { railConns } from './rail-connections';
import { railPendingOf } from './rail-invites';
import {
  railAskAbout,
  railCloseCode,
  railLinkHooks,
  railPollLink,
  railStartLink,
} from './rail-links';

vi.mock('./rail-call');
vi.mock('#data/backend-client', async (original) => ({
  ...(await original<object>()),
  sbRefreshToken: vi.fn(async () => true),
}));

/**
 * Long enough for either pause of keepAsking: 15 seconds while an invite is pending, 60 when just
 * cancelled ones are left.
 */
const MINUTE_MS = 60_000;
const invite = {
  id: 'i1',
  jti: 'i1',
  tok: 'secret',
  kind: 'employee',
  employeeId: 'crew/1',
} as const;
const accepted = { ok: true, connection_id: 'c1', kind: 'employee', counterparty: { name: 'Kim' } };

/** The rail's answers by function; everything else succeeds with nothing to tell. */
function answer(answers: Record<string, { status?: number; body?: object }>): void {
  // An answer's body replaces the default one whole, so a body of {} carries no ok.
  vi.mocked(railCall).mockImplementation(async (name) => ({
    status: 200,
    body: { ok: true },
    ...answers[name],
  }));
}

function asked(): string[] {
  return vi.mocked(railCall).mock.calls.map(([name]) => name);
}

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  removeKey('vlm_rail_v2');
  setSession({ access_token: 'token', user: { id: 'owner' } });
  hold('railInvites', []);
  hold('railConnections', []);
  hold('settings', [{ id: 'biz', name: 'Reed & Sons' }]);
});

test('an accepted invite becomes a connection, once, and whoever waits for it hears', async () => {
  railLinkHooks.linked = vi.fn();
  hold('railInvites', [{ ...invite, replaces: 'crew/9' }]);
  answer({ 'resolve-connection': { body: accepted } });
  // The timer may come while somebody asks.
  expect(await Promise.all([railPollLink(), railPollLink()])).toEqual([1, 0]);
  // Both passes read the invite before either had its answer. The first to settle stores the
  // connection and removes the invite; the second finds it gone and counts nothing, hence 1 and 0.
  expect(railConns()).toMatchObject([
    { connection_id: 'c1', token: 'secret', employeeId: 'crew/1' },
  ]);
  expect(lists.railInvites).toEqual([]);
  expect(toast).toHaveBeenCalledWith('Kim joined your crew');
  expect(railLinkHooks.linked).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ connection_id: 'c1' }),
    expect.objectContaining({ replaces: 'crew/9' }),
  );
});

test('a closed code is taken back, unless somebody has followed it before the rail could say so', async () => {
  hold('railInvites', [invite]);
  const open = { status: 200, body: { ok: false } };
  vi.mocked(railCall).mockImplementationOnce(async () => open as never);
  // Besides asking, this pass starts the 15 second timer. railCloseCode starts none, so the
  // connection expected further down depends on it.
  await railPollLink();
  // The answer to an earlier question comes late, and the one that counts never does.
  vi.mocked(railCall)
    .mockImplementationOnce(() => new Promise((resolve) => setTimeout(resolve, 1000, open)))
    .mockRejectedValueOnce(new TypeError('Failed to fetch'));
  void railAskAbout('i1');
  railCloseCode('i1');
  await vi.advanceTimersByTimeAsync(1000);
  // The late answer belongs to a question asked while the invite was still open, so it must not
  // mark it cancelled. The question with take_back failed, which leaves the invite closed but
  // pending.
  expect(railPendingOf('employee')).toMatchObject({ closed: true });
  answer({ 'resolve-connection': { body: accepted } });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(railConns()).toMatchObject([{ connection_id: 'c1' }]);

  hold('railConnections', []);
  hold('railInvites', [invite]);
  answer({ 'resolve-connection': { body: { ok: false } } });
  railCloseCode('i1');
  // The invite is closed by now, so an answer of ok false marks it cancelled. It leaves the
  // pending ones but stays watched, and the next pass comes after 60 seconds.
  await railPollLink();
  expect(railPendingOf('employee')).toBeNull();
  // Whoever follows it now is cut off again.
  answer({ 'resolve-connection': { body: accepted } });
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  expect(asked().at(-1)).toBe('revoke-connection');
  expect([railConns(), lists.railInvites]).toEqual([[], []]);
});

// An invite goes only when the rail answers 404 or 410 and its time is more than the five minutes
// of grace ago: 4 minutes late stays, 6 goes. A 500 says nothing about the invite, so even 600
// minutes don't remove it.
test.each([
  [404, 4, true],
  [404, 6, false],
  [410, 6, false],
  [500, 600, true],
])('an invite answered %i, %i minutes after its time, stays: %s', async (status, late, stays) => {
  const expired = Date.now() - late * MINUTE_MS;
  answer({ 'resolve-connection': { status, body: {} } });
  // Both ways of writing the time.
  for (const exp of [expired, Math.floor(expired / 1000)]) {
    hold('railInvites', [{ ...invite, exp }]);
    await railPollLink();
    expect(lists.railInvites).toHaveLength(stays ? 1 : 0);
  }
});

test('an expired session is renewed once before the rail refuses an invite', async () => {
  const refused = { status: 401, body: { reason: 'session_invalid', error: 'Log in' } };
  answer({ 'issue-link': refused });
  expect(await railStartLink('employee')).toEqual({ reason: 'session_invalid' });
  // The renewal succeeds but the second request is refused as well, and that answer is final: two
  // requests, one renewal, no loop.
  expect([asked(), vi.mocked(sbRefreshToken).mock.calls.length]).toEqual([
    ['issue-link', 'issue-link'],
    1,
  ]);
  const [, body] = vi.mocked(railCall).mock.lastCall!;
  // Profile fields without a value go out as empty strings, and kind is sent for crew invites
  // alone.
  expect(body).toEqual({
    access_token: 'token',
    name: 'Reed & Sons',
    trade: '',
    handle: '',
    phone: '',
    email: '',
    address: '',
    kind: 'employee',
  });
  expect(toast).toHaveBeenLastCalledWith('Log in');
});
