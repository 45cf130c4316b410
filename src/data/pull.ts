import type { StoredRecord } from '#core/types';
import { SETTINGS } from '#platform/build-settings';
import { sbFetch, sbHeaders } from './backend-client';
import type { OutboxEntry, RecordRow } from './outbox';
import { SETTINGS_LEGACY_KEY } from './settings-store';
import { writeText } from './storage';
import { _hasId, _mergeById, load, storeList } from './store';

/** Reading the backend's records and merging them into the stored lists. */

export interface PulledRow extends RecordRow {
  payload: StoredRecord;
  /** Set by the backend on every write: the order of the pull and the value of its cursor. */
  server_updated_at: string;
}

export interface Merged {
  newest: string;
  sawSettingsGroups: boolean;
  /** By kind that arrived: the ids of what the device holds alone, or newer than the backend. */
  ahead: ReadonlyMap<string, readonly string[]>;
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
 * Merges rows into the stored lists, each list written once. `unsent` is what waits to go up: a
 * record deleted here must not come back because the backend hasn't heard of it yet.
 */
export function mergeRows(rows: readonly PulledRow[], unsent: readonly OutboxEntry[]): Merged {
  const kinds = new Map<string, Arrived>();
  const merged = { newest: '', sawSettingsGroups: false, ahead: new Map<string, string[]>() };
  for (const row of rows) {
    if (row.server_updated_at > merged.newest) merged.newest = row.server_updated_at;
    const kind: Arrived = kinds.get(row.type) ?? { records: [], deletes: new Map() };
    kinds.set(row.type, kind);
    if (row.deleted) {
      kind.deletes.set(String(row.record_id), row.payload?._u ?? 0);
    } else if (_isLegacySettingsRow(row)) {
      writeText(SETTINGS_LEGACY_KEY, JSON.stringify(row.payload));
    } else {
      kind.records.push(row.payload);
      if (row.type === 'settings') merged.sawSettingsGroups = true;
    }
  }
  for (const { type, recordId, op, ts } of unsent) {
    if (op === 'delete') kinds.get(type)?.deletes.set(recordId, ts);
  }
  for (const [type, kind] of kinds) merged.ahead.set(type, mergeKind(type, kind));
  return merged;
}

/** The stored records of a list; none when what is stored isn't a list. */
export function storedList(key: string): StoredRecord[] {
  const stored: unknown = load(key);
  return Array.isArray(stored) ? stored : [];
}

/** Answers the ids of the local records that the backend lacks in this version. */
function mergeKind(type: string, { records, deletes }: Arrived): string[] {
  const key = `vlm_${type}`;
  const local = storedList(key);
  // A record without an id can't be matched with anything: it stays as it is.
  const merged = records.length
    ? [...local.filter((record) => !_hasId(record)), ..._mergeById(local, records)]
    : local;
  const kept = merged.filter((record) => {
    const deletedAt = _hasId(record) ? deletes.get(String(record.id)) : undefined;
    return deletedAt === undefined || (record._u ?? 0) > deletedAt;
  });
  if (records.length || kept.length < local.length) storeList(key, kept);

  const arrived = new Set(records);
  return kept
    .filter((record) => _hasId(record) && !arrived.has(record))
    .map((record) => String(record.id));
}
