/** All that a business keeps, as one object: what a backup file and each cloud snapshot hold. */
import { isObject } from '#core/text';
import { dataOwner } from '#data/session';
import { K, load } from '#data/store';

export interface BackupSnapshot {
  readonly app: 'kestravon';
  readonly v: 1;
  /** When it was made. */
  readonly at?: string;
  readonly owner?: string;
  /** The record lists by storage key, as they're stored; an empty one is missing. */
  readonly keys: Readonly<Record<string, unknown>>;
}

export interface BackupCounts {
  readonly jobs: number;
  readonly docs: number;
  readonly cust: number;
  readonly exp: number;
}

/** Null while nobody is signed in. */
export function backupBuild(): BackupSnapshot | null {
  const owner = dataOwner();
  if (!owner) return null;
  const stored = Object.values(K).map((key) => [key, load(key)] as const);
  const keys = Object.fromEntries(stored.filter(([, records]) => records.length));
  return { app: 'kestravon', v: 1, at: new Date().toISOString(), owner, keys };
}

export function isBackup(stored: unknown): stored is BackupSnapshot {
  return isObject(stored) && stored.app === 'kestravon' && stored.v === 1 && isObject(stored.keys);
}

export function _backupCounts({ keys }: Pick<BackupSnapshot, 'keys'>): BackupCounts {
  const count = (key: string) => (Array.isArray(keys[key]) ? keys[key].length : 0);
  return {
    jobs: count(K.jobs),
    docs: count(K.docs),
    cust: count(K.cust),
    exp: count(K.exp),
  };
}

export function _backupLocalCounts(): BackupCounts {
  const shown = [K.jobs, K.docs, K.cust, K.exp];
  return _backupCounts({ keys: Object.fromEntries(shown.map((key) => [key, load(key)])) });
}
