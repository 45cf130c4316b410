/** What other people's changes make of the lines of expenses. */
import { broughtBackAt, changedAt, isUnheard } from '#core/record-versions';
import type { Doc, LineItem, StoredRecord } from '#core/types';
import type { Replaced } from '#data/pull';
import { amend, find } from '#data/records';
import { maySee } from '#data/roles';
import { _expApplyBill, correctLine, isCharged, lineIdOf } from './billing-on';
import { renewDrafts, takeLineAlong } from './charged-customers';

type Lines = readonly LineItem[] | undefined;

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
    renewDrafts(expense, before);
  }
  for (const { id, lineItems } of jobs) {
    const job = find('jobs', id);
    if (job) linesCame(job, job.lineItems, lineItems);
  }
  for (const before of docs) {
    const doc = find('docs', before.id);
    if (!doc) continue;
    linesCame(doc, doc.items, before.items);
    if (doc.sentAt !== before.sentAt) linesDropped(doc, before);
  }
}

/** What somebody billed on to an invoice that had gone out by then isn't on it: its job asks for that. */
function linesDropped(doc: Doc, before: Doc): void {
  const job = find('jobs', doc.jobId);
  if (!job) return;
  for (const id of chargedOn(before.items)) {
    const expense = find('exps', id);
    const isDropped = isUnheard(before, `items/${lineIdOf(id)}`, doc);
    if (!isDropped || expense?.billedTo?.id !== doc.id || isCharged(expense)) continue;
    const billedTo = { ...expense.billedTo, kind: 'job', id: job.id } as const;
    _expApplyBill(amend('exps', id, { billedTo })!);
  }
}

/** Work may have the line of an expense now that names another customer. */
function linesCame(work: StoredRecord, lines: Lines, before: Lines): void {
  const known = new Set(chargedOn(before));
  for (const id of chargedOn(lines)) {
    const expense = known.has(id) ? undefined : find('exps', id);
    // A restore sends work before expenses: whom this one names is still to come.
    const isBehind = expense && broughtBackAt(work) > changedAt(expense, 'billedTo');
    if (expense && !isBehind) takeLineAlong(expense);
  }
}

function chargedOn(lines: Lines): readonly string[] {
  if (!Array.isArray(lines)) return [];
  return lines.flatMap((line: LineItem) => line?.fromExpense ?? []);
}
