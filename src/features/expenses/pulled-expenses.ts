/** What other people's changes make of the lines of expenses. */
import type { LineItem } from '#core/types';
import type { Replaced } from '#data/pull';
import { find } from '#data/records';
import { maySee } from '#data/roles';
import { correctLine } from './billing-on';
import { lowerDrafts, takeLineAlong } from './charged-customers';

/**
 * Two people may have settled an expense before they heard of each other: one customer pays for it, and what it
 * says. Takes the records that a pull has changed, as they were here.
 */
export function expensesPulled({ exps = [], jobs = [], docs = [] }: Replaced): void {
  // What a supervisor's device still holds of them is from earlier days.
  if (!maySee('exps')) return;
  for (const before of exps) {
    const expense = find('exps', before.id);
    if (!expense) continue;
    if (expense.billedTo?.id !== before.billedTo?.id) takeLineAlong(expense);
    correctLine(expense, before);
    lowerDrafts(expense, before);
  }
  const came = [
    ...jobs.flatMap(({ id, lineItems }) => newOn(find('jobs', id)?.lineItems, lineItems)),
    ...docs.flatMap(({ id, items }) => newOn(find('docs', id)?.items, items)),
  ];
  for (const id of came) {
    const expense = find('exps', id);
    if (expense) takeLineAlong(expense);
  }
}

/** The expenses that have a line now and had none before. */
function newOn(now: readonly LineItem[] | undefined, before: readonly LineItem[] | undefined) {
  const known = new Set(chargedOn(before));
  return chargedOn(now).filter((id) => !known.has(id));
}

function chargedOn(lines: readonly LineItem[] | undefined): readonly string[] {
  if (!Array.isArray(lines)) return [];
  return lines.flatMap((line: LineItem) => line?.fromExpense ?? []);
}
