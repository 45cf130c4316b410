/** The lists of work still to do: never stored, derived from jobs and documents when asked for. */
import { _localDay, addDays, isScheduledVisit, midnight, todayStr } from '#core/days';
import { dueDay } from '#core/document-figures';
import { type JobAccount, needsInvoice, type Piece, unsentQuote } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { broughtBackAt, changedAt } from '#core/record-versions';
import type { Doc, Job, StoredRecord } from '#core/types';
import { derived } from '#data/derived';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { endDay } from './job-look';

/** How long a finished job asks for its invoice. */
const INVOICE_DAYS = 7;

/** Approved quotes that nobody has found a day for yet. */
export const approvedNeedingSchedule = derived(['docs', 'jobs'], (): readonly Doc[] =>
  lists.docs.filter((doc) => {
    if (doc.type !== 'quote' || doc.status !== 'approved' || doc.invoicedId) return false;
    const job = find('jobs', doc.jobId);
    return !job || job.status === 'quote-pending';
  }),
);

/** Quotes that were sent and not answered yet. Once invoiced there is nothing left to answer. */
export const quotesNeedingAttention = derived(['docs'], (): readonly Doc[] =>
  lists.docs.filter((doc) => doc.type === 'quote' && doc.status === 'sent' && !doc.invoicedId),
);

/** Jobs that wait for a quote which hasn't gone out: their first one, or one for extra work. */
export const jobsAwaitingQuoteSend = derived(['jobs', 'docs'], (): readonly Job[] => {
  const drafts = new Set(lists.docs.filter(isUnsentQuote).map(({ jobId }) => jobId));
  return lists.jobs.filter((job) => {
    if (job.status !== 'quote-pending' && !drafts.has(job.id)) return false;
    const account = accountOf(job);
    if (unsentQuote(job, account)) return !isClosed(job);
    return job.status === 'quote-pending' && !account.quotes.some(hasGoneOut);
  });
});

function isUnsentQuote(doc: Doc): boolean {
  return doc.type === 'quote' && doc.status === 'draft' && !isScheduledVisit(doc);
}

function hasGoneOut({ status }: Doc): boolean {
  return status === 'sent' || status === 'approved';
}

/**
 * Finished jobs that aren't billed: for some days after the work, and again after something has changed that
 * is still to bill.
 */
export const jobsToInvoice = derived(['jobs', 'docs'], (today: string): readonly Job[] => {
  const oldest = addDays(today, -INVOICE_DAYS);
  const since = midnight(oldest).getTime();
  const isNews = ({ _u = 0 }: StoredRecord) => _u >= since;
  const withNews = new Set(lists.docs.filter(isNews).map(({ jobId }) => jobId));
  return lists.jobs.filter((job) => {
    const isRecent = endDay(job) >= oldest;
    // Most of a business's jobs are long over, and their accounts take time.
    const mayAsk = isRecent || isNews(job) || withNews.has(job.id);
    if (!mayAsk || !isFinished(job) || job.seriesHidden) return false;
    const account = accountOf(job);
    return needsInvoice(job, account) && (isRecent || openSince(job, account) >= since);
  });
});

/** When a job was last marked done, or what is still to bill of it last changed. */
function openSince(job: Job, { pieces }: JobAccount): number {
  const isDue = ({ state, invoices }: Piece) =>
    state !== 'billed' || invoices.some(({ status }) => status === 'draft');
  return Math.max(
    Date.parse(job.doneAt ?? '') || 0,
    newsAt(job, 'status'),
    newsAt(job, 'invoiceDeleted'),
    ...pieces.filter(isDue).map(({ id, quote }) => {
      if (id === job.id) return newsAt(job, 'price');
      if (!quote) return newsAt(job, `lineItems/${id}`);
      return Math.max(newsAt(quote, 'items'), newsAt(quote, 'status'));
    }),
  );
}

/** What a restore has brought back is as old as it was. */
function newsAt(record: StoredRecord, path: string): number {
  const time = changedAt(record, path);
  return time > broughtBackAt(record) ? time : 0;
}

export function overdueInvoices(): readonly Doc[] {
  return overdueOn(todayStr());
}

const overdueOn = derived(['docs'], (today: string): readonly Doc[] =>
  lists.docs.filter(
    (doc) => doc.type === 'invoice' && doc.status === 'sent' && _localDay(dueDay(doc)) < today,
  ),
);
