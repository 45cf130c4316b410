/*
 * Covers how an expense becomes a line on a job or document: the sum charged, the line itself, the
 * message about where it went and the targets on offer. Each test starts from one job and one sent
 * invoice held in the lists, since the functions find their records there by id and write the line
 * back to them.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Doc, Expense, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { put } from '#data/records';
import { _expApplyBill, _expBillTargets, expBillLine, isCharged, unbill } from './billing-on';

const JOB: Job = {
  id: 'j',
  customerName: 'Jo',
  status: 'confirmed',
  date: '2026-03-02',
  lineItems: [{ id: 'l', desc: 'Tap', qty: '1', price: '80' }],
};
const INVOICE: Doc = { id: 'd', type: 'invoice', number: 'INV-7', status: 'sent', items: [] };
const TIMBER: Expense = {
  id: 'e',
  amount: '110.00',
  category: 'Materials & Supplies',
  billedTo: { kind: 'job', id: 'j', markupPct: 20 },
};

beforeEach(() => {
  hold('jobs', [JOB]);
  hold('docs', [INVOICE]);
});

// The markup is held between 0 and 1000, so 1500% on 10 charges 10 × 11 = 110, and -20% charges
// the plain 10. A negative or unreadable amount charges 0.
test.each([
  ['110.00', 20, 132],
  ['110.00', '', 110],
  [10, 33.333, 13.33],
  // Half a cent rounds up.
  ['1.00', 0.5, 1.01],
  [10, 1500, 110],
  [10, -20, 10],
  [-5, 20, 0],
  ['unknown', 20, 0],
])('%s with %s%% on top is charged at %s', (paid, markup, charged) => {
  expect(expBillLine(paid, markup)).toBe(charged);
});

test('an expense has one line on its job, whatever is saved again', () => {
  expect(isCharged(TIMBER)).toBe(false);
  expect(_expApplyBill(TIMBER)).toBe('added to the Jo job');
  // The second save finds the line by its expense and rewrites it in place: 50 with 20% on top is
  // 60.00, and the note is trimmed.
  _expApplyBill({ ...TIMBER, amount: '50', note: ' Sleepers ' });
  expect(lists.jobs[0]?.lineItems).toMatchObject([
    { id: 'l' },
    { desc: 'Sleepers', qty: '1', price: '60.00', unit: 'item', fromExpense: 'e' },
  ]);
  expect(isCharged(TIMBER)).toBe(true);
  unbill(TIMBER);
  expect(lists.jobs[0]?.lineItems).toMatchObject([{ id: 'l' }]);

  // Whoever reads this has to charge for it some other way.
  put('jobs', { ...JOB, status: 'invoiced' });
  // The job was put back without the line, so this adds it anew before the job's account is asked
  // what has been billed.
  expect(_expApplyBill(TIMBER)).toBe('added to the Jo job, which is already invoiced');
});

test.each<[string, Partial<Expense>, Partial<Doc>, string]>([
  ['goes on the document', {}, {}, 'added to INV-7'],
  [
    'says that its quote is invoiced',
    {},
    { type: 'quote', invoicedId: 'i' },
    'added to INV-7, which is already invoiced',
  ],
  ['leaves a paid one alone', {}, { status: 'paid' }, ''],
  ['leaves a void one alone', {}, { status: 'void' }, ''],
  ['is nothing without an amount', { amount: '0.00' }, {}, ''],
  ['is nothing without its document', { billedTo: { kind: 'doc', id: 'gone' } }, {}, ''],
])('a line %s', (_what, expense, doc, answer) => {
  put('docs', { ...INVOICE, ...doc });
  const billed: Expense = { ...TIMBER, billedTo: { kind: 'doc', id: 'd' }, ...expense };
  expect(_expApplyBill(billed)).toBe(answer);
  // An empty answer has to mean that nothing was written, and any other that exactly one line was.
  expect(lists.docs[0]?.items).toHaveLength(answer ? 1 : 0);
  expect(isCharged(billed)).toBe(answer !== '');
});

test('open work can be billed on to, the newest first', () => {
  hold('jobs', [
    { id: '1' },
    { id: '2', date: '2026-01-01', status: 'invoiced' },
    { id: '3', date: '2026-02-01' },
    { id: '4', status: 'finalised' },
    { id: '5', status: 'cancelled' },
    { id: '6', seriesHidden: true },
  ]);
  // Finalised and cancelled jobs, hidden ones of a series and paid documents drop out; the job
  // without a date comes after the dated ones.
  put('docs', { ...INVOICE, id: 'paid', status: 'paid' }, { ...INVOICE, id: 'q', type: 'quote' });
  expect(_expBillTargets().map(({ v }) => v)).toEqual([
    'job:3',
    'job:2',
    'job:1',
    'doc:q',
    'doc:d',
  ]);
});
