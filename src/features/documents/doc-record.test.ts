/*
 * Covers the rules that tie a document to other records: the next free number, the job that a sent
 * invoice closes, the quotes that it bills, and the licences to print. Most tests fill the shared
 * lists, call one function and compare the records afterwards, so each sets up the records that it
 * depends on.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { _docLicences, _stampQuoteInvoiced, counter, markLinkedJobInvoiced } from './doc-record';

// Throws on purpose: a job must still become invoiced, and its crew still be told, when the next
// job of its series fails.
vi.mock('#features/jobs/job-series', () => ({
  advanceSeries: () => {
    throw new Error('no series');
  },
}));
vi.mock('#features/crew/crew-dispatch', () => ({ crewSyncJobById: vi.fn() }));

const invoice: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'j_1',
  gst: '10',
  items: [{ desc: 'Labour', qty: '1', price: '100' }],
};

beforeEach(() => {
  // The calls are counted for each row, so those of the row before must be gone.
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

// The highest number with exactly this prefix counts, and gaps aren't filled: 7 leads to 008.
// Three digits are a minimum, so 999 leads to 1000. Lower case, a trailing letter or a longer
// prefix doesn't match.
test.each([
  { held: [], next: '001' },
  { held: ['QT-7', 'INV-041'], next: '008' },
  { held: ['QT-999'], next: '1000' },
  { held: ['QT-002', 'qt-050', 'QT-060a', 'QT 070', 'XQT-080', 'QT-'], next: '003' },
])('after $held the next quote is number $next', ({ held, next }) => {
  hold(
    'docs',
    held.map((number) => ({ ...invoice, number })),
  );
  expect(counter('QT')).toBe(next);
});

// The invoice comes to 110 with its tax. For ongoing work 60 is a part payment and leaves the job
// open, while 0 or the full 110 lets it close.
test.each<{ job: Partial<Job>; doc?: Partial<Doc>; moves: boolean }>([
  { job: { status: 'pending' }, moves: true },
  { job: { status: 'paid' }, moves: false },
  { job: { status: 'done' }, doc: { status: 'draft' }, moves: false },
  { job: { status: 'done' }, doc: { type: 'quote' }, moves: false },
  { job: { status: 'confirmed', ongoing: true }, doc: { amountPaid: 60 }, moves: false },
  { job: { status: 'confirmed', ongoing: true }, doc: { amountPaid: 0 }, moves: true },
  { job: { status: 'confirmed', ongoing: true }, doc: { amountPaid: 110 }, moves: true },
])('invoice $doc moves a job $job to invoiced: $moves', ({ job, doc, moves }) => {
  hold('jobs', [{ id: 'j_1', ...job }]);
  expect(markLinkedJobInvoiced({ ...invoice, ...doc })).toBe(moves);
  expect(lists.jobs[0].status).toBe(moves ? 'invoiced' : job.status);
  expect(crewSyncJobById).toHaveBeenCalledTimes(moves ? 1 : 0);
});

test('an invoice is tied to the quotes that it bills, unless another one bills them', () => {
  const quote: Doc = { ...invoice, type: 'quote', status: 'approved' };
  hold('docs', [
    invoice,
    { ...invoice, id: 'd_2' },
    { ...quote, id: 'q_1' },
    { ...quote, id: 'q_2', invoicedId: 'd_2' },
    { ...quote, id: 'q_3', invoicedId: 'd_deleted' },
    { ...quote, id: 'q_4' },
  ]);
  // 'q_2' keeps 'd_2', which exists. 'q_3' names an invoice that is gone, so it is free to be tied
  // again. 'q_4' isn't among the quoteIds and stays untouched.
  _stampQuoteInvoiced({ ...invoice, quoteIds: ['q_1', 'q_2', 'q_3'] });
  const billedBy = lists.docs.slice(2).map(({ invoicedId }) => invoicedId);
  expect(billedBy).toEqual(['d_1', 'd_2', 'd_1', undefined]);
});

test('documents name each licence that has a number', () => {
  BIZ.licences = [
    { authority: 'VBA', label: '', number: '1' },
    { authority: 'QBCC', number: '' },
    { authority: 'other', label: 'Master Tilers', number: '2' },
    { authority: 'other', label: '', number: '3' },
    { authority: 'Port Authority', number: '4' },
  ];
  expect(_docLicences().map(({ label, number }) => `${label}: ${number}`)).toEqual([
    'VBA Registration: 1',
    'Master Tilers: 2',
    'Licence: 3',
    'Port Authority: 4',
  ]);
});
