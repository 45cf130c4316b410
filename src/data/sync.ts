import { guarded } from '#core/guard';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { sbFetch, sbHeaders } from './backend-client';
import { _isDemoMode, _sbPulled, setPushGate } from './mode';
import { _enqueue, _outbox, clearSent, forgetOutbox, type OutboxEntry, rowsFor } from './outbox';
import { _pullPages, HUNG_MS, mergeRows, type PulledRow, storedList } from './pull';
import { dataOwner, lastKnownRestricted, ownerTag, SB_SESSION } from './session';
import { readPages, readText, removeKey, writeText } from './storage';
import { _hasId, K, type StoreKey } from './store';

/** Calls that go up: filled in src/app. */
export const syncHooks = {
  /** A pull changed what is stored under these keys: reload what is in memory, repair, repaint. */
  rowsArrived: (changed: ReadonlySet<string>): void => void changed,
  /** A pull was applied, with or without rows. */
  pullApplied: (): void => {},
  /** A pull ended, well or badly. */
  pullEnded: (): void => {},
  /** The device holds another business's data than the session's. */
  ownerDrifted: (): void => {},
};

/** The kinds that the backend takes from a supervisor. */
const SUP_WRITE_TYPES = ['jobs', 'docs', 'cust', 'crew'];
/** The kinds of the one full push. */
const PUSHED_TYPES = ['jobs', 'docs', 'cust', 'ib', 'exp', 'km', 'todos'] as const;
const UPLOAD_ROWS = 500;
const RETRY_MS = 1500;
const SLOWEST_RETRY_MS = 30_000;
const QUICK_RETRIES = 5;
const FIRST_PULL_RETRY_MS = 15_000;

let _driftNoticed = false;
let _obFlushing = false;
let failedFlushes = 0;
let nextFlush: ReturnType<typeof setTimeout> | undefined;
let nextPull: ReturnType<typeof setTimeout> | undefined;
let pulling: { owner: string; cursor: string; applied: Promise<boolean> } | null = null;

/**
 * True while the session's business isn't the one whose data the device holds. Says so once a
 * drift and never wipes: opening the app settles it, after a look at what is still unsent.
 */
export function _ownerDrift(): boolean {
  const owner = dataOwner();
  const tag = ownerTag();
  const drifted = owner !== null && tag !== null && owner !== tag;
  const news = drifted && !_driftNoticed;
  _driftNoticed = drifted;
  if (news) {
    guarded('owner drift', () => {
      toast('Your access to this business changed — please log in again');
      syncHooks.ownerDrifted();
    });
  }
  return drifted;
}

/** The owner whose rows may travel now; null refuses. */
function travellingOwner(): string | null {
  return _isDemoMode || _ownerDrift() ? null : dataOwner();
}

/**
 * The owner under whom a change made now is queued; null refuses. Without a session (start-up
 * repairs, late photo uploads) it is the one whose data the device holds.
 */
function queueingOwner(type: string): string | null {
  if (!_supCanWrite(type)) return null;
  return SB_SESSION || _isDemoMode ? travellingOwner() : ownerTag();
}

/** One row that the backend refuses would fail every upload it is part of. */
export function _supCanWrite(type: string): boolean {
  return !lastKnownRestricted() || SUP_WRITE_TYPES.includes(type);
}

export function _recType(key: string): string {
  return key.replace(/^vlm_/, '');
}

/** Queues the changed records of a list, or all of them, and uploads. */
export function sbSync(key: StoreKey, list: readonly object[], changed?: readonly string[]): void {
  const type = _recType(key);
  const owner = queueingOwner(type);
  if (!owner) return;
  const ids = changed ?? list.filter(_hasId).map((record) => String(record.id));
  if (ids.length) _enqueue(owner, type, ids, 'upsert');
  void flushOutbox();
}

/** Queues the tombstone of a record, or of many, that its feature has taken out of its list. */
export function sbDeleteRecord(key: StoreKey, id: string | readonly string[]): void {
  const type = _recType(key);
  const owner = queueingOwner(type);
  const ids = [id]
    .flat()
    .filter((one) => one != null && one !== '')
    .map(String);
  if (!owner || !ids.length) return;
  _enqueue(owner, type, ids, 'delete');
  void flushOutbox();
}

/** Uploads what waits in the outbox, if anything may travel now. Never fails. */
export async function flushOutbox(): Promise<void> {
  const owner = travellingOwner();
  if (!owner || !_sbPulled || _obFlushing) return;
  const waiting = sendable(owner);
  if (!waiting.length) return;

  clearTimeout(nextFlush);
  _obFlushing = true;
  let sent = true;
  for (let at = 0; at < waiting.length && sent; at += UPLOAD_ROWS) {
    sent = await upload(owner, waiting.slice(at, at + UPLOAD_ROWS));
    if (!_sbPulled || travellingOwner() !== owner) break;
  }
  _obFlushing = false;
  failedFlushes = sent ? 0 : failedFlushes + 1;
  if (sendable(owner).length) flushLater();
}

/** What another role left queued on this device waits until somebody signs in who may send it. */
function sendable(owner: string | null): OutboxEntry[] {
  return owner ? _outbox(owner).filter((entry) => _supCanWrite(entry.type)) : [];
}

/** The database refuses half an emoji and the NUL character: one such text would block every upload. */
function storable(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed().replaceAll('\0', '') : value;
}

async function upload(owner: string, entries: readonly OutboxEntry[]): Promise<boolean> {
  try {
    const rows = rowsFor(owner, entries);
    if (rows.length) {
      const response = await sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_records`, {
        method: 'POST',
        headers: { ...sbHeaders(), Prefer: 'resolution=merge-duplicates' },
        body: JSON.stringify(rows, storable),
        signal: AbortSignal.timeout(HUNG_MS),
      });
      if (!response.ok) return false;
    }
    clearSent(owner, entries);
    return true;
  } catch {
    return false;
  }
}

/**
 * A backend that stays away is asked less and less often. Saves, pulls and the network's return
 * flush at once all the same.
 */
function flushLater(): void {
  const slower = 2 ** Math.max(0, failedFlushes - QUICK_RETRIES);
  nextFlush = setTimeout(flushOutbox, Math.min(RETRY_MS * slower, SLOWEST_RETRY_MS));
  globalThis.window?.addEventListener('online', flushOutbox);
}

/** Uploads until nothing is left or the time is over; answers how many changes remain. */
export async function drainOutbox(limitMs: number): Promise<number> {
  const until = Date.now() + limitMs;
  const canSend = () => sendable(travellingOwner()).length > 0;
  while (canSend() && Date.now() < until) {
    void flushOutbox();
    await new Promise((resolve) => setTimeout(resolve, 100));
  }
  // After a change of login the device may still hold the changes of the business before.
  const owners = new Set([dataOwner(), ownerTag()]);
  return [...owners].reduce((sum, owner) => sum + (owner ? unsentCount(owner) : 0), 0);
}

/** How many changes of an owner wait to go up; unreadable text counts as none. */
export function unsentCount(owner: string): number {
  return _outbox(owner).length;
}

/** Whether a change to a record waits to go up. */
export function isUnsent(key: StoreKey, id: string): boolean {
  const type = _recType(key);
  return _outbox(dataOwner() ?? '').some((entry) => entry.type === type && entry.recordId === id);
}

/** Starts a pull; nothing waits for it. */
export function sbPullAll(): void {
  void pullOnce();
}

/**
 * Brings what other devices changed. True when it was applied, false when it failed or was refused.
 * Uploads wait while it runs. Whoever asks for the pull that is already running shares it.
 */
export async function pullOnce(): Promise<boolean> {
  const owner = travellingOwner();
  if (!owner) return false;
  setPushGate(false);
  // A cursor that outlived the records would make every pull come back empty.
  if (_getCursor(owner) && !_localHasRecords()) forgetProgress(owner);
  const cursor = _getCursor(owner);
  if (pulling?.owner !== owner || pulling.cursor !== cursor) {
    pulling = { owner, cursor, applied: pull(owner, cursor) };
  }
  return pulling.applied;
}

async function pull(owner: string, cursor: string): Promise<boolean> {
  const rows = await _pullPages(owner, cursor).catch((failure: unknown) => {
    console.warn('[SYNC]', failure);
    return null;
  });
  // Nothing waits from here on: no save can fall between the merge and the reload of the lists.
  if (pulling?.owner === owner && pulling.cursor === cursor) pulling = null;
  // After a logout or another login the rows belong elsewhere, and so does the gate.
  if (travellingOwner() !== owner || _getCursor(owner) !== cursor) return false;

  const applied = rows !== null && guarded('pull', () => apply(owner, rows)) === true;
  if (!applied) goOnWithout(owner);
  guarded('pull ended', syncHooks.pullEnded);
  return applied;
}

function apply(owner: string, rows: readonly PulledRow[]): true {
  const missing = readText(reconciledKey(owner)) ? null : missingIn(rows);
  const merged = mergeRows(rows, sendable(owner));
  _setCursor(owner, merged.upTo);
  if (merged.changed.size) syncHooks.rowsArrived(merged.changed);
  setPushGate(true);
  if (missing) {
    sbPushAll(missing);
    writeText(reconciledKey(owner), '1');
  }
  void flushOutbox().then(() => {
    if (!merged.complete && !sendable(owner).length) sbPullAll();
  });
  guarded('pull applied', syncHooks.pullApplied);
  return true;
}

/**
 * After a failed pull a device that holds the business goes on: its data is the truth meanwhile.
 * A fresh one holds nothing but defaults, and uploading those would replace the real ones.
 */
function goOnWithout(owner: string): void {
  if (readText(reconciledKey(owner)) || _localHasRecords()) {
    setPushGate(true);
    void flushOutbox();
  } else {
    clearTimeout(nextPull);
    nextPull = setTimeout(sbPullAll, FIRST_PULL_RETRY_MS);
  }
}

/** Queues all records of the kinds that make up the business, or those whose ids are given by kind. */
export function sbPushAll(ids?: ReadonlyMap<string, readonly string[]>): void {
  if (!travellingOwner()) return;
  for (const type of PUSHED_TYPES) {
    const key = `vlm_${type}` as const;
    sbSync(key, ids ? [] : storedList(key), ids?.get(type));
  }
}

/**
 * What the one full push of a business's first pull on a device sends, as ids by kind: all that the
 * rows don't have in this version. The rest every other device would have to download again.
 */
function missingIn(rows: readonly PulledRow[]): Map<string, string[]> {
  const held = new Map<string, Map<string, number | undefined>>();
  for (const type of PUSHED_TYPES) {
    const records = storedList(`vlm_${type}`).filter(_hasId);
    held.set(type, new Map(records.map(({ id, _u }) => [String(id), _u])));
  }
  for (const { type, record_id, payload } of rows) {
    const versions = held.get(type);
    if (versions?.get(record_id) === payload._u) versions?.delete(record_id);
  }
  return new Map(Array.from(held, ([type, versions]) => [type, [...versions.keys()]]));
}

function _localHasRecords(): boolean {
  return [K.jobs, K.docs, K.cust, K.exp, K.km].some(
    (key) => readPages(key)?.length || storedList(key).length,
  );
}

function cursorKey(owner: string): string {
  return `quorvel_sync_cursor_${owner}`;
}

function reconciledKey(owner: string): string {
  return `quorvel_v2_reconciled_${owner}`;
}

function _getCursor(owner: string): string {
  return readText(cursorKey(owner)) ?? '';
}

function _setCursor(owner: string, cursor: string): void {
  if (cursor) writeText(cursorKey(owner), cursor);
}

/** The next pull reads the whole history again. */
export function forgetProgress(owner: string): void {
  removeKey(cursorKey(owner));
  removeKey(reconciledKey(owner));
}

/** Forgets cursor, outbox and reconcile marker of an owner. */
export function forgetSyncState(owner: string): void {
  forgetProgress(owner);
  forgetOutbox(owner);
}
