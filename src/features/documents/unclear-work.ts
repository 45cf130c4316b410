/** What the records can't tell of a job's next invoice: somebody has to say whether it's charged. */
import type { Expense, Job } from '#core/types';
import { isClosed } from '#core/job-statuses';
import { billedLater } from '#core/job-account';
import { docTotal, hasGst } from '#core/money';
import { logChanges } from '#data/change-log';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { change, find, put } from '#data/records';
import { _expApplyBill, billedText, expBillLine } from '#features/expenses/billing-on';
import { endBilledJob } from './job-billing';

export interface UnclearWork {
  readonly jobId: string;
  readonly id: string;
  readonly text: string;
  /** Before GST. */
  readonly amount: number;
  /** What the button says that leaves it off the invoice, for good. */
  readonly leaveOut: string;
}

export function unclearWork(job: Job): UnclearWork[] {
  const { pieces, crewExpenses } = accountOf(job);
  const covered = pieces.filter(({ state }) => state === 'unclear');
  return [
    ...covered.map(({ id, lines, quote }) => ({
      jobId: job.id,
      id,
      text: quote ? `${quote.number}, which nobody approved` : 'Price of the job itself',
      amount: docTotal({ items: lines }),
      leaveOut: quote ? 'Another quote replaces it' : 'Quote covers it',
    })),
    ...crewExpenses.map((expense) => ({
      jobId: job.id,
      id: expense.id,
      text: billedText(expense),
      amount: chargeOf(expense),
      leaveOut: 'Don’t charge it',
    })),
  ];
}

/** What the next invoice leaves for another one, in a sentence for each quote. */
export function laterWork(job: Job): string[] {
  return billedLater(accountOf(job)).flatMap(({ quote }) =>
    quote
      ? `${quote.number} has ${hasGst(quote) ? '' : 'no '}GST: it waits for an invoice of its own.`
      : [],
  );
}

function chargeOf({ amount, billedTo }: Expense): number {
  return expBillLine(amount, billedTo?.markupPct);
}

/** Puts it on the next invoice that is built. */
export function chargeToo(jobId: string, id: string): void {
  const expense = find('exps', id);
  if (expense) _expApplyBill(expense);
  else if (!settleQuote(id, 'approved')) change('jobs', jobId, { priceOnTop: true });
}

export function leaveOut(jobId: string, id: string): void {
  if (find('exps', id)) {
    change('exps', id, { billedTo: undefined });
    return;
  }
  const job = find('jobs', jobId);
  if (job && settleQuote(id, 'cancelled')) {
    priceVisits(job, id);
  } else if (job) {
    // Without a price a later visit would be worth what its series was quoted at.
    put('jobs', logChanges(job, { ...job, price: 0, seriesQuoteId: '' }, ['price']));
  }
  // Perhaps nothing else of it was left.
  endBilledJob(jobId);
}

/** False when there is no such quote. */
function settleQuote(id: string, status: 'approved' | 'cancelled'): boolean {
  const quote = find('docs', id);
  if (quote) put('docs', logChanges(quote, { ...quote, status }, ['status']));
  return quote !== undefined;
}

/** The visits to come cost what the new quote of their series says. */
function priceVisits(job: Job, replacedId: string): void {
  const quote = accountOf(job).quotes.findLast(({ status }) => status === 'approved');
  if (!quote) return;
  for (const visit of lists.jobs) {
    if (visit.seriesQuoteId !== replacedId || isClosed(visit)) continue;
    change('jobs', visit.id, { seriesQuoteId: quote.id });
  }
}
