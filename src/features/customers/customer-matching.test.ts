/*
 * Checks which saved customer `matchClientInText` picks for a text, one kind of evidence at a time
 * and then against each other. Tables of cases run through `check`, which replaces the customer
 * list with `book` and compares the id found. The list and `BIZ` are shared by the whole module,
 * so each case sets its own customers and the own address is set before each test.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { matchClientInText } from './customer-matching';

/**
 * Its domain matters as well: the last case under "domains" relies on davestiling being the user's
 * own.
 */
const OWN_EMAIL = 'dave@davestiling.example';

beforeEach(() => {
  BIZ.email = OWN_EMAIL;
});

/** Customers by id; only what a case needs. */
function book(customers: Record<string, Partial<Customer>>): void {
  // The order of the keys becomes the order of the list, which decides between equal matches. Keys
  // that look like whole numbers would be moved to the front by JavaScript, so the ids here are
  // words.
  hold(
    'custs',
    Object.entries(customers).map(([id, fields]) => ({ id, name: '', ...fields })),
  );
}

interface Case {
  what: string;
  customers: Record<string, Partial<Customer>>;
  text: string;
  hint?: string;
  /**
   * The id of the expected customer, or `undefined` where nobody may be found.
   */
  found: string | undefined;
}

function check({ customers, text, hint, found }: Case): void {
  book(customers);
  // No match comes back as `null`, which `?.id` turns into the `undefined` that the cases expect.
  expect(matchClientInText(text, hint)?.id).toBe(found);
}

describe('e-mail addresses', () => {
  // One address is the tail of the other, and the shorter one comes first, so a plain substring
  // search would pick the wrong customer. The capitals check that case is ignored.
  const smiths = {
    short: { email: 'smith@agency.example' },
    long: { email: 'JSmith@agency.example' },
  };
  test.each<Case>([
    {
      what: 'a longer address is not the shorter one inside it',
      customers: smiths,
      text: 'Please send the invoice to jsmith@agency.example.',
      found: 'long',
    },
    {
      what: 'nor with a first name before a dot',
      customers: { short: { email: 'smith@gmail.com' } },
      text: 'From: anna.smith@gmail.com',
      found: undefined,
    },
    {
      what: 'nor where the host goes on',
      customers: { short: { email: 'smith@gmail.com' } },
      text: 'smith@gmail.com.au',
      found: undefined,
    },
    {
      what: 'brackets, links and a full stop end an address',
      customers: smiths,
      text: '[Smith](mailto:smith@agency.example), <other@elsewhere.example>',
      found: 'short',
    },
    {
      what: 'the first sender counts as much as the text',
      customers: smiths,
      text: 'Tap leaks',
      hint: ' Smith@Agency.example ',
      found: 'short',
    },
    {
      what: "the user's own address in a forwarded mail is nobody's",
      customers: { self: { email: OWN_EMAIL } },
      text: `To: ${OWN_EMAIL}`,
      found: undefined,
    },
    {
      what: 'unless it is the first sender',
      customers: { self: { email: OWN_EMAIL } },
      text: `To: ${OWN_EMAIL}`,
      hint: OWN_EMAIL,
      found: 'self',
    },
  ])('$what', check);
});

describe('names', () => {
  // In the first case the text folds to "work order bayside property group 12 lake st". Both names
  // stand in it, and the one of 22 characters beats the one of 16 although it is listed later.
  // "Ross" and "Kim" are single words, which `customerByName` passes over whatever their length.
  test.each<Case>([
    {
      what: 'the longest name wins, whatever the order',
      customers: {
        agency: { name: 'Bayside Property' },
        branch: { name: 'Bayside Property Group' },
      },
      text: 'WORK ORDER\nBAYSIDE PROPERTY\nGROUP PTY. LTD.\n12 Lake St',
      found: 'branch',
    },
    {
      what: 'the legal form and the ampersand do not matter',
      customers: { firm: { name: 'Reed & Sons Pty Ltd' } },
      text: 'on behalf of reed and sons, the owner',
      found: 'firm',
    },
    {
      what: 'a name is not found inside other words',
      customers: { ross: { name: 'Ross' }, hill: { name: 'Lee Hill' } },
      text: 'The house across the road, corner of Lee Hillside Drive',
      found: undefined,
    },
    {
      what: 'three letters are too few',
      customers: { short: { name: 'Kim' } },
      text: 'Ask for Kim at the door',
      found: undefined,
    },
  ])('$what', check);
});

describe('phone and tax numbers', () => {
  const caller = { caller: { phone: '07 5550 0123' } };
  // Numbers are compared whole: "07 5550" and "0123" on two lines stay two numbers, and the 13
  // digits of the order number are one. Tax numbers are compared as plain digits, without the
  // folding of country codes, so an ABN keeps its leading 61. In the last case the phone has 7
  // digits where 8 are needed, and the tax number 8 where 9 are.
  test.each<Case>([
    {
      what: 'the country code is folded',
      customers: caller,
      text: 'Call +61 7 5550 0123 first',
      found: 'caller',
    },
    {
      what: 'of two customers on one switchboard the first',
      customers: { first: { phone: '(07) 5550-0123' }, second: { phone: '0755500123' } },
      text: 'Office: 07 5550 0123',
      found: 'first',
    },
    {
      what: 'digits across two lines are no number',
      customers: caller,
      text: '07 5550\n0123',
      found: undefined,
    },
    {
      what: 'nor are those inside a reference',
      customers: caller,
      text: 'Order 9907555001234',
      found: undefined,
    },
    {
      what: 'an ABN may begin like a country code',
      customers: { firm: { custTaxNo: '61 123 456 789' } },
      text: 'ABN 61123456789',
      found: 'firm',
    },
    {
      what: 'short numbers never match',
      customers: { short: { phone: '5550012', custTaxNo: '12345678' } },
      text: '5550012 and 12345678',
      found: undefined,
    },
  ])('$what', check);
});

describe('domains', () => {
  // "reedstrata" is found within "reedstratamanagement", the name without its spaces. In the last
  // two cases both the name and the e-mail would match if the provider's and the user's own
  // domains weren't left out first.
  test.each<Case>([
    {
      what: 'a colleague at the same business',
      customers: { firm: { email: 'office@reedstrata.example' } },
      text: '',
      hint: 'new.person@reedstrata.example',
      found: 'firm',
    },
    {
      what: 'a domain that reads like the name',
      customers: { other: { name: 'Lakeside' }, firm: { name: 'Reed Strata Management' } },
      text: 'reply to jobs@reedstrata.example',
      found: 'firm',
    },
    {
      what: 'mail providers say nothing',
      customers: { firm: { name: 'Gmail Repairs', email: 'someone@gmail.com' } },
      text: 'from other@gmail.com',
      found: undefined,
    },
    {
      what: "nor does the business's own domain",
      customers: { firm: { name: 'Daves Tiling', email: 'office@davestiling.example' } },
      text: 'from anna@davestiling.example',
      found: undefined,
    },
  ])('$what', check);
});

test('the most specific evidence wins, whatever the list order', () => {
  // Listed from the weakest evidence to the strongest, so taking the first customer that matches
  // in any way would fail.
  book({
    domain: { email: 'x@agency.example' },
    phone: { phone: '0755500123' },
    name: { name: 'Reed Strata' },
    address: { email: 'anna@agency.example' },
  });
  const text = 'Reed Strata, 07 5550 0123';
  // Each line takes away the strongest evidence of the one before: first the exact address, then
  // the name. What is left has to win over the shared domain, which fits throughout.
  expect(matchClientInText(`${text}, anna@agency.example`)?.id).toBe('address');
  expect(matchClientInText(`${text}, other@agency.example`)?.id).toBe('name');
  expect(matchClientInText('07 5550 0123, other@agency.example')?.id).toBe('phone');
});

test('neither a damaged record nor an encoded attachment keeps a match from being found', () => {
  // Stands first in the list, so the search meets it before the good record; an error on any of
  // its fields would end the search too early.
  const damaged = { id: 'damaged', name: null, phone: 7, email: {} } as unknown as Customer;
  hold('custs', [damaged, { id: 'good', name: 'Reed Strata' }]);
  // A search whose time grows with the square of the text wouldn't end.
  expect(
    matchClientInText(`${'QUJD'.repeat(500_000)} ${'a.'.repeat(200_000)} Reed Strata`)?.id,
  ).toBe('good');
});
