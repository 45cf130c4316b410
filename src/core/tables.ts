/** Common jobs of each trade, in the order in which they are suggested. */
export const TRADE_SCOPES: Record<string, readonly string[]> = {};
export const EXP_GROUPS: Record<string, string> = {};
/** Dollars per work kilometre for the kilometre deduction. */
export const ATO_RATE = 0.88;
export function expGroup(category: string | undefined): string {
  return EXP_GROUPS[category ?? ''] ?? 'Other';
}
