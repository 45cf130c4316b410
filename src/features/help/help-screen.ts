import { notBuilt } from '#core/not-built';

export function openHelp(): void {
  notBuilt('openHelp');
}
