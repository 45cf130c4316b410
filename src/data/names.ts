import { find } from './records';

/** A customer's name, or null when no customer has the id. */
export function cName(customerId: string | null | undefined): string | null {
  return find('custs', customerId)?.name ?? null;
}

interface ForCustomer {
  customerId?: string | null;
  customerName?: string | null;
}

/** Whom a record is for: the name as it was typed, else the saved customer's, else ''. */
export function customerOf({ customerId, customerName }: ForCustomer): string {
  return customerName || cName(customerId) || '';
}
