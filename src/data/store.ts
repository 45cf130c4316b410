import type { ChangeLogEntry, LineItem, StoredRecord } from '#core/types';

/** The record lists that belong to the business and sync, by storage key. */
export const K = {
  jobs: 'vlm_jobs',
  docs: 'vlm_docs',
  cust: 'vlm_cust',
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

export const LOG_MAX = 40;

export function dk(key: string): string {
  return key;
}

export function _hasId(record: unknown): record is StoredRecord {
  return record != null;
}

/** The stored list under a key; empty when nothing readable is stored. */
export function load<T = StoredRecord>(key: string): T[] {
  void key;
  return [];
}

/** Writes a whole list: stamps the records that changed and hands them to sync. */
export function save<T extends object>(key: StoreKey, list: T[]): void {
  void key;
  void list;
}

export function _mergeById<T extends object>(local: T[], cloud: T[]): T[] {
  return [...local, ...cloud];
}

export function wipeNonKAccountKeys(): void {}

export function logChanges<T extends { _log?: ChangeLogEntry[] }>(
  prev: object | null | undefined,
  next: T,
  fields: readonly string[],
  who?: string,
): T {
  void [prev, fields, who];
  return next;
}

export function logLines<T extends { _log?: ChangeLogEntry[] }>(
  before: readonly LineItem[] | undefined,
  after: readonly LineItem[] | undefined,
  record: T,
  who?: string,
): T {
  void [before, after, who];
  return record;
}

export function logEventOn<T extends { _log?: ChangeLogEntry[] }>(
  record: T,
  action: string,
  detail?: string,
  who?: string,
): T {
  void [action, detail, who];
  return record;
}
