import { notBuilt } from '#core/not-built';

export function pollStripePayments(): void {
  notBuilt('pollStripePayments');
}
