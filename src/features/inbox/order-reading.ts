/**
 * Reads the PDFs that forwarded work orders come with, each once: the device keeps what the AI found,
 * since every reading counts towards the month's allowance.
 */
import { localDayStr } from '#core/days';
import { messageOf } from '#core/guard';
import { parseObject } from '#core/text';
import type { WorkOrderAnswer } from '#core/work-order';
import { dataOwner, uidKey } from '#data/session';
import { readText, removeKey, writeText } from '#data/storage';
import { OutOfReach } from '#services/ai';
import { attachmentOf } from './attached-pdf';
import { readWorkOrder } from './scan-answer';

const KEY = 'quorvel_fwd_scans';
const MOST_ATTEMPTS = 3;
/** Between the first two requests to a service that is out of reach; then twice as long each time. */
const FIRST_WAIT_MS = 30_000;
const LONGEST_WAIT_MS = 900_000;

type ScanEntry =
  | { state: 'done'; r: WorkOrderAnswer }
  | { state: 'notjob' }
  | { state: 'capped'; month: string }
  | { state: 'retry' | 'failed'; attempts: number; msg: string }
  /** Out of reach: to be asked again at `next`, after `wait`. */
  | { state: 'late'; attempts: number; msg: string; wait: number; next: number };

const _fwdScanning = new Set<string>();

/** What became of a row's PDF; null when it's still to be read. */
export function _fwdScanGet(rowId: string): ScanEntry | null {
  const entry = entries()[`r${rowId}`] ?? null;
  // With the new month there's a new allowance.
  return entry?.state === 'capped' && entry.month !== _fwdMonth() ? null : entry;
}

function _fwdScanPut(rowId: string, entry: ScanEntry): void {
  store({ ...entries(), [`r${rowId}`]: entry });
}

/** Forgets the orders that are gone. Those that still wait would be read, and paid for, once more. */
export function keepScansOf(rowIds: readonly string[]): void {
  const all = Object.entries(entries());
  const kept = all.filter(([key]) => rowIds.includes(key.slice(1)));
  if (kept.length < all.length) store(Object.fromEntries(kept));
}

function store(scans: Record<string, ScanEntry>): void {
  writeText(uidKey(KEY), JSON.stringify(scans));
}

function entries(): Record<string, ScanEntry> {
  return (parseObject(readText(uidKey(KEY))) ?? {}) as Record<string, ScanEntry>;
}

function _fwdMonth(): string {
  return localDayStr(new Date()).slice(0, 7);
}

/** The business leaves the device. */
export function forgetScans(owner: string): void {
  removeKey(`${KEY}_${owner}`);
}

/**
 * Reads the PDF of a row and keeps what came of it. True when that is settled; else the next poll
 * tries again.
 */
export async function _scanInboxAttachment(rowId: string): Promise<boolean> {
  const owner = dataOwner();
  const before = _fwdScanGet(rowId);
  if (!owner || isTooSoon(before) || _fwdScanning.has(rowId) || !navigator.onLine) return false;
  _fwdScanning.add(rowId);
  const entry = await readEntry(rowId, owner).catch((failure: unknown) => failed(rowId, failure));
  _fwdScanning.delete(rowId);
  // What was read belongs to the business that asked for it.
  if (dataOwner() !== owner) return false;
  _fwdScanPut(rowId, entry);
  return entry.state !== 'retry';
}

/** A clock that was ahead when it was asked last must not hold it up. */
function isTooSoon(entry: ScanEntry | null): boolean {
  if (entry?.state !== 'late') return false;
  const left = entry.next - Date.now();
  return left > 0 && left <= entry.wait;
}

async function readEntry(rowId: string, owner: string): Promise<ScanEntry> {
  const data = await attachmentOf(rowId, owner);
  const reply = await readWorkOrder({
    type: 'document',
    source: { type: 'base64', media_type: 'application/pdf', data },
  });
  if ('capped' in reply) return { state: 'capped', month: _fwdMonth() };
  return reply.answer.not_job ? { state: 'notjob' } : { state: 'done', r: reply.answer };
}

function failed(rowId: string, failure: unknown): ScanEntry {
  const before = _fwdScanGet(rowId);
  const tried = before && 'attempts' in before ? before.attempts : 0;
  const msg = messageOf(failure).slice(0, 200);
  if (failure instanceof OutOfReach) {
    const wait =
      before?.state === 'late' ? Math.min(before.wait * 2, LONGEST_WAIT_MS) : FIRST_WAIT_MS;
    return { state: 'late', attempts: tried, msg, wait, next: Date.now() + wait };
  }
  const attempts = tried + 1;
  return { state: attempts >= MOST_ATTEMPTS ? 'failed' : 'retry', attempts, msg };
}
