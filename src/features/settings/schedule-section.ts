/** The Schedule section of the settings: the hours in which new jobs are suggested. */
import type { WorkDay } from '#core/types';
import { SLOT_DEF_END, SLOT_DEF_START, workDay } from '#features/slots/slot-hours';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, html, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen } from '#ui/screens';
import { _businessSettingsDenied } from './settings-access';
import { _sc, _sv, saveChanges, settingsHead } from './settings-section';

/**
 * The position is the number of the day, Sunday being 0 as in Date.getDay. It goes into the
 * control ids, the calls of workDay and the keys of workHours, so the order must not change.
 */
const DAYS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday'];

export function scheduleSection(): TemplateResult {
  return screen({
    id: 'm-set-schedule',
    title: 'Schedule',
    body: html`${settingsHead('Normal Working Hours', 'schedule')}
      <p class="settings-intro">
        Smart Scheduling recommends times inside these hours. You can still deliberately book
        outside them after a warning.
      </p>
      <div class="cards">${DAYS.map(dayCard)}</div>`,
    footer: html`<button type="button" class="btn gold" @click=${saveSetSchedule}>
      ✓ Save Working Hours
    </button>`,
  });
}

/**
 * Gets its two arguments from DAYS.map: the name and the position, which ends the three ids.
 */
function dayCard(name: string, day: number): TemplateResult {
  return html`<fieldset class="panel work-day" aria-label=${name}>
    <label class="switch">
      <input type="checkbox" id="s-day-${day}" @change=${() => toggleWorkHourDay(day)} />
      <span>${name}</span>
    </label>
    <div class="field-row">
      <label class="field">
        <span class="label">Start</span><input type="time" id="s-start-${day}" />
      </label>
      <label class="field">
        <span class="label">Finish</span><input type="time" id="s-end-${day}" />
      </label>
    </div>
  </fieldset>`;
}

export function renderWorkHoursSettings(): void {
  for (const day of DAYS.keys()) {
    const { enabled, start, end } = workDay(day);
    control(`s-day-${day}`).checked = enabled;
    control(`s-start-${day}`).value = start;
    control(`s-end-${day}`).value = end;
    // Reads the box set above, so it has to come after it; no change event fires when code sets a
    // box.
    toggleWorkHourDay(day);
  }
}

/**
 * A disabled input keeps its time, so the hours of a day off are still saved and are there again
 * when the day is switched on.
 */
function toggleWorkHourDay(day: number): void {
  const off = !_sc(`s-day-${day}`);
  control(`s-start-${day}`).disabled = off;
  control(`s-end-${day}`).disabled = off;
}

/**
 * Goes through the whole week before storing any of it: the first day with wrong hours ends the
 * save, and the stored hours stay as they were.
 */
function saveSetSchedule(): void {
  if (_businessSettingsDenied()) return;
  const workHours: Record<string, WorkDay> = {};
  for (const [day, name] of DAYS.entries()) {
    const enabled = _sc(`s-day-${day}`);
    // An emptied time falls back to the default, so each stored day has both a start and a finish.
    const start = _sv(`s-start-${day}`) || SLOT_DEF_START;
    const end = _sv(`s-end-${day}`) || SLOT_DEF_END;
    // Times such as “07:30” have leading zeros, so comparing them as text follows the clock. 07:00
    // to 15:30 passes; equal times are refused, and so is 22:00 to 06:00, since a day cannot run
    // past midnight. Days off are not checked.
    if (enabled && end <= start) {
      toast(`${name} finish must be after its start`);
      flashField(`s-end-${day}`);
      return;
    }
    workHours[day] = { enabled, start, end };
  }
  saveChanges({ workHours });
  closeScreen('m-set-schedule');
  toast('Working hours saved ✓');
}
