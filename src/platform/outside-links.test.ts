import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { visitOutside } from './outside-links';

const open = vi.fn();

beforeEach(() => {
  vi.stubGlobal('window', Object.assign(new EventTarget(), { open: open.mockReturnValue({}) }));
});

afterEach(() => vi.unstubAllGlobals());

async function comeBack(): Promise<void> {
  window.dispatchEvent(new Event('focus'));
  await Promise.resolve();
}

test('each return from a visit is looked at until it is done or another begins', async () => {
  const first = vi.fn(async () => false);
  visitOutside('https://cards.example/setup', first);
  expect(open).toHaveBeenCalledExactlyOnceWith('https://cards.example/setup', '_blank');
  await comeBack();
  await comeBack();
  const second = vi.fn().mockResolvedValueOnce(false).mockResolvedValueOnce(true);
  visitOutside('https://books.example/consent', second);
  await comeBack();
  await comeBack();
  await comeBack();
  expect([first, second].map((look) => look.mock.calls.length)).toEqual([2, 2]);
});
