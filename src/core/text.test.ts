import { expect, test } from 'vitest';
import { dollars } from './money';
import { toCents } from './numbers';
import { auContactNumber, contactPersonName, fmtMoney } from './text';

test.each([
  [1234567, '$1,234,567.00'],
  ['12abc', '$12.00'],
  ['', '$0.00'],
  [109.989, '$109.99'],
  [-1234.5, '-$1,234.50'],
  [-0.001, '$0.00'],
])('%s dollars show as %s', (amount, text) => {
  expect(dollars(amount)).toBe(text);
});

test('half a cent rounds up however the number is stored, as shown and as kept', () => {
  for (const [amount, cents] of [
    [1.005, 1.01],
    [10.075, 10.08],
    [-1.005, -1.01],
    [1.0049, 1],
  ] as const) {
    expect(toCents(amount)).toBe(cents);
    expect(fmtMoney(amount)).toBe(cents.toFixed(2));
  }
});

test.each([
  ['Site Manager 0412 345 678 (tenant)', '0412345678', 'Site Manager'],
  ['Jane (02) 9999-1234', '0299991234', 'Jane'],
  ['+61 (4)12.345.678 – Zoë O’Brien', '+61412345678', 'Zoë O’Brien'],
  ['61 412 345 678', '+61412345678', ''],
  ['ask the front desk downstairs', '', ''],
  ['Unit 12, 4 Long St', '', 'Unit Long St'],
  ['', '', ''],
])('contact "%s"', (text, number, name) => {
  expect(auContactNumber(text)).toBe(number);
  expect(contactPersonName(text)).toBe(name);
});
