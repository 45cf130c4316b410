/** The lists of work still to do: never stored, derived from jobs and documents when asked for. */
import { _localDay, isScheduledVisit, todayStr } from '#core/days';
import { dueDay } from '#core/document-figures';
import { unsentQuote } from '#core/job-account';
import { isClosed } from '#core/job-statuses';
import type { Doc, Job } from '#core/types';
import { derived } from '#data/derived';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { find } from '#data/records';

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

export function overdueInvoices(): readonly Doc[] {
  return overdueOn(todayStr());
}

const overdueOn = derived(['docs'], (today: string): readonly Doc[] =>
  lists.docs.filter(
    (doc) => doc.type === 'invoice' && doc.status === 'sent' && _localDay(dueDay(doc)) < today,
  ),
);
