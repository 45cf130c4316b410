/**
 * The rows of the timeline. A row of class tlr can be swiped: it carries its record's id. The card
 * in it opens the record; its small buttons never do.
 */
import { fmtTime, jobEnd } from '#core/days';
import { isClosed } from '#core/job-statuses';
import { streetOf } from '#core/text';
import type { Doc, Job, Trip } from '#core/types';
import { customerOf } from '#data/names';
import { maySave } from '#data/roles';
import { crewLabel } from '#features/crew/crew-roster';
import { viewVisit } from '#features/documents/visit-viewer';
import { viewJob } from '#features/jobs/job-detail';
import { editScheduledTrip } from '#features/travel/trip-form';
import { logKmFromCard, logKmFromVisit } from '#features/travel/trip-logging';
import { isJobKmTicked, isVisitKmTicked, kmLogged } from '#features/travel/trips';
import { ICO, type IconName } from '#ui/icons';
import { html, nothing, type TemplateResult } from '#ui/paint';
import { iconButton } from '#ui/parts';
import { statusDot, statusLabel } from '#ui/status-look';
import { navJob, navTrip, navVisit, omwSms, omwSmsVisit } from './on-my-way';
import { isOpenEnded, jobPrice } from './job-look';
import { swipeDone } from './swipe-done';
import { swipe } from './swipe-gesture';
import { tlEndAt } from './timeline-days';

/** A tap so soon after a swipe is the finger lifting. */
const LIFTING_MS = 400;

/**
 * Work of several days gets a row on each of its days, so the row carries its day as well as the
 * job's id: the KM tick and the KM log are for that day alone. The scrolling code also finds rows
 * by class tlr and data-day, and jumpToDate compares data-day as text, so both must stay on the
 * outer element. Without an address there is nowhere to drive, and the KM and Navigate buttons are
 * left out.
 */
export function tlRow(job: Job, day: string): TemplateResult {
  const { id, status, time, address, type, seriesId, assignedTo } = job;
  const price = jobPrice(job);
  return html`<div
    class="tlr ${status === 'done' ? 'done' : ''} ${isOpenEnded(job) ? 'ongoing' : ''}"
    data-id=${id}
    data-day=${day}
  >
    <div class="tl-in">
      ${when(fmtTime(time) || '—', fmtTime(jobEnd(job)), job.duration)}
      <div class="tl-text">
        <button type="button" class="cover tl-name" @click=${() => tlOpen(id)}>
          ${customerOf(job) || '-'} ${seriesId ? ICO.recur : nothing}
        </button>
        ${type ? html`<span class="tl-what">${type}</span>` : nothing}
        ${assignedTo ? html`<span class="tl-who">${crewLabel(assignedTo)}</span>` : nothing}
        <span class="tl-where">
          ${streetOf(address)} ${price ? html`<b>${price}</b>` : nothing}
        </span>
        <span class="tl-state">
          <i class="dot ${statusDot(status)}"></i>${statusLabel(status)}
        </span>
      </div>
      ${isClosed(job) ? nothing : doneButton(id)}
      <div class="tl-acts">
        ${action('sms', 'On my way text', () => omwSms(id))}
        ${
          address && kmLogged()
            ? kmButton(isJobKmTicked(job, day), () => logKmFromCard(id, day))
            : nothing
        }
        ${address ? action('nav', 'Navigate', () => navJob(id)) : nothing}
      </div>
    </div>
  </div>`;
}

/** A site visit ends when its quote is sent, never by a swipe: its row has no id to swipe. */
export function tlVisitRow(visit: Doc, day: string): TemplateResult {
  // A visit without a length counts as 60 minutes: one at 08:00 shows '→ 9:00am'. Without a time
  // the word 'Visit' stands in its place and no finish is shown. As the row isn't of class tlr,
  // jumpToDate passes over it too.
  const { id, visitTime, visitDuration, siteAddress } = visit;
  return html`<div class="tl-visit">
    <div class="tl-in">
      ${when(fmtTime(visitTime) || 'Visit', tlEndAt(visitTime, visitDuration, 60))}
      <div class="tl-text">
        <button type="button" class="cover tl-name" @click=${() => viewVisit(id)}>
          ${customerOf(visit) || 'Quote visit'}
        </button>
        <span class="tl-what">◉ Quote visit — tap to price</span>
        <span class="tl-where">${streetOf(siteAddress)}</span>
      </div>
      <div class="tl-acts">
        ${action('sms', 'On my way text', () => omwSmsVisit(id))}
        ${
          siteAddress && kmLogged()
            ? kmButton(isVisitKmTicked(id, day), () => logKmFromVisit(id))
            : nothing
        }
        ${siteAddress ? action('nav', 'Navigate', () => navVisit(id)) : nothing}
      </div>
    </div>
  </div>`;
}

/**
 * Who may not save trips gets the same row without its controls: no class tlr, so no swipe, a
 * plain name in place of the button, and no Done. Navigate stays, as it changes nothing in the
 * trip.
 */
export function tlTripRow(trip: Trip, day: string): TemplateResult {
  const { id, time, duration, purpose, seriesId } = trip;
  // The full address comes first and the short one fills in. With neither, the row reads 'Trip'
  // and has no Navigate button.
  const destination = trip.toFull || trip.to;
  const name = html`${streetOf(destination) || 'Trip'} ${seriesId ? ICO.recur : nothing}`;
  const isEditor = maySave('kms');
  // A trip without a length counts as 30 minutes, so one at 08:00 shows '→ 8:30am'.
  return html`<div class="tl-trip ${isEditor ? 'tlr' : ''}" data-id=${id} data-day=${day}>
    <div class="tl-in">
      ${when(fmtTime(time) || 'Trip', tlEndAt(time, duration, 30))}
      <div class="tl-text">
        ${
          isEditor
            ? html`<button type="button" class="cover tl-name" @click=${() => openTripEdit(id)}>
                ${name}
              </button>`
            : html`<span class="tl-name">${name}</span>`
        }
        <span class="tl-what">
          ${ICO.car}
          ${trip.tripType === 'personal' ? 'Personal trip' : 'Trip'}${purpose ? ` — ${purpose}` : ''}
        </span>
        <span class="tl-where">
          ${streetOf(trip.fromFull || trip.from) || 'Home'} → ${streetOf(destination) || 'Trip'}
        </span>
      </div>
      ${isEditor ? doneButton(id) : nothing}
      <div class="tl-acts">
        ${destination ? action('nav', 'Navigate', () => navTrip(id)) : nothing}
      </div>
    </div>
  </div>`;
}

/**
 * The way into a job from its row. A swipe ends with the finger on this same button, and without
 * the check each swipe could open the job as well.
 */
export function tlOpen(jobId: string): void {
  if (!justSwiped()) viewJob(jobId);
}

/**
 * The same guard as in tlOpen, for the rows of trips.
 */
function openTripEdit(tripId: string): void {
  if (!justSwiped()) editScheduledTrip(tripId);
}

/**
 * Compares the clock with the moment kept in the shared swipe state. A tap 300 ms after a swipe is
 * dropped; at 400 ms it counts again.
 */
export function justSwiped(): boolean {
  return Date.now() - swipe._tlSwipedAt < LIFTING_MS;
}

/**
 * A finish time wins over the length. The length is printed as it was entered, and only where no
 * finish could be worked out, as for a job without a start.
 */
function when(start: string, end: string, length = ''): TemplateResult {
  return html`<div class="tl-time">
    <b>${start}</b>${end ? html`<span>→ ${end}</span>` : html`<span>${length}</span>`}
  </div>`;
}

/** For mouse and keyboard, which can't swipe. */
export function doneButton(id: string): TemplateResult {
  // Calls the function directly with the id of a job or a trip, without asking justSwiped.
  return html`<button
    type="button"
    class="tl-ico tl-done"
    title="Done"
    aria-label="Done"
    @click=${() => swipeDone(id)}
  >
    ${ICO.check}
  </button>`;
}

function action(icon: IconName, name: string, press: () => void): TemplateResult {
  return iconButton(icon, name, press, 'quiet tl-ico');
}

/** On timeline rows and on job cards. */
export function kmButton(ticked: boolean, log: () => void): TemplateResult {
  // The tick changes the look and the words, not the press: a ticked button still calls log, so
  // what a second press does is up to the caller's function.
  return html`<button
    type="button"
    class="tl-km ${ticked ? 'ticked' : ''}"
    title="Log KM"
    @click=${log}
  >
    ${ticked ? 'KM ✓' : '+KM'}
  </button>`;
}
