/** The free time between what a day's diary holds. */
import { todayStr } from '#core/days';
import { workingWindow } from './slot-hours';
import type { SlotItem } from './slot-items';
import { _slotCeil, DAY_MINS, SLOT_DEFAULT_MINS, type Span } from './slot-times';

/** Free time shorter than this is not worth a drive. */
const SLOT_MIN_GAP = 30;
/** Today's free time starts at the next quarter of an hour. */
const QUARTER = 15;

/** A day's gaps in order: its working hours, and what bookings outside them open up, less what is booked. */
export function slotGaps(date: string, items: readonly SlotItem[]): Span[] {
  const now = new Date();
  const minutes = now.getHours() * 60 + now.getMinutes();
  const earliest = date === todayStr() ? _slotCeil(minutes, QUARTER) : 0;
  return freeTime(workingWindow(date), items, earliest);
}

function freeTime(hours: Span, items: readonly SlotItem[], earliest = 0): Span[] {
  let { s: from, e: until } = hours;
  const busy: Span[] = [];
  for (const item of items) {
    const span = busySpan(item);
    if (!span) continue;
    busy.push(span);
    // What ends in the small hours of the morning doesn't make them working hours.
    if (item.carried) continue;
    from = Math.min(from, span.s);
    until = Math.max(until, span.e);
  }
  const gaps: Span[] = [];
  let cursor = from;
  for (const { s, e } of busy.toSorted((one, other) => one.s - other.s)) {
    gaps.push({ s: cursor, e: s });
    cursor = Math.max(cursor, e);
  }
  gaps.push({ s: cursor, e: until });
  return gaps
    .map(({ s, e }) => ({ s: Math.max(s, earliest), e }))
    .filter(({ s, e }) => e - s >= SLOT_MIN_GAP);
}

/** The time that an item takes of its day; undefined when it takes none. */
export function busySpan({ blocking, start, end = 0 }: SlotItem): Span | undefined {
  if (!blocking || start === undefined) return undefined;
  return { s: start, e: Math.min(DAY_MINS, end > start ? end : start + SLOT_DEFAULT_MINS) };
}

export function slotFreeMins(gaps: readonly Span[]): number {
  return gaps.reduce((sum, { s, e }) => sum + e - s, 0);
}

interface Neighbours {
  readonly before?: SlotItem;
  readonly after?: SlotItem;
}

/** What the person comes from and goes on to. */
export function slotNeighbours({ s, e }: Span, items: readonly SlotItem[]): Neighbours {
  let before: SlotItem | undefined;
  let after: SlotItem | undefined;
  let [latest, earliest] = [-1, Infinity];
  for (const item of items) {
    const span = busySpan(item);
    // After a late evening the day starts at home.
    if (!span || item.carried) continue;
    if (span.e <= s && span.e > latest) [before, latest] = [item, span.e];
    if (span.s >= e && span.s < earliest) [after, earliest] = [item, span.s];
  }
  return { before, after };
}
