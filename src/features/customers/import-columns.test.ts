/*
 * Checks the way from a CSV text to the customers offered for import, without the screen: headers
 * are matched to columns, rows become candidates, and known ones are left out. Most tests use
 * `candidates`, which takes the guessed columns as they are.
 */
import { expect, test } from 'vitest';
import { _impParseCSV } from '#core/csv';
import { _impBuild, _impDedupe, _impGuess, hasCustomers } from './import-columns';

function candidates(text: string) {
  const [headers = [], ...rows] = _impParseCSV(text);
  return _impBuild(_impGuess(headers), rows);
}

// Both header lines have to lead to the same customer. "*ContactName" fits a known word once its
// star is dropped, while "Customer name (required)" is found only because it contains "name".
test.each([
  [
    'an accounting export',
    '*ContactName,EmailAddress,PhoneNumber,POAddressLine1,POCity,PORegion,POPostalCode',
  ],
  [
    'a spreadsheet with odd headers',
    'Customer name (required),E-mail,Mobile / phone,Street Address,Suburb,STATE,Post Code',
  ],
])('%s finds its columns', (_what, headers) => {
  expect(
    candidates(`${headers}\nAnna Reed,anna@reed.example,0412 345 678,1 Lake St,Bayside,QLD,4000`),
  ).toEqual([
    {
      name: 'Anna Reed',
      phone: '0412 345 678',
      email: 'anna@reed.example',
      address: '1 Lake St, Bayside, QLD, 4000',
    },
  ]);
});

// A recognised header is enough. Otherwise a number has to fill its cell: "FUEL 0412345678
// BAYSIDE" has words left over, and so has the sentence in the letter.
test.each([
  ['Name;Phone\nAnna;0412 345 678', true],
  ['Kunde\tTelefon\nAnna\t0412 345 678', true],
  ['Dear Ms Reed,\nplease contact me, or ring 0412 345 678 after five.\nJo', false],
  ['Date,Amount,Description,Balance\n01/02/2026,-45.20,FUEL 0412345678 BAYSIDE,1200.00', false],
  ['<!doctype html>\n<meta name="viewport" content="width=device-width">\n<p>Hi, Jo</p>', false],
])('%j holds customers: %s', (text, expected) => {
  const rows = _impParseCSV(text);
  expect(hasCustomers(_impGuess(rows[0]!), rows)).toBe(expected);
});

test('an e-mail address is no street address, and a mailing address no e-mail', () => {
  expect(candidates('Name,Email Address\nAnna,anna@reed.example')).toMatchObject([
    { email: 'anna@reed.example', address: '' },
  ]);
  expect(candidates('Name,Mailing Address\nAnna,1 Lake St')).toMatchObject([
    { email: '', address: '1 Lake St' },
  ]);
});

// Nine digits beginning with 4 get their 0 back; "1300 123" doesn't have that form and stays.
test('a phone number that a spreadsheet took for an amount can be rung again', () => {
  expect(candidates('Name,Mobile\nAnna,412345678\nBob,1300 123')).toMatchObject([
    { phone: '0412345678' },
    { phone: '1300 123' },
  ]);
});

test('first and last names are joined; a surname alone is nobody’s column', () => {
  const joined = candidates('Last Name,First Name\nReed,Anna\n,Bob\nLee,');
  expect(joined.map(({ name }) => name)).toEqual(['Anna Reed', 'Bob', 'Lee']);
  // A last name is used only beside a first name column, so "Surname" is ignored here and the
  // company gives the name.
  expect(candidates('Surname,Company\nReed,Reed Strata').map(({ name }) => name)).toEqual([
    'Reed Strata',
  ]);
});

test('missing cells read as empty, rows without a name go, an address over two lines stays readable', () => {
  expect(candidates('Name,Phone,Address\nAnna\n ,0412\nBob,,"1 Lake St\n Bayside"')).toEqual([
    { name: 'Anna', phone: '', email: '', address: '' },
    { name: 'Bob', phone: '', email: '', address: '1 Lake St, Bayside' },
  ]);
});

// Anna goes by name and Reed Office by e-mail, both as saved; "bob" repeats a name in the file and
// "B. Lee" an e-mail. Bob and Cara both lack an address and both stay, since empty ones don't
// count as equal.
test('whoever is saved or stands earlier in the file is skipped, by name or by e-mail', () => {
  const saved = [{ id: 'c_1', name: 'Anna Reed ', email: 'Office@reed.example' }];
  const file = candidates(
    [
      'Name,Email',
      'ANNA REED,new@reed.example',
      'Reed Office,office@reed.example',
      'Bob,',
      'Cara,',
      'bob,other@lee.example',
      'Bob Lee,bob@lee.example',
      'B. Lee,BOB@lee.example',
    ].join('\r\n'),
  );
  const { kept, skipped } = _impDedupe(file, saved);
  expect(kept.map(({ name }) => name)).toEqual(['Bob', 'Cara', 'Bob Lee']);
  expect(skipped).toBe(4);
});
