import { notBuilt } from '#core/not-built';

export function renderSent(): void {
  notBuilt('renderSent');
}
