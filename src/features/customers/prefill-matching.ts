import { folded } from '#core/text';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { _clientNameCore, matchClientInText } from './customer-matching';

export interface CustomerPrefill {
  /** Set when somebody has matched the customer already. */
  customerId?: string | null;
  customerName?: string | null;
  /** The address that a forwarded e-mail came from. */
  senderEmail?: string;
  custEmail?: string;
}

/**
 * The saved customer that a new job or document is for: the one named by id, else by name, else by
 * the sender's address.
 */
export function matchPrefillCustomer(prefill: CustomerPrefill): Customer | null {
  const { customerId, customerName, senderEmail, custEmail } = prefill;
  return (
    find('custs', customerId) ??
    customerNamed(folded(customerName), folded(senderEmail || custEmail)) ??
    matchClientInText('', senderEmail)
  );
}

function customerNamed(name: string, address: string): Customer | undefined {
  if (!name) return undefined;
  const same = lists.custs.find((customer) => folded(customer.name) === name);
  const core = _clientNameCore(name);
  if (same || !core) return same;

  const named = lists.custs
    .map((customer) => ({ customer, other: _clientNameCore(customer.name) }))
    .filter(({ customer, other }) => !isNamesake(core, other, address, folded(customer.email)));
  // The whole name first, then the longest part: a branch of an agency isn't the agency itself.
  const parts = named.filter(({ other }) => other && holdsWords(core, other));
  const [closest] = parts.toSorted((a, b) => b.other.length - a.other.length);
  return (closest ?? named.find(({ other }) => holdsWords(other, core)))?.customer;
}

/** "Jo Nguyen" isn't the saved "Jo" whose mail goes elsewhere: they share one word. */
function isNamesake(name: string, other: string, address: string, known: string): boolean {
  const [shared] = name.length < other.length ? [name] : [other];
  return !shared.includes(' ') && address !== '' && known !== '' && address !== known;
}

/** Whole words only: "Ann" is nobody in "Joanne Reed". */
function holdsWords(text: string, words: string): boolean {
  return ` ${text} `.includes(` ${words} `);
}
