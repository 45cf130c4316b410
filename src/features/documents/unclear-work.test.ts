/*
 * Follows work that the records can't tell about from question to answer: unclearWork asks,
 * chargeToo, leaveOut or endQuote answers, and the next invoice or question shows what came of it.
 * An answer is kept in one of three places: on the quote or job itself, in the pieces of an
 * invoice, or in leftOff, which lasts until forgetLeftOff. As an answer may replace a stored
 * record, the tests look it up again with find. Both leftOff and BIZ.gstRegistered outlive a
 * single test.
 */
import { expect, test, vi } from 'vitest';
import { dollars } from '#core/money';
import { changedVersion, joined } from '#core/record-versions';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { change, find, remove } from '#data/records';
import { jobPrice } from '#features/schedule/job-look';
import { approvedNeedingSchedule } from '#features/schedule/work-lists';
import { ask } from '#ui/dialogs';
import { toInvoice } from './doc-lifecycle';
import { buildInvoiceFromJob } from './invoice-from-job';
import { billAgain } from './job-billing';
import { storeBuilt } from './store-document';
import { chargeToo, endQuote, leaveOut } from './unclear-answers';
import { forgetLeftOff, invoiceHints, nothingToBill, unclearWork } from './unclear-work';

// endQuote waits for this answer before it changes anything, so a test can agree or refuse without
// a dialog.
vi.mock('#ui/dialogs', () => ({ ask: vi.fn() }));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn(), openScreen: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));

/**
 * Sent but not approved, which is what makes it a question. With 10% GST its 1000 comes to the
 * $1,100.00 that the questions name.
 */
const first: Doc = {
  id: 'q',
  number: 'QT-001',
  type: 'quote',
  status: 'sent',
  jobId: 'q_job',
  gst: '10',
  items: [{ desc: 'Deck', qty: '1', price: 1000 }],
};
const later: Doc = {
  ...first,
  id: 'x',
  number: 'QT-002',
  status: 'approved',
  items: [{ desc: 'Deck in hardwood', qty: '1', price: 1200 }],
};

// Charging approves q beside x, so both are billed and the later visit still costs what q says.
// Leaving it out cancels q, and priceVisits then moves the open visit of the series from q to x,
// the approved quote that is left.
test.each([
  { answer: chargeToo, billed: ['Deck', 'Deck in hardwood'], next: 'Deck' },
  { answer: leaveOut, billed: ['Deck in hardwood'], next: 'Deck in hardwood' },
])(
  'a job booked from a quote that nobody approved bills $billed after $answer.name',
  ({ answer, billed, next }) => {
    const booked: Job = { id: 'q_job', status: 'done', customerName: 'Anna' };
    hold('jobs', [booked, { ...booked, id: 'q_job_n', status: 'confirmed', seriesQuoteId: 'q' }]);
    hold('docs', [first, later]);
    const job = () => find('jobs', booked.id)!;
    const lines = (id = booked.id) =>
      buildInvoiceFromJob(find('jobs', id))?.items?.map(({ desc }) => desc);
    expect(lines()).toEqual(['Deck in hardwood']);
    const [question] = unclearWork(job());
    expect(question?.text(dollars)).toBe('QT-001, not approved: $1,100.00');

    answer(booked.id, 'q');
    expect(lines()).toEqual(billed);
    expect(unclearWork(job())).toEqual([]);
    expect(lines('q_job_n')).toEqual([next]);
  },
);

// Here leaveOut only adds the quotes to leftOff: one is unanswered, the other was approved at 1000
// and now comes to $1,100.00. Neither is cancelled, so forgetLeftOff brings both questions back.
test('a quote that nobody approved is left off one invoice, and asked about with the next', () => {
  const line = { id: 'l', desc: 'Call-out', qty: '1', price: 220 };
  const _log = [{ t: 1, by: '', a: 'new' }];
  const job: Job = { id: 'j', status: 'done', customerName: 'Anna', lineItems: [line], _log };
  const offered = { ...first, jobId: 'j', createdAt: '2026-01-05T00:00:00Z' };
  const asked = () => unclearWork(find('jobs', 'j')!).map(({ text }) => text(dollars));
  hold('jobs', [job]);
  hold('docs', [offered, { ...offered, id: 'x', number: 'QT-002', approvedTotal: 1000 }]);
  expect(buildInvoiceFromJob(job)?.items).toMatchObject([line]);
  expect(jobPrice(job)).toBe('$220.00 + $1,000.00 price');
  expect(jobPrice({ ...job, lineItems: [] })).toBe('$1,000.00 price');
  expect(asked()).toEqual([
    'QT-002: $1,100.00, approved at $1,000.00',
    'QT-001, not approved: $1,100.00',
  ]);
  leaveOut('j', 'q');
  expect(asked()).toHaveLength(1);
  leaveOut('j', 'x');
  expect(asked()).toEqual([]);
  expect(nothingToBill([job])).toBe('Nothing to bill yet');
  forgetLeftOff();
  expect(asked()).toHaveLength(2);
  // This time x is approved by the answer and billed with the call-out, which makes two items. q
  // is merely left off again, so it's the one question that returns once the job has another line
  // to bill.
  leaveOut('j', 'q');
  chargeToo('j', 'x');
  expect(buildInvoiceFromJob(job)?.items).toHaveLength(2);
  storeBuilt(buildInvoiceFromJob(job)!);
  hold('jobs', [{ ...job, lineItems: [line, { ...line, id: 'm' }] }]);
  forgetLeftOff();
  expect(asked()).toEqual(['QT-001, not approved: $1,100.00']);
  expect(find('docs', 'q')?.status).toBe('sent');
});

// Before it approves the quote in question, chargeToo secures what the next invoice already bills.
// The job's own price gets priceOnTop, and the quote that the job was booked from is approved too;
// otherwise the newly approved quote could take the place of either.
test.each<{ what: string; job: Job; docs: Doc[]; asked: string }>([
  {
    what: 'the job’s price',
    job: { id: 'j', type: 'Shed', price: 1000 },
    docs: [{ ...first, jobId: 'j' }],
    asked: 'q',
  },
  {
    what: 'the quote that the job was booked from',
    job: { id: 'q_job' },
    docs: [
      { ...first, items: [{ desc: 'Shed', qty: 1, price: 1000 }] },
      { ...later, status: 'sent' },
    ],
    asked: 'x',
  },
])('$what stays on the offer when one more quote joins it', ({ job, docs, asked }) => {
  hold('jobs', [{ ...job, status: 'done', customerName: 'Anna' }]);
  hold('docs', docs);
  // The first word is enough to tell the lines apart, and makes Deck of both Deck and Deck in
  // hardwood.
  const lines = () =>
    buildInvoiceFromJob(find('jobs', job.id))?.items?.map(({ desc }) => desc.split(' ')[0]);
  expect(lines()).toEqual(['Shed']);
  chargeToo(job.id, asked);
  expect(lines()).toEqual(['Shed', 'Deck']);
  expect(unclearWork(find('jobs', job.id)!)).toEqual([]);
});

// The whole work is worth 4250: a price of 4000 and two towel rails at 125. Changing the items of
// the draft by hand creates the rest that is asked about.
test('what an invoice leaves is one question, and goes back on it while it’s a draft', () => {
  const rail = { id: 'l', desc: 'Towel rail', qty: '2', price: 125, unit: 'item' };
  const done: Job = { id: 'j', status: 'done', customerName: 'Anna', type: 'Deck', price: 4000 };
  hold('jobs', [{ ...done, doneAt: '2026-02-03', lineItems: [rail] }]);
  hold('docs', []);
  const { id } = storeBuilt(buildInvoiceFromJob(find('jobs', 'j'))!);
  const bill = (items: Doc['items']) => change('docs', id, { items });
  const [deck] = find('docs', id)!.items!;
  const asked = () => unclearWork(find('jobs', 'j')!).map(({ text }) => text(dollars));
  const answer = (give: typeof chargeToo) => give('j', unclearWork(find('jobs', 'j')!)[0]!.id);

  bill([deck!]);
  expect(asked()).toEqual(['INV-001 leaves out Towel rail: $250.00']);
  // The invoice is still a draft, so settleRest puts the missing line straight on it, and with
  // nothing left to ask endBilledJob closes the job.
  answer(chargeToo);
  expect(find('docs', id)?.items).toMatchObject([deck!, { ...rail, id: 'l+0' }]);
  expect([asked(), find('jobs', 'j')?.status]).toEqual([[], 'invoiced']);

  // Replacing the items drops the rail again as well, yet the 2250 that is missing comes as one
  // question, not as one for each piece.
  bill([{ ...deck!, price: 2000 }]);
  expect(asked()).toEqual(['INV-001 bills $2,000.00 of $4,250.00']);
  answer(leaveOut);
  expect(asked()).toEqual([]);
  // Leaving the rest out settled the work at 2000, so a lower bill is measured against that and no
  // longer against 4250.
  bill([{ ...deck!, price: 1900 }]);
  expect(asked()).toEqual(['INV-001 bills $1,900.00 of $2,000.00']);
  bill([{ ...deck!, price: 2000 }]);
  // With the bill back at 2000 nothing is open but the rise from 4000 to 4100, and only that 100
  // is asked about.
  change('jobs', 'j', { price: 4100 });
  expect(asked()).toEqual(['Price went up by $100.00 since INV-001']);
});

// While the job isn't finished, leaveOut keeps a rest in leftOff and writes nothing on the
// invoice, because the work may still go on. The towel rail that was added since isn't part of the
// question: it simply goes on the next invoice.
test('until the work is done nobody can end what its invoice leaves', () => {
  const line = { id: 'l', desc: 'Towel rail', qty: '1', price: 250 };
  hold('jobs', [{ id: 'j', status: 'confirmed', customerName: 'Anna', price: 4000 }]);
  hold('docs', []);
  const { id, items } = storeBuilt(buildInvoiceFromJob(find('jobs', 'j')!)!);
  change('docs', id, { status: 'paid', items: [{ ...items![0]!, price: 2000 }] });
  change('jobs', 'j', { lineItems: [line] });
  const asked = () => unclearWork(find('jobs', 'j')!).map((question) => question.text(dollars));
  const leaveAll = () => unclearWork(find('jobs', 'j')!).forEach((one) => leaveOut('j', one.id));
  const rest = 'INV-001 bills $2,000.00 of $4,000.00';

  expect(asked()).toEqual([rest]);
  leaveAll();
  expect([asked(), find('jobs', 'j')?.status]).toEqual([[], 'confirmed']);
  expect(buildInvoiceFromJob(find('jobs', 'j'))?.items).toMatchObject([line]);
  // Finishing the job doesn't turn the earlier answer into a lasting one: it still sits in
  // leftOff, so the question comes back as soon as that is cleared.
  change('jobs', 'j', { lineItems: [], status: 'done' });
  expect(nothingToBill([find('jobs', 'j')!])).toBe('Nothing to bill yet');
  forgetLeftOff();
  expect(asked()).toEqual([rest]);
  // Now that the job is done, the answer is noted in the pieces of the invoice. It therefore
  // survives forgetLeftOff, and the job can end as paid, like its invoice.
  leaveAll();
  forgetLeftOff();
  expect([asked(), find('jobs', 'j')?.status]).toEqual([[], 'paid']);
  expect(nothingToBill([find('jobs', 'j')!])).toBe('Nothing left to bill');
});

// Each story bills 490 of a quote for 540, which with GST is $539.00 of $594.00. The expected
// status is that of the job after endQuote: paid when nothing else is open, done when a receipt
// still has to be billed, and undefined without a job.
test.each<{
  what: string;
  jobs: Job[];
  agrees: boolean;
  isCharged?: boolean;
  status?: Job['status'];
}>([
  { what: 'without a job', jobs: [], agrees: true },
  { what: 'without a job, and more is to come', jobs: [], agrees: false },
  {
    what: 'whose job waits for it',
    jobs: [{ id: 'q_job', status: 'quote-pending' }],
    agrees: true,
    status: 'paid',
  },
  {
    what: 'whose rest was to go on the next invoice',
    jobs: [{ id: 'q_job', status: 'quote-pending' }],
    agrees: true,
    isCharged: true,
    status: 'paid',
  },
  {
    what: 'whose job has a receipt to bill',
    jobs: [
      {
        id: 'q_job',
        status: 'quote-pending',
        lineItems: [{ id: 'l', desc: 'Pipe', qty: '1', price: 9 }],
      },
    ],
    agrees: true,
    status: 'done',
  },
])('a quote $what may be over with less than it said', async (story) => {
  const { jobs, agrees, isCharged, status } = story;
  BIZ.gstRegistered = true;
  hold('jobs', jobs);
  hold('docs', [{ ...first, status: 'approved', items: [{ desc: 'Tap', qty: '1', price: 540 }] }]);
  toInvoice('q');
  const { id, items } = find('docs', find('docs', 'q')!.invoicedId)!;
  change('docs', id, { status: 'paid', items: [{ ...items![0]!, price: 490 }] });
  // The invoice is paid, so there's no draft to add the rest to: chargeToo only notes the answer
  // on it. endQuote later replaces that note with one that leaves the rest, since settleRest drops
  // earlier notes with the same id.
  if (isCharged) chargeToo('q_job', unclearWork(lists.jobs[0]!)[0]!.id);
  expect(approvedNeedingSchedule()).toHaveLength(1);
  vi.mocked(ask).mockResolvedValueOnce(agrees);
  await endQuote(find('docs', 'q')!);
  expect(ask).toHaveBeenLastCalledWith(
    'INV-001 bills $539.00 of $594.00. Is nothing left to do or to bill of QT-001?',
    { yes: 'That’s all' },
  );
  // A refusal makes endQuote return before settleRest, so the quote keeps its place in the work
  // list.
  expect(approvedNeedingSchedule()).toHaveLength(Number(!agrees));
  expect(lists.jobs[0]?.status).toBe(status);
  // Somebody else may have booked it by then.
  for (const job of jobs) {
    // The booking is stamped a millisecond before now, and must still win over the status that
    // endQuote has set.
    const booked = changedVersion(job, { ...job, status: 'confirmed' }, Date.now() - 1)!;
    expect(joined(lists.jobs[0]!, booked).status).toBe('confirmed');
  }
  // Without its invoice the work is still done, and asks for another one.
  remove('docs', id);
  billAgain('q_job', id);
  // Where there was no job the expected status stays undefined; in the other stories it's done,
  // whatever it was before.
  expect(lists.jobs[0]?.status).toBe(status && 'done');
});

// The lines hold prices without GST, the questions add it: 400 becomes $440.00 of $1,100.00, and
// the rise from 1000 to 1060 becomes $66.00.
test('what is left of a quote, or comes on top, is named with GST, as its customer knows it', () => {
  BIZ.gstRegistered = true;
  hold('jobs', [{ id: 'q_job', status: 'done', customerName: 'Anna' }]);
  hold('docs', [{ ...first, status: 'approved' }]);
  const { id, items } = storeBuilt(buildInvoiceFromJob(find('jobs', 'q_job'))!);
  change('docs', id, { items: [{ ...items![0]!, price: 400 }] });
  const asked = () => unclearWork(find('jobs', 'q_job')!).map(({ text }) => text(dollars));
  expect(asked()).toEqual(['INV-001 bills $440.00 of $1,100.00']);
  // The full price goes back on the invoice first, so that the rise of the quote is the only
  // difference left.
  change('docs', id, { items });
  change('docs', 'q', { items: [{ ...first.items![0]!, price: 1060 }] });
  expect(asked()).toEqual(['QT-001 went up by $66.00 since INV-001']);
});

// The question is about the unbilled 500 alone. settleRest adds the discount by itself, because
// it's a negative piece that no invoice has yet; left behind, it would have no other work to be
// taken off.
test('a discount that was given after a part invoice goes on it with the rest', () => {
  const goodwill = { id: 'g', desc: 'Goodwill', qty: '1', price: -50 };
  hold('jobs', [{ id: 'j', status: 'done', customerName: 'Anna', price: 1000 }]);
  hold('docs', []);
  const { id, items } = storeBuilt(buildInvoiceFromJob(find('jobs', 'j'))!);
  change('docs', id, { items: [{ ...items![0]!, price: 500 }] });
  change('jobs', 'j', { lineItems: [goodwill] });
  chargeToo('j', unclearWork(find('jobs', 'j')!)[0]!.id);
  expect(find('docs', id)?.items?.map(({ price }) => price)).toEqual([500, 500, -50]);
  expect(find('jobs', 'j')?.status).toBe('invoiced');
});

// Without add, unclearNotices draws no button to charge the work, and only leaving it out remains
// as an answer.
test('only a property manager can say yes to what they had approved at another price', () => {
  hold('jobs', [{ id: 'q_job', status: 'done', customerName: 'Ray & Co' }]);
  hold('docs', [{ ...first, id: 'pm', approvedByPM: true, approvedTotal: 1000 }]);
  const [question] = unclearWork(find('jobs', 'q_job')!);
  expect(question?.add).toBeUndefined();
  expect(question?.text(dollars)).toContain('approved at $1,000.00. Send it to your PM again');
});

// The deposit is named with GST: $550.00 is half of the $1,100.00 that the quote comes to.
test('a deposit that a quote has asked for is recalled with its invoice', () => {
  hold('jobs', [{ id: 'q_job', status: 'done', customerName: 'Anna' }]);
  hold('docs', [{ ...first, depositRequired: true }]);
  expect(invoiceHints(find('jobs', 'q_job')!, dollars)).toEqual([
    'QT-001 asked for $550.00 in advance. If that’s paid, record it on the invoice.',
  ]);
});

// The hint is for work that nothing puts a price on. A price of its own, a quote that is still to
// be answered or a series each keeps it away, even though the receipt is the only line on the job.
test.each<{ what: string; job: Partial<Job>; docs?: Doc[]; isNamed: boolean }>([
  { what: 'by the hour', job: {}, isNamed: true },
  {
    what: 'with a quote to ask about',
    job: { _log: [{ t: 1, by: '', a: 'new' }] },
    docs: [{ ...first, jobId: 'j', createdAt: '2026-01-05T00:00:00Z' }],
    isNamed: false,
  },
  { what: 'with a price', job: { price: 300 }, isNamed: false },
  { what: 'of a series', job: { seriesId: 's' }, isNamed: false },
])(
  'whether receipts of work $what are all that is billed is said: $isNamed',
  ({ job, docs = [], isNamed }) => {
    const receipt = { id: 'l', desc: 'Pipe', qty: '1', price: 45, fromExpense: 'e' };
    hold('jobs', [{ id: 'j', status: 'done', customerName: 'Anna', lineItems: [receipt], ...job }]);
    hold('docs', docs);
    const hints = () => invoiceHints(find('jobs', 'j')!, dollars);
    const hint = 'Only what you bought is on it: the work has no price yet.';
    expect(hints()).toEqual(isNamed ? [hint] : []);
    // Whoever has billed the work may well scan another receipt.
    storeBuilt(buildInvoiceFromJob(find('jobs', 'j')!)!);
    change('jobs', 'j', { lineItems: [receipt, { ...receipt, id: 'm' }] });
    expect(hints()).toEqual([]);
  },
);

// At first only x is approved, so the invoice bills it alone and there's nothing to hint at.
// Approving q gives the job two approved quotes with different GST, which can't share an invoice.
test('a quote with another GST is named as work for an invoice of its own', () => {
  BIZ.gstRegistered = true;
  const job: Job = { id: 'q_job', status: 'done', customerName: 'Anna' };
  hold('jobs', [job]);
  hold('docs', [first, { ...later, gst: '0' }]);
  expect(invoiceHints(job, dollars)).toEqual([]);
  // From now on it comes first.
  chargeToo(job.id, 'q');
  // Matching an array also checks its length, so this shows too that the line of x isn't on the
  // invoice.
  expect(buildInvoiceFromJob(job)?.items).toMatchObject(first.items!);
  expect(invoiceHints(job, dollars)).toEqual([
    'QT-002 has no GST: it waits for an invoice of its own.',
  ]);
});
