/**
 * Whoever makes a job cheaper has to know that its invoice still asks for the old amount: what a save calls before
 * and after it. Neither can stop that.
 */
import { guarded } from '#core/guard';
import { dearerInvoice, jobWorth } from '#core/job-account';
import { dollars, HALF_CENT, shownTotal } from '#core/money';
import { accountOf } from '#data/job-accounts';
import { find } from '#data/records';
import { toastAction } from '#ui/message-bar';
import { viewDoc } from './doc-viewer';

/** What a job comes to by now, whatever of it is agreed; 0 without one. */
export function worthOf(jobId: string | null | undefined): number {
  const job = find('jobs', jobId);
  const worth = job && guarded('worth of a job', () => jobWorth(accountOf(job)));
  return worth ? worth.agreed + worth.unclear : 0;
}

/** Names the invoice, where the job has become cheaper since it was worth that much. */
export function tellDearerInvoice(jobId: string | null | undefined, worthBefore: number): void {
  const job = find('jobs', jobId);
  if (!job || worthBefore - worthOf(jobId) < HALF_CENT) return;
  const invoice = guarded('invoice of a cheaper job', () => dearerInvoice(accountOf(job)));
  if (!invoice) return;
  const text = `${invoice.number} still comes to ${dollars(shownTotal(invoice))}`;
  toastAction(text, 'Open', () => viewDoc(invoice.id));
}
