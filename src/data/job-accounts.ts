import { type JobAccount, jobAccount } from '#core/job-account';
import { hasGst } from '#core/money';
import type { Doc, Job } from '#core/types';
import { BIZ } from './business';
import { indexed } from './indexed';
import { find } from './records';
import { maySee } from './roles';

const docsByJob = indexed('docs', ({ jobId }) => (jobId ? String(jobId) : undefined));

const crewExpensesByJob = indexed('exps', ({ _crewBy, billedTo }) =>
  _crewBy && billedTo?.kind === 'job' ? billedTo.id : undefined,
);

const seriesWithGst = indexed(
  'jobs',
  ({ gstOnTop, seriesId }) => (gstOnTop && seriesId) || undefined,
);

/** GST follows the business: one that isn't registered bills without it, whatever a quote says. */
export function addsGst(quote: Doc, job: Job | undefined): boolean {
  const isOnTop = job?.gstOnTop || seriesWithGst().has(job?.seriesId ?? '');
  return BIZ.gstRegistered && (hasGst(quote) || isOnTop);
}

/** A job's account from the records as they stand by now. */
export function accountOf(job: Job): JobAccount {
  return accountWith(job, docsByJob().get(String(job.id)) ?? []);
}

/** The account of the job that a quote is for, also where that is gone or nobody has booked one yet. */
export function accountOfQuote(quote: Doc): JobAccount {
  const { id, jobId } = quote;
  if (jobId) return accountOf(find('jobs', jobId) ?? { id: jobId });
  return accountWith({ id: `${id}_job` }, [quote]);
}

function accountWith(job: Job, docs: readonly Doc[]): JobAccount {
  // A quote may have been billed before its job was booked.
  const ofQuotes = docs.flatMap((doc): Doc | [] => find('docs', doc.invoicedId) ?? []);
  return jobAccount(job, {
    docs: [...new Set([...docs, ...ofQuotes])],
    seriesQuote: find('docs', job.seriesQuoteId),
    addsGst: (quote) => addsGst(quote, job),
    expenses: (maySee('exps') && crewExpensesByJob().get(String(job.id))) || [],
  });
}
