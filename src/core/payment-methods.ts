import type { Payment } from './types';

/** In dollars: the payment provider takes no smaller card payments. */
export const LEAST_CARD_PAYMENT = 0.5;

const PAYMENT_LABELS: Record<string, string> = {
  cash: 'Cash',
  transfer: 'Bank transfer',
  bank: 'Bank transfer',
  tap: 'Card (tap)',
  card: 'Card',
  stripe: 'Card',
};

/** How the id of an entry begins that corrects a payment. */
export const CORRECTION = 'fix_';

/** Whether a customer paid it by card on the web. Nobody in the business has entered it, but a correction of it. */
export function isPaidOnline({ id, method }: Partial<Payment>): boolean {
  return method === 'stripe' && !id?.startsWith(CORRECTION);
}

/** Whether a card was charged for it, on the web or with a reader. */
export function isCharge(method: string | undefined): boolean {
  return PAYMENT_LABELS[method ?? '']?.startsWith('Card') ?? false;
}

/** How a payment was made, as documents and lists show it. */
export function paymentLabel(method: string | undefined): string {
  return PAYMENT_LABELS[method ?? ''] ?? 'Payment';
}
