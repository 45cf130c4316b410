import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { toast } from '#ui/message-bar';
import { markPaid, recordPayment } from './invoice-payments';

vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#features/jobs/job-status', () => ({
  setJobStatus: (job: Job, status: Job['status']) => {
    hold('jobs', [{ ...job, status }]);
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
  expect(lists.docs[0]).toMatchObject({ status: 'sent', amountPaid: 100 });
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
  expect(lists.jobs[0].status).toBe(next);
});
