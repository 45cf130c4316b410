import { notBuilt } from '#core/not-built';

export function loadDemoMode(): void {
  notBuilt('loadDemoMode');
}
