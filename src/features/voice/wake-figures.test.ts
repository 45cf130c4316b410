/*
 * Pins the verdicts at their limits and the choice of the median, against a fixed time instead of
 * the real clock.
 */
import { expect, test } from 'vitest';
import type { WakeSnapshot } from '#platform/phone-plugins';
import { lastSeconds, verdictOf } from './wake-figures';

const now = 1_000_000;

/** One level a second, the last of them now. */
function heard(rms: readonly number[], score?: number): WakeSnapshot {
  // Three levels get the times now - 2000, now - 1000 and now. Without a score the key is left out
  // entirely.
  const levels = rms.map((level, index) => ({
    t: now - (rms.length - 1 - index) * 1000,
    rms: level,
    ...(score !== undefined && { score }),
  }));
  return { ok: true, running: true, now, levels };
}

// Limits are inclusive for dead (10) and quiet (25), exclusive for deaf (0.1).
test.each([
  ['NOT LISTENING', { ...heard([400]), running: false }],
  ['MIC DEAD', heard([10, 10, 10])],
  ['MIC QUIET', heard([11, 25, 25])],
  ['MODEL DEAF', heard([400, 400], 0.099)],
  ['MIC HEALTHY', heard([400, 400], 0.1)],
  ['MIC HEALTHY', heard([400, 400])],
  ['MIC HEALTHY', heard([])],
])('%s', (title, snapshot) => {
  expect(verdictOf(snapshot).title).toBe(title);
});

test('the middle of an even number of levels is the upper one', () => {
  expect(lastSeconds(heard([6, 1, 5, 2, 4, 3]), 20)).toEqual({ median: 4, loudest: 6, best: -1 });
});
