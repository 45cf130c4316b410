import { beforeEach, expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { buildInvoiceFromJob } from './invoice-from-job';
import { offerByNow, takeOffered } from './offered-invoice';

const job: Job = { id: 'j', customerId: 'c', type: 'Deck', price: 250, status: 'done' };
const extra = { id: 'l', desc: 'Skip hire', qty: '1', price: 80 };
const other: Doc = { id: 'x', number: 'INV-001', type: 'invoice', jobId: 'j' };

beforeEach(() => {
  hold('custs', [{ id: 'c', name: 'Anna' }]);
  hold('jobs', [job]);
  hold('docs', []);
});

test.each<{ what: string; now?: Partial<Job>; docs?: Doc[]; is: string; dictated?: string }>([
  { what: 'as it was', is: 'stored' },
  {
    what: 'at another address, with notes',
    now: { address: '2 Bay St', notes: 'x' },
    is: 'stored',
  },
  { what: 'dearer', now: { price: 400 }, is: 'changed', dictated: 'stored' },
  { what: 'joined by a line', now: { lineItems: [extra] }, is: 'changed', dictated: 'stored' },
  { what: 'free', now: { price: 0 }, is: 'changed', dictated: 'stored' },
  { what: 'for somebody else', now: { customerId: 'd' }, is: 'changed', dictated: 'stored' },
  { what: 'billed by somebody else', docs: [{ ...other, pieces: [{ id: 'j' }] }], is: 'billed' },
  {
    what: 'billed in part, and dearer',
    now: { price: 400, lineItems: [extra] },
    docs: [{ ...other, pieces: [{ id: 'l' }] }],
    is: 'changed',
    dictated: 'stored',
  },
  { what: 'cancelled', now: { status: 'cancelled' }, is: 'changed', dictated: 'stored' },
  { what: 'deleted', now: { id: 'another' }, is: 'gone' },
])('an offer for a job that is $what by now: $is', ({ now, docs = [], is, dictated = is }) => {
  const offered = buildInvoiceFromJob(job)!;
  for (const isDictated of [false, true]) {
    hold('jobs', [{ ...job, ...now }]);
    hold('docs', docs);
    expect(offerByNow(offered, isDictated).is.replace('open', 'stored')).toBe(
      isDictated ? dictated : is,
    );
    expect(lists.docs).toEqual(docs);
    const taken = takeOffered(offered, isDictated);
    expect(taken.is).toBe(isDictated ? dictated : is);
    expect(lists.docs).toHaveLength(docs.length + Number(taken.is === 'stored'));
    // Whoever says yes twice finds it billed.
    if (taken.is === 'stored') expect(takeOffered(offered, isDictated).is).toBe('billed');
  }
});

test('what changes neither the work nor its price is on the invoice as it is by now', () => {
  const offered = buildInvoiceFromJob(job)!;
  const photos = [{ id: 'p', label: 'after', url: 'https://images.example/1' }] as const;
  hold('jobs', [{ ...job, address: '2 Bay St', photos }]);
  hold('custs', [{ id: 'c', name: 'Anna Reed' }]);
  hold('docs', [{ ...other, jobId: 'another' }]);
  takeOffered(offered);
  expect(lists.docs[1]).toMatchObject({
    number: 'INV-002',
    siteAddress: '2 Bay St',
    customerName: 'Anna Reed',
    photos,
  });
});
