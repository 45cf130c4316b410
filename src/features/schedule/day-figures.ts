import { _localDay, todayStr } from '#core/days';
import { docTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import { counted } from '#core/text';
import { lists } from '#data/lists';
import { quotesNeedingAttention } from './work-lists';

/** What a day has come to, for its wrap-up and the evening's reminder. */
interface WrapupStats {
  jobsDone: number;
  invoiced: number;
  km: number;
  quotesAttn: number;
}

export function wrapupStats(today = todayStr()): WrapupStats {
  const done = lists.jobs.filter(
    ({ status, date, dateTo }) =>
      (status === 'done' || status === 'invoiced') && (dateTo === today || date === today),
  );
  const issued = lists.docs.filter(
    ({ type, status, sentAt, date }) =>
      type === 'invoice' &&
      (status === 'sent' || status === 'paid') &&
      _localDay(sentAt || date) === today,
  );
  const trips = lists.kms.filter(({ date }) => date === today);
  return {
    jobsDone: done.length,
    invoiced: issued.reduce((sum, invoice) => sum + docTotal(invoice), 0),
    km: Math.round(trips.reduce((sum, { totalKm, km }) => sum + toNumber(totalKm || km), 0)),
    quotesAttn: quotesNeedingAttention().length,
  };
}

export function attentionText(quotes: number): string {
  return `${counted(quotes, 'quote')} ${quotes === 1 ? 'needs' : 'need'} attention`;
}
