/** The links by which customers approve quotes and pay invoices, and the approvals that come back. */
import { docTotal, dollars } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Doc } from '#core/types';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { amend, find } from '#data/records';
import { dataOwner, uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import { depositOf } from './doc-figures';

/** Whether the backend knows a link by now; `queued` when it couldn't be asked and will be later. */
type Registered = boolean | 'queued';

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
  // A pull may have brought the token that another device has handed out already.
  const known = find('docs', doc.id)?.[field];
  const token = known || doc[field] || _mkApprovalToken();
  if (!known) amend('docs', doc.id, { [field]: token });
  return registerTokenOf({ ...doc, [field]: token });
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
  const { number, depositRequired } = doc ?? {};
  const depositAmount = doc && depositOf(doc);
  return {
    bizName: name,
    abn,
    phone,
    email,
    web,
    quoteNumber: number || quoteId,
    // The page says on which day the quote was approved, and its server may be anywhere.
    timeZone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    ...(depositRequired && { depositRequired, depositAmount, bank, bsb, acc, accName, payid }),
  };
}

interface Link {
  token: string;
  status: 'pending' | 'pay';
  metadata: object;
}

async function register(docId: string, link: Link): Promise<Registered> {
  // Links of the demo lead nowhere.
  if (_isDemoMode) return true;
  const owner = dataOwner();
  const row = { id: `${owner}_${docId}`, quote_id: docId, user_id: owner, ...link };
  const response =
    owner &&
    (await sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_approvals?select=token`, {
      method: 'POST',
      headers: {
        ...sbHeaders(),
        Prefer: 'resolution=merge-duplicates,return=representation',
      },
      body: JSON.stringify(row),
      signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
    }).catch(() => null));
  if (!response) {
    _apqAdd(docId);
    return 'queued';
  }
  if (response.ok) {
    _apqRemove(docId);
    const [standing] = (await response.json().catch(() => [])) as Pick<Link, 'token'>[];
    const field = link.status === 'pay' ? 'payToken' : 'approvalToken';
    // Another device was first, and the customer may have its link.
    if (standing && standing.token !== link.token)
      amend('docs', docId, { [field]: standing.token });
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
      const doc = find('docs', docId);
      if (doc?.[tokenField(doc)]) await registerTokenOf(doc);
      else _apqRemove(docId);
    }
  } finally {
    _apqFlushing = false;
  }
}

interface ApprovalRow {
  quote_id: string;
  token: string;
  approved_at: string;
  /** The price that the customer approved, as text; null when the quote wasn't there to be read. */
  approved_total: string | null;
  /** Grows with every change of the business's links. */
  changed_at: string;
}

/**
 * What customers have approved, by quote. All of it is asked for once a run and then only what is
 * new; it's kept because an approval may come before its quote, or an edit elsewhere may put a quote
 * back that has its approval already.
 */
const heard = { owner: '', upTo: '', rows: new Map<string, ApprovalRow>() };

/** Takes in what customers have approved on the web. */
export async function pollApprovals(): Promise<void> {
  const owner = dataOwner();
  if (!owner || _isDemoMode) return;
  if (heard.owner !== owner) Object.assign(heard, { owner, upTo: '', rows: new Map() });
  const rows = await newApprovals(owner, heard.upTo);
  // The answer may come after a login to another business.
  if (dataOwner() !== owner || heard.owner !== owner || _isDemoMode) return;
  for (const row of rows) {
    heard.rows.set(row.quote_id, row);
    if (row.changed_at > heard.upTo) heard.upTo = row.changed_at;
  }
  // Lines are also written outside the editor: what came on top hasn't been approved.
  for (const { id } of lists.docs.filter(isApprovedAtAnotherPrice)) {
    amend('docs', id, { status: 'sent' });
  }
  for (const quote of lists.docs.filter(awaitsApproval)) {
    const row = heard.rows.get(quote.id);
    if (row && row.token === quote.approvalToken) takeApproval(quote, row);
  }
}

/** None when no answer comes: the next poll asks for the same again. */
async function newApprovals(owner: string, after: string): Promise<ApprovalRow[]> {
  const query = new URLSearchParams({
    select: 'quote_id,token,approved_at,approved_total,changed_at',
    user_id: `eq.${owner}`,
    status: 'eq.approved',
    ...(after && { changed_at: `gt.${after}` }),
    order: 'changed_at.asc',
  });
  try {
    const address = `${SETTINGS.SB_URL}/rest/v1/vlm_approvals?${query}`;
    const reply: unknown = await (await sbFetch(address, { headers: sbHeaders() })).json();
    return Array.isArray(reply) ? reply : [];
  } catch {
    return [];
  }
}

/**
 * Also a draft can be approved: another device may have edited the quote since it went out. One that
 * has an invoice is settled.
 */
function awaitsApproval({ type, status, approvalToken, invoicedId }: Doc): boolean {
  const isOpen = !status || status === 'draft' || status === 'sent';
  return type === 'quote' && isOpen && !!approvalToken && !invoicedId;
}

function isApprovedAtAnotherPrice(doc: Doc): boolean {
  const { type, status, approvedExternal, approvedTotal, invoicedId } = doc;
  if (type !== 'quote' || status !== 'approved' || !approvedExternal || invoicedId) return false;
  return approvedTotal !== undefined && approvedTotal !== toCents(docTotal(doc));
}

/** An approval holds for the price that the customer saw. */
function takeApproval(quote: Doc, { approved_at: approvedAt, approved_total }: ApprovalRow): void {
  const total = toCents(docTotal(quote));
  const approvedTotal = approved_total === null ? total : toCents(toNumber(approved_total));
  if (approvedTotal === total) {
    const status = 'approved' as const;
    amend('docs', quote.id, { status, approvedAt, approvedTotal, approvedExternal: true });
    announceApproval(quote);
  } else if (quote.approvedTotal !== approvedTotal) {
    amend('docs', quote.id, { approvedTotal });
    toast(`Quote ${quote.number} was approved at ${dollars(approvedTotal)}, not ${dollars(total)}`);
  }
}

/** Tells of approvals that another device has heard of first; `before` are the changed ones as they were. */
export function approvalsPulled(before: readonly Doc[]): void {
  for (const quote of before.filter(awaitsApproval)) {
    const doc = find('docs', quote.id);
    if (doc?.status === 'approved' && doc.approvedExternal) announceApproval(doc);
  }
}

function announceApproval({ id, number, customerName, approvedByPM }: Doc): void {
  toast(
    approvedByPM
      ? 'Quote APPROVED by your PM — needs scheduling'
      : `Quote ${number} approved by customer! ✅`,
  );
  desktopNotify({
    title: 'Quote approved',
    body: `Quote ${number} was approved by ${customerName || 'the customer'}`,
    kind: 'doc',
    id: `qa${id}`,
    open: id,
  });
}
