import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { allMail } from '../mail/mailbox';
import { type RunningBackend, startBackend } from '../server';
import { refresh, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;

beforeAll(async () => {
  backend = await startBackend();
});

afterAll(() => backend.close());

beforeEach(() => {
  backend.settings.callerHeader = null;
  backend.settings.accessTokenSeconds = 3600;
  backend.settings.confirmSignUps = false;
});

function auth(path: string, body: object, session?: Session, method = 'POST') {
  return send(backend, `/auth/v1/${path}`, { method, body, session });
}

function logIn(email: string, password = 'correct horse') {
  return auth('token?grant_type=password', { email, password });
}

async function mailedLink(): Promise<string> {
  const [mail] = await allMail(backend.database.query);
  return /href="([^"]+)"/.exec(mail!.html)![1]!;
}

async function openPage(link: string, form?: Record<string, string>): Promise<string> {
  const body = form && new URLSearchParams(form);
  return (await fetch(link, { method: form ? 'POST' : 'GET', body })).text();
}

async function confirmAddress(): Promise<string> {
  const link = await mailedLink();
  return openPage(link, { token: new URL(link).searchParams.get('token')! });
}

test('a new account is signed in at once; a taken address says only that', async () => {
  const session = await signUp(backend, ' New@Example.com');
  expect(session).toMatchObject({ user: { email: 'new@example.com' } });
  expect(await auth('signup', { email: 'new@example.com', password: 'something' })).toMatchObject({
    status: 200,
    body: { identities: [] },
  });
  expect((await auth('signup', { email: 'nobody', password: 'something' })).status).toBe(400);
  expect((await auth('signup', { email: 'a@example.com', password: '12345' })).status).toBe(422);
  expect((await logIn('NEW@example.com')).body.user.id).toBe(session.user.id);
});

test('a wrong password and an unknown address are refused alike', async () => {
  await signUp(backend, 'known@example.com');
  const wrong = await logIn('known@example.com', 'guess');
  expect(wrong).toMatchObject({ status: 400, body: { error_description: expect.any(String) } });
  expect((await logIn('unknown@example.com', 'guess')).body).toEqual(wrong.body);
});

test('guessing a password stops after ten tries, until it has been reset', async () => {
  await signUp(backend, 'guessed@example.com');
  const guess = (email: string) => logIn(email, 'guess');
  for (const email of ['guessed@example.com', 'nobody-there@example.com']) {
    const answers = await Promise.all(Array.from({ length: 12 }, () => guess(email)));
    expect(answers.filter(({ status }) => status === 429)).toHaveLength(2);
  }
  expect((await logIn('guessed@example.com')).body.msg).toContain('Too many wrong passwords');
  await auth('recover', { email: 'guessed@example.com' });
  const link = await mailedLink();
  const token = new URL(link).searchParams.get('token')!;
  await openPage(link, { token, password: 'new password', repeated: 'new password' });
  expect((await logIn('guessed@example.com', 'new password')).status).toBe(200);
});

test('whoever guesses keeps nobody else out, as far as callers can be told apart', async () => {
  await signUp(backend, 'ann@example.com');
  const logInFrom = async (addresses: string, password = 'guess') => {
    const body = { email: 'ann@example.com', password };
    const headers = { 'X-Forwarded-For': addresses };
    const path = '/auth/v1/token?grant_type=password';
    return (await send(backend, path, { method: 'POST', body, headers })).status;
  };
  const guessAs = (addressOf: (at: number) => string) =>
    Promise.all(Array.from({ length: 11 }, (_, at) => logInFrom(addressOf(at))));

  backend.settings.callerHeader = 'x-forwarded-for';
  // What stands before the proxy's own entry is what the caller has made up.
  expect(await guessAs((at) => `203.0.113.${at}, 198.51.100.7`)).toContain(429);
  expect(await guessAs((at) => `2001:db8:1:2::${at}`)).toContain(429);
  expect(await logInFrom('192.0.2.1', 'correct horse')).toBe(200);
  // Without a proxy the whole header is.
  backend.settings.callerHeader = null;
  expect(await guessAs((at) => `203.0.113.${at}`)).toContain(429);
});

test('an expired or forged access token is refused, an expired one by its own code', async () => {
  backend.settings.accessTokenSeconds = -1;
  const expired = await signUp(backend, 'late@example.com');
  const reply = await send(backend, '/rest/v1/vlm_records', { session: expired });
  expect(reply).toMatchObject({ status: 401, body: { code: 'PGRST303', message: 'JWT expired' } });

  const [head, claims] = expired.access_token.split('.');
  for (const token of ['nonsense', `${head}.${claims}.`, `${btoa('{"alg":"none"}')}.${claims}.`]) {
    const forged = { ...expired, access_token: token };
    const refused = await send(backend, '/rest/v1/vlm_records', { session: forged });
    expect(refused).toMatchObject({ status: 401, body: { code: 'PGRST301' } });
  }
  const headers = { apikey: 'another project' };
  expect((await send(backend, '/rest/v1/vlm_records', { headers })).status).toBe(401);
});

test('a refresh token is spent by use, but a lost reply ends no session', async () => {
  const first = await signUp(backend, 'refresh@example.com');
  await refresh(backend, first);
  const second = (await refresh(backend, first)).body as Session;
  const third = (await refresh(backend, second)).body as Session;
  expect(third.user.id).toBe(first.user.id);
  // Somebody holds a token that was replaced long ago: neither copy goes on.
  expect(await refresh(backend, first)).toMatchObject({
    status: 400,
    body: { error: 'invalid_grant' },
  });
  expect((await refresh(backend, third)).status).toBe(400);
});

test('logging out ends this session only', async () => {
  const phone = await signUp(backend, 'two@example.com');
  const desktop = (await logIn('two@example.com')).body as Session;
  expect((await auth('logout', {}, desktop)).status).toBe(204);
  expect((await refresh(backend, desktop)).status).toBe(400);
  expect((await refresh(backend, phone)).status).toBe(200);
});

test('a forgotten password is replaced through the mailed link, once', async () => {
  const session = await signUp(backend, 'forgot@example.com');
  const target = 'https://elsewhere.example/reset/';
  const asked = await auth('recover', { email: 'forgot@example.com', redirect_to: target });
  const nobody = await auth('recover', { email: 'nobody@example.com' });
  expect(nobody).toMatchObject({ status: 200, body: asked.body });

  // Asking again at once sends nothing; a later link ends the earlier one.
  const older = await mailedLink();
  await auth('recover', { email: 'forgot@example.com' });
  expect(await mailedLink()).toBe(older);
  await backend.database.query(
    `update auth.one_time_tokens set created_at = now() - interval '2 minutes'`,
  );
  await auth('recover', { email: 'forgot@example.com' });
  const link = await mailedLink();
  expect(link.startsWith(`${backend.address}/reset/?token=`)).toBe(true);
  const token = new URL(link).searchParams.get('token')!;
  expect(await openPage(link)).toContain(`value="${token}"`);
  const form = { token, password: 'new password', repeated: 'new password' };
  const olderToken = new URL(older).searchParams.get('token')!;
  expect(await openPage(older, { ...form, token: olderToken })).toContain('no longer works');
  expect(await openPage(link, { ...form, repeated: 'other' })).toContain('Passwords do not match.');
  expect(await openPage(link, form)).toContain('Password changed');
  expect(
    await openPage(link, { ...form, password: 'x'.repeat(6), repeated: 'x'.repeat(6) }),
  ).toContain('no longer works');
  expect((await logIn('forgot@example.com', 'new password')).status).toBe(200);
  expect((await logIn('forgot@example.com')).status).toBe(400);
  expect((await refresh(backend, session)).status).toBe(400);
});

test('people change their password at once and their address through a mailed link', async () => {
  const other = await signUp(backend, 'change@example.com');
  const session = (await logIn('change@example.com')).body as Session;
  const change = (body: object) => auth('user', body, session, 'PUT');
  expect((await change({ password: 'short' })).status).toBe(422);
  expect((await change({ password: 'new password' })).status).toBe(200);
  expect((await refresh(backend, other)).status).toBe(400);
  expect((await logIn('change@example.com', 'new password')).status).toBe(200);

  await signUp(backend, 'taken@example.com');
  expect((await change({ email: 'taken@example.com' })).body.msg).toContain('already');
  expect((await change({ email: 'changed@example.com' })).body.email).toBe('change@example.com');
  expect(await confirmAddress()).toContain('Email address confirmed');
  expect((await send(backend, '/auth/v1/user', { session })).body.email).toBe(
    'changed@example.com',
  );
  expect((await auth('user', { password: 'new password' }, undefined, 'PUT')).status).toBe(401);
});

test('where sign-ups are confirmed, an account opens only after its link is followed', async () => {
  await signUp(backend, 'older@example.com');
  backend.settings.confirmSignUps = true;
  expect((await logIn('older@example.com')).status).toBe(400);
  // Programs that look at mail open its links.
  await openPage(await mailedLink());
  expect((await logIn('older@example.com')).status).toBe(400);
  await confirmAddress();
  expect((await logIn('older@example.com')).status).toBe(200);

  const answer = await auth('signup', { email: 'slow@example.com', password: 'correct horse' });
  expect(answer.body).not.toHaveProperty('access_token');
  expect(answer.body.identities).toHaveLength(1);
  expect((await logIn('slow@example.com')).body.error_description).toContain('Confirm');
  // Whoever signs up with the address meanwhile gets no password into the account.
  await auth('signup', { email: 'slow@example.com', password: 'somebody else' });
  await confirmAddress();
  expect((await logIn('slow@example.com', 'somebody else')).status).toBe(400);
  expect((await logIn('slow@example.com')).status).toBe(200);
});
