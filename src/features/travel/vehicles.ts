/** The logbook is kept for each vehicle. With one vehicle or none nobody is ever asked which. */
import { dotted, spaced } from '#core/text';
import type { Trip, Vehicle } from '#core/types';
import { lists } from '#data/lists';
import { find, seed } from '#data/records';
import { uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';

/** Whose trips and readings name no vehicle: they're from before there were any. */
export const DEFAULT_VEHICLE_ID = 'v1';

const LAST_VEHICLE_KEY = 'quorvel_last_vehicle';

export function vehById(id: string | null | undefined): Vehicle | null {
  return find('vehicles', id) ?? null;
}

export function _multiVehicle(): boolean {
  return lists.vehicles.length > 1;
}

export function _kmVehId(trip: Trip): string {
  return trip.vehicleId || DEFAULT_VEHICLE_ID;
}

export function vehLabel(vehicle: Vehicle | null | undefined): string {
  if (!vehicle) return 'Vehicle 1';
  return vehicle.nickname || makeOf(vehicle) || vehicle.rego || 'Vehicle';
}

export function vehLabelForId(id: string | null | undefined): string {
  return vehLabel(vehById(id));
}

/** The line below the label: what that doesn't say yet. */
export function vehDetail(vehicle: Vehicle | null | undefined): string {
  if (!vehicle) return '';
  const { nickname, rego } = vehicle;
  return dotted(nickname && makeOf(vehicle), rego && `Rego ${rego}`);
}

/** '2018 Make Model' */
export function makeOf({ year, make, model }: Vehicle): string {
  return spaced(year, make, model);
}

/** The vehicle that this device's last trip was in: trips that ask nothing are in it, too. */
export function _activeVehicleId(): string {
  const last = vehById(readText(uidKey(LAST_VEHICLE_KEY)));
  return (last ?? lists.vehicles[0])?.id ?? DEFAULT_VEHICLE_ID;
}

export function setActiveVehicle(id: string): void {
  if (id) writeText(uidKey(LAST_VEHICLE_KEY), id);
}

/** Gives the history from before there were vehicles one that it belongs to. */
export function ensureDefaultVehicle(): void {
  if (lists.vehicles.length || !(lists.kms.length || lists.odo.length)) return;
  seed('vehicles', {
    id: DEFAULT_VEHICLE_ID,
    nickname: 'Vehicle 1',
    year: '',
    make: '',
    model: '',
    rego: '',
  });
}
