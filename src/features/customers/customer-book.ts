import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';

/** In the order in which the type selectors list them. */
export const CUSTOMER_TYPES = [
  'Real Estate Agency',
  'Strata Manager',
  'Body Corporate',
  'Residential',
  'Other',
] as const;

/** Case and accents don't matter, and Unit 9 comes before Unit 10. */
const NAME_ORDER = new Intl.Collator(undefined, { sensitivity: 'base', numeric: true });

/** All customers by name: the one order of every customer list in the app. */
export function custsSorted(): Customer[] {
  return lists.custs.toSorted((a, b) => NAME_ORDER.compare(a.name ?? '', b.name ?? ''));
}

/** How many jobs each customer has, by the customer's id. */
export function jobCounts(): ReadonlyMap<string, number> {
  const counts = new Map<string, number>();
  for (const { customerId } of lists.jobs) {
    if (customerId) counts.set(customerId, (counts.get(customerId) ?? 0) + 1);
  }
  return counts;
}

/**
 * Puts a customer into the hidden select of a form. It holds nobody else: the record picker, where
 * people choose from all, adds whom they choose.
 */
export function fillCustDD(selectId: string, selectedId?: string | null): void {
  const customer = find('custs', selectedId);
  document
    .getElementById(selectId)
    ?.replaceChildren(
      new Option('- Select customer -', ''),
      ...(customer ? [new Option(customer.name, customer.id, true, true)] : []),
    );
}
