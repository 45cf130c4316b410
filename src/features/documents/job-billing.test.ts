/*
 * Checks how invoices move a job's status, when answers that let work go are dropped, and when a
 * second invoice for the same work raises a question. The tests fill the job and document lists,
 * call one function and read the lists or the last question. Questions are answered with no by
 * default, so a true from isBilledOnce means that nobody was asked.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { ask } from '#ui/dialogs';
import { askAgain, billAgain, endBilledJob, isBilledOnce } from './job-billing';

vi.mock('#ui/dialogs', () => ({ ask: vi.fn(async () => false) }));
// Stands in for the real status change by holding the job alone with its new status, which the
// tests then read from the list.
vi.mock('#features/jobs/job-status', () => ({
  amendJobStatus: (job: Job, status: Job['status']) => hold('jobs', [{ ...job, status }]),
}));

const invoice: Doc = {
  id: 'i',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'j',
  pieces: [{ id: 'j' }],
};
const extra = { id: 'l', desc: 'Skip hire', qty: '1', price: 80 };

beforeEach(() => {
  vi.clearAllMocks();
  hold('docs', [invoice]);
});

// Fields of a case go over a job priced 250, and the sent invoice for piece 'j' is used unless the
// case has its own documents. An extra line that no invoice names keeps the job at done; once a
// second, unpaid invoice names 'l', a paid job goes back to invoiced.
test.each<{ job: Partial<Job>; docs?: Doc[]; next: Job['status'] }>([
  { job: { status: 'confirmed' }, next: 'invoiced' },
  { job: { status: 'done', lineItems: [extra] }, next: 'done' },
  { job: { status: 'done' }, docs: [{ ...invoice, status: 'paid' }], next: 'paid' },
  {
    job: { status: 'paid', lineItems: [extra] },
    docs: [
      { ...invoice, status: 'paid' },
      { ...invoice, id: 'x', pieces: [{ id: 'l' }] },
    ],
    next: 'invoiced',
  },
  { job: { status: 'confirmed', doneAt: '2026-02-03' }, next: 'confirmed' },
  {
    job: { status: 'confirmed', doneAt: '2026-02-03', openedByPayment: true },
    docs: [{ ...invoice, status: 'paid' }],
    next: 'paid',
  },
  // An older version has opened it at a part payment.
  {
    job: { status: 'confirmed', doneAt: '2026-02-03', ongoing: true },
    docs: [{ ...invoice, status: 'paid' }],
    next: 'paid',
  },
  { job: { status: 'finalised' }, next: 'finalised' },
  { job: { status: 'finalised' }, docs: [{ ...invoice, status: 'paid' }], next: 'paid' },
])('a job $job becomes $next by its invoices', ({ job, docs = [invoice], next }) => {
  hold('jobs', [{ id: 'j', price: 250, ...job }]);
  hold('docs', docs);
  endBilledJob('j');
  expect(lists.jobs[0]?.status).toBe(next);
});

test('of two drafts for the rest of a part invoice one leaves without a question', async () => {
  hold('jobs', [{ id: 'j', price: 400 }]);
  const items = [{ desc: 'Deck', qty: 1, price: 200 }];
  // The job is 400 and the first invoice charges 200 of it, so the piece 'j+200' stands for the
  // 200 that are left. Both drafts bill that same rest.
  const rest = { items, pieces: [{ id: 'j+200', of: 'j', amount: 200, ongoing: true }] };
  const half = { ...invoice, items, pieces: [{ id: 'j', amount: 400, ongoing: true }] };
  const [second, third] = ['x2', 'x3'].map((id): Doc => ({
    ...half,
    ...rest,
    id,
    number: id,
    status: 'draft',
  }));
  hold('docs', [half, second!, third!]);
  // The other draft is left out of the comparison, as it hasn't gone out, and the first invoice
  // covers a different part.
  expect(await isBilledOnce('x2')).toBe(true);
  hold('docs', [half, { ...second!, status: 'sent' }, third!]);
  expect(await isBilledOnce('x3')).toBe(false);
  expect(vi.mocked(ask).mock.lastCall?.[0]).toMatch('x2');
});

test.each<{ what: string; billed: number; stays: boolean }>([
  { what: 'all that there was then', billed: 1000, stays: true },
  { what: 'a part of that', billed: 400, stays: false },
])('a rise that was let go beside an invoice for $what stays so: $stays', ({ billed, stays }) => {
  const job: Job = { id: 'j', status: 'confirmed', price: 1100 };
  // The ids carry what was billed before: 1000 + 100 makes the new price of 1100, and 400 + 600
  // makes the 1000 noted at the time.
  const rise = { id: 'j+1000', of: 'j', amount: 100, answer: 'leave' } as const;
  const rest = { id: 'j+400', of: 'j', amount: 600, answer: 'leave' } as const;
  const noted = { id: 'j', amount: 1000, ongoing: true };
  const items = [{ id: 'j', desc: 'Deck', qty: 1, price: billed }];
  hold('docs', [{ ...invoice, items, pieces: [noted, ...(stays ? [rise] : [rest, rise])] }]);
  // The job is open before and after, so askAgain doesn't return early. With 400 of 1000 billed
  // the work is only partly settled, and both answers go; with all 1000 billed, the declined rise
  // stays.
  askAgain(job, job);
  expect(lists.docs).toMatchObject([{ pieces: stays ? [noted, rise] : [noted] }]);
});

test('a deleted invoice frees its work, whether or not it was paid', () => {
  hold('docs', []);
  for (const status of ['invoiced', 'paid'] as const) {
    // Held anew for each status, since billAgain changes the job. With no invoice left, doneAt
    // brings it back to done.
    hold('jobs', [{ id: 'j', price: 250, status, doneAt: '2026-02-03T05:00:00Z' }]);
    billAgain('j', 'i');
    expect(lists.jobs[0]?.status).toBe('done');
  }
});

test('an invoice for work that another one has billed says so before it leaves', async () => {
  hold('jobs', [{ id: 'j', price: 250 }]);
  const second: Doc = { ...invoice, id: 'x', number: 'INV-002', status: 'draft' };
  hold('docs', [{ ...invoice, status: 'draft' }, second]);
  expect(await isBilledOnce('x')).toBe(true);
  hold('docs', [invoice, second]);
  expect(await isBilledOnce('x')).toBe(false);
  expect(vi.mocked(ask).mock.lastCall?.[0]).toMatch('INV-001');

  // Both were made of one quote, without a job.
  hold('jobs', []);
  // With no job to look up, the candidates are all invoices in the list, and the shared piece 'q'
  // is what links these two.
  const ofQuote = { jobId: null, pieces: [{ id: 'q' }] };
  hold('docs', [
    { ...invoice, ...ofQuote },
    { ...second, ...ofQuote },
  ]);
  expect(await isBilledOnce('x')).toBe(false);
});
