/*
 * Tests what happens when a pending record is committed: whether it is stored, sent, refused, or
 * handed on to another dialogue. The lists, the session and the building of invoices are real;
 * mail, geocoding, finishing a job and the cards shown afterwards are mocks. Each test fills the
 * lists and calls the commit helper, which puts the record into the session and checks that a
 * second commit finds nothing. The results are then read from the lists and from the mocks.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { buildInvoiceFromJob } from '#features/documents/invoice-from-job';
import { emailWithPDF } from '#features/documents/send-document';
import type { PendingKind, SendDecision } from '#features/voice/voice-pending';
import { dropPending, voice } from '#features/voice/voice-session';
import { swipeDone } from '#features/schedule/swipe-done';
import { _voiceCommitJob } from './voice-commit';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceMarkDonePostInvoice } from './voice-invoice-offer';
import { showGone, showLapse, showRefusal } from './voice-refusals';
import { _voiceShowSavedCard } from './voice-saved-card';

vi.mock('#features/documents/send-document', () => ({ emailWithPDF: vi.fn(async () => true) }));
vi.mock('#features/places/geocoding', () => ({ geoStampDoc: vi.fn(), geoStampJob: vi.fn() }));
/**
 * Runs inside swipeDone before the job changes, so a test can look at the lists as they are at
 * that moment.
 */
const whenFinished = vi.hoisted(() => vi.fn());
vi.mock('#features/schedule/swipe-done', () => ({
  swipeDone: vi.fn((id: string) => {
    whenFinished();
    hold(
      'jobs',
      lists.jobs.map((job) => (job.id === id ? { ...job, status: 'done' } : job)),
    );
  }),
}));
vi.mock('#features/voice/voice-panel', () => ({ _voiceShowResult: vi.fn() }));
vi.mock('./voice-confirmation', () => ({ _voiceConfirmStart: vi.fn() }));
vi.mock('./voice-invoice-offer', () => ({ _voiceMarkDonePostInvoice: vi.fn() }));
// The three functions that show something are replaced, and the rest of the module stays real.
vi.mock('./voice-refusals', async (original) => ({
  ...(await original<object>()),
  showGone: vi.fn(),
  showLapse: vi.fn(),
  showRefusal: vi.fn(),
}));
vi.mock('./voice-saved-card', () => ({ _voiceShowSavedCard: vi.fn() }));

const LINE = { desc: 'Gutter', qty: '1', price: '60' };
const QUOTE: Doc = {
  id: 'd_new',
  number: 'QT-002',
  type: 'quote',
  status: 'draft',
  custEmail: 'mary@example.com',
  items: [LINE],
};
const JOB: Job = {
  id: 'j_1',
  status: 'pending',
  date: '2026-12-23',
  customerName: 'Mary',
  custEmail: 'mary@example.com',
  price: 100,
};
const INVOICE: Doc = { ...QUOTE, number: 'INV-001', type: 'invoice', jobId: 'j_1' };

beforeEach(() => {
  vi.clearAllMocks();
  dropPending();
  hold('docs', []);
  hold('jobs', [JOB]);
});

/** Whether it's on its way to a customer; null when something else has the last word. */
function commit(
  kind: PendingKind,
  record: Job | Doc,
  meta: SendDecision | null = null,
): boolean | null {
  Object.assign(voice, {
    _voicePendingKind: kind,
    _voicePendingJob: record,
    _voicePendingMeta: meta,
    _voicePendingChecks: ['check it'],
  });
  // The commit gives null when something else has taken over, and otherwise an object whose
  // sending is null if nothing goes out. The helper turns these into null, false and true.
  const committed = _voiceCommitJob();
  const isSending = committed && committed.sending !== null;
  // A record that is still pending has been put up for another confirmation, so a second commit
  // would be legitimate and the check below must not run.
  if (voice._voicePendingJob) return isSending;
  // Whatever comes a second time finds nothing.
  expect(_voiceCommitJob()).toBeNull();
  return isSending;
}

test.each<[string, Partial<Doc>, boolean]>([
  ['a draft that may go', {}, true],
  ['a crew line without a price', { items: [LINE, { ...LINE, price: '', _crew: 'x' }] }, false],
  ['a document for nothing', { items: [{ ...LINE, price: '0' }] }, false],
  ['a customer without an address', { custEmail: '' }, false],
])('%s is saved, and sent only when it can be', (_, fields, isSent) => {
  // The draft is stored in every row, and a missing price, a zero total or a missing address stops
  // just the sending.
  expect(commit('doc', { ...QUOTE, ...fields }, { sendIt: true })).toBe(isSent);
  expect(lists.docs).toMatchObject([{ id: 'd_new', number: 'QT-002', status: 'draft' }]);
  expect(vi.mocked(emailWithPDF).mock.calls).toEqual(isSent ? [['d_new', true]] : []);
  expect(voice._voicePendingKindLast).toBe(isSent ? 'send-after-save' : 'doc');
  expect(_voiceShowSavedCard).toHaveBeenCalledExactlyOnceWith(lists.docs[0], ['check it'], isSent);

  // The stored one is refused aloud instead.
  expect(commit('send', lists.docs[0]!)).toBe(isSent || null);
  expect(showRefusal).toHaveBeenCalledTimes(isSent ? 0 : 1);
});

// QT-002 is taken by the time of the commit, so the new quote is stored as QT-003.
test('a number that another device has used meanwhile isn’t given twice', () => {
  hold('docs', [{ ...QUOTE, id: 'd_other' }]);
  commit('doc', QUOTE);
  expect(lists.docs.map(({ number }) => number)).toEqual(['QT-002', 'QT-003']);
});

test.each<[Job['status'], boolean, Job['status']]>([
  ['pending', true, 'invoiced'],
  ['done', false, 'invoiced'],
  ['pending', false, 'pending'],
])('a %s job, to be marked done: %s, is %s with its invoice', (status, markDone, after) => {
  hold('jobs', [{ ...JOB, status, seriesId: 's', seriesFreq: '7' }]);
  let invoices = 0;
  // Counts the invoices at the moment the job is finished: the new one must already be stored.
  // Where the job isn't to be marked done the hook doesn't run, and the count stays 0.
  vi.mocked(whenFinished).mockImplementation(() => (invoices = lists.docs.length));
  commit('invjob', buildInvoiceFromJob(lists.jobs[0])!, { jobId: 'j_1', markDone });
  // Else finishing the job would offer another one.
  expect(invoices).toBe(markDone ? 1 : 0);
  expect(lists.jobs[0]).toMatchObject({ status: after });
  // The next visit of the series comes with it.
  expect(lists.jobs).toHaveLength(after === 'invoiced' ? 2 : 1);
  expect(emailWithPDF).not.toHaveBeenCalled();
});

test.each([
  [true, ['check it', 'sending to mary@example.com', 'no photos attached']],
  [false, ['check it']],
])('a job’s invoice says where it goes when it’s sent: %s', (sendIt, notes) => {
  commit('invjob', buildInvoiceFromJob(lists.jobs[0])!, { jobId: 'j_1', sendIt });
  expect(_voiceShowSavedCard).toHaveBeenCalledWith(expect.anything(), notes, sendIt);
});

test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; isOffered: boolean }>([
  { what: 'a job with a price', isOffered: true },
  { what: 'a job without', job: { price: 0 }, isOffered: false },
  { what: 'a job with an invoice', docs: [INVOICE], isOffered: false },
  { what: 'open-ended work', job: { ongoing: true }, isOffered: false },
  { what: 'a job for nobody', job: { customerName: ' ' }, isOffered: false },
])('$what is finished: invoice offered $isOffered', ({ job, docs = [], isOffered }) => {
  hold('jobs', [{ ...JOB, ...job }]);
  hold('docs', docs);
  // With an offer the result is null, because the offer has the last word and no saved card may
  // appear. The job is done in either case.
  expect(commit('jobdone', JOB)).toBe(isOffered ? null : false);
  expect(lists.jobs[0]?.status).toBe('done');
  expect(_voiceMarkDonePostInvoice).toHaveBeenCalledTimes(isOffered ? 1 : 0);
  expect(_voiceShowSavedCard).toHaveBeenCalledTimes(isOffered ? 0 : 1);
  expect(swipeDone).toHaveBeenCalledExactlyOnceWith(JOB.id, !isOffered);
});

test('a job that was finished, billed or deleted meanwhile isn’t done or billed again', () => {
  const sent: Doc = { ...INVOICE, id: 'j_1_inv', status: 'sent' };
  hold('docs', [sent]);
  // No "Done." or "Saved as a draft." comes after it.
  const refuse = (...asked: Parameters<typeof commit>) => expect(commit(...asked)).toBeNull();
  // The invoice already stored for this job has gone out, so this one must neither replace it nor
  // finish the job.
  refuse('invjob', { ...INVOICE, id: 'j_1_inv' }, { jobId: 'j_1', markDone: true, sendIt: true });
  hold('jobs', [{ ...JOB, status: 'invoiced' }]);
  refuse('jobdone', JOB);
  hold('jobs', []);
  refuse('jobdone', JOB);
  refuse('invjob', INVOICE, { jobId: 'j_1' });
  // Finishing an invoiced or deleted job ends in showGone, while an invoice for a billed or
  // deleted job ends in showLapse. That makes two calls each, in the order of the requests above.
  expect(vi.mocked(showGone).mock.calls.flat()).toEqual([
    'That job is already invoiced',
    'That job isn’t there any more',
  ]);
  expect(vi.mocked(showLapse).mock.calls.map(([{ is }]) => is)).toEqual(['billed', 'gone']);
  expect(swipeDone).not.toHaveBeenCalled();
  expect(emailWithPDF).not.toHaveBeenCalled();
  expect(lists.docs).toEqual([sent]);
});

test('a document that was changed since it was read back is read again, not sent', () => {
  hold('docs', [{ ...QUOTE, items: [{ ...LINE, price: '600' }] }]);
  expect(commit('send', QUOTE)).toBeNull();
  expect(emailWithPDF).not.toHaveBeenCalled();
  // The stored version, at 600 instead of 60, takes the place of the outdated record and is
  // confirmed anew. Committing that version then sends it.
  expect(voice._voicePendingJob).toBe(lists.docs[0]);
  expect(_voiceConfirmStart).toHaveBeenCalledOnce();
  expect(commit('send', lists.docs[0]!)).toBe(true);
});
