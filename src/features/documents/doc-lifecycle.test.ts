/*
 * Runs the document steps against in-memory lists that `hold` fills, while the editor, the viewer
 * and scheduling are mocks. Results are read back from `lists` and from which mock was called with
 * what. Steps that lead to another screen do so after a delay, so their tests run the fake timers
 * before they look. Before each test the lists go back to one sent quote and no jobs, and a test
 * that needs something else replaces a list itself.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { toast } from '#ui/message-bar';
import { offerInvoice } from './auto-invoice';
import { draft } from './doc-draft';
import { newDoc } from './doc-editor';
import { duplicateDoc, invoiceFromJob, markApproved, markSent, toInvoice } from './doc-lifecycle';
import { viewDoc } from './doc-viewer';
import { scheduleFromQuote, scheduleLinkedJob } from './schedule-approved';

// The rest of the paint module stays real. Only `control` is replaced, because `writeInvoice` sets
// the value of the GST field, and no form is drawn here.
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  control: () => ({}),
}));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#features/schedule/schedule', () => ({
  renderWeek: vi.fn(),
}));
// A fixed token tells a newly made link from the 'old' one that the quote carries.
vi.mock('./customer-links', () => ({ generateApprovalToken: () => 'new' }));
// A spy keeps the real function running and records its calls, so the last test can use its true
// answer first and force another one later.
vi.mock('./auto-invoice', { spy: true });
vi.mock('./doc-editor', () => ({ newDoc: vi.fn(), editDoc: vi.fn() }));
vi.mock('./doc-form-look', () => ({ setBundle: vi.fn() }));
vi.mock('./doc-lines', () => ({ renderLI: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));
vi.mock('./schedule-approved', () => ({ scheduleFromQuote: vi.fn(), scheduleLinkedJob: vi.fn() }));

const quote: Doc = {
  id: 'd_1',
  number: 'QT-007',
  type: 'quote',
  status: 'sent',
  sentAt: '2026-02-03T00:00:00Z',
  customerName: 'Anna',
  jobId: 'j_1',
  approvalToken: 'old',
  visitDate: '2026-02-01',
  visitNotes: 'Dog',
  items: [{ desc: 'Tiling', qty: '2', price: '400' }],
  _log: [{ t: 1, by: '', a: 'new' }],
};

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  hold('docs', [quote]);
  // The quote names job j_1, but that job exists only in tests that put it here.
  hold('jobs', []);
});

test('a quote becomes one draft invoice of its own and is tied to it', () => {
  toInvoice('d_1');
  const [before, invoice] = lists.docs;
  expect(before).toMatchObject({ status: 'sent', invoicedId: invoice!.id });
  expect(invoice).toMatchObject({
    number: 'INV-001',
    type: 'invoice',
    status: 'draft',
    jobId: 'j_1',
    items: quote.items,
  });
  // The first two go with the lifecycle fields that every copy loses; `invoicedId` goes because
  // `toInvoice` names it as dropped.
  for (const field of ['approvalToken', 'sentAt', 'invoicedId']) {
    expect(invoice).not.toHaveProperty(field);
  }
  // The copy loses the quote's log, so this one entry was written for the invoice.
  expect(invoice!._log?.map(({ a }) => a)).toEqual(['new']);

  // The second call finds the invoice that the quote already has, shows it and stops before a copy
  // is made.
  toInvoice('d_1');
  expect(lists.docs).toHaveLength(2);
  expect(viewDoc).toHaveBeenLastCalledWith(invoice!.id);
});

test('a copy of a paid invoice owes everything and belongs to no job', () => {
  const paid = {
    paidAt: '2026-02-04T00:00:00Z',
    payToken: 'pay',
    xeroInvoiceId: 'x',
    amountPaid: 800,
  };
  hold('docs', [{ ...quote, ...paid, type: 'invoice', number: 'INV-007', status: 'paid' }]);
  duplicateDoc('d_1');
  const copy = lists.docs[1];
  expect(copy).toMatchObject({ number: 'INV-008', status: 'draft', customerName: 'Anna' });
  // The keys themselves have to be gone: a key that is left with the value undefined would still
  // count as a property.
  for (const field of [...Object.keys(paid), 'jobId', 'visitDate', 'visitNotes']) {
    expect(copy).not.toHaveProperty(field);
  }
});

test('a quote marked sent keeps the link that the customer may hold', () => {
  markSent('d_1');
  expect(lists.docs[0]).toMatchObject({ status: 'sent', approvalToken: 'old' });
  // Without a token there is no link to protect, so one is generated.
  hold('docs', [{ ...quote, approvalToken: undefined }]);
  markSent('d_1');
  expect(lists.docs[0]!.approvalToken).toBe('new');
});

test('an invoice that was handed over is sent, and due when its PDF says', () => {
  // Months count from zero here: this is 12 February 2026, two days after the invoice's due date.
  vi.setSystemTime(new Date(2026, 1, 12, 9));
  const invoice = { ...quote, type: 'invoice', status: 'draft', dueDate: '2026-02-10' } as const;
  // Fills both lists anew, so that the two cases don't see each other's changes.
  const dueAfter = (numberGiven: boolean) => {
    hold('docs', [{ ...invoice, numberGiven }]);
    hold('jobs', [{ id: 'j_1', status: 'done' }]);
    markSent('d_1');
    expect([lists.docs[0]!.status, lists.jobs[0]!.status]).toEqual(['sent', 'invoiced']);
    return lists.docs[0]!.dueDate;
  };
  // With its number given out the invoice keeps 10 February; otherwise the due date is set again,
  // to seven days after the 12th.
  expect([dueAfter(true), dueAfter(false)]).toEqual(['2026-02-10', '2026-02-19']);
});

// Without the job, the quote's `jobId` becomes null and scheduling starts from the quote. A
// pending job is scheduled itself, and a confirmed one needs neither step.
test.each<{ job?: Job['status']; next?: unknown; jobId: string | null }>([
  { next: scheduleFromQuote, jobId: null },
  { job: 'quote-pending', next: scheduleLinkedJob, jobId: 'j_1' },
  { job: 'confirmed', jobId: 'j_1' },
])('after an approval a job that is $job is scheduled if need be', ({ job, next, jobId }) => {
  if (job) hold('jobs', [{ id: 'j_1', status: job }]);
  markApproved('d_1');
  vi.runAllTimers();
  expect(lists.docs[0]).toMatchObject({ status: 'approved', jobId });
  // The quote has no `approvedBy`, so the log falls back to 'the client'.
  expect(lists.docs[0]!._log?.at(-1)).toMatchObject({ a: 'approved', w: 'the client' });
  for (const schedule of [scheduleFromQuote, scheduleLinkedJob]) {
    expect(schedule).toHaveBeenCalledTimes(schedule === next ? 1 : 0);
  }
  const message = next ? 'Quote approved — pick a slot when ready' : 'Quote approved ✓';
  expect(toast).toHaveBeenLastCalledWith(message);
});

test('the invoice of a job is shown, offered or written', () => {
  const job: Job = { id: 'j_1', ongoing: true, customerName: 'Anna', price: 250 };
  hold('jobs', [job]);
  invoiceFromJob('j_1');
  vi.runAllTimers();
  // Open-ended work can't be offered: the editor opens with what it comes to by now.
  expect(newDoc).toHaveBeenCalledExactlyOnceWith('invoice', 'j_1');
  expect(draft.lineItems).toMatchObject([{ qty: '1', price: 250 }]);

  // Forces one accepted offer: `writeInvoice` must then not run, so the editor's call count stays
  // at one.
  vi.mocked(offerInvoice).mockReturnValueOnce(true);
  invoiceFromJob('j_1');
  vi.runAllTimers();
  expect(newDoc).toHaveBeenCalledTimes(1);

  // An invoice that exists is shown at once, without the delay, so no timers are run here.
  hold('docs', [{ ...quote, type: 'invoice' }]);
  invoiceFromJob('j_1');
  expect(viewDoc).toHaveBeenCalledExactlyOnceWith('d_1');
});
