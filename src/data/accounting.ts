import { _docDay, _inPeriod, docGstTotal, docTotal, receivedForDoc } from '#core/money';
import { _localDay } from '#core/days';
import type { Doc } from '#core/types';
import { BIZ } from './business';
import { lists } from './lists';

/**
 * What an invoice adds to a period's income and activity statement. Periods are two local days,
 * both included; a financial year runs from 1 July to 30 June.
 */

export function acctMethod(): 'cash' | 'accruals' {
  return BIZ.accountingMethod === 'accruals' ? 'accruals' : 'cash';
}

/** Sales including GST: by issue day under accruals, as the money comes in under cash. */
export function periodSales(doc: Doc, start: string, end: string): number {
  if (acctMethod() === 'cash') return receivedForDoc(doc, start, end);
  return _inPeriod(_docDay(doc), start, end) ? docTotal(doc) : 0;
}

/** GST on sales; under cash a part payment carries its share. */
export function periodGst(doc: Doc, start: string, end: string): number {
  const gst = docGstTotal(doc);
  if (acctMethod() === 'accruals') return _inPeriod(_docDay(doc), start, end) ? gst : 0;
  const total = docTotal(doc);
  return total > 0 ? (gst * periodSales(doc, start, end)) / total : 0;
}

/** Money that came in over all invoices, whatever the accounting method. */
export function receivedInPeriod(start: string, end: string): number {
  return lists.docs
    .filter((doc) => doc.type === 'invoice' && doc.status !== 'cancelled')
    .reduce((sum, doc) => sum + receivedForDoc(doc, start, end), 0);
}

/** Under cash an invoice that is paid in a later year than it was issued is in both years' lists. */
export function docInFY(doc: Doc, yearStart: string, yearEnd: string): boolean {
  if (_inPeriod(_docDay(doc), yearStart, yearEnd)) return true;
  if (acctMethod() === 'accruals') return false;
  return !!doc.payments?.some(({ date }) => _inPeriod(_localDay(date), yearStart, yearEnd));
}
