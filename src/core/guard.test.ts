/*
 * Checks that a throw and a rejected promise both end as a logged warning and undefined.
 */
import { expect, test, vi } from 'vitest';
import { guarded } from './guard';

test('a failing call never reaches the caller, now or later', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  expect(guarded('now', () => JSON.parse('{'))).toBeUndefined();
  expect(guarded('later', () => Promise.reject(new Error('away')))).toBeUndefined();
  // The rejection is logged in a microtask, so one has to pass before warnings are counted.
  await Promise.resolve();
  expect(warn).toHaveBeenCalledTimes(2);
  warn.mockRestore();
});
