import { beforeEach, expect, test, vi } from 'vitest';
import type { Job } from '#core/types';
import { hold, lists } from './lists';
import { amend, change } from './records';

const HOUR_MS = 3_600_000;
const MORNING = Date.parse('2026-08-03T08:00:00Z');
const washer = { id: 'l1', desc: 'Washer', qty: '1', price: 0 };

/** Runs a change at an hour of the day. */
function at(hour: number, change: () => void): void {
  vi.setSystemTime(MORNING + hour * HOUR_MS);
  change();
}

beforeEach(() => {
  vi.useFakeTimers();
  hold('jobs', [{ id: 'j', status: 'pending', lineItems: [], _u: MORNING }]);
});

/** What a crew phone reported at two o'clock arrives at five. */
test.each<[string, Partial<Job>[], Partial<Job>, Partial<Job>]>([
  ['nothing else happened', [], { status: 'done' }, { status: 'done' }],
  ['something else was changed', [{ notes: 'Dog' }], { status: 'done' }, { status: 'done' }],
  ['it was changed itself', [{ status: 'cancelled' }], { status: 'done' }, { status: 'cancelled' }],
  ['a line came', [{ notes: 'Dog' }], { lineItems: [washer] }, { lineItems: [washer] }],
  [
    'the line was there and removed',
    [{ lineItems: [washer] }, { lineItems: [] }],
    { lineItems: [washer] },
    { lineItems: [] },
  ],
])('late news, when %s', (_what, changes, news, expected) => {
  for (const [number, fields] of changes.entries()) {
    at(3 + number / 2, () => change('jobs', 'j', fields));
  }
  at(5, () => amend('jobs', 'j', news, MORNING + 2 * HOUR_MS));
  expect(lists.jobs[0]).toMatchObject(expected);
});

test('of two late events the later one stands', () => {
  at(4, () => change('jobs', 'j', { notes: 'Dog' }));
  at(5, () => {
    amend('jobs', 'j', { status: 'confirmed' }, MORNING + HOUR_MS);
    amend('jobs', 'j', { status: 'cancelled' }, MORNING + 2 * HOUR_MS);
    amend('jobs', 'j', { status: 'confirmed' }, MORNING + HOUR_MS);
  });
  expect(lists.jobs[0]).toMatchObject({ status: 'cancelled', notes: 'Dog' });
});
