/** Which day a crew phone's job lies on, how jobs follow one another, and what they're called. */
import { fmtDate, fmtTime, jobOccursOnDay, todayStr } from '#core/days';
import { kmDayOf } from '#core/drive-days';
import { streetOf } from '#core/text';
import { byTime } from '#features/schedule/timeline-days';
import { empJobs, type PhoneJob } from './phone-store';

export { fmtDate as _empDate, fmtTime as _empTimeOf } from '#core/days';

export function _empJobOnDay(job: PhoneJob, day: string, today = todayStr()): boolean {
  return job.empState !== 'done' && jobOccursOnDay(dated(job), day, today);
}

/** Day two of three is work in progress. A job without any day still waits to be done. */
export function _empJobLate(job: PhoneJob, today = todayStr()): boolean {
  const { date = '', dateTo, ongoing, empState } = job;
  if (empState === 'done' || (ongoing && !dateTo)) return false;
  return (dateTo || date) < today;
}

/** The owner's photos have no ids, which the rule for days doesn't ask for. */
function dated({ id, date, dateTo, ongoing, multiDay }: PhoneJob) {
  return { id, date, dateTo, ongoing, multiDay };
}

export function _empSortJobs(jobs: readonly PhoneJob[]): PhoneJob[] {
  return jobs.toSorted(
    (one, other) =>
      (one.date ?? '').localeCompare(other.date ?? '') || byTime(one.time, other.time),
  );
}

/** Work over several days is driven to on each of them. */
export function dayOfDrive(job: PhoneJob | null): string {
  return (job && kmDayOf(dated(job))) || todayStr();
}

/** Where the member drives to on a day, in order: a finished job was a stop as well. */
export function stopsOfDay(day: string): PhoneJob[] {
  return _empSortJobs(
    empJobs().filter((job) => job.address && _empJobOnDay({ ...job, empState: '' }, day)),
  );
}

/** The street first: that's how crews name jobs. */
export function _empJobLabel({ address, type, customerName }: PhoneJob): string {
  return streetOf(address) || type || customerName || 'Job';
}

export function _empWhenLine({ date, time }: PhoneJob): string {
  return date ? ` — ${fmtDate(date)}${time ? ` ${fmtTime(time)}` : ''}` : '';
}
