/** "Time on this job" on the job's screen. */
import { durToMins, fmtDate } from '#core/days';
import { isFinished } from '#core/job-statuses';
import type { Job, TimeEntry } from '#core/types';
import { find } from '#data/records';
import { isLeftRunning } from '#features/crew/crew-timers';
import { html, nothing, type Paintable, repeat, type TemplateResult } from '#ui/paint';
import {
  jobSessions,
  jobTimeMs,
  runningTimerFor,
  timerEnabled,
  timerSessionMs,
  toggleJobTimer,
} from './job-timer';
import { openTimerAdd, openTimerEdit, openTimerEnd, timerFormModal } from './timer-form';
import { timerOverrunModal } from './timer-overrun';
import { _timeDay, _timeOfDay, fmtDur } from './timer-texts';

/** Nobody books to the minute. */
const WORTH_A_LINE_MS = 5 * 60_000;

export function timerModals(): TemplateResult {
  return html`${timerFormModal()}${timerOverrunModal()}`;
}

/** While timers are off only what a crew member's phone has left running, and nobody else can end. */
export function timerJobBlockHTML(jobId: string): Paintable {
  const job = find('jobs', jobId);
  if (!job) return nothing;
  const sessions = jobSessions(jobId);
  if (!timerEnabled()) return leftRunning(sessions.filter(isLeftRunning));
  const isRunning = !!runningTimerFor(jobId);
  return html`<div class="section-head">
      <h2>Time on this job</h2>
      <button type="button" class="btn small" @click=${() => openTimerAdd(jobId)}>
        + Add time
      </button>
    </div>
    ${sessions.length ? total(job, isRunning) : html`<p class="soft">No time logged yet.</p>`}
    <ul class="timer-sessions">
      ${repeat(sessions, ({ id }) => id, sessionRow)}
    </ul>
    ${timerButton(isRunning, () => toggleJobTimer(jobId))}`;
}

function leftRunning(sessions: readonly TimeEntry[]): Paintable {
  if (!sessions.length) return nothing;
  return html`<div class="section-head"><h2>Time on this job</h2></div>
    <p class="soft">A timer was left running. Tap it to say when the work ended.</p>
    <ul class="timer-sessions">
      ${repeat(sessions, ({ id }) => id, sessionRow)}
    </ul>`;
}

/** Two buttons, not one that changes: the second half of a double click would undo the first. */
export function timerButton(isRunning: boolean, toggle: () => void): TemplateResult {
  return isRunning
    ? html`<button type="button" class="btn wide danger" @click=${toggle}>■ Stop timer</button>`
    : html`<button type="button" class="btn wide" @click=${toggle}>▶ Start timer</button>`;
}

function total(job: Job, isRunning: boolean): TemplateResult {
  const time = jobTimeMs(job.id);
  return html`<p class="timer-total ${isRunning ? 'running' : ''}">
      <b>${fmtDur(time)}</b>
      ${isRunning ? html`<span class="badge gold">RUNNING</span>` : nothing}
      ${durToMins(job.duration) ? html`<span class="soft">booked ${job.duration}</span>` : nothing}
    </p>
    ${isRunning ? nothing : againstBooked(job, time)}`;
}

/** How a finished job compares with what was booked for it. */
export function againstBooked({ duration, status }: Job, time: number): Paintable {
  const booked = durToMins(duration) * 60_000;
  const over = time - booked;
  if (!booked || !isFinished({ status }) || Math.abs(over) < WORTH_A_LINE_MS) return nothing;
  return over > 0
    ? html`<p class="notice orange">Ran ${fmtDur(over)} over what you booked</p>`
    : html`<p class="notice green">Came in ${fmtDur(-over)} under what you booked</p>`;
}

function sessionRow(session: TimeEntry): TemplateResult {
  const { id, start, end, note } = session;
  const open = () => (isLeftRunning(session) ? openTimerEnd(session) : openTimerEdit(id));
  const span = `${_timeOfDay(start)} → ${end ? _timeOfDay(end) : 'running'}`;
  return html`<li>
    <button type="button" class="timer-session" @click=${open}>
      <b>${fmtDate(_timeDay(start))}</b>
      <span class="soft">${note ? `${span} · ${note}` : span}</span>
      <span class="timer-length ${end ? '' : 'running'}">${fmtDur(timerSessionMs(session))}</span>
    </button>
  </li>`;
}
