import type { StoreKey } from './store';

export interface OutboxEntry {
  type: string;
  recordId: string;
  op: 'upsert' | 'delete';
  ts: number;
}

/** Calls that go up: filled in src/app. */
export const syncHooks = {
  /** A pull merged rows into the stored lists: reload what is in memory, repair, repaint. */
  rowsArrived: (sawSettingsGroups: boolean): void => void sawSettingsGroups,
  /** A pull was applied, with or without rows. */
  pullApplied: (): void => {},
  /** A pull ended, well or badly. */
  pullEnded: (): void => {},
  /** The first pull of this business on this device: queue everything it holds once. */
  reconcile: (): void => {},
  /** The device holds another business's data than the session's. */
  ownerDrifted: (): void => {},
};

export function sbSync(key: StoreKey, list: readonly object[], changed?: readonly string[]): void {
  void [key, list, changed];
}

/** Queues the tombstone of a record that its feature has taken out of its list. */
export function sbDeleteRecord(key: StoreKey, id: string): void {
  void [key, id];
}

export async function flushOutbox(): Promise<void> {}

export function sbPullAll(): void {}

/** How many changes of an owner wait to go up; unreadable text counts as none. */
export function unsentCount(owner: string): number {
  void owner;
  return 0;
}

/** Forgets cursor, outbox and reconcile marker of an owner. */
export function forgetSyncState(owner: string): void {
  void owner;
}
