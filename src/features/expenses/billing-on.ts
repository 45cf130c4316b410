/** Charging a customer for what was bought for them: one line on their job, quote or invoice. */
import { fmtDate } from '#core/days';
import { hasGoneOut } from '#core/document-figures';
import { lineTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { broughtBackAt, changedAt } from '#core/record-versions';
import { changedFields, newestFirst } from '#core/records';
import type { Amount, Doc, Expense, Job, LineItem } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { amend, find } from '#data/records';

/** What an expense can be billed on to. */
type BillTarget = {
  /** The kind, a colon and the id: the value that the form's select holds. */
  v: string;
} & ({ kind: 'job'; rec: Job } | { kind: 'doc'; rec: Doc });

const MOST_MARKUP = 1000;
/** Whoever reads it has to know that the line isn't on the invoice, or not yet on any. */
const INVOICED = ', which is already invoiced';
const CHEAPER = ', which was invoiced for less';
const FOLLOWS = ', and needs an invoice of its own';

/** What the customer is charged. The markup counts on all that was paid, GST included. */
export function expBillLine(paid: Amount | undefined, markupPct: Amount | undefined): number {
  const markup = Math.min(MOST_MARKUP, Math.max(0, toNumber(markupPct)));
  return toCents(Math.max(0, toNumber(paid)) * (1 + markup / 100));
}

/** The open jobs, then the open quotes and invoices, each with the newest first. */
export function _expBillTargets(): BillTarget[] {
  const jobs = lists.jobs.filter(
    ({ status, seriesHidden }) => status !== 'finalised' && status !== 'cancelled' && !seriesHidden,
  );
  const docs = lists.docs.filter(({ status }) => status !== 'paid' && status !== 'void');
  return [
    ...jobs.sort(newestFirst).map((rec): BillTarget => ({ v: `job:${rec.id}`, kind: 'job', rec })),
    ...docs.sort(newestFirst).map((rec): BillTarget => ({ v: `doc:${rec.id}`, kind: 'doc', rec })),
  ];
}

export function billTargetLabel({ kind, rec }: BillTarget): string {
  if (kind === 'job') return `Job · ${customerOf(rec) || 'Job'} — ${fmtDate(rec.date)}`;
  const type = rec.type === 'invoice' ? 'Invoice' : 'Quote';
  return `${type} · ${rec.number ?? ''} — ${customerOf(rec)}`;
}

/**
 * Writes the line of an expense on its job or document. Answers where it went, for the message; '' when there
 * is none. With the expense as it was `before`, only what it says since then: the rest may have been typed there.
 */
export function _expApplyBill(expense: Expense, before?: Expense | null): string {
  const { job, doc } = workOf(expense);
  const says = saidBy(expense);
  const isNothing = !chargeOf(expense) && !isCharged(expense);
  if (isNothing || doc?.status === 'paid' || doc?.status === 'void') return '';
  writeLine(expense, before ? changedFields(saidBy(before), says) : says);
  if (doc) return `added to ${doc.number || 'the document'}${doc.invoicedId ? INVOICED : ''}`;
  return job ? `added to the ${customerOf(job) || 'job'} job${comesAfter(job.id, expense.id)}` : '';
}

/**
 * Two people may have changed an expense apart from each other, each with the line that followed from that alone.
 * What was typed on the line since then stays, and so does what has gone out.
 */
export function correctLine(expense: Expense, before: Expense): void {
  const { doc } = workOf(expense);
  const line = chargedLine(expense);
  if (!line || (doc && hasGoneOut(doc))) return;
  const was = saidBy(before);
  const { desc, price } = changedFields(was, saidBy(expense));
  const isOurs = lineTotal(line) === chargeOf(before);
  const isTyped = !isOurs && lineChangedAt(expense, `${line.id}/price`) > pricedAt(expense);
  if (price && !isTyped) writeLine(expense, { price });
  if (desc && line.desc === was.desc) writeLine(expense, { desc });
}

/** What the customer reads on the line, and pays. */
function saidBy(expense: Expense): Pick<LineItem, 'desc' | 'price'> {
  return { desc: billedText(expense), price: chargeOf(expense).toFixed(2) };
}

export function chargeOf({ amount, billedTo }: Expense): number {
  return expBillLine(amount, billedTo?.markupPct);
}

/**
 * The line counts as changed when the price of its expense was. So of two people who settle that apart from each
 * other the one who has corrected it stands, and not the one who only saves it later.
 */
function writeLine(expense: Expense, news: Partial<LineItem>): void {
  const { id } = expense;
  const { job, doc, lines } = workOf(expense);
  const there = lines.find((line) => isLineOf(id, line));
  const isPriced = 'price' in news;
  const line: LineItem = {
    unit: 'item',
    ...(there ?? saidBy(expense)),
    ...news,
    // Somebody may have split the price.
    qty: there && !isPriced ? there.qty : '1',
    // The same on every device: two that save the expense charge for it once.
    id: there?.id ?? lineIdOf(id),
    fromExpense: id,
  };
  const others = isPriced ? lines.filter((one) => one === there || !isLineOf(id, one)) : lines;
  // It keeps its place: somebody else may be putting the lines in order.
  const written = there ? others.map((one) => (one === there ? line : one)) : [...lines, line];
  const since = Math.max(pricedAt(expense), lineChangedAt(expense, line.id) + 1);
  if (job) amend('jobs', job.id, { lineItems: written }, since);
  if (doc) amend('docs', doc.id, { items: written }, since);
}

/** What an expense is billed on to, as it stands by now. */
function workOf({ billedTo }: Expense): {
  readonly job?: Job | undefined;
  readonly doc?: Doc | undefined;
  readonly lines: readonly LineItem[];
} {
  const job = billedTo?.kind === 'job' ? find('jobs', billedTo.id) : undefined;
  const doc = billedTo?.kind === 'doc' ? find('docs', billedTo.id) : undefined;
  const lines = job?.lineItems ?? doc?.items;
  // One record that arrived with something else there must not stop a repaint.
  return { job, doc, lines: Array.isArray(lines) ? lines : [] };
}

/**
 * When somebody last changed what the customer is charged. A restore doesn't count: it has brought back the line
 * as well, with what was typed there.
 */
function pricedAt(expense: Expense): number {
  const time = Math.max(changedAt(expense, 'amount'), changedAt(expense, 'billedTo'));
  return time > broughtBackAt(expense) ? time : 0;
}

function lineChangedAt(expense: Expense, path: string | undefined): number {
  const { job, doc } = workOf(expense);
  if (job) return changedAt(job, `lineItems/${path}`);
  return doc ? changedAt(doc, `items/${path}`) : 0;
}

/** Takes an expense's line off its job or document: nobody has paid for it. */
export function unbill(expense: Expense): void {
  if (!isCharged(expense)) return;
  const { id, billedTo } = expense;
  const others = (lines: readonly LineItem[] = []) =>
    lines.filter(({ fromExpense }) => fromExpense !== id);
  const target = billedTo?.id;
  if (billedTo?.kind === 'job') {
    amend('jobs', target, { lineItems: others(find('jobs', target)?.lineItems) });
  } else amend('docs', target, { items: others(find('docs', target)?.items) });
}

export function lineIdOf(expenseId: string): string {
  return `x_${expenseId}`;
}

/** What has become dearer since its invoice stands on another one, under an id that begins like the line's. */
export function isIdOf(expenseId: string, id: string | undefined): boolean {
  return `${id}+`.startsWith(`${lineIdOf(expenseId)}+`);
}

/** On the invoice of a job its lines only keep their ids. */
export function isLineOf(expenseId: string, line: LineItem | null): boolean {
  return line?.fromExpense === expenseId || isIdOf(expenseId, line?.id);
}

/** What the customer reads on the line. */
export function billedText({ note, paidTo, category }: Expense): string {
  return note?.trim() || paidTo?.trim() || category || 'Materials';
}

function comesAfter(jobId: string, expenseId: string): string {
  const id = lineIdOf(expenseId);
  const { pieces, invoices } = accountOf(find('jobs', jobId)!);
  if (pieces.some(({ of, since }) => of === id && since)) return CHEAPER;
  if (pieces.some((piece) => piece.id === id && piece.state === 'billed')) return INVOICED;
  return invoices.length ? FOLLOWS : '';
}

/** Whether somebody is charged for an expense. */
export function isCharged(expense: Expense): boolean {
  return chargedLine(expense) !== undefined;
}

/** What the customer pays for an expense: somebody may have typed another price on its line. */
export function chargedFor(expense: Expense): number {
  const line = chargedLine(expense);
  return line ? lineTotal(line) : 0;
}

/**
 * The line of an expense, where it was billed on to. A crew member's expense that nobody has saved yet has none,
 * nor has one for a document that was paid.
 */
export function chargedLine(expense: Expense): LineItem | undefined {
  return workOf(expense).lines.find((line: LineItem) => line?.fromExpense === expense.id);
}
