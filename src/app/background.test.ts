import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sbRefreshToken } from '#data/backend-client';
import { setDemoMode } from '#data/mode';
import { setSession } from '#data/session';
import { sbPullAll } from '#data/sync';
import { flushOutbox } from '#data/uploads';
import { pollInboxEmails } from '#features/inbox/forwarded-orders';
import { checkOdometerPrompt, odometer } from '#features/travel/odometer';
import { startBackgroundCycle } from './background';

vi.mock('#data/sync');
vi.mock('#data/uploads');
vi.mock('#data/backend-client');
vi.mock('#features/inbox/forwarded-orders');
vi.mock('./views', () => ({ repaintNewDay: vi.fn() }));
vi.mock('#features/travel/odometer', () => ({
  odometer: { _odoHiddenAt: 0 },
  checkOdometerPrompt: vi.fn(),
}));

let page: EventTarget & { visibilityState: string };

function turn(state: 'visible' | 'hidden'): void {
  page.visibilityState = state;
  page.dispatchEvent(new Event('visibilitychange'));
}

/** How many pulls the call and the time after it brought. */
async function pullsAfter(call: () => void, time = 0): Promise<number> {
  vi.mocked(sbPullAll).mockClear();
  call();
  await vi.advanceTimersByTimeAsync(time);
  return vi.mocked(sbPullAll).mock.calls.length;
}

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  page = Object.assign(new EventTarget(), { visibilityState: 'visible' });
  vi.stubGlobal('document', page);
  vi.stubGlobal('window', new EventTarget());
  startBackgroundCycle();
});

afterEach(() => {
  vi.clearAllTimers();
  vi.unstubAllGlobals();
  setDemoMode(false);
  setSession(null);
});

test('a hidden page polls on but does not pull', async () => {
  expect(await pullsAfter(() => {}, 5000)).toBe(1);
  expect(await pullsAfter(() => {}, 60_000)).toBe(2);
  page.visibilityState = 'hidden';
  expect(await pullsAfter(() => {}, 60_000)).toBe(0);
  expect(pollInboxEmails).toHaveBeenCalledTimes(5);
});

test('coming back sends first and then pulls, once for all its signs', async () => {
  let renewed!: (good: boolean) => void;
  vi.mocked(sbRefreshToken).mockReturnValueOnce(new Promise((resolve) => (renewed = resolve)));
  turn('hidden');
  const comeBack = () => {
    turn('visible');
    window.dispatchEvent(new Event('focus'));
    window.dispatchEvent(new Event('online'));
  };
  expect(await pullsAfter(comeBack)).toBe(0);
  expect(await pullsAfter(() => renewed(false))).toBe(1);
  expect(vi.mocked(flushOutbox).mock.invocationCallOrder[0]).toBeLessThan(
    vi.mocked(sbPullAll).mock.invocationCallOrder[0]!,
  );
});

test('a window that only loses the focus comes back by it, the network by its return', async () => {
  const focus = () => window.dispatchEvent(new Event('focus'));
  const online = () => window.dispatchEvent(new Event('online'));
  vi.setSystemTime(Date.now() + 60_000);
  expect(await pullsAfter(focus)).toBe(1);
  vi.setSystemTime(Date.now() + 3000);
  expect(await pullsAfter(focus)).toBe(0);
  expect(await pullsAfter(online)).toBe(1);
  vi.setSystemTime(Date.now() + 31_000);
  expect(await pullsAfter(focus)).toBe(1);
  setDemoMode(true);
  vi.setSystemTime(Date.now() + 60_000);
  expect(await pullsAfter(focus)).toBe(0);
});

test.each([
  ['the owner', 119_000, 0],
  ['the owner', 120_000, 1],
  ['a crew phone', 180_000, 0],
])('%s is asked for the odometer after %i ms away %i times', async (who, away, times) => {
  setSession(who === 'the owner' ? { access_token: 'token', user: { id: 'owner' } } : null);
  vi.setSystemTime(Date.now() + 60_000);
  turn('hidden');
  vi.setSystemTime(Date.now() + away);
  turn('visible');
  expect(checkOdometerPrompt).toHaveBeenCalledTimes(times);
  expect(odometer._odoHiddenAt).toBe(0);
});
