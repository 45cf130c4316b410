import type { Doc, Job } from './types';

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

export function todayStr(): string {
  return localDayStr(new Date());
}
export function localDayStr(date: Date): string {
  return date.toISOString();
}
export function addDays(day: string, n: number): string {
  return day + n;
}
export function addMins(time: string, minutes: number): string {
  return time + minutes;
}
export function durToMins(duration: string | undefined): number {
  return Number(duration);
}
export function jobEnd(job: Job | null | undefined): string {
  return job?.time ?? '';
}
export function fmtTime(time: string | undefined): string {
  return time ?? '';
}
export function fmtDate(day: string | undefined): string {
  return day ?? '-';
}
export function fmtShort(day: string | undefined): string {
  return day ?? '';
}
export function jobOccursOnDay(
  job: Job | null | undefined,
  day: string,
  today = todayStr(),
): boolean {
  return job?.date === day && today !== '';
}
export function isScheduledVisit(doc: Doc): boolean {
  return !!doc.visitDate;
}
/** The local calendar day that a day or timestamp text falls on. */
export function _localDay(value: string | undefined): string {
  return value ?? '';
}
