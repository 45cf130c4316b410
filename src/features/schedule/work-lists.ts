/** The lists of work still to do: never stored, derived from jobs and documents when asked for. */
import { _localDay, addDays, isScheduledVisit, localDayStr, midnight, todayStr } from '#core/days';
import { billsPart } from '#core/billed-amounts';
import { dueDay } from '#core/document-figures';
import { type JobAccount, needsInvoice, type Piece, unsentQuote } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { broughtBackAt, changedAt } from '#core/record-versions';
import { toNumber } from '#core/numbers';
import { byMaking } from '#core/records';
import type { Doc, DocType, Job, StoredRecord } from '#core/types';
import { indexed } from '#data/indexed';
import { accountOf, accountOfQuote } from '#data/job-accounts';
import { find } from '#data/records';
import { endDay } from './job-look';

/** How long a finished job asks for its invoice. */
const INVOICE_DAYS = 7;

/** Once a quote is invoiced, nothing of it is left to answer or to plan. */
const docsByState = indexed('docs', ({ type, status, invoicedId }) =>
  type === 'quote' && invoicedId ? undefined : `${type} ${status}`,
);

const jobsByStatus = indexed('jobs', ({ status }) => status);

const quotesBilledInPart = indexed('docs', (doc) => {
  const { type, pieces = [] } = doc;
  // Whoever has said that’s all may add to the quote afterwards.
  const isEnded = pieces.some(({ answer }) => answer === 'leave');
  const isBegun = type === 'invoice' && (isEnded || billsPart(doc));
  return isBegun ? [...new Set(pieces.map(({ id, of = id }) => of))] : undefined;
});

/** Agreed quotes that nobody has found a day for yet. Their deposit may be billed by then. */
export function approvedNeedingSchedule(): readonly Doc[] {
  const begun = [...quotesBilledInPart()].flatMap(([id, invoices]) => {
    const quote = find('docs', id);
    return quote?.type === 'quote' && isAgreed(quote, invoices) ? quote : [];
  });
  return eachOnce([...docsIn('quote approved'), ...begun]).filter((quote) => {
    const job = find('jobs', quote.jobId);
    const isUnbooked = !job || job.status === 'quote-pending';
    return isUnbooked && (!quote.invoicedId || isPartLeft(quote));
  });
}

/** Another invoice may bill the rest, or somebody has said that there’s none. */
function isPartLeft(quote: Doc): boolean {
  return accountOfQuote(quote).pieces.some(({ of }) => of === quote.id);
}

/** Once a quote has an invoice, nobody is asked for a yes any more: whoever pays a deposit has said it. */
function isAgreed({ status }: Doc, invoices: readonly Doc[]): boolean {
  if (status === 'cancelled' || status === 'void') return false;
  return status === 'approved' || invoices.some(({ amountPaid }) => toNumber(amountPaid) > 0);
}

/** Quotes that were sent and not answered yet. */
export function quotesNeedingAttention(): readonly Doc[] {
  return docsIn('quote sent');
}

/** Jobs that wait for a quote which hasn't gone out: their first one, or one for extra work. */
export function jobsAwaitingQuoteSend(): readonly Job[] {
  const drafts = docsIn('quote draft').filter((quote) => !isScheduledVisit(quote));
  const jobs = [
    ...(jobsByStatus().get('quote-pending') ?? []),
    ...drafts.flatMap(({ jobId }) => find('jobs', jobId) ?? []),
  ];
  return eachOnce(jobs).filter(awaitsQuoteSend);
}

/** What was found in several ways. */
function eachOnce<T extends StoredRecord>(records: readonly T[]): T[] {
  return [...new Set(records)].sort(byMaking);
}

/** What "Quotes to Send" names. */
export function quotesToSend(): readonly (Job | Doc)[] {
  return withAwaited('quote', jobsAwaitingQuoteSend());
}

/** What "Needs Invoicing" names. */
export function invoicesToSend(today: string): readonly (Job | Doc)[] {
  return withAwaited('invoice', jobsToInvoice(today));
}

/** Adds the drafts that somebody has tried to send, or been paid for, where no job asks for them. */
function withAwaited(type: DocType, jobs: readonly Job[]): readonly (Job | Doc)[] {
  const asking = new Set<Job | undefined>(jobs);
  const isAwaited = ({ sendTried, amountPaid, jobId }: Doc) =>
    (sendTried || toNumber(amountPaid) > 0) && !asking.has(find('jobs', jobId));
  return [...jobs, ...docsIn(`${type} draft`).filter(isAwaited)];
}

function awaitsQuoteSend(job: Job): boolean {
  const account = accountOf(job);
  if (unsentQuote(job, account)) return !isClosed(job);
  const isOut = ({ status }: Doc) => status === 'sent' || status === 'approved';
  return job.status === 'quote-pending' && !account.quotes.some(isOut);
}

/** Jobs that are done, by their last day. Those that were closed by hand ask for nothing any more. */
export const doneJobsByDay = indexed('jobs', (job) =>
  isFinished(job) && job.status !== 'finalised' && !job.seriesHidden ? endDay(job) : undefined,
);

const jobsByNews = indexed('jobs', newsDay);
const docsByNews = indexed('docs', newsDay);

function newsDay({ _u }: StoredRecord): string | undefined {
  return _u ? localDayStr(new Date(_u)) : undefined;
}

/**
 * Finished jobs that aren't billed: for some days after the work, and again after something has changed that
 * is still to bill.
 */
export function jobsToInvoice(today: string): readonly Job[] {
  const oldest = addDays(today, -INVOICE_DAYS);
  const since = midnight(oldest).getTime();
  const recent = sinceDay(doneJobsByDay(), oldest);
  const changed = [
    ...sinceDay(jobsByNews(), oldest),
    ...sinceDay(docsByNews(), oldest).flatMap(({ jobId }) => find('jobs', jobId) ?? []),
  ];
  const asks = (job: Job) => {
    if (!isFinished(job) || job.seriesHidden) return false;
    const account = accountOf(job);
    return (
      needsInvoice(job, account) && (endDay(job) >= oldest || openSince(job, account) >= since)
    );
  };
  return eachOnce([...recent, ...changed]).filter(asks);
}

function sinceDay<T>(byDay: ReadonlyMap<string, readonly T[]>, oldest: string): readonly T[] {
  return [...byDay].flatMap(([day, records]) => (day >= oldest ? records : []));
}

/** When a job was last marked done, or what is still to bill of it last changed. */
function openSince(job: Job, { pieces }: JobAccount): number {
  const isDue = ({ state, invoices }: Piece) =>
    state !== 'billed' || invoices.some(({ status }) => status === 'draft');
  return Math.max(
    Date.parse(job.doneAt ?? '') || 0,
    newsAt(job, 'status'),
    newsAt(job, 'invoiceDeleted'),
    // Whoever lowers an invoice leaves some of the work for another one.
    ...pieces.flatMap(({ since }) =>
      since?.isPart
        ? since.invoices.flatMap((invoice) => [newsAt(invoice, 'items'), newsAt(invoice, 'sentAt')])
        : [],
    ),
    ...pieces.filter(isDue).map(({ id, of = id, quote }) => {
      if (of === job.id) return newsAt(job, 'price');
      if (!quote) return newsAt(job, `lineItems/${of}`);
      return Math.max(newsAt(quote, 'items'), newsAt(quote, 'status'));
    }),
  );
}

/** What a restore has brought back is as old as it was. */
function newsAt(record: StoredRecord, path: string): number {
  const time = changedAt(record, path);
  return time > broughtBackAt(record) ? time : 0;
}

/** Invoices that were sent and not paid yet. */
export function unpaidInvoices(): readonly Doc[] {
  return docsIn('invoice sent');
}

export function overdueInvoices(): readonly Doc[] {
  const today = todayStr();
  return unpaidInvoices().filter((invoice) => _localDay(dueDay(invoice)) < today);
}

function docsIn(state: `${'quote' | 'invoice'} ${string}`): readonly Doc[] {
  return docsByState().get(state) ?? [];
}
