/*
 * Draws the Jobs tab. The frame from jobsTab must be on the page first, since renderJobs paints
 * the filter chips and the cards into its two empty containers. The chosen filter is kept in a
 * module variable; a click on a chip sets it and repaints both parts, so that the active chip and
 * the list agree.
 */
import { fmtDate, fmtTime, jobEnd } from '#core/days';
import { newestFirst } from '#core/records';
import { streetOf } from '#core/text';
import type { Job } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { emptyList } from '#features/account/business-loading';
import { crewLabel } from '#features/crew/crew-roster';
import { isOpenEnded, jobPrice } from '#features/schedule/job-look';
import { kmButton } from '#features/schedule/timeline-rows';
import { logKmFromCard } from '#features/travel/trip-logging';
import { isJobKmTicked, kmLogged } from '#features/travel/trips';
import { ICO } from '#ui/icons';
import { paintCards } from '#ui/long-list';
import { html, nothing, paint, type TemplateResult } from '#ui/paint';
import { badgeCls, statusEdge, statusLabel } from '#ui/status-look';
import { viewJob } from './job-detail';
import { newJob } from './job-form';

/**
 * Each inner list becomes one row of chips. The first entry of a pair is compared with the job's
 * status, except for all and recurring, which isListed treats on their own.
 */
const FILTERS = [
  [
    ['all', 'All'],
    ['pending', 'Booked'],
    ['confirmed', 'Confirmed'],
  ],
  [
    ['done', 'Done'],
    ['invoiced', 'Invoiced'],
    ['cancelled', 'Cancelled'],
    ['finalised', '✓ Finalised'],
    ['recurring', 'Recurring'],
  ],
] as const;

/**
 * The union of the first entries in both rows, so a chip added to the table is a valid filter
 * without a change here.
 */
type JobFilter = (typeof FILTERS)[number][number][0];

/**
 * The choice outlives a repaint of the tab and lasts until another chip is clicked or
 * resetJobFilter runs.
 */
let jobFilter: JobFilter = 'all';

/** The fixed part of the Jobs tab. */
export function jobsTab(): TemplateResult {
  return html`
    <div class="section-head">
      <h1>All Jobs</h1>
      <button type="button" class="btn small" @click=${() => newJob()}>+ New</button>
    </div>
    <div id="jobs-filters"></div>
    <div id="jobs-list"></div>
  `;
}

function fjobs(filter: JobFilter): void {
  jobFilter = filter;
  renderJobs();
}

/** For the next business. */
export function resetJobFilter(): void {
  // Nothing is repainted here; the chips show the change at the next renderJobs.
  jobFilter = 'all';
}

export function renderJobs(): void {
  paint('jobs-filters', html`${FILTERS.map(filterRow)}`);
  // The sort works on the new array that filter returns, so the order of the shared list stays as
  // it is.
  const jobs = lists.jobs.filter(isListed).sort(newestFirst);
  if (jobs.length) paintCards('jobs-list', jobs, jobCard);
  else {
    // This counts all jobs rather than the listed ones: if the only job is finalised, the filter
    // for all shows nothing, yet the hint does not ask for a first booking.
    const hint = lists.jobs.length ? 'Nothing matches this filter.' : 'Book your first: tap + New.';
    paint('jobs-list', emptyList('wrench', 'No jobs yet', hint));
  }
}

function filterRow(filters: (typeof FILTERS)[number]): TemplateResult {
  return html`<div class="chips">
    ${filters.map(
      ([filter, label]) =>
        html`<button
          type="button"
          class="chip ${filter === jobFilter ? 'active' : ''}"
          aria-pressed=${filter === jobFilter}
          @click=${() => fjobs(filter)}
        >
          ${filter === 'recurring' ? ICO.recur : nothing}${label}
        </button>`,
    )}
  </div>`;
}

function isListed({ status, seriesId, seriesHidden }: Job): boolean {
  // This comes before the test for hidden visits, so the recurring filter lists those too,
  // whatever their status.
  if (jobFilter === 'recurring') return !!seriesId;
  if (seriesHidden) return false;
  // Finalised jobs appear under their own chip instead of under all. A paid job has no chip for
  // its status, so it is found under all, or under recurring if it belongs to a series.
  return jobFilter === 'all' ? status !== 'finalised' : status === jobFilter;
}

/**
 * A missing customer or type shows as a dash, while a missing time, price or address leaves its
 * element out.
 */
function jobCard(job: Job): TemplateResult {
  const { id, status, date, time, type, address, seriesId, assignedTo } = job;
  const price = jobPrice(job);
  // The end time is worked out only for a card without a price; with one, the card shows the start
  // alone.
  const end = price ? '' : jobEnd(job);
  const isOngoing = isOpenEnded(job);
  return html`<article class="card job edge ${statusEdge(status)} ${isOngoing ? 'ongoing' : ''}">
    <button type="button" class="cover card-title" @click=${() => viewJob(id)}>
      ${customerOf(job) || '-'}
    </button>
    <div class="job-chips">
      ${isOngoing ? html`<span class="badge">ongoing</span>` : nothing}
      ${assignedTo ? html`<span class="badge gold">${crewLabel(assignedTo)}</span>` : nothing}
      ${address && kmLogged() ? kmButton(isJobKmTicked(job), () => logKmFromCard(id)) : nothing}
      ${seriesId ? html`<span title="Recurring">${ICO.recur}</span>` : nothing}
      <span class="badge ${badgeCls(status)}">${statusLabel(status)}</span>
    </div>
    <span class="card-line">${type || '-'}</span>
    <span class="card-tags">
      ${price ? html`<b>${price}</b>` : nothing} <span>${ICO.cal} ${fmtDate(date)}</span>
      ${
        time
          ? html`<span>${ICO.clock} ${fmtTime(time)}${end && ` – ${fmtTime(end)}`}</span>`
          : nothing
      }
    </span>
    ${address ? html`<span class="card-line">${ICO.pin} ${streetOf(address)}</span>` : nothing}
  </article>`;
}
