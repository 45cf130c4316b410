import { notBuilt } from '#core/not-built';

export function renderDocs(): void {
  notBuilt('renderDocs');
}
