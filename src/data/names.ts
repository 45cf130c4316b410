import { lists } from './lists';

/** A customer's name, or null when no customer has the id. */
export function cName(customerId: string | null | undefined): string | null {
  return lists.custs.find((customer) => customer.id === customerId)?.name ?? null;
}
