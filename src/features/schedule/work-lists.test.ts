/*
 * Checks which records ask for action: quotes to schedule, quotes and invoices to send, finished
 * jobs to bill and invoices overdue. The tests fill the shared lists and read the work lists back,
 * mostly by how many records they return. Where only the state matters, hold sets the lists
 * outright. Where the moment of a change matters, put, change and autoMarkSent run under a fake
 * clock, and the order of the steps is part of the test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { change, put, restore } from '#data/records';
import { autoMarkSent } from '#features/documents/sent-mark';
import {
  approvedNeedingSchedule,
  invoicesToSend,
  jobsAwaitingQuoteSend,
  jobsToInvoice,
  overdueInvoices,
  quotesNeedingAttention,
  quotesToSend,
} from './work-lists';

const APPROVED_AT = 1_772_400_000_000;

/**
 * An approved quote of 1000 without a job. Invoices are made from it too, by overriding type and
 * status, so they keep its number and its approval unless told otherwise.
 */
const quote = (changes: Partial<Doc> = {}): Doc => ({
  id: 'd1',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  approvedAt: new Date(APPROVED_AT).toISOString(),
  items: [{ desc: 'Deck', qty: 1, price: 1000 }],
  ...changes,
});

// The lists are shared by the tests, and a record left over would upset the counts.
beforeEach(() => {
  forgetLists('vlm_');
});

// A job settles the quote only if it exists and is booked. The last row holds no document d2:
// invoicedId alone is enough.
test.each<[string, Partial<Doc>, Job[], boolean]>([
  ['without a job', {}, [], true],
  ['whose job is gone', { jobId: 'j1' }, [], true],
  ['whose job waits for it', { jobId: 'j1' }, [{ id: 'j1', status: 'quote-pending' }], true],
  ['whose job is booked', { jobId: 'j1' }, [{ id: 'j1', status: 'confirmed' }], false],
  ['that was invoiced', { invoicedId: 'd2' }, [], false],
])('an approved quote %s needs a day: %s', (_, changes, jobs, needed) => {
  hold('jobs', jobs);
  hold('docs', [quote(changes)]);
  expect(approvedNeedingSchedule()).toHaveLength(Number(needed));
});

/**
 * What an invoice for half of the quote remembers: piece d1 of 1000, and the 500 left over, which
 * is to be charged later.
 */
const RESTED: Doc['pieces'] = [
  { id: 'd1', amount: 1000, ongoing: true },
  { id: 'd1+500', of: 'd1', amount: 500, answer: 'charge' },
];
/**
 * The same halves, but the open 500 is let go, so the quote is over at 500.
 */
const ENDED: Doc['pieces'] = [RESTED[0]!, { ...RESTED[1]!, answer: 'leave' }];

// quoted, bill and rest change the quote, its first invoice and a second one. Paying the deposit
// counts as a yes: the sent quote needs a day once 500 is paid, while a cancelled one doesn't even
// then.
test.each<{
  what: string;
  quoted?: Partial<Doc>;
  bill: Partial<Doc>;
  rest?: Partial<Doc>;
  needed: boolean;
}>([
  { what: 'approved, with a deposit to pay', bill: { amountPaid: 0 }, needed: true },
  { what: 'sent, with a deposit to pay', quoted: { status: 'sent' }, bill: {}, needed: false },
  {
    what: 'sent, and its deposit paid',
    quoted: { status: 'sent' },
    bill: { amountPaid: 500 },
    needed: true,
  },
  { what: 'cancelled', quoted: { status: 'cancelled' }, bill: { amountPaid: 500 }, needed: false },
  {
    what: 'billed in part, with the rest to come on the next invoice',
    bill: { pieces: RESTED },
    needed: true,
  },
  {
    what: 'billed by two invoices',
    bill: { pieces: RESTED },
    rest: { id: 'd3', pieces: [{ id: 'd1+500', of: 'd1', amount: 500, ongoing: true }] },
    needed: false,
  },
  { what: 'over with less than it said', bill: { pieces: ENDED }, needed: false },
  {
    what: 'over with less, and has one more line since',
    quoted: { items: [{ desc: 'Deck and step', qty: 1, price: 1080 }] },
    bill: { pieces: ENDED },
    needed: true,
  },
  {
    what: 'lowered to what its invoice bills',
    quoted: { items: [{ desc: 'Deck', qty: 1, price: 500 }] },
    bill: {},
    needed: false,
  },
  {
    what: 'billed whole',
    bill: { amountPaid: 500, items: [{ desc: 'Deck', qty: 1, price: 1000 }] },
    needed: false,
  },
])('a quote that is $what needs a day: $needed', ({ quoted, bill, rest, needed }) => {
  // By default the invoice bills 500 of the quote's 1000, which leaves 500. Two such invoices
  // leave nothing, and neither does a quote lowered to 500. A quote raised to 1080 after its rest
  // was let go has 80 that nobody has answered for.
  const pieces = [{ id: 'd1', amount: 1000, ongoing: true }];
  const items = [{ desc: 'Deck', qty: 1, price: 500 }];
  hold('jobs', []);
  // This job isn't held, so whether a day is needed rests on the quote and its invoices.
  const jobId = 'gone';
  const invoice: Partial<Doc> = { id: 'd2', jobId, type: 'invoice', status: 'sent', items, pieces };
  // The row's own fields are spread last, so they win over the defaults.
  hold('docs', [
    quote({ jobId, invoicedId: 'd2', ...quoted }),
    quote({ ...invoice, ...bill }),
    ...(rest ? [quote({ ...invoice, ...rest })] : []),
  ]);
  expect(approvedNeedingSchedule()).toHaveLength(Number(needed));
});

// Only invoicedId differs between the two halves; the status stays sent.
test('a sent quote waits for its answer until it has an invoice', () => {
  hold('docs', [quote({ status: 'sent' })]);
  expect(quotesNeedingAttention()).toHaveLength(1);
  hold('docs', [quote({ status: 'sent', invoicedId: 'd2' })]);
  expect(quotesNeedingAttention()).toHaveLength(0);
});

test('a job leaves the quotes to send when its quote goes out', () => {
  hold('jobs', [{ id: 'j1', status: 'quote-pending' }]);
  hold('docs', [quote({ jobId: 'j1', status: 'draft' })]);
  expect(jobsAwaitingQuoteSend()).toHaveLength(1);
  hold('docs', [quote({ jobId: 'j1', status: 'sent' })]);
  expect(jobsAwaitingQuoteSend()).toHaveLength(0);
});

// The job's first quote has gone out in each row, so only the draft d2 can make it ask. In the
// third row the job's id is the draft's id with '_job' added, which marks it as booked from that
// draft.
test.each<{ what: string; job?: Partial<Job>; draft?: Partial<Doc>; count: number }>([
  { what: 'for extra work on a booked job', count: 1 },
  { what: 'of a job that is over', job: { status: 'done' }, count: 0 },
  { what: 'that the job was booked from', job: { id: 'd2_job' }, count: 0 },
  { what: 'that waits for its site visit', draft: { visitDate: '2026-03-05' }, count: 0 },
])('a quote $what waits to be sent: $count', ({ job, draft, count }) => {
  hold('jobs', [{ id: 'j1', status: 'confirmed', price: 1300, ...job }]);
  // Read back from the list, because a row may have replaced the id j1.
  const jobId = lists.jobs[0]!.id;
  hold('docs', [
    quote({ jobId, status: 'sent' }),
    quote({ id: 'd2', jobId, status: 'draft', ...draft }),
  ]);
  expect(jobsAwaitingQuoteSend()).toHaveLength(count);
});

// A draft is named after a try to send it or a payment above 0; an amountPaid of 0 is no payment.
// The tried quote of j1 is missing because j1 already asks for it, and naming both would show the
// same work twice.
test('a draft that somebody has tried to send, or been paid for, is named once, and others aren’t', () => {
  const named = () => [...quotesToSend(), ...invoicesToSend(todayStr())].map(({ id }) => id);
  const draft = (id: string, fields: Partial<Doc>) => quote({ id, status: 'draft', ...fields });
  hold('jobs', [{ id: 'j1', status: 'quote-pending' }]);
  hold('docs', [
    draft('quiet', {}),
    draft('tried', { sendTried: true }),
    draft('of a job that asks', { sendTried: true, jobId: 'j1' }),
    draft('invoice', { sendTried: true, type: 'invoice' }),
    draft('quiet invoice', { type: 'invoice', amountPaid: 0 }),
    draft('part-paid', { type: 'invoice', amountPaid: 50 }),
  ]);
  expect(named()).toEqual(['j1', 'tried', 'invoice', 'part-paid']);
  // Marking the drafts sent takes them off, while j1 stays: its own quote is still a draft.
  for (const id of ['tried', 'invoice', 'part-paid']) autoMarkSent(id);
  expect(named()).toEqual(['j1']);
});

// The steps build on one another: each starts from the job and documents that the last one left,
// so they can't be reordered or run alone.
test('a finished job asks for its invoice for a week, and again when more of it is to bill', () => {
  // Month 2 is March, and days past its end roll over: 39 is 8 April. Noon keeps the date well
  // away from midnight.
  const day = (date: number) => vi.setSystemTime(new Date(2026, 2, date, 12));
  const asks = () => jobsToInvoice(todayStr()).length > 0;
  const line = { id: 'l1', desc: 'Skip hire', qty: '1', price: 80 };
  vi.useFakeTimers();
  // The clock is set before the job is put in, so the job is finished on 1 March by the clock as
  // well as by its date.
  day(1);
  hold('jobs', []);
  hold('docs', [quote({ status: 'sent', jobId: 'j1', items: [line] })]);
  put('jobs', { id: 'j1', date: '2026-03-01', status: 'done', price: 1300 });
  // The clock moves before the question is asked. Seven days after 1 March the job still asks; on
  // the eighth it has stopped.
  const askedOn = [8, 9].map((date) => (day(date), asks()));
  expect(askedOn).toEqual([true, false]);

  const late: [string, () => unknown][] = [
    ['a receipt', () => change('jobs', 'j1', { lineItems: [line] })],
    ['a new price', () => change('jobs', 'j1', { lineItems: [{ ...line, price: 90 }] })],
    ['a late approval', () => change('docs', 'd1', { status: 'approved' })],
    ['work that goes on', () => change('jobs', 'j1', { status: 'confirmed' })],
    ['work that is over again', () => change('jobs', 'j1', { status: 'done' })],
    [
      'a price that has risen since its invoice',
      () => {
        // The invoice covers the job, its extra line and its quote. The price then goes from the
        // billed 1300 to 1450, and the 150 on top is new to bill.
        const pieces = ['j1', 'l1', 'd1'].map((id) => ({ id, amount: 1300 }));
        put('docs', quote({ id: 'd2', type: 'invoice', status: 'sent', jobId: 'j1', pieces }));
        change('jobs', 'j1', { price: 1450 });
      },
    ],
  ];
  let date = 9;
  for (const [what, happens] of late) {
    // Ten days are more than the week, so the job must be silent before the next change; otherwise
    // its asking afterwards would prove nothing.
    day((date += 10));
    expect([what, asks()]).toEqual([what, false]);
    happens();
    // Asking is expected only while the job is done, so 'work that goes on' must stay silent. The
    // name stands in the comparison to show which step failed.
    expect([what, asks()]).toEqual([what, lists.jobs[0]!.status === 'done']);
  }
  // A note, or putting back the record as it is, brings nothing to bill and must not start the
  // week again.
  day((date += 10));
  change('jobs', 'j1', { notes: 'Gate' });
  restore('jobs', lists.jobs[0]!);
  expect(asks()).toBe(false);
  vi.useRealTimers();
});

test('what an invoice for a part leaves is asked for once that goes out, weeks after the work', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 1, 12) });
  hold('jobs', []);
  hold('docs', []);
  put('jobs', { id: 'j1', date: '2026-03-01', status: 'done', price: 1300 });
  // The piece stands for the whole 1300, while the invoice's line bills 1000, so 300 is left and
  // the piece is still ongoing.
  const pieces = [{ id: 'j1', amount: 1300, ongoing: true }];
  put('docs', quote({ type: 'invoice', status: 'draft', jobId: 'j1', pieces }));
  // 19 days after the work its own week is long over, and the draft hasn't gone out. Sending it is
  // what makes the job ask for the rest.
  vi.setSystemTime(new Date(2026, 2, 20, 12));
  expect(jobsToInvoice(todayStr())).toHaveLength(0);
  autoMarkSent('d1');
  expect(jobsToInvoice(todayStr())).toHaveLength(1);
  vi.useRealTimers();
});

// A missing price doesn't silence a job; being closed, belonging to a series or having an invoice
// does. The invoice in the last row names the job without an amount, and that is enough.
test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; asks: boolean }>([
  { what: 'that nobody has priced', asks: true },
  { what: 'that was closed by hand', job: { status: 'invoiced' }, asks: false },
  { what: 'that is a visit of a series', job: { seriesId: 's' }, asks: false },
  {
    what: 'whose invoice was written by hand',
    docs: [quote({ type: 'invoice', status: 'sent', jobId: 'j1', pieces: [{ id: 'j1' }] })],
    asks: false,
  },
])('a finished job without a price $what asks for its invoice: $asks', ({ job, docs, asks }) => {
  hold('jobs', [{ id: 'j1', date: todayStr(), status: 'done', ...job }]);
  hold('docs', docs ?? []);
  expect(jobsToInvoice(todayStr())).toHaveLength(Number(asks));
});

// Without a due date an invoice has seven days: one of 1 March is overdue from the 9th. A due date
// replaces that, and the day itself is still in time.
test.each([
  ['2026-03-08', {}, 0],
  ['2026-03-09', {}, 1],
  ['2026-03-20', { dueDate: '2026-03-20' }, 0],
  ['2026-03-21', { dueDate: '2026-03-20' }, 1],
  ['2026-03-21', { status: 'paid' as const }, 0],
])('on %s an invoice of 1 March %o is overdue: %i', (today, changes, count) => {
  // overdueInvoices takes no day, so the clock has to be set. Half past midnight is local time,
  // when the date in UTC can still be yesterday's, so a count by UTC would be a day behind in
  // zones ahead of it.
  vi.useFakeTimers({ now: new Date(`${today}T00:30`) });
  hold('docs', [quote({ type: 'invoice', status: 'sent', date: '2026-03-01', ...changes })]);
  expect(overdueInvoices()).toHaveLength(count);
  vi.useRealTimers();
});
