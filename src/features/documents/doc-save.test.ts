import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, LineItem } from '#core/types';
import { lists } from '#data/lists';
import { save } from '#data/store';
import { _pqDel } from '#features/photos/photo-queue';
import { ask } from '#ui/dialogs';
import { draft } from './doc-draft';
import { docFormFields } from './doc-fields';
import { delDoc, saveAndSendDoc, saveDoc } from './doc-save';
import { emailWithPDF } from './send-document';

const controls = vi.hoisted(() => ({}) as Record<string, { value?: string; checked?: boolean }>);

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  control: (id: string) => (controls[id] ??= { value: '' }),
}));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('#ui/flash-field', () => ({ flashField: vi.fn() }));
vi.mock('#ui/dialogs', () => ({ ask: vi.fn() }));
vi.mock('#data/store', async (original) => ({ ...(await original<object>()), save: vi.fn() }));
vi.mock('#features/customers/customer-list', () => ({ renderClients: vi.fn() }));
vi.mock('#features/photos/photo-queue', () => ({ _pqDel: vi.fn() }));
vi.mock('#features/schedule/schedule', () => ({ renderWeek: vi.fn() }));
vi.mock('#features/jobs/job-status', () => ({
  setJobStatus: (job: Job, status: Job['status']) => {
    lists.jobs = lists.jobs.map((each) => (each === job ? { ...job, status } : each));
  },
}));
vi.mock('./approvals', () => ({ generateApprovalToken: () => 'token' }));
vi.mock('./doc-fields', () => ({ docFormFields: vi.fn() }));
vi.mock('./doc-list', () => ({ renderDocs: vi.fn() }));
vi.mock('./send-document', () => ({ emailWithPDF: vi.fn() }));

const labour: LineItem = { desc: 'Labour', qty: '1', price: '100' };
const tiles: LineItem = { desc: 'Tiles', qty: '2', price: '30' };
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

beforeEach(() => {
  vi.clearAllMocks();
  for (const id of Object.keys(controls)) delete controls[id];
  lists.docs = [];
  lists.jobs = [];
  lists.custs = [];
});

/** The form opens on a document (null for a new one), the rest happens, and it is saved. */
function edit(opened: Doc | null, change: Partial<Doc>, meanwhile: Partial<Doc> = {}): Doc {
  lists.docs = opened ? [{ ...opened, ...meanwhile }] : [];
  draft.editDocId = opened?.id ?? null;
  draft.opened = opened;
  const shown = opened ?? { type: 'quote' as const, customerName: 'Anna', items: [labour] };
  vi.mocked(docFormFields).mockReturnValue(structuredClone({ ...shown, ...change }));
  saveDoc();
  return lists.docs[0];
}

test('a save keeps all that reached the document while its form was open', () => {
  const arrived = {
    status: 'sent' as const,
    sentAt: '2026-02-04T00:00:00Z',
    amountPaid: 20,
    payments: [{ amount: 20, date: '2026-02-04T00:00:00Z' }],
    items: [labour, { ...tiles, qty: '3' }, { ...labour, desc: 'Skip hire', fromExpense: 'e_1' }],
    photos: [{ id: 'p_1', label: 'before' as const, url: 'https://images.example/1' }],
  };
  const opened = { ...invoice, items: [labour, tiles, { ...tiles, desc: 'Grout' }] };
  const dearer = { ...labour, price: '120' };
  const items = [dearer, ...opened.items.slice(1), { ...tiles, desc: 'Trim' }];
  expect(edit(opened, { items, notes: 'Thanks' }, arrived)).toMatchObject({
    ...arrived,
    notes: 'Thanks',
    items: [dearer, arrived.items[1], { ...tiles, desc: 'Trim' }, arrived.items[2]],
    _log: [{ f: 'notes' }, { a: 'price', f: 'Labour' }, { a: 'line+', f: 'Trim' }],
  });
});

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
    saved: { status: 'paid', amountPaid: 100, payments: [{ amount: 70, method: 'other' }] },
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
    opened: { status: 'paid', amountPaid: 100, payments: [{ amount: 100, date: '2026-02-04' }] },
    form: { amountPaid: 40 },
    saved: { status: 'sent', amountPaid: 40, payments: [{ amount: 100 }, { amount: -60 }] },
  },
  {
    what: 'Sent after it was paid: the money stands until its amount is changed',
    opened: {
      status: 'paid',
      amountPaid: 100,
      payments: [
        { amount: 30, date: '2026-02-04' },
        { amount: 70, date: '2026-02-05' },
      ],
    },
    form: { status: 'sent' },
    saved: { status: 'sent', amountPaid: 100, payments: [{ amount: 30 }, { amount: 70 }] },
  },
  {
    what: 'work that came on top after it was paid',
    opened: { status: 'paid', amountPaid: 100 },
    form: { items: [labour, tiles] },
    saved: { status: 'sent', amountPaid: 100 },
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
  expect(edit({ ...invoice, ...opened }, form, stored)).toMatchObject(saved);
});

test.each<{ job: Job['status']; from: Doc['status']; to: Doc['status']; next: Job['status'] }>([
  { job: 'done', from: 'draft', to: 'draft', next: 'invoiced' },
  { job: 'confirmed', from: 'draft', to: 'draft', next: 'confirmed' },
  { job: 'confirmed', from: 'draft', to: 'sent', next: 'invoiced' },
  { job: 'done', from: 'draft', to: 'paid', next: 'paid' },
  { job: 'paid', from: 'paid', to: 'sent', next: 'invoiced' },
  // Opened again after the invoice went out.
  { job: 'confirmed', from: 'sent', to: 'sent', next: 'confirmed' },
])('saving an invoice $from as $to takes its $job job to $next', ({ job, from, to, next }) => {
  lists.jobs = [{ id: 'j_1', status: job }];
  edit({ ...invoice, jobId: 'j_1', status: from }, { status: to });
  expect(lists.jobs[0].status).toBe(next);
});

test('a photo that was taken off gives up its bytes with the save', () => {
  edit(invoice, { photos: [] });
  expect(lists.docs[0].photos).toEqual([]);
  expect(_pqDel).toHaveBeenCalledExactlyOnceWith('p_1');
});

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

test('a typed customer joins the clients when asked, and a name is needed', () => {
  edit(null, { customerName: '' });
  expect(save).not.toHaveBeenCalled();
  controls['d-saveclient'] = { checked: true };
  controls['d-caddr'] = { value: ' 1 Reed St ' };
  const quote = edit(null, { phone: '1' });
  expect(lists.custs).toMatchObject([{ name: 'Anna', phone: '1', address: '1 Reed St' }]);
  expect(quote.customerId).toBe(lists.custs[0].id);
  edit(quote, {});
  expect(lists.custs).toHaveLength(1);
});

test('a line from a crew phone without a price is saved but not sent', () => {
  draft.lineItems = [{ ...labour, price: 0, _crew: 'crew:1' }];
  edit(null, {});
  saveAndSendDoc();
  expect(emailWithPDF).not.toHaveBeenCalled();
  draft.lineItems = [];
  saveAndSendDoc();
  expect(emailWithPDF).toHaveBeenCalledTimes(1);
});

test('a delete keeps what a pull brought while it asked', async () => {
  lists.docs = [invoice];
  draft.editDocId = 'd_1';
  vi.mocked(ask).mockImplementationOnce(async () => {
    lists.docs = [{ ...invoice }, { ...invoice, id: 'd_2' }];
    return true;
  });
  await delDoc();
  expect(lists.docs.map(({ id }) => id)).toEqual(['d_2']);
});
