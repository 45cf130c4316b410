/**
 * The figures of a financial year. The Income screen and the financial report show these and sum
 * nothing themselves, so that one never says something else than the other.
 */
import { owingOn } from '#core/document-figures';
import { expensesBetween, expenseSums } from '#core/expense-figures';
import {
  fyPeriod,
  getFY,
  type Period,
  type Quarter,
  quartersOf,
  yearsOf,
} from '#core/financial-years';
import { todayStr } from '#core/days';
import { docTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { acctMethod, invoiceDays, invoicesOf, receivedInPeriod, takingsIn } from '#data/accounting';
import { lists } from '#data/lists';
import { control } from '#ui/paint';

/** The select on the Income screen that chooses the year, for the screen and for its reports. */
export const YEAR_SELECT = 'fin-fy';

/** What the activity statement asks for. */
export interface TaxFigures {
  /** G1: sales, GST included. */
  readonly sales: number;
  /** 1A: GST on sales. */
  readonly gst: number;
  /** 1B: GST on expenses. */
  readonly credits: number;
  /** What is payable; below zero the business gets it back. */
  readonly net: number;
}

interface InvoiceFigures {
  readonly received: number;
  readonly outstanding: number;
  readonly invoiced: number;
  readonly count: number;
}

/** The year that a screen's select holds; the current one without a choice. */
export function yearIn(selectId: string): number {
  return Number.parseInt(control(selectId).value, 10) || getFY(todayStr());
}

/** The years to choose from: those in which an invoice was issued or paid. */
export function invoiceYears(): number[] {
  const issued = lists.docs.filter(({ type }) => type === 'invoice').map(({ date }) => date);
  const months = new Set([...issued, ...invoiceDays()].map((day) => String(day ?? '').slice(0, 7)));
  return yearsOf([...months].map((month) => month && `${month}-01`));
}

export function invoiceFigures(fy: number): InvoiceFigures {
  const year = fyPeriod(fy);
  let invoiced = 0;
  let outstanding = 0;
  let paid = 0;
  const invoices = invoicesOf(year);
  for (const doc of invoices) {
    invoiced += docTotal(doc);
    outstanding += owingOn(doc);
    paid += toNumber(doc.amountPaid);
  }
  const received = acctMethod() === 'cash' ? receivedInPeriod(year.start, year.end) : paid;
  return { received, outstanding, invoiced, count: invoices.length };
}

/** In whole cents: whoever subtracts what the screen or the report says gets what it says. */
export function taxFigures(period: Period): TaxFigures {
  const takings = takingsIn(period);
  const expenses = expensesBetween(lists.exps, period.start, period.end);
  const [sales, gst] = [toCents(takings.sales), toCents(takings.gst)];
  const credits = toCents(expenseSums(expenses).gstCredits);
  return { sales, gst, credits, net: toCents(gst - credits) };
}

export function quarterFigures(fy: number): (Quarter & TaxFigures)[] {
  return quartersOf(fy).map((quarter) => ({ ...quarter, ...taxFigures(quarter) }));
}
