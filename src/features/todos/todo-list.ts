import { notBuilt } from '#core/not-built';

/** The count of open to-dos on the top bar's button. */
export function renderTodoBadge(): void {
  notBuilt('renderTodoBadge');
}
