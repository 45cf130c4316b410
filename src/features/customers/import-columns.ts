import { folded, listed, PHONE_NUMBER } from '#core/text';
import type { Customer } from '#core/types';

/** Which column of a customer file holds what; -1 for none. */
export interface ImportColumns {
  name: number;
  /** A last name that stands in a column of its own. */
  last: number;
  phone: number;
  email: number;
  addr: number;
  addr2: number;
  city: number;
  state: number;
  post: number;
}

export interface ImportCandidate {
  name: string;
  phone: string;
  email: string;
  address: string;
}

/** Headers of other programs' exports, as `_impNorm` folds them; earlier words win. */
const EXACT: Record<keyof ImportColumns | 'first', readonly string[]> = {
  name: [
    'name',
    'contactname',
    'customername',
    'companyname',
    'company',
    'client',
    'contact',
    'customer',
    'businessname',
    'accountname',
  ],
  first: ['firstname', 'givenname', 'fname'],
  last: ['lastname', 'surname', 'familyname', 'lname'],
  phone: [
    'phone',
    'mobile',
    'phonenumber',
    'telephone',
    'tel',
    'cell',
    'contactnumber',
    'mobilephone',
    'mobilenumber',
  ],
  email: ['email', 'emailaddress', 'emailaddr', 'mail'],
  addr: [
    'address',
    'streetaddress',
    'poaddressline1',
    'addressline1',
    'street',
    'addr',
    'address1',
    'siteaddress',
  ],
  addr2: ['poaddressline2', 'addressline2', 'address2', 'streetaddress2'],
  city: ['city', 'suburb', 'town', 'pocity', 'addresscity', 'locality'],
  state: ['state', 'region', 'poregion', 'addressstate', 'province'],
  post: ['postcode', 'postalcode', 'zip', 'zipcode', 'popostalcode', 'postcode4'],
};

/**
 * Where no header fits exactly, the leftmost one that contains any of these. An "Email address" is
 * no place to drive to, and a "Mailing address" is no e-mail.
 */
const CONTAINED: Partial<Record<keyof typeof EXACT, RegExp>> = {
  name: /name|company|contact/,
  phone: /phone|mobile|tel/,
  email: /mail(?!ing)/,
  addr: /(?<!mail)address|street/,
};

const LONGEST_HEADER = 60;

/** Where the 0 stood: spreadsheets take a phone number for an amount and drop it. */
const LOST_ZERO = /^(?=[23478]\d{8}$)/;

function _impNorm(header: string): string {
  return header.toLowerCase().replace(/[^a-z0-9]/g, '');
}

export function _impGuess(headers: readonly string[]): ImportColumns {
  // A sentence or a tag of a web page is no header.
  const folded = headers.map((header) => (header.length > LONGEST_HEADER ? '' : _impNorm(header)));
  const column = (field: keyof typeof EXACT) => {
    const exact = EXACT[field].find((word) => folded.includes(word));
    if (exact) return folded.indexOf(exact);
    return folded.findIndex((header) => CONTAINED[field]?.test(header));
  };
  const first = column('first');
  return {
    name: first >= 0 ? first : column('name'),
    last: first >= 0 ? column('last') : -1,
    phone: column('phone'),
    email: column('email'),
    addr: column('addr'),
    addr2: column('addr2'),
    city: column('city'),
    state: column('state'),
    post: column('post'),
  };
}

/** Whether a file can hold customers at all: a letter or a bank statement has none of this. */
export function hasCustomers(
  { name, phone, email }: ImportColumns,
  rows: readonly (readonly string[])[],
): boolean {
  if (Math.max(name, phone, email) >= 0) return true;
  const isContact = (cell: string) => /^\S+@\S+\.\S+$/.test(cell) || isPhoneAlone(cell);
  return rows.some((row) => row.some((cell) => isContact(cell.trim())));
}

function isPhoneAlone(text: string): boolean {
  return text !== '' && text.replace(PHONE_NUMBER, '').trim() === '';
}

/** The customers that the rows hold; rows without a name are none. */
export function _impBuild(
  columns: ImportColumns,
  rows: readonly (readonly string[])[],
): ImportCandidate[] {
  return rows
    .map((row) => {
      // A one-line field would drop a line break and glue the words at its ends.
      const cell = (field: keyof ImportColumns) =>
        (row[columns[field]] ?? '').trim().replace(/,?\s*\n\s*/g, ', ');
      return {
        name: `${cell('name')} ${cell('last')}`.trim(),
        phone: cell('phone').replace(LOST_ZERO, '0'),
        email: cell('email'),
        address: listed(cell('addr'), cell('addr2'), cell('city'), cell('state'), cell('post')),
      };
    })
    .filter((candidate) => candidate.name);
}

/** Leaves out whoever is saved already, or stands earlier in the file, by name or e-mail. */
export function _impDedupe(
  candidates: readonly ImportCandidate[],
  saved: readonly Customer[],
): { kept: ImportCandidate[]; skipped: number } {
  const names = new Set(saved.map((customer) => folded(customer.name)));
  const emails = new Set(saved.map((customer) => folded(customer.email)));
  emails.delete('');
  const kept = candidates.filter((candidate) => {
    const name = folded(candidate.name);
    const email = folded(candidate.email);
    if (names.has(name) || emails.has(email)) return false;
    names.add(name);
    if (email) emails.add(email);
    return true;
  });
  return { kept, skipped: candidates.length - kept.length };
}
