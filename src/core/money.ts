import { _localDay } from './days';
import { toCents, toNumber } from './numbers';
import { fmtMoney, fmtPrice } from './text';
import type { Doc, LineItem } from './types';

/** What a total is made of: a saved document, or the lines of one that is still being written. */
type Priced = Pick<Doc, 'items' | 'gst'>;

/** Half a cent: amounts that differ by less are the same money. */
export const HALF_CENT = 0.005;

/** What one line comes to, unrounded; one that arrived without either counts nothing. */
export function lineTotal(line: Partial<Pick<LineItem, 'qty' | 'price'>> | null): number {
  return toNumber(line?.qty) * toNumber(line?.price);
}

/** The sum of the lines before GST. Amounts stay unrounded until they are shown or stored. */
export function docSubtotal(doc: Priced): number {
  let sum = 0;
  // One record that arrived with something else there must not empty a whole list.
  const lines = Array.isArray(doc.items) ? doc.items : [];
  for (const line of lines) sum += lineTotal(line);
  return sum;
}

/** Whether a document adds GST to its lines, and whether an expense holds some. */
export function hasGst({ gst }: Pick<Doc, 'gst'>): boolean {
  return gst === '10';
}

export function docGstTotal(doc: Priced): number {
  return hasGst(doc) ? docSubtotal(doc) * 0.1 : 0;
}

export function docTotal(doc: Priced): number {
  return docSubtotal(doc) + docGstTotal(doc);
}

/** The total as documents show it and as the customer pays it. */
export function shownTotal(doc: Priced): number {
  return toCents(docTotal(doc));
}

/** The GST as documents show it: rounded each on its own, subtotal and GST may miss the total by a cent. */
export function shownGst(doc: Priced): number {
  return toCents(shownTotal(doc) - toCents(docSubtotal(doc)));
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

/** '$1,234.50', and '-$1,234.50' for a credit: how an amount is written wherever somebody reads it. */
export function dollars(amount: unknown): string {
  return signed(fmtMoney(amount));
}

/** The same of the price of one: '$0.1234' where a cent is too much for it. */
export function eachPrice(price: unknown): string {
  return signed(fmtPrice(price));
}

/** '$1,235': at a glance. */
export function inDollars(amount: number): string {
  return signed(fmtMoney(Math.round(toCents(amount))).replace(/\.00$/, ''));
}

function signed(figure: string): string {
  return figure.startsWith('-') ? `-$${figure.slice(1)}` : `$${figure}`;
}
