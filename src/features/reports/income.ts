import { notBuilt } from '#core/not-built';

export function renderIncome(): void {
  notBuilt('renderIncome');
}
