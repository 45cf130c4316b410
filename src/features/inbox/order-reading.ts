/**
 * Reads the PDFs that forwarded work orders come with, each once: the device keeps what the AI found,
 * since every reading counts towards the month's allowance.
 */
import { localDayStr } from '#core/days';
import { messageOf } from '#core/guard';
import { parseObject } from '#core/text';
import type { WorkOrderAnswer } from '#core/work-order';
import { patientRequest } from '#data/patient-request';
import { dataOwner, uidKey } from '#data/session';
import { readText, removeKey, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { readWorkOrder } from './scan-answer';

const KEY = 'quorvel_fwd_scans';
const MOST_ATTEMPTS = 3;

type ScanEntry =
  | { state: 'done'; r: WorkOrderAnswer }
  | { state: 'notjob' }
  | { state: 'capped'; month: string }
  | { state: 'retry' | 'failed'; attempts: number; msg: string };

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
  if (!owner || _fwdScanning.has(rowId) || !navigator.onLine) return false;
  _fwdScanning.add(rowId);
  const entry = await readEntry(rowId, owner).catch((failure: unknown) => failed(rowId, failure));
  _fwdScanning.delete(rowId);
  // What was read belongs to the business that asked for it.
  if (dataOwner() !== owner) return false;
  _fwdScanPut(rowId, entry);
  return entry.state !== 'retry';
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

/** The poll leaves the files out: they can be megabytes, and it comes every half minute. */
async function attachmentOf(rowId: string, owner: string): Promise<string> {
  const { ok, status, text } = await patientRequest(
    `${SETTINGS.SB_URL}/rest/v1/vlm_inbox?id=eq.${rowId}&user_id=eq.${owner}&select=attachment_b64`,
    { method: 'GET' },
  );
  if (!ok) throw new Error(`attachment fetch ${status}`);
  const [row] = JSON.parse(text) as { attachment_b64?: string | null }[];
  const bytes = (row?.attachment_b64 ?? '').replace(/\s+/g, '').replace(/^data:[^,]*,/, '');
  if (!bytes) throw new Error('attachment bytes missing');
  return bytes;
}

function failed(rowId: string, failure: unknown): ScanEntry {
  const before = _fwdScanGet(rowId);
  const attempts = (before && 'attempts' in before ? before.attempts : 0) + 1;
  const msg = messageOf(failure).slice(0, 200);
  return { state: attempts >= MOST_ATTEMPTS ? 'failed' : 'retry', attempts, msg };
}
