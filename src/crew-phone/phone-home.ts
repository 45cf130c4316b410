/**
 * Where the member's kilometres start. Asked once, before the first trip, together with the vehicle and
 * its odometer. It's an address that they type: nothing on a crew phone reads where it is.
 */
import { toNumber } from '#core/numbers';
import type { Coordinates } from '#core/types';
import { geocodeAddress } from '#features/places/public-geocoder';
import { toast } from '#ui/message-bar';
import { control, element, html, paint, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { empPush } from './phone-outbox';
import { empId, empMe, empSetMe, phoneId } from './phone-store';
import { _empTripForm } from './phone-trip';

const SETUP = 'm-empsetup';
const HOME = 'm-emphome';
const TRIP_DELAY_MS = 220;
const EXAMPLE = 'e.g. 14 Wattle St, Bardon QLD 4065';

export function phoneHomeScreens(): TemplateResult {
  return html`${setupScreen()} ${homeScreen()}`;
}

function setupScreen(): TemplateResult {
  return screen({
    id: SETUP,
    title: 'Before your first trip',
    body: html`<p class="soft emp-lead">
        Two or three quick things, asked once. Your boss never sees where you are — this is only so
        your kilometres add up properly.
      </p>
      <label class="field">
        <span class="label">Where do you start from?</span>
        <input id="emp-home" autocomplete="off" placeholder=${EXAMPLE} />
        <span class="hint">Usually home. It’s the start and end of your day’s travel.</span>
      </label>
      <div class="panel" id="emp-veh-known">
        <h2>Your vehicle</h2>
        <p id="emp-veh-name"></p>
        <p class="soft">Assigned by your boss</p>
        <button type="button" class="link" @click=${empSetupOtherVehicle}>
          I’m in a different vehicle
        </button>
      </div>
      <div id="emp-veh-new">
        <label class="field">
          <span class="label">Vehicle nickname</span>
          <input id="emp-veh-nick" autocomplete="off" placeholder="e.g. My ute" />
        </label>
        <div class="field-row">
          <label class="field">
            <span class="label">Make</span>
            <input id="emp-veh-make" autocomplete="off" placeholder="e.g. Harrow" />
          </label>
          <label class="field">
            <span class="label">Rego</span>
            <input
              id="emp-veh-rego"
              autocomplete="off"
              autocapitalize="characters"
              placeholder="123ABC"
            />
          </label>
        </div>
      </div>
      <label class="field">
        <span class="label">Odometer right now (optional)</span>
        <input id="emp-odo" type="number" inputmode="numeric" min="0" placeholder="e.g. 148230" />
        <span class="hint">
          A logbook needs a starting reading. Skip it if you can’t see the dash — your boss can add
          it later.
        </span>
      </label>`,
    footer: html`<button type="button" class="btn gold" @click=${empSaveSetup}>Done</button>`,
  });
}

function homeScreen(): TemplateResult {
  return screen({
    id: HOME,
    title: 'Where you start from',
    body: html`<p class="soft emp-lead">
        The start and end of your day’s travel — usually home. Kestravon
        <strong>never tracks your location</strong>; this is a single address you type, and it’s
        only used to work out kilometres.
      </p>
      <label class="field">
        <span class="label">Address</span>
        <input id="emp-home2" autocomplete="off" placeholder=${EXAMPLE} />
      </label>`,
    footer: html`<button type="button" class="btn gold" @click=${empSaveHome}>Save</button>`,
  });
}

/**
 * The stored address is offered again, while the vehicle fields and the odometer start empty.
 * Which vehicle part is shown depends on whether the phone has a vehicle name.
 */
export function empOpenSetup(): void {
  const { homeAddr, vehicleName } = empMe();
  control('emp-home').value = homeAddr;
  for (const id of ['emp-veh-nick', 'emp-veh-make', 'emp-veh-rego', 'emp-odo']) {
    control(id).value = '';
  }
  paint('emp-veh-name', `Driving the ${vehicleName}?`);
  showNewVehicle(!vehicleName);
  openScreen(SETUP);
}

/**
 * One of the two parts is visible at a time. That is also the record of the choice: empSaveSetup
 * looks at whether the fields for a new vehicle are hidden.
 */
function showNewVehicle(on: boolean): void {
  element('emp-veh-known').hidden = on;
  element('emp-veh-new').hidden = !on;
}

/**
 * The assigned vehicle is let go at once and not only on Done, so an odometer reading saved
 * afterwards isn't booked to it.
 */
function empSetupOtherVehicle(): void {
  showNewVehicle(true);
  empSetMe({ vehicleId: '', vehicleName: '' });
}

function empSaveSetup(): void {
  const home = control('emp-home').value.trim();
  // An unchanged address is neither looked up nor sent again. An empty field keeps the stored one
  // here; clearing it is left to empSaveHome.
  if (home && home !== empMe().homeAddr) setHome(home);
  if (!element('emp-veh-new').hidden) proposeVehicle();
  const km = toNumber(control('emp-odo').value);
  const at = Date.now();
  // The reading is optional: zero or less sends nothing and doesn't hold up the rest.
  if (km > 0) {
    // Read afresh, after the steps that may have changed the vehicle. A vehicle that was only just
    // proposed has a name but no id from this phone.
    const { vehicleId } = empMe();
    void empPush('odometer.read', { km, vehicleId, at, who: empId() }, `odo_${at}`);
  }
  // Set whatever was filled in, as every question here may be left open.
  empSetMe({ setupDone: true });
  closeScreen(SETUP);
  // The trip form follows once the set-up screen has had a moment to close.
  setTimeout(_empTripForm, TRIP_DELAY_MS);
}

/** The owner's app makes the vehicle, and tells the phone which one it is. */
function proposeVehicle(): void {
  // The cast tells the compiler that three ids give three texts, which map alone doesn't promise.
  const [nickname, make, rego] = ['emp-veh-nick', 'emp-veh-make', 'emp-veh-rego'].map((id) =>
    control(id).value.trim(),
  ) as [string, string, string];
  // The first that isn't empty names the vehicle: without a nickname, "Harrow" and "123ABC" give
  // "Harrow". If all three are empty, no vehicle is proposed.
  const vehicleName = nickname || make || rego;
  if (!vehicleName) return;
  // The phone uses the name straight away, without waiting for the owner's app to answer.
  empSetMe({ vehicleName });
  const vehicle = { nickname, make, rego, year: '', model: '', who: empId() };
  void empPush('vehicle.added', vehicle, phoneId('veh'));
}

export function empOpenHome(): void {
  control('emp-home2').value = empMe().homeAddr;
  openScreen(HOME);
}

/**
 * Unlike the set-up, this looks up the address on each save, even an unchanged one, and takes an
 * empty field as the wish to clear it.
 */
function empSaveHome(): void {
  const home = control('emp-home2').value.trim();
  if (home) setHome(home);
  else empSetMe({ homeAddr: '' });
  empSetMe({ setupDone: true });
  closeScreen(HOME);
  toast(home ? 'Saved' : 'Cleared');
}

/**
 * The address is stored before the lookup starts, because _empSendHome compares the answer with
 * it. The coordinates go back to null so that those of the former home don't stand beside the new
 * address, and because null marks the place as still awaited.
 */
function setHome(address: string): void {
  empSetMe({ homeAddr: address, homeLat: null, homeLng: null });
  void geocodeAddress(address, (place) => _empSendHome(address, place));
}

/** Without a place the owner has the address at least. A late answer for a former one counts no more. */
export function _empSendHome(address: string, place: Coordinates | null): void {
  // If one address is typed and then a second, the answer for the first no longer matches and is
  // dropped. A latitude that is already there means the place was found, so a further answer for
  // the same address is dropped as well.
  const { homeAddr, homeLat } = empMe();
  if (homeAddr !== address || homeLat !== null) return;
  // Without a place both stay null, so a later answer for the same address can still get past the
  // check above and be sent.
  const { lat, lng } = place ?? { lat: null, lng: null };
  empSetMe({ homeLat: lat, homeLng: lng });
  void empPush('home.set', { addr: address, lat, lng, who: empId() }, phoneId('home'));
}
