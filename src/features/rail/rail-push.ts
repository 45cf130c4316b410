import { guarded } from '#core/guard';
import type { SentEvents, SentType } from '#core/rail-events';
import { counted } from '#core/text';
import { logEvent } from '#data/usage-events';
import { find } from '#data/records';
import { isEmployeeDevice } from '#data/roles';
import { pullOnce } from '#data/sync';
import { noteTold } from '#features/crew/crew-catch-up';
import { ensureApprovalTokenSaved } from '#features/documents/customer-links';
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

const NO_SIGNAL = { landed: false, status: 0 } as const;

export const railPushHooks = {
  /** The event that carries a document has landed. */
  documentSent: (docId: string): void => void docId,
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
  docId?: string,
): Promise<number | boolean> {
  if (!link) return false;
  const cid = eventId || `rail_${type}_${Date.now()}_${Math.floor(Math.random() * 1e6)}`;
  if (isEmployeeDevice()) return (await _railPushAttempt(type, payload, cid, link)).landed;
  const entry = { connectionId: link.connection_id, type, payload, cid, at: Date.now(), docId };
  const result = await deliver(queueEvent(entry as RailOutboxEntry), link);
  // A newer event about the same thing says all that this one would have said.
  if (result === 'replaced') return true;
  if (result.landed !== false || !isRetryable(result.status)) return result.landed;
  if (noteWaiting(entry as RailOutboxEntry)) tellQueued();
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
  try {
    for (const entry of waitingEvents()) {
      const outcome = await flush(entry);
      if (outcome === 'waits') break;
      if (outcome === 'landed') landed++;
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
  if (result === 'replaced') return 'gone';
  if (result.landed !== false) return 'landed';
  if (isRetryable(result.status)) return 'waits';
  if (result.status === 403) railRemoveConn(entry.connectionId);
  else toast('One saved team update was refused and was not sent. [TEAM-REJECTED]');
  return 'gone';
}

/** Sends a stored event when it's its turn. What has landed, or never will, is stored no more. */
async function deliver(entry: RailOutboxEntry, link: RailLink): Promise<PushResult | 'replaced'> {
  const { connectionId, cid } = entry;
  const before = underWay.get(connectionId);
  const sent = (async () => {
    await before;
    if (!railOutboxHas(connectionId, cid)) return 'replaced';
    const numbered = await withNumber(entry);
    const result = numbered ? await attempt(numbered, link) : NO_SIGNAL;
    if (result.landed !== false || !isRetryable(result.status)) dropEvent(entry);
    if (result.landed) guarded('landed event', () => noteLanded(entry, result.landed));
    return result;
  })();
  underWay.set(connectionId, sent);
  return sent;
}

/**
 * An invoice that waited for signal has only now been able to ask for its number, and somebody else may
 * have sent another one with it. Null while nobody answers.
 */
async function withNumber(entry: RailOutboxEntry): Promise<RailOutboxEntry | null> {
  const { docId, payload } = entry;
  const invoice = 'invoice_ref' in payload && find('docs', docId);
  if (!invoice) return entry;
  if ((await ensureApprovalTokenSaved(invoice)) !== true) return null;
  const { number } = find('docs', docId) ?? invoice;
  if (number === payload.invoice_ref) return entry;
  // Its PDF says the other number.
  const { invoice_url: _outdated, ...others } = payload;
  return { ...entry, payload: { ...others, invoice_ref: number } };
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

/** What follows for the records, whether the event went out at once or hours later. */
function noteLanded(entry: RailOutboxEntry, seq: number | boolean): void {
  const { type, payload, connectionId, docId } = entry;
  if (typeof seq === 'number') noteTold(type, payload, seq, connectionId);
  if (type === 'status.changed' && 'repair_id' in payload && 'status' in payload) {
    noteReported(payload.repair_id, payload.status);
  }
  const doc = find('docs', docId);
  if (!doc) return;
  railPushHooks.documentSent(doc.id);
  logEvent(doc.type === 'invoice' ? 'invoice_sent' : 'quote_sent');
}

function tellQueued(): void {
  if (Date.now() - _railQueueToldAt < QUEUED_NOTICE_MS) return;
  _railQueueToldAt = Date.now();
  toast('Saved — waiting for signal. It will send itself. [TEAM-QUEUED]');
}
