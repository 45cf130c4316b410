import { parseList, parseObject } from '#core/text';
import type { StoredRecord } from '#core/types';
import { heldList } from './held-lists';
import { ownerTag } from './session';
import { readRows, readText, removeKey, removeRow, writeRow } from './storage';

/**
 * The changes that wait to go up. An entry refers to its record and never copies it, so that an
 * upload always sends the latest version, and nothing leaves before it has arrived.
 */

export interface OutboxEntry {
  readonly type: string;
  readonly recordId: string;
  readonly op: 'upsert' | 'delete';
  /** When it was queued, in milliseconds: of a delete also the time that it counts from. */
  readonly ts: number;
  /** What goes up for a deleted record, which is gone from here; older versions didn't note it. */
  readonly payload?: object;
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

const GROUP = 'quorvel_outbox';

/** By owner, and then by the record that they are about. */
const outboxes = new Map<string, Map<string, OutboxEntry>>();

/**
 * Takes in what the device holds; false when some of it can't be read any more. The name of such a row
 * still tells the record, which goes up as it is.
 */
export async function readOutbox(): Promise<boolean> {
  outboxes.clear();
  const rows = (await readRows(GROUP)).map(([row, text]) => {
    const [owner = '', type = '', ...id] = String(row).split(' ');
    const stored = parseObject(text) as Pick<OutboxEntry, 'op' | 'ts' | 'payload'> | null;
    const { op, ts, payload } = stored ?? { op: 'upsert', ts: Date.now() };
    return { owner, entry: { type, recordId: id.join(' '), op, ts, payload }, isWhole: !!stored };
  });
  for (const { owner, entry } of rows.sort((a, b) => a.entry.ts - b.entry.ts)) {
    outboxOf(owner).set(nameOf(entry), entry);
  }
  return rows.every(({ isWhole }) => isWhole);
}

/** What waits for an owner, oldest first. */
export function _outbox(owner: string): OutboxEntry[] {
  return [...outboxOf(owner).values()];
}

/** The delete of a record that the backend hasn't heard of. */
export function waitingDelete(
  owner: string | null,
  type: string,
  recordId: string,
): OutboxEntry | undefined {
  const entry = owner === null ? undefined : outboxOf(owner).get(nameOf({ type, recordId }));
  return entry?.op === 'delete' ? entry : undefined;
}

/** Queues an operation; the last one queued for a record wins. */
export function _enqueue(owner: string, entry: OutboxEntry): void {
  const outbox = outboxOf(owner);
  const name = nameOf(entry);
  outbox.delete(name);
  outbox.set(name, entry);
  writeRow(GROUP, `${owner} ${name}`, () => JSON.stringify({ owner, ...entry }));
}

/** Takes out exactly the entries that went up; what was queued again meanwhile stays. */
export function clearSent(owner: string, sent: readonly OutboxEntry[]): void {
  const outbox = outboxOf(owner);
  for (const entry of sent) {
    const name = nameOf(entry);
    if (outbox.get(name) !== entry) continue;
    outbox.delete(name);
    removeRow(GROUP, `${owner} ${name}`);
  }
}

export function forgetOutbox(owner: string): void {
  clearSent(owner, _outbox(owner));
}

/** How many changes of an owner would be lost with this device's data. */
export function unsentCount(owner: string): number {
  return outboxOf(owner).size + (owner === ownerTag() ? railEventsWaiting() : 0);
}

/** What waits for the other side of a rail connection, as the rail keeps it. */
function railEventsWaiting(): number {
  return parseList(readText('vlm_rail_outbox')).length;
}

/** The rows that entries stand for; an upsert whose record is no longer stored gives none. */
export function rowsFor(owner: string, entries: readonly OutboxEntry[]): RecordRow[] {
  const updated_at = new Date().toISOString();
  return entries.flatMap((entry): RecordRow[] => {
    const { type, recordId, op, ts } = entry;
    const row = { user_id: owner, type, record_id: recordId, updated_at };
    if (op === 'delete') {
      const payload = entry.payload ?? { id: recordId, deleted: true, _u: ts };
      return [{ ...row, payload, deleted: true }];
    }
    const payload: StoredRecord | undefined = heldList(`vlm_${type}`).find(recordId);
    return payload ? [{ ...row, payload, deleted: false }] : [];
  });
}

function outboxOf(owner: string): Map<string, OutboxEntry> {
  let outbox = outboxes.get(owner);
  if (!outbox) outboxes.set(owner, (outbox = new Map()));
  const older = readText(`${GROUP}_${owner}`);
  if (older !== null) takeOver(owner, older);
  return outbox;
}

/** Older versions kept all entries of an owner in one text. */
function takeOver(owner: string, text: string): void {
  removeKey(`${GROUP}_${owner}`);
  try {
    const stored: unknown = JSON.parse(text);
    if (Array.isArray(stored)) for (const entry of stored) _enqueue(owner, entry as OutboxEntry);
  } catch {
    // Unreadable text stands for no changes.
  }
}

/** Tells the entries of an owner apart: one for each record. */
export function nameOf({ type, recordId }: Pick<OutboxEntry, 'type' | 'recordId'>): string {
  return `${type} ${recordId}`;
}
