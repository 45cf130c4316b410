import type { Period } from '#core/financial-years';
import {
  type AccountingMethod,
  byDay,
  type LedgerEntry,
  ledgerEntries,
  type Takings,
  takings,
} from '#core/invoice-ledger';
import { _inPeriod } from '#core/money';
import type { Doc } from '#core/types';
import { BIZ } from './business';
import { lists } from './lists';

/**
 * What the invoices add to a period's income and activity statement. Periods are two local days,
 * both included.
 */

export function acctMethod(): AccountingMethod {
  return BIZ.accountingMethod === 'accruals' ? 'accruals' : 'cash';
}

/** Sales including GST: by issue day under accruals, as the money comes in under cash. */
export function periodSales(doc: Doc, start: string, end: string): number {
  return takings(ledgerEntries(doc), acctMethod(), { start, end }).sales;
}

/** GST on sales; under cash a part payment carries its share. */
export function periodGst(doc: Doc, start: string, end: string): number {
  return takings(ledgerEntries(doc), acctMethod(), { start, end }).gst;
}

/** Money that came in over all invoices, whatever the accounting method. */
export function receivedInPeriod(start: string, end: string): number {
  return takings(books().days, 'cash', { start, end }).sales;
}

/** What was issued over all invoices, whatever the accounting method. */
export function invoicedInPeriod(start: string, end: string): number {
  return takings(books().days, 'accruals', { start, end }).sales;
}

/** The days on which invoices were issued or paid. */
export function invoiceDays(): string[] {
  return books().days.map(({ day }) => day);
}

/** Sales and the GST on them over all invoices: what the activity statement calls G1 and 1A. */
export function takingsIn(period: Period): Takings {
  return takings(books().days, acctMethod(), period);
}

/** Under cash an invoice that is paid in a later year than it was issued is in both years' lists. */
export function docInFY(doc: Doc, yearStart: string, yearEnd: string): boolean {
  return belongsTo(ledgerEntries(doc), { start: yearStart, end: yearEnd });
}

/** The invoices that `docInFY` holds for, in the order of the list. */
export function invoicesOf(year: Period): Doc[] {
  return books()
    .invoices.filter(({ entries }) => belongsTo(entries, year))
    .map(({ doc }) => doc);
}

function belongsTo(entries: readonly LedgerEntry[], { start, end }: Period): boolean {
  const isCash = acctMethod() === 'cash';
  return entries.some(
    ({ day, method }) => (isCash || method === 'accruals') && _inPeriod(day, start, end),
  );
}

interface Books {
  readonly invoices: readonly { doc: Doc; entries: readonly LedgerEntry[] }[];
  readonly days: readonly LedgerEntry[];
}

/** Lists and records are replaced on every change, so each is entered once, however often it's asked for. */
const booksOf = new WeakMap<readonly Doc[], Books>();
const entriesOf = new WeakMap<Doc, readonly LedgerEntry[]>();

function books(): Books {
  const { docs } = lists;
  let entered = booksOf.get(docs);
  if (!entered) {
    const invoices = docs.filter(isCounted).map((doc) => ({ doc, entries: enter(doc) }));
    entered = { invoices, days: byDay(invoices.flatMap(({ entries }) => entries)) };
    booksOf.set(docs, entered);
  }
  return entered;
}

function enter(doc: Doc): readonly LedgerEntry[] {
  let entries = entriesOf.get(doc);
  if (!entries) entriesOf.set(doc, (entries = ledgerEntries(doc)));
  return entries;
}

/** A cancelled invoice counts nowhere. */
export function isCounted({ type, status }: Doc): boolean {
  return type === 'invoice' && status !== 'cancelled' && status !== 'void';
}
