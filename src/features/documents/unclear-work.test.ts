import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { find } from '#data/records';
import { buildInvoiceFromJob } from './invoice-from-job';
import { chargeToo, laterWork, leaveOut, unclearWork } from './unclear-work';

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
    expect(unclearWork(job())).toMatchObject([{ id: 'q', amount: 1000 }]);

    answer(booked.id, 'q');
    expect(lines()).toEqual(billed);
    expect(unclearWork(job())).toEqual([]);
    expect(lines('q_job_n')).toEqual([next]);
  },
);

test('a quote with another GST is named as work for an invoice of its own', () => {
  const job: Job = { id: 'q_job', status: 'done', customerName: 'Anna' };
  hold('jobs', [job]);
  hold('docs', [first, { ...later, gst: '0' }]);
  expect(laterWork(job)).toEqual([]);
  // From now on it comes first.
  chargeToo(job.id, 'q');
  expect(buildInvoiceFromJob(job)?.items).toMatchObject(first.items!);
  expect(laterWork(job)).toEqual(['QT-002 has no GST: it waits for an invoice of its own.']);
});
