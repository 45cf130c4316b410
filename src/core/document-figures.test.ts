import { expect, test } from 'vitest';
import { balanceDue, owingOn } from './document-figures';
import type { Doc } from './types';

const invoice: Partial<Doc> = { type: 'invoice', status: 'sent', gst: '10' };

test.each<{ what: string; price: number; has: Partial<Doc>; balance: number; owing: number }>([
  { what: 'part-paid', price: 100, has: { amountPaid: '60' }, balance: 50, owing: 50 },
  { what: 'paid twice', price: 100, has: { amountPaid: 220 }, balance: -110, owing: 0 },
  { what: 'marked paid by hand', price: 100, has: { status: 'paid' }, balance: 0, owing: 0 },
  { what: 'half a cent short', price: 0.95, has: { amountPaid: 1.04 }, balance: 0, owing: 0 },
  { what: 'paid to the cent', price: 199.95, has: { amountPaid: 219.95 }, balance: 0, owing: 0 },
  { what: 'free of charge', price: 0, has: {}, balance: 0, owing: 0 },
])('what is left to pay of an invoice that is $what', ({ price, has, balance, owing }) => {
  const doc = { ...invoice, items: [{ desc: 'Labour', qty: '1', price }], ...has };
  expect(balanceDue(doc)).toBe(balance);
  expect(owingOn(doc)).toBe(owing);
});
