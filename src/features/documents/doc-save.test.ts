/*
 * Checks what saving, sending and deleting a document do to it, to its job and to the client list.
 * The lists from lists.ts hold the data in memory, while screens, messages, the photo queue and
 * the e-mail step are replaced by mocks. Nearly every test goes through edit, which stores a
 * document, sets up the shared draft as if its form were open, feeds in the form's values and
 * saves. The results are then read from the lists or from the calls that the mocks recorded. Jobs
 * have to be put in place before edit runs, since it fills the documents alone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { draftOf } from '#core/record-versions';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { _pqDel } from '#features/photos/photo-queue';
import { ask, tell } from '#ui/dialogs';
import { toastAction } from '#ui/message-bar';
import { draft } from './doc-draft';
import { docFormFields } from './doc-fields';
import { previewInApp } from './doc-preview';
import { delDoc, saveAndSendDoc, saveDoc } from './doc-save';
import { emailWithPDF } from './send-document';

/**
 * Vitest moves vi.mock calls above the imports, so what their factories refer to has to be created
 * just as early.
 */
const controls = vi.hoisted(() => ({}) as Record<string, { value?: string; checked?: boolean }>);

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  // A field that no test has filled is made empty when it is first asked for, and the same object
  // is handed out afterwards. A test fills a field by setting its id in controls before the save.
  control: (id: string) => (controls[id] ??= { value: '' }),
}));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn(), toastAction: vi.fn() }));
vi.mock('#ui/flash-field', () => ({ flashField: vi.fn() }));
vi.mock('#features/photos/photo-queue', () => ({ _pqDel: vi.fn() }));
vi.mock('#features/jobs/job-status', () => ({
  amendJobStatus: (job: Job, status: Job['status']) => {
    hold(
      'jobs',
      lists.jobs.map((each) => (each.id === job.id ? { ...job, status } : each)),
    );
  },
}));
vi.mock('./customer-links', () => ({ generateApprovalToken: () => 'token' }));
vi.mock('./doc-fields', () => ({ docFormFields: vi.fn() }));
vi.mock('./doc-preview', () => ({ previewInApp: vi.fn() }));
// The real module stays in place except for the e-mail itself, so the checks before a sending
// still run.
vi.mock('./send-document', async (original) => ({
  ...(await original<object>()),
  emailWithPDF: vi.fn(),
}));

const labour: LineItem = { id: 'l_1', desc: 'Labour', qty: '1', price: '100' };
const tiles: LineItem = { id: 'l_2', desc: 'Tiles', qty: '2', price: '30' };
/**
 * Comes to exactly 100: one labour line and no tax. The due date is seven days after the date, and
 * the photo still waits for its upload. The amounts and days expected below build on these values.
 */
const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'draft',
  customerName: 'Anna',
  date: '2026-02-03',
  dueDate: '2026-02-10',
  gst: '0',
  amountPaid: 0,
  items: [labour],
  photos: [{ id: 'p_1', label: 'before', pending: true }],
};

// The keys of controls are deleted one by one because the mocked control function holds on to that
// very object. Draft and BIZ are not reset here, so a test that depends on their contents has to
// set them itself.
beforeEach(() => {
  vi.clearAllMocks();
  for (const id of Object.keys(controls)) delete controls[id];
  hold('docs', []);
  hold('jobs', []);
  hold('custs', []);
});

/** The form opens on a document (null for a new one), the rest happens, and it is saved. */
function edit(opened: Doc | null, change: Partial<Doc>, meanwhile: Partial<Doc> = {}): Doc {
  // The list gets the document with what arrived meanwhile, but draft.opened stays as the form
  // first saw it. The difference between the two is how a save can tell a change made elsewhere
  // from one made in the form.
  hold('docs', opened ? [{ ...opened, ...meanwhile }] : []);
  draft.editDocId = opened?.id ?? null;
  draft.opened = opened;
  const shown = opened ?? { type: 'quote' as const, customerName: 'Anna', items: [labour] };
  // The form's values are those of the opened document with the user's changes on top. The id is
  // taken off, as the form hands over fields and draft.editDocId says which document they belong
  // to.
  const { id: _id, ...fields } = draftOf({ id: '', ...shown, ...change });
  vi.mocked(docFormFields).mockReturnValue(fields);
  saveDoc();
  // When the save was refused for a new document the list is still empty, so this gives undefined
  // in spite of the declared type. The test of the missing name counts on that.
  return lists.docs[0]!;
}

const grout: LineItem = { id: 'l_3', desc: 'Grout', qty: '1', price: '20' };
const trim: LineItem = { id: 'l_4', desc: 'Trim', qty: '4', price: '5' };
const skip: LineItem = { id: 'l_5', desc: 'Skip hire', qty: '1', price: '90', fromExpense: 'e_1' };

// Each line is merged by its id, field by field. Labour takes its name from elsewhere and its
// price of 120 from the form; tiles take the quantity of 3. Grout was on the opened document and
// removed elsewhere, so the form's untouched copy must not bring it back. Trim and skip were each
// added on one side, and both stay.
test('a save keeps all that reached the document while its form was open', () => {
  const arrived = {
    status: 'sent' as const,
    sentAt: '2026-02-04T00:00:00Z',
    amountPaid: 20,
    payments: [{ amount: 20, date: '2026-02-04T00:00:00Z' }],
    // The lines were renamed, counted again, taken off and added elsewhere.
    items: [{ ...labour, desc: 'Two men' }, { ...tiles, qty: '3' }, skip],
    photos: [{ id: 'p_1', label: 'before' as const, url: 'https://images.example/1' }],
  };
  const items = [{ ...labour, price: '120' }, tiles, grout, trim];
  const opened = { ...invoice, items: [labour, tiles, grout] };
  // Arrays have to match in length too, so a fourth log entry or a returning grout line would
  // fail. The log names the repriced line by its merged description, and holds what the form
  // changed, not what arrived.
  expect(edit(opened, { items, notes: 'Thanks' }, arrived)).toMatchObject({
    ...arrived,
    notes: 'Thanks',
    items: [{ ...labour, desc: 'Two men', price: '120' }, { ...tiles, qty: '3' }, trim, skip],
    _log: [{ f: 'notes' }, { a: 'price', f: 'Two men' }, { a: 'line+', f: 'Trim' }],
  });
});

const NOW = new Date().toISOString();
const TODAY = expect.stringContaining(NOW.slice(0, 10));

// Payments are a ledger: a lower amount adds a negative entry instead of changing an old one. From
// 100 down to 40 adds -60 on the day of the original payment. Going from 50 - 10 = 40 up to 80
// first undoes the correction with 10 on its old day, and the remaining 30 counts as today's.
// Labour and tiles come to 160, so 100 no longer settles the invoice, which falls back to sent or,
// without a sentAt, to draft.
test.each<{
  what: string;
  opened?: Partial<Doc>;
  form: Partial<Doc>;
  stored?: Partial<Doc>;
  saved: object;
}>([
  { what: 'Sent', form: { status: 'sent' }, saved: { status: 'sent', amountPaid: 0 } },
  {
    what: 'Paid with part of the money',
    form: { status: 'paid', amountPaid: 30 },
    saved: { status: 'paid', amountPaid: 100, payments: [{ amount: 30 }, { amount: 70 }] },
  },
  {
    what: 'all of the money',
    form: { amountPaid: 100 },
    saved: { status: 'paid', amountPaid: 100, paidAt: expect.any(String) },
  },
  {
    what: 'Sent while the customer paid',
    form: { status: 'sent', amountPaid: 30 },
    stored: { status: 'paid', amountPaid: 100 },
    saved: { status: 'paid', amountPaid: 100 },
  },
  {
    what: 'less than was thought',
    opened: {
      status: 'paid',
      sentAt: '2026-02-03',
      amountPaid: 100,
      payments: [{ amount: 100, date: '2026-02-04' }],
    },
    form: { amountPaid: 40 },
    saved: {
      status: 'sent',
      amountPaid: 40,
      payments: [{ amount: 100 }, { amount: -60, date: '2026-02-04' }],
    },
  },
  {
    what: 'less, and then more again: it all counts on the day of the payment',
    opened: {
      status: 'sent',
      amountPaid: 40,
      payments: [
        { amount: 100, date: '2026-02-04' },
        { amount: -60, date: '2026-02-04' },
      ],
    },
    form: { amountPaid: 45 },
    saved: {
      status: 'sent',
      amountPaid: 45,
      payments: [{ amount: 100 }, { amount: -60 }, { amount: 5, date: '2026-02-04' }],
    },
  },
  {
    what: 'more than was corrected: the rest has come in today',
    opened: {
      status: 'sent',
      amountPaid: 40,
      payments: [
        { amount: 50, date: '2026-02-04' },
        { amount: -10, date: '2026-02-04' },
      ],
    },
    form: { amountPaid: 80 },
    saved: {
      status: 'sent',
      payments: [{}, {}, { amount: 10, date: '2026-02-04' }, { amount: 30, date: TODAY }],
    },
  },
  {
    what: 'another amount on the day of the payment',
    opened: {
      status: 'sent',
      amountPaid: 40,
      payments: [{ amount: 40, date: NOW, method: 'tap' }],
    },
    form: { amountPaid: 45 },
    saved: { payments: [{ amount: 40 }, { amount: 5, date: NOW, method: 'tap' }] },
  },
  {
    what: 'Sent after it was paid by mistake',
    opened: {
      status: 'paid',
      amountPaid: 100,
      payments: [
        { amount: 30, date: '2026-02-04' },
        { amount: 70, date: '2026-02-05' },
      ],
    },
    form: { status: 'sent' },
    saved: {
      status: 'sent',
      amountPaid: 30,
      payments: [{ amount: 30 }, { amount: 70 }, { amount: -70, date: '2026-02-05' }],
    },
  },
  {
    what: 'work that came on top after it was paid',
    opened: { status: 'paid', sentAt: '2026-02-03', amountPaid: 100 },
    form: { items: [labour, tiles] },
    saved: { status: 'sent', amountPaid: 100 },
  },
  {
    what: 'more work after it was paid on the spot and never sent',
    opened: { status: 'paid', amountPaid: 100 },
    form: { items: [labour, tiles] },
    saved: { status: 'draft', amountPaid: 100 },
  },
  {
    what: 'another type',
    opened: { status: 'paid', amountPaid: 100 },
    form: { type: 'quote' },
    saved: { status: 'draft', amountPaid: 0 },
  },
  {
    what: 'a note on an invoice that an older version marked paid',
    opened: { status: 'paid' },
    form: { notes: 'Thanks' },
    saved: { status: 'paid', amountPaid: 0 },
  },
])('an invoice of 100 dollars saved with $what', ({ opened, form, stored, saved }) => {
  // The stored values lie over the opened ones but never reach the form, as when a customer pays
  // while the owner is typing.
  expect(edit({ ...invoice, ...opened }, form, stored)).toMatchObject(saved);
});

// A draft moves a job on when its work is done, but leaves a confirmed one alone until the invoice
// is sent. The last row saves without a change of status, so a job that was reopened on purpose
// stays open.
test.each<{ job: Job['status']; from: Doc['status']; to: Doc['status']; next: Job['status'] }>([
  { job: 'done', from: 'draft', to: 'draft', next: 'invoiced' },
  { job: 'confirmed', from: 'draft', to: 'draft', next: 'confirmed' },
  { job: 'confirmed', from: 'draft', to: 'sent', next: 'invoiced' },
  { job: 'done', from: 'draft', to: 'paid', next: 'paid' },
  { job: 'paid', from: 'paid', to: 'sent', next: 'invoiced' },
  // Opened again after the invoice went out.
  { job: 'confirmed', from: 'sent', to: 'sent', next: 'confirmed' },
])('saving an invoice $from as $to takes its $job job to $next', ({ job, from, to, next }) => {
  hold('jobs', [{ id: 'j_1', status: job }]);
  edit({ ...invoice, jobId: 'j_1', status: from }, { status: to });
  expect(lists.jobs[0]!.status).toBe(next);
});

test.each<[Job['status'], Job['status']]>([
  ['confirmed', 'quote-pending'],
  ['done', 'done'],
])('a new quote takes its %s job to %s', (status, next) => {
  hold('jobs', [{ id: 'j_1', status }]);
  edit(null, { jobId: 'j_1' });
  expect(lists.jobs[0]?.status).toBe(next);
});

// The invoice bills 100 of a job priced at 1300, so the job has to stay done and not become
// invoiced. The second half starts from an invoiced job; once its document is a quote again no
// invoice is left, and doneAt leads it back to done.
test('a quote that becomes an invoice in the form bills its own work, and as a quote again none', () => {
  hold('jobs', [{ id: 'j_1', status: 'done', price: 1300 }]);
  const extra: Doc = { ...invoice, type: 'quote', status: 'approved', jobId: 'j_1' };
  const billed = edit(extra, { type: 'invoice', status: 'sent' });
  expect(billed.pieces).toMatchObject([{ id: 'd_1', amount: 100 }]);
  expect(lists.jobs[0]?.status).toBe('done');
  hold('jobs', [{ id: 'j_1', status: 'invoiced', doneAt: '2026-02-03' }]);
  edit(billed, { type: 'quote' });
  expect(lists.jobs[0]?.status).toBe('done');
});

// Raising the price from 100 to 990 withdraws the approval but remembers the 100 in approvedTotal,
// so going back to that price restores it. A change that leaves the total alone, such as a note,
// doesn't touch it.
test('an approval holds for the price that the customer approved', () => {
  const quote: Doc = { ...invoice, type: 'quote', status: 'approved', approvedExternal: true };
  const dearer = [{ ...labour, price: '990' }];
  const changed = edit(quote, { items: dearer });
  expect(changed).toMatchObject({ status: 'sent', approvedTotal: 100 });
  expect(edit(changed, { items: [labour] }).status).toBe('approved');
  // The yes may have been to a price that the quote hadn't at that time.
  const met = edit({ ...changed, approvedExternal: undefined }, { items: [labour] });
  expect(edit(met, { items: dearer }).status).toBe('sent');
  expect(edit(quote, { notes: 'Thanks' }).status).toBe('approved');
  // The owner's own word for it holds whatever the price.
  expect(edit({ ...quote, approvedExternal: false }, { items: dearer }).status).toBe('approved');
});

// Going from paid back to sent takes the 100 off the books, which gives no money back to the card.
// The message therefore has to name the invoice, the amount and the day.
test('a card payment that is taken off is named: the customer was still charged', () => {
  const payments = [{ amount: 100, date: '2026-02-04', method: 'stripe' }];
  edit({ ...invoice, status: 'paid', amountPaid: 100, payments }, { status: 'sent' });
  expect(tell).toHaveBeenCalledExactlyOnceWith(
    expect.stringMatching(/^INV-001 .* card payment of \$100\.00 from Wed 4 Feb 2026/),
  );
});

const SENT = { status: 'sent', sentAt: '2026-02-04T00:00:00Z' } as const;

// The first row's form comes to 160 while the customer got an invoice of 100, so the owner is
// told. In the last row the form comes to nothing, yet the invoice was paid meanwhile and there is
// nothing to send again.
test.each<[string, Partial<Doc>, Partial<Doc>, boolean]>([
  ['and comes to something else now', { items: [labour, tiles] }, SENT, true],
  ['and comes to the same', { notes: 'Thanks' }, SENT, false],
  ['by no means: it was paid in cash', { items: [] }, { status: 'paid', amountPaid: 100 }, false],
])('whoever saves a draft hears that it has gone out meanwhile, %s', (_, form, meanwhile, told) => {
  edit(invoice, form, meanwhile);
  const text = 'INV-001 has gone out meanwhile, at $100.00. Send it again.';
  // Compares the text alone, and an empty list stands for no message at all.
  expect(vi.mocked(toastAction).mock.calls.map(([said]) => said)).toEqual(told ? [text] : []);
});

test('a photo that was taken off gives up its bytes with the save', () => {
  edit(invoice, { photos: [] });
  expect(lists.docs[0]!.photos).toEqual([]);
  expect(_pqDel).toHaveBeenCalledExactlyOnceWith('p_1');
});

// 1000 plus 10 percent tax is 1100, and half of that is the deposit of 550. The blank line is
// dropped on saving. On the second save the due day stays although the date moves by a month,
// unlike that of the draft invoice in the next test.
test('a new quote gets its number, its link and half of its total as deposit', () => {
  const items = [{ ...labour, price: '1000' }];
  const quote = edit(null, {
    items: [...items, { desc: '', qty: '1', price: '' }],
    gst: '10',
    depositRequired: true,
    date: '2026-02-03',
  });
  expect(quote).toMatchObject({
    items,
    number: 'QT-001',
    status: 'draft',
    dueDate: '2026-02-10',
    depositAmount: 550,
    approvalToken: 'token',
    _log: [{ a: 'new' }],
  });
  expect(edit(quote, { date: '2026-03-03', depositRequired: false })).toMatchObject({
    dueDate: '2026-02-10',
    depositAmount: 0,
    createdAt: quote.createdAt,
  });
});

// The gap of seven days is kept: moving the date from the 3rd to the 5th moves a draft's due day
// from the 10th to the 12th. Once sent, the customer has the old day in hand.
test('until an invoice has gone out, its due day follows its date', () => {
  const dueAfter = (status: 'draft' | 'sent') =>
    edit({ ...invoice, status, date: '2026-02-03', dueDate: '2026-02-10' }, { date: '2026-02-05' })
      .dueDate;
  expect([dueAfter('draft'), dueAfter('sent')]).toEqual(['2026-02-12', '2026-02-10']);
});

test('a typed customer joins the clients when asked, and a name is needed', () => {
  expect(edit(null, { customerName: '' })).toBeUndefined();
  controls['d-saveclient'] = { checked: true };
  controls['d-caddr'] = { value: ' 1 Reed St ' };
  const quote = edit(null, { phone: '1' });
  expect(lists.custs).toMatchObject([{ name: 'Anna', phone: '1', address: '1 Reed St' }]);
  expect(quote.customerId).toBe(lists.custs[0]!.id);
  // The box is still ticked here, but the quote now carries its customerId, so no second client
  // may appear.
  edit(quote, {});
  expect(lists.custs).toHaveLength(1);
});

test('a line from a crew phone without a price is saved but not sent', () => {
  // This goes into the draft's own lines; the fields that edit saves still hold the ordinary
  // labour line.
  draft.lineItems = [{ ...labour, price: 0, _crew: 'crew:1' }];
  edit(null, {});
  saveAndSendDoc();
  expect(emailWithPDF).not.toHaveBeenCalled();
});

// Each pair counts previews and e-mails. The settings pile up on the shared BIZ, so a later round
// keeps what an earlier one set. The third round blanks the name again and must lead to the
// preview once more, though the first already showed it. Emptying the lines keeps an unpriced crew
// line from stopping the sending.
test('what a customer will miss is seen before the document goes: a missing name each time', () => {
  draft.lineItems = [];
  const outcomes = [{}, { name: 'Reed' }, { name: '', abn: '1' }, { name: 'Reed' }].map(
    (settings) => {
      // Without this the counts would add up from round to round.
      vi.clearAllMocks();
      Object.assign(BIZ, settings);
      edit(null, {});
      saveAndSendDoc();
      return [previewInApp, emailWithPDF].map((way) => vi.mocked(way).mock.calls.length);
    },
  );
  expect(outcomes).toEqual([
    [1, 0],
    [0, 1],
    [1, 0],
    [0, 1],
  ]);
});

test('a delete keeps what a pull brought while it asked', async () => {
  hold('docs', [invoice]);
  draft.editDocId = 'd_1';
  // While the question is open, the list is replaced by one with a fresh copy of the invoice and a
  // second document. The delete has to work on the list as it is after the answer and find the
  // invoice by its id; writing back an earlier list would lose d_2.
  vi.mocked(ask).mockImplementationOnce(async () => {
    hold('docs', [{ ...invoice }, { ...invoice, id: 'd_2' }]);
    return true;
  });
  await delDoc();
  expect(lists.docs.map(({ id }) => id)).toEqual(['d_2']);
});

// Without its invoice the job returns to where its work stands: done if it has a doneAt, otherwise
// confirmed. Another invoice for the same job keeps it invoiced.
test.each([
  ['asks for its invoice again', { doneAt: '2026-02-03T05:00:00Z' }, [], 'done'],
  ['goes on where it was billed before the work', {}, [], 'confirmed'],
  ['stays invoiced by another invoice', {}, [{ ...invoice, id: 'd_2', jobId: 'j_1' }], 'invoiced'],
])('the job of a deleted invoice %s', async (_, job, others, status) => {
  hold('jobs', [{ id: 'j_1', status: 'invoiced', ...job }]);
  hold('docs', [{ ...invoice, jobId: 'j_1' }, ...others]);
  draft.editDocId = 'd_1';
  vi.mocked(ask).mockResolvedValueOnce(true);
  await delDoc();
  expect(lists.jobs).toMatchObject([{ status }]);
});
