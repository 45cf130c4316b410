/** The two tabs with the member's work: the days ahead, and everything that is open. */
import { addDays, fmtDate, fmtTime, todayStr } from '#core/days';
import { counted, dotted, streetOf } from '#core/text';
import { dayBandLabel, TL_FWD } from '#features/schedule/timeline-days';
import { doneButton, justSwiped, kmButton } from '#features/schedule/timeline-rows';
import { timerSessionMs } from '#features/timer/job-timer';
import { _timeOfDay, fmtDur } from '#features/timer/timer-texts';
import { ICO } from '#ui/icons';
import { html, nothing, type Paintable, repeat, type TemplateResult } from '#ui/paint';
import { emptyState, iconButton } from '#ui/parts';
import { _empJobLate, _empJobOnDay, _empSortJobs, stopsOfDay } from './phone-days';
import { empOpenJob } from './phone-job';
import { empNavTo, empOmwSms } from './phone-on-my-way';
import { empShow } from './phone-shell';
import { _empOutbox, empJobById, empJobs, empMe, type PhoneJob } from './phone-store';
import { empRunning, empStopTimer } from './phone-timer';
import { empOpenTrip, empTripHome } from './phone-trip';
import { isHomeTripTicked, isTripTicked } from './trip-ticks';

/** From today on, never a calendar week. */
const EMP_SCHED_DAYS = 7;
/**
 * 12 × 60 × 60 × 1000 = 43,200,000 ms. clock() adds its warning only above this, and the timer
 * runs on until somebody stops it.
 */
const OVERRUN_MS = 12 * 60 * 60 * 1000;

/**
 * One day and the open jobs on it. A job goes into the band of each day that _empJobOnDay accepts,
 * so it may stand in several.
 */
interface Band {
  day: string;
  jobs: readonly PhoneJob[];
}

/** The open jobs, by where they stand on a tab that shows that many days. */
function placeJobs(days: number): { late: PhoneJob[]; bands: Band[]; later: PhoneJob[] } {
  // Read once and used for all three parts, so that a midnight in between can't sort jobs by two
  // different days.
  const today = todayStr();
  // Sorted before it's divided: the filters below keep this order, so none of the parts needs
  // sorting again.
  const open = _empSortJobs(empJobs().filter(({ empState }) => empState !== 'done'));
  // Late jobs are taken out first. Otherwise one could stand under "Still open" and under a day as
  // well.
  const current = open.filter((job) => !_empJobLate(job, today));
  const bands = Array.from({ length: days }, (_, at) => addDays(today, at)).map((day) => ({
    day,
    jobs: current.filter((job) => _empJobOnDay(job, day, today)),
  }));
  // Days without jobs are dropped here. The later part begins where the bands end: with 7 days
  // they cover today + 0 to today + 6, and it starts at today + 7. Dates are compared as text, and
  // a job without one counts as '', which comes before any date, so it's never among the later
  // ones.
  return {
    late: open.filter((job) => _empJobLate(job, today)),
    bands: bands.filter(({ jobs }) => jobs.length > 0),
    later: current.filter(({ date = '' }) => date >= addDays(today, days)),
  };
}

/**
 * The button for the trip home belongs in today's band. That band disappears with its last open
 * job, because placeJobs leaves out what is done, so the button then stands on its own above the
 * other days.
 */
export function empRenderToday(): TemplateResult {
  const { name, boss } = empMe();
  const { late, bands, later } = placeJobs(EMP_SCHED_DAYS);
  const day = dotted(fmtDate(todayStr()), boss);
  return html`${head(name ? `G'day ${name}` : 'Schedule', day)} ${empRenderPending()} ${clock()}
    ${group('Still open', late)}
    ${bands.some(({ day }) => day === todayStr()) ? nothing : tripHome()}
    ${bands.map((band) => dayBand(band, band.day === todayStr() ? tripHome() : nothing))}
    ${
      late.length || bands.length
        ? nothing
        : emptyState(
            'cal',
            `Nothing on for you in the next ${EMP_SCHED_DAYS} days.`,
            'Your boss puts jobs here — they turn up on their own.',
          )
    }
    ${
      later.length
        ? html`<button type="button" class="btn quiet wide" @click=${() => empShow('jobs')}>
            + ${later.length} more booked after that — see My jobs
          </button>`
        : nothing
    } <button type="button" class="btn wide" @click=${() => empOpenTrip('')}>+ Log a trip</button>`;
}

export function empRenderJobs(): TemplateResult {
  // As far ahead as the owner's own Schedule reaches.
  const { late, bands, later } = placeJobs(TL_FWD + 1);
  // Counted from the jobs themselves and not from the groups, where a job that stands in several
  // bands would count more than once. The empty state below depends on this number too.
  const open = empJobs().filter(({ empState }) => empState !== 'done').length;
  return html`${head('My schedule', `${counted(open, 'job')} to do`)} ${group('Still open', late)}
  ${bands.map((band) => dayBand(band))} ${group('Further ahead', later)}
  ${open ? nothing : emptyState('job', 'Nothing assigned to you right now.')}`;
}

/**
 * The pages for messages and for the member's own details use this header as well, so a change
 * here shows on those too.
 */
export function head(title: string, line: string): TemplateResult {
  return html`<header class="emp-head">
    <h1>${title}</h1>
    <p class="soft">${line}</p>
  </header>`;
}

/**
 * Counts what is still stored in the outbox, so the number falls as events arrive or are given up.
 * For a member who was taken off the crew the events stay stored, and the text no longer promises
 * that they will be sent.
 */
function empRenderPending(): Paintable {
  const waiting = _empOutbox().length;
  if (!waiting) return nothing;
  const updates = counted(waiting, 'update');
  return html`<p class="notice orange" id="emp-pending" role="status">
    ${
      empMe().cutOff
        ? `${updates} that your boss didn't get`
        : `${updates} waiting for signal — they'll send themselves`
    }
  </p>`;
}

/** The session that runs, on whichever job: also on one that has left the phone. */
function clock(): Paintable {
  const session = empRunning();
  if (!session) return nothing;
  // The session may name no job, or one that can't be found. The empty object then leaves both
  // fields undefined, and the line below says "a job".
  const { type, address } = empJobById(session.jobId ?? '') ?? {};
  // Measured once, so that the time on show and the warning about 12 hours rest on the same value.
  const elapsed = timerSessionMs(session);
  return html`<section class="panel emp-clock">
    <h2>On the clock</h2>
    <p class="timer-total running"><b>${fmtDur(elapsed)}</b></p>
    <p>${type || address || 'a job'} · started ${_timeOfDay(session.start)}</p>
    ${
      elapsed > OVERRUN_MS
        ? html`<p class="notice orange">
            This has been running over 12 hours. If you knocked off, stop it and tell your boss —
            nothing gets guessed for you.
          </p>`
        : nothing
    }
    <button type="button" class="btn danger wide" @click=${() => empStopTimer(session.jobId)}>
      ■ Stop timer
    </button>
  </section>`;
}

/**
 * An empty group gives nothing at all, so no heading stands without jobs under it.
 */
function group(title: string, jobs: readonly PhoneJob[]): Paintable {
  if (!jobs.length) return nothing;
  return html`<section class="tl-day tl-whole">
    <h2 class="tl-band">${title}</h2>
    ${cards(jobs)}
  </section>`;
}

/**
 * What is passed as below follows the cards inside the same section; the Schedule tab uses it for
 * the trip home. The number of jobs goes to the stylesheet as --rows.
 */
function dayBand({ day, jobs }: Band, below: Paintable = nothing): TemplateResult {
  const today = todayStr();
  return html`<section class="tl-day" style="--rows: ${jobs.length}">
    <h2 class="tl-band ${day === today ? 'today' : ''}">${dayBandLabel(day, today)}</h2>
    ${cards(jobs)} ${below}
  </section>`;
}

function cards(jobs: readonly PhoneJob[]): Paintable {
  // Keyed by job id, so that a row's element moves along with its job when the order changes,
  // instead of being filled with another one.
  return html`${repeat(jobs, ({ id }) => id, _empJobCard)}`;
}

/** The owner's timeline row without the price: the same swipe marks it done. */
function _empJobCard(job: PhoneJob): TemplateResult {
  const { id, time, duration, type, address, date, empState } = job;
  const today = todayStr();
  // Two states are enough: the rows come from placeJobs, which has already left out the jobs that
  // are done.
  const isOnWay = empState === 'onway';
  return html`<div class="tlr" data-id=${id}>
    <div class="tl-in">
      <div class="tl-time"><b>${fmtTime(time) || '—'}</b><span>${duration}</span></div>
      <div class="tl-text">
        <button type="button" class="cover tl-name" @click=${() => empCardOpen(id)}>
          ${type || 'Job'}
        </button>
        <span class="tl-where">${streetOf(address) || 'No address'}</span>
        ${date && date !== today ? html`<span class="soft">${fmtDate(date)}</span>` : nothing}
        <span class="tl-state">
          <i class="dot ${isOnWay ? 'green' : 'orange'}"></i>${isOnWay ? 'On the way' : 'To do'}
        </span>
      </div>
      ${doneButton(id)}
      <div class="tl-acts">
        ${iconButton('sms', 'On my way text', () => empOmwSms(id), 'quiet tl-ico')}
        ${
          address
            ? html`${kmButton(isTripTicked(id), () => empOpenTrip(id))}
              ${iconButton('nav', 'Navigate', () => empNavTo(address), 'quiet tl-ico')}`
            : nothing
        }
      </div>
    </div>
  </div>`;
}

function empCardOpen(jobId: string): void {
  // A swipe across the row can end in a click on its name. Without this check, marking a job as
  // done could open it too.
  if (!justSwiped()) empOpenJob(jobId);
}

/** Also once the day's last job is done: that's when somebody drives home. */
function tripHome(): Paintable {
  // Needs both a home address and at least one stop today; without either there's no button. Once
  // the trip is logged only the label changes, and a tap still calls empTripHome.
  if (!empMe().homeAddr || !stopsOfDay(todayStr()).length) return nothing;
  return html`<button type="button" class="btn quiet small" @click=${empTripHome}>
    ${isHomeTripTicked() ? '✓ Trip home logged' : html`${ICO.home} Log trip home`}
  </button>`;
}
