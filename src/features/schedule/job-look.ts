/** What is said of a job on the timeline and on its cards: its price and its days. */
import { _localDay, fmtDate } from '#core/days';
import { jobWorth } from '#core/job-account';
import { isFinished } from '#core/job-statuses';
import { dollars } from '#core/money';
import type { Job } from '#core/types';
import { accountOf } from '#data/job-accounts';

/** What a job comes to; '' without a price. One that its quotes may cover stands beside them. */
export function jobPrice(job: Job): string {
  const { agreed, unclear } = jobWorth(accountOf(job));
  const price = agreed > 0 ? dollars(agreed) : '';
  return unclear > 0 ? `${price && `${price} + `}${dollars(unclear)} price` : price;
}

/** The last day of a job's work. */
export function endDay({ date, dateTo }: Job): string {
  return _localDay(dateTo || date);
}

/** Ongoing work without an end day that is still under way. */
export function isOpenEnded(job: Job): boolean {
  return !!job.ongoing && !job.dateTo && !isFinished(job);
}

/** The days of a job's work, in words; '' without a date. */
export function jobDays({ date, dateTo, ongoing, multiDay }: Job): string {
  if (!date) return '';
  if (ongoing && !dateTo) return `From ${fmtDate(date)} (ongoing)`;
  return (ongoing || multiDay) && dateTo ? `${fmtDate(date)} – ${fmtDate(dateTo)}` : fmtDate(date);
}
