/** The links by which customers approve quotes and pay invoices. */
import { depositOf } from '#core/document-figures';
import { parseList } from '#core/text';
import type { Doc } from '#core/types';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { BIZ } from '#data/business';
import { _isDemoMode } from '#data/mode';
import { amend, find } from '#data/records';
import { dataOwner, uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { keepsNumber, numberAfter } from './doc-numbers';
import { dueWhenSent } from './doc-start';

/** Whether the backend knows a link by now; `queued` when it couldn't be asked and will be later. */
type Registered = boolean | 'queued';

const TOKEN_BYTES = 24;
/** The person waits for it before anything is sent. */
const ANSWER_LIMIT_MS = 20_000;
const LONGEST_QUEUE = 200;
/** What the backend names when a number has been given out. */
const NUMBER_KEY = 'vlm_approvals_number';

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
  const known = find('docs', doc.id);
  const token = known?.[field] || doc[field] || _mkApprovalToken();
  // The page behind the link and the PDF say the same day.
  if (known) amend('docs', doc.id, { [field]: token, dueDate: dueWhenSent(known) });
  return registerTokenOf({ ...doc, [field]: token });
}

function tokenField({ type }: Doc): 'payToken' | 'approvalToken' {
  return type === 'invoice' ? 'payToken' : 'approvalToken';
}

function registerTokenOf(doc: Doc): Promise<Registered> {
  return doc.type === 'invoice'
    ? savePayToken(doc)
    : saveApprovalToken(doc.id, doc.approvalToken ?? '', doc);
}

function saveApprovalToken(quoteId: string, token: string, doc?: Doc): Promise<Registered> {
  const metadata = _approvalMeta(quoteId, doc);
  return register(quoteId, { token, status: 'pending', metadata });
}

/**
 * An invoice's number is given out with its link. The backend refuses one that another invoice has gone
 * out with, and a draft takes the next; a number that somebody may know stays.
 */
function savePayToken({ id, number, payToken = '' }: Doc): Promise<Registered> {
  const link: Link = { token: payToken, status: 'pay', metadata: { kind: 'pay', doc_id: id } };
  return register(id, { ...link, number }, () => {
    const doc = find('docs', id);
    // Whoever asked looks for the document again.
    if (!doc) return true;
    if (keepsNumber(doc)) return register(id, link);
    // A pull may have given it another one meanwhile.
    if (doc.number === number) amend('docs', id, { number: numberAfter(number) });
    return savePayToken({ ...find('docs', id)!, payToken });
  });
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

/** What the backend has given out: it never changes. */
interface Given {
  token: string;
  number?: string | null;
}

interface Link extends Given {
  status: 'pending' | 'pay';
  metadata: object;
}

/** `whenTaken` goes on where the link's number has been given out already. */
async function register(
  docId: string,
  link: Link,
  whenTaken?: () => Registered | Promise<Registered>,
): Promise<Registered> {
  // Links of the demo lead nowhere.
  if (_isDemoMode) return true;
  const owner = dataOwner();
  const row = { id: `${owner}_${docId}`, quote_id: docId, user_id: owner, ...link };
  const response =
    owner &&
    (await sbFetch(`${SETTINGS.SB_URL}/rest/v1/vlm_approvals?select=token,number`, {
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
    const [standing = link] = (await response.json().catch(() => [])) as Given[];
    const { token, number } = standing;
    // Another device may have been first: the customer has its link, and its number.
    if (link.status === 'pending') amend('docs', docId, { approvalToken: token });
    else amend('docs', docId, { payToken: token, ...(number && { number, numberGiven: number }) });
    return true;
  }
  const reason = await response.text();
  if (whenTaken && response.status === 409 && reason.includes(NUMBER_KEY)) return whenTaken();
  const what = link.status === 'pay' ? 'Pay link' : 'Token';
  toast(`${what} save failed: ${response.status} ${reason.slice(0, 80)}`);
  return false;
}

/** The ids of the documents whose links couldn't be registered yet, oldest first. */
function _apq(): string[] {
  return parseList(readText(_apqKey()));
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
