/** How sessions of work read: lengths, times of day, the job they were on. */
import { fmtTime, localDayStr, localTimeStr } from '#core/days';
import { customerOf } from '#data/names';
import { find } from '#data/records';

/** '45m', '4h 20m'; 'just started' below one minute. */
export function fmtDur(time: number): string {
  const minutes = Math.floor(Math.max(0, time) / 60_000);
  const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
  if (!minutes) return 'just started';
  if (!hours) return `${rest}m`;
  return rest ? `${hours}h ${rest}m` : `${hours}h`;
}

/** A timestamp's local time of day, as '14:30'; '' when it's invalid. */
export function _hhmm(instant: string | null | undefined): string {
  return localTimeStr(new Date(instant ?? ''));
}

/** The same as '2:30pm'. */
export function _timeOfDay(instant: string | null | undefined): string {
  return fmtTime(_hhmm(instant));
}

/** A timestamp's local day. */
export function _timeDay(instant: string | null | undefined): string {
  return localDayStr(new Date(instant ?? ''));
}

export function _timerJobName(jobId: string | undefined): string {
  const job = find('jobs', jobId);
  return job ? customerOf(job) || job.type || 'that job' : '';
}
