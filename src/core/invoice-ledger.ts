import { _localDay } from './days';
import type { Period } from './financial-years';
import { _docDay, _inPeriod, docGstTotal, docSubtotal, HALF_CENT } from './money';
import { toNumber } from './numbers';
import type { Doc, Draft } from './types';

/**
 * What an invoice adds to the books, day by day. Income, activity statement, reports and exports all
 * sum these entries, so that they agree to the cent. Amounts stay unrounded until they are shown.
 */

/** Accruals counts what is issued, cash what comes in. */
export type AccountingMethod = 'cash' | 'accruals';

export interface Takings {
  /** GST included. */
  readonly sales: number;
  readonly gst: number;
}

export interface LedgerEntry extends Takings {
  readonly day: string;
  readonly method: AccountingMethod;
}

/** The entry of its issue day, and one for all money that came in. */
export function ledgerEntries(doc: Doc): LedgerEntry[] {
  const issued = _docDay(doc);
  const gst = docGstTotal(doc);
  const total = docSubtotal(doc) + gst;
  const received = receipts(doc, issued).map(({ day, amount }): LedgerEntry => {
    // A part payment carries its share of the GST.
    const share = total > 0 ? (gst * amount) / total : 0;
    return { day, method: 'cash', sales: amount, gst: share };
  });
  return [{ day: issued, method: 'accruals', sales: total, gst }, ...received];
}

/**
 * Each payment counts on its own day. What was paid beyond the payments (typed in the editor, or from
 * before payments were listed) has no day of its own and counts on the issue day.
 */
function receipts(doc: Doc, issued: string): { day: string; amount: number }[] {
  // One record that arrived with something else there must not empty the whole screen.
  const payments: Doc['payments'] = Array.isArray(doc.payments) ? doc.payments : [];
  const received = payments.map((payment) => ({
    day: _localDay(payment?.date),
    amount: toNumber(payment?.amount),
  }));
  const listed = received.reduce((sum, { amount }) => sum + amount, 0);
  const unlisted = toNumber(doc.amountPaid) - listed;
  return unlisted > HALF_CENT ? [...received, { day: issued, amount: unlisted }] : received;
}

export function takings(
  entries: readonly LedgerEntry[],
  method: AccountingMethod,
  { start, end }: Period,
): Takings {
  let sales = 0;
  let gst = 0;
  for (const entry of entries) {
    if (entry.method !== method || !_inPeriod(entry.day, start, end)) continue;
    sales += entry.sales;
    gst += entry.gst;
  }
  return { sales, gst };
}

/** The same money with one entry a day for each method: ten years fit into a few thousand. */
export function byDay(entries: Iterable<LedgerEntry>): LedgerEntry[] {
  const days = new Map<string, Draft<LedgerEntry>>();
  for (const entry of entries) {
    const key = entry.method + entry.day;
    const sums = days.get(key);
    if (sums) {
      sums.sales += entry.sales;
      sums.gst += entry.gst;
    } else days.set(key, { ...entry });
  }
  return [...days.values()];
}
