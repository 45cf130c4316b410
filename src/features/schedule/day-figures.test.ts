import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold } from '#data/lists';
import { wrapupStats } from './day-figures';

const TODAY = '2026-03-02';

test('the day’s figures count what was finished, sent and driven on that day', () => {
  const jobs: Partial<Job>[] = [
    { status: 'done', date: TODAY },
    { status: 'invoiced', date: '2026-02-27', dateTo: TODAY },
    { status: 'done', date: '2026-03-01', dateTo: '2026-03-03' },
    { status: 'paid', date: TODAY },
    { status: 'confirmed', date: TODAY },
  ];
  const items = [{ id: 'l', desc: '', qty: 1, price: 100 }];
  const docs: Partial<Doc>[] = [
    // At 8 am in Brisbane it is still the day before in UTC.
    { type: 'invoice', status: 'sent', date: '2026-02-01', sentAt: '2026-03-01T22:00:00Z', items },
    { type: 'invoice', status: 'paid', date: TODAY, items, gst: '10' },
    { type: 'invoice', status: 'draft', date: TODAY, items },
    { type: 'quote', status: 'sent', date: TODAY, items },
  ];
  hold(
    'jobs',
    jobs.map((job, at) => ({ id: `${at}`, ...job })),
  );
  hold(
    'docs',
    docs.map((doc, at) => ({ id: `${at}`, number: '', type: 'quote', ...doc })),
  );
  hold('kms', [
    { id: '1', date: TODAY, km: 6.2, totalKm: 12.4 },
    { id: '2', date: TODAY, km: 3.3 },
    { id: '3', date: '2026-03-01', km: 50 },
  ]);
  expect(wrapupStats(TODAY)).toEqual({ jobsDone: 2, invoiced: 210, km: 16, quotesAttn: 1 });
});
