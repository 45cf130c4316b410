/*
 * Sends malformed, oversized or deeply nested requests to a backend and a rail that are started
 * once for all cases. Each row of the table names a server, a path and what is odd about the
 * request; statusOf sends it through node:http with a signed-up person's token and gives back the
 * status alone. A case passes when the answer is 400, nothing went to console.error, and an
 * ordinary query is still answered with 200.
 */
import { request } from 'node:http';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from '../backend/server';
import { type Session, signUp } from '../backend/client-for-tests';
import { type RunningRail, startRail } from './rail-server';

let backend: RunningBackend;
let rail: RunningRail;
let person: Session;

beforeAll(async () => {
  backend = await startBackend();
  rail = await startRail(backend);
  person = await signUp(backend, 'person@example.com');
});

afterAll(async () => {
  await rail.close();
  await backend.close();
});

interface Odd {
  method?: string;
  body?: string;
  host?: string;
}

/** Sends a request as it's written: the browser's own would tidy it up. */
function statusOf(address: string, path: string, { method, body, host }: Odd = {}) {
  const headers = {
    apikey: backend.settings.key,
    Authorization: `Bearer ${person.access_token}`,
    ...(host !== undefined && { Host: host }),
  };
  return new Promise((resolve, reject) => {
    const { hostname, port } = new URL(address);
    // The method follows from the body unless a case names one: a form with token=%00 goes out as
    // POST, a request without a body as GET, and TRACE as it stands.
    const options = { hostname, port, path, headers, method: method ?? (body ? 'POST' : 'GET') };
    const sending = request(options, (response) => {
      // The status is known before the body has come. Nobody reads the body here, so it has to be
      // drained, or the connection would stay occupied.
      response.resume();
      resolve(response.statusCode);
    });
    sending.on('error', reject);
    sending.end(body);
  });
}

/**
 * deep(3) gives [[[]]], which is valid JSON: only its depth is odd.
 */
const deep = (levels: number) => `${'['.repeat(levels)}${']'.repeat(levels)}`;
/**
 * Parses well, but turning the result into text throws a TypeError, because its own toString is a
 * number and can't be called.
 */
const NO_TEXT = '{"toString":1}';
const RECORDS = '/rest/v1/vlm_records';
const RAIL = '/functions/v1';

test.each<[string, 'backend' | 'rail', string, Odd?]>([
  ['a truth value that is none', 'backend', `${RECORDS}?deleted=eq.maybe`],
  ['a NUL in a filter', 'backend', `${RECORDS}?record_id=eq.%00`],
  ['groups in groups', 'backend', `${RECORDS}?or=(${'and('.repeat(3000)}`],
  ['a deep filter', 'backend', `${RECORDS}?payload=eq.${'['.repeat(14_000)}`],
  ['a deep record', 'backend', RECORDS, { body: `[{"payload":${deep(6500)}}]` }],
  ['a NUL in a link', 'backend', '/approve?token=%00'],
  ['a NUL in a form', 'backend', '/pay', { body: 'token=%00' }],
  ['a NUL in an address', 'backend', '/auth/v1/recover', { body: '{"email":"\\u0000@a.b"}' }],
  [
    'an endless address',
    'backend',
    '/auth/v1/signup',
    { body: `{"email":"${'x'.repeat(99_999)}@a.b","password":"long enough"}` },
  ],
  [
    'a deep password',
    'backend',
    '/auth/v1/token?grant_type=password',
    { body: `{"email":"person@example.com","password":${deep(50_000)}}` },
  ],
  [
    'an object for a token',
    'backend',
    '/auth/v1/token?grant_type=refresh_token',
    { body: `{"refresh_token":${NO_TEXT}}` },
  ],
  ['a deep call', 'backend', '/functions/v1/ai-proxy', { body: `{"messages":${deep(20_000)}}` }],
  ['an object for a name', 'backend', '/functions/v1/members', { body: `{"action":${NO_TEXT}}` }],
  ['a host with a space', 'backend', '/', { host: 'a b' }],
  ['a host with a login', 'backend', RECORDS, { host: 'a@b' }],
  ['a port that is none', 'rail', '/', { host: 'x:99999' }],
  ['a method of no page', 'rail', '/', { method: 'TRACE' }],
  [
    'a NUL in a cookie’s place',
    'rail',
    `${RAIL}/resolve-connection`,
    { body: '{"jti":"\\u0000"}' },
  ],
  ['a NUL in a code', 'rail', `${RAIL}/confirm-connection`, { body: '{"code":"\\u0000"}' }],
  ['a deep event', 'rail', `${RAIL}/push-event`, { body: `{"payload":${deep(20_000)}}` }],
])(
  '%s is refused as the caller’s own fault, and the next one is served',
  async (_, at, path, odd) => {
    const log = vi.spyOn(console, 'error');
    const address = at === 'rail' ? rail.address : backend.address;
    expect(await statusOf(address, path, odd)).toBe(400);
    // The status alone wouldn't tell whether the server also logged the request as a failure.
    expect(log).not.toHaveBeenCalled();
    // This query goes to the backend whichever of the two servers had the odd request.
    expect(await statusOf(backend.address, RECORDS)).toBe(200);
  },
);
