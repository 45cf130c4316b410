import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { efFetch, sbFetch, sbRefreshToken, sessionHooks, storeSession } from './backend-client';
import { AUTH_KEY, SB_SESSION, type Session, setSession } from './session';
import { readText } from './storage';

const EXPIRED = { code: 'PGRST303', message: 'JWT expired' };

function session(name: string): Session {
  return { access_token: `${name}-access`, refresh_token: `${name}-refresh`, user: { id: name } };
}

function bearer(options: RequestInit): string | null {
  return new Headers(options.headers).get('Authorization');
}

const fetchDouble = vi.fn<(address: string, options: RequestInit) => Promise<Response>>();
const ended = vi.fn();

beforeEach(() => {
  vi.stubGlobal('fetch', fetchDouble.mockReset());
  sessionHooks.ended = ended.mockReset();
  storeSession(session('jo'));
});
afterEach(() => vi.unstubAllGlobals());

test('calls that meet an expired token share one refresh and are sent again with the new one', async () => {
  let refuseSlow = (): void => {};
  const slow = new Promise<void>((resolve) => (refuseSlow = resolve));
  fetchDouble.mockImplementation(async (address, options) => {
    if (address.includes('/auth/v1/token'))
      return Response.json({ ...session('jo'), access_token: 'new' });
    if (bearer(options) === 'Bearer new') return new Response('done');
    if (address.includes('slow')) await slow;
    return Response.json(EXPIRED, { status: 401 });
  });
  const late = sbFetch('/rest/v1/slow');
  const replies = await Promise.all([sbFetch('/rest/v1/a'), efFetch('b', { some: 1 })]);
  refuseSlow();
  expect([...replies, await late].map((reply) => reply.status)).toEqual([200, 200, 200]);
  expect(fetchDouble).toHaveBeenCalledTimes(7);
  expect(JSON.parse(readText(AUTH_KEY) ?? '')).toMatchObject({ access_token: 'new' });
});

test('a refusal for any other reason reaches the caller as it is', async () => {
  for (const refusal of [
    Response.json(EXPIRED, { status: 403 }),
    Response.json({ message: 'no such row' }, { status: 401 }),
  ]) {
    fetchDouble.mockResolvedValueOnce(refusal);
    expect(await (await sbFetch('/rest/v1/a')).json()).toBeTruthy();
  }
  expect(fetchDouble).toHaveBeenCalledTimes(2);
});

test.each([
  ['refused', 400, '{"error":"invalid_grant"}', false],
  ['refused, newer form', 403, '{"code":403,"msg":"Invalid Refresh Token"}', false],
  ['busy', 429, '{"code":429,"msg":"Too many requests"}', true],
  ['broken', 500, '{"error":"database is down"}', true],
  ['a page in between', 403, '<html>Log in to the wifi</html>', true],
  ['nothing said', 400, '{}', true],
])('refresh answered with: %s', async (_what, status, body, stays) => {
  fetchDouble.mockImplementation(async () => new Response(body, { status }));
  expect(await sbRefreshToken()).toBe(false);
  expect(SB_SESSION !== null).toBe(stays);
  expect(readText(AUTH_KEY) !== null).toBe(stays);
  expect(ended).toHaveBeenCalledTimes(stays ? 0 : 1);
});

test('a refresh that ends after the login changed brings nothing back and ends nothing', async () => {
  for (const reply of [session('jo'), { error: 'invalid_grant' }]) {
    for (const next of [null, session('sam')]) {
      storeSession(session('jo'));
      fetchDouble.mockResolvedValueOnce(Response.json(reply, { status: 400 }));
      const refreshed = sbRefreshToken();
      setSession(next);
      expect(await refreshed).toBe(false);
      expect(SB_SESSION).toBe(next);
    }
  }
  expect(ended).not.toHaveBeenCalled();
});

test('what one person asked for is never sent again as the next one', async () => {
  fetchDouble.mockImplementation(async () => {
    storeSession(session('sam'));
    return Response.json(EXPIRED, { status: 401 });
  });
  expect((await sbFetch('/rest/v1/a')).status).toBe(401);
  expect(fetchDouble).toHaveBeenCalledTimes(1);
});
