import type { Backend } from '../backend';
import type { Claims, Query } from '../database/database';
import { Refusal } from '../refusal';
import { personOf, signAccessToken } from './access-tokens';
import { describePerson, findPerson, type Person } from './people';
import { newToken, tokenHash } from './secret-tokens';

/** The answer to every sign-in: the app keeps it whole as its session. */
type TokenResponse = Record<string, unknown>;

/** Null when the password has changed since it was checked: that signs everybody out. */
export async function openSession(backend: Backend, person: Person): Promise<TokenResponse | null> {
  const opened = await backend.database.transaction(async (query) => {
    const [session] = await query<{ id: string }>(
      `insert into auth.sessions (user_id)
       select id from auth.users where id = $1 and encrypted_password = $2 for share returning id`,
      [person.id, person.encrypted_password],
    );
    return (
      session && { id: session.id, refreshToken: await addRefreshToken(query, session.id, null) }
    );
  });
  return opened ? tokenResponse(backend, person, opened.id, opened.refreshToken) : null;
}

/**
 * Exchanges a refresh token for a new session, and null when it is no longer good.
 *
 * A token is spent by its use. Yet the reply may be lost on a weak signal, and the device then comes
 * again with the old one: that works as long as nobody has used a token given out for it. Once
 * somebody has, two hold the same session, so it ends for both.
 */
export async function refreshSession(
  backend: Backend,
  refreshToken: string,
): Promise<TokenResponse | null> {
  const hash = tokenHash(refreshToken);
  const renewed = await backend.database.transaction(async (query) => {
    // Else two who hold the same session could both renew it at one moment.
    await query(
      `select from auth.sessions
       where id = (select session_id from auth.refresh_tokens where token_hash = $1) for update`,
      [hash],
    );
    const [found] = await query<{ session_id: string; user_id: string; replaced: boolean }>(
      `select session_id, user_id, exists (
         select from auth.refresh_tokens as later
         where later.parent = token.token_hash and later.used
       ) as replaced
       from auth.refresh_tokens as token join auth.sessions on sessions.id = session_id
       where token_hash = $1`,
      [hash],
    );
    if (!found) return null;
    if (found.replaced) {
      await query('delete from auth.sessions where id = $1', [found.session_id]);
      return null;
    }
    await query('update auth.refresh_tokens set used = true where token_hash = $1', [hash]);
    const next = await addRefreshToken(query, found.session_id, hash);
    const person = await findPerson(query, found.user_id);
    return { person: person!, sessionId: found.session_id, next };
  });
  return renewed && tokenResponse(backend, renewed.person, renewed.sessionId, renewed.next);
}

/**
 * The person of a request. An access token outlives its session: whoever was signed out must neither change
 * the login with it, nor let others into the business.
 */
export async function signedIn(query: Query, caller: Claims): Promise<Person> {
  const [person] = await query<Person>(
    `select people.* from auth.users as people join auth.sessions on user_id = people.id
     where people.id = $1 and sessions.id = $2`,
    [personOf(caller), caller.session_id],
  );
  if (!person) throw hasEnded();
  return person;
}

export function hasEnded(): Refusal {
  const text = 'This session has ended. Log in again.';
  return new Refusal(403, { code: 403, msg: text, error: text });
}

export async function endSession(query: Query, sessionId: string): Promise<void> {
  await query('delete from auth.sessions where id = $1', [sessionId]);
}

/** Signs a person out everywhere but in the session that is kept. */
export async function endOtherSessions(query: Query, person: string, kept = ''): Promise<void> {
  await query('delete from auth.sessions where user_id = $1 and id::text <> $2', [person, kept]);
}

async function addRefreshToken(
  query: Query,
  session: string,
  parent: string | null,
): Promise<string> {
  const token = newToken();
  await query(
    'insert into auth.refresh_tokens (token_hash, session_id, parent) values ($1, $2, $3)',
    [tokenHash(token), session, parent],
  );
  return token;
}

async function tokenResponse(
  backend: Backend,
  person: Person,
  sessionId: string,
  refreshToken: string,
): Promise<TokenResponse> {
  const { token, expiresAt } = await signAccessToken(backend, {
    sub: person.id,
    role: 'authenticated',
    email: person.email,
    session_id: sessionId,
    app_metadata: person.raw_app_meta_data,
  });
  return {
    access_token: token,
    token_type: 'bearer',
    expires_in: backend.settings.accessTokenSeconds,
    expires_at: expiresAt,
    refresh_token: refreshToken,
    user: describePerson(person),
  };
}
