/** The vehicles in the business settings. Each is stored by its own form, at once. */
import { freshId } from '#core/records';
import { dotted } from '#core/text';
import type { Vehicle } from '#core/types';
import { lists } from '#data/lists';
import { change, find, put, remove } from '#data/records';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { fillTexts, readTexts } from '#ui/form-texts';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { element, html, paint, repeat, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { _kmVehId, DEFAULT_VEHICLE_ID, makeOf, vehLabel } from './vehicles';

/** The fields of the form and the controls that hold them. */
const FIELDS = {
  nickname: 'v-nickname',
  year: 'v-year',
  make: 'v-make',
  model: 'v-model',
  rego: 'v-rego',
} as const;

type VehicleTexts = Record<keyof typeof FIELDS, string>;

/** The vehicle that the form was opened on, null for a new one, and what the form showed. */
let opened: { vehicle: Vehicle | null; texts: Partial<VehicleTexts> } = {
  vehicle: null,
  texts: {},
};

/**
 * Leaves the list's container empty; renderVehRows fills it, and can run only once this block is
 * on the page.
 */
export function vehicleBlock(): TemplateResult {
  return html`<div class="section-head"><h2>Vehicles</h2></div>
    <p class="soft">
      The ATO logbook is per-vehicle — one car, one logbook. With one vehicle nothing changes; add a
      second and each trip gets tagged, so every vehicle keeps its own logbook and odometer.
    </p>
    <div id="s-vehicles"></div>
    <button type="button" class="btn small" @click=${vehAdd}>+ Add vehicle</button>`;
}

export function vehicleScreen(): TemplateResult {
  // The ids come from FIELDS, which also drives filling and reading the form, so a field can't be
  // drawn under one id and read under another. Nickname is written out below because it alone has
  // a hint.
  const field = (name: keyof typeof FIELDS, label: string, example: string, mode = 'text') =>
    html`<label class="field">
      <span class="label">${label}</span>
      <input id=${FIELDS[name]} inputmode=${mode} autocomplete="off" placeholder=${example} />
    </label>`;
  return screen({
    id: 'm-veh',
    title: 'Add vehicle',
    titleId: 'v-title',
    actions: html`<button
      type="button"
      class="btn danger small"
      id="v-remove"
      @click=${vehFormRemove}
    >
      Remove
    </button>`,
    body: html`
      <label class="field">
        <span class="label">Nickname</span>
        <input id=${FIELDS.nickname} autocomplete="off" placeholder="e.g. The ute" />
        <span class="hint">What you call it. This is the name you’ll pick from on a trip.</span>
      </label>
      <div class="field-row">
        ${field('year', 'Year', '2018', 'numeric')} ${field('rego', 'Rego', '123ABC')}
      </div>
      <div class="field-row">
        ${field('make', 'Make', 'e.g. Harrow')} ${field('model', 'Model', 'e.g. Drover')}
      </div>
      <p class="hint">
        The ATO logbook is per-vehicle — one car, one logbook. Every trip you log gets tagged to the
        vehicle you drove.
      </p>
    `,
    footer: html`<button type="button" class="btn gold" @click=${saveVehForm}>
      Save vehicle
    </button>`,
  });
}

/**
 * Has to run again after the vehicles change. Rows are keyed by id, so a card stays with its
 * vehicle when others come or go.
 */
export function renderVehRows(): void {
  paint(
    's-vehicles',
    lists.vehicles.length
      ? html`<div class="cards">${repeat(lists.vehicles, ({ id }) => id, vehicleRow)}</div>`
      : html`<p class="soft">
          No vehicles added. With one vehicle nothing changes — add a second and every trip gets
          asked which one, so each keeps its own ATO logbook.
        </p>`,
  );
}

function vehicleRow(vehicle: Vehicle): TemplateResult {
  const { id, rego } = vehicle;
  // An empty rego passes through as empty instead of leaving a bare "Rego"; with no make either,
  // the card asks for the details.
  const detail = dotted(makeOf(vehicle), rego && `Rego ${rego}`);
  return html`<button type="button" class="card" @click=${() => openVehForm(id)}>
    <span class="card-title">${vehLabel(vehicle)}</span>
    <span class="card-line">${detail || 'Tap to fill in the details'}</span>
    <span class="card-side">${ICO.next}</span>
  </button>`;
}

export function vehAdd(): void {
  openForm(null);
}

export function openVehForm(vehicleId: string): void {
  // Looked up at the time of the tap: if the vehicle is gone by then, nothing opens.
  const vehicle = find('vehicles', vehicleId);
  if (vehicle) openForm(vehicle);
}

/**
 * Both modes share one screen: null means a new vehicle, which has nothing to remove.
 */
function openForm(vehicle: Vehicle | null): void {
  paint('v-title', vehicle ? vehLabel(vehicle) : 'Add vehicle');
  element('v-remove').hidden = !vehicle;
  fillTexts(FIELDS, vehicle ?? {});
  // Read back from the controls after filling them, not copied from the vehicle. Saving compares
  // the same kind of text, so a difference is something that was typed.
  opened = { vehicle, texts: readTexts(FIELDS) };
  openScreen('m-veh');
}

export function saveVehForm(): void {
  const texts = readTexts(FIELDS);
  // One filled field is enough, whichever it is; only a wholly empty form is turned away.
  if (!Object.values(texts).some(Boolean)) {
    toast("Give it a nickname at least — that's what you'll pick from");
    flashField(FIELDS.nickname);
    return;
  }
  const { vehicle } = opened;
  // Only what was typed is sent. If just the nickname was edited, the result is { nickname }, and
  // a rego changed on another device meanwhile isn't overwritten with the older text from this
  // form.
  const changed = Object.fromEntries(
    Object.entries(texts).filter(
      ([field, text]) => text !== opened.texts[field as keyof VehicleTexts],
    ),
  );
  if (!vehicle) put('vehicles', { id: newVehicleId(), ...texts });
  // Removed on another device meanwhile, it comes back.
  else if (!change('vehicles', vehicle.id, changed)) put('vehicles', { ...vehicle, ...texts });
  closeScreen('m-veh');
  toast('Vehicle saved');
}

/** The first vehicle owns the trips from before there were any. */
function newVehicleId(): string {
  // Trips and readings without a vehicle count for the default id, so the first vehicle must get
  // it. If that one was removed, the next vehicle added takes the id over again.
  return find('vehicles', DEFAULT_VEHICLE_ID) ? freshId('veh_') : DEFAULT_VEHICLE_ID;
}

export async function vehFormRemove(): Promise<void> {
  const { vehicle } = opened;
  // The form stays open if the removal is refused or called off; vehRemove has then told the
  // reason or asked the question itself.
  if (!vehicle || !(await vehRemove(vehicle))) return;
  closeScreen('m-veh');
  toast('Vehicle removed');
}

/** The tax office may ask for a logbook for five years: a vehicle that has one stays. */
async function vehRemove(vehicle: Vehicle): Promise<boolean> {
  const { id } = vehicle;
  // Trips of every kind count, planned ones too. A reading without a vehicle belongs to the
  // default one, so a single untagged reading is enough to keep that vehicle.
  const hasHistory =
    lists.kms.some((trip) => _kmVehId(trip) === id) ||
    lists.odo.some((reading) => (reading.vid || DEFAULT_VEHICLE_ID) === id);
  if (hasHistory) {
    toast(
      'This vehicle has logged trips — it stays for your ATO records. You can rename it instead.',
    );
    return false;
  }
  // Asked only after the history check, so nobody confirms a removal that is then refused.
  if (!(await ask(`Remove ${vehLabel(vehicle)}?`, { yes: 'Remove', danger: true }))) return false;
  remove('vehicles', id);
  return true;
}
