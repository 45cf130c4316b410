import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { toast } from '#ui/message-bar';
import { openM } from '#ui/screens';
import type { CardReader } from '#platform/phone-plugins';
import { settleOpenCharges } from './card-charges';
import { markPaid } from './invoice-payments';
import { tapamtGo, tapToPay } from './tap-to-pay';

const amount = vi.hoisted(() => ({ value: '' }));

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  control: () => amount,
  paint: vi.fn(),
}));
vi.mock('#ui/screens', () => ({ openM: vi.fn(), closeM: vi.fn(), closeScreen: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('#data/usage-events', () => ({ logEvent: vi.fn() }));

/** A phone whose reader is found at once and takes every card. */
function phone(changes: Partial<CardReader> = {}): CardReader {
  let found: (event: { readers?: unknown[] }) => void = () => {};
  return {
    initialize: async () => {},
    addListener: async (_event, listener) => {
      found = listener;
      return { remove: () => {} };
    },
    discoverReaders: async () => found({ readers: ['this phone'] }),
    connectReader: async () => {},
    collectPayment: async () => {},
    confirmPayment: async () => ({ status: 'SUCCEEDED' }),
    disconnectReader: vi.fn(async () => {}),
    ...changes,
  };
}

function put(reader: CardReader): void {
  const Plugins = { CardReader: reader };
  vi.stubGlobal('phoneBridge', { getPlatform: () => 'android', Plugins });
}

/** What the backend says of the payment in the end; null while there is no signal. */
let status: object | null;

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  put(phone());
  status = { status: 'succeeded' };
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    if (address.includes('terminal-token')) return Response.json({ locationId: 'here' });
    const { action } = JSON.parse(body) as { action?: string };
    if (action && !status) throw new TypeError('Failed to fetch');
    return Response.json(action ? status : { clientSecret: 'pi_1_secret_2' });
  });
  BIZ.stripeAccountId = 'acct_1';
  hold('docs', [
    {
      id: 'd_1',
      number: 'INV-001',
      type: 'invoice',
      status: 'sent',
      items: [{ desc: 'Tap', qty: '1', price: '100' }],
    },
  ]);
});

afterEach(() => vi.unstubAllGlobals());

async function charge(dollars: string): Promise<void> {
  tapToPay('d_1');
  amount.value = dollars;
  const charged = tapamtGo();
  await vi.runAllTimersAsync();
  await charged;
}

test('the customer pays a part, then the rest and not a cent more', async () => {
  await charge('0.49');
  expect(toast).toHaveBeenLastCalledWith('Amount too low to tap (min $0.50)');
  await charge('0.5');
  expect(lists.docs).toMatchObject([{ status: 'sent', amountPaid: 0.5 }]);
  await charge('99.51');
  expect(toast).toHaveBeenLastCalledWith('Amount exceeds balance owing');
  await charge('99.50');
  expect(lists.docs).toMatchObject([{ status: 'paid', payments: [{}, { method: 'tap' }] }]);
  tapToPay('d_1');
  expect(toast).toHaveBeenLastCalledWith('Already paid in full');
});

test.each<[string, Partial<CardReader>, object?]>([
  [
    'declined card',
    { confirmPayment: async () => ({ paymentIntent: { status: 'failed' } }) },
    { status: 'requires_payment_method' },
  ],
  ['payment that the backend can’t confirm', {}, { error: 'no such payment' }],
  ['reader that never shows up', { discoverReaders: async () => {} }],
  ['card that is taken away', { collectPayment: () => Promise.reject(new Error('gone')) }],
])('a %s leaves the invoice unpaid', async (_what, changes, answer) => {
  const reader = phone(changes);
  put(reader);
  status = answer ?? status;
  await charge('100');
  expect(toast).toHaveBeenLastCalledWith('Payment couldn’t complete. Please try again.');
  expect(lists.docs[0]).not.toHaveProperty('payments');
  expect(reader.disconnectReader).toHaveBeenCalled();
});

test('a charge that lost its signal is settled before anybody pays again, and recorded whole', async () => {
  status = null;
  await charge('100');
  expect(toast).toHaveBeenLastCalledWith(
    'No signal — checking if the card was charged. Don’t charge it again',
  );
  vi.mocked(openM).mockClear();
  tapToPay('d_1');
  await vi.runAllTimersAsync();
  expect(openM).not.toHaveBeenCalled();

  // Meanwhile the customer has paid a part another way.
  hold(
    'docs',
    lists.docs.map((doc) => ({
      ...doc,
      amountPaid: 40,
      payments: [{ amount: 40, date: '2026-08-01' }],
    })),
  );
  status = { status: 'succeeded' };
  await Promise.all([settleOpenCharges(), settleOpenCharges()]);
  expect(lists.docs).toMatchObject([
    { status: 'paid', amountPaid: 140, payments: [{ amount: 40 }, { amount: 100, method: 'tap' }] },
  ]);
  expect(toast).toHaveBeenLastCalledWith('Charged $100.00 — $40.00 more than was owing');
});

test('a charge that somebody else knew of and marked as paid counts once', async () => {
  status = null;
  await charge('100');
  vi.advanceTimersByTime(60_000);
  markPaid('d_1');
  expect(lists.docs).toMatchObject([{ status: 'paid', amountPaid: 100 }]);
  vi.advanceTimersByTime(60_000);
  status = { status: 'succeeded' };
  await settleOpenCharges();
  expect(lists.docs).toMatchObject([{ status: 'paid', amountPaid: 100 }]);
  expect(toast).toHaveBeenLastCalledWith('Invoice paid in full ✓');
});
