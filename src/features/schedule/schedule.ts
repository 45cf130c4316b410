import { notBuilt } from '#core/not-built';

export const timeline = {
  /** The next drawing resets the scroll position. */
  _tlScrollPending: true,
  /** When a swipe last moved a row: a tap within 400 ms of it is the finger lifting. */
  _tlSwipedAt: 0,
};

export function renderWeek(): void {
  notBuilt('renderWeek');
}

export function renderQuotePending(): void {
  notBuilt('renderQuotePending');
}

export function renderNeedsInvoicing(): void {
  notBuilt('renderNeedsInvoicing');
}
