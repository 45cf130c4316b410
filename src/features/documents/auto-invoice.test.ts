import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { openM } from '#ui/screens';
import {
  autoInvoice,
  autoInvPrimary,
  autoInvSend,
  buildInvoiceFromJob,
  checkAutoInvoice,
} from './auto-invoice';
import { editDoc } from './doc-editor';
import { checkPhotosWarning } from './doc-preview';
import { emailWithPDF } from './send-document';

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  element: () => ({}),
  paint: vi.fn(),
}));
vi.mock('#ui/screens', () => ({ _screenStack: [], openM: vi.fn(), closeM: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('#data/store', async (original) => ({ ...(await original<object>()), save: vi.fn() }));
vi.mock('#features/coach/coach-marks', () => ({
  coachIntercept: (_id: string, _text: string, goOn: () => void) => goOn(),
}));
vi.mock('#features/rail/rail', () => ({ railJobForDoc: () => null, railCreds: () => null }));
vi.mock('#features/jobs/job-status', () => ({
  setJobStatus: (job: Job, status: Job['status']) => {
    lists.jobs = [{ ...job, status }];
  },
}));
vi.mock('./doc-editor', () => ({ editDoc: vi.fn() }));
vi.mock('./doc-list', () => ({ renderDocs: vi.fn() }));
vi.mock('./doc-preview', () => ({ checkPhotosWarning: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));
vi.mock('./send-document', () => ({ emailWithPDF: vi.fn() }));

const extra = { desc: 'Skip hire', qty: 0, price: '80', fromExpense: 'e_1' };
const job: Job = {
  id: 'j_1',
  status: 'done',
  customerName: 'Anna',
  custEmail: 'anna@reed.example',
  price: '250',
};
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

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  vi.mocked(checkPhotosWarning).mockImplementation((doc, goOn) => goOn(doc));
  BIZ.gstRegistered = false;
  lists.docs = [];
  lists.jobs = [job];
});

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
      job: { lineItems: [extra, { ...extra, desc: ' ' }] },
      docs: [quote],
      lines: ['Tiling 2 × 400', 'Skip hire 1 × 80'],
      gst: '10',
    },
    {
      what: 'its price when the quote is empty',
      docs: [{ ...quote, items: [] }],
      lines: ['Work completed 1 × 250'],
    },
    { what: 'nothing', job: { price: '' }, lines: null },
  ],
)('a job is billed by $what', ({ job: change, docs = [], lines, gst = '0' }) => {
  lists.docs = docs;
  const invoice = buildInvoiceFromJob({ ...job, ...change });
  const shown = invoice?.items?.map(({ desc, qty, price }) => `${desc} ${qty} × ${price}`) ?? null;
  expect(shown).toEqual(lines);
  if (invoice) expect(invoice).toMatchObject({ gst, bundle: gst === '10', status: 'draft' });
});

test('invoices built in one go have ids and numbers of their own', () => {
  lists.docs = [{ ...quote, number: 'INV-041', id: `d_${Date.now() + 1}` }];
  const batch = [0, 1, 2].map((place) => buildInvoiceFromJob(job, place)!);
  expect(batch.map(({ number }) => number)).toEqual(['INV-042', 'INV-043', 'INV-044']);
  expect(new Set([...lists.docs, ...batch].map(({ id }) => id)).size).toBe(4);
});

test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; offered: boolean }>([
  { what: 'a finished job', offered: true },
  { what: 'a billed job', docs: [{ ...quote, type: 'invoice' }], offered: false },
  { what: 'open-ended work', job: { ongoing: true }, offered: false },
  { what: 'a job for nobody', job: { customerName: ' ' }, offered: false },
])('$what gets an offer: $offered', ({ job: change, docs = [], offered }) => {
  lists.docs = docs;
  checkAutoInvoice({ ...job, ...change });
  expect(openM).toHaveBeenCalledTimes(offered ? 1 : 0);
});

test('a voice dialogue that offers the invoice itself silences one offer', () => {
  autoInvoice._suppressAutoInvOnce = true;
  checkAutoInvoice(job);
  expect(openM).not.toHaveBeenCalled();
  checkAutoInvoice(job);
  expect(openM).toHaveBeenCalledTimes(1);
});

test('an offer is stored when it is taken, under a number that is still free', () => {
  lists.docs = [quote];
  checkAutoInvoice(job);
  vi.mocked(checkPhotosWarning).mockImplementationOnce(() => {});
  autoInvSend();
  expect(lists.docs).toEqual([quote]);

  lists.docs = [quote, { ...quote, id: 'd_2', number: 'INV-001', type: 'invoice', jobId: 'j_2' }];
  autoInvSend();
  autoInvSend();
  const invoice = lists.docs[2];
  expect(lists.docs).toHaveLength(3);
  expect(invoice.number).toBe('INV-002');
  expect(lists.docs[0].invoicedId).toBe(invoice.id);
  expect(lists.jobs[0].status).toBe('invoiced');
  vi.runAllTimers();
  expect(emailWithPDF).toHaveBeenCalledExactlyOnceWith(invoice.id, true);
});

test('a job that was billed elsewhere meanwhile is not billed again', () => {
  checkAutoInvoice(job);
  lists.docs = [{ ...quote, type: 'invoice' }];
  autoInvSend();
  expect(lists.docs).toHaveLength(1);
});

test.each([
  { what: 'without an address', change: { custEmail: '' } },
  {
    what: 'with an unpriced crew line',
    change: { lineItems: [{ ...extra, price: 0, _crew: 'crew:1' }] },
  },
])('an invoice $what goes to the editor first', ({ change }) => {
  checkAutoInvoice({ ...job, ...change });
  autoInvPrimary();
  vi.runAllTimers();
  expect(editDoc).toHaveBeenCalledExactlyOnceWith(lists.docs[0].id);
  expect(emailWithPDF).not.toHaveBeenCalled();
});
