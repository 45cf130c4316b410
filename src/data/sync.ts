import { guarded } from '#core/guard';
import type { Expense, StoredRecord } from '#core/types';
import { _hasId, heldKeys, heldList } from './held-lists';
import { setPushGate } from './mode';
import { _outbox, forgetOutbox, nameOf } from './outbox';
import { _pullPages, mergeRows, type PulledRow, type Replaced } from './pull';
import { isSupervised } from './roles';
import { lastKnownRestricted, ownerTag } from './session';
import { readText, removeKey, writeText } from './storage';
import { K } from './store';
import { _supCanWrite, flushOutbox, queueChanges, sendable, travellingOwner } from './uploads';

/** Keeps the device in step with the backend: pulls, and the one full push of a new device. */

/** Calls that go up: filled in src/app. */
export const syncHooks = {
  rowsArrived: (replaced: Replaced): void => void replaced,
  /** Expenses that nobody else has are gone with the role that could send them. */
  expensesLost: (expenses: readonly Expense[]): void => void expenses,
  /** A pull was applied, with or without rows. */
  pullApplied: (): void => {},
  /** A pull ended, well or badly. */
  pullEnded: (): void => {},
};

/** The kinds of the one full push: the business's work, and what its crew has reported. */
const PUSHED_TYPES = [
  'jobs',
  'docs',
  'cust',
  'ib',
  'sent',
  'exp',
  'km',
  'todos',
  'times',
  'odometer',
  'vehicles',
] as const;
const FIRST_PULL_RETRY_MS = 15_000;
/** What notes that a device has met its business, and what earlier versions noted. */
const MET = '2';
const MET_EARLIER = '1';

let nextPull: ReturnType<typeof setTimeout> | undefined;
let pulling: { owner: string; cursor: string; applied: Promise<boolean> } | null = null;
let pullsPaused = false;

/**
 * Nothing is pulled until the function that it answers is called: news would mix with the records that
 * are about to be replaced.
 */
export function pausePulls(): () => void {
  pullsPaused = true;
  return () => {
    pullsPaused = false;
  };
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
  if (!owner || pullsPaused) return false;
  setPushGate(false);
  // A cursor that outlived the records would make every pull come back empty.
  if (_getCursor(owner) && !holdsAnything()) forgetProgress(owner);
  const cursor = _getCursor(owner);
  if (pulling?.owner !== owner || pulling.cursor !== cursor) {
    pulling = { owner, cursor, applied: pull(owner, cursor) };
  }
  return pulling.applied;
}

/**
 * The same for whoever decides something by what others have changed until now: a pull that is under way may
 * have been answered before.
 */
export async function pullLatest(): Promise<boolean> {
  await pulling?.applied;
  return pullOnce();
}

async function pull(owner: string, cursor: string): Promise<boolean> {
  const rows = await _pullPages(owner, cursor).catch((failure: unknown) => {
    console.warn('[SYNC]', failure);
    return null;
  });
  if (pulling?.owner === owner && pulling.cursor === cursor) pulling = null;
  // After a logout or another login the rows belong elsewhere, and so does the gate.
  if (travellingOwner() !== owner || _getCursor(owner) !== cursor) return false;

  const applied = rows !== null && guarded('pull', () => apply(owner, rows)) === true;
  if (!applied) goOnWithout(owner);
  guarded('pull ended', syncHooks.pullEnded);
  return applied;
}

function apply(owner: string, rows: readonly PulledRow[]): true {
  const isWhole = !readText(reconciledKey(owner));
  const dropped = isWhole ? dropStrays(owner) : [];
  const missing = isWhole && missingIn(rows);
  const replaced = mergeRows(rows, sendable(owner));
  _setCursor(owner, rows.at(-1)?.server_updated_at ?? '');
  if (Object.keys(replaced).length) syncHooks.rowsArrived(replaced);
  const arrived = new Set(rows.map(({ record_id }) => record_id));
  const lost = dropped.filter(({ id }) => !arrived.has(String(id)));
  if (lost.length) syncHooks.expensesLost(lost);
  setPushGate(true);
  if (missing) {
    sbPushAll(missing);
    writeText(reconciledKey(owner), MET);
  }
  void flushOutbox();
  guarded('pull applied', syncHooks.pullApplied);
  return true;
}

/**
 * Earlier versions let a supervisor change what never left the device. Notes at start whether that may lie
 * here: by the time of the pull the person can be in another role, which would send it all.
 */
export function noteStrays(): void {
  const owner = ownerTag();
  if (!owner || readText(reconciledKey(owner)) !== MET_EARLIER) return;
  if (lastKnownRestricted()) {
    writeText(straysKey(owner), '1');
    forgetProgress(owner);
  } else {
    writeText(reconciledKey(owner), MET);
  }
}

/**
 * Before all of the business comes in: what this login can't send gives way to it. Only what was queued in
 * another role waits for somebody who can. Answers the expenses: their lines stand on other records.
 */
function dropStrays(owner: string): Expense[] {
  const waiting = new Set(_outbox(owner).map(nameOf));
  const wasSupervisors = readText(straysKey(owner)) !== null;
  const expenses: Expense[] = [];
  for (const key of heldKeys().filter((held) => held.startsWith('vlm_'))) {
    const type = key.replace('vlm_', '');
    for (const record of recordsOf(type)) {
      const recordId = String(record.id);
      const isSent = wasSupervisors
        ? isSupervised(type, recordId)
        : _supCanWrite({ type, recordId });
      if (isSent || waiting.has(nameOf({ type, recordId }))) continue;
      heldList(key).remove(recordId);
      if (type === 'exp') expenses.push(record);
    }
  }
  removeKey(straysKey(owner));
  return expenses;
}

/**
 * After a failed pull a device that holds the business goes on: its data is the truth meanwhile.
 * A fresh one holds nothing but defaults, and uploading those would replace the real ones.
 */
function goOnWithout(owner: string): void {
  if (readText(reconciledKey(owner)) || holdsBusiness()) {
    setPushGate(true);
    void flushOutbox();
  } else {
    clearTimeout(nextPull);
    nextPull = setTimeout(sbPullAll, FIRST_PULL_RETRY_MS);
  }
}

/** Queues all records of the kinds that make up the business, or those whose ids are given by kind. */
function sbPushAll(ids?: ReadonlyMap<string, readonly string[]>): void {
  if (!travellingOwner()) return;
  const ts = Date.now();
  for (const type of PUSHED_TYPES) {
    const pushed = ids?.get(type) ?? recordsOf(type).map(({ id }) => String(id));
    queueChanges(pushed.map((recordId) => ({ type, recordId, op: 'upsert', ts })));
  }
}

/**
 * What the one full push of a business's first pull on a device sends, as ids by kind: all that the
 * rows don't have in this version. The rest every other device would have to download again.
 */
function missingIn(rows: readonly PulledRow[]): Map<string, string[]> {
  const held = new Map<string, Map<string, number | undefined>>();
  for (const type of PUSHED_TYPES) {
    held.set(type, new Map(recordsOf(type).map(({ id, _u }) => [String(id), _u])));
  }
  for (const { type, record_id, payload } of rows) {
    const versions = held.get(type);
    if (versions?.get(record_id) === payload._u) versions?.delete(record_id);
  }
  return new Map(Array.from(held, ([type, versions]) => [type, [...versions.keys()]]));
}

function recordsOf(type: string): StoredRecord[] {
  return heldList(`vlm_${type}`).records.filter(_hasId);
}

/** Settings alone don't count: a fresh device makes them by itself. */
function holdsBusiness(): boolean {
  return [K.jobs, K.docs, K.cust, K.exp, K.km].some((key) => heldList(key).records.length);
}

function holdsAnything(): boolean {
  return heldKeys().some((key) => key.startsWith('vlm_') && heldList(key).records.length);
}

function cursorKey(owner: string): string {
  return `quorvel_sync_cursor_${owner}`;
}

function reconciledKey(owner: string): string {
  return `quorvel_v2_reconciled_${owner}`;
}

function straysKey(owner: string): string {
  return `quorvel_strays_${owner}`;
}

/** False on a new device, and where a list can't be read, until a pull has brought all of it. */
export function holdsWholeBusiness(owner: string): boolean {
  return readText(reconciledKey(owner)) !== null;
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
  removeKey(straysKey(owner));
  forgetOutbox(owner);
}
