/*
 * Plays through invitations and memberships as the people on both sides see them, then checks what
 * each role may do with people and crew records. Requests go to the members function and, for what
 * the app reads and writes directly, to the tables' own addresses. The tests share one owner, to
 * whose business several of them add members, so they look for their own entries or use a fresh
 * business where the whole roster matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { CrewMember, StoredRecord } from '#core/types';
import { type RunningBackend, startBackend } from '../server';
import { addMember, refresh, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let owner: Session;

beforeAll(async () => {
  backend = await startBackend();
  owner = await signUp(backend, 'owner@example.com');
});

afterAll(() => backend.close());

/**
 * An undefined session stays undefined here, which is how requests from nobody are made.
 */
async function call(session: Session | undefined, action: string, fields: object = {}) {
  const body = { action, ...fields };
  return send(backend, '/functions/v1/members', { method: 'POST', body, session });
}

/** What the app reads at its start to see whether somebody is invited. */
async function membershipsOf(session: Session) {
  const filter = `member_uid=eq.${session.user.id}&status=in.(pending,live)`;
  const address = `/rest/v1/business_members?select=owner_uid,status&${filter}`;
  return (await send(backend, address, { session })).body;
}

const rosterOf = async (session: Session) => (await call(session, 'roster')).body.roster;

test('an invitation waits for its address, is accepted, and ends with the removal', async () => {
  const business = await signUp(backend, 'business@example.com');
  // The address has spaces and capitals on purpose: roster and mail must show it in its plain
  // form, or the later sign-up wouldn't match it.
  const kim = { email: ' Kim@Example.com ', role: 'office', display_name: 'Kim' };
  expect((await call(business, 'invite', kim)).body).toEqual({ invited: true });
  expect(await rosterOf(business)).toMatchObject([
    { email: 'kim@example.com', display_name: 'Kim', role: 'office', status: 'pending' },
  ]);
  const { body: mails } = await send(backend, '/mail.json');
  expect(mails[0]).toMatchObject({ to: 'kim@example.com', replyTo: 'business@example.com' });

  // Kim signs up after being invited. The invitation has waited under the address and appears as a
  // pending membership of the new login.
  const member = await signUp(backend, 'kim@example.com');
  const owner_uid = business.user.id;
  expect(await membershipsOf(member)).toEqual([{ owner_uid, status: 'pending' }]);
  expect((await call(member, 'pending')).body.pending).toEqual([
    { owner_uid, owner_email: 'business@example.com', role: 'office' },
  ]);
  // An invitation alone gives no access: the business enters the login's metadata only after
  // accepting, and is seen there once the session is refreshed.
  expect((await refresh(backend, member)).body.user.app_metadata).not.toHaveProperty('sup_owner');
  // Also for somebody who lost the answer.
  for (const _ of [1, 2]) {
    expect((await call(member, 'accept', { owner_uid })).body).toEqual({ live: true });
  }
  expect((await refresh(backend, member)).body.user.app_metadata).toMatchObject({
    sup_owner: owner_uid,
    sup_role: 'office',
  });
  for (const person of [business, member]) {
    const { addresses } = (await call(person, 'addresses')).body;
    expect(addresses).toEqual(['business@example.com', 'kim@example.com']);
  }
  // The membership has taken the invitation's place, so the same person isn't listed twice.
  const [live, ...others] = await rosterOf(business);
  expect(live).toMatchObject({ member_uid: member.user.id, status: 'live' });
  expect(others).toEqual([]);

  await call(business, 'revoke', { member_uid: member.user.id });
  expect(await rosterOf(business)).toEqual([]);
  expect(await membershipsOf(member)).toEqual([]);
});

test('what was taken back or declined can’t be accepted, and nobody is told of a decline', async () => {
  const lee = await signUp(backend, 'lee@example.com');
  const owner_uid = owner.user.id;
  const invite = () => call(owner, 'invite', { email: 'lee@example.com', role: 'supervisor' });
  await invite();
  // For an invitation the roster's member_uid is the invitation's own id, and revoke takes it as
  // such.
  const [waiting] = await rosterOf(owner);
  // Its id says nothing about who has a login.
  expect(waiting.member_uid).not.toBe(lee.user.id);
  await call(owner, 'revoke', { member_uid: waiting.member_uid });
  expect((await call(lee, 'accept', { owner_uid })).status).toBe(404);

  await invite();
  await call(lee, 'decline', { owner_uid });
  expect((await call(lee, 'accept', { owner_uid })).status).toBe(404);
  // Declining removes the membership on Lee's side alone. The invitation remains, so the owner
  // sees the same as if nobody had answered.
  expect(await rosterOf(owner)).toMatchObject([{ email: 'lee@example.com', status: 'pending' }]);

  // Inviting again after a decline makes the invitation appear for Lee once more, although the
  // owner's entry never went away.
  await invite();
  expect(await membershipsOf(lee)).toMatchObject([{ status: 'pending' }]);
  const other = await signUp(backend, 'other-business@example.com');
  await addMember(backend, other, lee, 'office');
  // Lee now works in another business, and one login can be live in one business at a time, so the
  // answer is 409 although the invitation still stands.
  expect((await call(lee, 'accept', { owner_uid })).status).toBe(409);
});

test('whoever accepts while the owner takes the invitation back has no access', async () => {
  const pat = await signUp(backend, 'pat@example.com');
  const owner_uid = owner.user.id;
  await call(owner, 'invite', { email: 'pat@example.com', role: 'office' });
  // The roster is read before Pat accepts, so the id it holds is the invitation's and not Pat's
  // login.
  const people: { email: string; member_uid: string }[] = await rosterOf(owner);
  const seen = people.find(({ email }) => email === 'pat@example.com');
  // The second time is for a lost answer.
  for (const _ of [1, 2]) await call(pat, 'accept', { owner_uid });
  // The owner's view is out of date by now: the invitation is gone, and its id must still lead to
  // the membership that came from it. Accepting twice must not lose that id, or this would remove
  // nothing and Pat would stay.
  await call(owner, 'revoke', { member_uid: seen!.member_uid });
  expect(await membershipsOf(pat)).toEqual([]);
});

test('only the owner manages people', async () => {
  const [office, supervisor] = [
    await signUp(backend, 'office@example.com'),
    await signUp(backend, 'supervisor@example.com'),
  ];
  await addMember(backend, owner, office, 'office');
  await addMember(backend, owner, supervisor, 'supervisor');
  const max = { email: 'max@example.com' };
  const member_uid = supervisor.user.id;
  // The requests run in this order against one business. The supervisor's removal comes last
  // because the rows before it need that membership. 'toString' exists on every plain object, so
  // it shows that only an action's own name is looked up.
  const requests: [Session | undefined, string, object, number][] = [
    [undefined, 'roster', {}, 401],
    [undefined, 'accept', { owner_uid: owner.user.id }, 401],
    [office, 'roster', {}, 403],
    [office, 'invite', max, 403],
    [office, 'revoke', { member_uid }, 403],
    [supervisor, 'invite', { ...max, role: 'office' }, 403],
    [supervisor, 'accept', { owner_uid: office.user.id }, 409],
    [owner, 'invite', { email: 'max' }, 400],
    [owner, 'invite', { email: 'owner@example.com' }, 400],
    [owner, 'invite', { email: 'office@example.com' }, 409],
    [owner, 'toString', {}, 400],
    [owner, 'invite', max, 200],
    [owner, 'revoke', { member_uid }, 200],
  ];
  for (const [session, action, fields, status] of requests) {
    // Action and fields are compared along with the status so that a failure names the request it
    // belongs to.
    expect([action, fields, (await call(session, action, fields)).status]).toEqual([
      action,
      fields,
      status,
    ]);
  }
});

test('a supervisor writes to the crew, and only the office says who is on it', async () => {
  const [office, supervisor] = [
    await signUp(backend, 'crew-office@example.com'),
    await signUp(backend, 'crew-supervisor@example.com'),
  ];
  await addMember(backend, owner, office, 'office');
  await addMember(backend, owner, supervisor, 'supervisor');
  const row = { user_id: owner.user.id };
  // Each upload carries a job beside the record in question, so a refusal of the one would hold
  // back the other too. The Prefer header turns the insert into an update where the record exists.
  const upload = (session: Session, type: string, record: StoredRecord, deleted = false) =>
    send(backend, '/rest/v1/vlm_records', {
      method: 'POST',
      session,
      headers: { Prefer: 'resolution=merge-duplicates' },
      body: [
        { ...row, type, record_id: record.id, payload: record, deleted },
        { ...row, type: 'jobs', record_id: 'j', payload: { id: 'j', _u: 1 }, deleted: false },
      ],
    });
  const crew = async () => {
    const address = '/rest/v1/vlm_records?type=eq.crew&deleted=eq.false&order=record_id.asc';
    const { body } = await send(backend, address, { session: owner });
    return (body as { payload: CrewMember }[]).map(({ payload }) => payload);
  };
  const kim = { id: 'crew/1', name: 'Kim', connectionId: 'c1', removedAt: null };
  expect((await upload(office, 'crew', { ...kim, _u: 10 } as CrewMember)).status).toBe(201);
  const message = { id: 'm1', text: 'On site?', at: 20, mine: true };
  const changed = { ...kim, connectionId: 'c2', removedAt: 20, msgs: [message], _u: 20 };
  expect((await upload(supervisor, 'crew', changed)).status).toBe(201);
  // Of the supervisor's changes the message is kept, while connectionId stays 'c1' and removedAt
  // stays null as the office set them.
  expect(await crew()).toMatchObject([{ ...kim, msgs: [message] }]);

  // The rest of an upload goes on: one refusal would hold it up for good.
  const stranger = { ...kim, id: 'crew/2', _u: 30 } as CrewMember;
  // The answer is 201, but no new member appears: the supervisor's addition is passed over
  // quietly, as is the deletion that follows. The list read further down still has the one member.
  expect((await upload(supervisor, 'crew', stranger)).status).toBe(201);
  expect((await upload(supervisor, 'crew', { id: 'crew/1', _u: 40 }, true)).status).toBe(201);
  // Nor can they make something else of a member.
  const moved = { method: 'PATCH', session: supervisor, body: { type: 'jobs' } };
  const answer = await send(backend, '/rest/v1/vlm_records?type=eq.crew', moved);
  expect(answer.status).toBe(403);
  expect(await crew()).toMatchObject([{ id: 'crew/1', connectionId: 'c1' }]);
  // For these types a supervisor's upload is refused outright, unlike the crew's, and the same
  // record from the office goes through.
  for (const type of ['rail_conn', 'rail_pend', 'times', 'settings']) {
    expect((await upload(supervisor, type, { id: 'x', _u: 1 })).status).toBe(403);
    expect((await upload(office, type, { id: 'x', _u: 1 })).status).toBe(201);
  }
});
