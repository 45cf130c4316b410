/** Which quotes a job is worth. Only people say yes to one: whoever writes it hasn't agreed on it yet. */
import { billsQuote } from './billed-amounts';
import { isFinished, pastStatuses } from './job-statuses';
import { shownTotal } from './money';
import { toNumber } from './numbers';
import type { Doc, Job, JobStatus } from './types';

/**
 * The quotes that were approved or billed, and the one that the job was booked from, whether or not
 * anybody marked that approved.
 */
export function agreedQuotes(
  job: Job,
  quotes: readonly Doc[],
  invoices: readonly Doc[],
  isOld: boolean,
): readonly Doc[] {
  const source = isOld ? undefined : bookedFrom(job, quotes);
  const agreed = quotes.filter(
    (quote) =>
      quote.status === 'approved' ||
      quote === source ||
      (!isOld && isRepriced(quote)) ||
      invoices.some((invoice) => billsQuote(invoice, quote)),
  );
  // Without a history nobody can tell what a job was booked from, or billed for elsewhere.
  const isUnknown = !job._log || isOld;
  const hasOther = agreed.length || invoices.length || toNumber(job.price) > 0;
  return isUnknown && !hasOther ? quotes.slice(-1) : agreed;
}

/** Whether the customer has said yes to another price than the quote has by now. */
export function isRepriced(quote: Doc): boolean {
  const { status, approvedTotal, invoicedId } = quote;
  const isOpen = status !== 'approved' && !invoicedId;
  return isOpen && approvedTotal !== undefined && approvedTotal !== shownTotal(quote);
}

/** The quote that a job was booked from. What was written later is for extra work. */
export function bookedFrom(job: Job, quotes: readonly Doc[]): Doc | undefined {
  const source = quotes.find((quote) => isMadeFrom(job, quote));
  const booking = bookingOf(job);
  if (source || !booking || toNumber(job.price) > 0) return source;
  const earlier = quotes.filter(({ createdAt = '' }) => !(Date.parse(createdAt) > booking.t));
  const approved = earlier.find(({ status }) => status === 'approved');
  // Done while it waited for its quote, a job was never booked from that.
  return approved ?? (isFinished(booking) ? undefined : earlier.at(-1));
}

/** When a job was made, or had waited for its quote, and what it became then. */
function bookingOf(
  job: Job,
): { readonly t: number; readonly status?: JobStatus | undefined } | undefined {
  if (job.status === 'quote-pending') return undefined;
  const statuses = pastStatuses(job);
  const waited = statuses.findLastIndex(({ status }) => status === 'quote-pending');
  if (waited >= 0) return statuses[waited + 1];
  const made = job._log?.find(({ a }) => a === 'new');
  return made && { t: made.t };
}

/** A job that somebody booked from a quote has an id that follows from it. */
export function isMadeFrom(job: Job, { id }: Doc): boolean {
  return job.id === `${id}_job`;
}
