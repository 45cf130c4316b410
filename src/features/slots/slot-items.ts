/** What a day's diary holds, as the slot picker sees it. */
import { addDays, durToMins, todayStr } from '#core/days';
import { keepsItsPlace } from '#core/job-statuses';
import { streetOf } from '#core/text';
import type { Doc, Job, Trip } from '#core/types';
import { jobsOn } from '#data/day-work';
import { customerOf } from '#data/names';
import { visitQuotesOnDate } from '#features/schedule/timeline-days';
import { tripsOnDate } from '#features/travel/trips';
import { workingWindow } from './slot-hours';
import { _slotMins, DAY_MINS, SLOT_DEFAULT_MINS, SLOT_TRIP_MINS } from './slot-times';

export interface SlotItem {
  readonly kind: 'job' | 'visit' | 'trip';
  readonly id: string;
  readonly name: string;
  readonly sub?: string;
  /** Id of the crew member whose time it takes; '' for the owner's. */
  readonly who: string;
  /** Minutes since midnight; missing on what has no time yet. */
  readonly start?: number;
  /** Lies past midnight for what ends on the next day. */
  readonly end?: number;
  readonly blocking: boolean;
  /** Work over several days that takes all of this one. */
  readonly allDay?: boolean;
  /** The rest of what began on the evening before. */
  readonly carried?: boolean;
  readonly note?: string;
  readonly status?: string;
  /** What has a place to drive from and to. */
  readonly rec?: Job | Doc | Trip;
}

/** Whose diary: everybody's without it, the owner's with '', else a crew member's by id. */
export type Who = string | undefined;

/** A day's diary by time, what has no time last; without the record that is being moved. */
export function slotItemsOnDate(date: string, excludeId?: string | null, who?: Who): SlotItem[] {
  if (!date) return [];
  return itemsStartingOn(date).filter(
    (item) => item.id !== excludeId && (who === undefined || item.who === who),
  );
}

/** With what began on the evening before and still takes time after midnight. */
export function takenOnDate(date: string, excludeId?: string | null, who?: Who): SlotItem[] {
  if (!date) return [];
  const evening = slotItemsOnDate(addDays(date, -1), excludeId, who);
  return [...evening.flatMap(restAfterMidnight), ...slotItemsOnDate(date, excludeId, who)];
}

function itemsStartingOn(date: string): SlotItem[] {
  const today = todayStr();
  return [
    ...jobsOn(date, today)
      .filter((job) => job.id && keepsItsPlace(job, today))
      .flatMap((job) => jobItem(job, date)),
    ...visitQuotesOnDate(date).map(visitItem),
    ...tripsOnDate(date).map(tripItem),
  ].sort((one, other) => (one.start ?? DAY_MINS) - (other.start ?? DAY_MINS));
}

function restAfterMidnight(item: SlotItem): SlotItem[] {
  const { rec, end = 0 } = item;
  return rec && end > DAY_MINS ? [{ ...item, start: 0, end: end - DAY_MINS, carried: true }] : [];
}

function jobItem(job: Job, date: string): SlotItem[] {
  const { id, type, status, ongoing, multiDay, dateTo, assignedTo } = job;
  const item = {
    kind: 'job' as const,
    id,
    name: customerOf(job) || 'Job',
    sub: type,
    who: assignedTo || '',
    status,
  };
  const start = _slotMins(job.time);
  if ((ongoing || multiDay) && dateTo) {
    const { s, e } = workingWindow(date);
    const onFirstDay = date === job.date && start !== undefined;
    return [
      {
        ...item,
        sub: type || 'Multi-day',
        blocking: true,
        ...(onFirstDay
          ? { start, end: Math.max(start + SLOT_DEFAULT_MINS, e) }
          : { start: s, end: e, allDay: true }),
      },
    ];
  }
  // Open-ended work leaves room for other jobs on every day.
  if (ongoing)
    return status === 'done' ? [] : [{ ...item, blocking: false, start, note: 'ongoing' }];
  return [{ ...item, ...timed(job, start, job.duration, SLOT_DEFAULT_MINS) }];
}

function visitItem(visit: Doc): SlotItem {
  return {
    kind: 'visit',
    id: visit.id,
    name: customerOf(visit) || 'Quote visit',
    sub: 'Quote visit',
    who: '',
    ...timed(visit, _slotMins(visit.visitTime), visit.visitDuration, SLOT_DEFAULT_MINS),
  };
}

function tripItem(trip: Trip): SlotItem {
  const start = _slotMins(trip.time);
  return {
    kind: 'trip',
    id: trip.id,
    name: streetOf(trip.toFull || trip.to) || 'Trip',
    sub: start !== undefined && trip.purpose ? `Trip · ${trip.purpose}` : 'Trip',
    who: '',
    ...timed(trip, start, trip.duration, SLOT_TRIP_MINS),
    rec: trip,
  };
}

/** What has no time takes none. */
function timed(
  rec: Job | Doc | Trip,
  start: number | undefined,
  duration: string | undefined,
  usual: number,
): Pick<SlotItem, 'blocking' | 'start' | 'end' | 'note' | 'rec'> {
  if (start === undefined) return { blocking: false, note: 'no time set' };
  return { blocking: true, start, end: start + (durToMins(duration) || usual), rec };
}
