import { isScheduledVisit, localDayStr, localTimeStr, UNTIMED } from './days';
import { byText } from './text';
import type { Doc, Job, Trip } from './types';

/**
 * The one rule for where a drive begins. A vehicle's day is a chain, in the order of the day: it starts
 * at home, each drive begins where the one before it ended, and a return trip ends where it began. Its
 * links are the work drives that are logged and the stops of the Schedule that the vehicle is still
 * expected at. So every stretch of road counts once, in whatever order people log.
 *
 *     Home → 2 Bay St (logged) → 9 Dock Rd (still to be logged) → Depot and back (logged) → Home
 *
 * Once the vehicle is home, nobody has driven to the stops before that to which no drive is logged. A
 * trip home ends the day, and moves behind what is logged after it, unless somebody said that the vehicle
 * was home by then: what was booked until then or logged before comes before it, all else after it.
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
  readonly time?: string;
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
  /** Whether the vehicle is expected there, or was moved by the drive that is logged. */
  readonly counts: boolean;
}

const [JOB, VISIT, TRIP] = [0, 1, 2];
/** Behind all that has a time, and behind what has none. */
const DAY_END = `${UNTIMED} home`;

/** The chain of a vehicle's day. */
export function dayChain(day: Day): Drive[] {
  const links = linksInOrder(day).filter(({ counts }) => counts);
  const back = along(links).findLastIndex(({ trip, end }) => trip && day.isHome(end));
  return along(links.filter(({ trip }, at) => trip || at > back));
}

/** The same with all stops at which somebody may have been without having said so yet. */
export function possibleDrives(day: Day): Drive[] {
  return along(linksInOrder(day).filter(({ trip, counts }) => counts || !trip));
}

/** The trips of a day that were driven, in the order of the day. */
export function _kmDriveOrder(day: Day): Trip[] {
  return linksInOrder(day).flatMap(({ trip }) => trip ?? []);
}

function along(links: readonly Link[]): Drive[] {
  let place = HOME;
  return links.map(({ id, trip, time, to, isReturn, counts }) => {
    const from = place;
    // Nobody may have said yet where it leads.
    const end = isReturn ? from : to || from;
    if (counts) place = end;
    return { id, trip, time, from, to: to || from, end };
  });
}

function linksInOrder(day: Day): Link[] {
  const logged = day.trips.toSorted(asLogged);
  const homes = logged.flatMap((trip) => (trip.homeReturn && saidHome(trip, logged)) || []);
  const links = [
    ...stopsOf(day),
    ...logged.map((trip, at) => linkOf(trip, day, logged.slice(0, at))),
  ];
  const roundOf = (link: Link) => homes.filter((home) => isBehind(link, home)).length;
  const order = links
    .filter(({ time }) => time !== undefined)
    .sort((one, other) => roundOf(one) - roundOf(other) || byTimeOfDay(one, other));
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

/** Since when it's known that the vehicle was home: somebody has said so, or has driven on from there that day. */
function saidHome(home: Trip, logged: readonly Trip[]): Trip | undefined {
  if (home.time) return home;
  const isLogged = (id: string) => logged.some((trip) => linkId(trip) === id);
  const next = logged.find(({ after }) => after?.find(isLogged) === home.id);
  const said = new Date(next?.loggedAt ?? 0);
  if (next?.date !== localDayStr(said)) return undefined;
  return { ...home, time: localTimeStr(said), loggedAt: next.loggedAt };
}

function isBehind({ id, trip, time = '' }: Link, home: Trip): boolean {
  const isEarlier = trip?.loggedAt !== undefined && trip.loggedAt < home.loggedAt!;
  return id !== home.id && !isEarlier && time > home.time!;
}

/** The same on every device, whichever record reached it first. */
function byTimeOfDay(one: Link, other: Link): number {
  return byText(one.time, other.time) || one.rank - other.rank || byText(one.id, other.id);
}

function asLogged(one: Trip, other: Trip): number {
  return (one.loggedAt ?? 0) - (other.loggedAt ?? 0) || byText(one.id, other.id);
}

/** At a cancelled job or one of the crew nobody is expected: who was turned away there logs the drive. */
function stopsOf({ jobs, visits, booked, driven }: Day): Link[] {
  return [
    ...jobs.map(({ id, time, address, status, assignedTo }) => ({
      ...stopAt(id, JOB, time, address),
      counts: status !== 'cancelled' && !assignedTo,
    })),
    ...visits
      .filter(isScheduledVisit)
      .map(({ id, visitTime, siteAddress }) => stopAt(id, VISIT, visitTime, siteAddress)),
    ...booked
      .filter(({ tripType }) => tripType !== 'personal')
      .map(({ id, time, to, toFull, isReturn }) => ({
        ...stopAt(id, TRIP, time, toFull || to),
        isReturn,
      })),
  ].filter(({ id, to }) => to && !driven.has(id));
}

function stopAt(id: string, rank: number, time = '', address: unknown): Link {
  const to = asPlace(address);
  return { id, to, time: time || UNTIMED, rank, after: [], counts: true };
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
