/** What the records can't tell of a job's next invoice: somebody has to say whether it's charged. */
import type { Expense, Job } from '#core/types';
import { worthOf } from '#core/job-account';
import { logChanges } from '#data/change-log';
import { accountOf } from '#data/job-accounts';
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
  const price = pieces.filter(({ state }) => state === 'unclear');
  return [
    ...price.map((piece) => ({
      jobId: job.id,
      id: piece.id,
      text: 'Price of the job itself',
      amount: worthOf(piece),
      leaveOut: 'Quote covers it',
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

function chargeOf({ amount, billedTo }: Expense): number {
  return expBillLine(amount, billedTo?.markupPct);
}

/** Puts it on the next invoice that is built. */
export function chargeToo(jobId: string, id: string): void {
  const expense = find('exps', id);
  if (expense) _expApplyBill(expense);
  else change('jobs', jobId, { priceOnTop: true });
}

export function leaveOut(jobId: string, id: string): void {
  if (find('exps', id)) {
    change('exps', id, { billedTo: undefined });
    return;
  }
  const job = find('jobs', jobId);
  // Without a price a later visit would be worth what its series was quoted at.
  const covered = job && { ...job, price: 0, seriesQuoteId: '' };
  if (covered) put('jobs', logChanges(job, covered, ['price']));
  // Perhaps nothing else of it was left.
  endBilledJob(jobId);
}
