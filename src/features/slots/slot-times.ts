/** Times of day in minutes since midnight, and the lengths that slots are booked with. */
import { daysBetween, fmtTime, todayStr } from '#core/days';
import { dayBandLabel } from '#features/schedule/timeline-days';

export const DAY_MINS = 1440;

/** From one time of day to another, in minutes since midnight. */
export interface Span {
  readonly s: number;
  readonly e: number;
}

/** What the picker shows and the search covers: today and the 41 days after it. */
export const SLOT_HORIZON = 42;
export const SLOT_VISIT_MINS = 60;
export const SLOT_TRIP_MINS = 30;
export const SLOT_TODO_MINS = 15;
/** For work whose length nobody has said. */
export const SLOT_DEFAULT_MINS = 60;

/** The lengths to choose from, as the forms' lists hold them. */
export const SLOT_DURS: readonly (readonly [minutes: number, label: string])[] = [
  [30, '30 min'],
  [60, '1 hr'],
  [90, '1.5 hr'],
  [120, '2 hr'],
  [180, '3 hr'],
  [240, '4 hr'],
  [360, '6 hr'],
  [480, '8 hr'],
];

/** '8:05' and '08:05:00' as 485; undefined for what isn't a time of day. */
export function _slotMins(time: string | null | undefined): number | undefined {
  const [, hours, minutes] = /^\s*(\d{1,2}):([0-5]\d)/.exec(time ?? '') ?? [];
  return hours === undefined || Number(hours) > 23
    ? undefined
    : Number(hours) * 60 + Number(minutes);
}

/** 485 as '08:05', never past the last minute of the day. */
export function _slotHHMM(minutes: number): string {
  const whole = Math.min(DAY_MINS - 1, Math.max(0, Math.round(minutes) || 0));
  return [Math.floor(whole / 60), whole % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':');
}

/** 485 as '8:05am'. */
export function _slotT(minutes: number): string {
  return fmtTime(_slotHHMM(minutes));
}

/** 90 as '1h 30m'. */
export function _slotLen(minutes: number): string {
  const whole = Math.max(0, Math.round(minutes));
  if (whole < 60) return `${whole} min`;
  return whole % 60 ? `${Math.floor(whole / 60)}h ${whole % 60}m` : `${whole / 60} hr`;
}

/** The next multiple of the step. */
export function _slotCeil(minutes: number, step: number): number {
  return Math.ceil(minutes / step) * step;
}

/** The choice nearest to a length; of two as near, the shorter one. */
export function _slotDurLabel(minutes: number): string {
  const distance = ([length]: readonly [number, string]) => Math.abs(length - minutes);
  return SLOT_DURS.reduce((best, choice) => (distance(choice) < distance(best) ? choice : best))[1];
}

/** 'Today', 'Tomorrow' or 'Thu 14 Aug'. */
export function _slotDayName(day: string): string {
  return day && dayBandLabel(day, todayStr());
}

/** 0 for what isn't a day. */
export function _slotDaysFrom(from: string, to: string): number {
  return daysBetween(from, to) || 0;
}

/** A length in minutes as callers give it; anything that isn't one counts as the usual length. */
export function lengthOr(minutes: number | undefined, usual = SLOT_DEFAULT_MINS): number {
  const whole = Math.trunc(Number(minutes));
  return whole > 0 ? whole : usual;
}
