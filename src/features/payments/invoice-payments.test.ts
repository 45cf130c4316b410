import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { draftOf, joined } from '#core/record-versions';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { put } from '#data/records';
import { matchMoney } from '#features/documents/doc-money';
import { toast } from '#ui/message-bar';
import { markPaid, recordPayment } from './invoice-payments';

vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#features/jobs/job-status', () => ({
  amendJobStatus: (job: Job, status: Job['status'], fields?: Partial<Job>) => {
    hold('jobs', [{ ...job, status, ...fields }]);
  },
}));

const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'draft',
  jobId: 'j_1',
  gst: '10',
  items: [{ desc: 'Labour', qty: '1', price: '300' }],
};

beforeEach(() => {
  vi.clearAllMocks();
  hold('docs', [invoice]);
  hold('jobs', []);
});

test('an invoice is paid in parts, never beyond its total', () => {
  expect(recordPayment('d_1', 'abc')).toBe(false);
  expect(toast).toHaveBeenLastCalledWith('Enter a payment amount');
  expect(recordPayment('d_1', '100.001', 'cash')).toBe(true);
  expect(toast).toHaveBeenLastCalledWith('Payment recorded — balance $230.00');
  expect(lists.docs[0]).toMatchObject({ status: 'draft', amountPaid: 100 });
  expect(lists.docs[0]).not.toHaveProperty('paidAt');

  expect(recordPayment('d_1', 500)).toBe(true);
  expect(toast).toHaveBeenLastCalledWith('Invoice paid in full ✓');
  const paid = lists.docs[0];
  expect(paid).toMatchObject({
    status: 'paid',
    amountPaid: 330,
    paidAt: expect.any(String),
    payments: [
      { amount: 100, method: 'cash' },
      { amount: 230, method: 'other' },
    ],
    _log: [
      { a: 'part-paid', f: '$100.00 · cash' },
      { a: 'paid', f: '$230.00' },
    ],
  });

  expect(recordPayment('d_1', 10)).toBe(false);
  markPaid('d_1');
  expect(toast).toHaveBeenLastCalledWith('Already paid in full');
  expect(lists.docs[0]).toBe(paid);
});

test.each<{ job: Partial<Job>; amount: number; next: Job['status'] }>([
  { job: { status: 'finalised' }, amount: 330, next: 'paid' },
  { job: { status: 'invoiced' }, amount: 10, next: 'invoiced' },
  { job: { status: 'invoiced', ongoing: true }, amount: 10, next: 'confirmed' },
  { job: { status: 'pending', ongoing: true }, amount: 10, next: 'pending' },
])('$amount dollars of 330 take a job $job to $next', ({ job, amount, next }) => {
  hold('jobs', [{ id: 'j_1', ...job }]);
  recordPayment('d_1', amount);
  expect(lists.jobs[0]!.status).toBe(next);
});

describe('two people mark an invoice paid before they hear of each other', () => {
  const sent: Doc = { ...invoice, status: 'sent', _u: 1 };
  const paidAt = (time: number, doc = sent) => {
    vi.useFakeTimers({ now: time });
    hold('docs', [doc]);
    markPaid('d_1');
    return lists.docs[0]!;
  };
  const takenBackAt = (time: number, paid: Doc) => {
    vi.useFakeTimers({ now: time });
    const open = { ...draftOf(paid), status: 'sent' as const };
    matchMoney(open, paid);
    put('docs', open);
    return lists.docs[0]!;
  };
  afterEach(() => void vi.useRealTimers());

  test.each([
    { what: 'it was paid once', here: paidAt(1000), there: paidAt(2000), status: 'paid', sum: 330 },
    {
      what: 'one of them takes it back: nothing was paid',
      here: takenBackAt(3000, paidAt(1000)),
      there: paidAt(2000),
      status: 'sent',
      sum: 0,
    },
    {
      what: 'the other one did after it was taken back: it was paid',
      here: takenBackAt(2000, paidAt(1000)),
      there: paidAt(3000),
      status: 'paid',
      sum: 330,
    },
  ])('$what', ({ here, there, status, sum }) => {
    for (const doc of [joined(here, there), joined(there, here)]) {
      expect(doc).toMatchObject({ status, amountPaid: sum });
      expect(doc.payments?.reduce((total, { amount }) => total + Number(amount), 0)).toBe(sum);
    }
  });
});
