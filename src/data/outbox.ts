import type { StoredRecord } from '#core/types';
import { readText, removeKey, writeText } from './storage';
import { storedRecords, timeOfDelete } from './store';

/**
 * The changes that wait to go up, one list an owner. It holds references, never copies, so that an
 * upload always sends the latest saved version, and nothing leaves it before it has arrived.
 */

export interface OutboxEntry {
  type: string;
  recordId: string;
  op: 'upsert' | 'delete';
  /** When it was queued, in milliseconds; tells an entry from a later one for the same record. */
  ts: number;
}

/** One row of the backend's records table, as it goes up. */
export interface RecordRow {
  user_id: string;
  type: string;
  record_id: string;
  payload: object;
  deleted: boolean;
  updated_at: string;
}

function outboxKey(owner: string): string {
  return `quorvel_outbox_${owner}`;
}

export function _outbox(owner: string): OutboxEntry[] {
  try {
    const stored: unknown = JSON.parse(readText(outboxKey(owner)) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function _saveOutbox(owner: string, entries: readonly OutboxEntry[]): void {
  if (entries.length) writeText(outboxKey(owner), JSON.stringify(entries));
  else removeKey(outboxKey(owner));
}

export function forgetOutbox(owner: string): void {
  removeKey(outboxKey(owner));
}

/** Queues one operation for each id; the last one queued for a record wins. */
export function _enqueue(
  owner: string,
  type: string,
  ids: readonly string[],
  op: OutboxEntry['op'],
): void {
  const queued = new Set(ids);
  const before = _outbox(owner);
  // Two saves within one millisecond must not share a stamp: the upload of the first would
  // clear the entry of the second.
  const time = op === 'delete' ? timeOfDelete(ids) : Date.now();
  const ts = Math.max(time, (before.at(-1)?.ts ?? 0) + 1);
  _saveOutbox(owner, [
    ...before.filter((entry) => entry.type !== type || !queued.has(entry.recordId)),
    ...Array.from(queued, (recordId) => ({ type, recordId, op, ts })),
  ]);
}

/** Takes out exactly the entries that went up; what was queued again meanwhile stays. */
export function clearSent(owner: string, sent: readonly OutboxEntry[]): void {
  const identity = (entry: OutboxEntry) => `${entry.ts} ${entry.type} ${entry.recordId}`;
  const gone = new Set(sent.map(identity));
  _saveOutbox(
    owner,
    _outbox(owner).filter((entry) => !gone.has(identity(entry))),
  );
}

/** The rows that entries stand for; an upsert whose record is no longer stored gives none. */
export function rowsFor(owner: string, entries: readonly OutboxEntry[]): RecordRow[] {
  const updated_at = new Date().toISOString();
  const stored = new Map<string, Map<string, StoredRecord>>();
  for (const type of new Set(entries.map((entry) => entry.type))) {
    const upserts = entries.filter((entry) => entry.type === type && entry.op === 'upsert');
    const ids = upserts.map((entry) => entry.recordId);
    stored.set(type, storedRecords(`vlm_${type}`, ids));
  }
  return entries.flatMap(({ type, recordId, op, ts }): RecordRow[] => {
    const row = { user_id: owner, type, record_id: recordId, updated_at };
    if (op === 'delete') {
      return [{ ...row, payload: { id: recordId, deleted: true, _u: ts }, deleted: true }];
    }
    const payload = stored.get(type)?.get(recordId);
    return payload ? [{ ...row, payload, deleted: false }] : [];
  });
}
