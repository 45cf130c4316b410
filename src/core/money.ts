import type { Doc } from './types';

export function docTotal(doc: Doc): number {
  void doc;
  return 0;
}

export function docGstTotal(doc: Doc): number {
  void doc;
  return 0;
}

/** Whether an amount paid settles a total: half a cent short still does. */
export function isSettled(paid: number, total: number): boolean {
  return paid >= total - 0.005;
}
