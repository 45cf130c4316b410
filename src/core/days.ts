import type { Doc, Job } from './types';

/**
 * A day is the text 'YYYY-MM-DD' in the device's own time zone, a time of day 'HH:MM'. Both compare
 * as text. Never take a day from `toISOString`: before 10 am in Brisbane that is still yesterday.
 */

export const DY = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat'] as const;
export const MO = [
  'Jan',
  'Feb',
  'Mar',
  'Apr',
  'May',
  'Jun',
  'Jul',
  'Aug',
  'Sep',
  'Oct',
  'Nov',
  'Dec',
] as const;

export const DAY_MS = 24 * 3_600_000;

/** Later than every time of day: what has none comes last. */
export const UNTIMED = '99:99';

export function todayStr(): string {
  return localDayStr(new Date());
}

/** The local day of a date; '' when the date is invalid. */
export function localDayStr(date: Date): string {
  if (Number.isNaN(date.getTime())) return '';
  const year = String(date.getFullYear()).padStart(4, '0');
  return `${year}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`;
}

/** The local time of day of an instant, as '14:30'; '' when the date is invalid. */
export function localTimeStr(date: Date): string {
  if (Number.isNaN(date.getTime())) return '';
  return `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`;
}

/** The local calendar day that a day or timestamp text falls on. */
export function _localDay(value: string | undefined): string {
  const text = String(value ?? '');
  if (text.length <= 10) return text;
  const instant = Date.parse(/^.{10}[T ]/.test(text) ? withZone(text) : text);
  return Number.isNaN(instant) ? text.slice(0, 10) : localDayStr(new Date(instant));
}

/** Stored times are UTC, so one without a zone is read as that; '+10' becomes '+10:00'. */
function withZone(stamp: string): string {
  const text = stamp.replace(' ', 'T');
  if (!/(?:z|[+-]\d\d(?::?\d\d)?)$/i.test(text.slice(11))) return `${text}Z`;
  return text.replace(/[+-]\d\d$/, '$&:00');
}

/** Whether a text from outside is written as a day; there may be no such day. */
export function isDay(text: unknown): text is string {
  return typeof text === 'string' && /^\d{4}-\d\d-\d\d$/.test(text);
}

/** Local midnight of a day; records that were imported may hold a whole timestamp instead. */
export function midnight(day: string): Date {
  return new Date(`${_localDay(day)}T00:00:00`);
}

/** From 0 for Sunday. */
export function weekdayOf(day: string): number {
  return midnight(day).getDay();
}

function twoDigits(number: number): string {
  return String(number).padStart(2, '0');
}

/** Moves the calendar day, not 24 hours, so that a change of daylight saving never shifts it. */
export function addDays(day: string, n: number): string {
  const date = midnight(day);
  date.setDate(date.getDate() + n);
  return localDayStr(date);
}

/** From one day to a later one; below zero to an earlier one. */
export function daysBetween(from: string, to: string): number {
  return (Date.parse(_localDay(to)) - Date.parse(_localDay(from))) / DAY_MS;
}

/** Wraps round midnight; '' when there is no time. */
export function addMins(time: string, minutes: number): string {
  const [, hours, mins] = /^(\d+):(\d+)/.exec(time) ?? [];
  if (hours === undefined) return '';
  const total = (((Number(hours) * 60 + Number(mins) + minutes) % 1440) + 1440) % 1440;
  return `${twoDigits(Math.floor(total / 60))}:${twoDigits(total % 60)}`;
}

/** The minutes of a duration such as '30 min', '1.5 hr' or 'Half day'; a bare number is hours. */
export function durToMins(duration: string | undefined): number {
  const text = String(duration ?? '').toLowerCase();
  const number = parseFloat(text) || 0;
  if (text.includes('min')) return Math.round(number);
  if (text.includes('hr') || text.includes('hour')) return Math.round(number * 60);
  if (text.includes('half')) return 240;
  if (text.includes('full')) return 480;
  return Math.round(number * 60);
}

/** When a job finishes; '' without a start time or a duration. */
export function jobEnd(job: Job | null | undefined): string {
  const minutes = durToMins(job?.duration);
  return job?.time && minutes ? addMins(job.time, minutes) : '';
}

/** '14:05' as '2:05pm'; text that isn't a time stays as it is. */
export function fmtTime(time: string | undefined): string {
  const [, hours, minutes] = /^(\d+):([^:]*)/.exec(time ?? '') ?? [];
  if (hours === undefined) return time ?? '';
  return `${Number(hours) % 12 || 12}:${minutes}${Number(hours) < 12 ? 'am' : 'pm'}`;
}

/** '2026-02-03' as 'Tue 3 Feb 2026'. */
export function fmtDate(day: string | undefined): string {
  if (!day) return '-';
  const date = midnight(day);
  if (Number.isNaN(date.getTime())) return day;
  return `${DY[date.getDay()]} ${date.getDate()} ${MO[date.getMonth()]} ${date.getFullYear()}`;
}

/** An instant as '3 Feb 2026 at 9:05am'; '' when it isn't one. */
export function fmtMoment(stamp: string | number | undefined): string {
  const time = new Date(stamp ?? '');
  if (Number.isNaN(time.getTime())) return '';
  const day = fmtDate(localDayStr(time)).replace(/^\w+ /, '');
  return `${day} at ${fmtTime(localTimeStr(time))}`;
}

/** '2026-02-03' as '03/02/2026'. */
export function fmtShort(day: string | undefined): string {
  return _localDay(day).split('-').toReversed().join('/');
}

/** The one rule that places jobs on days; which statuses to show is up to the caller. */
export function jobOccursOnDay(
  job: Job | null | undefined,
  day: string,
  today = todayStr(),
): boolean {
  if (!job?.date || !day) return false;
  const { date, dateTo } = job;
  // Open-ended work rolls along with today, so that it never drops off the schedule.
  if (job.ongoing && !dateTo) return day === (date > today ? date : today);
  if ((job.ongoing || job.multiDay) && dateTo) return date <= day && day <= dateTo;
  return day === date;
}

/** A quote whose site visit is still ahead: once the quote is sent, the visit has been made. */
export function isScheduledVisit(doc: Doc): boolean {
  return doc.type === 'quote' && !!doc.visitDate && (!doc.status || doc.status === 'draft');
}
