/** Where a piece of work fits best, and what a time would clash with. */
import { addDays, todayStr } from '#core/days';
import type { Coordinates } from '#core/types';
import { geoKnown, geoTravelMins } from '#features/places/travel-estimate';
import { busySpan, slotGaps } from './slot-gaps';
import { slotIsWorkDay } from './slot-hours';
import { type SlotItem, takenOnDate, type Who } from './slot-items';
import { homeOf } from './slot-people';
import {
  _slotDayName,
  _slotDaysFrom,
  _slotHHMM,
  _slotMins,
  DAY_MINS,
  lengthOr,
  SLOT_HORIZON,
  type Span,
} from './slot-times';
import { type SlotTravel, slotTravel } from './slot-travel';

/** A day of waiting costs as much as so many minutes behind the wheel. */
const SLOT_DAY_COST = 30;
/** What a drive counts that nobody can estimate: modest, but never nothing. */
const SLOT_UNKNOWN_LEG = 20;
const SLOT_MAX_PROPOSALS = 8;
const NOON = 720;

export interface SlotSearch {
  durMins?: number;
  /** Where the work is: as coordinates, or as an address that the address book may know. */
  target?: Coordinates | null;
  address?: string;
  fromDate?: string;
  toDate?: string;
  partOfDay?: string;
  /** Id of the record that is being moved. */
  excludeId?: string | null;
  who?: Who;
}

export interface SlotProposal extends Pick<
  SlotTravel,
  'inMins' | 'outMins' | 'homeMins' | 'usable'
> {
  date: string;
  dayName: string;
  time: string;
  startMins: number;
  gapS: number;
  gapE: number;
  durMins: number;
  /** Back home, when nothing comes after. */
  homeOutMins?: number;
  beforeName: string;
  afterName: string;
  unknownLeg: boolean;
  /** Minutes of driving that the booking causes. */
  travelCost: number;
  /** Lower is better. */
  score: number;
}

interface SlotsFound {
  proposals: SlotProposal[];
  target: Coordinates | null;
  singleDay: boolean;
  scannedDays: number;
}

/** The best slots, best first: soon, and with little driving. */
export function slotAutoFind(search: SlotSearch): SlotsFound {
  const { excludeId, who, partOfDay, address } = search;
  const durMins = lengthOr(search.durMins);
  const target = search.target ?? geoKnown(address);
  const home = homeOf(who);
  const homeOutMins = (target && home && geoTravelMins(target, home)) ?? undefined;
  const today = todayStr();
  const days = searchedDays(today, search.fromDate, search.toDate);

  const proposals: SlotProposal[] = [];
  for (const date of days) {
    const items = takenOnDate(date, excludeId, who);
    for (const gap of slotGaps(date, items)) {
      const travel = slotTravel(gap, items, target, home);
      const arrival = gap.s + (travel.inMins ?? 0);
      // Free time that begins in the morning goes on after noon.
      const startMins = partOfDay === 'afternoon' ? Math.max(arrival, NOON) : arrival;
      const usable = travel.usable - (startMins - arrival);
      if (usable < durMins || (partOfDay === 'morning' && startMins >= NOON)) continue;
      const { inMins, outMins, homeMins, before, after } = travel;
      const legs = [before ? inMins : homeMins, after ? outMins : homeOutMins];
      const travelCost = target
        ? legs.reduce<number>((sum, leg) => sum + (leg ?? SLOT_UNKNOWN_LEG), 0)
        : 0;
      proposals.push({
        date,
        dayName: _slotDayName(date),
        time: _slotHHMM(startMins),
        startMins,
        gapS: gap.s,
        gapE: gap.e,
        durMins,
        usable,
        inMins,
        outMins,
        homeMins,
        homeOutMins: after ? undefined : homeOutMins,
        beforeName: before?.name ?? '',
        afterName: after?.name ?? '',
        unknownLeg: target !== null && legs.includes(undefined),
        travelCost,
        score: _slotDaysFrom(today, date) * SLOT_DAY_COST + travelCost,
      });
    }
  }
  // They stand by day and time already, and the sort keeps that order among equals.
  proposals.sort((one, other) => one.score - other.score);
  return {
    proposals: proposals.slice(0, SLOT_MAX_PROPOSALS),
    target,
    singleDay: days.length === 1,
    scannedDays: days.length,
  };
}

/** Six weeks at most. A day that somebody names is searched also when it's a day off. */
function searchedDays(today: string, fromDate = '', toDate = ''): string[] {
  const from = [today, fromDate].toSorted()[1]!;
  const last = addDays(from, SLOT_HORIZON - 1);
  const to = toDate >= from && toDate < last ? toDate : last;
  if (from === to) return [from];
  const days: string[] = [];
  for (let day = from; day <= to; day = addDays(day, 1)) {
    if (slotIsWorkDay(day)) days.push(day);
  }
  return days;
}

/** The first booking that a time would lie on top of, in anybody's diary unless one is named. */
export function slotClashAt(
  date: string,
  time: string,
  durMins?: number,
  excludeId?: string | null,
  who?: Who,
): SlotItem | undefined {
  const start = _slotMins(time);
  if (!date || start === undefined) return undefined;
  const end = start + lengthOr(durMins);
  const onDay = overlapping(takenOnDate(date, excludeId, who), { s: start, e: end });
  if (onDay || end <= DAY_MINS) return onDay;
  const nextDay = takenOnDate(addDays(date, 1), excludeId, who);
  return overlapping(nextDay, { s: 0, e: end - DAY_MINS });
}

function overlapping(items: readonly SlotItem[], { s, e }: Span): SlotItem | undefined {
  return items.find((item) => {
    const span = busySpan(item);
    return span && span.s < e && span.e > s;
  });
}
