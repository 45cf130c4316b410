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
    if (!row || row.token !== quote.approvalToken) continue;
    const { approved_at: approvedAt, approved_total: total } = row;
    const seen = total === null ? shownTotal(quote) : toCents(toNumber(total));
    takeApproval(quote, seen, { approvedAt });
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
export function awaitsApproval({ type, status, invoicedId }: Doc): boolean {
  const isOpen = !status || status === 'draft' || status === 'sent';
  return type === 'quote' && isOpen && !invoicedId;
}

function isApprovedAtAnotherPrice(doc: Doc): boolean {
  const { type, status, approvedExternal, approvedTotal, invoicedId } = doc;
  if (type !== 'quote' || status !== 'approved' || !approvedExternal || invoicedId) return false;
  return approvedTotal !== undefined && approvedTotal !== shownTotal(doc);
}

/** An approval holds for the price that was seen. False when it says nothing new. */
export function takeApproval(
  quote: Doc,
  approvedTotal: number,
  stamps: Pick<Doc, 'approvedAt' | 'approvedByPM'>,
): boolean {
  const total = shownTotal(quote);
  if (approvedTotal === total) {
    const status = 'approved' as const;
    amend('docs', quote.id, { ...stamps, status, approvedTotal, approvedExternal: true });
    announceApproval({ ...quote, ...stamps });
    return true;
  }
  if (quote.approvedTotal === approvedTotal) return false;
  tellOtherPrice(quote, approvedTotal);
  return true;
}

/** Also notes that price on the quote, whose screen goes on naming it. */
export function tellOtherPrice(quote: Doc, approvedTotal: number): void {
  amend('docs', quote.id, { approvedTotal });
  const [approved, asked] = [approvedTotal, shownTotal(quote)].map(dollars);
  toast(`Quote ${quote.number} was approved at ${approved}, not ${asked}`);
}

/** Tells of approvals that another device has heard of first; `before` are the changed ones as they were. */
export function approvalsPulled(before: readonly Doc[]): void {
  for (const quote of before.filter(awaitsApproval)) {
    const doc = find('docs', quote.id);
    if (!doc) continue;
    const { approvedTotal, approvedExternal, status, invoicedId } = doc;
    // What somebody noted by hand since makes an older price old news.
    if (!approvedExternal && !awaitsApproval(doc)) continue;
    // It may have been corrected here without signal, or sent again, while they said yes.
    if (approvedTotal !== undefined && approvedTotal !== shownTotal(doc) && !invoicedId) {
      if (approvedTotal !== quote.approvedTotal) tellOtherPrice(doc, approvedTotal);
    } else if (status === 'approved') announceApproval(doc);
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
