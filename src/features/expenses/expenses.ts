/*
 * Works out what a customer pays for a purchase passed on to them: its cost plus a markup in
 * percent.
 */
import { notBuilt } from '#core/not-built';
import { toCents, toNumber } from '#core/numbers';
import type { Amount } from '#core/types';

export function renderExp(): void {
  notBuilt('renderExp');
}

export function loadRecurStop(): string[] {
  notBuilt('loadRecurStop');
  return [];
}

export function addExpenseFor(kind: 'job' | 'doc', id: string): void {
  notBuilt('addExpenseFor');
  void [kind, id];
}

export function editExp(expenseId: string): void {
  notBuilt('editExp');
  void expenseId;
}

/** What a customer is charged for something that was bought for them. */
export function expBillLine(paid: Amount | undefined, markupPct: Amount | undefined): number {
  // Held between 0 and 1000 percent, so a negative markup can't lower the price below cost. 110
  // paid with a markup of 10 gives 121.
  const markup = Math.min(1000, Math.max(0, toNumber(markupPct)));
  return toCents(Math.max(0, toNumber(paid)) * (1 + markup / 100));
}
