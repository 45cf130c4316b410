import { isObject } from '#core/text';
import { textOf } from '../backend/json-body';
import type { Rail, RailRequest } from './rail';
import {
  type Connection,
  connectionOf,
  type End,
  liveConnectionOf,
  managedBusiness,
  refusal,
} from './rail-access';

/** What goes over a connection while it lasts, and how it ends. */

const LARGEST_PAGE = 100;
/** In characters: where the signal is poor, a larger answer would never arrive whole. */
const LONGEST_PAGE = 1_000_000;
/**
 * In characters. Jobs may carry small photos themselves. What comes back is texts, and has to go up with the
 * business's records: too much of it would hold up all of them.
 */
const LARGEST_PAYLOAD: Record<End, number> = { owner: 5_000_000, peer: 100_000 };
const LONGEST_ID = 300;

export interface LoggedEvent {
  seq: number;
  id: string;
  sender: End;
  type: string;
  payload: Record<string, unknown>;
  created_at: Date;
}

export async function pushEvent(request: RailRequest): Promise<object> {
  const { connection, end } = await liveConnectionOf(request);
  const { type, payload = {}, client_event_id } = request.body;
  const eventId = textOf(client_event_id);
  if (!textOf(type) || !eventId || eventId.length > LONGEST_ID || !isObject(payload)) {
    throw refusal(400, 'bad_event');
  }
  return {
    seq: await append(request.rail, connection, end, { type: textOf(type), payload, eventId }),
  };
}

/** Appends an event and answers its place; one that is sent again keeps the place that it has. */
export async function append(
  { database, knock }: Rail,
  { id }: Connection,
  sender: End,
  event: { type: string; payload: object; eventId: string },
): Promise<number> {
  const payload = JSON.stringify(event.payload);
  if (payload.length > LARGEST_PAYLOAD[sender]) throw refusal(413, 'too_large');
  const seq = await database.transaction(async (query) => {
    // Whoever numbers an event holds the connection until it stands in the log: nobody reads past it.
    const [next] = await query<{ seq: number }>(
      `update connections set last_seq = last_seq + 1 where id = $1 and revoked_at is null
       returning last_seq as seq`,
      [id],
    );
    // It has just ended: the other end may have read everything and gone.
    if (!next) throw refusal(403, 'revoked');
    const [known] = await query<{ seq: number }>(
      'select seq from events where connection_id = $1 and client_event_id = $2',
      [id, event.eventId],
    );
    if (known) return known.seq;
    await query(
      `insert into events (connection_id, seq, sender, type, payload, client_event_id)
       values ($1, $2, $3, $4, $5, $6)`,
      [id, next.seq, sender, event.type, payload, event.eventId],
    );
    return next.seq;
  });
  const phones = await database.query<{ token: string }>(
    'select token from push_tokens where connection_id = $1',
    [id],
  );
  for (const { token } of phones) knock(token);
  return seq;
}

/**
 * The other end's events after those that the caller has read. What a crew member sent before they left
 * still belongs to the business: for it the connection ends when it has read everything.
 */
export async function pullEvents(request: RailRequest): Promise<object> {
  const { connection, end } = await connectionOf(request);
  if (end === 'peer' || !connection.revoked_at) await liveConnectionOf(request);
  const { database } = request.rail;
  const after = wholeNumber(request.body.after, 0, Number.MAX_SAFE_INTEGER);
  const limit = wholeNumber(request.body.limit || LARGEST_PAGE, 1, LARGEST_PAGE);
  const [isOwner, peer] = end === 'owner' ? [true, 'peer'] : [false, 'owner'];
  // What is asked from has been read; a new device that starts over takes nothing back.
  const read = isOwner ? 'owner_read' : 'peer_read';
  const [current] = await database.query<Connection>(
    `update connections set ${read} = greatest(${read}, least($2, last_seq)) where id = $1
     returning *`,
    [connection.id, after],
  );
  const found = await database.query<LoggedEvent & { length: number }>(
    `select seq, id, type, payload, created_at, length(payload::text) as length from events
     where connection_id = $1 and sender = $2 and seq > $3 and seq <= $4 order by seq limit $5`,
    [connection.id, peer, after, current!.last_seq, limit + 1],
  );
  if (current!.revoked_at && !found.length) throw refusal(403, 'revoked');
  const events: LoggedEvent[] = [];
  let room = LONGEST_PAGE;
  for (const { length, ...event } of found.slice(0, limit)) {
    if (events.length && length > room) break;
    events.push(event);
    room -= length;
  }
  const hasMore = found.length > events.length;
  return {
    events,
    next_cursor: hasMore ? events.at(-1)!.seq : Math.max(after, current!.last_seq),
    has_more: hasMore,
    peer_seq: isOwner ? current!.peer_read : current!.owner_read,
  };
}

function wholeNumber(value: unknown, least: number, most: number): number {
  const number = typeof value === 'number' ? Math.trunc(value) : 0;
  return Math.min(Math.max(least, number || 0), most);
}

/** Everything that was said over a connection, for whoever shows it whole. */
export async function wholeLog({ database }: Rail, { id }: Connection): Promise<LoggedEvent[]> {
  return database.query<LoggedEvent>('select * from events where connection_id = $1 order by seq', [
    id,
  ]);
}

/** Ends a connection for both ends; ending it again is no fault. */
export async function revokeConnection(request: RailRequest): Promise<object> {
  const { rail, body } = request;
  const { connection, end } = await connectionOf(request);
  if (end === 'owner') {
    const business = await managedBusiness(rail, body.access_token);
    if (business !== connection.business) {
      throw refusal(403, 'not_live_office', 'Only the owner or office can do this');
    }
  }
  await rail.database.query(
    'update connections set revoked_at = now() where id = $1 and revoked_at is null',
    [connection.id],
  );
  return {};
}

/** Notes where a device of the caller's end can be told that there are events. */
export async function registerPush(request: RailRequest): Promise<object> {
  const { connection } = await liveConnectionOf(request);
  const { push_token, platform } = request.body;
  if (!textOf(push_token)) throw refusal(400, 'bad_token');
  await request.rail.database.query(
    `insert into push_tokens (connection_id, token, platform) values ($1, $2, $3)
     on conflict (connection_id, token) do update set updated_at = now()`,
    [connection.id, textOf(push_token), textOf(platform)],
  );
  return {};
}
