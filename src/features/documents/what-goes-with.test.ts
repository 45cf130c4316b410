/*
 * Checks the sentence that goesWith gives for a document about to be deleted, in one table of
 * cases. Each case fills the jobs and docs lists before it asks, because the lookup of a lost
 * price reads those and takes only the document itself as an argument.
 */
import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { goesWith } from './what-goes-with';

const quote: Doc = {
  id: 'q',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  jobId: 'q_job',
  items: [{ id: 'l', desc: 'Mowing', qty: '1', price: 80 }],
};
const job: Job = { id: 'q_job', status: 'confirmed', date: '2026-02-03', type: 'Mowing' };
/**
 * Its id isn't the quote's jobId, so it's found through seriesQuoteId alone, and its seriesId puts
 * it before the plain job.
 */
const next: Job = { ...job, id: 'q_job_n', seriesId: 's', seriesQuoteId: 'q' };
const invoice: Doc = {
  ...quote,
  id: 'i',
  type: 'invoice',
  amountPaid: 1430,
  pieces: [{ id: 'q' }],
};

test.each<{ doc: Doc; jobs?: Job[]; others?: Doc[]; lost: string }>([
  { doc: invoice, lost: '$1,430.00 has been paid on it and won’t count any more.' },
  { doc: { ...invoice, amountPaid: 0 }, lost: '' },
  { doc: quote, lost: 'The job “Mowing” on Tue 3 Feb 2026 takes its price from it.' },
  { doc: quote, others: [invoice], lost: '' },
  {
    doc: quote,
    jobs: [job, next],
    others: [invoice],
    lost: 'The series “Mowing” takes its price from it.',
  },
])(
  'whoever deletes a document knows what goes with it: $lost',
  ({ doc, jobs, others = [], lost }) => {
    hold('jobs', jobs ?? [job]);
    hold('docs', [doc, ...others]);
    expect(goesWith(doc)).toBe(lost);
  },
);
