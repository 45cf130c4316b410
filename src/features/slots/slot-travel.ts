/** How much of a gap is left for the work once the drives to and from it are taken off. */
import type { Coordinates } from '#core/types';
import { lists } from '#data/lists';
import { geoRecCoords, geoTravelMins } from '#features/places/travel-estimate';
import { slotNeighbours } from './slot-gaps';
import type { SlotItem } from './slot-items';
import type { Span } from './slot-times';

/** Steps between the times to start at, and how many of them one gap offers. */
const SLOT_CHIP_STEP = 30;
const SLOT_MAX_CHIPS = 10;

/** Drives in minutes; a drive is missing when there is none or nobody can tell. */
export interface SlotTravel {
  readonly inMins?: number;
  readonly outMins?: number;
  /** From home, when nothing comes before. */
  readonly homeMins?: number;
  /** There is a drive to or from a neighbour that cannot be estimated. */
  readonly unknown: boolean;
  /** Minutes of the gap that are left for the work. */
  readonly usable: number;
  readonly before?: SlotItem;
  readonly after?: SlotItem;
}

export function slotTravel(
  gap: Span,
  items: readonly SlotItem[],
  target: Coordinates | null,
  home: Coordinates | null,
): SlotTravel {
  const { before, after } = slotNeighbours(gap, items);
  const drive = (place: Coordinates | null) =>
    (target && place && geoTravelMins(place, target)) ?? undefined;
  const inMins = before && drive(placeOf(before));
  const outMins = after && drive(placeOf(after));
  return {
    before,
    after,
    inMins,
    outMins,
    // Shown, but never taken off: people leave home before their working day starts.
    homeMins: before ? undefined : drive(home),
    unknown: Boolean((before && inMins === undefined) || (after && outMins === undefined)),
    usable: gap.e - gap.s - (inMins ?? 0) - (outMins ?? 0),
  };
}

/** When work of a length can start in a gap: as early as one can be there, then every half hour. */
export function slotStarts(
  gap: Span,
  { inMins = 0, outMins = 0 }: SlotTravel,
  length: number,
): number[] {
  const earliest = gap.s + inMins;
  const latest = gap.e - outMins - length;
  const starts: number[] = [];
  for (let start = earliest; start <= latest && starts.length < SLOT_MAX_CHIPS;) {
    starts.push(start);
    start = Math.floor(start / SLOT_CHIP_STEP + 1) * SLOT_CHIP_STEP;
  }
  return starts;
}

/**
 * Where the records are, looked up once: it takes reading addresses, and each record is asked for
 * again by every gap beside it and for every person.
 */
let places = new WeakMap<object, Coordinates | null>();
/** The address book that they were looked up in. */
let book: typeof lists.savedAddrs;

function placeOf({ rec }: SlotItem): Coordinates | null {
  if (!rec) return null;
  if (book !== lists.savedAddrs) {
    book = lists.savedAddrs;
    places = new WeakMap();
  }
  const known = places.get(rec);
  if (known !== undefined) return known;
  const place = geoRecCoords(rec);
  places.set(rec, place);
  return place;
}
