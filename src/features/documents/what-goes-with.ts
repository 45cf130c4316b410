/** What goes with a document, in a sentence: whoever deletes it has to know before. */
import { fmtDate } from '#core/days';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { spaced } from '#core/text';
import type { Doc } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { lists } from '#data/lists';

/** '' when nothing does. */
export function goesWith(doc: Doc): string {
  return forgottenPayments(doc) || lostPrice(doc);
}

/** Also for an invoice that becomes a quote: nobody pays those. */
export function forgottenPayments({ type, amountPaid }: Doc): string {
  const paid = toNumber(amountPaid);
  if (type !== 'invoice' || paid <= 0) return '';
  return `${dollars(paid)} has been paid on it and won’t count any more.`;
}

function lostPrice({ id, type, jobId }: Doc): string {
  if (type !== 'quote') return '';
  const priced = lists.jobs.filter(
    (job) =>
      (job.id === jobId || job.seriesQuoteId === id) &&
      accountOf(job).pieces.some(({ quote, state }) => quote?.id === id && state !== 'billed'),
  );
  const job = priced.find(({ seriesId }) => seriesId) ?? priced[0];
  if (!job) return '';
  const { type: work, date, seriesId } = job;
  const day = !seriesId && date && `on ${fmtDate(date)}`;
  return spaced(
    'The',
    seriesId ? 'series' : 'job',
    work && `“${work}”`,
    day,
    'takes its price from it.',
  );
}
