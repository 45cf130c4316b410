/** The leading number of whatever was typed or stored; 0 when there is none. */
export function toNumber(value: unknown): number {
  const number = typeof value === 'number' ? value : parseFloat(String(value ?? ''));
  return Number.isFinite(number) ? number : 0;
}

/** Rounds dollars to whole cents, half a cent away from zero. */
export function toCents(amount: number): number {
  // 1.005 is stored a hair below itself: the millionth of a cent keeps it at half a cent.
  const cents = Math.round(Math.abs(amount) * 100 + 1e-6);
  return amount < 0 && cents > 0 ? -cents / 100 : cents / 100;
}
