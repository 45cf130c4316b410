/*
 * Holds one small set of invoices, expenses and trips against totals worked out by hand, for two
 * financial years and both accounting methods. The same expected figures are then asked of the
 * year figures, of sums made invoice by invoice, of the financial report and of the accounting
 * export, so the places that show them can't drift apart. Records, business settings, clock and
 * year select are shared state that is set anew before each test. The last tests cover the day a
 * payment belongs to, the vehicle claim and rounding.
 */
import { afterAll, beforeEach, describe, expect, test, vi } from 'vitest';
import { expensesBetween } from '#core/expense-figures';
import { fyPeriod, type Period, quartersOf } from '#core/financial-years';
import { docSubtotal, dollars } from '#core/money';
import { toCents } from '#core/numbers';
import type { Doc, Expense, Trip } from '#core/types';
import { periodGst, periodSales, receivedInPeriod } from '#data/accounting';
import { BIZ, resetBusiness } from '#data/business';
import { hold, lists } from '#data/lists';
import { _docLines, _fyInvoices } from './accounting-export';
import { deductionLines } from './expense-summary';
import { financialSections } from './financial-sections';
import { payeesOf } from './subcontractor-report';
import { invoiceFigures, quarterFigures, taxFigures } from './year-figures';

const work = { desc: 'Work', qty: '1' };
/**
 * The rate is added on top of the item prices: 1000 becomes a total of 1100.
 */
const invoice = { type: 'invoice', status: 'sent', gst: '10' } as const;

/** Two financial years of a small business, added up by hand in the table below. */
const DOCS: Doc[] = [
  {
    ...invoice,
    id: 'cash',
    number: '1',
    date: '2025-08-10',
    items: [{ ...work, price: '1000' }],
    amountPaid: 1100,
    payments: [{ amount: 1100, date: '2025-08-12T02:00:00Z', method: 'cash' }],
  },
  {
    ...invoice,
    id: 'credited, from before payments were listed',
    number: '2',
    date: '2026-05-05',
    items: [
      { ...work, price: '800' },
      { ...work, price: '-200' },
    ],
    amountPaid: '660',
  },
  {
    ...invoice,
    id: 'half by card in June, half at 00:30 on 1 July',
    number: '3',
    date: '2026-06-20',
    items: [{ ...work, qty: '2', price: '1000' }],
    amountPaid: 2200,
    payments: [
      { amount: 1100, date: '2026-06-25T02:00:00Z', method: 'tap' },
      { amount: 1100, date: '2026-06-30T14:30:00Z', method: 'tap' },
    ],
  },
  {
    ...invoice,
    id: 'without GST, partly paid',
    number: '4',
    date: '2026-07-10',
    gst: '0',
    items: [{ ...work, price: '500' }],
    amountPaid: 200,
    payments: [{ amount: 200, date: '2026-07-15T02:00:00Z' }],
  },
];
/**
 * Copies of the first invoice, payment included. If one of them were counted, the cash takings of
 * 2025 would be 3960 instead of 2860.
 */
const LEFT_OUT: Doc[] = [
  { ...DOCS[0]!, id: 'cancelled', status: 'cancelled' },
  { ...DOCS[0]!, id: 'void', status: 'void' },
  { ...DOCS[0]!, id: 'quote', type: 'quote' },
];

/**
 * Here GST is contained in the amount, so 110 at 10% holds 10. For the year from July 2025 that
 * makes 10 + 80 + 5 = 95 in credits. The last expense is dated one day after the fixed today and
 * must not count yet, which leaves 5 for the following year.
 */
const EXPENSES: Expense[] = [
  { id: 'fuel', date: '2025-09-01', category: 'Fuel', amount: '110', gst: '10' },
  { id: 'subbie', date: '2026-06-15', category: 'Subcontractors', amount: 880, gst: '10' },
  { id: 'phone June', date: '2026-06-30', category: 'Phone & Internet', amount: '55', gst: '10' },
  { id: 'phone July', date: '2026-07-30', category: 'Phone & Internet', amount: '55', gst: '10' },
  { id: 'insurance', date: '2026-07-01', category: 'Insurance', amount: 300, gst: '0' },
  { id: 'tomorrow', date: '2026-08-16', category: 'Subcontractors', amount: 1100, gst: '10' },
];

const TRIPS: Trip[] = [
  { id: 'work', date: '2025-09-01', totalKm: 60 },
  { id: 'personal', date: '2026-06-30', totalKm: 40, tripType: 'personal' },
];

/**
 * Read by the document stub at the moment of each lookup, so a test can set it after the stub is
 * in place.
 */
let chosenYear = '';

beforeEach(() => {
  resetBusiness();
  BIZ.gstRegistered = true;
  // Only Date is faked, so real timers go on working. The time has no zone and is therefore local.
  vi.useFakeTimers({ now: new Date('2026-08-15T09:00:00'), toFake: ['Date'] });
  // Every id gets the same element, whose value is the chosen year; this is how code that reads
  // the year from the select gets it without a page.
  vi.stubGlobal('document', { getElementById: () => ({ value: chosenYear }) });
  hold('docs', [...DOCS, ...LEFT_OUT]);
  hold('exps', EXPENSES);
  hold('kms', TRIPS);
});

afterAll(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

type Tax = [sales: number, gst: number, credits: number];

/**
 * The names from received to count match those of invoiceFigures, because the rest of each row is
 * compared with its result as one object.
 */
interface Year {
  method: 'cash' | 'accruals';
  fy: number;
  received: number;
  outstanding: number;
  invoiced: number;
  count: number;
  year: Tax;
  quarters: [Tax, Tax, Tax, Tax];
}

const NONE: Tax = [0, 0, 0];

// On a cash basis 2025 takes 1100 + 660 + 1100 = 2860, and the other half of the third invoice
// goes to 2026 with the 200 paid on the fourth. That third invoice counts in both cash years,
// hence 2200 + 500 = 2700 invoiced in 2026. On accruals it belongs wholly to 2025: 1100 + 660 +
// 2200 = 3960. Credits are the same under both methods.
describe.each<Year>([
  {
    method: 'cash',
    fy: 2025,
    received: 2860,
    outstanding: 0,
    invoiced: 3960,
    count: 3,
    year: [2860, 260, 95],
    quarters: [[1100, 100, 10], NONE, NONE, [1760, 160, 85]],
  },
  {
    method: 'cash',
    fy: 2026,
    received: 1300,
    outstanding: 300,
    invoiced: 2700,
    count: 2,
    year: [1300, 100, 5],
    quarters: [[1300, 100, 5], NONE, NONE, NONE],
  },
  {
    method: 'accruals',
    fy: 2025,
    received: 3960,
    outstanding: 0,
    invoiced: 3960,
    count: 3,
    year: [3960, 360, 95],
    quarters: [[1100, 100, 10], NONE, NONE, [2860, 260, 85]],
  },
  {
    method: 'accruals',
    fy: 2026,
    received: 200,
    outstanding: 300,
    invoiced: 500,
    count: 1,
    year: [500, 0, 5],
    quarters: [[500, 0, 5], NONE, NONE, NONE],
  },
])('the year from July $fy, $method', ({ method, fy, year, quarters, ...invoices }) => {
  // Runs after the outer beforeEach, which resets the business; the other way round the method
  // would be lost.
  beforeEach(() => {
    BIZ.accountingMethod = method;
    chosenYear = String(fy);
  });

  test('shows what was added up by hand', () => {
    expect(invoiceFigures(fy)).toEqual(invoices);
    expect(taxOf(taxFigures(fyPeriod(fy)))).toEqual(year);
    expect(quarterFigures(fy).map(taxOf)).toEqual(quarters);
  });

  test('comes to the same invoice by invoice', () => {
    // Adds up DOCS alone, without the invoices that are left out, and rounds only the finished
    // sum.
    const sum = (period: Period, of: typeof periodSales) =>
      toCents(DOCS.reduce((total, doc) => total + of(doc, period.start, period.end), 0));
    for (const [place, period] of [fyPeriod(fy), ...quartersOf(fy)].entries()) {
      const sums = [sum(period, periodSales), sum(period, periodGst)];
      // Place 0 is the year and 1 to 4 are its quarters. The slice drops the credits, which come
      // from expenses and not from invoices.
      expect(sums).toEqual([year, ...quarters][place]!.slice(0, 2));
    }
  });

  test('is the same in the reports', () => {
    const rows = financialSections(fy).flatMap(({ blocks }) => blocks.flatMap((b) => b.rows ?? []));
    // Gathers the values of all rows with this label in report order, so a label used for the year
    // and for each quarter gives five values.
    const said = (label: string) =>
      rows.filter(([found]) => found.trim() === label).map(([, value]) => value);
    const each = (at: 0 | 1 | 2) => quarters.map((quarter) => dollars(quarter[at]));
    expect(said('Received (paid)')).toEqual([dollars(invoices.received)]);
    expect(said('Gross Income (inc GST)')).toEqual([dollars(year[0])]);
    expect(said('Total Sales (G1)')).toEqual(each(0));
    expect(said('GST Collected (1A)')).toEqual([dollars(year[1]), ...each(1)]);
    // The year's credits stand after those of the quarters in the report, while for GST collected
    // the year comes first.
    expect(said('GST Credits (1B)')).toEqual([...each(2), dollars(year[2])]);

    const { start, end } = fyPeriod(fy);
    const expenses = expensesBetween(lists.exps, start, end);
    const summed = deductionLines(expenses).reduce((sum, { total }) => sum + total, 0);
    expect(said('Total Expenses')).toEqual([dollars(summed)]);
    const payees = payeesOf(expenses).map(({ total }) => dollars(total));
    // Holds for at most one payee with a payment in the year: 880 in 2025 and none in 2026.
    expect(said('Subcontractors')).toEqual(payees);
  });

  test('exports what was issued, before GST, whatever the method', () => {
    const { invoices: issued } = _fyInvoices();
    // The third invoice is exported with 2025 only, even on a cash basis, where half of its money
    // came in the next year.
    expect(issued).toEqual(fy === 2025 ? DOCS.slice(0, 3) : DOCS.slice(3));
    const exported = issued
      .flatMap(_docLines)
      .reduce((sum, { qty, price }) => sum + qty * price, 0);
    expect(exported).toBe(issued.reduce((sum, doc) => sum + docSubtotal(doc), 0));
  });
});

function taxOf({ sales, gst, credits }: { sales: number; gst: number; credits: number }): Tax {
  return [toCents(sales), toCents(gst), toCents(credits)];
}

test('a payment at 00:30 on 1 July is July’s', () => {
  // The second half was paid at 14:30 UTC on 30 June, which is 00:30 on 1 July ten hours ahead of
  // UTC. The test therefore needs such a local zone; in UTC itself June would get 2200. July has
  // this 1100 and the 200 of the fourth invoice.
  expect(receivedInPeriod('2026-06-01', '2026-06-30')).toBe(1100);
  expect(receivedInPeriod('2026-07-01', '2026-07-31')).toBe(1300);
});

test('the better way to claim the vehicle counts, and only that', () => {
  // A function and not a value, because the report has to be worked out again after the expenses
  // change.
  const last = () =>
    financialSections(2025)
      .at(-1)!
      .blocks[0]!.rows!.map(([label, value]) => [label, value]);
  // 60% of $110 is more than 60 km × 88c.
  expect(last()).toEqual([
    ['Income Received', '$2,860.00'],
    ['Less Non-Vehicle Expenses', '($935.00)'],
    ['Less Vehicle Deduction (Logbook)', '($66.00)'],
    ['Net Income (est.)', '$1,859.00'],
  ]);
  // Without expenses the logbook way yields nothing, so the rate per km wins.
  hold('exps', []);
  expect(last()[2]).toEqual(['Less Vehicle Deduction (Cents per km)', '($52.80)']);
});

test('what is subtracted from what the report says comes to what it says', () => {
  const part = { ...DOCS[0]!, gst: '10', amountPaid: 0, payments: [] } as const;
  const priced = (id: string, date: string, qty: string, price: string): Doc => {
    return { ...part, id, date, items: [{ ...work, qty, price }] };
  };
  // $633.99575, of which $27.33325 is GST, and $9.0945 to claim.
  hold('docs', [
    priced('tap', '2025-08-01', '2.5', '29.333'),
    priced('pipe', '2025-08-02', '1', '200'),
    { ...priced('advice', '2025-08-03', '1', '333.33'), gst: '0' },
  ]);
  hold('exps', [{ id: 'fuel', date: '2025-08-01', category: 'Fuel', amount: '100.04', gst: '10' }]);
  // These invoices are unpaid, so on a cash basis there would be no sales to check.
  BIZ.accountingMethod = 'accruals';
  const summary = financialSections(2025)[1]!.blocks[0]!.rows!.map(([, value]) => value);
  // Each figure is rounded before it is subtracted: 634.00 - 27.33 = 606.67, where the unrounded
  // 606.6625 would show as 606.66. The last value is 27.33 - 9.09 = 18.24.
  expect(summary).toEqual(['$634.00', '$606.67', '$27.33', '$9.09', '$18.24']);
});
