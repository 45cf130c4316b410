/*
 * Exercises the auth requests end to end: every test talks HTTP to one running backend, and takes
 * mailed links out of that backend's own database instead of a real mailbox. Most scenarios sign
 * up, ask for a mail, fetch the newest link and type a password into its page, then check what the
 * sessions, logins and older links are still worth. The backend and its data are shared by the
 * whole run and nothing here clears accounts or mail in between, so tests use addresses of their
 * own. Only the settings are put back before each test.
 */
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
  // Tests change these settings on the shared backend. Without this reset, a token lifetime of -1
  // or a demand for confirmation would carry over into the tests that follow.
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

/** The link of the newest mail, or of the newest to an address. */
async function mailedLink(to?: string): Promise<string> {
  // Takes the first mail that matches, which relies on `allMail` listing the newest first. When no
  // mail matches, the non-null assertions make the test fail with a TypeError, so a mail that was
  // never sent shows up here.
  const mails = await allMail(backend.database.query);
  const mail = mails.find((each) => to === undefined || each.to === to);
  return /href="([^"]+)"/.exec(mail!.html)![1]!;
}

async function openPage(link: string, form?: Record<string, string>): Promise<string> {
  // A form turns the request into a POST with a URL-encoded body; without one the page is merely
  // opened with GET. Several tests depend on that difference, because opening a link must not use
  // it up.
  const body = form && new URLSearchParams(form);
  return (await fetch(link, { method: form ? 'POST' : 'GET', body })).text();
}

/** Types a password into a link's page, on which `before` has been typed. */
async function typeInto(link: string, password: string, before = ''): Promise<string> {
  // The page carries the password typed before in a field called `typed`, and this hands it back
  // as a browser would. Without an earlier page, or when that page has no such field, the field
  // goes out empty.
  const typed = /name="typed" value="([^"]+)"/.exec(before)?.[1] ?? '';
  return openPage(link, { password, repeated: password, typed });
}

/** Types it as often as the page asks for. */
async function follow(link: string, password = 'correct horse'): Promise<string> {
  // Sends the form once, and a second time only if the page asks for it, passing the first reply
  // along. A password that is accepted or refused at once is therefore sent a single time, which
  // matters where wrong guesses are counted.
  const page = await typeInto(link, password);
  return page.includes('once more') ? typeInto(link, password, page) : page;
}

async function inviteTo(owner: Session, email: string): Promise<void> {
  const body = { action: 'invite', email, role: 'office' };
  const path = '/functions/v1/members';
  // Checks the status itself, so a refused invitation fails during the setup and not later as a
  // puzzling empty list.
  expect((await send(backend, path, { method: 'POST', body, session: owner })).status).toBe(200);
}

async function invitationsOf(session: Session): Promise<unknown[]> {
  const body = { action: 'pending' };
  const path = '/functions/v1/members';
  // Doesn't check the status: when the reply has no `pending` list, as after a session has ended,
  // the result is undefined and not an empty array.
  return (await send(backend, path, { method: 'POST', body, session })).body.pending;
}

test('a new account is signed in at once; a taken address says only that', async () => {
  // The leading space and the capitals are deliberate: the account must be stored under the plain
  // form of the address, and the login below with other capitals must find the same account.
  const session = await signUp(backend, ' New@Example.com');
  expect(session).toMatchObject({ user: { email: 'new@example.com' } });
  // A taken address gets status 200 like a new one. Only the empty `identities` tells them apart.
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
  // Compares the whole body, so that no field of the reply gives away whether the address has an
  // account.
  expect((await logIn('unknown@example.com', 'guess')).body).toEqual(wrong.body);
});

test('guessing a password stops after ten tries, until it has been reset', async () => {
  await signUp(backend, 'guessed@example.com');
  const guess = (email: string) => logIn(email, 'guess');
  // The twelve guesses go out together, so the count has to hold for simultaneous requests too:
  // ten are judged and 12 - 10 = 2 get 429. The address without an account is limited in the same
  // way, or else the limit would reveal which addresses exist.
  for (const email of ['guessed@example.com', 'nobody-there@example.com']) {
    const answers = await Promise.all(Array.from({ length: 12 }, () => guess(email)));
    expect(answers.filter(({ status }) => status === 429)).toHaveLength(2);
  }
  // Even the right password is turned away once the limit is reached. Only the reset that follows
  // opens the login again.
  expect((await logIn('guessed@example.com')).body.msg).toContain('Too many wrong passwords');
  await auth('recover', { email: 'guessed@example.com' });
  await follow(await mailedLink(), 'new password');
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
  // Eleven guesses are one more than the limit, so a 429 among them means that all were counted as
  // one caller, however much the addresses differ.
  const guessAs = (addressOf: (at: number) => string) =>
    Promise.all(Array.from({ length: 11 }, (_, at) => logInFrom(addressOf(at))));

  backend.settings.callerHeader = 'x-forwarded-for';
  // What stands before the proxy's own entry is what the caller has made up.
  expect(await guessAs((at) => `203.0.113.${at}, 198.51.100.7`)).toContain(429);
  // These IPv6 addresses share their first four groups and differ only in the last one. They must
  // count as one caller, since a single connection usually has such a whole range to itself.
  expect(await guessAs((at) => `2001:db8:1:2::${at}`)).toContain(429);
  // An address that hasn't guessed still gets in with the right password, although others have
  // used up their tries on the same account.
  expect(await logInFrom('192.0.2.1', 'correct horse')).toBe(200);
  // Without a proxy the whole header is.
  backend.settings.callerHeader = null;
  // With no header configured, the eleven different entries have to be ignored, so the guesses
  // still add up to one caller's.
  expect(await guessAs((at) => `203.0.113.${at}`)).toContain(429);
});

test('an expired or forged access token is refused, an expired one by its own code', async () => {
  // Puts the expiry one second before the time of issue: a token issued at 1000 expires at 999. It
  // is correctly signed and yet already expired, without any waiting.
  backend.settings.accessTokenSeconds = -1;
  const expired = await signUp(backend, 'late@example.com');
  const reply = await send(backend, '/rest/v1/vlm_records', { session: expired });
  expect(reply).toMatchObject({ status: 401, body: { code: 'PGRST303', message: 'JWT expired' } });

  const [head, claims] = expired.access_token.split('.');
  // The first token is no JWT at all, the second has lost its signature and the third claims to
  // need none. The last two carry claims that have expired as well, so PGRST301 instead of
  // PGRST303 shows that the signature is judged before the expiry.
  for (const token of ['nonsense', `${head}.${claims}.`, `${btoa('{"alg":"none"}')}.${claims}.`]) {
    const forged = { ...expired, access_token: token };
    const refused = await send(backend, '/rest/v1/vlm_records', { session: forged });
    expect(refused).toMatchObject({ status: 401, body: { code: 'PGRST301' } });
  }
  // `callerOf` compares the key before it looks at any token, so a wrong key is refused by itself.
  const headers = { apikey: 'another project' };
  expect((await send(backend, '/rest/v1/vlm_records', { headers })).status).toBe(401);
});

test('a refresh token is spent by use, but a lost reply ends no session', async () => {
  const first = await signUp(backend, 'refresh@example.com');
  // This reply is thrown away as if it had been lost on the way. The same token must then still
  // yield a session, which is `second`.
  await refresh(backend, first);
  const second = (await refresh(backend, first)).body as Session;
  const third = (await refresh(backend, second)).body as Session;
  expect(third.user.id).toBe(first.user.id);
  // Somebody holds a token that was replaced long ago: neither copy goes on.
  expect(await refresh(backend, first)).toMatchObject({
    status: 400,
    body: { error: 'invalid_grant' },
  });
  // `third` was never misused, but it descends from the same login as the token that came back too
  // late, so it ends along with it.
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
  // The request names another site as its target. The link checked below must start with the
  // backend's own address all the same.
  const target = 'https://elsewhere.example/reset/';
  const asked = await auth('recover', { email: 'forgot@example.com', redirect_to: target });
  const nobody = await auth('recover', { email: 'nobody@example.com' });
  // The reply for an unknown address must equal the one for a real account, or the form would tell
  // who has one.
  expect(nobody).toMatchObject({ status: 200, body: asked.body });

  // Asking again at once sends nothing; a later link ends the earlier one.
  const older = await mailedLink();
  await auth('recover', { email: 'forgot@example.com' });
  expect(await mailedLink()).toBe(older);
  // Moves the existing links two minutes into the past, so that the next request counts as a later
  // one and mails a new link without the test having to wait.
  await backend.database.query(
    `update auth.one_time_tokens set created_at = now() - interval '2 minutes'`,
  );
  await auth('recover', { email: 'forgot@example.com' });
  const link = await mailedLink();
  expect(link.startsWith(`${backend.address}/reset/?token=`)).toBe(true);
  expect(await openPage(link)).toContain('Choose a new password');
  expect(await follow(older, 'new password')).toContain('no longer works');
  const mistyped = { password: 'new password', repeated: 'other' };
  // Neither opening the page nor two passwords that differ may spend the link, because the next
  // step still needs it. Only the successful change does.
  expect(await openPage(link, mistyped)).toContain('Passwords do not match.');
  expect(await follow(link, 'new password')).toContain('Password changed');
  expect(await follow(link, 'another one')).toContain('no longer works');
  expect(await openPage(link)).toContain('no longer works');
  expect((await logIn('forgot@example.com', 'new password')).status).toBe(200);
  expect((await logIn('forgot@example.com')).status).toBe(400);
  // This session was opened with the forgotten password, and the reset must end it.
  expect((await refresh(backend, session)).status).toBe(400);
});

test('people change their password at once and their address through a mailed link', async () => {
  const other = await signUp(backend, 'change@example.com');
  // A second login gives the account two sessions: the one that asks for the changes and `other`,
  // which the password change has to end. `session` stays in use to the end of the test.
  const session = (await logIn('change@example.com')).body as Session;
  const change = (body: object) => auth('user', body, session, 'PUT');
  expect((await change({ password: 'short' })).status).toBe(422);
  expect((await change({ password: 'new password' })).status).toBe(200);
  expect((await refresh(backend, other)).status).toBe(400);
  expect((await logIn('change@example.com', 'new password')).status).toBe(200);

  await signUp(backend, 'taken@example.com');
  expect((await change({ email: 'taken@example.com' })).body.msg).toContain('already');
  // The reply still shows the old address, since asking for a new one only mails a link to it.
  expect((await change({ email: 'changed@example.com' })).body.email).toBe('change@example.com');
  const link = await mailedLink('changed@example.com');
  await openPage(link);
  // `follow` types its default here, which was the password until the change above. The refusal
  // must leave the link usable, as the right password goes through it two steps later.
  expect(await follow(link)).toContain('not the password of this account');
  expect((await send(backend, '/auth/v1/user', { session })).body.email).toBe('change@example.com');
  expect(await follow(link, 'new password')).toContain('Email address confirmed');
  expect((await send(backend, '/auth/v1/user', { session })).body.email).toBe(
    'changed@example.com',
  );
  // Without a session the request carries the publishable key alone, so its caller has no `sub`
  // and gets 401.
  expect((await auth('user', { password: 'new password' }, undefined, 'PUT')).status).toBe(401);
});

test('where sign-ups are confirmed, an account opens only after its link is followed', async () => {
  // Both accounts are made while no confirmation is asked for, so both hold sessions. Turning the
  // setting on afterwards leaves the second one signed in but with an address that nobody has
  // confirmed.
  const owner = await signUp(backend, 'head@example.com');
  const earlier = await signUp(backend, 'older@example.com');
  backend.settings.confirmSignUps = true;
  await inviteTo(owner, 'older@example.com');
  const acceptance = { action: 'accept', owner_uid: owner.user.id };
  const accept = (session: Session) =>
    send(backend, '/functions/v1/members', { method: 'POST', body: acceptance, session });
  expect((await accept(earlier)).body.error).toContain('Confirm your email address first');
  expect((await logIn('older@example.com')).status).toBe(400);
  const link = await mailedLink('older@example.com');
  // Programs that look at mail open its links.
  await openPage(link);
  // The GET before this must have confirmed nothing; it takes the password sent by POST.
  expect((await logIn('older@example.com')).status).toBe(400);
  // The password from sign-up is enough when typed once, so the form leaves out the repetition.
  expect(await openPage(link, { password: 'correct horse' })).toContain('Email address confirmed');
  const confirmed = (await logIn('older@example.com')).body as Session;
  expect((await accept(confirmed)).status).toBe(200);
  // Confirming ends the sessions from before it, because they may belong to somebody other than
  // the reader of the mail. The access token has not expired yet, but the next request with it
  // gets 403.
  expect((await refresh(backend, earlier)).status).toBe(400);
  expect((await auth('user', { password: 'still mine' }, earlier, 'PUT')).status).toBe(403);

  const answer = await auth('signup', { email: 'slow@example.com', password: 'correct horse' });
  expect(answer.body).not.toHaveProperty('access_token');
  // One entry in `identities` marks a real new account, where a taken address gets an empty list.
  expect(answer.body.identities).toHaveLength(1);
  expect((await logIn('slow@example.com')).body.error_description).toContain('Confirm');
});

test('another password than the one from sign-up counts when it’s typed twice in a row', async () => {
  backend.settings.confirmSignUps = true;
  // Each row is an address followed by the passwords typed on its page, of which only the last is
  // accepted. In the second row 'mistyped' and the first 'another one' are each asked for again,
  // and the second 'another one' matches the one before it. In the third, the password from
  // sign-up counts straight away.
  for (const [email, ...typed] of [
    ['twice@example.com', 'another one', 'another one'],
    ['in-a-row@example.com', 'mistyped', 'another one', 'another one'],
    ['first@example.com', 'mistyped', 'correct horse'],
  ] as const) {
    await signUp(backend, email);
    const link = await mailedLink(email);
    // Has five characters, so it is refused for its length before the question of typing it again
    // comes up.
    let page = await typeInto(link, 'short');
    expect(page).toContain('at least 6 characters');
    for (const password of typed.slice(0, -1)) {
      // Who taps the button twice sends one form twice.
      await typeInto(link, password, page);
      // Sends the same form as the line before, with the same earlier page. Both copies carry the
      // older `typed` value, so a double tap doesn't pass for typing the password twice. Passing
      // the reply of the first copy instead would confirm the account here.
      page = await typeInto(link, password, page);
      expect(page).toContain('type it once more');
    }
    expect(await typeInto(link, typed.at(-1)!, page)).toContain('Email address confirmed');
    expect((await logIn(email, typed.at(-1))).status).toBe(200);
  }
});

test('an address is its reader’s, whoever signed up with it first', async () => {
  const owner = await signUp(backend, 'boss@example.com');
  backend.settings.confirmSignUps = true;
  const signUpAs = (email: string, password: string) => auth('signup', { email, password });
  // Runs through who signs up first and which of the two mails is followed: two by two gives four
  // accounts, from worker-0-confirmed to worker-1-reset.
  for (const [at, [first, second]] of [
    ['stranger’s', 'worker’s'],
    ['worker’s', 'stranger’s'],
  ].entries()) {
    for (const way of ['confirmed', 'reset']) {
      const email = `worker-${at}-${way}@example.com`;
      await signUpAs(email, first!);
      const confirmation = await mailedLink(email);
      await inviteTo(owner, email);
      // The second sign-up doesn't replace the first password. The worker's is therefore typed
      // once when it came first, and twice when the stranger's did; `follow` handles both.
      await signUpAs(email, second!);
      await auth('recover', { email });
      const reset = await mailedLink(email);
      const [followed, other] = way === 'reset' ? [reset, confirmation] : [confirmation, reset];
      await follow(followed, 'worker’s');
      // The stranger signs up once more, and the worker opens the other mail as well.
      expect((await signUpAs(email, 'stranger’s')).body.identities).toEqual([]);
      // Following either mail must end the other, otherwise the stranger's password could still be
      // set through it.
      expect(await follow(other, 'stranger’s')).toContain('no longer works');
      expect((await logIn(email, 'stranger’s')).status).toBe(400);
      const worker = (await logIn(email, 'worker’s')).body as Session;
      expect(await invitationsOf(worker)).toHaveLength(1);
    }
  }
});

test('nobody gets an invitation by moving their own account to the address that it went to', async () => {
  const owner = await signUp(backend, 'chief@example.com');
  // The flags say whether the invitation goes out before the stranger asks to move, and whether
  // the stranger's password is reset while the link is open.
  for (const [email, isInvitedFirst, isReset] of [
    ['invited-first@example.com', true, false],
    ['moved-first@example.com', false, false],
    ['reset-between@example.com', true, true],
  ] as const) {
    // The end of each round turns confirmation on, so it has to go off again before the next
    // stranger can sign up and be signed in at once.
    backend.settings.confirmSignUps = false;
    const stranger = await signUp(backend, `stranger-of-${email}`);
    if (isInvitedFirst) await inviteTo(owner, email);
    await auth('user', { email }, stranger, 'PUT');
    const trap = await mailedLink(email);
    if (!isInvitedFirst) await inviteTo(owner, email);
    expect(await openPage(trap)).toContain('An invitation to a business');
    if (isReset) {
      // The move hasn't been followed, so the stranger's account still has its old address. The
      // reset gives it the very password that the worker will type, and only the end of the link
      // keeps the move from succeeding.
      await auth('recover', { email: stranger.user.email });
      await follow(await mailedLink(stranger.user.email), 'worker’s');
    }
    // On a sign-up link another password counts when typed twice in a row. A link that moves an
    // existing account must not accept that, so it is tried twice.
    for (const _ of [1, 2]) {
      expect(await follow(trap, 'worker’s')).toContain(isReset ? 'no longer works' : 'That’s not');
    }
    // A reset ends the stranger's session, and the refusal has no `pending`. Otherwise the session
    // still works and its list is empty.
    expect(await invitationsOf(stranger)).toEqual(isReset ? undefined : []);

    backend.settings.confirmSignUps = true;
    await auth('signup', { email, password: 'worker’s' });
    expect(await follow(await mailedLink(email), 'worker’s')).toContain('Email address confirmed');
    const worker = (await logIn(email, 'worker’s')).body as Session;
    expect(await invitationsOf(worker)).toHaveLength(1);
    // Even the stranger's own password moves nothing any more.
    expect(await follow(trap)).toContain('no longer works');
  }
});

test('a phone that is logged in doesn’t get the account', async () => {
  const email = 'robbed@example.com';
  const phone = await signUp(backend, email);
  const move = (to: string) => auth('user', { email: to }, phone, 'PUT');
  await move('thief@example.com');
  const link = await mailedLink('thief@example.com');
  const answers: string[] = [];
  // The guesses go out one after another, so the index tells the order: the tenth, at 9, is still
  // judged and the eleventh, at 10, is refused unjudged.
  for (let at = 0; at < 11; at++) answers.push(await follow(link, 'a guess'));
  expect(answers[9]).toContain('not the password');
  expect(answers[10]).toContain('Too many wrong passwords');
  // Guesses on the page and at the login share one count. Even the right password is refused here.
  expect((await logIn(email)).status).toBe(429);

  await auth('recover', { email });
  const reset = await mailedLink(email);
  // Asks for another move while the reset link is waiting. The reset has to end the links mailed
  // before it and after it alike.
  await move('thief-again@example.com');
  const later = await mailedLink('thief-again@example.com');
  expect(await follow(reset, 'new password')).toContain('Password changed');
  for (const each of [link, later]) expect(await openPage(each)).toContain('no longer works');
  // Its access token is good for a while yet.
  expect((await move('thief-at-last@example.com')).status).toBe(403);
  expect((await auth('user', { password: 'thief’s' }, phone, 'PUT')).status).toBe(403);
  for (const [name, body] of [
    ['members', { action: 'invite', email: 'thief@example.com', role: 'office' }],
    ['delete-account', {}],
  ] as const) {
    const answer = await send(backend, `/functions/v1/${name}`, {
      method: 'POST',
      body,
      session: phone,
    });
    // Comparing the name together with the status makes a failure say which function let the
    // request through.
    expect([name, answer.status]).toEqual([name, 403]);
  }
  expect((await logIn(email, 'new password')).status).toBe(200);
});

/** Moves a login as somebody does who has its phone. */
async function move(phone: Session, to: string, password = 'thief’s'): Promise<string> {
  // Asking only mails a link to the new address. The login moves when the link is followed with
  // the password the account has at that moment, so a caller that changed it must pass the new
  // one.
  await auth('user', { email: to }, phone, 'PUT');
  return follow(await mailedLink(to), password);
}

test('an account that a thief has moved comes back, whatever he does against it', async () => {
  const email = 'moved@example.com';
  const phone = await signUp(backend, email);
  await auth('user', { password: 'thief’s' }, phone, 'PUT');
  expect(await move(phone, 'thief-1@example.com')).toContain('Email address confirmed');
  // The move has mailed this link to the address that was left. It has to survive all that the
  // thief does from here on.
  const wayBack = await mailedLink(email);
  expect(await move(phone, 'thief-2@example.com')).toContain('Email address confirmed');
  // The second move leaves an address too, so the thief gets a way back of his own.
  const thiefsWayBack = await mailedLink('thief-1@example.com');
  await auth('recover', { email: 'thief-2@example.com' });
  await follow(await mailedLink('thief-2@example.com'), 'thief’s second');
  const thief = (await logIn('thief-2@example.com', 'thief’s second')).body as Session;

  // The address is nobody else’s until then, and asking for mail again and again ends no link.
  expect((await auth('signup', { email, password: 'thief’s' })).body.identities).toEqual([]);
  const other = await signUp(backend, 'thief-3@example.com');
  expect((await auth('user', { email }, other, 'PUT')).body.msg).toContain(
    'already has an account',
  );
  // Makes the last mail look two minutes old, so that the next request sends another one.
  await backend.database.query(
    `update auth.former_addresses set mailed_at = now() - interval '2 minutes'`,
  );
  await auth('recover', { email });
  // A new link goes out, yet the earlier one stays valid: the owner gets the account back through
  // `wayBack` below.
  expect(await mailedLink(email)).not.toBe(wayBack);
  await auth('user', { email: 'thief-4@example.com' }, thief, 'PUT');
  const unfollowed = await mailedLink('thief-4@example.com');

  // His own way leads back before the owner's is followed, and ends with it.
  expect(await follow(thiefsWayBack, 'thief’s third')).toContain('yours again');
  expect((await logIn('thief-1@example.com', 'thief’s third')).status).toBe(200);
  expect(await openPage(wayBack, { password: 'mine again', repeated: 'other' })).toContain(
    'Passwords do not match.',
  );
  expect(await follow(wayBack, 'mine again')).toContain('The account is yours again');
  // Success ends every link to the account at once: the one just used, the newer one to the same
  // address, the thief's way back and the move he never finished.
  for (const link of [wayBack, await mailedLink(email), thiefsWayBack, unfollowed]) {
    expect(await follow(link, 'mine again')).toContain('no longer works');
  }
  expect((await refresh(backend, thief)).status).toBe(400);
  expect((await logIn('thief-1@example.com', 'mine again')).status).toBe(400);
  expect((await logIn(email, 'mine again')).body.user.id).toBe(phone.user.id);
});

test('what a thief has got of others, or given to them, ends when the account comes back', async () => {
  const [owner, worker, thief] = await Promise.all(
    ['shop@example.com', 'worker@example.com', 'burglar@example.com'].map((email) =>
      signUp(backend, email),
    ),
  );
  const members = async (session: Session, body: object) =>
    (await send(backend, '/functions/v1/members', { method: 'POST', body, session })).body;
  const join = async (boss: Session, member: Session) => {
    await inviteTo(boss, member.user.email);
    expect(await members(member, { action: 'accept', owner_uid: boss.user.id })).toEqual({
      live: true,
    });
  };
  await join(owner!, worker!);
  // The same session goes on after the move, so what `owner` does from here on stands for the
  // thief's doings in the owner's account.
  await move(owner!, 'shop-moved@example.com', 'correct horse');
  await join(owner!, thief!);
  await inviteTo(owner!, 'burglar-2@example.com');
  const trap = await signUp(backend, 'trap@example.com');
  await inviteTo(trap, 'shop-moved@example.com');
  // Now the moved account is also a member of somebody else's business, which has to end with its
  // return as well.
  await members(owner!, { action: 'accept', owner_uid: trap.user.id });

  await follow(await mailedLink('shop@example.com'), 'mine again');
  const back = (await logIn('shop@example.com', 'mine again')).body as Session;
  expect(back.user.app_metadata).not.toHaveProperty('sup_owner');
  const { roster } = await members(back, { action: 'roster' });
  // The worker joined before the move and stays; the burglar joined after it and is gone.
  expect(roster.map((person: { email: string }) => person.email)).toEqual(['worker@example.com']);
});

test('whoever moves their own login can move it back, and loses the old address after two weeks', async () => {
  const ways = async (email: string) =>
    (await allMail(backend.database.query)).filter(
      ({ to, subject }) => to === email && subject.includes('has moved'),
    ).length;
  const session = await signUp(backend, 'here@example.com');
  const own = (to: string) => move(session, to, 'correct horse');
  await own('there@example.com');
  const wayBack = await mailedLink('here@example.com');
  // Going back by an ordinary move makes the mailed way back pointless, so that link ends. The
  // address left this time gets no such mail, or the count below would be 1.
  await own('here@example.com');
  expect(await openPage(wayBack)).toContain('no longer works');
  expect(await ways('there@example.com')).toBe(0);

  await own('there@example.com');
  // Takes the whole two weeks off the period, so it is over at once.
  await backend.database.query(
    `update auth.former_addresses set kept_until = kept_until - interval '14 days'`,
  );
  const expired = await mailedLink('here@example.com');
  expect(await follow(expired, 'too late')).toContain('no longer works');
  await auth('recover', { email: 'here@example.com' });
  // Two moves have left this address, hence two mails. The request just before must not add a
  // third once the period is over.
  expect(await ways('here@example.com')).toBe(2);
  expect(await signUp(backend, 'here@example.com')).toHaveProperty('access_token');
  expect(await own('elsewhere@example.com')).toContain('Email address confirmed');
  // The same address got no mail when its owner returned to an earlier one. Moving on to a wholly
  // new address does send it.
  expect(await ways('there@example.com')).toBe(1);
});

test('an employee who gets the boss’s old mailbox isn’t led to the boss’s account', async () => {
  const boss = await signUp(backend, 'office@example.com');
  await move(boss, 'boss-from-now-on@example.com', 'correct horse');
  const body = { action: 'invite', email: 'office@example.com', role: 'office' };
  const path = '/functions/v1/members';
  const refused = await send(backend, path, { method: 'POST', body, session: boss });
  expect(refused).toMatchObject({
    status: 409,
    body: { error: expect.stringContaining('14 days') },
  });
  expect(await openPage(await mailedLink('office@example.com'))).toContain('mailbox before you');

  // Whoever takes it all the same doesn't do so in silence.
  await follow(await mailedLink('office@example.com'), 'employee’s');
  // The first entry is the newest mail, and it must go to the address that the account had until a
  // moment ago.
  const [newest] = await allMail(backend.database.query);
  expect(newest).toMatchObject({ to: 'boss-from-now-on@example.com' });
  expect(newest!.subject).toContain('is back at an earlier email address');
});

test('a stranger whose address somebody had mistyped gets nothing', async () => {
  // Signed up while no confirmation was needed, so nobody has ever shown that they read mail at
  // this address. Leaving it must neither send mail there nor keep it from others.
  const session = await signUp(backend, 'mistypd@example.com');
  backend.settings.confirmSignUps = true;
  await move(session, 'mistyped@example.com', 'correct horse');
  const mails = await allMail(backend.database.query);
  expect(mails.map(({ to }) => to)).not.toContain('mistypd@example.com');
  expect(
    (await auth('signup', { email: 'mistypd@example.com', password: 'a stranger’s' })).body
      .identities,
  ).toHaveLength(1);
});
