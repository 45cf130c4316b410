/** What customers have approved on the web, taken into the quotes. */
import { dollars, shownTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Doc } from '#core/types';
import { sbFetch, sbHeaders } from '#data/backend-client';
import { lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { amend, find } from '#data/records';
import { dataOwner } from '#data/session';
import { SETTINGS } from '#platform/build-settings';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';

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
  return approvedTotal !== undefined && approvedTotal !== shownTotal(doc);
}

/** An approval holds for the price that the customer saw. */
function takeApproval(quote: Doc, { approved_at: approvedAt, approved_total }: ApprovalRow): void {
  const total = shownTotal(quote);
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
