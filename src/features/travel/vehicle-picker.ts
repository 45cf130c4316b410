/** Lets somebody choose one of several vehicles. */
import { counted } from '#core/text';
import { lists } from '#data/lists';
import {
  _rpNorm,
  openRecordPicker,
  type PickerRow,
  type RecordPickerOptions,
} from '#features/records/record-picker';
import { isBooked } from './trips';
import { _activeVehicleId, _kmVehId, vehDetail, vehLabel } from './vehicles';

/**
 * Built afresh each time the picker opens, so the counts and the badge follow the lists. The
 * search text joins all the naming fields, which lets a rego find a vehicle that is titled by its
 * nickname.
 */
export function _vehPickerItems(): PickerRow[] {
  const active = _activeVehicleId();
  return lists.vehicles.map((vehicle) => {
    const { id, nickname, year, make, model, rego } = vehicle;
    return {
      id,
      title: vehLabel(vehicle),
      sub: vehDetail(vehicle),
      meta: tripCount(id),
      badge: id === active ? 'Last used' : '',
      search: _rpNorm([nickname, year, make, model, rego].join(' ')),
    };
  });
}

function tripCount(vehicleId: string): string {
  // Compares through _kmVehId and not the trip's own field, as the check before removing a vehicle
  // does. Planned trips are left out, because the row says "logged".
  const count = lists.kms.filter((trip) => _kmVehId(trip) === vehicleId && !isBooked(trip)).length;
  return count ? `${counted(count, 'trip')} logged` : 'No trips yet';
}

export function chooseVehicle(
  title: string,
  what: string,
  done: (vehicleId: string) => void,
  current = _activeVehicleId(),
): void {
  // An empty title becomes 'Vehicle'.
  openRecordPicker({
    title: title || 'Vehicle',
    what,
    searchPlaceholder: 'Search nickname, rego, make…',
    groups: [{ label: 'Your vehicles', items: _vehPickerItems() }],
    current,
    emptyText: 'No vehicles yet — add one in Settings.',
    // An empty id is dropped, so done runs only with a vehicle that was picked.
    onPick: (id) => id && done(id),
  } satisfies RecordPickerOptions);
}
