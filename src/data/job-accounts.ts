import { type JobAccount, jobAccount } from '#core/job-account';
import type { Doc, Job } from '#core/types';
import { indexed } from './indexed';
import { find } from './records';
import { maySee } from './roles';

const docsByJob = indexed('docs', ({ jobId }) => (jobId ? String(jobId) : undefined));

const crewExpensesByJob = indexed('exps', ({ _crewBy, billedTo }) =>
  _crewBy && billedTo?.kind === 'job' ? billedTo.id : undefined,
);

/** A job's account from the records as they stand by now. */
export function accountOf(job: Job): JobAccount {
  const docs = docsByJob().get(String(job.id)) ?? [];
  // A quote may have been billed before its job was booked.
  const ofQuotes = docs.flatMap((doc): Doc | [] => find('docs', doc.invoicedId) ?? []);
  return jobAccount(job, {
    docs: [...new Set([...docs, ...ofQuotes])],
    seriesQuote: find('docs', job.seriesQuoteId),
    expenses: (maySee('exps') && crewExpensesByJob().get(String(job.id))) || [],
  });
}
