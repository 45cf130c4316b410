import type { Customer, Doc } from '#core/types';
import { lists } from '#data/lists';

/** The saved customer whom a document is for, also when it knows only the name. */
export function savedCustomer({ customerId, customerName }: Doc): Customer | undefined {
  const name = customerName?.toLowerCase();
  return (
    lists.custs.find(({ id }) => id === customerId) ??
    (name ? lists.custs.find((customer) => customer.name?.toLowerCase() === name) : undefined)
  );
}

/**
 * Where a document goes by e-mail; '' when no address is known. A name alone comes last: it may be
 * a namesake's.
 */
export function recipientOf(doc: Doc): string {
  const customer = lists.custs.find(({ id }) => id === doc.customerId);
  return customer?.email || doc.custEmail || savedCustomer(doc)?.email || '';
}
