/*
 * Checks which GST, '10' or '0', an invoice gets as BIZ.gstRegistered changes, and when a person
 * is asked first. Jobs and documents go straight into the in-memory lists; invoices are then
 * built, converted or copied from them and looked up by id or as the last document. The
 * registration is shared state that beforeEach doesn't reset, so a test has to set it before it
 * reads a result.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { change, find } from '#data/records';
import { advanceSeries } from '#features/jobs/job-series';
import { ask } from '#ui/dialogs';
import { duplicateDoc, toInvoice } from './doc-lifecycle';
import { buildInvoiceFromJob } from './invoice-from-job';
import { gstNotice, isWithoutWrongGst, gstHint } from './invoice-gst';
import { invoiceHints } from './unclear-work';

// Says yes unless a test queues another answer, so a draft loses its GST by default.
vi.mock('#ui/dialogs', () => ({ ask: vi.fn(async () => true) }));
vi.mock('#ui/screens', () => ({ _screenStack: [], closeScreen: vi.fn(), openScreen: vi.fn() }));
vi.mock('./doc-editor', () => ({ editDoc: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));

const quote: Doc = {
  id: 'q',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  approvedExternal: true,
  jobId: 'q_job',
  gst: '0',
  items: [{ id: 'l', desc: 'Mowing', qty: '1', price: 80 }],
};
const mow: Job = {
  id: 'q_job',
  status: 'done',
  date: '2026-02-02',
  customerName: 'Anna',
  type: 'Mowing',
  seriesId: 's_mow',
  seriesFreq: '7',
};

beforeEach(() => {
  vi.mocked(ask).mockClear();
  hold('jobs', [mow]);
  hold('docs', [quote]);
});

/** Presses the button of a notice. */
function press(job: Job): void {
  // The outer template's values are the text and the button's template, whose only value is the
  // click handler. Without registration there is no button in that place, so this works only while
  // registered and with a hint to show.
  const notice = gstNotice(job, (answer) => answer()) as unknown as {
    values: [string, { values: [() => void] }];
  };
  notice.values[1].values[0]();
}

test('a weekly customer pays GST from the registration on, once somebody has said so', () => {
  const billed = (id: string) => buildInvoiceFromJob(find('jobs', id))?.gst;
  BIZ.gstRegistered = false;
  // The next visit is there before anybody is asked.
  advanceSeries('q_job');
  expect([billed('q_job'), gstHint(mow)]).toEqual(['0', '']);

  BIZ.gstRegistered = true;
  // Registration alone changes no price: the quote's '0' holds for both visits until somebody
  // presses the button.
  expect([billed('q_job'), billed('q_job_n')]).toEqual(['0', '0']);
  expect(gstHint(find('jobs', 'q_job_n')!)).toBe('QT-001 was quoted without GST');
  press(mow);
  // The answer given on the first visit also reaches the one that was already booked.
  expect([billed('q_job'), billed('q_job_n'), gstHint(mow)]).toEqual(['10', '10', '']);
  change('jobs', 'q_job_n', { status: 'done' });
  advanceSeries('q_job_n');
  expect(billed('q_job_n2')).toBe('10');
  toInvoice('q');
  expect(lists.docs.at(-1)).toMatchObject({ type: 'invoice', gst: '10' });
  // Another total would take the customer's approval away.
  expect(find('docs', 'q')).toMatchObject({ status: 'approved', gst: '0' });

  BIZ.gstRegistered = false;
  // The answer is still on the job, but doesn't count without registration. The quote has no GST
  // either, so there is nothing to hint at.
  expect([billed('q_job_n'), gstHint(mow)]).toEqual(['0', '']);
});

test('quotes with and without GST are billed together by who isn’t registered', () => {
  hold('docs', [
    { ...quote, gst: '10' },
    { ...quote, id: 'x', number: 'QT-002' },
  ]);
  const job = { ...mow, seriesId: '' };
  const lines = () => buildInvoiceFromJob(job)?.items?.length;
  const waiting = () => invoiceHints(job, String).length;
  BIZ.gstRegistered = true;
  // While registered, only one of the two quotes is billed and the other waits with a hint;
  // unregistered, both lines fit on one invoice without GST.
  expect([lines(), waiting()]).toEqual([1, 1]);
  BIZ.gstRegistered = false;
  expect([lines(), waiting()]).toEqual([2, 0]);
  expect(buildInvoiceFromJob(job)?.gst).toBe('0');
  expect(gstHint(job)).toBe('QT-001 was quoted with GST, and you aren’t registered for it');
});

test('whoever has given up the registration sends no GST any more, but leaves what has gone out', async () => {
  BIZ.gstRegistered = false;
  const draft: Doc = {
    ...quote,
    id: 'd',
    number: 'INV-001',
    type: 'invoice',
    status: 'draft',
    gst: '10',
  };
  hold('docs', [draft, { ...draft, id: 'sent', status: 'sent' }]);
  duplicateDoc('sent');
  expect(lists.docs.at(-1)).toMatchObject({ type: 'invoice', gst: '0' });

  // An invoice that has gone out keeps its GST, so this is true without a question.
  expect(await isWithoutWrongGst('sent')).toBe(true);
  expect(ask).not.toHaveBeenCalled();
  vi.mocked(ask).mockResolvedValueOnce(false);
  expect(await isWithoutWrongGst('d')).toBe(false);
  expect(find('docs', 'd')?.gst).toBe('10');
  expect(await isWithoutWrongGst('d')).toBe(true);
  // One mowing at 80 is the subtotal; with 10% on top it was 88.
  expect(vi.mocked(ask).mock.lastCall?.[0]).toContain('at $80.00 in place of $88.00');
  expect(['d', 'sent'].map((id) => find('docs', id)?.gst)).toEqual(['0', '10']);
});
