import { type JobAccount, jobAccount } from '#core/job-account';
import { grouped } from '#core/records';
import type { Doc, Job } from '#core/types';
import { derived } from './derived';
import { lists } from './lists';
import { find } from './records';
import { maySee } from './roles';

const docsByJob = derived(['docs'], () =>
  grouped(
    lists.docs.filter(({ jobId }) => jobId),
    ({ jobId }) => String(jobId),
  ),
);

const crewExpensesByJob = derived(['exps'], () =>
  grouped(
    lists.exps.filter(({ _crewBy, billedTo }) => _crewBy && billedTo?.kind === 'job'),
    ({ billedTo }) => billedTo?.id,
  ),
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
