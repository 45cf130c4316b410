/** The list of the Schedule: cards and tiles, then the days around today with their work. */
import { addDays } from '#core/days';
import type { Doc, Job, Trip } from '#core/types';
import { unknownBusiness } from '#features/account/business-loading';
import { isHomeKmLogged, vehiclesOut } from '#features/travel/day-drives';
import { logKmHome } from '#features/travel/trip-home';
import { driveDayOf, kmLogged, tripsOfDay, tripsOnDate } from '#features/travel/trips';
import { ICO } from '#ui/icons';
import { drawRecord } from '#ui/odd-records';
import { html, nothing, repeat, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';
import { openPastJobs, pastCompletedJobs } from './past-jobs';
import {
  byTime,
  dayAndMonth,
  dayBandLabel,
  jobsOnDate,
  tlDates,
  visitQuotesOnDate,
} from './timeline-days';
import { tlRow, tlTripRow, tlVisitRow } from './timeline-rows';
import { renderDashTiles, renderNeedsSchedulingCards } from './work-cards';

interface Day {
  day: string;
  jobs: readonly Job[];
  visits: readonly Doc[];
  trips: readonly Trip[];
}

interface DayItem {
  key: string;
  time: string | undefined;
  row: TemplateResult;
}

export function timelineList(today: string): TemplateResult {
  const unknown = unknownBusiness();
  if (unknown) return unknown;
  const days = workDays(today);
  const past = pastCompletedJobs(today).length;
  const { jobs, visits } = days.find(({ day }) => day === today)!;
  const booked = jobs.length + visits.length;
  return html`
    ${renderNeedsSchedulingCards()} ${renderDashTiles(today, booked)}
    ${repeat(
      days,
      ({ day }) => day,
      (day) => daySection(day, today),
    )}
    ${days.some(hasWork) ? nothing : emptyState('cal', 'No upcoming jobs', 'Tap + NEW to add one')}
    ${
      past
        ? html`<button type="button" class="btn wide" @click=${openPastJobs}>
            Past jobs <span class="badge">${past}</span> ${ICO.next}
          </button>`
        : nothing
    }
  `;
}

/** The days of the window that have work, and today in any case. */
function workDays(today: string): Day[] {
  return tlDates(today)
    .map((day) => ({
      day,
      // Jobs of earlier days stand in lists of their own: done or not.
      jobs: day < today ? [] : jobsOnDate(day, today),
      visits: visitQuotesOnDate(day),
      trips: tripsOnDate(day),
    }))
    .filter((day) => day.day === today || hasWork(day) || isStillOut(day.day, today));
}

/** The drive home from a night's work is logged when its day is over. */
function isStillOut(day: string, today: string): boolean {
  return kmLogged() && day === addDays(today, -1) && vehiclesOut(day).length > 0;
}

function hasWork({ jobs, visits, trips }: Day): boolean {
  return jobs.length + visits.length + trips.length > 0;
}

function daySection(work: Day, today: string): TemplateResult {
  const { day } = work;
  const isToday = day === today;
  const label = isToday && !hasWork(work) ? 'Today · no jobs' : dayBandLabel(day, today);
  const items = dayItems(work);
  return html`<section class="tl-day" style="--rows: ${items.length}">
    <h2 class="tl-band ${isToday ? 'today' : ''}" id=${isToday ? 'tl-today' : nothing}>${label}</h2>
    ${repeat(
      items,
      ({ key }) => key,
      ({ row }) => row,
    )}
    ${offersTripHome(work, today) ? tripHome(day, isToday) : nothing}
  </section>`;
}

/** By time; at the same time jobs come first, then visits, then trips. */
function dayItems({ day, jobs, visits, trips }: Day): DayItem[] {
  return [
    ...jobs.map((job) => ({
      key: job.id,
      time: job.time,
      row: drawRecord(job, (shown) => tlRow(shown, day)),
    })),
    ...visits.map((doc) => ({ key: doc.id, time: doc.visitTime, row: tlVisitRow(doc, day) })),
    ...trips.map((trip) => ({ key: trip.id, time: trip.time, row: tlTripRow(trip, day) })),
  ].sort((a, b) => byTime(a.time, b.time));
}

/** While a vehicle is out or may still go out; afterwards the button says that the trip is logged. */
function offersTripHome({ day, jobs, visits }: Day, today: string): boolean {
  if (!kmLogged()) return false;
  if (isHomeKmLogged(day)) return tripsOfDay(day).some((trip) => trip.homeReturn);
  const hasStops =
    jobs.some((job) => job.address && driveDayOf(job, day) === day) ||
    visits.some((visit) => visit.siteAddress);
  return (hasStops && day === today) || vehiclesOut(day).length > 0;
}

function tripHome(day: string, isToday: boolean): TemplateResult {
  const date = isToday ? '' : ` · ${dayAndMonth(day)}`;
  return html`<button type="button" class="btn quiet small" @click=${() => logKmHome(day)}>
    ${isHomeKmLogged(day) ? '✓ Trip home logged' : html`${ICO.home}Log trip home`}${date}
  </button>`;
}
