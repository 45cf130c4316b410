/*
 * Checks what buildInvoiceFromJob bills for a job, and which of several invoices invoiceMeant
 * picks. The tests lay small changes over one sample job and one sample quote, put the documents
 * in the shared list with hold, and then build. The builder finds the quotes and earlier invoices
 * in that list, so hold has to come before each build whose result depends on them. The invoices
 * built are only returned: the batch test has to add them to the held documents itself to compare
 * ids.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { accountOf } from '#data/job-accounts';
import { hold, lists } from '#data/lists';
import { usualNotes } from './doc-start';
import { buildInvoiceFromJob, invoiceMeant } from './invoice-from-job';

/**
 * The quantity of 0 is on purpose: such a line is expected to be billed as 1 × 80.
 */
const extra = { desc: 'Skip hire', qty: 0, price: '80', fromExpense: 'e_1' };
const job: Job = { id: 'j_1', status: 'done', customerName: 'Anna', price: '250' };
/**
 * Comes to 2 × 400 = 800, or 880 with its 10% GST. It belongs to the sample job through jobId and
 * has no invoicedId, so it counts as not billed yet.
 */
const quote: Doc = {
  id: 'd_1',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  jobId: 'j_1',
  gst: '10',
  bundle: true,
  scope: 'New bathroom',
  items: [{ desc: 'Tiling', qty: '2', price: '400' }],
};

// The GST setting and the list of documents are shared by all tests, so both are put back before
// each.
beforeEach(() => {
  BIZ.gstRegistered = false;
  hold('docs', []);
});

// Each case changes the sample job and lists the documents held. The lines are written as
// description, quantity and price; null means that no invoice is built at all. Where gst is left
// out, 0 is expected.
test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; lines: string[] | null; gst?: string }>(
  [
    { what: 'its price', lines: ['Work completed 1 × 250'] },
    {
      what: 'its price and lines',
      job: { type: 'Tiling', lineItems: [extra] },
      lines: ['Tiling 1 × 250', 'Skip hire 1 × 80'],
    },
    {
      what: 'the approved quote and its own lines',
      job: { price: '', lineItems: [extra, { desc: ' ', qty: '1', price: '' }] },
      docs: [quote],
      lines: ['Tiling 2 × 400', 'Skip hire 1 × 80'],
      gst: '10',
    },
    {
      what: 'all approved quotes that have no invoice yet',
      docs: [
        quote,
        { ...quote, id: 'd_2', scope: '', items: [{ desc: 'New vanity', qty: '1', price: '90' }] },
        { ...quote, id: 'd_3', invoicedId: 'd_9', items: [{ desc: 'Old', qty: '1', price: '1' }] },
        { ...quote, id: 'd_9', type: 'invoice' },
      ],
      lines: ['Tiling 2 × 400', 'New vanity 1 × 90'],
      gst: '10',
    },
    {
      what: 'what was approved after its invoice went out',
      job: { lineItems: [extra] },
      docs: [
        { ...quote, invoicedId: 'd_9' },
        { ...quote, id: 'd_2', items: [{ desc: 'New vanity', qty: '1', price: '90' }] },
        { ...quote, id: 'd_9', type: 'invoice' },
      ],
      lines: ['New vanity 1 × 90'],
      gst: '10',
    },
    {
      what: 'its lines alone when its quote was invoiced before it was booked',
      job: { lineItems: [extra] },
      docs: [
        { ...quote, invoicedId: 'd_9' },
        { ...quote, id: 'd_9', type: 'invoice', jobId: null, pieces: [{ id: 'd_1' }] },
      ],
      lines: ['Skip hire 1 × 80'],
    },
    {
      what: 'nothing when an older version has billed it',
      docs: [{ ...quote, type: 'invoice' }],
      lines: null,
    },
    {
      what: 'the quote that it was booked from, though nobody marked that approved',
      job: { price: '' },
      docs: [{ ...quote, status: 'sent' }],
      lines: ['Tiling 2 × 400'],
      gst: '10',
    },
    {
      what: 'its own price when the customer never approved the quote',
      docs: [{ ...quote, status: 'sent' }],
      lines: ['Work completed 1 × 250'],
    },
    {
      what: 'its price when the quote is empty',
      docs: [{ ...quote, items: [] }],
      lines: ['Work completed 1 × 250'],
    },
    { what: 'nothing', job: { price: '' }, lines: null },
  ],
)('a job is billed by $what', ({ job: change, docs = [], lines, gst = '0' }) => {
  // The business is registered just in the cases that expect 10, so the rate on the quote and the
  // setting agree.
  BIZ.gstRegistered = gst === '10';
  hold('docs', docs);
  const invoice = buildInvoiceFromJob({ ...job, ...change });
  // Optional chaining turns a missing invoice into null, which keeps it apart from an invoice
  // without lines.
  const shown = invoice?.items?.map(({ desc, qty, price }) => `${desc} ${qty} × ${price}`) ?? null;
  expect(shown).toEqual(lines);
  // The bundle flag can be read from gst because here both come with the sample quote: cases
  // billed from it expect 10 and one price, the others 0 and separate lines.
  if (invoice) expect(invoice).toMatchObject({ gst, bundle: gst === '10', status: 'draft' });
});

test.each([
  { what: 'of the quote', docs: [{ ...quote, notes: 'Cash only' }], read: 'Cash only' },
  { what: 'that the business usually writes', docs: [], read: usualNotes() },
])('the customer reads the notes $what, never those of the job', ({ docs, read }) => {
  // The job's notes hold an alarm code in both cases, so a builder that copied them would fail
  // with or without a quote.
  hold('docs', docs);
  expect(buildInvoiceFromJob({ ...job, notes: 'alarm 4471, slow payer' })?.notes).toBe(read);
});

test('of the notes of a job only its customer’s order number stands on the invoice', () => {
  // Only the middle line may reach the customer; the urgency and the alarm code around it have to
  // stay behind.
  const notes = 'Due: ASAP\nWork Order #77-2\nalarm 4471';
  const read = (change: Partial<Job>) => buildInvoiceFromJob({ ...job, ...change })?.notes;
  hold('docs', []);
  expect(read({ notes })).toBe(`Work Order #77-2\n${usualNotes()}`);
  // Older work orders of property managers have the number beside their notes.
  expect(read({ railWorkOrderNo: '8' })).toBe(`Work Order #8\n${usualNotes()}`);
  // The quote already has the order number in its notes, so it must not be put on top a second
  // time.
  hold('docs', [{ ...quote, notes: 'Work Order #77-2\nCash only' }]);
  expect(read({ notes })).toBe('Work Order #77-2\nCash only');
});

// The job's price is emptied so that the quote is billed, with two lines of the job on top. Under
// one price the customer wouldn't see these, so they follow the scope, each after a blank line. A
// quantity of 0 leaves plain "Skip hire", while 3 gives "3× Tile".
test('one price for all of it names what makes it dearer than the quote', () => {
  const scopeOf = (docs: Doc[]) => {
    hold('docs', docs);
    const tiles = { ...extra, qty: 3, desc: 'Tile' };
    return buildInvoiceFromJob({ ...job, price: '', lineItems: [extra, tiles] })?.scope;
  };
  expect(scopeOf([quote])).toBe('New bathroom\n\nSkip hire\n\n3× Tile');
  // Without anybody's words the customer reads the lines themselves.
  expect(scopeOf([{ ...quote, scope: '' }])).toBe('');
  // Without a bundle the extra lines are listed on the invoice, so the scope stays as the quote
  // had it.
  expect(scopeOf([{ ...quote, bundle: false }])).toBe('New bathroom');
});

test('invoices built in one go have ids and numbers of their own', () => {
  // The held number is INV-041 although the document is a quote: the prefix decides what counts.
  // Its id carries a time one millisecond ahead, which an id made from the clock alone could run
  // into.
  hold('docs', [{ ...quote, number: 'INV-041', id: `d_${Date.now() + 1}` }]);
  // None of the three joins the list before the next is built, so the place is what moves the
  // number on from 042 to 044.
  const batch = [0, 1, 2].map((place) => buildInvoiceFromJob({ ...job, id: `j_${place}` }, place)!);
  expect(batch.map(({ number }) => number)).toEqual(['INV-042', 'INV-043', 'INV-044']);
  // One held document and three new ones make four different ids.
  expect(new Set([...lists.docs, ...batch].map(({ id }) => id)).size).toBe(4);
});

// The id follows from the work that is billed and not from chance or the clock, so a second device
// arrives at the same one. A changed price or an added line leaves it alone; traces of an earlier
// invoice change it.
test('two devices that bill the same work make one invoice; once it was deleted, the next is a new one', () => {
  const idFor = (change: Partial<Job>, docs: Doc[] = []) => {
    hold('docs', docs);
    return buildInvoiceFromJob({ ...job, ...change })?.id;
  };
  expect(idFor({ price: 300 })).toBe(idFor({}));
  expect(idFor({}, [quote])).toBe(idFor({ lineItems: [extra] }, [quote]));
  // An empty invoicedId is what freeWork leaves on a quote whose invoice was deleted, and differs
  // from a field that was never there.
  expect(idFor({}, [{ ...quote, invoicedId: '' }])).not.toBe(idFor({}, [quote]));
  // Without a quote the job's own history has to show that it was invoiced before.
  expect(idFor({ _log: [{ t: 1, by: '', a: 'set-status', f: 'invoiced' }] })).not.toBe(idFor({}));
  // Somebody marked it billed all the same, and opened it again.
  expect(idFor({ invoiceDeleted: false })).not.toBe(idFor({}));
});

// A draft goes first, even when it is the oldest. Without one the newest unpaid invoice is meant,
// place 1 of sent, sent, paid, and when all are paid the newest of them.
test.each<[string, Doc['status'][], string]>([
  ['to send', ['draft', 'sent', 'paid'], '0'],
  ['to pay last', ['sent', 'sent', 'paid'], '1'],
  ['that was paid last', ['paid', 'paid', 'paid'], '2'],
])('of a job’s part invoices the one %s is meant', (_which, statuses, id) => {
  const part = { ...quote, type: 'invoice' } as const;
  const made = (place: number) => ({ id: String(place), createdAt: `2026-02-0${place + 1}` });
  // Paid ones get 880, the full 800 plus 10% GST, so that their balance agrees with their status.
  const parts = statuses.map((status, place): Doc => ({
    ...part,
    ...made(place),
    status,
    amountPaid: status === 'paid' ? 880 : 0,
  }));
  // Both orders of the list must give the same answer, so it has to come from status and createdAt
  // rather than from position.
  hold('docs', parts.toReversed());
  expect(invoiceMeant(accountOf(job))?.id).toBe(id);
  hold('docs', parts);
  expect(invoiceMeant(accountOf(job))?.id).toBe(id);
});
