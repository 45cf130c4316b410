import { notBuilt } from '#core/not-built';

export function renderClients(): void {
  notBuilt('renderClients');
}
