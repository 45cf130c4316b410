import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { _docLicences } from '#features/settings/licences';
import { _stampQuoteInvoiced, markLinkedJobInvoiced } from './billed-work';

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
  vi.clearAllMocks();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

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
  expect(lists.jobs[0]!.status).toBe(moves ? 'invoiced' : job.status);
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
  _stampQuoteInvoiced({ ...invoice, quoteIds: ['q_1', 'q_2', 'q_3'] });
  const billedBy = lists.docs.slice(2).map(({ invoicedId }) => invoicedId);
  expect(billedBy).toEqual(['d_1', 'd_2', 'd_1', undefined]);
});
