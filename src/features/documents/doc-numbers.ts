import type { Doc } from '#core/types';
import { lists } from '#data/lists';

/** The digits of the next free document number: 'QT' or 'INV' stands in front of them. */
export function counter(prefix: string): string {
  const given = new RegExp(`^${prefix}-(\\d+)$`);
  let highest = 0;
  for (const { number } of lists.docs) {
    const [, digits] = given.exec(String(number)) ?? [];
    if (digits) highest = Math.max(highest, Number(digits));
  }
  return String(highest + 1).padStart(3, '0');
}

/** Whether a customer may have a document under its number: it stays then, whoever else has the same. */
export function keepsNumber({ status, numberGiven }: Doc): boolean {
  return status !== 'draft' || Boolean(numberGiven);
}

/** The next free number of the same kind, for a draft that can't keep its own. */
export function numberAfter(number: string): string {
  const [prefix] = /^[A-Z]+(?=-\d+$)/.exec(number) ?? ['INV'];
  return `${prefix}-${counter(prefix)}`;
}
