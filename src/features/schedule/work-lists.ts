/** The lists of work still to do: never stored, derived from jobs and documents when asked for. */
import { _localDay, isScheduledVisit, todayStr } from '#core/days';
import { dueDay } from '#core/document-figures';
import { unsentQuote } from '#core/job-account';
import { isClosed } from '#core/job-statuses';
import { toNumber } from '#core/numbers';
import type { Doc, Job } from '#core/types';
import { derived } from '#data/derived';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';
import { amend, find, remove } from '#data/records';

/** How long after an approval older versions may have made its job. */
const PLACEHOLDER_MS = 15_000;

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

/** Whether a job is the one that older versions made by themselves when a quote was approved. */
export function isLegacyApprovalPlaceholder(
  doc: Doc | null | undefined,
  job: Job | null | undefined,
): boolean {
  if (!doc || !job || doc.jobId !== job.id) return false;
  if (doc.type !== 'quote' || doc.status !== 'approved') return false;
  const made = Number(/^j_(\d{13})$/.exec(job.id)?.[1]);
  const approved = Date.parse(doc.approvedAt ?? '');
  const origin = doc.approvedExternal ? 'approved quote' : 'quote';
  return (
    Math.abs(made - approved) <= PLACEHOLDER_MS &&
    job.date === _localDay(doc.approvedAt) &&
    job.time === '08:00' &&
    job.duration === '1 hr' &&
    job.status === 'confirmed' &&
    job.notes === `From ${origin} ${doc.number}` &&
    // A job that somebody saved from the quote may look just the same, but it has a history.
    !job._log &&
    !job.assignedTo &&
    !job.railRepairId &&
    !job.lineItems?.length &&
    toNumber(job.price) === 0 &&
    !job.photos?.length
  );
}

/** Takes the placeholders away, so that their quotes ask for a day again; answers how many. */
export function repairLegacyApprovalPlaceholders(): number {
  // Hardly any job has no history: most repaints are done here.
  const jobs = jobsById(lists.jobs.filter((job) => !job._log));
  const quotes = lists.docs.filter((doc) =>
    isLegacyApprovalPlaceholder(doc, jobs.get(doc.jobId ?? '')),
  );
  if (!quotes.length) return 0;
  const placeholders = new Set(quotes.map((quote) => String(quote.jobId)));
  remove('jobs', ...placeholders);
  for (const { id } of quotes) amend('docs', id, { jobId: '' });
  return placeholders.size;
}

function jobsById(jobs: readonly Job[]): ReadonlyMap<string, Job> {
  return new Map(jobs.map((job) => [job.id, job]));
}
