import { isScheduledVisit, UNTIMED } from './days';
import { byText } from './text';
import type { Doc, Job, Trip } from './types';

/**
 * The one rule for where a drive begins. A vehicle's day is a chain, in the order of the day: it starts
 * at home, each drive begins where the one before it ended, and a return trip ends where it began. Its
 * links are the work drives that are logged and the stops of the Schedule that aren't yet. So every
 * stretch of road counts once, in whatever order people log.
 *
 *     Home → 2 Bay St (logged) → 9 Dock Rd (still to be logged) → Depot and back (logged) → Home
 *
 * Once the vehicle is home, nobody has driven to the stops before that to which no drive is logged.
 */

/** Where every day begins and ends, as trips name it. */
export const HOME = 'Home';

/** What lies on a day, as far as it concerns one vehicle. */
export interface Day {
  readonly jobs: readonly Job[];
  /** The quotes whose site visit lies on it, sent ones too. */
  readonly visits: readonly Doc[];
  /** The vehicle's trips: those that were driven, and those that are still booked. */
  readonly trips: readonly Trip[];
  readonly booked: readonly Trip[];
  /** Ids of the jobs and quotes to which a drive is logged, in whichever vehicle. */
  readonly driven: ReadonlySet<string>;
  readonly isHome: (address: string) => boolean;
}

export interface Drive {
  /** Id of the job, the quote with the visit or the trip that it belongs to. */
  readonly id: string;
  /** Missing while nobody has logged it. */
  readonly trip?: Trip;
  /** Whole addresses, as far as they're known. */
  readonly from: string;
  readonly to: string;
  /** Where the vehicle stands afterwards. */
  readonly end: string;
}

interface Link {
  readonly id: string;
  readonly trip?: Trip;
  readonly to: string;
  readonly isReturn?: boolean;
  /** The time of day; without one its place is behind the nearest of `after`. */
  readonly time?: string;
  /** Jobs, visits, trips: their order at the same time. */
  readonly rank: number;
  readonly after: readonly string[];
  /** Whether the drive moves the vehicle for the drives after it. */
  readonly counts: boolean;
  /** Somebody means to drive there in this vehicle. */
  readonly isExpected?: boolean;
}

const [JOB, VISIT, TRIP] = [0, 1, 2];
/** Behind all that has a time, and behind what has none. */
const DAY_END = `${UNTIMED} home`;

/** The chain of a vehicle's day. */
export function dayChain(day: Day): Drive[] {
  const links = linksInOrder(day).filter(({ counts }) => counts);
  const last = links.findLastIndex(({ trip }) => trip);
  const expected = along(links.filter(({ trip, isExpected }) => trip || isExpected));
  const end = expected.findLast(({ trip }) => trip)?.end;
  const isBack = end !== undefined && day.isHome(end);
  return along(links.filter(({ trip }, at) => trip || !isBack || at > last));
}

/** The trips of a day that were driven, in the order of the day. */
export function _kmDriveOrder(day: Day): Trip[] {
  return linksInOrder(day).flatMap(({ trip }) => trip ?? []);
}

function along(links: readonly Link[]): Drive[] {
  let place = HOME;
  return links.map(({ id, trip, to, isReturn }) => {
    const from = place;
    // Nobody may have said yet where it leads.
    if (to && !isReturn) place = to;
    return { id, trip, from, to: to || from, end: place };
  });
}

function linksInOrder(day: Day): Link[] {
  const logged = day.trips.toSorted(asLogged);
  const links = [
    ...stopsOf(day).filter(({ to }) => to),
    ...logged.map((trip, at) => linkOf(trip, day, logged.slice(0, at))),
  ];
  const order = links.filter(({ time }) => time !== undefined).sort(byTimeOfDay);
  const waiting = new Set(links.filter(({ time }) => time === undefined));
  const insert = (link: Link) => {
    waiting.delete(link);
    const before = link.after
      .map((id) => links.find((other) => other.id === id))
      .find((other) => other && (waiting.has(other) || order.includes(other)));
    if (before && waiting.has(before)) insert(before);
    order.splice(before ? order.indexOf(before) + 1 : 0, 0, link);
  };
  for (const link of waiting) insert(link);
  return order;
}

/** The same on every device, whichever record reached it first. */
function byTimeOfDay(one: Link, other: Link): number {
  return byText(one.time, other.time) || one.rank - other.rank || byText(one.id, other.id);
}

function asLogged(one: Trip, other: Trip): number {
  return (one.loggedAt ?? 0) - (other.loggedAt ?? 0) || byText(one.id, other.id);
}

/** Cancelled jobs and those of the crew as well: somebody may have driven there. */
function stopsOf({ jobs, visits, booked, driven }: Day): Link[] {
  return [
    ...jobs
      .filter(({ id }) => !driven.has(id))
      .map(({ id, time, address, status, assignedTo }) => ({
        ...stopAt(id, JOB, time, address),
        isExpected: status !== 'cancelled' && !assignedTo,
      })),
    ...visits
      .filter((visit) => isScheduledVisit(visit) && !driven.has(visit.id))
      .map(({ id, visitTime, siteAddress }) => stopAt(id, VISIT, visitTime, siteAddress)),
    ...booked
      .filter(({ tripType }) => tripType !== 'personal')
      .map(({ id, time, to, toFull, isReturn }) => ({
        ...stopAt(id, TRIP, time, toFull || to),
        isReturn,
      })),
  ];
}

function stopAt(id: string, rank: number, time = '', address: unknown): Link {
  const to = asPlace(address);
  return { id, to, time: time || UNTIMED, rank, after: [], counts: true, isExpected: true };
}

function linkOf(trip: Trip, day: Day, loggedBefore: readonly Trip[]): Link {
  const { to, toFull, isReturn, tripType, crewId, after, homeReturn, scheduled } = trip;
  const id = linkId(trip);
  const job = day.jobs.find((job) => job.id === trip.jobId);
  const visit = day.visits.find((visit) => visit.id === trip.docId);
  // A corrected address counts, unless somebody typed another one on the trip.
  const stop = job?.address || visit?.siteAddress;
  const address = toFull ? stop || toFull : to || stop;
  const place = homeReturn ? HOME : asPlace(address);
  const isWork = tripType !== 'personal' && !crewId;
  return {
    id,
    trip,
    to: place,
    isReturn,
    time: _kmDriveTime(trip, job, visit),
    rank: job || trip.jobId ? JOB : visit || trip.docId ? VISIT : TRIP,
    after: after ?? loggedBefore.map(linkId).toReversed(),
    counts: isWork && !!(after || homeReturn || scheduled || id !== trip.id),
  };
}

/**
 * When a trip was driven, as far as a time of day is known: that of its job or visit, and once that has
 * left the day the one that the trip has noted.
 */
function _kmDriveTime(trip: Trip, job?: Job, visit?: Doc): string | undefined {
  if (trip.homeReturn) return DAY_END;
  if (trip.after) return undefined;
  const time = job ? (job.time ?? '') : visit ? (visit.visitTime ?? '') : trip.time;
  return time === '' ? UNTIMED : time;
}

/** A drive stands in the place of the stop that it's logged for. */
function linkId({ id, cardLogged, jobId, docId }: Trip): string {
  return (cardLogged && (jobId || docId)) || id;
}

function asPlace(address: unknown): string {
  return String(address ?? '').trim();
}
