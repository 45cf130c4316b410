/*
 * Checks the offer to invoice a finished job: who gets one, what is stored when it is taken, and
 * whether the invoice goes out by e-mail or to the editor first. Screens, editor, photo question
 * and sending are mocked, while jobs and documents live in the real lists. A test makes an offer
 * with checkAutoInvoice, takes it with autoInvSend or autoInvPrimary, and then reads the lists.
 * Sending and editing are looked at after the fake timers have run.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { docSubtotal } from '#core/money';
import type { Doc, Job, Photo } from '#core/types';
import { hold, lists } from '#data/lists';
import { flashField } from '#ui/flash-field';
import { openM } from '#ui/screens';
import { autoInvPrimary, autoInvSend, checkAutoInvoice, refreshOffer } from './auto-invoice';
import { editDoc } from './doc-editor';
import { checkPhotosWarning } from './photos-question';
import { emailWithPDF } from './send-document';

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  // There is no page in these tests, so whichever element is asked for is found as an empty
  // object.
  element: () => ({}),
  paint: vi.fn(),
}));
vi.mock('#ui/screens', () => ({ _screenStack: [], openM: vi.fn(), closeM: vi.fn() }));
vi.mock('#features/coach/coach-marks', () => ({
  // Goes on at once, so no hint stands between a tap and what it does.
  coachIntercept: (_id: string, _text: string, goOn: () => void) => goOn(),
}));
vi.mock('#features/jobs/job-status', () => ({
  // Puts the job in the list with its new status, so tests can read it there. The list then holds
  // this job alone.
  amendJobStatus: (job: Job, status: Job['status']) => {
    hold('jobs', [{ ...job, status }]);
  },
}));
vi.mock('./doc-editor', () => ({ editDoc: vi.fn() }));
vi.mock('./photos-question', () => ({ checkPhotosWarning: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));
vi.mock('./send-document', () => ({ emailWithPDF: vi.fn() }));

const job: Job = {
  id: 'j_1',
  status: 'done',
  customerName: 'Anna',
  custEmail: 'anna@reed.example',
  price: '250',
};
/**
 * Two at 400 make a subtotal of 800, unlike the job's own 250, so the amounts show which one was
 * billed.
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

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  // The photo question is answered with yes straight away unless a test puts in another answer for
  // one call.
  vi.mocked(checkPhotosWarning).mockImplementation((doc, goOn) => goOn(doc));
  hold('docs', []);
  hold('jobs', [job]);
});

/**
 * The changes are only in the list, while checkAutoInvoice is handed the unchanged job. The cases
 * without an offer pass only if the job is looked up again.
 */
function offerFor(change: Partial<Job> = {}): void {
  hold('jobs', [{ ...job, ...change }]);
  checkAutoInvoice(job);
}

test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; offered: boolean }>([
  { what: 'a finished job', offered: true },
  { what: 'a billed job', docs: [{ ...quote, type: 'invoice' }], offered: false },
  { what: 'open-ended work', job: { ongoing: true }, offered: false },
  { what: 'a job for nobody', job: { customerName: ' ' }, offered: false },
])('$what gets an offer: $offered', ({ job: change, docs = [], offered }) => {
  hold('docs', docs);
  offerFor(change);
  expect(openM).toHaveBeenCalledTimes(offered ? 1 : 0);
});

test('an offer is stored when it is taken, under a number that is still free', () => {
  hold('docs', [quote]);
  offerFor({ price: '' });
  // This time the question gets no answer, and until it does nothing may be stored.
  vi.mocked(checkPhotosWarning).mockImplementationOnce(() => {});
  autoInvSend();
  expect(lists.docs).toEqual([quote]);

  // INV-001 is taken while the offer is open, so the number has to be chosen when the invoice is
  // stored and not when it was offered.
  hold('docs', [quote, { ...quote, id: 'd_2', number: 'INV-001', type: 'invoice', jobId: 'j_2' }]);
  autoInvSend();
  // A second tap must not store a second invoice: the list stays at three.
  autoInvSend();
  const invoice = lists.docs[2];
  expect(lists.docs).toHaveLength(3);
  expect(invoice!.number).toBe('INV-002');
  expect(invoice!._log?.map(({ a }) => a)).toEqual(['new']);
  // The quote points to its invoice, which also keeps a later approval from the web off it.
  expect(lists.docs[0]!.invoicedId).toBe(invoice!.id);
  expect(lists.jobs[0]!.status).toBe('invoiced');
  vi.runAllTimers();
  expect(emailWithPDF).toHaveBeenCalledExactlyOnceWith(invoice!.id, true);
});

test('a photo that was uploaded while the offer was open is on the invoice with its address', () => {
  const photo: Photo = { id: 'p_1', label: 'after', pending: true };
  // The offer is made while the photo is still pending. By the time it is taken the job has the
  // uploaded one, and the invoice must carry that.
  offerFor({ photos: [photo] });
  hold('jobs', [
    { ...job, photos: [{ id: 'p_1', label: 'after', url: 'https://images.example/1' }] },
  ]);
  autoInvSend();
  expect(lists.docs[0]!.photos).toEqual(lists.jobs[0]!.photos);
});

// billed lists the subtotals in the documents after the late yes, later those after a second send.
// Without a value of its own, later equals billed.
test.each<{
  what: string;
  change?: Partial<Job>;
  docs?: Doc[];
  billed: number[];
  later?: number[];
}>([
  {
    what: 'notes and address are corrected',
    change: { notes: 'Dog', address: 'x' },
    billed: [250],
  },
  { what: 'price is corrected', change: { price: '400' }, billed: [], later: [400] },
  { what: 'job is opened again', change: { status: 'confirmed' }, billed: [] },
  { what: 'work is billed elsewhere', docs: [{ ...quote, type: 'invoice' }], billed: [800] },
])(
  'a yes to the photo question, while the $what, bills $billed',
  ({ change, docs = [], billed, later = billed }) => {
    let sayYes = () => {};
    // Keeps the answer back, so that the job and the documents can change while the question is
    // still open.
    vi.mocked(checkPhotosWarning).mockImplementationOnce((doc, goOn) => {
      sayYes = () => goOn(doc);
    });
    checkAutoInvoice(job);
    autoInvSend();
    hold('jobs', [{ ...job, ...change }]);
    hold('docs', docs);
    // The open offer is renewed first, then the old question is answered. After a change of price
    // that yes was to 250 and bills nothing.
    refreshOffer();
    sayYes();
    expect(lists.docs.map(docSubtotal)).toEqual(billed);

    // The sheet shows the new price by now, and a yes to that one counts.
    autoInvSend();
    // With the price corrected, this send bills 400. Where the work was billed elsewhere, the one
    // subtotal of 800 belongs to the invoice that was already there.
    expect(lists.docs.map(docSubtotal)).toEqual(later);
  },
);

// missing names the field that must flash. The crew line has none, so for that case no flash at
// all is expected.
test.each([
  { what: 'without an address', change: { custEmail: '' }, missing: 'd-cemail' },
  {
    // The editor itself points at the line.
    what: 'with an unpriced crew line',
    change: { lineItems: [{ desc: 'Skip hire', qty: 1, price: 0, _crew: 'crew:1' }] },
  },
])('an invoice $what goes to the editor first', ({ change, missing }) => {
  offerFor(change);
  autoInvPrimary();
  vi.runAllTimers();
  // The invoice is in the list before the editor opens, because the editor is given only its id.
  expect(editDoc).toHaveBeenCalledExactlyOnceWith(lists.docs[0]!.id);
  expect(vi.mocked(flashField).mock.calls.flat()).toEqual(missing ? [missing] : []);
  expect(emailWithPDF).not.toHaveBeenCalled();
});

test('a job isn’t invoiced before somebody has said in the editor how much of it is billed', () => {
  offerFor({ custEmail: '' });
  autoInvPrimary();
  // An invoice that goes to the editor leaves the job at 'done', whereas one that is sent directly
  // sets it to 'invoiced'.
  expect(lists.jobs[0]!.status).toBe('done');
});
