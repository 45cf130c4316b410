import type { Doc } from '#core/types';
import { counter } from './doc-start';

/** Whether a customer may have a document under its number: it stays then, whoever else has the same. */
export function keepsNumber({ status, numberGiven }: Doc): boolean {
  return status !== 'draft' || Boolean(numberGiven);
}

/** The next free number of the same kind, for a draft that can't keep its own. */
export function numberAfter(number: string): string {
  const [prefix] = /^[A-Z]+(?=-\d+$)/.exec(number) ?? ['INV'];
  return `${prefix}-${counter(prefix)}`;
}
