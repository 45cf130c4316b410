import { joined, survivingVersion } from '#core/record-versions';
import { isObject } from '#core/text';
import type { StoredRecord } from '#core/types';
import { wait } from '#core/waits';
import { SETTINGS } from '#platform/build-settings';
import { _hasId, heldList } from './held-lists';
import { noteDelete } from './known-deletes';
import { listAt, type ListName, type RecordOf } from './lists';
import { nameOf, type OutboxEntry, type RecordRow } from './outbox';
import { patientRequest } from './patient-request';
import { noteChange } from './records';
import { writeText } from './storage';
import { SETTINGS_LEGACY_KEY } from './store';
import { queueChanges } from './uploads';

/** Reading the backend's records and joining them with those that the device holds. */

export interface PulledRow extends RecordRow {
  payload: StoredRecord;
  /** Set by the backend on every write: the order of the pull and the value of its cursor. */
  server_updated_at: string;
}

const _SB_PAGE = 1000;
/** How long to wait before asking again for a page that was lost; after the last the pull has failed. */
const NEXT_TRIES_MS = [500, 2000, 5000];

/** All rows of an owner that the backend wrote after the cursor. */
export async function _pullPages(owner: string, cursor: string): Promise<PulledRow[]> {
  const address =
    `${SETTINGS.SB_URL}/rest/v1/vlm_records?user_id=eq.${encodeURIComponent(owner)}` +
    `&order=server_updated_at.asc,record_id.asc&limit=${_SB_PAGE}`;
  const rows: PulledRow[] = [];
  let filter = cursor && `&server_updated_at=gt.${encodeURIComponent(cursor)}`;
  for (;;) {
    // Without a connection the first page fails at once; later ones have something to lose.
    const page = await readPage(address + filter, rows.length ? NEXT_TRIES_MS : []);
    rows.push(...page);
    const last = page.at(-1);
    if (!last || page.length < _SB_PAGE) return rows;
    filter = after(last);
  }
}

async function readPage(address: string, nextTries: readonly number[]): Promise<PulledRow[]> {
  try {
    const { ok, status, text } = await patientRequest(address, {});
    if (!ok) throw new Error(`pull page failed: ${status}`);
    return JSON.parse(text || '[]') as PulledRow[];
  } catch (failure) {
    const [pause, ...others] = nextTries;
    if (pause === undefined) throw failure;
    await wait(pause);
    return readPage(address, others);
  }
}

/**
 * Many rows share a timestamp (one upload writes hundreds), so the id decides between them. The time
 * alone is asked for as well: by that the database finds the page's start without sorting the rest.
 */
function after(row: PulledRow): string {
  const [time, id] = [row.server_updated_at, row.record_id].map(
    (value) => `"${String(value).replace(/["\\]/g, '\\$&')}"`,
  );
  const strictly = `(server_updated_at.gt.${time},and(server_updated_at.eq.${time},record_id.gt.${id}))`;
  return (
    `&server_updated_at=gte.${encodeURIComponent(row.server_updated_at)}` +
    `&or=${encodeURIComponent(strictly)}`
  );
}

/** Settings once were one record; it is parked for the settings store and never merged. */
function _isLegacySettingsRow(row: PulledRow): boolean {
  return row.type === 'settings' && row.record_id === 'settings';
}

/** The lists that a pull has changed, each with the records that it replaced as they were. */
export type Replaced = { readonly [Name in ListName]?: readonly RecordOf<Name>[] };

/** Joins rows with the lists, and sends back what only this device knows of their records. */
export function mergeRows(rows: readonly PulledRow[], unsent: readonly OutboxEntry[]): Replaced {
  const replaced = new Map<ListName, StoredRecord[]>();
  const owed: OutboxEntry[] = [];
  const waiting = new Map(unsent.map((entry) => [nameOf(entry), entry]));
  for (const row of rows) {
    const { type, record_id: recordId } = row;
    const name = listAt(`vlm_${type}`);
    const held = heldList(`vlm_${type}`).find(String(recordId));
    if (_isLegacySettingsRow(row)) writeText(SETTINGS_LEGACY_KEY, JSON.stringify(row.payload));
    else {
      const isNews = mergeRow(row, held, waiting.get(nameOf({ type, recordId })));
      if (held && knowsMore(row)) owed.push({ type, recordId, op: 'upsert', ts: Date.now() });
      if (!isNews) continue;
    }
    if (!name) continue;
    const before = replaced.get(name) ?? [];
    replaced.set(name, before);
    if (held) before.push(held);
  }
  for (const name of replaced.keys()) noteChange(name);
  for (const entry of owed) queueChanges([entry]);
  return Object.fromEntries(replaced) as Replaced;
}

/**
 * Whether the device holds more of a record than the backend: somebody has deleted it there and a
 * third device brought it back, with what that one knew.
 */
function knowsMore({ type, record_id, deleted, payload }: PulledRow): boolean {
  const held = heldList(`vlm_${type}`).find(String(record_id));
  return !deleted && held !== undefined && sortedText(held) !== sortedText(payload);
}

/**
 * Whether a record outlasts a delete: it does when somebody has changed it afterwards. Undefined where the
 * backend has to hear first what waits here; the row comes again then. It keeps payments for the day when their
 * invoice comes back, and an invoice that has gone out stands against the delete of a draft.
 */
function outlastsDelete(
  record: StoredRecord,
  deleted: object,
  deletedAt: number,
  waiting: OutboxEntry | undefined,
): boolean | undefined {
  if (waiting?.op === 'delete' && 'payments' in deleted) return undefined;
  if ((record._u ?? 0) > deletedAt) return true;
  return waiting && ('payments' in record || 'unsent' in deleted) ? undefined : false;
}

/** Answers whether the row was news: most of them only bring back what this device has sent. */
function mergeRow(
  row: PulledRow,
  held: StoredRecord | undefined,
  waiting: OutboxEntry | undefined,
): boolean {
  const { type, payload } = row;
  const id = String(row.record_id);
  const list = heldList(`vlm_${type}`);
  const time = payload?._u ?? 0;
  if (row.deleted) {
    noteDelete(type, id, time);
    if (!held) return false;
    const outlasts = outlastsDelete(held, payload ?? {}, time, waiting);
    if (outlasts) list.put(survivingVersion(held, time));
    if (outlasts !== false) return false;
    list.remove(id);
    return true;
  }
  if (!_hasId(payload)) return false;
  // What was deleted here must not come back because the backend hasn't heard of it yet.
  const isDeleted =
    waiting?.op === 'delete' &&
    !outlastsDelete(payload, waiting.payload ?? {}, waiting.ts, waiting);
  if (isDeleted) return false;
  const version = held ? joined(held, payload) : payload;
  if (held && sortedText(held) === sortedText(version)) return false;
  list.put(version);
  return true;
}

/** The backend gives the fields of a record in an order of its own. */
function sortedText(value: unknown): string {
  return JSON.stringify(value, (_name, part: unknown) =>
    isObject(part) ? Object.fromEntries(Object.entries(part).sort()) : part,
  );
}
