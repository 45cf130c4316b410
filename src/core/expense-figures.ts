import { _localDay, todayStr } from './days';
import { _inPeriod, hasGst } from './money';
import { toNumber } from './numbers';
import type { Expense } from './types';

/**
 * What an expense counts for. Lists, tiles, activity statement, reports and exports all ask here, so
 * that they agree to the cent. Sums stay unrounded until they are shown.
 */

/** The GST that the business claims back: an eleventh of what was paid, where that held GST. */
export function gstCredit(expense: Pick<Expense, 'gst' | 'amount'>): number {
  return hasGst(expense) ? toNumber(expense.amount) / 11 : 0;
}

/** The expenses of a period, both days included. One that is dated ahead counts from its day on. */
export function expensesBetween(
  expenses: readonly Expense[],
  start: string,
  end: string,
  today = todayStr(),
): Expense[] {
  const last = end < today ? end : today;
  return expenses.filter(({ date }) => _inPeriod(_localDay(date), start, last));
}

export interface ExpenseSums {
  /** What was paid, GST included. */
  paid: number;
  gstCredits: number;
}

export function expenseSums(expenses: readonly Expense[]): ExpenseSums {
  const sums = { paid: 0, gstCredits: 0 };
  for (const expense of expenses) {
    sums.paid += toNumber(expense.amount);
    sums.gstCredits += gstCredit(expense);
  }
  return sums;
}
