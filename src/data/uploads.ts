import { guarded } from '#core/guard';
import { wait } from '#core/waits';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { sbRefreshToken } from './backend-client';
import { _isDemoMode, _sbPulled } from './mode';
import {
  _enqueue,
  _outbox,
  clearSent,
  type OutboxEntry,
  type RecordRow,
  rowsFor,
  unsentCount,
} from './outbox';
import { patientRequest } from './patient-request';
import { isSupervised } from './roles';
import { dataOwner, lastKnownRestricted, ownerTag, SB_SESSION } from './session';

/** What goes up: whose changes may travel, and their way to the backend. */

/** Calls that go up: filled in src/app. */
export const uploadHooks = {
  /** The device holds another business's data than the session's. */
  ownerDrifted: (): void => {},
};

const UPLOAD_ROWS = 500;
const RETRY_MS = 1500;
const SLOWEST_RETRY_MS = 30_000;
const QUICK_RETRIES = 5;

let _driftNoticed = false;
let _obFlushing = false;
let flushDue = false;
let failedFlushes = 0;
let nextFlush: ReturnType<typeof setTimeout> | undefined;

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
      uploadHooks.ownerDrifted();
    });
  }
  return drifted;
}

/** The owner whose rows may travel now; null refuses. */
export function travellingOwner(): string | null {
  return _isDemoMode || _ownerDrift() ? null : dataOwner();
}

/**
 * The owner under whom a change made now is queued; null refuses. Without a session (start-up
 * repairs, late photo uploads) it is the one whose data the device holds.
 */
function queueingOwner(entry: OutboxEntry): string | null {
  if (_isDemoMode || !_supCanWrite(entry)) return null;
  return SB_SESSION ? travellingOwner() : ownerTag();
}

/** One row that the backend refuses would fail every upload it is part of. */
export function _supCanWrite({ type, recordId }: Pick<OutboxEntry, 'type' | 'recordId'>): boolean {
  return !lastKnownRestricted() || isSupervised(type, recordId);
}

/**
 * Queues changes of one kind of record. They go up when the turn ends: a paid invoice and its job
 * arrive together.
 */
export function queueChanges(entries: readonly OutboxEntry[]): void {
  const owner = entries[0] && queueingOwner(entries[0]);
  if (!owner) return;
  for (const entry of entries) _enqueue(owner, entry);
  if (flushDue) return;
  flushDue = true;
  queueMicrotask(() => {
    flushDue = false;
    void flushOutbox();
  });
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
export function sendable(owner: string | null): OutboxEntry[] {
  return owner ? _outbox(owner).filter(_supCanWrite) : [];
}

/**
 * The rows as JSON. The database refuses half an emoji and the NUL character, in names too: one of them
 * would block every upload.
 */
function storable(rows: readonly RecordRow[]): string {
  return JSON.stringify(rows).replace(/\\(?:u0000|ud[89a-f]..|.)/g, (escaped) => {
    if (escaped === '\\u0000') return '';
    return escaped.startsWith('\\ud') ? '\ufffd' : escaped;
  });
}

async function upload(owner: string, entries: readonly OutboxEntry[]): Promise<boolean> {
  try {
    const rows = rowsFor(owner, entries);
    if (rows.length) {
      const answer = await patientRequest(`${SETTINGS.SB_URL}/rest/v1/vlm_records`, {
        method: 'POST',
        headers: { Prefer: 'resolution=merge-duplicates' },
        body: storable(rows),
      });
      // Whoever has been taken off the team learns it only from a new session.
      if (answer.status === 403) await sbRefreshToken();
      if (!answer.ok) return false;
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
    await wait(100);
  }
  // After a change of login the device may still hold the changes of the business before.
  const owners = new Set([dataOwner(), ownerTag()]);
  return [...owners].reduce((sum, owner) => sum + (owner ? unsentCount(owner) : 0), 0);
}
