import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setSession } from '#data/session';
import { pullOnce } from '#data/sync';
import { toast } from '#ui/message-bar';
import { installPullToRefresh } from './pull-to-refresh';

vi.mock('#data/sync');
vi.mock('#ui/message-bar');
vi.mock('#ui/paint', () => ({ element: () => ({ classList: { add() {}, remove() {} } }) }));
vi.mock('./background', () => ({ poll: vi.fn() }));

let clock = Date.now();
let page: EventTarget & { querySelector: () => object | null };

function touch(kind: string, clientY = 0): void {
  page.dispatchEvent(Object.assign(new Event(kind), { touches: [{ clientY }] }));
}

async function pullDown(distance: number): Promise<void> {
  touch('touchstart', 100);
  touch('touchmove', 100 + distance);
  touch('touchend');
  await vi.advanceTimersByTimeAsync(16_000);
}

beforeEach(() => {
  vi.useFakeTimers({ now: (clock += 60_000) });
  vi.clearAllMocks();
  page = Object.assign(new EventTarget(), { querySelector: () => null });
  vi.stubGlobal('document', page);
  vi.stubGlobal('window', { scrollY: 0 });
  vi.stubGlobal('navigator', {});
  setSession({ access_token: 'token', user: { id: 'me' } });
  installPullToRefresh();
});

afterEach(() => vi.unstubAllGlobals());

test.each([
  ['applied', Promise.resolve(true), 'Up to date ✓'],
  ['failed', Promise.resolve(false), 'No connection — showing what’s on this device'],
  ['hung', new Promise<boolean>(() => {}), 'No connection — showing what’s on this device'],
])('a pull that %s is told as what it is', async (_outcome, pulled, message) => {
  vi.mocked(pullOnce).mockReturnValue(pulled);
  await pullDown(150);
  expect(vi.mocked(toast).mock.calls).toEqual([[message]]);
});

test('only a long pull on the bare top of a signed-in page counts', async () => {
  vi.mocked(pullOnce).mockResolvedValue(true);
  await pullDown(130);
  page.querySelector = () => ({});
  await pullDown(150);
  page.querySelector = () => null;
  setSession(null);
  await pullDown(150);
  expect(pullOnce).not.toHaveBeenCalled();
});
