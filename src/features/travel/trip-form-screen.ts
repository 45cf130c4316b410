/** The fixed part of the trip form. Rows marked `log` or `plan` show in that mode only. */
import {
  openTripSlotPicker,
  syncTripWhenBtn,
  toggleTripWhenManual,
} from '#features/slots/trip-when';
import { SERIES_FREQUENCIES } from '#features/jobs/job-series';
import { control, element, html, type TemplateResult } from '#ui/paint';
import { pickField, screen } from '#ui/parts';
import { syncScheduledTripOrigin } from './planned-origin';
import { calcKmAuto, forgetCalculation } from './trip-calculation';
import { delKm, saveKm } from './trip-save';
import { openTripVehiclePicker, syncKmVehBtn } from './trip-vehicle';

/** How often planned trips repeat, in the words of their form. */
const REPEATS: Partial<Record<string, string>> = {
  7: 'Weekly',
  14: 'Fortnightly',
  21: 'Every 3 weeks',
  28: 'Every 4 weeks',
  monthly: 'Monthly',
};

/**
 * Both modes of the form are in the page at once: rows for logging and rows for planning are told
 * apart by `data-mode`, and `_kmFormMode` in trip-form.ts hides those of the other mode. The title
 * and the Delete button are likewise set again on each opening, so what stands here is only a
 * starting state. The ids are the contract with trip-form.ts, which finds its inputs by them.
 */
export function tripScreen(): TemplateResult {
  return screen({
    id: 'm-km',
    title: 'Log Trip',
    titleId: 'k-title',
    actions: html`<button type="button" class="btn danger small" id="k-del" @click=${delKm}>
      Delete
    </button>`,
    body: html`${whenBlock()} ${wayBlock()} ${kindBlock()} ${repeatBlock()} ${odometerBlock()}`,
    footer: html`<button type="button" class="btn gold" @click=${saveKm}>Save Trip</button>`,
  });
}

/**
 * The date is shared by both modes, so its label has no `data-mode`, while the time and the length
 * belong to planning. `k-duration` starts without options, and `fillLengths` puts them in on each
 * opening. The change listener sits on the wrapper because change events bubble: one handler
 * serves the date, the time and the length.
 */
function whenBlock(): TemplateResult {
  return html`<div data-mode="plan">
      ${pickField({ id: 'k-when', label: 'When', icon: 'cal', open: openTripSlotPicker })}
      <button type="button" class="link" id="k-when-toggle" @click=${toggleTripWhenManual}></button>
    </div>
    <div id="k-when-manual" @change=${syncTripWhenBtn}>
      <div class="field-row">
        <label class="field">
          <span class="label">Date</span><input id="k-date" type="date" />
        </label>
        <label class="field" data-mode="plan">
          <span class="label">Time</span><input id="k-time" type="time" />
        </label>
      </div>
      <div data-mode="plan">
        <label class="field">
          <span class="label">How long?</span
          ><select id="k-duration"></select>
          <span class="hint">
            A future time puts this on your schedule; a past time logs it straight to your KM log.
          </span>
        </label>
      </div>
    </div>`;
}

/**
 * "To", the purpose and the return switch serve both modes; a typed "From" and the kilometres are
 * for logging, and a planned trip shows its origin in `k-origin` instead. Typing in either address
 * calls `forgetCalculation`. Values that are set from code fire no input event, so `openTripForm`
 * has to call `resetCalculation` itself.
 */
function wayBlock(): TemplateResult {
  return html`<label class="field" data-mode="log">
      <span class="label">From</span>
      <input
        id="k-from"
        autocomplete="off"
        placeholder="e.g. 12 Smith St, Bayside"
        @input=${forgetCalculation}
      />
    </label>
    <div class="field" data-mode="plan">
      <span class="label">Starting from</span>
      <div id="k-origin" class="panel" role="status"></div>
    </div>
    <label class="field">
      <span class="label">To</span>
      <input
        id="k-to"
        autocomplete="off"
        placeholder="e.g. Harbour Timber, Northcote"
        @input=${forgetCalculation}
      />
    </label>
    <label class="field">
      <span class="label">Purpose</span>
      <input id="k-purpose" autocomplete="off" placeholder="e.g. Materials pickup" />
    </label>
    <div class="field">
      <span class="label" id="k-return-label">Return trip?</span>
      <label class="switch">
        <input type="checkbox" id="k-return" aria-describedby="k-return-label" />
        <span>Both ways — return to starting point</span>
      </label>
    </div>
    <div class="field" data-mode="log">
      <label class="label" for="k-km">Kilometres</label>
      <div class="field-button">
        <input
          id="k-km"
          type="number"
          inputmode="decimal"
          min="0"
          step="0.1"
          placeholder="e.g. 24"
          aria-describedby="k-km-status"
        />
        <button type="button" class="btn" id="k-calc" @click=${calcKmAuto}>Calculate</button>
      </div>
      <span class="hint" id="k-km-status" role="status"></span>
    </div>`;
}

/**
 * The hidden select `k-veh` takes the change event, and the visible field in front of it opens the
 * picker. Of the trip types, `tripFormNow` reads anything but `personal` as work.
 */
function kindBlock(): TemplateResult {
  // Both syncs hang on the change event, which a browser doesn't fire when a select's value is set
  // from code. Code that sets `k-veh` has to dispatch the event or run them itself.
  const onVehicle = () => {
    syncKmVehBtn();
    syncScheduledTripOrigin();
  };
  return html`<div id="k-veh-row">
      ${pickField({ id: 'k-vehicle', label: 'Vehicle', icon: 'car', open: openTripVehiclePicker })}
      <select id="k-veh" hidden @change=${onVehicle}></select>
    </div>
    <label class="field">
      <span class="label">Trip type</span>
      <select id="k-type">
        <option value="work">Work</option>
        <option value="personal">Personal</option>
      </select>
    </label>`;
}

/**
 * The option values come from `SERIES_FREQUENCIES` and are saved as they are; `REPEATS` changes
 * just the wording. The value 14 reads "Fortnightly", and a value without an entry there keeps the
 * label of the list.
 */
function repeatBlock(): TemplateResult {
  return html`<div data-mode="plan">
    <label class="tick">
      <input type="checkbox" id="k-recur" @change=${kmRecurToggle} /><span>Repeats</span>
    </label>
    <label class="field" id="k-recur-options">
      <span class="label">How often?</span>
      <select id="k-freq">
        ${SERIES_FREQUENCIES.map(
          ([value, label]) => html`<option value=${value}>${REPEATS[value] ?? label}</option>`,
        )}
      </select>
      <span class="hint">Drops onto your schedule each time — no re-entering it.</span>
    </label>
  </div>`;
}

function odometerBlock(): TemplateResult {
  // The id has to be one of those in `TEXTS` of trip-form.ts, or the reading is neither filled in
  // nor read back.
  const reading = (id: string, label: string, example: string) =>
    html`<label class="field">
      <span class="label">${label}</span>
      <input id=${id} type="number" inputmode="numeric" min="0" step="1" placeholder=${example} />
    </label>`;
  return html`<div data-mode="log">
    <div class="field-row">
      ${reading('k-odo-start', 'Odometer before', 'e.g. 45230')}
      ${reading('k-odo-end', 'Odometer after', 'e.g. 45278')}
    </div>
    <p class="hint">
      For your ATO logbook. Optional, but recommended — recorded per trip and kept for 5 years.
    </p>
  </div>`;
}

/**
 * Runs on the tick's change event and again from `openTripForm`, since setting `checked` from code
 * fires no event. Hiding the frequency leaves its value in place; that does no harm, because
 * `plannedFields` ignores it while the tick is off.
 */
export function kmRecurToggle(): void {
  element('k-recur-options').hidden = !control('k-recur').checked;
}
