import { guarded } from '#core/guard';
import { _digitsOnly, _normPhoneDigits, firstPart, folded } from '#core/text';
import type { Customer } from '#core/types';
import { lists } from '#data/lists';
import { _myOwnEmails } from '#features/inbox/own-emails';

/** Mail providers that anybody may use: an address there says nothing about the business. */
const _CLIENT_GENERIC_DOMAINS = new Set([
  'gmail',
  'outlook',
  'hotmail',
  'yahoo',
  'bigpond',
  'icloud',
  'live',
  'me',
  'optusnet',
  'iinet',
  'msn',
  'aol',
  'protonmail',
  'proton',
  'googlemail',
  'ymail',
  'mac',
  'fastmail',
  'tpg',
  'westnet',
  'internode',
  'ozemail',
  'dodo',
  'exemail',
  'netspace',
  'mail',
  'email',
]);

/**
 * Whole e-mail addresses: none starts inside a longer one. The bounded parts keep the search quick
 * over long runs of letters, such as an encoded attachment.
 */
const ADDRESSES =
  /(?<![\p{L}\p{N}_][.+&'-]?)[\p{L}\p{N}_]{1,64}(?:[.+&'-][\p{L}\p{N}_]{1,64}){0,9}@[\w.-]{1,200}\.[a-z]{2,24}/gu;

/** Printed numbers: digits with the usual separators between them, never across a line break. */
const NUMBERS = /\d[\d \t().-]{0,18}\d/g;

const SHORTEST_NAME = 4;
const SHORTEST_PHONE = 8;
const SHORTEST_TAX_NUMBER = 9;

/**
 * The saved customer that a text from outside belongs to, most specific evidence first: an e-mail
 * address, the longest name, a phone number, an ABN or ACN, the sender's domain. `hintEmail` is
 * the address of whoever first sent a forwarded mail, `name` what the customer is called there.
 */
export function matchClientInText(text: string, hintEmail = '', name = ''): Customer | null {
  if (!lists.custs.length || (!text && !hintEmail)) return null;
  return guarded('matchClientInText', () => findCustomer(text, hintEmail, name)) ?? null;
}

function findCustomer(text: string, hintEmail: string, name: string): Customer | undefined {
  const hint = folded(hintEmail);
  const own = new Set(_myOwnEmails());
  const addresses = new Set(text.toLowerCase().match(ADDRESSES));
  const domains = businessDomains([...addresses, hint], own);
  const numbers = (text.match(NUMBERS) ?? []).map(_digitsOnly);
  // The user's own address stands in every mail that they forward.
  for (const address of own) addresses.delete(address);

  const known = customerByAddress(addresses.add(hint));
  if (known) return known;
  const customers = lists.custs.filter((customer) => !isNamesake(customer, name));
  return (
    customerByName(text, customers) ??
    customerByPhone(
      new Set(numbers.map(_normPhoneDigits)),
      customers.filter((customer) => mayRingFrom(customer, hint, name)),
    ) ??
    customerByTaxNumber(new Set(numbers), customers) ??
    customers.find((customer) => domains.includes(domainOf(folded(customer.email)))) ??
    customerNamedLike(domains, customers)
  );
}

/** Another branch of the same agency, or another Josh. */
function isNamesake(customer: Customer, name: string): boolean {
  const [core, other] = [_clientNameCore(name), _clientNameCore(customer.name)];
  return core !== '' && core !== other && firstPart(core, ' ') === firstPart(other, ' ');
}

/**
 * A tenant's number may stand in an agency's record: alone it doesn't make a private sender the agency.
 * Of a customer without an address the name tells who they are.
 */
function mayRingFrom(customer: Customer, sender: string, name: string): boolean {
  if (!sender || businessDomainOf(sender)) return true;
  if (customer.email) return !businessDomainOf(customer.email);
  const words = _clientNameCore(name).split(' ');
  return _clientNameCore(customer.name)
    .split(' ')
    .some((word) => word !== '' && words.includes(word));
}

/** The one whose address this is. */
export function _customerByEmail(address: string): Customer | undefined {
  const wanted = folded(address);
  return wanted ? lists.custs.find(({ email }) => folded(email) === wanted) : undefined;
}

function customerByAddress(addresses: ReadonlySet<string>): Customer | undefined {
  return lists.custs.find((customer) => {
    const email = folded(customer.email);
    return email.indexOf('@') > 0 && addresses.has(email);
  });
}

/**
 * The longest name wins: a branch of an agency before the agency itself. A single word is none: there
 * are many Joshes.
 */
function customerByName(text: string, customers: readonly Customer[]): Customer | undefined {
  const words = ` ${_clientNameCore(text)} `;
  let longest = SHORTEST_NAME - 1;
  let found: Customer | undefined;
  for (const customer of customers) {
    const name = _clientNameCore(customer.name);
    // Whole words only: "Lee Hill" doesn't stand in "Lee Hillside Drive".
    if (name.length > longest && name.includes(' ') && words.includes(` ${name} `)) {
      longest = name.length;
      found = customer;
    }
  }
  return found;
}

function customerByPhone(
  numbers: ReadonlySet<string>,
  customers: readonly Customer[],
): Customer | undefined {
  return customers.find((customer) => {
    const phone = _normPhoneDigits(customer.phone);
    return phone.length >= SHORTEST_PHONE && numbers.has(phone);
  });
}

function customerByTaxNumber(
  numbers: ReadonlySet<string>,
  customers: readonly Customer[],
): Customer | undefined {
  return customers.find((customer) => {
    const taxNumber = _digitsOnly(customer.custTaxNo);
    return taxNumber.length >= SHORTEST_TAX_NUMBER && numbers.has(taxNumber);
  });
}

/** A domain that reads like a customer's name: bayside.example for Bayside Property. */
function customerNamedLike(
  domains: readonly string[],
  customers: readonly Customer[],
): Customer | undefined {
  const names = customers.map((customer) => _clientNameCore(customer.name).replaceAll(' ', ''));
  for (const domain of domains) {
    const label = firstPart(domain, '.').replace(/[^a-z0-9]/g, '');
    if (label.length < SHORTEST_NAME) continue;
    const place = names.findIndex(
      (name) => name.length >= SHORTEST_NAME && (name.includes(label) || label.includes(name)),
    );
    if (place >= 0) return customers[place];
  }
  return undefined;
}

/** The domains that tell one business from another: no mail provider's, not the user's own. */
function businessDomains(addresses: readonly string[], own: ReadonlySet<string>): string[] {
  const ownDomains = new Set([...own].map(domainOf));
  return [...new Set(addresses.map(businessDomainOf))].filter(
    (domain) => domain && !ownDomains.has(domain),
  );
}

/** Whether two addresses are the same, or those of colleagues. */
export function isSameHouse(one: string | undefined, other: string): boolean {
  return houseOf(one) !== '' && houseOf(one) === houseOf(other);
}

/** What the addresses of colleagues share; of a private one the address itself. */
export function houseOf(address: string | undefined): string {
  const domain = businessDomainOf(address);
  return domain ? `@${domain}` : folded(address);
}

/** The domain of an address in a business of its own; '' for one at a mail provider. */
export function businessDomainOf(address: string | undefined): string {
  const domain = domainOf(folded(address));
  return _CLIENT_GENERIC_DOMAINS.has(firstPart(domain, '.')) ? '' : domain;
}

function domainOf(address: string): string {
  const at = address.indexOf('@');
  return at > 0 ? address.slice(at + 1) : '';
}

/** The comparable core of a name, or of a whole document: no case, punctuation or legal form. */
export function _clientNameCore(name: string): string {
  return folded(name)
    .replaceAll('&', ' and ')
    .replace(/\bpty\.?\s*ltd\b|\bp\/l\b|\b(?:ltd|inc|llc)\b|\bt\/a\b/g, ' ')
    .replace(/\btrading as\b|\bthe trustee for\b/g, ' ')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();
}
