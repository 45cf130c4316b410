/** What a job becomes by its invoices. */
import { settledAmounts } from '#core/billed-amounts';
import { billedStatus, othersForSameWork } from '#core/job-account';
import { isClosed, unbilledStatus } from '#core/job-statuses';
import { byMaking } from '#core/records';
import type { Doc, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { change, find } from '#data/records';
import { amendJobStatus } from '#features/jobs/job-status';
import { ask } from '#ui/dialogs';

/**
 * Ends a job by its invoices, as soon as nothing of it is left to bill: it's invoiced, and paid when all
 * of them are. Callers call it after each change of an invoice that may end the work.
 */
export function endBilledJob(jobId: string | null | undefined): void {
  const job = find('jobs', jobId);
  const status = job && billedStatus(job, accountOf(job));
  if (status && status !== job.status) amendJobStatus(job, status);
}

/** A deleted invoice frees its work: the job asks for it again. */
export function billAgain(jobId: string | null | undefined, invoiceId: string): void {
  const job = change('jobs', jobId, { invoiceDeleted: invoiceId });
  if (job?.status !== 'invoiced' && job?.status !== 'paid') return;
  const status = billedStatus(job, accountOf(job)) ?? unbilledStatus(job);
  if (status !== job.status) amendJobStatus(job, status);
}

/**
 * That’s all, somebody has said, and then there was more to do: a job was booked after all, opened again, or done only
 * now. What its invoices leave is asked about anew then.
 */
export function askAgain(before: Job, job: Job, save = change): void {
  if (isClosed(before) && isClosed(job)) return;
  const { pieces: works, invoices } = accountOf(job);
  const asBilled = invoices.map(({ pieces = [], ...invoice }) => ({
    ...invoice,
    pieces: pieces.filter(({ answer }) => answer !== 'leave'),
  }));
  const settledOf = settledAmounts(works, asBilled, job.ongoing);
  for (const { id, pieces = [] } of invoices) {
    // Whoever has let a higher price go has left no work.
    const others = pieces.filter(
      ({ of = '', answer }) => answer !== 'leave' || !settledOf(of).isPart,
    );
    if (others.length < pieces.length) save('docs', id, { pieces: others });
  }
}

/**
 * The invoice that bills some of the same work as one that isn't stored yet: somebody may have made it while
 * that one was on offer, under the same id, too.
 */
export function otherInvoiceFor(offered: Doc): Doc | undefined {
  return find('docs', offered.id) ?? othersFor(offered)[0];
}

function othersFor(invoice: Doc, counts = (_other: Doc) => true): Doc[] {
  const job = find('jobs', invoice.jobId);
  // A quote may be billed without a job.
  const unbooked = () => lists.docs.filter(({ type }) => type === 'invoice');
  const { pieces, invoices } = job ? accountOf(job) : { pieces: [], invoices: unbooked() };
  return othersForSameWork(invoice, { pieces, invoices: invoices.filter(counts) });
}

/**
 * Two people may have billed the same work apart from each other: the customer owes it once. False when
 * somebody rather keeps the second invoice.
 */
export async function isBilledOnce(docId: string): Promise<boolean> {
  const invoice = find('docs', docId);
  if (invoice?.status !== 'draft') return true;
  // Of several drafts for what an invoice has left the first may go.
  const hasLeft = ({ status }: Doc) => status === 'sent' || status === 'paid';
  const others = othersFor(invoice, (other) => other.id === docId || hasLeft(other));
  const sent = others.toSorted(byMaking).at(-1);
  if (!sent) return true;
  return ask(`${sent.number} has gone out for some of the same work.\n\nSend this one, too?`, {
    yes: 'Send',
  });
}
