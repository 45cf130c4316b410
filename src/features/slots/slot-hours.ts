/** The hours in which a business books work, by weekday. */
import { todayStr } from '#core/days';
import type { WorkDay } from '#core/types';
import { BIZ } from '#data/business';
import { _slotMins, type Span } from './slot-times';

/** Of a working day without hours of its own. */
const SLOT_DEF_START = '07:00';
const SLOT_DEF_END = '16:00';
/** Monday to Friday; 0 is Sunday. */
const SLOT_DEF_WORKDAYS = [1, 2, 3, 4, 5];

/** The hours of a day, also of a day off: somebody who opens one sees the usual hours there. */
export function slotHoursForDay(date: string): WorkDay {
  const weekday = new Date(`${(date || todayStr()).slice(0, 10)}T00:00:00`).getDay();
  const day = Number.isNaN(weekday) ? 1 : weekday;
  const stored = BIZ.workHours?.[day];
  const start = _slotMins(stored?.start) === undefined ? SLOT_DEF_START : stored!.start;
  const end = (_slotMins(stored?.end) ?? 0) > _slotMins(start)! ? stored!.end : SLOT_DEF_END;
  return {
    enabled: stored ? stored.enabled !== false : SLOT_DEF_WORKDAYS.includes(day),
    start,
    end,
  };
}

export function slotIsWorkDay(date: string): boolean {
  return slotHoursForDay(date).enabled;
}

/** The hours of a day in minutes since midnight. */
export function workingWindow(date: string): Span {
  const { start, end } = slotHoursForDay(date);
  return { s: _slotMins(start)!, e: _slotMins(end)! };
}
