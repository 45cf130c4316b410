import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { _clientNameCore, matchClientInText } from './customer-matching';

export interface CustomerPrefill {
  /** Set when somebody has matched the customer already. */
  customerId?: string | null;
  customerName?: string | null;
  /** The address that a forwarded e-mail came from. */
  senderEmail?: string;
}

/**
 * The saved customer that a new job or document is for: the one named by id, else by name, else by
 * the sender's address.
 */
export function matchPrefillCustomer(prefill: CustomerPrefill): Customer | null {
  const { customerId, customerName, senderEmail } = prefill;
  return (
    lists.custs.find(({ id }) => id === customerId) ??
    customerNamed(customerName?.trim().toLowerCase()) ??
    matchClientInText('', senderEmail)
  );
}

function customerNamed(name: string | undefined): Customer | undefined {
  if (!name) return undefined;
  const core = _clientNameCore(name);
  return (
    lists.custs.find((customer) => customer.name?.trim().toLowerCase() === name) ??
    lists.custs.find((customer) => {
      const other = _clientNameCore(customer.name);
      return core && other && (holdsWords(core, other) || holdsWords(other, core));
    })
  );
}

/** Whole words only: "Ann" is nobody in "Joanne Reed". */
function holdsWords(text: string, words: string): boolean {
  return ` ${text} `.includes(` ${words} `);
}
