import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { lists } from '#data/lists';
import { setDemoMode } from '#data/mode';
import { setSession } from '#data/session';
import { K } from '#data/store';
import { forgetSyncState, sbSync } from '#data/sync';
import { setJobStatus } from '#features/jobs/job-status';
import { desktopNotify } from '#services/notifications';
import { cardPaymentsPulled, pollStripePayments } from './card-payments';

vi.mock('#data/store', async (original) => ({ ...(await original<object>()), save: vi.fn() }));
vi.mock('#features/jobs/job-status', () => ({
  setJobStatus: vi.fn((job: Job, status: Job['status']) => {
    lists.jobs = [{ ...job, status }];
  }),
}));
vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('./doc-list', () => ({ renderDocs: vi.fn() }));

const sent: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'j_1',
  customerName: 'Anna',
};
const payment = { amount: 100, date: '2026-08-01T00:00:00Z', method: 'stripe' };
const paid: Doc = { ...sent, status: 'paid', payments: [payment], amountPaid: 100 };

function answer(...payloads: object[]): void {
  const rows = payloads.map((payload) => ({ record_id: 'd_1', payload }));
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => Response.json(rows)),
  );
}

function signIn(id: string): void {
  setSession({ access_token: 'token', user: { id } });
}

beforeEach(() => {
  vi.clearAllMocks();
  signIn('me');
  lists.docs = [sent];
  lists.jobs = [{ id: 'j_1', status: 'invoiced' }];
});

afterEach(() => setDemoMode(false));

/** A pull that brings the paid invoice. */
function pull(): void {
  const before = lists.docs;
  lists.docs = [{ ...paid }];
  cardPaymentsPulled(before);
}

test.each([
  ['asking', pollStripePayments, pull],
  ['a pull', pull, pollStripePayments],
])('a card payment heard of by %s is told once and ends its job once', async (_by, first, then) => {
  answer(paid);
  await first();
  expect(lists.docs).toMatchObject([{ status: 'paid', amountPaid: 100 }]);
  expect(lists.jobs).toEqual([{ id: 'j_1', status: 'paid' }]);
  // The owner opens the job again.
  lists.jobs = [{ id: 'j_1', status: 'confirmed' }];
  await then();
  expect(setJobStatus).toHaveBeenCalledTimes(1);
  expect(desktopNotify).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ body: 'Invoice INV-001 is paid — Anna', id: 'paidd_1', open: 'd_1' }),
  );
});

test('an answer that comes while a pull brings the same payment changes nothing any more', async () => {
  answer(paid);
  const polled = pollStripePayments();
  pull();
  await polled;
  expect(setJobStatus).toHaveBeenCalledTimes(1);
  expect(desktopNotify).toHaveBeenCalledTimes(1);
});

test('what a colleague recorded or set by hand leaves the job to that device', async () => {
  answer({ ...sent, status: 'paid', payments: [{ ...payment, method: 'cash' }] });
  await pollStripePayments();
  expect(lists.docs).toMatchObject([{ status: 'paid', paidAt: expect.any(String) }]);
  expect(setJobStatus).not.toHaveBeenCalled();
});

test('an invoice with changes that wait to go up is left to the next pull', async () => {
  sbSync(K.docs, [sent]);
  answer(paid);
  await pollStripePayments();
  expect(lists.docs).toEqual([sent]);
  forgetSyncState('me');
});

test.each<[string, object, () => void]>([
  ['for another business', paid, () => signIn('other')],
  ['in the demo', paid, () => setDemoMode(true)],
  ['about a deleted invoice', paid, () => (lists.docs = [])],
  ['that the invoice was deleted', { id: 'd_1', deleted: true }, () => {}],
])('an answer %s is dropped', async (_which, payload, meanwhile) => {
  answer(payload);
  const polled = pollStripePayments();
  meanwhile();
  const before = lists.docs;
  await polled;
  expect(lists.docs).toBe(before);
  expect(desktopNotify).not.toHaveBeenCalled();
});
