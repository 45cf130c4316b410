/** The vehicle of the trip in the form: asked for only where there are several. */
import { lists } from '#data/lists';
import { _rpSetSelect, _rpSyncBtn } from '#features/records/record-picker';
import { control, element, html, paint } from '#ui/paint';
import { chooseVehicle } from './vehicle-picker';
import { _activeVehicleId, _multiVehicle, vehById, vehDetail, vehLabel } from './vehicles';

/** Shows the row with a vehicle chosen, or hides it. */
export function updateTripVehRow(vehicleId?: string): void {
  // Only hides the row: the select below is filled either way, so its value is right whenever the
  // row is shown.
  element('k-veh-row').hidden = !_multiVehicle();
  fillVehSelect('k-veh', vehicleId);
  syncKmVehBtn();
}

function fillVehSelect(selectId: string, vehicleId?: string): void {
  const options = lists.vehicles.map(
    (vehicle) => html`<option value=${vehicle.id}>${vehLabel(vehicle)}</option>`,
  );
  paint(selectId, html`${options}`);
  // Set after the options are painted, since a select can't take a value that it has no option
  // for. A missing or unknown id falls back to the active vehicle.
  control(selectId).value = vehById(vehicleId)?.id ?? _activeVehicleId();
}

/**
 * Takes the vehicle from the select, which holds the choice; the button only shows it. Call it
 * after the select has changed.
 */
export function syncKmVehBtn(): void {
  const vehicle = vehById(control('k-veh').value);
  _rpSyncBtn(
    'k-vehicle-btn',
    'k-vehicle-main',
    'k-vehicle-sub',
    vehicle ? vehLabel(vehicle) : 'Pick a vehicle',
    vehicle ? vehDetail(vehicle) || 'Tap to change' : 'Which one did you drive?',
    vehicle !== null,
  );
}

export function _tripFormVehicleId(): string {
  // With a single vehicle the hidden select is ignored, and a choice that no longer exists falls
  // back to the active vehicle too.
  const chosen = _multiVehicle() && vehById(control('k-veh').value);
  return chosen ? chosen.id : _activeVehicleId();
}

export function openTripVehiclePicker(): void {
  chooseVehicle(
    'Vehicle',
    'Which vehicle was this trip in?',
    (id) => _rpSetSelect('k-veh', id),
    control('k-veh').value,
  );
}
