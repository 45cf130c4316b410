import { guarded } from '#core/guard';
import type { SentEvents, SentType } from '#core/rail-events';
import { freshId } from '#core/records';
import { counted } from '#core/text';
import { isEmployeeDevice } from '#data/roles';
import { SB_SESSION } from '#data/session';
import { pullOnce } from '#data/sync';
import { noteTold } from '#features/crew/crew-catch-up';
import { noteMessage } from '#features/crew/crew-thread';
import { toast } from '#ui/message-bar';
import { railCall } from './rail-call';
import { railConnById, railPmConn, railRemoveConn, type RailLink } from './rail-connections';
import {
  dropEvent,
  noteWaiting,
  queueEvent,
  type RailOutboxEntry,
  railOutboxHas,
  waitingEvents,
} from './rail-outbox';
import { noteReported } from './rail-reported';

/**
 * Every event leaves through here. On an owner's device it is stored before it is sent, so that
 * neither a lost signal nor a closed window loses it; a crew phone keeps an outbox of its own.
 */

/** `landed` is the event's place in the log, or `true` when the rail didn't say. */
type PushResult = { landed: number | true } | { landed: false; status: number };
/** It isn't to go any more, or a newer event says all that it would have said. */
type Dropped = 'withdrawn' | 'replaced';

const NO_SIGNAL: PushResult = { landed: false, status: 0 };

export const railPushHooks = {
  /** The event of a document as that stands by now; `waits` while nobody can tell. */
  documentDue: async (entry: RailOutboxEntry): Promise<RailOutboxEntry | Dropped | 'waits'> =>
    entry,
  /** It has landed; false when the document has been corrected meanwhile, and has to follow. */
  documentLanded: (_entry: RailOutboxEntry, _seq: number | true): boolean => true,
};

const QUEUED_NOTICE_MS = 12_000;

let _railOutFlushing = false;
let _railQueueToldAt = 0;
/** The last push of each connection: the next one waits for it, or an older one could arrive last. */
const underWay = new Map<string, Promise<unknown>>();

/**
 * Sends an event, to the property manager unless another connection is given. Answers its place in
 * the log, `true` when it landed without one, and `false` when it didn't land: it may wait then, which
 * `railOutboxHas` tells.
 */
export async function railPush<Type extends SentType>(
  type: Type,
  payload: SentEvents[Type],
  eventId = '',
  link: RailLink | null = railPmConn(),
): Promise<number | boolean> {
  if (!link) return false;
  const cid = eventId || freshId(`rail_${type}_`);
  if (isEmployeeDevice()) return (await _railPushAttempt(type, payload, cid, link)).landed;
  const entry = { connectionId: link.connection_id, type, payload, cid, at: Date.now() };
  return railPushEntry(entry as RailOutboxEntry, link);
}

/** Stores an event and sends it. */
export async function railPushEntry(
  entry: RailOutboxEntry,
  link: RailLink,
): Promise<number | boolean> {
  const result = await deliver(queueEvent(entry), link);
  if (isDropped(result)) return result === 'replaced';
  if (result.landed !== false || !isRetryable(result.status)) return result.landed;
  if (noteWaiting(entry)) tellQueued();
  return false;
}

/** One attempt, on either kind of device. Never fails. */
export async function _railPushAttempt<Type extends SentType>(
  type: Type,
  payload: SentEvents[Type],
  eventId: string,
  { connection_id, token }: RailLink,
): Promise<PushResult> {
  const event = { connection_id, token, type, payload, client_event_id: eventId };
  try {
    const { status, body } = await railCall<{ seq: number }>('push-event', event);
    if (status === 200 && body?.ok) return { landed: body.seq ?? true };
    return { landed: false, status };
  } catch {
    return { landed: false, status: 0 };
  }
}

/** Whether the same event may be taken later. 403 ends the connection, all others the event. */
export function isRetryable(status: number): boolean {
  return [0, 404, 408, 409, 425, 429].includes(status) || status >= 500;
}

/** Sends what waits, oldest first, until something has to wait again. Answers how much landed. */
export async function railFlushOutbox(): Promise<number> {
  if (isEmployeeDevice() || _railOutFlushing) return 0;
  _railOutFlushing = true;
  let landed = 0;
  let documentsWait = false;
  try {
    for (const entry of waitingEvents()) {
      if (entry.docId && documentsWait) continue;
      const outcome = await flush(entry);
      if (outcome === 'landed') landed++;
      if (outcome !== 'waits') continue;
      // Documents need the backend as well: without it the others go on.
      if (!entry.docId) break;
      documentsWait = true;
    }
  } finally {
    _railOutFlushing = false;
  }
  if (landed) toast(`${counted(landed, 'waiting team update')} sent`);
  return landed;
}

async function flush(entry: RailOutboxEntry): Promise<'landed' | 'waits' | 'gone'> {
  const link = railConnById(entry.connectionId);
  if (!link) {
    dropEvent(entry);
    return 'gone';
  }
  const result = await deliver(entry, link);
  if (isDropped(result)) return 'gone';
  if (result.landed !== false) return 'landed';
  if (isRetryable(result.status)) return 'waits';
  if (result.status === 403) railRemoveConn(entry.connectionId);
  else toast('One saved team update was refused and was not sent. [TEAM-REJECTED]');
  return 'gone';
}

/** Sends a stored event when it's its turn. What has landed, or never will, is stored no more. */
async function deliver(entry: RailOutboxEntry, link: RailLink): Promise<PushResult | Dropped> {
  const { connectionId } = entry;
  const before = underWay.get(connectionId);
  const sent = (async () => {
    await before;
    if (!railOutboxHas(connectionId, entry.cid)) return 'replaced';
    const due = entry.docId ? await railPushHooks.documentDue(entry).catch(notNow) : entry;
    if (due === 'waits') return NO_SIGNAL;
    if (isDropped(due)) {
      dropEvent(entry);
      return due;
    }
    const result = await attempt(due, link);
    const { landed } = result;
    const isOver =
      landed === false
        ? !isRetryable(result.status)
        : guarded('landed event', () => noteLanded(due, landed)) !== false;
    if (isOver) dropEvent(due);
    return result;
  })();
  underWay.set(connectionId, sent);
  return sent;
}

function isDropped(result: object | string): result is Dropped {
  return result === 'withdrawn' || result === 'replaced';
}

/** What follows on the connection must not fail with it. */
function notNow(failure: unknown): 'waits' {
  console.warn('[RAIL] a document on its way', failure);
  return 'waits';
}

/**
 * When somebody loses their access to the business, its tokens change: the new ones come with the
 * records.
 */
async function attempt(
  { type, payload, cid }: RailOutboxEntry,
  link: RailLink,
): Promise<PushResult> {
  const result = await _railPushAttempt(type, payload, cid, link);
  if (result.landed !== false || result.status !== 401) return result;
  if (!(await pullOnce())) return NO_SIGNAL;
  const current = railConnById(link.connection_id);
  const isRenewed = current && current.token !== link.token;
  return isRenewed ? _railPushAttempt(type, payload, cid, current) : result;
}

/**
 * What follows for the records, whether the event went out at once or hours later. False when there is more
 * to say.
 */
function noteLanded(entry: RailOutboxEntry, seq: number | true): boolean {
  const { type, payload, connectionId, docId } = entry;
  if (typeof seq === 'number') {
    if (type === 'message.sent' && 'text' in payload) noteMessage(payload.id, connectionId, seq);
    else noteTold(type, payload, seq, connectionId);
  }
  if (type === 'status.changed' && 'repair_id' in payload && 'status' in payload) {
    noteReported(payload.repair_id, payload.status);
  }
  return !docId || railPushHooks.documentLanded(entry, seq);
}

function tellQueued(): void {
  // Whoever has just been signed out reads why.
  if (!SB_SESSION) return;
  if (Date.now() - _railQueueToldAt < QUEUED_NOTICE_MS) return;
  _railQueueToldAt = Date.now();
  toast('Saved — waiting for signal. It will send itself. [TEAM-QUEUED]');
}
