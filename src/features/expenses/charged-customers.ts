/** Who is charged for an expense. Its line stands on their work, and on what was quoted and billed of that. */
import { hasGoneOut } from '#core/document-figures';
import { dollars, lineTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import { grouped } from '#core/records';
import type { Doc, Expense, Job, LineItem } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { amend, change, find, remove } from '#data/records';
import { billAgain, endBilledJob } from '#features/documents/job-billing';
import { toast, toastAction } from '#ui/message-bar';
import { chargeOf, isIdOf, isLineOf, lineIdOf } from './billing-on';

/** One customer's work that has the line of an expense. */
export interface Charge {
  readonly expenseId: string;
  /** Its job, also one that has been deleted since, or a document without one. */
  readonly workId: string;
  readonly jobs: readonly Job[];
  readonly docs: readonly Doc[];
}

export function chargesFor(expenseId: string): Charge[] {
  const isCharged = (lines: readonly LineItem[] | undefined) =>
    Array.isArray(lines) && lines.some((line: LineItem) => isLineOf(expenseId, line));
  const jobs = lists.jobs.filter(({ lineItems }) => isCharged(lineItems));
  const docs = grouped(
    lists.docs.filter(
      ({ status, items }) => status !== 'void' && status !== 'cancelled' && isCharged(items),
    ),
    ({ id, jobId, invoicedId }) => jobId || invoicedId || id,
  );
  const works = new Set([...jobs.map(({ id }) => id), ...docs.keys()]);
  return Array.from(works, (workId) => ({
    expenseId,
    workId,
    jobs: jobs.filter(({ id }) => id === workId),
    docs: docs.get(workId) ?? [],
  }));
}

/**
 * Billed on to somebody else from now on, or to nobody, an expense takes its line along, unless a document
 * with it has gone out or holds money for nothing else. Answers who is still charged.
 */
export function takeLineAlong(expense: Expense): Charge[] {
  const left = chargesFor(expense.id).filter((charge) => !isFor(charge, expense));
  const stay = left.filter(({ docs }) =>
    docs.some((doc) => hasGoneOut(doc) || isPaidTowards(doc, expense.id)),
  );
  for (const charge of left) if (!stay.includes(charge)) takeOff(charge, amend);
  return stay;
}

function isFor({ workId, docs }: Charge, { billedTo }: Expense): boolean {
  return [workId, ...docs.map(({ id }) => id)].includes(billedTo?.id ?? '');
}

function isPaidTowards({ amountPaid, items = [] }: Doc, expenseId: string): boolean {
  return toNumber(amountPaid) > 0 && items.every((line) => isLineOf(expenseId, line));
}

/** An expense may be billed before somebody corrects it: its customer's drafts bill what it says by now. */
export function renewDrafts(expense: Expense, before: Expense): void {
  const [was, price] = [chargeOf(before), chargeOf(expense)];
  if (price === was) return;
  const id = lineIdOf(expense.id);
  const charges = chargesFor(expense.id).filter((charge) => isFor(charge, expense));
  for (const doc of charges.flatMap(({ docs }) => docs)) {
    const [line, ...extras] = doc.items?.filter((one) => isIdOf(expense.id, one.id)) ?? [];
    const isDraft = doc.type === 'invoice' && !hasGoneOut(doc);
    // Somebody else may have put on it what came on top.
    if (!isDraft || line?.id !== id || extras.length || lineTotal(line) !== was) continue;
    const items = doc.items!.map((one) => (one === line ? { ...one, qty: '1', price } : one));
    const pieces = doc.pieces?.map((note) => (note.id === id ? { ...note, amount: price } : note));
    amend('docs', doc.id, { items, ...(pieces && { pieces }) });
  }
}

/** A message about an expense that also names who goes on paying for it. */
export function tellCharged(message: string, charges: readonly Charge[]): void {
  const text = [message, ...charges.map(chargeText)].filter(Boolean).join('. ');
  const open = charges.filter(isUnpaid);
  if (open.length) toastAction(text, 'Take it off', () => takeAllOff(open));
  else if (text) toast(text);
}

function chargeText({ expenseId, jobs, docs }: Charge): string {
  const invoices = docs.filter(({ type }) => type === 'invoice');
  const [first] = [...invoices, ...docs, ...jobs];
  const lines = invoices.length
    ? invoices.flatMap(({ items = [] }) => items)
    : (docs[0]?.items ?? jobs[0]?.lineItems ?? []);
  const amounts = lines.filter((line) => isLineOf(expenseId, line)).map(lineTotal);
  const sum = amounts.reduce((total, amount) => total + amount, 0);
  return `${customerOf(first!) || 'The customer'} is still charged ${dollars(sum)}`;
}

function isUnpaid({ docs }: Charge): boolean {
  return docs.every(({ id }) => {
    const doc = find('docs', id);
    return doc?.status !== 'paid' && !toNumber(doc?.amountPaid);
  });
}

function takeAllOff(charges: readonly Charge[]): void {
  if (!charges.every(isUnpaid)) {
    toast('That has just been paid');
    return;
  }
  for (const charge of charges) takeOff(charge, change);
  const sent = charges.flatMap(({ docs }) => docs.filter(hasGoneOut).map(({ number }) => number));
  toast(sent.length ? `Taken off — send ${sent.join(' and ')} again` : 'Taken off');
}

/** By `amend` where it follows from what somebody has said of the expense. */
function takeOff({ expenseId, jobs, docs }: Charge, save: typeof change): void {
  for (const { id } of jobs) {
    const lines = find('jobs', id)?.lineItems;
    save('jobs', id, { lineItems: lines?.filter((line) => !isLineOf(expenseId, line)) });
  }
  for (const { id } of docs) {
    const doc = find('docs', id);
    if (doc) takeOffDoc(doc, expenseId, save);
  }
  for (const jobId of new Set([...jobs.map(({ id }) => id), ...docs.map((doc) => doc.jobId)])) {
    endBilledJob(jobId);
  }
}

function takeOffDoc(doc: Doc, expenseId: string, save: typeof change): void {
  const { id, jobId, items = [] } = doc;
  const others = items.filter((line) => !isLineOf(expenseId, line));
  // Billed on to the same job again, it's open work.
  const pieces = doc.pieces?.filter((piece) => !isIdOf(expenseId, piece.id));
  // Made of this line alone, an invoice would ask to be sent with nothing on it.
  const isEmpty = !others.length && pieces?.every(({ amount }) => amount === 0);
  if (isEmpty && jobId && !hasGoneOut(doc)) {
    remove('docs', id);
    billAgain(jobId, id);
    return;
  }
  save('docs', id, { items: others, ...(pieces && { pieces }) });
}
