import { notBuilt } from '#core/not-built';

export function ensureDefaultVehicle(): void {
  notBuilt('ensureDefaultVehicle');
}
