/**
 * How long work on a job took. Sessions hold when they began and ended and nothing counts in between,
 * so a closed app or an empty battery costs no time.
 */
import { isFinished, pastStatuses } from '#core/job-statuses';
import { freshId } from '#core/records';
import type { TimeEntry } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { amend, change, find, put, remove } from '#data/records';
import { maySave } from '#data/roles';
import { setSetting } from '#data/settings-store';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { _timerJobName, fmtDur } from './timer-texts';

/** A session that runs for longer was most likely forgotten. */
const TIMER_OVERRUN_MS = 12 * 60 * 60 * 1000;
const TICK_MS = 30_000;

export const timerHooks = {
  /** Time has passed on a session that runs. */
  ticked: (): void => {},
};

let _timerTickT: ReturnType<typeof setInterval> | undefined;

export function timerEnabled(): boolean {
  return BIZ.timerEnabled && maySave('timeEntries');
}

/** The business's own session; crew members end theirs on their phones. */
export function runningTimer(): TimeEntry | undefined {
  return lists.timeEntries.findLast(isRunning);
}

/** Two devices may have started one each before they heard of each other, on two jobs or on one. */
export function runningTimerFor(jobId: string): TimeEntry | undefined {
  return jobSessions(jobId).find(isRunning);
}

function isRunning({ start, end, who }: TimeEntry): boolean {
  return !!start && !end && !who;
}

export function timerSessionMs({ start, end }: TimeEntry, now = Date.now()): number {
  const length = (end ? Date.parse(end) : now) - Date.parse(start ?? '');
  return Math.max(0, length || 0);
}

/**
 * The sessions of a job, the crew's too, in the order in which they began. A timer that was started
 * twice counts from its first start.
 */
export function jobSessions(jobId: string): TimeEntry[] {
  const sessions = lists.timeEntries.filter((session) => session.jobId === jobId).sort(byStart);
  const running = sessions.find(isRunning);
  return sessions.filter((session) => session === running || !isRunning(session));
}

function byStart(one: TimeEntry, other: TimeEntry): number {
  return Date.parse(one.start ?? '') - Date.parse(other.start ?? '') || 0;
}

export function jobTimeMs(jobId: string): number {
  return jobSessions(jobId).reduce((sum, session) => sum + timerSessionMs(session), 0);
}

export function hasOverrun(session: TimeEntry): boolean {
  return timerSessionMs(session) > TIMER_OVERRUN_MS;
}

export function timerOverrun(): TimeEntry | undefined {
  const running = runningTimer();
  return running && hasOverrun(running) ? running : undefined;
}

/** Starts a session, and ends the one on another job; answers the one that runs on this job. */
export function timerStart(jobId: string, silent = false): TimeEntry | undefined {
  if (!timerEnabled()) return undefined;
  if (!find('jobs', jobId)) {
    toast('Job not found');
    return undefined;
  }
  const running = runningTimerFor(jobId);
  if (running) return running;

  const before = timerStop(undefined, true);
  for (const other of lists.timeEntries.filter(isRunning)) timerStop(other.jobId, true);
  const id = freshId('tm_');
  put('timeEntries', {
    id,
    jobId,
    start: new Date().toISOString(),
    end: null,
    who: '',
    note: '',
  });
  const from = before && (_timerJobName(before.jobId) || 'the other job');
  const moved = `Timer moved to this job — ${from} stopped at ${before && fmtDur(timerSessionMs(before))}`;
  if (!silent) toast(before ? moved : 'Timer started');
  return find('timeEntries', id);
}

/** Ends the running session: of whichever job, or only when it's this one's. */
export function timerStop(jobId?: string, silent = false): TimeEntry | undefined {
  const timed = jobId ?? runningTimer()?.jobId ?? '';
  const running = runningTimerFor(timed);
  const ended = change('timeEntries', running?.id, { end: new Date().toISOString() });
  const again = lists.timeEntries.filter((other) => other.jobId === timed && isRunning(other));
  if (again.length) remove('timeEntries', ...again.map(({ id }) => id));
  if (ended && !silent) toast(`Timer stopped — ${fmtDur(timerSessionMs(ended))} on this job`);
  return ended;
}

export function toggleJobTimer(jobId: string): void {
  if (!timerEnabled()) return;
  if (runningTimerFor(jobId)) timerStop(jobId);
  else timerStart(jobId);
}

/**
 * The job is done. This also ends a session that was left running when timers were switched off. One that
 * this login may not end ends on the device of somebody who may, at the same time.
 */
export function timerStopForJob(jobId: string): TimeEntry | undefined {
  return maySave('timeEntries') ? timerStop(jobId) : undefined;
}

/**
 * A job can be done on one device while its timer runs on another that hears of it later. Time that the
 * job has from both devices counts once.
 */
export function endTimersOfDoneJobs(): void {
  if (!maySave('timeEntries')) return;
  for (const { id, jobId = '', start = '' } of lists.timeEntries.filter(isRunning).sort(byStart)) {
    const doneAt = doneTimes(jobId).find((time) => time >= start);
    if (!doneAt) continue;
    // People say when work ended to the minute: what begins in that minute follows it.
    const counted = jobSessions(jobId).find(
      ({ who, end }) => !who && end && end.slice(0, 16) > start.slice(0, 16),
    );
    const countedFrom = counted?.start ?? doneAt;
    if (countedFrom <= start) remove('timeEntries', id);
    else amend('timeEntries', id, { end: countedFrom < doneAt ? countedFrom : doneAt });
  }
}

/** When a job that is over was done: it may have been opened again in between. */
function doneTimes(jobId: string): string[] {
  const job = find('jobs', jobId);
  if (!job || !isFinished(job)) return [];
  const again = pastStatuses(job).filter(({ status }) => status === 'done');
  return [job.doneAt ?? '', ...again.map(({ t }) => new Date(t).toISOString())];
}

export async function timerDeleteSession(id: string, silent = false): Promise<boolean> {
  if (!silent && !(await ask('Delete this time entry?', { yes: 'Delete', danger: true }))) {
    return false;
  }
  remove('timeEntries', id);
  toast('Time entry deleted');
  return true;
}

/** Brings the lengths on show up to date. */
export function timerTick(): void {
  if (lists.timeEntries.some(({ start, end }) => start && !end)) timerHooks.ticked();
}

/** Keeps them so, while timers are on. */
export function timerTickStart(): void {
  clearInterval(_timerTickT);
  if (!timerEnabled()) return;
  _timerTickT = setInterval(timerTick, TICK_MS);
  timerTick();
}

/** The switch of the Business settings; a session that runs goes on. */
export function onTimerEnabledToggle(on: boolean): void {
  setSetting({ timerEnabled: on });
  timerTickStart();
}
