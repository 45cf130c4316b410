import type { Customer } from '#core/types';
import { indexed } from '#data/indexed';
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

const ALL = 'all';

const byName = indexed(
  'custs',
  () => ALL,
  (a, b) => NAME_ORDER.compare(a.name ?? '', b.name ?? ''),
);

const jobsByCustomer = indexed('jobs', ({ customerId }) => customerId || undefined);

/** All customers by name: the one order of every customer list in the app. */
export function custsSorted(): readonly Customer[] {
  return byName().get(ALL) ?? [];
}

export function jobCount(customerId: string): number {
  return jobsByCustomer().get(customerId)?.length ?? 0;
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
