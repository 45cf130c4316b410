/**
 * The member's own time. A session ends when it's stopped on this phone, and nothing else ever ends,
 * shortens or guesses one: its length follows from when it began, also after an empty battery.
 */
import { fmtDate } from '#core/days';
import type { TimeEntry } from '#core/types';
import { timerSessionMs } from '#features/timer/job-timer';
import { timerButton } from '#features/timer/timer-block';
import { _timeDay, _timeOfDay, fmtDur } from '#features/timer/timer-texts';
import { toast } from '#ui/message-bar';
import { html, nothing, repeat, type TemplateResult } from '#ui/paint';
import { empPush } from './phone-outbox';
import { _empSave, EMP_K, empId, empJobById, empTimes, phoneId } from './phone-store';

/**
 * Looks back from the end of the list, where new sessions are appended, for one with a start and
 * no end. The missing end is the whole mark of a running session; no separate flag is kept that
 * could disagree with the list.
 */
export function empRunning(): TimeEntry | null {
  return empTimes().findLast(({ start, end }) => start && !end) ?? null;
}

function empRunningFor(jobId: string): TimeEntry | null {
  const running = empRunning();
  return running?.jobId === jobId ? running : null;
}

function sessionsOf(jobId: string): TimeEntry[] {
  return empTimes().filter((session) => session.jobId === jobId);
}

export function empJobMs(jobId: string): number {
  return sessionsOf(jobId).reduce((sum, session) => sum + timerSessionMs(session), 0);
}

export function empToggleTimer(jobId: string): void {
  if (empRunningFor(jobId)) empStopTimer(jobId);
  else empStartTimer(jobId);
}

/** One runs at a time: whoever starts on another job has stopped on the one before. */
export function empStartTimer(jobId: string): void {
  // A second press on the same job keeps the session and its start: begun at 08:00 and pressed
  // again at 10:00, it still counts from 08:00.
  if (empRunningFor(jobId)) return;
  // This must come before the new session is appended. Called without a job, empStopTimer ends
  // whichever session is found running, and afterwards that would be the new one. It stays quiet
  // because the message below tells of both changes.
  const before = empStopTimer('', true);
  const start = new Date().toISOString();
  const session = { id: phoneId('et'), jobId, start, end: null, who: empId(), note: '' };
  // The list is read afresh, since the stop above may just have rewritten it; an older copy would
  // bring back the session without its end.
  _empSave(EMP_K.times, [...empTimes(), session]);
  const { id: sessionId, who } = session;
  void empPush('time.started', { sessionId, jobId, who, at: start }, `ts_${sessionId}`);
  if (before) {
    // The earlier job may have left the phone's list while its timer ran, so the message falls
    // back from type to address to a general wording.
    const { type, address } = empJobById(before.jobId ?? '') ?? {};
    toast(`Timer moved here — ${type || address || 'the other job'} stopped`);
  } else {
    toast('Timer started');
  }
}

/** Ends the session that runs: on this job, or without one on whichever. */
export function empStopTimer(jobId = '', quiet = false): TimeEntry | null {
  // Given a job, it leaves a timer on another job alone and returns null.
  const running = jobId ? empRunningFor(jobId) : empRunning();
  if (!running) return null;
  const at = new Date().toISOString();
  const ended = { ...running, end: at };
  _empSave(
    EMP_K.times,
    empTimes().map((session) => (session.id === running.id ? ended : session)),
  );
  const { id: sessionId, who = '' } = running;
  // Measured on the ended copy, so that the length agrees with the end that is sent: 08:00 to
  // 10:00 gives 7,200,000 ms. The prefixes ts_ and te_ keep the start and the stop of one session
  // apart as two events.
  const ms = timerSessionMs(ended);
  void empPush(
    'time.stopped',
    { sessionId, jobId: running.jobId ?? '', who, at, ms },
    `te_${sessionId}`,
  );
  if (!quiet) toast(`Timer stopped — ${fmtDur(ms)} on this job`);
  return ended;
}

export function empTimerBlock(jobId: string): TemplateResult {
  const sessions = sessionsOf(jobId);
  const isRunning = empRunningFor(jobId) !== null;
  return html`<div class="section-head"><h2>Your time on this job</h2></div>
    ${
      sessions.length
        ? html`<p class="timer-total ${isRunning ? 'running' : ''}">
            <b>${fmtDur(empJobMs(jobId))}</b>
            ${isRunning ? html`<span class="badge gold">RUNNING</span>` : nothing}
          </p>`
        : html`<p class="soft">Nothing recorded yet.</p>`
    }
    <ul class="timer-sessions">
      ${repeat(sessions, ({ id }) => id, sessionRow)}
    </ul>
    ${timerButton(isRunning, () => empToggleTimer(jobId))}`;
}

function sessionRow(session: TimeEntry): TemplateResult {
  const { start, end } = session;
  const times = `${_timeOfDay(start)} → ${end ? _timeOfDay(end) : 'running'}`;
  return html`<li class="timer-session">
    <b>${fmtDate(_timeDay(start))}</b>
    <span class="soft">${times}</span>
    <span class="timer-length ${end ? '' : 'running'}">${fmtDur(timerSessionMs(session))}</span>
  </li>`;
}
