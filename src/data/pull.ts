import { isObject } from '#core/text';
import type { StoredRecord } from '#core/types';
import { SETTINGS } from '#platform/build-settings';
import { sbFetch, sbHeaders } from './backend-client';
import type { OutboxEntry, RecordRow } from './outbox';
import { SETTINGS_LEGACY_KEY } from './settings-store';
import { writeText } from './storage';
import { _hasId, _mergeById, load, storedRecords, storeList } from './store';

/** Reading the backend's records and merging them into the stored lists. */

export interface PulledRow extends RecordRow {
  payload: StoredRecord;
  /** Set by the backend on every write: the order of the pull and the value of its cursor. */
  server_updated_at: string;
}

export interface Merged {
  /** The time of the last row before the first that was left out: the next pull starts there. */
  upTo: string;
  /** False when rows were left out. */
  complete: boolean;
  /** The storage keys of what is different now. */
  changed: Set<string>;
}

interface Arrived {
  records: StoredRecord[];
  /** When each deleted record was deleted, by id. */
  deletes: Map<string, number>;
}

const _SB_PAGE = 1000;
/** A connection that died without a word must not hold up sync for as long as the system lets it. */
export const HUNG_MS = 120_000;

/** All rows of an owner that the backend wrote after the cursor. */
export async function _pullPages(owner: string, cursor: string): Promise<PulledRow[]> {
  const address =
    `${SETTINGS.SB_URL}/rest/v1/vlm_records?user_id=eq.${encodeURIComponent(owner)}` +
    `&order=server_updated_at.asc,record_id.asc&limit=${_SB_PAGE}`;
  const rows: PulledRow[] = [];
  let filter = cursor && `&server_updated_at=gt.${encodeURIComponent(cursor)}`;
  for (;;) {
    const response = await sbFetch(address + filter, {
      headers: sbHeaders(),
      signal: AbortSignal.timeout(HUNG_MS),
    });
    if (!response.ok) throw new Error(`pull page failed: ${response.status}`);
    const page = JSON.parse((await response.text()) || '[]') as PulledRow[];
    rows.push(...page);
    const last = page.at(-1);
    if (!last || page.length < _SB_PAGE) return rows;
    filter = `&or=${encodeURIComponent(strictlyAfter(last))}`;
  }
}

/** Many rows share a timestamp (one upload writes hundreds), so the id decides between them. */
function strictlyAfter(row: PulledRow): string {
  const [time, id] = [row.server_updated_at, row.record_id].map(
    (value) => `"${String(value).replace(/["\\]/g, '\\$&')}"`,
  );
  return `(server_updated_at.gt.${time},and(server_updated_at.eq.${time},record_id.gt.${id}))`;
}

/** Settings once were one record; it is parked for the settings store and never merged. */
export function _isLegacySettingsRow(row: PulledRow): boolean {
  return row.type === 'settings' && row.record_id === 'settings';
}

/**
 * Merges rows into the stored lists, each list written once. A record that waits to go up stays as
 * it is here: the backend joins the two versions, payments and all, and then brings the result.
 */
export function mergeRows(rows: readonly PulledRow[], unsent: readonly OutboxEntry[]): Merged {
  const kinds = new Map<string, Arrived>();
  const merged: Merged = { upTo: '', complete: true, changed: new Set() };
  const waiting = new Set(
    unsent.filter(({ op }) => op === 'upsert').map(({ type, recordId }) => `${type} ${recordId}`),
  );
  for (const row of rows) {
    if (waiting.has(`${row.type} ${row.record_id}`)) {
      merged.complete = false;
      continue;
    }
    if (merged.complete) merged.upTo = row.server_updated_at;
    if (_isLegacySettingsRow(row)) {
      writeText(SETTINGS_LEGACY_KEY, JSON.stringify(row.payload));
      merged.changed.add(SETTINGS_LEGACY_KEY);
      continue;
    }
    const kind: Arrived = kinds.get(row.type) ?? { records: [], deletes: new Map() };
    kinds.set(row.type, kind);
    if (row.deleted) kind.deletes.set(String(row.record_id), row.payload?._u ?? 0);
    else kind.records.push(row.payload);
  }
  // A record deleted here must not come back because the backend hasn't heard of it yet.
  for (const { type, recordId, op, ts } of unsent) {
    if (op === 'delete') kinds.get(type)?.deletes.set(recordId, ts);
  }
  for (const [type, kind] of kinds) {
    const key = `vlm_${type}`;
    if (isNews(key, kind)) {
      mergeKind(key, kind);
      merged.changed.add(key);
    }
  }
  return merged;
}

/** Most rows only bring back what this device has sent: then the list needn't be read. */
function isNews(key: string, { records, deletes }: Arrived): boolean {
  const ids = records.filter(_hasId).map(({ id }) => String(id));
  const stored = storedRecords(key, [...ids, ...deletes.keys()]);
  return (
    records.some((record) => sortedText(record) !== sortedText(stored.get(String(record?.id)))) ||
    [...deletes.keys()].some((id) => stored.has(id))
  );
}

/** The backend gives the fields of a record in an order of its own. */
function sortedText(value: unknown): string {
  return JSON.stringify(value, (_name, part: unknown) =>
    isObject(part) ? Object.fromEntries(Object.entries(part).sort()) : part,
  );
}

function mergeKind(key: string, { records, deletes }: Arrived): void {
  const local = storedList(key);
  // A record without an id can't be matched with anything: it stays as it is.
  const merged = records.length
    ? [...local.filter((record) => !_hasId(record)), ..._mergeById(local, records)]
    : local;
  const kept = merged.filter((record) => {
    const deletedAt = _hasId(record) ? deletes.get(String(record.id)) : undefined;
    return deletedAt === undefined || (record._u ?? 0) > deletedAt;
  });
  storeList(key, kept);
}

/** The stored records of a list; none when what is stored isn't a list. */
export function storedList(key: string): StoredRecord[] {
  const stored: unknown = load(key);
  return Array.isArray(stored) ? stored : [];
}
