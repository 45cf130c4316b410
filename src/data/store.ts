import { guarded } from '#core/guard';
import type { StoredRecord } from '#core/types';
import { _isDemoMode, SB_ENABLED } from './mode';
import { sbUser } from './session';
import { newestPages, readPages, readText, removeKey, writePages, writeText } from './storage';
import { sbSync } from './sync';

/** The record lists that belong to the business and sync, by storage key. */
export const K = {
  jobs: 'vlm_jobs',
  docs: 'vlm_docs',
  cust: 'vlm_cust',
  /** Never written; older versions and their backups have it. */
  cnt: 'vlm_cnt',
  ib: 'vlm_ib',
  exp: 'vlm_exp',
  km: 'vlm_km',
  prods: 'vlm_prods',
  settings: 'vlm_settings',
  odo: 'vlm_odometer',
  todos: 'vlm_todos',
  recurStop: 'vlm_recur_stop',
  sent: 'vlm_sent',
  savedAddr: 'vlm_saved_addr',
  subbies: 'vlm_subbies',
  vehicles: 'vlm_vehicles',
  times: 'vlm_times',
  crew: 'vlm_crew',
  railConn: 'vlm_rail_conn',
  railPend: 'vlm_rail_pend',
} as const;

export type StoreKey = (typeof K)[keyof typeof K];

/** What stays on the device and yet belongs to one business: wiped together with its lists. */
const NON_K_ACCOUNT_KEYS = [
  'vlm_settings_legacy',
  'vlm_coach_seen',
  'vlm_rail_v2',
  'vlm_rail_pending_v2',
  'vlm_rail',
  'vlm_rail_pending',
  'vlm_rail_sent',
  'vlm_rail_outbox',
  'vlm_people_roster',
  'vlm_odometer_legacy',
  'vlm_recur_stop_legacy',
];

/** Ends the name under which a list that can't be read is kept aside. */
const UNREADABLE = '_unreadable';

/** In records. Larger pages make a save write more, smaller ones make the start read more rows. */
const USUAL_PAGE = 32;
const LONGEST_PAGE = 64;
/** Beyond so many records, parsing every page is quicker than looking for the right ones. */
const FEW = 8;

/** By id, the times of records that another device's faster clock has stamped. */
const stampsAhead = new Map<string, number>();

/** The key under which a list is kept: the demo has twins of them all. */
export function dk(key: string): string {
  return _isDemoMode ? `demo_${key}` : key;
}

export function _hasId(record: unknown): record is StoredRecord {
  const id = (record as Partial<StoredRecord> | null | undefined)?.id;
  return id != null && id !== '';
}

/** The stored list under a key; empty when nothing readable is stored. */
export function load<T = StoredRecord>(key: string): T[] {
  const pages = readPages(dk(key));
  if (pages) return pages.flatMap((page) => (contents(page) ?? []) as T[]);
  return (contents(readText(dk(key))) ?? []) as T[];
}

/** Writes a whole list: stamps the records that changed and hands them to sync. */
export function save<T extends object>(key: StoreKey, list: T[]): void {
  const groups = grouped(list);
  const pages = groups.map(asText);
  const changed = list.every(_hasId) ? stampChanges(dk(key), groups, pages) : undefined;
  writeList(dk(key), pages);
  if (_isDemoMode || !SB_ENABLED) return;
  guarded('sync after a save', () => sbSync(key, list, changed));
}

/** Writes a list as it is: for merges and repairs, which neither stamp nor upload. */
export function storeList(key: string, list: readonly object[]): void {
  writeList(dk(key), grouped(list).map(asText));
}

/** The stored versions of some records by id, found without parsing the whole list for a few. */
export function storedRecords(key: string, ids: readonly string[]): Map<string, StoredRecord> {
  const wanted = new Set(ids);
  const found = new Map<string, StoredRecord>();
  const mentions = (page: string) =>
    [...wanted].some((id) => page.includes(asText(id).slice(1, -1)));
  const pages = newestPages(dk(key));
  // What is asked for has mostly just been saved: it stands in the pages written last.
  for (const page of pages ?? [readText(dk(key))]) {
    if (!wanted.size) break;
    if (pages && wanted.size <= FEW && !mentions(page as string)) continue;
    const records = contents(page);
    for (const record of Array.isArray(records) ? records.filter(_hasId) : []) {
      if (wanted.delete(String(record.id))) found.set(String(record.id), record);
    }
  }
  return found;
}

/**
 * Stamps the records that differ from their stored versions, in the list and in its pages, and
 * answers their ids; undefined when what is stored can't be compared. Whole pages are compared
 * first: after the usual save all but one are equal.
 */
function stampChanges(
  key: string,
  groups: readonly object[][],
  pages: string[],
): string[] | undefined {
  const before = new Set(readPages(key) ?? [readText(key) ?? '']);
  const after = new Set(pages);
  const stored = new Map<string, StoredRecord>();
  const now = Date.now();
  const person = sbUser();
  for (const page of before) {
    if (after.has(page)) continue;
    const records = contents(page);
    if (!Array.isArray(records)) return undefined;
    for (const record of records.filter(_hasId)) {
      stored.set(String(record.id), record);
      if (record._u! > now) stampsAhead.set(String(record.id), record._u!);
    }
  }

  const changed: string[] = [];
  for (const [at, group] of groups.entries()) {
    if (before.has(pages[at]!)) continue;
    for (const record of group.filter(_hasId)) {
      const was = stored.get(String(record.id));
      if (!was || withoutTime(record) !== withoutTime(was)) {
        // Another device's clock may be ahead: what changes its version is later all the same.
        record._u = Math.max(now, (was?._u ?? 0) + 1);
        if (person) record._by = person;
        if (was && isPaid(was) && !isPaid(record)) record._unpaid = record._u;
        changed.push(String(record.id));
      } else if (was._u !== undefined) {
        record._u = was._u;
      }
    }
    pages[at] = asText(group);
  }
  return changed;
}

/** When records that a save has just taken out of their list were deleted: after their last change. */
export function timeOfDelete(ids: readonly string[]): number {
  return ids.reduce((time, id) => Math.max(time, (stampsAhead.get(id) ?? 0) + 1), Date.now());
}

function withoutTime(record: StoredRecord): string {
  return JSON.stringify({ ...record, _u: undefined });
}

/** Keeps aside what can't be read any more, for somebody to rescue; true when there was any. */
export function setUnreadableAside(): boolean {
  const unreadable = Object.values(K).filter(
    (key) => !readPages(key) && contents(readText(key)) === undefined,
  );
  for (const key of unreadable) writeList(key, []);
  return unreadable.length > 0;
}

function writeList(key: string, pages: readonly string[]): void {
  const replaced = readPages(key) ? null : readText(key);
  const aside = key + UNREADABLE;
  // Somebody may still be able to rescue what it holds.
  if (replaced && contents(replaced) === undefined && readText(aside) === null) {
    writeText(aside, replaced);
  }
  writePages(key, pages);
}

/** What a stored text holds; an empty list for nothing, undefined when it can't be read. */
function contents(text: string | null): unknown {
  try {
    return JSON.parse(text || '[]') || [];
  } catch {
    return undefined;
  }
}

/**
 * Cuts a list into the groups that are stored as pages. Ids decide where a page ends, so that a
 * record that comes or goes moves no boundary but those beside it.
 */
function grouped<T extends object>(list: readonly T[]): T[][] {
  const groups: T[][] = [];
  let start = 0;
  for (let at = 1; at <= list.length; at++) {
    if (at < list.length && at - start < LONGEST_PAGE && !startsPage(list[at])) continue;
    groups.push(list.slice(start, at));
    start = at;
  }
  return groups;
}

/** JSON in plain ASCII: one curly quote would double what its whole page takes in memory. */
function asText(value: unknown): string {
  return JSON.stringify(value).replace(
    /[\u0080-\uffff]/g,
    (character) => `\\u${character.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );
}

function startsPage(record: unknown): boolean {
  if (!_hasId(record)) return false;
  const id = String(record.id);
  let hash = 0;
  for (let at = 0; at < id.length; at++) hash = Math.imul(hash ^ id.charCodeAt(at), 0x01000193);
  return (hash >>> 8) % USUAL_PAGE === 0;
}

/**
 * Joins a pulled list into the local one by id. The later change wins, and the backend's when they
 * are equal. But a paid record is only turned back by somebody who saw it paid, whatever the times
 * of other changes say.
 */
export function _mergeById<T extends object>(local: T[], cloud: T[]): T[] {
  const merged = new Map<string, T>();
  for (const record of local) {
    if (_hasId(record)) merged.set(String(record.id), record);
  }
  for (const record of cloud) {
    if (!_hasId(record)) continue;
    const held = merged.get(String(record.id));
    if (!held || !outlasts(held, record)) merged.set(String(record.id), record);
  }
  return [...merged.values()];
}

function outlasts(held: Partial<StoredRecord>, cloud: Partial<StoredRecord>): boolean {
  const [heldTime, cloudTime] = [held._u ?? 0, cloud._u ?? 0];
  if (isPaid(held) === isPaid(cloud)) return heldTime > cloudTime;
  return isPaid(held) ? heldTime >= (cloud._unpaid ?? 0) : (held._unpaid ?? 0) > cloudTime;
}

function isPaid(record: object): boolean {
  return 'status' in record && record.status === 'paid';
}

/** Removes what belongs to the business on this device besides the lists of `K`. */
export function wipeNonKAccountKeys(): void {
  const aside = Object.values(K).map((key) => key + UNREADABLE);
  for (const key of [...NON_K_ACCOUNT_KEYS, ...aside]) {
    removeKey(key);
    removeKey(`demo_${key}`);
  }
}
