/*
 * Checks the repairs that bring records back in line after devices changed them apart: clashing
 * numbers, statuses that don't fit, payments counted twice and lost links between quotes, invoices
 * and jobs. Each test holds a damaged state in the shared lists, runs a repair and compares what
 * is left there. Cases that must stay as they are stand beside those that must change, and some
 * repairs run twice to show that they settle.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, SentLogEntry } from '#core/types';
import { hold, lists } from '#data/lists';
import {
  backfillInvoiceScope,
  backfillQuoteInvoiceLinks,
  repairDocNumberClashes,
  repairPaidQuotes,
  repairSentInvoiceJobStates,
  repairSentNumbers,
  repairSettledTwice,
  repairUnsentInvoices,
} from './doc-repairs';

// The lists outlive a test, and the repairs go over whole lists, so leftovers would change the
// results.
beforeEach(() => {
  vi.clearAllMocks();
  hold('docs', []);
  hold('jobs', []);
});

function doc(id: string, number: string, status: Doc['status'] = 'draft'): Doc {
  return { id, number, status, type: 'invoice' };
}

/**
 * Keyed by id, so that results compare equal whatever order the documents are held in.
 */
function numbers(): Record<string, string> {
  return Object.fromEntries(lists.docs.map(({ id, number }) => [id, number]));
}

test('two devices that gave out the same number agree on who keeps it', () => {
  const first = [doc('d_100', 'INV-042'), doc('d_300', 'INV-043')];
  const second = [doc('d_200', 'INV-042'), doc('d_400', 'INV-043', 'sent')];
  // Each device holds its own documents first and the pulled ones after them, hence both orders.
  const healed = [
    [first, second],
    [second, first],
  ].map(([own, pulled]) => {
    hold('docs', [...own!, ...pulled!]);
    repairDocNumberClashes();
    return numbers();
  });
  // Of two drafts the earlier id keeps 042, but a sent document keeps 043 although its id is
  // later. The ones that give way get the next numbers after the highest, 044 and 045.
  expect(healed[0]).toEqual({
    d_100: 'INV-042',
    d_200: 'INV-044',
    d_300: 'INV-045',
    d_400: 'INV-043',
  });
  // Both devices must reach the same numbers by themselves, or they would go on overwriting each
  // other.
  expect(healed[1]).toEqual(healed[0]);
});

// A number stays once it may have gone out: by status, by a missing status or by numberGiven.
// 'QT-12' and 'QT-012' differ as text, and 'My own' has no counter to take a next number from.
test('numbers that have gone out, or only look alike, stay', () => {
  hold('docs', [
    doc('d_1', 'INV-042', 'sent'),
    { ...doc('d_2', 'INV-042'), status: undefined },
    { ...doc('d_7', 'INV-042'), numberGiven: true },
    doc('d_3', 'QT-12'),
    doc('d_4', 'QT-012'),
    doc('d_5', 'My own'),
    doc('d_6', 'My own'),
  ]);
  const before = numbers();
  repairDocNumberClashes();
  expect(numbers()).toEqual(before);
});

test('a document keeps the number that its customer was sent', () => {
  const mail = (docId: string, docNumber: string, day: number) =>
    ({ id: `${docId}${day}`, docId, docNumber, at: `2026-02-0${day}` }) as SentLogEntry;
  // The latest mail counts: 'swapped' went out as INV-009 on the 1st and as INV-002 on the 3rd, so
  // INV-002 is its number.
  hold('sentLog', [
    mail('swapped', 'INV-002', 3),
    mail('swapped', 'INV-009', 1),
    mail('other', 'INV-001', 3),
    mail('renumbered', 'INV-005', 1),
    mail('draft', 'INV-007', 1),
  ]);
  // 'renumbered' stays at INV-006, because another sent document holds the INV-005 that it was
  // mailed with. The draft keeps its own number in spite of the log.
  hold('docs', [
    doc('swapped', 'INV-001', 'paid'),
    doc('other', 'INV-002', 'sent'),
    doc('by hand', 'INV-005', 'sent'),
    doc('renumbered', 'INV-006', 'sent'),
    doc('draft', 'INV-008'),
    // A device that hadn't heard of its PDF has numbered it anew.
    { ...doc('shared', 'INV-004'), numberGiven: 'INV-003' },
  ]);
  repairSentNumbers();
  // The last digits, in the order of the documents above, are enough to tell these numbers apart.
  expect(Object.values(numbers()).map((number) => Number(number.slice(-1)))).toEqual([
    2, 1, 5, 6, 8, 3,
  ]);
});

// The first row adds nothing to the base record, which goes back to draft. Signs of a real
// sending, such as sentAt, a payToken or a status set by hand, keep it sent.
test.each<[string, Partial<Doc>, Doc['status']]>([
  ['by a deposit on a draft', {}, 'draft'],
  ['and mailed', { sentAt: '2026-02-03' }, 'sent'],
  ['and has a PDF', { payToken: 't' }, 'sent'],
  ['by hand', { _log: [{ t: 2, by: '', a: 'set', f: 'status', o: 'draft', n: 'sent' }] }, 'sent'],
  [
    'since it was paid and raised apart',
    { _when: { status: 3 }, _u: 3, _set: [{ at: 3 }] },
    'draft',
  ],
  ['since it was written', { _when: { '*': 1, status: 1, 'payments/p': 2 } }, 'sent'],
])('an invoice that reads sent %s is %s', (_how, fields, status) => {
  // The status and the payment carry the same stamp, 2, as if one step wrote both. In the last row
  // the status has stamp 1, from before the payment, and stays.
  const _when = { '*': 1, status: 2, 'payments/p': 2 };
  const payments = [payment('p', 40, 1)];
  hold('docs', [{ ...doc('d_1', 'INV-001', 'sent'), payments, _u: 2, _when, ...fields }]);
  repairUnsentInvoices();
  expect(lists.docs[0]!.status).toBe(status);
});

const SENT = Date.parse('2026-02-03T00:00:00Z');

const doneAt = '2026-02-02T00:00:00Z';
/**
 * The log entry comes from the status function further down. It can be used here, while the file
 * loads, only because function declarations are hoisted.
 */
const deletedLate = { invoiceDeleted: 'd_1', _log: [status('confirmed', SENT + 1)] };

// The log entries lie one millisecond before or after the sending. A job confirmed after it counts
// as opened again and stays open, unless this very invoice had been deleted and came back.
test.each<{ job: Partial<Job>; invoice?: Partial<Doc>; closes: boolean }>([
  { job: { status: 'done', doneAt, _log: [status('done', SENT + 1)] }, closes: true },
  { job: { status: 'confirmed', _log: [status('confirmed', SENT - 1)] }, closes: true },
  { job: { status: 'confirmed', _log: [status('confirmed', SENT + 1)] }, closes: false },
  // Somebody deleted it as a draft, and it came back.
  { job: { status: 'confirmed', ...deletedLate }, closes: true },
  { job: { status: 'confirmed', ...deletedLate, invoiceDeleted: 'd_2' }, closes: false },
  // Somebody has opened it again, of which the one who sent the invoice hadn't heard.
  { job: { status: 'confirmed', doneAt, _log: [status('confirmed', SENT - 1)] }, closes: false },
  { job: { status: 'cancelled' }, closes: false },
  { job: { status: 'quote-pending' }, closes: false },
  { job: { status: 'paid' }, closes: false },
  { job: { status: 'confirmed', ongoing: true }, invoice: { amountPaid: 10 }, closes: false },
  { job: { status: 'done' }, invoice: { status: 'draft' }, closes: false },
])('a sent invoice closes a job $job: $closes', ({ job, invoice, closes }) => {
  hold('jobs', [{ id: 'j_1', ...job }]);
  // This sentAt is the same moment as SENT, on which the rows' log entries depend.
  const sent = { ...doc('d_1', 'INV-001', 'sent'), jobId: 'j_1', sentAt: '2026-02-03T00:00:00Z' };
  const items = [{ desc: 'Labour', qty: '1', price: '100' }];
  hold('docs', [{ ...sent, items, ...invoice }]);
  // The repair returns how many jobs it changed, here one at most.
  expect(repairSentInvoiceJobStates()).toBe(closes ? 1 : 0);
  expect(lists.jobs[0]!.status).toBe(closes ? 'invoiced' : job.status);
});

// With several invoices a job is paid only when all of them are: one still sent takes it back to
// invoiced. A finalised job is left alone.
test.each<{ was: Job['status']; invoices: Doc['status'][]; is: Job['status'] }>([
  { was: 'paid', invoices: ['paid', 'sent'], is: 'invoiced' },
  { was: 'invoiced', invoices: ['paid', 'paid'], is: 'paid' },
  { was: 'invoiced', invoices: ['paid', 'sent'], is: 'invoiced' },
  { was: 'finalised', invoices: ['paid'], is: 'finalised' },
])('$was by two who billed and paid apart, with $invoices a job is $is', (story) => {
  const { was, invoices, is } = story;
  const ofJob = { jobId: 'j_1', pieces: [{ id: 'j_1' }] };
  hold('jobs', [{ id: 'j_1', price: 100, status: was }]);
  hold(
    'docs',
    invoices.map((status, at) => ({ ...doc(`d_${at}`, `INV-00${at}`, status), ...ofJob })),
  );
  repairSentInvoiceJobStates();
  expect(lists.jobs[0]!.status).toBe(is);
});

test('an invoice that one made a quote of while its customer paid by card stays an invoice', () => {
  const payments = [payment('c', 100, 1, 'stripe')];
  const quote = { ...doc('d_1', 'INV-001', 'paid'), type: 'quote', payments } as const;
  // The entry of -100 cancels the card payment, so no money is left on this one and it may stay a
  // quote.
  const forgotten = [...payments, payment('fix_0', -100, 1, 'stripe')];
  hold('docs', [
    { ...quote, amountPaid: 100 },
    { ...quote, id: 'd_2', payments: forgotten, amountPaid: 0 },
  ]);
  repairPaidQuotes();
  expect(lists.docs.map(({ type }) => type)).toEqual(['invoice', 'quote']);
});

test('a job that is opened again after its deleted invoice came back stays open', () => {
  const job: Job = { id: 'j_1', price: 100, status: 'confirmed', ...deletedLate };
  hold('jobs', [job]);
  hold('docs', [{ ...doc('d_1', 'INV-001', 'sent'), jobId: 'j_1', sentAt: doneAt }]);
  expect(repairSentInvoiceJobStates()).toBe(1);
  // Only the status is set back; what the first repair left on the records stays. That has to be
  // enough for the second run to respect the reopening.
  hold('jobs', [{ ...lists.jobs[0]!, status: 'confirmed' }]);
  expect(repairSentInvoiceJobStates()).toBe(0);
});

/**
 * Has to stand above the table below, which calls it while the file loads; a const can't be used
 * before its line.
 */
const payment = (id: string, amount: number, hour: number, method = 'other') => ({
  id,
  amount,
  date: `2026-02-03T0${hour}:00:00Z`,
  method,
});

// The last figure is what should count as paid. In the first row 100 was entered as the rest
// beside a known 40, so 140 comes down to 100. Money that arrived afterwards still adds up: 40,
// 100 and 30 make 130, not 170.
test.each([
  ['a part payment', [payment('p', 40, 1, 'cash'), payment('rest_0', 100, 2)], 100],
  ['a card payment', [payment('p', 100, 1, 'stripe'), payment('rest_0', 100, 2)], 100],
  [
    'two who knew different parts',
    [40, 100, 60].map((sum, at) => payment(['p', 'rest_0', 'rest_1'][at]!, sum, at + 1)),
    100,
  ],
  [
    'two payments, by two who knew one or none',
    [40, 60, 100, 60].map((sum, at) => payment(['p', 'q', 'rest_0', 'rest_1'][at]!, sum, at + 1)),
    100,
  ],
  [
    'a part payment, before more money came',
    [payment('p', 40, 1, 'cash'), payment('rest_0', 100, 2), payment('q', 30, 3, 'cash')],
    130,
  ],
  [
    'a part payment, while it was dearer',
    [payment('p', 40, 1, 'cash'), payment('rest_0', 120, 2), payment('fix_1', -40, 2)],
    120,
  ],
  ['money that came later', [payment('rest_0', 100, 1), payment('p', 40, 2, 'cash')], 140],
  ['money that was counted', [payment('p', 60, 1, 'cash'), payment('rest_1', 60, 2)], 120],
])('an invoice marked paid beside %s', (_what, payments, amountPaid) => {
  const paid = payments.reduce((sum, { amount }) => sum + amount, 0);
  const items = [{ desc: 'Labour', qty: '1', price: '100' }];
  hold('docs', [{ ...doc('d_1', 'INV-001', 'paid'), items, payments, amountPaid: paid }]);
  repairSettledTwice();
  // The second run must find nothing more to correct, or the amount would shrink each time.
  repairSettledTwice();
  expect(lists.docs[0]!.amountPaid).toBe(amountPaid);
  // The list of payments has to add up to the same figure, so correcting amountPaid alone would
  // not pass.
  const sum = lists.docs[0]!.payments!.reduce((total, { amount }) => total + Number(amount), 0);
  expect(sum).toBe(amountPaid);
});

function status(to: string, t: number) {
  return { t, by: '', a: 'set-status', f: to };
}

test('an invoice that came back after its delete is that of its quote again', () => {
  // The invoice's pieces name 'd_1', and through them the quote is found again.
  hold('docs', [
    { ...doc('d_1', 'QT-001', 'sent'), type: 'quote', invoicedId: '' },
    { ...doc('d_1_inv', 'INV-001'), pieces: [{ id: 'd_1' }] },
  ]);
  backfillQuoteInvoiceLinks();
  expect(lists.docs[0]!.invoicedId).toBe('d_1_inv');
});

// Only 'd_3' is both a draft and without pieces, so it alone takes over the scope. 'd_2' belongs
// to a job without an invoice and stays unlinked.
test('quotes find the invoice of their job, older drafts the scope of their quote', () => {
  const quote: Doc = { ...doc('d_1', 'QT-001', 'approved'), type: 'quote', jobId: 'j_1' };
  const invoice: Doc = { ...doc('d_3', 'INV-001'), jobId: 'j_1' };
  hold('docs', [
    { ...quote, bundle: true, scope: 'New bathroom' },
    { ...quote, id: 'd_2', jobId: 'j_2' },
    invoice,
    // What the customer has stays as it is, and so does what says which work it bills.
    { ...invoice, id: 'd_4', status: 'sent' },
    { ...invoice, id: 'd_5', pieces: [{ id: 'd_9' }] },
  ]);
  backfillQuoteInvoiceLinks();
  backfillInvoiceScope();
  expect(lists.docs.map(({ invoicedId, scope }) => [invoicedId, scope])).toEqual([
    ['d_3', 'New bathroom'],
    [undefined, undefined],
    [undefined, 'New bathroom'],
    [undefined, undefined],
    [undefined, undefined],
  ]);
  const mended = lists.docs;
  backfillQuoteInvoiceLinks();
  backfillInvoiceScope();
  // The very same array: when nothing is left to mend, the repairs write nothing.
  expect(lists.docs).toBe(mended);
});
