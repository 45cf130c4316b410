import type { Customer, Doc } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { isMailAddress } from '#services/mail';

/** The saved customer whom a document is for, also when it knows only the name. */
export function savedCustomer({ customerId, customerName }: Doc): Customer | undefined {
  const name = String(customerName ?? '').toLowerCase();
  return (
    find('custs', customerId) ??
    (name
      ? lists.custs.find((customer) => String(customer.name ?? '').toLowerCase() === name)
      : undefined)
  );
}

/**
 * Where a document goes by e-mail; '' when no address is known. An address that somebody chose for
 * the document holds; one that was only filled in follows the saved customer. A name alone comes
 * last: it may be a namesake's.
 */
export function recipientOf(doc: Doc): string {
  const saved = find('custs', doc.customerId)?.email;
  const own = doc.custEmail;
  const choices = doc.custEmailTyped ? [own, saved] : [saved, own];
  return [...choices, savedCustomer(doc)?.email].find(isMailAddress)?.trim() ?? '';
}
