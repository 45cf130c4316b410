import { beforeEach, expect, test, vi } from 'vitest';
import { sbFetch } from '#data/backend-client';
import { setSession } from '#data/session';
import { removeKey } from '#data/storage';
import { pollApprovals } from '#features/documents/approvals';
import { pollInboxEmails } from '#features/inbox/forwarded-orders';
import { pollStripePayments } from '#features/payments/card-payments';
import { railCall } from '#features/rail/rail-call';
import { railConns } from '#features/rail/rail-connections';
import { railPull } from '#features/rail/rail-pull';
import type { PushMessage } from '#platform/phone-plugins';
import { pushConnAdded, pushInit, pushResumeSync } from './push-knock';

vi.mock('#data/backend-client');
vi.mock('#features/documents/approvals');
vi.mock('#features/inbox/forwarded-orders');
vi.mock('#features/payments/card-payments');
vi.mock('#features/rail/rail-call');
vi.mock('#features/rail/rail-connections');
vi.mock('#features/rail/rail-pull');

const HOUR_MS = 3_600_000;
const polls = [railPull, pollInboxEmails, pollStripePayments, pollApprovals];

/** A phone's push service that hands out tokens and messages. */
function startPhone({ isPhone = true, receive = 'granted' } = {}) {
  const listeners = new Map<string, (event: object) => void>();
  const register = vi.fn(async () => {});
  const push = {
    addListener: (name: string, listener: (event: object) => void) => listeners.set(name, listener),
    checkPermissions: async () => ({ receive: 'prompt' }),
    requestPermissions: async () => ({ receive }),
    register,
  };
  vi.stubGlobal('phoneBridge', {
    isNativePlatform: () => isPhone,
    getPlatform: () => 'ios',
    Plugins: { PushNotifications: push },
  });
  pushInit();
  return {
    listeners,
    register,
    giveToken: (value: string) => listeners.get('token')!({ value }),
    knock: (message: PushMessage) => listeners.get('received')!(message),
  };
}

/** What has been registered since the last look: connections, and the backend. */
async function registered() {
  await vi.advanceTimersByTimeAsync(0);
  const told = [
    ...vi.mocked(railCall).mock.calls.map(([, body = {}]) => Reflect.get(body, 'connection_id')),
    ...vi
      .mocked(sbFetch)
      .mock.calls.map(([, options]) => JSON.parse(String(options?.body)).user_id),
  ];
  vi.mocked(railCall).mockClear();
  vi.mocked(sbFetch).mockClear();
  return told;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  removeKey('vlm_push_v1');
  setSession({ access_token: 'token', user: { id: 'owner' } });
  connect('c1', 'c2');
  vi.mocked(railCall).mockResolvedValue({ status: 200, body: { ok: true } });
  vi.mocked(sbFetch).mockImplementation(async () => new Response());
});

function connect(...ids: string[]) {
  const link = { kind: 'pm', name: '', employeeId: '', linked_at: 0, cursor: 0 } as const;
  vi.mocked(railConns).mockReturnValue(
    ids.map((id) => ({ ...link, connection_id: id, token: `t-${id}` })),
  );
}

test.each([
  ['rail', [railPull]],
  ['inbox', [pollInboxEmails]],
  ['paid', [pollStripePayments]],
  ['approved', [pollApprovals]],
  ['toString', polls],
  [undefined, polls],
])('a knock of the kind %s asks only where there is news', (kind, asked) => {
  startPhone().knock({ data: { kind } });
  expect(polls.filter((poll) => vi.mocked(poll).mock.calls.length)).toEqual(asked);
});

test('whoever may knock has the token: once, when it changes, and again each day', async () => {
  const { giveToken, register } = startPhone();
  await vi.advanceTimersByTimeAsync(0);
  expect(register).toHaveBeenCalledOnce();
  giveToken('one');
  expect(await registered()).toEqual(['c1', 'c2', 'owner']);
  vi.advanceTimersByTime(21 * HOUR_MS);
  connect('c1', 'c2', 'c3');
  pushConnAdded();
  expect(await registered()).toEqual(['c3']);
  vi.advanceTimersByTime(2 * HOUR_MS);
  pushResumeSync();
  expect(await registered()).toEqual(['c1', 'c2', 'owner']);
  giveToken('two');
  expect(await registered()).toEqual(['c1', 'c2', 'c3', 'owner']);
});

test('an ended connection holds up nobody, and what failed is tried again', async () => {
  const { giveToken } = startPhone();
  vi.mocked(railCall).mockResolvedValueOnce({ status: 403, body: null });
  vi.mocked(sbFetch).mockResolvedValueOnce(new Response(null, { status: 404 }));
  giveToken('one');
  expect(await registered()).toEqual(['c1', 'c2', 'owner']);
  setSession(null);
  pushResumeSync();
  expect(await registered()).toEqual(['c1']);
});

test('nothing is registered in a browser, nor where pushes are refused', async () => {
  expect(startPhone({ isPhone: false }).listeners.size).toBe(0);
  const { register } = startPhone({ receive: 'denied' });
  await vi.advanceTimersByTimeAsync(0);
  expect(register).not.toHaveBeenCalled();
});
