/** The hours in which a business books work, by weekday. */
import { todayStr, weekdayOf } from '#core/days';
import type { WorkDay } from '#core/types';
import { BIZ } from '#data/business';
import { _slotMins, type Span } from './slot-times';

/** Of a working day without hours of its own. */
export const SLOT_DEF_START = '07:00';
export const SLOT_DEF_END = '16:00';
/** Monday to Friday; 0 is Sunday. */
const SLOT_DEF_WORKDAYS = [1, 2, 3, 4, 5];

/** The hours of a weekday, also of a day off: somebody who opens one sees the usual hours there. */
export function workDay(weekday: number): WorkDay {
  const stored = BIZ.workHours?.[weekday];
  const start = _slotMins(stored?.start) === undefined ? SLOT_DEF_START : stored!.start;
  const end = (_slotMins(stored?.end) ?? 0) > _slotMins(start)! ? stored!.end : SLOT_DEF_END;
  return {
    enabled: stored ? stored.enabled !== false : SLOT_DEF_WORKDAYS.includes(weekday),
    start,
    end,
  };
}

export function slotHoursForDay(date: string): WorkDay {
  const weekday = weekdayOf(date || todayStr());
  return workDay(Number.isNaN(weekday) ? 1 : weekday);
}

export function slotIsWorkDay(date: string): boolean {
  return slotHoursForDay(date).enabled;
}

/** The hours of a day in minutes since midnight. */
export function workingWindow(date: string): Span {
  const { start, end } = slotHoursForDay(date);
  return { s: _slotMins(start)!, e: _slotMins(end)! };
}
