/** Sessions entered or corrected by hand. */
import { DAY_MS, todayStr } from '#core/days';
import { changedFields, freshId } from '#core/records';
import type { TimeEntry } from '#core/types';
import { change, find, put } from '#data/records';
import { crewById, crewLabel } from '#features/crew/crew-roster';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { timerDeleteSession } from './job-timer';
import { endAfter } from './timer-overrun';
import { _hhmm, _timeDay } from './timer-texts';

const FIELDS = {
  date: 'tmr-date',
  start: 'tmr-start',
  finish: 'tmr-finish',
  note: 'tmr-note',
} as const;

type Fields = Record<keyof typeof FIELDS, string>;

let _timerEditJobId = '';
let _timerEditId: string | null = null;
/** A session that runs may be saved without its end, unless that is what was asked for. */
let needsFinish = false;
/** What the controls held when the form opened. */
let openedWith: Partial<Fields> = {};

export function timerFormModal(): TemplateResult {
  return modal({
    id: 'm-tmr-edit',
    title: 'Add time',
    z: 400,
    body: html`
      <label class="field">
        <span class="label">Date</span><input id="tmr-date" type="date" />
      </label>
      <div class="field-row">
        <label class="field">
          <span class="label">Started</span><input id="tmr-start" type="time" />
        </label>
        <label class="field">
          <span class="label">Finished</span><input id="tmr-finish" type="time" />
        </label>
      </div>
      <p class="hint timer-hint">
        Finishing after midnight is fine — a finish time before the start rolls to the next day.
      </p>
      <label class="field">
        <span class="label">Note (optional)</span>
        <input id="tmr-note" autocomplete="off" placeholder="e.g. second visit, waiting on parts" />
      </label>
    `,
    footer: html`
      <button type="button" class="btn danger" id="tmr-delete" @click=${deleteSession}>
        Delete
      </button>
      <button type="button" class="btn" @click=${() => closeM('m-tmr-edit')}>Cancel</button>
      <button type="button" class="btn gold" @click=${saveTimerSession}>Save</button>
    `,
  });
}

export function openTimerAdd(jobId: string): void {
  openForm(jobId, null, { date: find('jobs', jobId)?.date || todayStr() });
}

export function openTimerEdit(sessionId: string): void {
  const session = find('timeEntries', sessionId);
  if (!session) return;
  openForm(session.jobId ?? '', sessionId, textsOf(session));
}

/**
 * Asks when a crew member's work ended whose timer was left running, and proposes when their phone was
 * last heard of.
 */
export function openTimerEnd({ id, start, who }: TimeEntry): void {
  openTimerEdit(id);
  needsFinish = true;
  paint('m-tmr-edit-title', `When did ${crewLabel(who)} finish?`);
  const lastHeard = crewById(who)?.lastSeen ?? 0;
  const length = lastHeard - Date.parse(start ?? '');
  const proposed = _hhmm(new Date(lastHeard).toISOString());
  // The form holds less than a day, and the minute of the start would make a whole one of it.
  const isPossible = length > 0 && length < DAY_MS && proposed !== _hhmm(start);
  if (isPossible) control(FIELDS.finish).value = proposed;
}

function openForm(jobId: string, sessionId: string | null, shown: Partial<Fields>): void {
  _timerEditJobId = jobId;
  _timerEditId = sessionId;
  needsFinish = !sessionId;
  paint('m-tmr-edit-title', sessionId ? 'Edit time' : 'Add time');
  element('tmr-delete').hidden = !sessionId;
  fillTexts(FIELDS, shown);
  openedWith = readTexts(FIELDS);
  openM('m-tmr-edit');
}

function saveTimerSession(): void {
  const fields = readTexts(FIELDS);
  const { date, start, finish } = fields;
  if (!date || !start) {
    refuse('Date and start time are required', date ? FIELDS.start : FIELDS.date);
    return;
  }
  if (needsFinish && !finish) {
    refuse('Add the finish time too', FIELDS.finish);
    return;
  }
  const isNew = !_timerEditId;
  const session = find('timeEntries', _timerEditId);
  if (session) change('timeEntries', session.id, corrections(session, fields));
  if (isNew) {
    put('timeEntries', {
      id: freshId('tm_'),
      jobId: _timerEditJobId,
      ...sessionOf(fields),
      who: '',
    });
  }
  closeM('m-tmr-edit');
  toast(session || isNew ? 'Time saved' : 'This time entry has been deleted');
}

/**
 * Only what the person has changed: somebody else may have ended the session since the form opened, and it
 * may be longer than the day that the form shows.
 */
function corrections(session: TimeEntry, fields: Fields): Partial<TimeEntry> {
  const shown = textsOf(session);
  const texts = { ...shown, ...changedFields(openedWith, fields) };
  const changed = changedFields(sessionOf(shown), sessionOf(texts));
  // The start keeps its seconds, and the new end goes by them.
  if (!changed.end || changed.start) return changed;
  return { ...changed, end: endAfter(session.start ?? '', texts.finish) };
}

function textsOf({ start, end, note = '' }: TimeEntry): Fields {
  return { date: _timeDay(start), start: _hhmm(start), finish: _hhmm(end), note };
}

function sessionOf({ date, start, finish, note }: Fields): Partial<TimeEntry> {
  // As an import may have left it.
  if (!date || !start) return {};
  const began = new Date(`${date}T${start}`).toISOString();
  return { start: began, end: finish ? endAfter(began, finish) : null, note };
}

function refuse(reason: string, field: string): void {
  toast(reason);
  flashField(field);
}

async function deleteSession(): Promise<void> {
  if (_timerEditId && (await timerDeleteSession(_timerEditId))) closeM('m-tmr-edit');
}
