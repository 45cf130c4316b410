import { markup } from '#core/markup';
import { businessOf } from '../auth/businesses';
import { keptFor } from '../auth/former-addresses';
import { CONFIRM_FIRST, mailLink } from '../auth/one-time-links';
import { awaitsConfirmation, type Person, plainAddress } from '../auth/people';
import { signedIn } from '../auth/sessions';
import type { Backend } from '../backend';
import { isTaken } from '../database/database-error';
import { textOf } from '../json-body';
import { deliverMail } from '../mail/mail-delivery';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

type Action = (
  backend: Backend,
  person: Person,
  body: Record<string, unknown>,
) => Promise<Record<string, unknown>>;

/** The owner's side: who else works in the business. */
const OF_OWNERS: Record<string, Action> = { roster, invite, revoke };
/** The side of those who are invited, and whom they work with. */
const OF_EVERYBODY: Record<string, Action> = { pending, accept, decline, addresses };

/** Other people's logins in a business: the only way in and out of `business_members`. */
export async function members({ backend, caller, body }: FunctionCall): Promise<Response> {
  const person = await signedIn(backend.database.query, caller);
  const name = textOf(body.action);
  if (Object.hasOwn(OF_OWNERS, name)) {
    // For an office member these would act on a business of her own that nobody sees.
    if ((await businessOf(backend.database.query, person.id, [])) !== person.id) {
      throw new Refusal(403, { error: 'Only the business owner can manage people.' });
    }
    return Response.json(await OF_OWNERS[name]!(backend, person, body));
  }
  if (!Object.hasOwn(OF_EVERYBODY, name)) throw new Refusal(400, { error: 'Unknown action.' });
  return Response.json(await OF_EVERYBODY[name]!(backend, person, body));
}

async function roster({ database }: Backend, owner: Person): Promise<Record<string, unknown>> {
  const people = await database.query(
    `select member_uid, people.email, display_name, role, status, members.created_at
     from business_members as members join auth.users as people on people.id = member_uid
     where owner_uid = $1 and status = 'live'
     union all
     select id, email, display_name, role, 'pending', created_at
     from business_invitations where owner_uid = $1
     order by created_at`,
    [owner.id],
  );
  return { roster: people };
}

/** The logins of the whole business: mail from one of them isn't a customer's. */
async function addresses({ database }: Backend, person: Person): Promise<Record<string, unknown>> {
  const people = await database.query<{ email: string }>(
    `select email from auth.users
     where id = $1
       or id in (select member_uid from business_members where owner_uid = $1 and status = 'live')
     order by email`,
    [await businessOf(database.query, person.id, ['office', 'supervisor'])],
  );
  return { addresses: people.map(({ email }) => email) };
}

/** The owner's live member with an address. */
const LIVE = `
  select from business_members as members join auth.users as people on people.id = member_uid
  where members.owner_uid = $1 and people.email = $2 and status = 'live'`;

/** Answers the same whether or not the address has a login. */
async function invite(
  backend: Backend,
  owner: Person,
  body: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const { query, transaction } = backend.database;
  const email = plainAddress(body.email);
  const role = body.role === 'office' ? 'office' : 'supervisor';
  if (!/^[^\s@]+@[^\s@]+$/.test(email)) {
    throw new Refusal(400, { error: 'That email address isn’t valid.' });
  }
  if (email === owner.email) throw new Refusal(400, { error: 'That’s your own login.' });
  if ((await keptFor(query, email)) === owner.id) {
    // Whoever reads it now couldn't sign up, and would be mailed a link that takes the owner's account.
    const error = 'That was your own login. Others can use it 14 days after you’ve moved.';
    throw new Refusal(409, { error });
  }
  const [member] = await query(LIVE, [owner.id, email]);
  if (member) throw new Refusal(409, { error: 'They already have access.' });
  await deliverMail(backend, {
    from: 'Kestravon',
    replyTo: owner.email,
    to: email,
    cc: '',
    subject: `${owner.email} has invited you to their business`,
    html: markup`<p>
        ${owner.email} has invited you to work in their business on Kestravon, from your own login.
      </p>
      <p>
        Open Kestravon and log in with ${email}, or make an account with it: the invitation is waiting
        there.
      </p>
      <p><a href="${backend.address}">Open Kestravon</a></p>
      <p>Not expecting this? Then do nothing.</p>`.text,
    outbound: false,
    attachments: [],
  });
  await transaction(async (query) => {
    await query(
      `insert into business_invitations (owner_uid, email, display_name, role)
       values ($1, $2, $3, $4)
       on conflict (owner_uid, email) do update
         set display_name = excluded.display_name, role = excluded.role`,
      [owner.id, email, textOf(body.display_name).trim(), role],
    );
    // They may have accepted an earlier one while the mail went out.
    await query(
      `delete from business_invitations where owner_uid = $1 and email = $2 and exists (${LIVE})`,
      [owner.id, email],
    );
  });
  return { invited: true };
}

/** Ends a membership, or takes an invitation back. Also for somebody who lost the answer. */
async function revoke(
  { database, departures }: Backend,
  { id: owner }: Person,
  { member_uid }: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const invitation = await database.transaction(async (query) => {
    const person = [owner, textOf(member_uid)];
    // Whoever is just accepting it holds the invitation, and is a member afterwards.
    const [taken] = await query(
      'delete from business_invitations where owner_uid = $1 and id::text = $2 returning id',
      person,
    );
    await query(
      `delete from business_members
       where owner_uid = $1 and $2 in (member_uid::text, accepted::text)`,
      person,
    );
    return taken;
  });
  // Their devices still know how the business speaks to its crew and its property manager. It may have
  // failed the first time, when they were gone already.
  if (!invitation) await departures.ofMember(owner);
  return { ok: true };
}

async function pending({ database }: Backend, person: Person): Promise<Record<string, unknown>> {
  const invitations = await database.query(
    `select owner_uid, email as owner_email, role
     from business_members join auth.users on id = owner_uid
     where member_uid = $1 and status = 'pending' order by business_members.created_at`,
    [person.id],
  );
  return { pending: invitations };
}

async function accept(
  backend: Backend,
  person: Person,
  { owner_uid }: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  const { database } = backend;
  // A stranger may have signed up with the invited address before sign-ups were confirmed.
  if (awaitsConfirmation(backend, person)) {
    await mailLink(backend, 'confirm', person);
    throw new Refusal(403, { error: CONFIRM_FIRST });
  }
  const own = `member_uid = $1 and owner_uid::text = $2`;
  const owner = textOf(owner_uid);
  const accepting = database.transaction(async (query) => {
    const [other] = await query(
      `select from business_members
       where member_uid = $1 and owner_uid::text <> $2 and status = 'live'`,
      [person.id, owner],
    );
    if (other) throw worksElsewhere();
    // Whoever takes it back or invites again begins with the invitation, too: nobody waits in a circle.
    await query(
      `select from business_invitations
       where id in (select invitation from business_members where ${own}) for update`,
      [person.id, owner],
    );
    const [member] = await query<{ accepted: string | null }>(
      `update business_members
       set status = 'live', accepted = coalesce(invitation, accepted), invitation = null
       where ${own} returning accepted`,
      [person.id, owner],
    );
    if (!member) throw new Refusal(404, { error: 'This invitation has been taken back.' });
    await query('delete from business_invitations where id = $1', [member.accepted]);
    return { live: true };
  });
  return accepting.catch((failure: unknown) => {
    // Two accepted at once: the key of live members lets only one of them through.
    throw isTaken(failure) ? worksElsewhere() : failure;
  });
}

function worksElsewhere(): Refusal {
  const error = 'You already work in another business. Ask its owner to remove you first.';
  return new Refusal(409, { error });
}

/** The business isn't told: it goes on seeing an invitation that nobody has accepted. */
async function decline(
  { database }: Backend,
  person: Person,
  { owner_uid }: Record<string, unknown>,
): Promise<Record<string, unknown>> {
  await database.query(
    `delete from business_members
     where member_uid = $1 and owner_uid::text = $2 and status = 'pending'`,
    [person.id, textOf(owner_uid)],
  );
  return { ok: true };
}
