/*
 * Checks what a device does when a pull brings an invoice paid by card, and when it offers card
 * payments. Lists, session and storage are the real modules, while notifications and the message
 * bar are replaced so that their calls can be counted. For a pull, the lists hold the documents as
 * they are now, and the argument carries them as they were before.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Payment } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { removeKey, storedKeys } from '#data/storage';
import { desktopNotify } from '#services/notifications';
import { isMessageShown, toastAction } from '#ui/message-bar';
import { cardPaymentNudge, cardPaymentsPulled } from './card-payments';

vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));
vi.mock('#ui/message-bar', () => ({
  isMessageShown: vi.fn(() => false),
  toast: vi.fn(),
  toastAction: vi.fn(),
}));

const sent: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'j_1',
  customerName: 'Anna',
};
const payment: Payment = { amount: 100, date: '2026-08-01T00:00:00Z', method: 'stripe' };

beforeEach(() => {
  vi.clearAllMocks();
  // The mark that card payments were offered lives in storage; left over, it would silence the
  // offer in a later test.
  for (const key of storedKeys()) removeKey(key);
  setSession({ access_token: 'token', user: { id: 'me' } });
  hold('jobs', [{ id: 'j_1', status: 'invoiced' }]);
});

// A payment is taken only if the invoice wasn't paid before, is paid now and has a `stripe`
// payment. The second row fails on the method, the third on the earlier status.
test.each<{ what: string; method: string; before?: Doc['status']; told: boolean }>([
  { what: 'paid by card', method: 'stripe', told: true },
  { what: 'paid in cash on another device, which ended its job', method: 'cash', told: false },
  { what: 'known to be paid', method: 'stripe', before: 'paid', told: false },
])('a pull brings an invoice that is $what', ({ method, before = 'sent', told }) => {
  hold('docs', [{ ...sent, status: 'paid', payments: [{ ...payment, method }] }]);
  cardPaymentsPulled([{ ...sent, status: before }]);
  expect(lists.jobs[0]?.status).toBe(told ? 'paid' : 'invoiced');
  // The id joins `paid` and `d_1`. An empty list matches only if no notification was sent, since
  // the lengths must agree.
  expect(vi.mocked(desktopNotify).mock.calls).toMatchObject(
    told ? [[{ body: 'Invoice INV-001 is paid — Anna', id: 'paidd_1', open: 'd_1' }]] : [],
  );
});

// The invoice still counts as paid by card; it is the status worked out for the job that must not
// override `confirmed`.
test('a job that somebody has opened again stays open when its invoice is paid by card', () => {
  hold('jobs', [{ id: 'j_1', status: 'confirmed', doneAt: '2026-07-30T00:00:00Z' }]);
  hold('docs', [{ ...sent, status: 'paid', payments: [payment] }]);
  cardPaymentsPulled([sent]);
  expect(lists.jobs[0]?.status).toBe('confirmed');
});

test('card payments are offered once, over no other message, and never to who takes them', () => {
  // The offer waits 2200 ms, so the clock has to be replaced before the first call sets its timer.
  vi.useFakeTimers();
  const offer = () => {
    cardPaymentNudge();
    vi.runAllTimers();
  };
  BIZ.stripeAccountId = 'acct_1';
  offer();
  expect(toastAction).not.toHaveBeenCalled();
  BIZ.stripeAccountId = '';
  // Holds for one check only. That offer gives way to the message without storing its mark, so the
  // next one appears and stores it, and the fourth finds the mark: one call in all.
  vi.mocked(isMessageShown).mockReturnValueOnce(true);
  offer();
  expect(toastAction).not.toHaveBeenCalled();
  offer();
  offer();
  expect(toastAction).toHaveBeenCalledTimes(1);
});
