import { beforeEach, expect, test, vi } from 'vitest';
import type { Job, Trip } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { realizeTrip } from '#features/travel/planned-trips';
import { autoKmForJob } from '#features/travel/trip-logging';
import { isJobKmTicked, kmLogged } from '#features/travel/trips';
import { toast, toastAction } from '#ui/message-bar';
import { swipeDone } from './swipe-done';

vi.mock('#features/travel/planned-trips');
vi.mock('#features/travel/trip-form');
vi.mock('#features/travel/trip-home');
vi.mock('#features/travel/trip-logging');
vi.mock('#features/travel/trips');
vi.mock('#features/documents/auto-invoice');
vi.mock('./schedule', () => ({ renderWeek: vi.fn() }));

const weekly: Partial<Job> = { seriesId: 's_1', seriesFreq: '7' };

beforeEach(() => {
  vi.resetAllMocks();
  forgetLists('vlm_');
});

/** The message that marking the job done ends with, and its button. */
async function messageFor(job: Partial<Job>): Promise<string[]> {
  hold('jobs', [{ id: 'j_1', date: '2026-06-23', status: 'confirmed', ...job }]);
  swipeDone('j_1');
  await Promise.resolve();
  const [call = []] = [...vi.mocked(toast).mock.calls, ...vi.mocked(toastAction).mock.calls];
  const [message, button] = call;
  return [message, button].filter((text) => text !== undefined);
}

test.each<[Partial<Job>, string[]]>([
  [{}, ['Job done ✓ — nothing to invoice', 'Add price?']],
  [{ price: '80' }, ['Job done ✓']],
  [weekly, ['Job done ✓ — next weekly visit 30/06/2026', 'Add price?']],
  [{ ...weekly, seriesFreq: '28', price: 80 }, ['Job done ✓ — next visit 21/07/2026']],
  [{ ...weekly, seriesAdvanced: true, price: 80 }, ['Job done ✓']],
  [{ status: 'cancelled' }, ['Already cancelled']],
  [{ status: 'paid' }, ['Already paid']],
])('%j without kilometres: %j', async (job, expected) => {
  expect(await messageFor(job)).toEqual(expected);
});

test.each<[Partial<Job>, Partial<Trip> | null, string[]]>([
  [{ address: '2 Bay St' }, { km: 12 }, ['Job done ✓ 12 km logged', 'Edit KM']],
  [{ address: '2 Bay St' }, null, ['Job done ✓', 'Add KM?']],
  [{ price: 80 }, null, ['Job done ✓', 'Add KM?']],
  [{}, null, ['Job done ✓ — nothing to invoice', 'Add price?']],
  [{ address: '2 Bay St', price: 80, assignedTo: 'sam' }, null, ['Job done ✓']],
])('%j with a drive of %j: %j', async (job, trip, expected) => {
  vi.mocked(kmLogged).mockReturnValue(true);
  vi.mocked(autoKmForJob).mockResolvedValue(trip as Trip | null);
  expect(await messageFor(job)).toEqual(expected);
});

test('a drive that was logged by hand is not logged again', async () => {
  vi.mocked(kmLogged).mockReturnValue(true);
  vi.mocked(isJobKmTicked).mockReturnValue(true);
  expect(await messageFor({ address: '2 Bay St' })).toEqual(['Job done ✓ (KM already logged)']);
  expect(autoKmForJob).not.toHaveBeenCalled();
});

test('a planned trip is done as a trip, and a job that is closed stays as it was', async () => {
  hold('kms', [
    { id: 'k_1', scheduled: true },
    { id: 'k_2', scheduled: true, status: 'done' },
  ]);
  swipeDone('k_1');
  swipeDone('k_2');
  expect(realizeTrip).toHaveBeenCalledExactlyOnceWith('k_1');
  expect(toast).toHaveBeenCalledExactlyOnceWith('Already done');

  await messageFor({ status: 'invoiced' });
  expect(lists.jobs).toMatchObject([{ status: 'invoiced' }]);
});

test('what an invoice leaves is asked about, though somebody said that’s all while it was being booked', async () => {
  const pieces = [{ id: 'j_1', amount: 4000, ongoing: true }];
  const left = { id: 'j_1+1000', of: 'j_1', amount: 3000, answer: 'leave' } as const;
  const items = [{ id: 'j_1', desc: 'Deposit', qty: 1, price: 1000 }];
  const deposit = { id: 'i', number: 'INV-001', type: 'invoice', jobId: 'j_1' } as const;
  hold('docs', [{ ...deposit, status: 'paid', items, pieces: [...pieces, left] }]);
  await messageFor({ price: 4000 });
  expect(lists.docs).toMatchObject([{ pieces }]);
});
