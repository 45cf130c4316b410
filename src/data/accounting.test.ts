import { beforeEach, describe, expect, test } from 'vitest';
import { docGstTotal, docTotal } from '#core/money';
import type { Doc } from '#core/types';
import { docInFY, periodGst, periodSales, receivedInPeriod } from './accounting';
import { BIZ, resetBusiness } from './business';
import { hold } from './lists';

type Period = [start: string, end: string];
const LAST_YEAR: Period = ['2025-07-01', '2026-06-30'];
const THIS_YEAR: Period = ['2026-07-01', '2027-06-30'];

function invoice(fields: Partial<Doc>): Doc {
  const items = [{ desc: 'Work', qty: '1', price: '1000' }];
  return {
    id: 'd',
    number: 'INV-1',
    type: 'invoice',
    date: '2026-06-30',
    items,
    gst: '10',
    ...fields,
  };
}

beforeEach(resetBusiness);

test('lines that cannot be read add nothing, and only the text 10 adds GST', () => {
  const items = [
    { desc: 'a', qty: '2', price: '50' },
    { desc: 'b', qty: '', price: '30' },
    { desc: 'c', qty: '1', price: 'abc' },
  ];
  expect([docGstTotal({ items, gst: '10' }), docTotal({ items, gst: '10' })]).toEqual([10, 110]);
  expect(docTotal({ items, gst: '0' })).toBe(100);
  expect(docTotal({ items, gst: 10 as unknown as string })).toBe(100);
  expect(docTotal({ items: [{ desc: '', qty: 3, price: 33.33 }], gst: '10' })).toBeCloseTo(109.989);
});

describe('an invoice of 1,100 issued on 30 June and paid in two halves', () => {
  const doc = invoice({
    amountPaid: 1100,
    payments: [
      // 9 am on 1 July in Brisbane.
      { amount: 550, date: '2026-06-30T23:00:00Z' },
      { amount: '550', date: '2026-08-01T02:00:00Z' },
    ],
  });

  test('counts as the money comes in under cash', () => {
    expect([periodSales(doc, ...LAST_YEAR), periodGst(doc, ...LAST_YEAR)]).toEqual([0, 0]);
    expect([periodSales(doc, ...THIS_YEAR), periodGst(doc, ...THIS_YEAR)]).toEqual([1100, 100]);
    expect(periodGst(doc, '2026-07-01', '2026-07-31')).toBe(50);
    expect([docInFY(doc, ...LAST_YEAR), docInFY(doc, ...THIS_YEAR)]).toEqual([true, true]);
  });

  test('counts on its issue day under accruals', () => {
    BIZ.accountingMethod = 'accruals';
    expect([periodSales(doc, ...LAST_YEAR), periodGst(doc, ...LAST_YEAR)]).toEqual([1100, 100]);
    expect([periodSales(doc, ...THIS_YEAR), periodGst(doc, ...THIS_YEAR)]).toEqual([0, 0]);
    expect([docInFY(doc, ...LAST_YEAR), docInFY(doc, ...THIS_YEAR)]).toEqual([true, false]);
  });
});

test('money that no payment entry covers counts on the issue day, and only once', () => {
  const typed = invoice({ amountPaid: 500 });
  expect(periodSales(typed, ...LAST_YEAR)).toBe(500);

  const then = invoice({
    amountPaid: 1100,
    payments: [{ amount: 600, date: '2026-07-05T02:00:00Z' }],
  });
  expect(periodSales(then, ...LAST_YEAR)).toBe(500);
  expect(periodSales(then, ...THIS_YEAR)).toBe(600);
  expect(periodGst(then, ...LAST_YEAR) + periodGst(then, ...THIS_YEAR)).toBeCloseTo(100);
});

test('a document without a total or a date breaks nothing', () => {
  const credit = invoice({ items: [], amountPaid: 50, date: undefined });
  expect([periodSales(credit, ...LAST_YEAR), periodGst(credit, ...LAST_YEAR)]).toEqual([0, 0]);
});

test('money received leaves out quotes and cancelled invoices, whatever the method', () => {
  const payments = [{ amount: 100, date: '2026-07-05T02:00:00Z' }];
  hold('docs', [
    invoice({ payments }),
    invoice({ payments, status: 'cancelled' }),
    invoice({ payments, type: 'quote' }),
  ]);
  BIZ.accountingMethod = 'accruals';
  expect(receivedInPeriod(...THIS_YEAR)).toBe(100);
});
