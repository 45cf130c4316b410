import { notBuilt } from '#core/not-built';

export function openSettings(): void {
  notBuilt('openSettings');
}

export function openSetSection(id: string): void {
  notBuilt('openSetSection');
  void id;
}

export function settingsScreenAllowed(id: string): boolean {
  notBuilt('settingsScreenAllowed');
  void id;
  return true;
}
