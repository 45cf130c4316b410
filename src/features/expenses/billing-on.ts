/** Charging a customer for what was bought for them: one line on their job, quote or invoice. */
import { fmtDate } from '#core/days';
import { toCents, toNumber } from '#core/numbers';
import { newestFirst } from '#core/records';
import type { Amount, Doc, Expense, Job, LineItem } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { amend, change, find } from '#data/records';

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
 * Writes an expense's line into its job or document, in place of an earlier one. Answers where it
 * went, for the message; '' when nothing was written.
 */
export function _expApplyBill(expense: Expense): string {
  const { id, billedTo, amount } = expense;
  const price = expBillLine(amount, billedTo?.markupPct);
  if (!billedTo || price <= 0) return '';
  const line: LineItem = {
    // The same on every device: two that save the expense charge for it once.
    id: lineIdOf(id),
    desc: billedText(expense),
    qty: '1',
    price: price.toFixed(2),
    unit: 'item',
    fromExpense: id,
  };
  const withLine = (lines: readonly LineItem[] = []) => [
    ...lines.filter((other) => !isLineOf(id, other)),
    line,
  ];

  if (billedTo.kind === 'job') {
    const before = find('jobs', billedTo.id);
    const job = before && change('jobs', before.id, { lineItems: withLine(before.lineItems) });
    return job ? `added to the ${customerOf(job) || 'job'} job${comesAfter(job, line)}` : '';
  }
  const doc = find('docs', billedTo.id);
  if (!doc || doc.status === 'paid' || doc.status === 'void') return '';
  change('docs', doc.id, { items: withLine(doc.items) });
  return `added to ${doc.number || 'the document'}${doc.invoicedId ? INVOICED : ''}`;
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

function lineIdOf(expenseId: string): string {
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

function comesAfter(job: Job, { id }: LineItem): string {
  const { pieces, invoices } = accountOf(job);
  if (pieces.some(({ of, since }) => of === id && since)) return CHEAPER;
  if (pieces.some((piece) => piece.id === id && piece.state === 'billed')) return INVOICED;
  return invoices.length ? FOLLOWS : '';
}

/**
 * Whether somebody is charged for an expense: its line stands where it was billed on to. A crew
 * member's expense that nobody has saved yet has none, nor has one for a document that was paid.
 */
export function isCharged({ id, billedTo }: Expense): boolean {
  if (!billedTo) return false;
  const lines =
    billedTo.kind === 'job'
      ? find('jobs', billedTo.id)?.lineItems
      : find('docs', billedTo.id)?.items;
  return Array.isArray(lines) && lines.some((line: LineItem) => line?.fromExpense === id);
}
