/*
 * Answers the requests of the auth service: one table maps method and path to a handler, and
 * whatever that handler returns becomes the JSON reply. Refusals are thrown, not returned.
 * Sign-up, login and password recovery work from an address in the body, while the calls on an
 * existing account start from the caller's claims. Sessions, mailed links and password checks are
 * left to the neighbouring modules, and the handlers decide on their order and on how much a reply
 * gives away.
 */
import { randomUUID } from 'node:crypto';
import { SHORTEST_PASSWORD } from '#core/passwords';
import type { Backend } from '../backend';
import type { Claims } from '../database/database';
import { isTaken } from '../database/database-error';
import { readObject, textOf } from '../json-body';
import { Refusal } from '../refusal';
import { personOf } from './access-tokens';
import { callerAddress } from './caller-address';
import { keptFor } from './former-addresses';
import { CONFIRM_FIRST, mailLink, mailWayBack } from './one-time-links';
import { hashPassword, knowsPassword, TOO_MANY_GUESSES } from './passwords';
import {
  awaitsConfirmation,
  describePerson,
  findByAddress,
  type Person,
  plainAddress,
} from './people';
import {
  endOtherSessions,
  endSession,
  hasEnded,
  openSession,
  refreshSession,
  signedIn,
} from './sessions';

/**
 * A handler that resolves to null has succeeded with nothing to say, which goes out as status 204.
 */
type AuthCall = (
  backend: Backend,
  body: Record<string, unknown>,
  caller: Claims,
  address: string,
) => Promise<object | null>;

const CALLS: Record<string, AuthCall> = {
  'POST signup': signUp,
  'POST token?password': logIn,
  'POST token?refresh_token': refresh,
  'POST recover': recover,
  'POST logout': logOut,
  'GET user': showUser,
  'PUT user': changeUser,
};

/** The auth service: everything below /auth/v1/. */
export async function answerAuth(
  backend: Backend,
  request: Request,
  path: string,
  caller: Claims,
): Promise<Response> {
  const grant = new URL(request.url).searchParams.get('grant_type');
  // Only `token` has its grant type in the key: a POST to it with grant_type=password looks up
  // 'POST token?password'. Without a grant type the key ends in 'null', which isn't in the table
  // and gives 404.
  const call = CALLS[`${request.method} ${path}${path === 'token' ? `?${grant}` : ''}`];
  if (!call) throw refusal(404, 'Not found');
  const body = readObject(await request.text()) ?? {};
  const address = callerAddress(backend, request);
  const reply = await call(backend, body, caller, address);
  return reply ? Response.json(reply) : new Response(null, { status: 204 });
}

async function signUp(backend: Backend, body: Record<string, unknown>): Promise<object | null> {
  const { query } = backend.database;
  const email = plainAddress(body.email);
  checkAddress(email);
  // Checked and hashed before the address is looked up, so a password that is too short gets the
  // same 422 whether or not the address is taken.
  const password = await newPassword(body.password);
  const [added] = await query<Person>(
    `insert into auth.users (email, encrypted_password) values ($1, $2)
     on conflict (email) do nothing returning *`,
    [email, password],
  ).catch((failure: unknown) => {
    // Kept for an account that has left it.
    if (isTaken(failure)) return [];
    throw failure;
  });
  if (added && !backend.settings.confirmSignUps) return openSession(backend, added);
  // No row was added when the address has an account or is kept for one that left it. In the
  // second case nobody may be found here either, and the made-up user below answers for both.
  const person = added ?? (await findByAddress(query, email));
  if (!person || !awaitsConfirmation(backend, person)) {
    // A made-up user without identities says that the address has an account, and nothing of it.
    return { id: randomUUID(), aud: 'authenticated', role: 'authenticated', email, identities: [] };
  }
  // The first password stays: this may be somebody else. Whoever follows the link decides on it.
  await mailLink(backend, 'confirm', person);
  return describePerson(person);
}

async function logIn(
  backend: Backend,
  body: Record<string, unknown>,
  _: Claims,
  address: string,
): Promise<object> {
  const email = plainAddress(body.email);
  const person = await findByAddress(backend.database.query, email);
  // Runs even when there is no such person, so that guesses at unknown addresses are counted too.
  // Null means too many tries, which differs from a plain wrong password.
  const isRight = await knowsPassword(backend, email, person, textOf(body.password), address);
  if (isRight === null) throw refusal(429, TOO_MANY_GUESSES);
  if (!person || !isRight) throw grantRefused('Wrong email or password.');
  // Comes after the password check, so only somebody who knows the password learns that the
  // address awaits confirmation, or causes a mail.
  if (awaitsConfirmation(backend, person)) {
    await mailLink(backend, 'confirm', person);
    throw grantRefused(CONFIRM_FIRST);
  }
  const session = await openSession(backend, person);
  if (!session) throw grantRefused('Wrong email or password.');
  return session;
}

async function refresh(backend: Backend, body: Record<string, unknown>): Promise<object> {
  const session = await refreshSession(backend, textOf(body.refresh_token));
  if (!session) throw grantRefused('This session has ended. Log in again.');
  return session;
}

/** Answers the same whether or not the address has an account, or had one until lately. */
async function recover(backend: Backend, body: Record<string, unknown>): Promise<object> {
  const email = plainAddress(body.email);
  const person = await findByAddress(backend.database.query, email);
  await (person ? mailLink(backend, 'reset', person) : mailWayBack(backend, email));
  return {};
}

async function logOut(backend: Backend, _: object, caller: Claims): Promise<null> {
  // Must come first: it refuses callers without a login, who have no session to end.
  personOf(caller);
  await endSession(backend.database.query, caller.session_id!);
  return null;
}

async function showUser(backend: Backend, _: object, caller: Claims): Promise<object> {
  return describePerson(await signedIn(backend.database.query, caller));
}

/** A new password counts at once, a new address when the link mailed to it is followed. */
async function changeUser(
  backend: Backend,
  body: Record<string, unknown>,
  caller: Claims,
): Promise<object> {
  const { query } = backend.database;
  const person = await signedIn(query, caller);
  if (body.email !== undefined) {
    const email = plainAddress(body.email);
    checkAddress(email);
    // Falls back to the person's own id when the address is kept for nobody. Somebody who left an
    // address may thus ask for it again within its period, while anyone else gets 422.
    const keeper = (await keptFor(query, email)) ?? person.id;
    if ((await findByAddress(query, email)) || keeper !== person.id) {
      throw refusal(422, 'That email address already has an account.');
    }
    await mailLink(backend, 'confirm', person, email);
  }
  if (body.password !== undefined) {
    const hash = await newPassword(body.password);
    // Matches only while the stored hash is still the one read at the start. If a reset comes in
    // between, no row changes and the new password from this device is dropped.
    const [changed] = await query(
      `update auth.users set encrypted_password = $3
       where id = $1 and encrypted_password = $2 returning id`,
      [person.id, person.encrypted_password, hash],
    );
    // Somebody has just reset it, and signed this device out.
    if (!changed) throw hasEnded();
    await endOtherSessions(query, person.id, caller.session_id);
  }
  // `person` was read before the changes, so the reply shows the address that still counts.
  return describePerson(person);
}

function checkAddress(email: string): void {
  if (!/^[^\s@]+@[^\s@]+$/.test(email)) throw refusal(400, 'That email address isn’t valid.');
}

async function newPassword(password: unknown): Promise<string> {
  // The body can hold any JSON value, so the type is checked before the length.
  if (typeof password !== 'string' || password.length < SHORTEST_PASSWORD) {
    throw refusal(422, `Password must be at least ${SHORTEST_PASSWORD} characters.`);
  }
  return hashPassword(password);
}

function refusal(status: number, message: string): Refusal {
  return new Refusal(status, { code: status, msg: message });
}

/** Refusals of a password or refresh token: the app takes `error` for a definite no. */
function grantRefused(description: string): Refusal {
  return new Refusal(400, { error: 'invalid_grant', error_description: description });
}
