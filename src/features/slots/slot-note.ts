/** What a form says about the slot that it holds. */
import { todayStr } from '#core/days';
import { counted } from '#core/text';
import { slotClashAt } from './slot-finder';
import { busySpan } from './slot-gaps';
import { takenOnDate, type Who } from './slot-items';
import { _slotMins, _slotT } from './slot-times';

/**
 * Words the line under a form's slot by trying cases in order: a past day, no usable time, an
 * overlap, a later booking, and last a day with nothing after the slot. The first that applies
 * returns.
 */
export function _slotWhenSub(
  date: string,
  time: string,
  durMins: number,
  excludeId?: string | null,
  who?: Who,
): string {
  if (date < todayStr()) return 'In the past — tap to move it';
  const booked = takenOnDate(date, excludeId, who).filter(busySpan);
  const start = _slotMins(time);
  if (start === undefined) {
    if (!booked.length) return 'Nothing else booked that day';
    return `${counted(booked.length, 'other job')} that day`;
  }
  const clash = slotClashAt(date, time, durMins, excludeId, who);
  if (clash) return `⚠ Overlaps ${clash.name}`;
  // The list runs by time, so the first match is the nearest; 9:00 for 60 minutes also matches a
  // booking at 10:00 sharp.
  const next = booked.find((item) => item.start! >= start + durMins);
  if (next) return `Free until ${_slotT(next.start!)} · then ${next.name}`;
  return booked.length
    ? `Clear from ${_slotT(start)} · ${booked.length} earlier that day`
    : 'Nothing else booked that day';
}
