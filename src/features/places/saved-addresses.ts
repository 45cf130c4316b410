import { notBuilt } from '#core/not-built';

export function savedAddressMigrate(): void {
  notBuilt('savedAddressMigrate');
}

export function openAddresses(): void {
  notBuilt('openAddresses');
}
