import type { Customer, Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { isMailAddress } from '#services/mail';

/** What a job or a document says of whom its mail goes to. */
type Addressed = Partial<
  Pick<Doc | Job, 'customerId' | 'customerName' | 'custEmail' | 'custEmailTyped'>
>;

/** The saved customer whom a document is for, also when it knows only the name. */
export function savedCustomer({ customerId, customerName }: Addressed): Customer | undefined {
  const name = String(customerName ?? '').toLowerCase();
  return (
    find('custs', customerId) ??
    (name
      ? lists.custs.find((customer) => String(customer.name ?? '').toLowerCase() === name)
      : undefined)
  );
}

/** Whom a document is made out to: a saved customer by the name that they have now. */
export function billedName({ customerId, customerName }: Doc): string {
  return find('custs', customerId)?.name || customerName || '';
}

/**
 * Where a job's or document's mail goes; '' when no address is known. An address that somebody chose for
 * it holds; one that was only filled in follows the saved customer. A name alone comes
 * last: it may be a namesake's.
 */
export function recipientOf(record: Addressed): string {
  return addressesOf(record).find(isMailAddress)?.trim() ?? '';
}

/** The same for a form: one that was mistyped is put right there. */
export function shownAddress(record: Addressed): string {
  return recipientOf(record) || (addressesOf(record).find(Boolean) ?? '');
}

function addressesOf(record: Addressed): readonly (string | undefined)[] {
  const saved = find('custs', record.customerId)?.email;
  const own = record.custEmail;
  const choices = record.custEmailTyped ? [own, saved] : [saved, own];
  return [...choices, savedCustomer(record)?.email];
}

/**
 * Whether somebody chose the address that a form holds by now. `shown` is what the form opened with. One
 * that came with the saved customer goes on following them.
 */
export function isChosenAddress({ custEmail, customerId }: Addressed, shown: Addressed): boolean {
  if (custEmail === (shown.custEmail ?? '')) return Boolean(shown.custEmailTyped);
  return isMailAddress(custEmail) && custEmail !== find('custs', customerId)?.email;
}
