/** What an invoice does to the work that it bills: it ties the quotes to it and ends the job. */
import { guarded } from '#core/guard';
import { isBilled } from '#core/job-statuses';
import { docTotal, isSettled } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job } from '#core/types';
import { change, find } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { advanceSeries } from '#features/jobs/job-series';

/** Ties the quotes that an invoice bills to it, and no others of its job. */
export function _stampQuoteInvoiced({ id, quoteIds = [] }: Doc): void {
  for (const quoteId of quoteIds) {
    if (!invoiceOfQuote(find('docs', quoteId))) change('docs', quoteId, { invoicedId: id });
  }
}

/** The invoice that bills a quote's work, while that exists. */
export function invoiceOfQuote(quote: Doc | undefined): Doc | undefined {
  return find('docs', quote?.invoicedId);
}

/** A sent invoice ends its job's place in the diary. True when the job changed. */
export function markLinkedJobInvoiced(doc: Doc): boolean {
  if (doc.type !== 'invoice' || doc.status !== 'sent') return false;
  const job = find('jobs', doc.jobId);
  if (!job || isBilled(job)) return false;
  if (isProgressPayment(job, doc)) return false;
  change('jobs', job.id, { status: 'invoiced' });
  guarded('next job of the series', () => advanceSeries(job.id));
  guarded('job to its crew member', () => crewSyncJobById(job.id));
  return true;
}

/** Ongoing work goes on while its invoice is only part-paid. */
export function isProgressPayment(job: Job, invoice: Doc): boolean {
  const paid = toNumber(invoice.amountPaid);
  return Boolean(job.ongoing) && paid > 0 && !isSettled(paid, docTotal(invoice));
}
