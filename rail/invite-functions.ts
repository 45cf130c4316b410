import { randomInt, randomUUID } from 'node:crypto';
import { isObject } from '#core/text';
import { newToken, tokenHash } from '../backend/auth/secret-tokens';
import type { Query } from '../backend/database/database';
import { textOf } from '../backend/json-body';
import type { Rail, RailRequest } from './rail';
import { type Connection, managedBusiness, refusal } from './rail-access';

/** From a business's invite to a connection between it and whoever follows that. */

interface Invite {
  jti: string;
  business: string;
  kind: 'pm' | 'employee';
  profile: Record<string, string>;
  owner_token: string;
  slot: number | null;
  expires_at: Date;
}

const PROFILE = ['name', 'trade', 'handle', 'phone', 'email', 'address'];
const LONGEST_NAME = 200;

/** Gives a business a link for a property manager, or a code for a crew member. */
export async function issueLink({ rail, body }: RailRequest): Promise<object> {
  const business = await managedBusiness(rail, body.access_token);
  const kind = body.kind === 'employee' ? 'employee' : 'pm';
  const profile = Object.fromEntries(PROFILE.map((field) => [field, textOf(body[field])]));
  const { codeMinutes, linkDays, invitesPerHour } = rail.settings;
  const [tok, link_token, jti] = [newToken(), newToken(), randomUUID()];
  const lifetime = kind === 'employee' ? codeMinutes * 60_000 : linkDays * 86_400_000;
  const expires = new Date(Date.now() + lifetime);
  return rail.database.transaction(async (query) => {
    // One at a time, and nobody accepts one meanwhile: two people would get the same place or code.
    await query('lock table invites in exclusive mode');
    const recent = await query(
      `select from invites where business = $1 and created_at > now() - interval '1 hour'
         and not exists (select from connections where connections.jti = invites.jti)`,
      [business],
    );
    if (recent.length >= invitesPerHour) {
      throw refusal(429, 'rate_limited', 'Too many invites. Try again in an hour.');
    }
    const slot = kind === 'employee' ? await freeSlot(query, business) : null;
    const code = kind === 'employee' ? await freeCode(query) : null;
    await query(
      `insert into invites
         (jti, business, kind, profile, owner_token, link_token, code, expires_at, slot)
       values ($1, $2, $3, $4, $5, $6, $7, $8, $9)`,
      [jti, business, kind, profile, tokenHash(tok), tokenHash(link_token), code, expires, slot],
    );
    return {
      tok,
      jti,
      link_token,
      exp: Math.floor(expires.getTime() / 1000),
      ...(code && {
        code,
        code_expires_at: expires.toISOString(),
        employee_id: placeOf(business, slot),
      }),
    };
  });
}

/** Places in the crew are numbered. One that somebody had stays theirs: their hours hang on it. */
async function freeSlot(query: Query, business: string): Promise<number> {
  const [taken] = await query<{ slot: number }>(
    `select coalesce(max(slot), 0) as slot from invites where business = $1 and
       (expires_at > now() or exists (select from connections where connections.jti = invites.jti))`,
    [business],
  );
  return taken!.slot + 1;
}

function placeOf(business: string, slot: number | null): string {
  return slot === null ? '' : `${business}/${slot}`;
}

async function freeCode(query: Query): Promise<string> {
  const live = await query<{ code: string }>(
    'select code from invites where code is not null and expires_at > now()',
  );
  const taken = new Set(live.map(({ code }) => code));
  for (;;) {
    const code = String(randomInt(1_000_000)).padStart(6, '0');
    if (!taken.has(code)) return code;
  }
}

/**
 * Tells a business whether its invite was followed. One that it takes back lasts no longer, unless somebody has
 * followed it.
 */
export function resolveConnection({ rail, body }: RailRequest): Promise<object> {
  const { jti, token, take_back } = body;
  return rail.database.transaction(async (query) => {
    const [invite] = await query<Invite>(
      // Somebody may be accepting it at the last moment: then it has not expired.
      'select * from invites where jti = $1 and owner_token = $2 for update',
      [textOf(jti), tokenHash(textOf(token))],
    );
    if (!invite) throw refusal(404, 'unknown_invite');
    const [connection] = await query<Connection>('select * from connections where jti = $1', [
      invite.jti,
    ]);
    if (connection?.revoked_at) throw refusal(410, 'revoked');
    if (!connection && invite.expires_at < new Date()) throw refusal(410, 'expired');
    if (!connection) {
      if (take_back) await query('update invites set expires_at = now() where jti = $1', [jti]);
      return { ok: false, reason: 'pending' };
    }
    const { id, kind, peer_name, business, slot } = connection;
    return {
      connection_id: id,
      kind,
      counterparty: { name: peer_name },
      employee_id: placeOf(business, slot),
    };
  });
}

/** Connects whoever presents a crew member's code or a property manager's link. */
export async function confirmConnection(
  { rail, body }: RailRequest,
  address: string,
): Promise<object> {
  const { code, link_token } = body;
  const isCode = code !== undefined;
  // Six digits can be guessed: whichever code they try, it's all one secret.
  if (isCode && !rail.guesses.mayTry('codes', address)) throw refusal(429, 'rate_limited');
  const party = isObject(body.party) ? body.party : {};
  const name = textOf(party.name).trim().slice(0, LONGEST_NAME);
  const answer = await rail.database.transaction(async (query) => {
    // Until it's a connection nobody gives its place away, renews its tokens or forgets its business.
    const [invite] = await query<Invite>(
      `select * from invites
       where ${isCode ? 'code = $1' : `link_token = $1 and kind = 'pm'`} and expires_at > clock_timestamp()
       for update`,
      [isCode ? textOf(code) : tokenHash(textOf(link_token))],
    );
    if (!invite) throw refusal(400, isCode ? 'bad_code' : 'bad_link');
    return connect(query, invite, name);
  });
  // No more than this one: whoever guesses may have codes of a business of their own.
  if (isCode) rail.guesses.pardon('codes', address);
  return answer;
}

async function connect(query: Query, invite: Invite, peerName: string): Promise<object> {
  const { jti, business, kind, profile, owner_token, slot } = invite;
  const token = newToken();
  const [connection] = await query<{ id: string }>(
    `insert into connections
       (id, jti, business, kind, slot, owner_name, peer_name, owner_token, peer_token)
     values ($1, $2, $3, $4, $5, $6, $7, $8, $9)
     on conflict (jti) do update set peer_token = excluded.peer_token
       -- The answer was lost on its way. Once the token has been used, the invite is spent.
       where not connections.peer_known and connections.revoked_at is null
     returning id`,
    [
      randomUUID(),
      jti,
      business,
      kind,
      slot,
      profile.name ?? '',
      peerName,
      owner_token,
      tokenHash(token),
    ],
  );
  if (!connection) throw refusal(409, 'replay');
  return {
    connection_id: connection.id,
    your_token: token,
    employee_id: placeOf(business, slot),
    counterparty: { name: profile.name ?? '' },
  };
}

/** How a business introduces itself in a link, before anybody follows it; null for a spent one. */
export async function introducedBy(
  { database }: Rail,
  linkToken: string,
): Promise<Record<string, string> | null> {
  const [invite] = await database.query<Invite>(
    `select * from invites where link_token = $1 and kind = 'pm' and expires_at > now()
       and not exists (select from connections where connections.jti = invites.jti)`,
    [tokenHash(linkToken)],
  );
  return invite?.profile ?? null;
}
