import type { StoredRecord } from '#core/types';
import { heldList, UNREADABLE } from './held-lists';
import { _isDemoMode } from './mode';
import { removeKey } from './storage';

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

/** The single settings object of older versions, as last seen: what no group holds comes from it. */
export const SETTINGS_LEGACY_KEY = 'vlm_settings_legacy';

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
  'vlm_team_addresses',
  'vlm_odometer_legacy',
  'vlm_recur_stop_legacy',
];

/** The key under which a list is kept: the demo has twins of them all. */
export function dk(key: string): string {
  return _isDemoMode ? `demo_${key}` : key;
}

/** The stored list under a key: for backups and for kinds that have no name in `lists`. */
export function load<T = StoredRecord>(key: string): T[] {
  return [...heldList(dk(key)).records] as T[];
}

/** Removes what belongs to the business on this device besides its lists. */
export function wipeNonKAccountKeys(): void {
  const aside = Object.values(K).map((key) => key + UNREADABLE);
  for (const key of [...NON_K_ACCOUNT_KEYS, ...aside]) {
    removeKey(key);
    removeKey(`demo_${key}`);
  }
}
