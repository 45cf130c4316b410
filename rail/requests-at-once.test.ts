/*
 * Sends overlapping requests to one backend and one rail, then checks the answers and what is left
 * in the tables. Requests are made to meet in two ways: many are started together through
 * Promise.all, or a test holds a database transaction open, starts a request against it and
 * commits a moment later. The tests share both servers and the owner, so addresses, rosters and
 * limits used up in one test count in the next. At the end neither database may have counted a
 * deadlock.
 */
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { keepAddress } from '../backend/auth/former-addresses';
import { hashPassword } from '../backend/auth/passwords';
import { type RunningBackend, startBackend } from '../backend/server';
import { send, type Session, signUp } from '../backend/client-for-tests';
import { type RunningRail, startRail } from './rail-server';

/** What must hold when requests don't wait for each other, as on a PostgreSQL server. */

let backend: RunningBackend;
let rail: RunningRail;
let owner: Session;

beforeAll(async () => {
  backend = await startBackend();
  // Twenty scans have to run into the daily limit, so it is set to 5. Invites get room instead:
  // one test asks for twenty links at once, which is as many as the default allows in an hour.
  rail = await startRail(backend, { scansPerDay: 5, invitesPerHour: 100 });
  owner = await signUp(backend, 'owner@example.com');
});

afterAll(async () => {
  // Who waits in a circle is let go after a second, and nobody would notice but the people who wait.
  for (const { database } of [backend, rail]) {
    // PostgreSQL counts deadlocks for the whole database, so a failure here may come from
    // whichever test ran before. The counter has to be read while the databases are still open.
    const [found] = await database.query<{ deadlocks: number }>(
      'select deadlocks from pg_stat_database where datname = current_database()',
    );
    expect(found).toEqual({ deadlocks: 0 });
  }
  await rail.close();
  await backend.close();
});

/**
 * All the work is started before any of it is awaited. The results stand in the order of the
 * index, not in the order in which they finished, and one rejection rejects the whole.
 */
function times<T>(count: number, work: (index: number) => Promise<T>): Promise<T[]> {
  return Promise.all(Array.from({ length: count }, (_, index) => work(index)));
}

/**
 * A refusal doesn't throw here: callers get its status and have to look at it themselves.
 */
async function call(name: string, body: object) {
  const response = await fetch(`${rail.address}/functions/v1/${name}`, {
    method: 'POST',
    body: JSON.stringify(body),
  });
  return { status: response.status, body: await response.json() };
}

function members(session: Session, action: string, fields: object = {}) {
  const body = { action, ...fields };
  return send(backend, '/functions/v1/members', { method: 'POST', body, session });
}

/**
 * The member's id is looked up in the roster by address, as the answer to the invite isn't used.
 * If the address isn't listed, find gives undefined and the test fails here. Callers sign the
 * person up first.
 */
async function invitationOf(session: Session, email: string): Promise<string> {
  await members(session, 'invite', { email, role: 'office' });
  const { body } = await members(session, 'roster');
  return body.roster.find((person: { email: string }) => person.email === email).member_uid;
}

/** A crew phone's end of a new connection, and the business's. */
async function connect() {
  // Issuing the link gives the business its token and a code; confirming the code gives the phone
  // another token and names the connection. Both ends share the connection_id, and the token tells
  // them apart.
  const { access_token } = owner;
  const { body: invite } = await call('issue-link', { access_token, kind: 'employee' });
  const { body } = await call('confirm-connection', { code: invite.code });
  const { connection_id } = body;
  return {
    phone: { connection_id, token: body.your_token },
    business: { connection_id, token: invite.tok },
  };
}

/** Reads on from where it stood until nobody writes any more, and answers all that came. */
async function readAlong<T>(
  next: (cursor: string) => Promise<{ rows: T[]; cursor: string }>,
  writing: Promise<unknown>,
): Promise<T[]> {
  const seen: T[] = [];
  let cursor = '';
  let isOver = false;
  const end = writing.finally(() => (isOver = true));
  for (;;) {
    // This has to be noted before the page is asked for. If the last row is written after the
    // query ran but before its answer arrives, isOver is already true while the page is empty, and
    // stopping then would miss that row.
    const isLast = isOver;
    const page = await next(cursor);
    seen.push(...page.rows);
    cursor = page.cursor;
    // Only an empty page that was asked for after the writing had ended proves that nothing is
    // left. A row that changed in between can come more than once, so callers compare sets where
    // rows get updated.
    if (isLast && page.rows.length === 0) break;
  }
  await end;
  return seen;
}

const DEVICES = 20;
const ROUNDS = 8;

test('of what twenty devices upload at once no reader misses a row', async () => {
  const upload = (table: string, rows: object[]) =>
    send(backend, `/rest/v1/${table}`, {
      method: 'POST',
      session: owner,
      headers: { Prefer: 'resolution=merge-duplicates' },
      body: rows.map((row) => ({ user_id: owner.user.id, ...row })),
    });
  const work = async (device: number) => {
    const statuses: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      // What is new stands first: it would wait unseen while others change the same things.
      const shared = Array.from({ length: 5 }, (_, at) => `shared-${(at * (device + 1)) % 5}`);
      const ids = [`${device}-${round}`, ...new Set(shared)];
      const records = ids.map((id) => {
        const payload = { id, _u: 1 + round, [`device-${device}`]: round };
        return { type: 'jobs', record_id: id, payload, deleted: false };
      });
      // Five devices write the same link in each round: 1, 5, 9, 13 and 17 all arrive at 1-0 in
      // round 0, each with a token of its own.
      const doc = `${device % 4}-${round}`;
      const link = { id: `${owner.user.id}_${doc}`, quote_id: doc, token: `${device}/${doc}` };
      const answers = await Promise.all([
        upload('vlm_records', records),
        upload('vlm_approvals', [{ ...link, status: 'pending' }]),
      ]);
      statuses.push(...answers.map(({ status }) => status));
    }
    return statuses;
  };
  const reader = (table: string, id: string, time: string) => async (cursor: string) => {
    // The time is encoded because a plus sign in its offset would otherwise be read as a space.
    // Since gt leaves out equal times, two rows with the same time on either side of a page's end
    // would cost the reader one of them.
    const after = cursor && `&${time}=gt.${encodeURIComponent(cursor)}`;
    const order = `order=${time}.asc&limit=50${after}`;
    const { body } = await send(backend, `/rest/v1/${table}?${order}`, { session: owner });
    const rows = body as Record<string, string>[];
    // An empty page keeps the cursor where it was, so the next request asks for the same stretch
    // again.
    return { rows: rows.map((row) => row[id]), cursor: rows.at(-1)?.[time] ?? cursor };
  };
  const writing = times(DEVICES, work);
  // The readers start while the devices are still uploading, and all of them watch the same
  // promise to learn when the writing is over.
  const [statuses, links, ...readings] = await Promise.all([
    writing,
    readAlong(reader('vlm_approvals', 'quote_id', 'changed_at'), writing),
    ...Array.from({ length: 4 }, () =>
      readAlong(reader('vlm_records', 'record_id', 'server_updated_at'), writing),
    ),
  ]);
  expect(new Set(statuses.flat())).toEqual(new Set([201]));
  // Four link names in each of 8 rounds make 32, however many devices wrote each of them.
  expect(new Set(links).size).toBe(4 * ROUNDS);
  // Five shared records and one for each device and round: 5 + 20 × 8 = 165, which each of the
  // four readers must have seen.
  for (const seen of readings) expect(new Set(seen).size).toBe(5 + DEVICES * ROUNDS);
});

test('of what is said over a connection at once neither end misses an event', async () => {
  const { phone, business } = await connect();
  // Each device waits for one event to be taken before it sends the next, so up to twenty are on
  // their way at a time.
  const writing = times(DEVICES, async (device) => {
    for (let round = 0; round < ROUNDS; round++) {
      const client_event_id = `${device}-${round}`;
      await call('push-event', { ...phone, type: 'msg.sent', payload: {}, client_event_id });
    }
  });
  const seen = await readAlong(async (cursor) => {
    const { body } = await call('pull-events', { ...business, after: Number(cursor), limit: 20 });
    return { rows: body.events as { seq: number }[], cursor: String(body.next_cursor) };
  }, writing);
  const places = seen.map(({ seq }) => seq);
  // The list is compared with its own sorted and deduplicated copy, so both a repeated place and
  // one that came out of order fail. The length below then shows that none of the 160 is missing.
  expect(places).toEqual([...new Set(places)].toSorted((a, b) => a - b));
  expect(places).toHaveLength(DEVICES * ROUNDS);
});

test('each crew member who is invited gets a place and a code of their own', async () => {
  const { access_token } = owner;
  const invites = await times(DEVICES, () =>
    call('issue-link', { access_token, kind: 'employee' }),
  );
  for (const field of ['employee_id', 'code']) {
    // Refused calls would show here as well: they lack the field, and all their undefined values
    // count as one in the Set.
    expect(new Set(invites.map(({ body }) => body[field])).size).toBe(DEVICES);
  }
});

test('a crew phone has no more read than it may', async () => {
  const { phone } = await connect();
  const scans = await times(DEVICES, () => call('scan-receipt', phone));
  // The calls carry nothing but the connection and its token, so it doesn't matter whether a scan
  // succeeds. What counts is that exactly five get past the limit; if calls counted the earlier
  // scans without waiting for each other, more could.
  expect(scans.filter(({ status }) => status !== 429)).toHaveLength(5);
});

test('whoever signs up while they are invited hears of it', async () => {
  const { query, transaction } = backend.database;
  let inviting: Promise<unknown>;
  // Inside this callback signUp is the transaction's own query and hides the imported helper. The
  // invitation goes through the outer query instead, so it runs outside this transaction.
  await transaction(async (signUp) => {
    await signUp(
      `insert into auth.users (email, encrypted_password) values ('new@example.com', '')`,
    );
    inviting = query(
      `insert into business_invitations (owner_uid, email, display_name, role)
       values ($1, 'new@example.com', '', 'office')`,
      [owner.user.id],
    );
    // The invitation may have to wait until this transaction commits, and awaiting it alone would
    // then never end. The pause gives it time to get that far, and it is awaited in full after the
    // commit.
    await Promise.race([inviting, pause(200)]);
  });
  await inviting!;
  const offers = await query(`select status from business_members where owner_uid = $1`, [
    owner.user.id,
  ]);
  expect(offers).toEqual([{ status: 'pending' }]);
  // A later test expects this owner's roster to be empty.
  await query('delete from business_invitations');
});

test('whoever signs up while their invitation is taken back has an account all the same', async () => {
  const email = 'late@example.com';
  await members(owner, 'invite', { email, role: 'office' });
  let signingUp: Promise<Session>;
  await backend.database.transaction(async (query) => {
    await query('delete from business_invitations where email = $1', [email]);
    // Until the transaction commits, others still see the invitation that it has deleted. The
    // sign-up therefore starts out with an invitation that is gone by the time it finishes, and
    // must not fail over it.
    signingUp = signUp(backend, email);
    await Promise.race([signingUp, pause(500)]);
  });
  expect((await signingUp!).user.email).toBe(email);
});

test('whoever accepts while the owner takes the invitation back is out', async () => {
  const outcomes = await times(10, async (index) => {
    const email = `taken-back-${index}@example.com`;
    const person = await signUp(backend, email);
    const member_uid = await invitationOf(owner, email);
    // Which of the two comes first is left to chance, over ten people. Only the owner's answer is
    // checked, since accepting may rightly succeed for a moment or be refused; the empty roster at
    // the end holds for both orders.
    const [taken] = await Promise.all([
      members(owner, 'revoke', { member_uid }),
      members(person, 'accept', { owner_uid: owner.user.id }),
    ]);
    return taken.body;
  });
  for (const outcome of outcomes) expect(outcome).toEqual({ ok: true });
  expect((await members(owner, 'roster')).body.roster).toEqual([]);
});

// Some of these people end up as members of the shared owner, so the test above, which expects an
// empty roster, has to run before this one.
test('of two businesses that somebody accepts at once one is refused', async () => {
  const other = await signUp(backend, 'other@example.com');
  const outcomes = await times(10, async (index) => {
    const email = `wanted-${index}@example.com`;
    const person = await signUp(backend, email);
    await Promise.all([owner, other].map((business) => invitationOf(business, email)));
    const answers = await Promise.all(
      [owner, other].map(({ user }) => members(person, 'accept', { owner_uid: user.id })),
    );
    // Either business may win, so the statuses are sorted before they are compared.
    return answers.map(({ status }) => status).toSorted();
  });
  for (const outcome of outcomes) expect(outcome).toEqual([200, 409]);
});

test('an account is deleted while its devices go on uploading', async () => {
  const leaving = await signUp(backend, 'leaving@example.com');
  const upload = (device: number) => {
    const ids = ['shared', `${device}`];
    const rows = ids.map((id) => ({ record_id: id, payload: { id, _u: device } }));
    return send(backend, '/rest/v1/vlm_records', {
      method: 'POST',
      session: leaving,
      headers: { Prefer: 'resolution=merge-duplicates' },
      body: rows.map((row) => ({ user_id: leaving.user.id, type: 'jobs', ...row })),
    });
  };
  // The account holds rows before the race begins, so the deletion has something to remove even if
  // it comes before all the other uploads.
  await upload(0);
  // The uploads' statuses are left unchecked, because those that arrive after the deletion may be
  // refused.
  const [deleted] = await Promise.all([
    send(backend, '/functions/v1/delete-account', { method: 'POST', body: {}, session: leaving }),
    times(DEVICES, upload),
  ]);
  expect(deleted.body).toEqual({ deleted: true });
  // A select without columns still gives one empty object for each row, so an empty list means
  // that no row is left.
  const left = await backend.database.query('select from vlm_records where user_id = $1', [
    leaving.user.id,
  ]);
  expect(left).toEqual([]);
});

const auth = (path: string, body: object) =>
  send(backend, `/auth/v1/${path}`, { method: 'POST', body });

test('an old password is no good from the moment that it changes', async () => {
  const { email } = (await signUp(backend, 'renewed@example.com')).user;
  const hash = await hashPassword('another one');
  let loggingIn: ReturnType<typeof auth>;
  await backend.database.transaction(async (query) => {
    await query('update auth.users set encrypted_password = $2 where email = $1', [email, hash]);
    // The login starts while the new hash is written but not committed, so a plain read still
    // finds the old one. It must be refused all the same, since the change is in force by the time
    // it is answered.
    loggingIn = auth('token?grant_type=password', { email, password: 'correct horse' });
    await Promise.race([loggingIn, pause(500)]);
  });
  expect((await loggingIn!).status).toBe(400);
});

test('a forgotten password that is pressed for again and again sends one mail', async () => {
  const { email } = (await signUp(backend, 'forgot@example.com')).user;
  await times(5, () => auth('recover', { email }));
  const { body: mails } = await send(backend, '/mail.json');
  // The list holds everybody's mails, hence the filter. It counts each mail to this address,
  // whatever it is about.
  expect(mails.filter(({ to }: { to: string }) => to === email)).toHaveLength(1);
});

test('a phone that changes the password while its owner resets it is signed out', async () => {
  // The waits let the phone's change arrive at different moments of the reset. Each round has an
  // address of its own, so that find can't pick up a mail from an earlier one.
  for (const wait of [0, 20, 40, 60]) {
    const email = `reset-${wait}@example.com`;
    const phone = await signUp(backend, email);
    await auth('recover', { email });
    const { body: mails } = await send(backend, '/mail.json');
    const { html } = mails.find(({ to }: { to: string }) => to === email);
    const body = new URLSearchParams({ password: 'new password', repeated: 'new password' });
    const change = { method: 'PUT', body: { password: 'the thief’s' }, session: phone };
    await Promise.all([
      fetch(/href="([^"]+)"/.exec(html)![1]!, { method: 'POST', body }),
      pause(wait).then(() => send(backend, '/auth/v1/user', change)),
      // Each mail that is asked for holds the account, too.
      ...[0, 1, 2].map((at) => pause(wait + at * 15).then(() => auth('recover', { email }))),
    ]);
    const logIn = (password: string) => auth('token?grant_type=password', { email, password });
    // This holds for either order: a change that comes before the reset is overwritten by it, and
    // one that comes after must find its session ended.
    expect((await logIn('the thief’s')).status).toBe(400);
    expect((await logIn('new password')).status).toBe(200);
  }
});

test('whoever waits for an address that an account is leaving doesn’t get it', async () => {
  const person = (await signUp(backend, 'leaving-it@example.com')).user;
  let signingUp: ReturnType<typeof auth>;
  await backend.database.transaction(async (query) => {
    // The old address is noted as kept and given up in one transaction. The sign-up for it begins
    // in between, when neither step can be seen from outside.
    await keepAddress(query, person);
    await query(`update auth.users set email = 'thief@example.com' where id = $1`, [person.id]);
    signingUp = auth('signup', { email: person.email, password: 'the thief’s' });
    await Promise.race([signingUp, pause(500)]);
  });
  // The sign-up gets an answer, but one without identities, which means that no account was made
  // for it.
  expect((await signingUp!).body.identities).toEqual([]);
});

test('of an owner and a thief who take an account back at once the owner has it', async () => {
  const follow = async (to: string, password: string) => {
    const { body: mails } = await send(backend, '/mail.json');
    const links = mails
      .filter((mail: { to: string }) => mail.to === to)
      .map(({ html }: { html: string }) => /http[^"]+token=[^"]+/.exec(html)?.[0]);
    // Takes the first link with a token among the mails to this address, skips mails that hold
    // none, and sends the form behind it with the password entered twice.
    const body = new URLSearchParams({ password, repeated: password });
    await fetch(links.find(Boolean), { method: 'POST', body });
  };
  const owners = await times(10, async (index) => {
    const emails = ['own', 'thief', 'next', 'friend'].map((who) => `${who}-${index}@example.com`);
    const [own, thiefs, next, friend] = emails as [string, string, string, string];
    const phone = await signUp(backend, own);
    await signUp(backend, friend);
    // The account moves from its own address to the thief's and then to the next, and each move is
    // confirmed from the mail to the new address. Two former addresses are left that can ask for
    // it back.
    for (const email of [thiefs, next]) {
      await send(backend, '/auth/v1/user', { method: 'PUT', body: { email }, session: phone });
      await follow(email, 'correct horse');
    }
    await invitationOf(phone, friend);
    // Both former addresses follow their links at once, while a recovery mail and a repeated
    // invitation work on the same account. These two add further chances for the requests to wait
    // for each other in a circle.
    await Promise.all([
      follow(thiefs, 'the thief’s'),
      follow(own, 'mine again'),
      auth('recover', { email: next }),
      members(phone, 'invite', { email: friend, role: 'office' }),
    ]);
    // The login uses the owner's first address and the password set from there, so 200 means that
    // the owner won, whichever link was followed first.
    return auth('token?grant_type=password', { email: own, password: 'mine again' });
  });
  expect(owners.map(({ status }) => status)).toEqual(owners.map(() => 200));
});
