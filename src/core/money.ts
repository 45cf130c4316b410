import { _localDay } from './days';
import { toCents, toNumber } from './numbers';
import type { Doc } from './types';

/** What a total is made of: a saved document, or the lines of one that is still being written. */
type Priced = Pick<Doc, 'items' | 'gst'>;

/** Half a cent: amounts that differ by less are the same money. */
const HALF_CENT = 0.005;

/** The sum of the lines before GST. Amounts stay unrounded until they are shown or stored. */
export function docSubtotal(doc: Priced): number {
  let sum = 0;
  for (const line of doc.items ?? []) sum += toNumber(line.qty) * toNumber(line.price);
  return sum;
}

export function docGstTotal(doc: Priced): number {
  return doc.gst === '10' ? docSubtotal(doc) * 0.1 : 0;
}

export function docTotal(doc: Priced): number {
  return docSubtotal(doc) + docGstTotal(doc);
}

/** The GST as documents show it: rounded each on its own, subtotal and GST may miss the total by a cent. */
export function shownGst(doc: Priced): number {
  return toCents(toCents(docTotal(doc)) - toCents(docSubtotal(doc)));
}

/** Whether an amount paid settles a total: half a cent short still does. */
export function isSettled(paid: number, total: number): boolean {
  return paid >= total - HALF_CENT;
}

/** The local day on which a document was issued. */
export function _docDay(doc: Doc): string {
  return _localDay(doc.date);
}

export function _inPeriod(day: string, start: string, end: string): boolean {
  return start <= day && day <= end;
}

/**
 * The money that came in for a document in a period. Each payment counts on its own day. What was
 * paid beyond the payments (typed in the editor, or from before payments were listed) has no day
 * of its own and counts on the issue day.
 */
export function receivedForDoc(doc: Doc, start: string, end: string): number {
  let received = 0;
  let listed = 0;
  for (const payment of doc.payments ?? []) {
    const amount = toNumber(payment.amount);
    listed += amount;
    if (_inPeriod(_localDay(payment.date), start, end)) received += amount;
  }
  const unlisted = toNumber(doc.amountPaid) - listed;
  if (unlisted > HALF_CENT && _inPeriod(_docDay(doc), start, end)) received += unlisted;
  return received;
}
