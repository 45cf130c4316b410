import { folded } from '#core/text';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { _clientNameCore, isSameHouse, matchClientInText } from './customer-matching';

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
    _clientByNameLoose(customerName ?? '', senderEmail || custEmail || '') ??
    matchClientInText('', senderEmail, customerName ?? '')
  );
}

/**
 * The saved customer that a name means: the whole name first, then the longest part of it, since a
 * branch of an agency isn't the agency itself. `email` is the address of whoever bears the name.
 */
export function _clientByNameLoose(name: string, email = ''): Customer | null {
  const wanted = folded(name);
  if (!wanted) return null;
  const core = _clientNameCore(name);
  // There are many Joshes: a single word says who it is only until a full name or an address does.
  const isEnough = (other: string) => {
    const shorter = other.length < core.length ? other : core;
    return !/^\w+$/.test(shorter) || (!email && shorter === core);
  };
  const named = lists.custs
    .map((customer) => ({ customer, other: _clientNameCore(customer.name) }))
    .filter(({ customer, other }) => isEnough(other) || isSameHouse(customer.email, email));
  const same =
    named.find(({ customer }) => folded(customer.name) === wanted) ??
    named.find(({ other }) => core && other === core);
  const parts = named.filter(({ other }) => other && holdsWords(core, other));
  const [closest] = parts.toSorted((a, b) => b.other.length - a.other.length);
  const longer = named.find(({ other }) => core && holdsWords(other, core));
  return (same ?? closest ?? longer)?.customer ?? null;
}

/** The first of these addresses that somebody reads: machines write from noreply@… */
export function readAddress(...addresses: readonly (string | undefined)[]): string {
  const isRead = (address: string) =>
    !/(?:no|donot)reply/.test(folded(address).replace(/@.*|[^a-z]/g, ''));
  return addresses.find((address) => address && isRead(address)) ?? '';
}

/** Whole words only: "Ann" is nobody in "Joanne Reed". */
export function holdsWords(text: string, words: string): boolean {
  return ` ${text} `.includes(` ${words} `);
}
