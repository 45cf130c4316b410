/** The links by which customers approve quotes and pay invoices, and the approvals that come back. */
import { guarded } from '#core/guard';
import { withRecord } from '#core/records';
import type { Doc } from '#core/types';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { dataOwner, uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { K, save } from '#data/store';
import { updateNotif } from '#features/notices/bell';
import { renderWeek } from '#features/schedule/schedule';
import { SETTINGS } from '#platform/build-settings';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import { renderDocs } from './doc-list';
import { matchingRows } from './matching-rows';

/** Whether the backend knows a link by now; `queued` when it couldn't be asked and will be later. */
export type Registered = boolean | 'queued';

const TOKEN_BYTES = 24;
/** The person waits for it before anything is sent. */
const ANSWER_LIMIT_MS = 20_000;
const LONGEST_QUEUE = 200;

let _apqFlushing = false;

function _mkApprovalToken(): string {
  const bytes = crypto.getRandomValues(new Uint8Array(TOKEN_BYTES));
  return Array.from(bytes, (byte) => byte.toString(16).padStart(2, '0')).join('');
}

export function approvalURL(token: string): string {
  return `${SETTINGS.SITE_URL}/approve?token=${token}`;
}

export function payURL(token: string): string {
  return `${SETTINGS.SITE_URL}/pay?token=${token}`;
}

/** A quote's new token. It works at once; nobody waits until the backend knows it. */
export function generateApprovalToken(docId: string, doc?: Doc): string {
  const token = _mkApprovalToken();
  void saveApprovalToken(docId, token, doc);
  return token;
}

/** Nothing goes to a customer before this has answered true: the link in it would lead nowhere. */
export async function ensureApprovalTokenSaved(doc: Doc): Promise<Registered> {
  const field = tokenField(doc);
  const stored = lists.docs.find(({ id }) => id === doc.id);
  const known = stored?.[field];
  // A pull may have brought the token that another device has handed out already.
  doc[field] = known || doc[field] || _mkApprovalToken();
  if (stored && !known) {
    lists.docs = withRecord(lists.docs, { ...stored, [field]: doc[field] });
    save(K.docs, lists.docs);
  }
  return registerTokenOf(doc);
}

function tokenField({ type }: Doc): 'payToken' | 'approvalToken' {
  return type === 'invoice' ? 'payToken' : 'approvalToken';
}

function registerTokenOf(doc: Doc): Promise<Registered> {
  const token = doc[tokenField(doc)] ?? '';
  return doc.type === 'invoice'
    ? savePayToken(doc.id, token)
    : saveApprovalToken(doc.id, token, doc);
}

function saveApprovalToken(quoteId: string, token: string, doc?: Doc): Promise<Registered> {
  return register(quoteId, { token, status: 'pending', metadata: _approvalMeta(quoteId, doc) });
}

function savePayToken(docId: string, token: string): Promise<Registered> {
  return register(docId, { token, status: 'pay', metadata: { kind: 'pay', doc_id: docId } });
}

/** What the approval page shows until it has the quote itself. */
function _approvalMeta(quoteId: string, doc?: Doc): object {
  const { name, abn, phone, email, web, bank, bsb, acc, accName, payid } = BIZ;
  const { number, depositRequired, depositAmount } = doc ?? {};
  return {
    bizName: name,
    abn,
    phone,
    email,
    web,
    quoteNumber: number || quoteId,
    ...(depositRequired && { depositRequired, depositAmount, bank, bsb, acc, accName, payid }),
  };
}

interface Link {
  token: string;
  status: 'pending' | 'pay';
  metadata: object;
}

async function register(docId: string, link: Link): Promise<Registered> {
  const owner = dataOwner();
  const row = { id: `${owner}_${docId}`, quote_id: docId, user_id: owner, ...link };
  const response =
    owner &&
    (await sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_approvals`, {
      method: 'POST',
      headers: { ...sbHeaders(), Prefer: 'resolution=merge-duplicates' },
      body: JSON.stringify(row),
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    }).catch(() => null));
  if (!response) {
    // Links of the demo lead nowhere, then and later.
    if (!_isDemoMode) _apqAdd(docId);
    return 'queued';
  }
  if (response.ok) {
    _apqRemove(docId);
    return true;
  }
  const reason = (await response.text()).slice(0, 80);
  const what = link.status === 'pay' ? 'Pay link' : 'Token';
  toast(`${what} save failed: ${response.status} ${reason}`);
  return false;
}

/** The ids of the documents whose links couldn't be registered yet, oldest first. */
function _apq(): string[] {
  try {
    const stored: unknown = JSON.parse(readText(_apqKey()) ?? '[]');
    return Array.isArray(stored) ? stored : [];
  } catch {
    return [];
  }
}

function _apqKey(): string {
  return uidKey('quorvel_pending_approvals');
}

function _apqSave(queue: readonly string[]): void {
  writeText(_apqKey(), JSON.stringify(queue.slice(-LONGEST_QUEUE)));
}

function _apqAdd(docId: string): void {
  const queue = _apq();
  if (!queue.includes(docId)) _apqSave([...queue, docId]);
}

function _apqRemove(docId: string): void {
  const queue = _apq();
  if (queue.includes(docId)) _apqSave(queue.filter((queued) => queued !== docId));
}

/** Registers what the backend couldn't be told before. */
export async function flushPendingApprovals(): Promise<void> {
  if (_apqFlushing || _isDemoMode || !dataOwner()) return;
  _apqFlushing = true;
  try {
    for (const docId of _apq()) {
      const doc = lists.docs.find(({ id }) => id === docId);
      if (doc?.[tokenField(doc)]) await registerTokenOf(doc);
      else _apqRemove(docId);
    }
  } finally {
    _apqFlushing = false;
  }
}

interface ApprovalRow {
  token: string;
  approved_at: string;
}

/** Takes in what customers have approved on the web. */
export async function pollApprovals(): Promise<void> {
  const tokens = lists.docs.filter(awaitsApproval).map((quote) => quote.approvalToken ?? '');
  const rows = await matchingRows<ApprovalRow>(
    tokens,
    (list) => `vlm_approvals?token=in.(${list})&status=eq.approved`,
  );
  const approved: Doc[] = [];
  for (const { token, approved_at: approvedAt } of rows) {
    // It may have been approved by hand, invoiced or deleted while the answer was on its way.
    const quote = lists.docs.find((doc) => doc.approvalToken === token && awaitsApproval(doc));
    if (!quote) continue;
    const record: Doc = { ...quote, status: 'approved', approvedAt, approvedExternal: true };
    lists.docs = withRecord(lists.docs, record);
    approved.push(record);
  }
  if (!approved.length) return;
  save(K.docs, lists.docs);
  approved.forEach(announceApproval);
  guarded('documents', renderDocs);
  guarded('schedule', renderWeek);
  guarded('bell', updateNotif);
}

function awaitsApproval(doc: Doc): boolean {
  return doc.type === 'quote' && doc.status === 'sent' && !!doc.approvalToken && !doc.invoicedId;
}

function announceApproval({ id, number, customerName }: Doc): void {
  toast(`Quote ${number} approved by customer! ✅`);
  desktopNotify({
    title: 'Quote approved',
    body: `Quote ${number} was approved by ${customerName || 'the customer'}`,
    kind: 'doc',
    id: `qa${id}`,
    open: id,
  });
}
