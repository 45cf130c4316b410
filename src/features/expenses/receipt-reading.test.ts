/*
 * Checks which expense comes of an AI's answer about a receipt, and which answers give null or
 * throw. `answered` wraps an answer into a reply and passes it to `readReceipt`; most cases spread
 * a small change over `FUEL`, so that a result can be traced to that change.
 */
import { expect, test } from 'vitest';
import { readReceipt } from './receipt-reading';

/**
 * A string goes in as it is, which allows broken JSON. Anything else is stringified, and that
 * drops undefined keys: `category: undefined` tests a missing one. `join` puts the text between
 * the two parts of `around`.
 */
function answered(answer: unknown, around = ['', '']): ReturnType<typeof readReceipt> {
  const text = typeof answer === 'string' ? answer : JSON.stringify(answer);
  return readReceipt({ content: [{ type: 'text', text: around.join(text) }] });
}

const FUEL = {
  vendor: 'Corner Fuel',
  total: 45.5,
  gst_included: true,
  date: '2026-03-02',
  item: 'Unleaded',
  category: 'Fuel',
  ref: 71,
};

test('a receipt fills in an expense, also from an answer that says more', () => {
  expect(answered(FUEL, ['Here it is:\n```json\n', '\n```'])).toEqual({
    amount: '45.50',
    date: '2026-03-02',
    category: 'Fuel',
    gst: '10',
    note: 'Corner Fuel — Unleaded — receipt #71',
  });
});

test.each([
  [{ gst_included: false }, { gst: '0' }],
  [{ gst_included: null }, { gst: '10' }],
  [{ category: 'Petrol' }, { category: 'Other' }],
  [{ category: undefined }, { category: 'Other' }],
  [{ vendor: null, ref: null }, { note: 'Unleaded' }],
])('%o gives %o', (said, expense) => {
  expect(answered({ ...FUEL, ...said })).toMatchObject(expense);
});

test('a day in another form is left to the person', () => {
  expect(answered({ ...FUEL, date: '02/03/2026' })).not.toHaveProperty('date');
});

test('what is no receipt, or can’t be read, says so', () => {
  expect(answered({ not_receipt: true })).toBeNull();
  for (const text of ['Too dark to read.', '{"total": 4', '{total: 4}']) {
    expect(() => answered(text)).toThrow('Could not read this receipt');
  }
  // `Number` makes 0 of null and NaN of `$45.50`; neither passes as a total.
  for (const total of [null, 0, '$45.50']) {
    expect(() => answered({ ...FUEL, total })).toThrow("Couldn't read the total");
  }
});
