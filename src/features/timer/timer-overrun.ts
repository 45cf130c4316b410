/** Asks about a timer that was most likely forgotten. */
import { addDays, fmtDate } from '#core/days';
import type { TimeEntry } from '#core/types';
import { _isDemoMode } from '#data/mode';
import { change, find } from '#data/records';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { timerDeleteSession, timerEnabled, timerOverrun, timerSessionMs } from './job-timer';
import { _timeDay, _timeOfDay, _timerJobName, fmtDur } from './timer-texts';

/** Who answered "Still going" isn't asked again before the next start of the app. */
let _timerOverrunSeen = '';
let _timerFixId = '';

export function timerOverrunModal(): TemplateResult {
  return modal({
    id: 'm-tmr-overrun',
    title: 'Timer still running',
    z: 400,
    body: html`
      <div id="tmr-overrun-what"></div>
      <label class="field">
        <span class="label">What time did you knock off?</span>
        <input id="tmr-overrun-end" type="time" />
        <span class="hint">Still on the tools? Leave it running — nothing is lost either way.</span>
      </label>
    `,
    footer: html`
      <button type="button" class="btn danger" @click=${timerOverrunDiscard}>Delete</button>
      <button type="button" class="btn" @click=${timerOverrunKeepRunning}>Still going</button>
      <button type="button" class="btn gold" @click=${timerOverrunSetEnd}>Save</button>
    `,
  });
}

export function checkTimerOverrun(): void {
  if (!timerEnabled() || _isDemoMode) return;
  const session = timerOverrun();
  if (!session || session.id === _timerOverrunSeen) return;
  _timerOverrunSeen = session.id;
  openTimerOverrun(session);
}

function openTimerOverrun({ id, jobId, start }: TimeEntry): void {
  _timerFixId = id;
  paint(
    'tmr-overrun-what',
    html`<p><b>${_timerJobName(jobId) || 'a job'}</b></p>
      <p class="soft">Running since ${_timeOfDay(start)} on ${fmtDate(_timeDay(start))}</p>`,
  );
  control('tmr-overrun-end').value = '';
  openM('m-tmr-overrun');
}

/** Somebody else may have ended it before this device woke up. */
export function refreshTimerOverrun(): void {
  const session = find('timeEntries', _timerFixId);
  if (!session || session.end) closeM('m-tmr-overrun');
}

function timerOverrunSetEnd(): void {
  const session = find('timeEntries', _timerFixId);
  const time = control('tmr-overrun-end').value;
  if (session && !/^\d\d:\d\d$/.test(time)) {
    toast('Pick the time you knocked off');
    flashField('tmr-overrun-end');
    return;
  }
  closeM('m-tmr-overrun');
  if (!session) return;
  const end = endAfter(session.start ?? '', time);
  const fixed = change('timeEntries', session.id, { end });
  if (fixed) toast(`Fixed — ${fmtDur(timerSessionMs(fixed))} logged`);
}

/**
 * The first moment after the start at which the clock shows this time, as a timestamp: as late in its minute
 * as the start, or 9am to 2pm would be a minute less than five hours.
 */
export function endAfter(start: string, time: string): string {
  const began = Date.parse(start);
  const momentOn = (day: string) => Date.parse(`${day}T${time}`) + (began % 60_000);
  const day = _timeDay(start);
  const end = momentOn(day) > began ? momentOn(day) : momentOn(addDays(day, 1));
  return new Date(end).toISOString();
}

function timerOverrunKeepRunning(): void {
  closeM('m-tmr-overrun');
  toast('Left running — stop it when you knock off');
}

async function timerOverrunDiscard(): Promise<void> {
  const question = 'Delete this timer session? The time won’t be recorded.';
  if (!(await ask(question, { yes: 'Delete', danger: true }))) return;
  await timerDeleteSession(_timerFixId, true);
  closeM('m-tmr-overrun');
}
