/*
 * Runs a real backend with a rail on top of it and calls the rail's functions over HTTP, checking
 * which caller gets which status or reason. The servers start once; sessions are kept by name in
 * `people`, and `link` makes a connection whose two ends the tests spread into their requests.
 * Everything is shared, so tests leave traces for those after them: settings stay changed, the
 * supervisor loses their membership and the office its account. A new test that needs one of these
 * belongs before the test that takes it away.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { type RunningBackend, startBackend } from '../backend/server';
import { addMember, send, type Session, signUp } from '../backend/client-for-tests';
import { type RunningRail, startRail } from './rail-server';

let backend: RunningBackend;
let rail: RunningRail;
/**
 * Filled before the first test. The tables of `test.each` are built earlier than that, so they
 * hold names, which `as` looks up when a test runs.
 */
const people: Record<string, Session> = {};

beforeAll(async () => {
  backend = await startBackend();
  // Two scans a day are what makes the third scan in the receipts test go over the limit.
  rail = await startRail(backend, { scansPerDay: 2 });
  // The stranger is signed up like the others but never added to the owner's business, so theirs
  // is a valid session of somebody outside.
  for (const name of ['owner', 'office', 'supervisor', 'stranger']) {
    people[name] = await signUp(backend, `${name}@reed.example`);
  }
  await addMember(backend, people.owner!, people.office!, 'office');
  await addMember(backend, people.owner!, people.supervisor!, 'supervisor');
});

afterAll(async () => {
  await rail.close();
  await backend.close();
});

interface Reply {
  status: number;
  // Every function has replies of its own.
  body: ReturnType<typeof JSON.parse>;
}

/**
 * A refusal doesn't throw, since `fetch` resolves for any status; tests compare the status or
 * `body.reason`. An answer that isn't JSON does reject. `JSON.stringify` drops keys that are
 * undefined, so such a field is missing from the request altogether.
 */
async function call(name: string, body: object, headers?: HeadersInit): Promise<Reply> {
  const response = await fetch(`${rail.address}/functions/v1/${name}`, {
    method: 'POST',
    body: JSON.stringify(body),
    headers,
  });
  return { status: response.status, body: await response.json() };
}

/** The session of a person by name; anything else is sent as it is. */
function as(who: string): { access_token: string } {
  return { access_token: people[who]?.access_token ?? who };
}

/** An end of a connection, as its device holds it. */
interface Link {
  connection_id: string;
  token: string;
}

/**
 * Invites as `who` and accepts at once. A manager proves the invite with its link token, a crew
 * phone with the short code. The owner's token comes with the invite already, the peer's only with
 * the confirmation; both ends share one connection id.
 */
async function link(kind: 'pm' | 'employee', who = 'owner'): Promise<{ owner: Link; peer: Link }> {
  const { body: invite } = await call('issue-link', { ...as(who), name: 'Reed & Sons', kind });
  const proof = kind === 'pm' ? { link_token: invite.link_token } : { code: invite.code };
  const { body } = await call('confirm-connection', { ...proof, party: { id: 'dev_1' } });
  return {
    owner: { connection_id: body.connection_id, token: invite.tok },
    peer: { connection_id: body.connection_id, token: body.your_token },
  };
}

/**
 * The id defaults to the type, so two calls with the same type are one event sent twice. Pass an
 * id wherever events of one type have to count separately.
 */
function event(type: string, id = type): object {
  return { type, payload: {}, client_event_id: id };
}

/**
 * Everything from the beginning. Spread it before a cursor of your own, as the later `after` wins.
 */
const page = { after: 0, limit: 100 };

test.each([
  ['owner', 'employee', 200],
  ['office', 'employee', 200],
  ['supervisor', 'employee', 'supervisor_refused'],
  ['supervisor', 'pm', 'supervisor_refused'],
  ['a forged token', 'employee', 'session_invalid'],
  ['', 'pm', 'session_invalid'],
])('%s asking for an invite (%s): %s', async (who, kind, expected) => {
  const { status, body } = await call('issue-link', { ...as(who), kind });
  // A refusal is known by its reason and a success, which has none, by its status; that is why the
  // table mixes words and numbers.
  expect(body.reason ?? status).toBe(expected);
});

test.each([
  ['owner', 200],
  ['office', 200],
  ['supervisor', 'supervisor_refused'],
  ['stranger', 'not_live_office'],
  ['', 'session_invalid'],
])('%s with the business’s token ending a crew connection: %s', async (who, expected) => {
  const { owner, peer } = await link('employee');
  // For the empty name nothing is spread, so the request has no `access_token` at all: the
  // business's token alone doesn't end a connection from this end.
  const { status, body } = await call('revoke-connection', { ...owner, ...(who && as(who)) });
  expect(body.reason ?? status).toBe(expected);
  const isOver = expected === 200;
  // The answer alone isn't enough: a refused attempt must leave both ends working, and a
  // successful one must shut out both.
  expect((await call('push-event', { ...peer, ...event('job.done') })).status).toBe(
    isOver ? 403 : 200,
  );
  expect((await call('pull-events', { ...owner, ...page })).status).toBe(isOver ? 403 : 200);
});

test('a crew phone leaves with its token alone, and what it had sent is still read', async () => {
  const { owner, peer } = await link('employee');
  await call('push-event', { ...peer, ...event('time.stopped') });
  // The calls run one after the other, so the second finds the connection already ended and must
  // still succeed: a phone that missed the first answer can ask again.
  const left = [await call('revoke-connection', peer), await call('revoke-connection', peer)];
  expect(left.map(({ status }) => status)).toEqual([200, 200]);
  expect((await call('pull-events', { ...peer, ...page })).status).toBe(403);
  const { body } = await call('pull-events', { ...owner, ...page });
  expect(body.events).toMatchObject([{ type: 'time.stopped' }]);
  // The owner is refused only once the cursor has passed the last event that was waiting.
  const rest = await call('pull-events', { ...owner, ...page, after: body.next_cursor });
  expect(rest.status).toBe(403);
});

test.each(['push-event', 'pull-events', 'register-push', 'scan-receipt', 'revoke-connection'])(
  '%s needs a token of that very connection',
  async (name) => {
    const [one, other] = [await link('pm'), await link('employee')];
    // Carries the fields of all five functions at once, so that the token is what each of them
    // refuses.
    const request = { ...event('job.done'), ...page, push_token: 'p' };
    // The first two are valid tokens of the same business, but of another connection. The
    // undefined one is left out of the request.
    for (const token of [other.peer.token, other.owner.token, '', undefined]) {
      const { connection_id } = one.owner;
      expect((await call(name, { ...request, connection_id, token })).status).toBe(401);
    }
  },
);

test('each end hears the other one only, in order, and every event once', async () => {
  const { owner, peer } = await link('employee');
  // Four requests but three events, as `a` is repeated. Pages of two then bring two and one.
  for (const id of ['a', 'b', 'a', 'c']) await call('push-event', { ...peer, ...event('x', id) });
  const own = await call('push-event', { ...owner, ...event('job.assigned') });
  const repeated = await call('push-event', { ...owner, ...event('job.assigned') });
  expect(repeated.body.seq).toBe(own.body.seq);

  const first = await call('pull-events', { ...owner, after: 0, limit: 2 });
  expect(first.body).toMatchObject({ has_more: true, peer_seq: 0 });
  const second = await call('pull-events', { ...owner, after: first.body.next_cursor, limit: 2 });
  expect(second.body.has_more).toBe(false);
  const seqs = [first, second].flatMap(({ body }) =>
    body.events.map(({ seq }: Reply['body']) => seq),
  );
  expect(seqs).toHaveLength(3);
  // Without the comparison, numbers would be sorted as text, with 10 before 9.
  expect(seqs).toEqual(seqs.toSorted((one, other) => one - other));

  const { body } = await call('pull-events', { ...peer, ...page });
  expect(body.events.map(({ type }: Reply['body']) => type)).toEqual(['job.assigned']);
  // Asking from the cursor onwards shows that the events up to it have arrived; the owner then
  // sees that as `peer_seq`, which was 0 before the peer had pulled.
  await call('pull-events', { ...peer, ...page, after: body.next_cursor });
  const heard = await call('pull-events', { ...owner, ...page });
  expect(heard.body.peer_seq).toBeGreaterThanOrEqual(own.body.seq);
});

test('a code works once, and again only for whoever lost the answer', async () => {
  const { body: invite } = await call('issue-link', { ...as('owner'), kind: 'employee' });
  const resolve = () => call('resolve-connection', { jti: invite.jti, token: invite.tok });
  expect((await resolve()).body).toMatchObject({ ok: false, reason: 'pending' });
  const join = () => call('confirm-connection', { code: invite.code, party: { id: 'dev_1' } });
  await join();
  // The second answer is the one used from here on, so the repeat has to bring a token that works.
  const { body: joined } = await join();
  const { connection_id, your_token: token, employee_id } = joined;
  expect((await resolve()).body).toMatchObject({ connection_id, employee_id, kind: 'employee' });
  expect((await call('pull-events', { connection_id, token, ...page })).status).toBe(200);
  // The token has been used in a pull by now, so its answer can't have been lost.
  expect((await join()).body.reason).toBe('replay');
});

test('a code that is taken back joins nobody, and whoever had joined stays', async () => {
  for (const isFollowed of [false, true]) {
    const { body: invite } = await call('issue-link', { ...as('owner'), kind: 'employee' });
    const join = () => call('confirm-connection', { code: invite.code, party: {} });
    if (isFollowed) await join();
    const question = { jti: invite.jti, token: invite.tok, take_back: true };
    const { body: answer } = await call('resolve-connection', question);
    // Taking back comes too late for a code that was followed: the owner gets the connection
    // instead.
    expect(answer).toMatchObject(
      isFollowed ? { kind: 'employee' } : { ok: false, reason: 'pending' },
    );
    // Its phone may not have heard yet that it has joined.
    expect((await join()).body.reason).toBe(isFollowed ? undefined : 'bad_code');
  }
});

test('codes expire and can’t be guessed, which keeps nobody else from joining', async () => {
  const { body: invite } = await call('issue-link', { ...as('owner'), kind: 'employee' });
  // Callers are told apart by this header from here on, so each `join` can pose as a different
  // address.
  backend.settings.callerHeader = 'x-real-ip';
  const join = async (code: string, address = '203.0.113.1') =>
    (await call('confirm-connection', { code, party: {} }, { 'X-Real-IP': address })).body.reason;
  // This ends every invite so far; the stranger's is issued afterwards and stays valid.
  await rail.database.query(`update invites set expires_at = now() - interval '1 second'`);
  expect(await join(invite.code)).toBe('bad_code');
  const resolved = await call('resolve-connection', { jti: invite.jti, token: invite.tok });
  expect(resolved.status).toBe(410);

  // Codes of a business of their own don't help whoever guesses.
  const { body: own } = await call('issue-link', { ...as('stranger'), kind: 'employee' });
  const tries = [];
  for (let number = 0; number < 12; number++) {
    tries.push(await join(`00000${number}`));
    // Good codes in between must not wipe out the count of wrong ones from the same address.
    if (number < 5) expect(await join(own.code)).toBeUndefined();
  }
  expect(tries.at(-1)).toBe('rate_limited');
  // The same code still works from another address: the limit holds for the guesser alone.
  expect(await join(own.code, '198.51.100.7')).toBeUndefined();
});

test('a crew member’s receipts are read on the business’s allowance, so many a day', async () => {
  const { peer } = await link('employee');
  const image_b64 = Buffer.from('sample-receipt: hardware').toString('base64');
  const scan = () => call('scan-receipt', { ...peer, image_b64, mime: 'image/jpeg' });
  expect((await scan()).body).toMatchObject({ total: 86.35, shop: 'Harbour Hardware', gst: '10' });
  backend.settings.aiMonthlyTokens = 0;
  expect((await scan()).body.reason).toBe('cap_reached');
  // The allowance is still zero, yet the day's limit answers: it is checked first, and the scan
  // refused for the allowance counted as the second of two.
  expect((await scan()).body.reason).toBe('rate_limited_day');
  const { peer: manager } = await link('pm');
  expect((await call('scan-receipt', { ...manager, image_b64 })).body.reason).toBe('no_crew_phone');
});

test('a long wait comes in pages that a poor signal can carry', async () => {
  const { owner, peer } = await link('employee');
  for (const id of ['a', 'b', 'c']) {
    const payload = { photo: 'x'.repeat(id === 'b' ? 2_000_000 : 400_000) };
    await call('push-event', { ...owner, type: 'job.assigned', payload, client_event_id: id });
  }
  const pages = [];
  // Goes on from each page's cursor until nothing is left.
  for (let after = 0, isMore = true; isMore;) {
    const { body } = await call('pull-events', { ...peer, after, limit: 100 });
    pages.push(body.events.length);
    [after, isMore] = [body.next_cursor, body.has_more];
  }
  // Far fewer than the 100 allowed, so size divides them: 400,000 and 2,000,000 characters don't
  // share a page. The big one still arrives, alone, instead of blocking those behind it.
  expect(pages).toEqual([1, 1, 1]);
});

test('whoever loses their access to the business loses its ends of the rail', async () => {
  const { owner, peer } = await link('employee');
  const { body: invite } = await call('issue-link', { ...as('owner'), kind: 'employee' });
  // The rail doesn't write these records, so the test stores them as a device would, the token
  // under `token` or `tok` by type.
  const records = [
    { type: 'rail_conn', payload: { id: owner.connection_id, token: owner.token, _u: 1 } },
    { type: 'rail_pend', payload: { id: invite.jti, tok: invite.tok, _u: 1 } },
  ];
  const user_id = people.owner!.user.id;
  const rows = records.map((row) => ({
    ...row,
    user_id,
    record_id: row.payload.id,
    deleted: false,
  }));
  const path = '/rest/v1/vlm_records';
  await send(backend, path, { method: 'POST', body: rows, session: people.owner });
  const revoke = () =>
    send(backend, '/functions/v1/members', {
      method: 'POST',
      body: { action: 'revoke', member_uid: people.supervisor!.user.id },
      session: people.owner,
    });
  // The database goes away when the rail knows the new tokens and the business doesn't.
  await backend.database.query(
    `create function refuse() returns trigger language plpgsql as $$ begin raise 'gone'; end $$`,
  );
  await backend.database.query(
    'create trigger refuse before update on vlm_records for each row execute function refuse()',
  );
  // Silences just the one error that the failure below is expected to log.
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  expect((await revoke()).status).toBe(500);
  await backend.database.query('drop trigger refuse on vlm_records');
  // `renewTokens` derives a token from the record's id and its old token, so the second attempt
  // arrives at the one the rail may already have and accepts it there.
  expect((await revoke()).status).toBe(200);

  for (const name of ['pull-events', 'push-event']) {
    const { status } = await call(name, { ...owner, ...page, ...event('message.sent') });
    // The name is compared too, so that a failure tells which function it was.
    expect([name, status]).toEqual([name, 401]);
  }
  const { body: stored } = await send(backend, `${path}?order=type`, { session: people.owner });
  // Relies on the order by type: `rail_conn` comes before `rail_pend`.
  const [renewed, pending] = stored.map(({ payload }: Reply['body']) => payload);
  const { connection_id } = owner;
  expect((await call('pull-events', { connection_id, token: renewed.token })).status).toBe(200);
  // Only the business's end is renewed; the crew phone keeps its token.
  expect((await call('pull-events', { ...peer, ...page })).status).toBe(200);
  const resolve = (token: string) => call('resolve-connection', { jti: invite.jti, token });
  expect((await resolve(invite.tok)).status).toBe(404);
  expect((await resolve(pending.tok)).body.reason).toBe('pending');

  // Also whoever ends their login themselves.
  await send(backend, '/functions/v1/delete-account', {
    method: 'POST',
    body: {},
    session: people.office,
  });
  // The token that has just been renewed is out of date again, as the office had access to it.
  expect((await call('pull-events', { connection_id, token: renewed.token })).status).toBe(401);
});

test('with an account goes what the rail knows of its business', async () => {
  const leaver = await signUp(backend, 'leaver@reed.example');
  // `link` finds sessions by name in `people`.
  people.leaver = leaver;
  const { owner, peer } = await link('employee', 'leaver');
  await call('push-event', { ...peer, ...event('message.sent') });
  const path = '/functions/v1/delete-account';
  await send(backend, path, { method: 'POST', body: {}, session: leaver });
  expect((await call('pull-events', { ...peer, ...page })).status).toBe(403);
  expect((await call('pull-events', { ...owner, ...page })).status).toBe(403);
  const [left] = await rail.database.query(
    `select (select count(*)::int from events where connection_id = $1) as events, owner_name, profile
     from connections join invites using (jti) where id = $1`,
    [owner.connection_id],
  );
  // The connection and its invite remain as rows, which is why both ends get 403 and not 401, but
  // the events, name and profile are gone.
  expect(left).toEqual({ events: 0, owner_name: '', profile: {} });
});
