import { notBuilt } from '#core/not-built';
import type { Coordinates } from '#core/types';

export function savedAddressMigrate(): void {
  notBuilt('savedAddressMigrate');
}

export function openAddresses(): void {
  notBuilt('openAddresses');
}

/** Keeps the place of an address in the address book, or refreshes it there. */
export function _saStore(address: string, coords: Coordinates): void {
  notBuilt('_saStore');
  void [address, coords];
}
