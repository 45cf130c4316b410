import { isObject, parseList } from '#core/text';
import type { SentEvents, SentType } from '#core/rail-events';
import { readText, writeText } from '#data/storage';
import { toast } from '#ui/message-bar';

/** The events that wait on an owner's device until the rail has taken them, oldest first. */

export interface RailOutboxEntry<Type extends SentType = SentType> {
  connectionId: string;
  type: Type;
  payload: SentEvents[Type];
  /** The event's id on the rail: the same for every attempt, so that it lands once. */
  cid: string;
  /** When it was queued, in milliseconds. */
  at: number;
  /** The document that it sends, the version of it in short, and how many had arrived before. */
  docId?: string;
  as?: string;
  landed?: number;
  /** It has been tried, and waits for signal. */
  waits?: boolean;
}

const RAIL_OUT_K = 'vlm_rail_outbox';
const RAIL_OUT_MAX = 500;
/** What can be said again from the records. Everything else exists only here until it has landed. */
const REPEATABLE: readonly SentType[] = [
  'job.updated',
  'crew.profile',
  'addrbook.set',
  'status.changed',
];

export function waitingEvents(): RailOutboxEntry[] {
  return parseList<RailOutboxEntry>(readText(RAIL_OUT_K)).filter(
    (entry) => isObject(entry) && entry.connectionId && entry.type && entry.cid,
  );
}

function write(entries: readonly RailOutboxEntry[], whenFull?: () => void): void {
  const repeatable = entries.filter(({ type }) => REPEATABLE.includes(type));
  const spare = repeatable.slice(0, Math.max(0, entries.length - RAIL_OUT_MAX));
  const kept = entries.filter((entry) => !spare.includes(entry));
  writeText(RAIL_OUT_K, JSON.stringify(kept), whenFull);
}

/**
 * Puts an event at the end of the list in place of what it makes pointless: itself, and older news
 * about the same thing for the same end.
 */
export function queueEvent(entry: RailOutboxEntry): RailOutboxEntry {
  const { connectionId, cid, docId, as } = entry;
  const subject = subjectOf(entry);
  const entries = waitingEvents();
  const same = docId && entries.find((older) => older.docId === docId && older.as === as);
  // It may be on its way, or have arrived: under another id it would arrive twice.
  if (same && same.connectionId === connectionId) return same;
  const replaced = entries.filter(
    (older) =>
      older.connectionId === connectionId &&
      (older.cid === cid || (subject !== null && subjectOf(older) === subject)),
  );
  // A job that never arrived, or that should open again on the phone, is more than an update.
  const isHandOver = replaced.some(({ type }) => type === 'job.assigned');
  const type = entry.type === 'job.updated' && isHandOver ? 'job.assigned' : entry.type;
  const waits = replaced.some((older) => older.cid === cid && older.waits);
  const queued = { ...entry, type, ...(waits && { waits }) };
  write([...entries.filter((older) => !replaced.includes(older)), queued]);
  return queued;
}

/** Notes that an event waits for signal; false when that was known. */
export function noteWaiting({ connectionId, cid }: RailOutboxEntry): boolean {
  const entries = waitingEvents();
  const entry = entries.find((held) => held.connectionId === connectionId && held.cid === cid);
  if (!entry || entry.waits) return false;
  entry.waits = true;
  write(entries, () => toast("Device storage full — couldn't save the team update"));
  return true;
}

/** Puts an event in the place of the one that it was; null when that doesn't wait any more. */
export function updateEvent(
  { connectionId, cid }: RailOutboxEntry,
  now: RailOutboxEntry,
): RailOutboxEntry | null {
  const entries = waitingEvents();
  const place = entries.findIndex((held) => held.connectionId === connectionId && held.cid === cid);
  if (place < 0) return null;
  write(entries.with(place, now));
  return now;
}

export function dropEvent({ connectionId, cid }: RailOutboxEntry): void {
  write(waitingEvents().filter((held) => held.connectionId !== connectionId || held.cid !== cid));
}

export function railOutboxHas(connectionId: string, cid: string): boolean {
  return waitingEvents().some((held) => held.connectionId === connectionId && held.cid === cid);
}

/** Whether a document is on its way to the property manager as soon as there is signal. */
export function railDocWaits(docId: string): boolean {
  return waitingEvents().some((held) => held.docId === docId);
}

export function railDropQueuedType(connectionId: string, type: SentType): void {
  write(waitingEvents().filter((held) => held.connectionId !== connectionId || held.type !== type));
}

/** What an event is news about; null for one that says something of its own, as a message does. */
function subjectOf({ type, payload, docId }: RailOutboxEntry): string | null {
  if (docId) return `document ${docId}`;
  const about = payload as unknown as Record<string, unknown>;
  switch (type) {
    case 'job.assigned':
    case 'job.updated':
      return `job ${isObject(about.job) ? about.job.id : ''}`;
    case 'job.unassigned':
    case 'job.removed':
      return `job ${about.jobId}`;
    case 'crew.profile':
    case 'addrbook.set':
      return type;
    case 'status.changed':
      return `repair ${about.repair_id}`;
    default:
      return null;
  }
}
