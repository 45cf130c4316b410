/*
 * Runs the series code against the app's lists, under a fake clock that stands at 20 April 2026
 * until a test moves it. A test sets up a series from one expense, lets days pass with the
 * catch-up run twice on each, and reads back which entries there are. Other devices are played by
 * putting an earlier or shorter list in place.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Expense, StoppedSeries } from '#core/types';
import { forgetLists } from '#data/held-lists';
import { hold, lists } from '#data/lists';
import { forgetDeletes } from '#data/known-deletes';
import { setPushGate } from '#data/mode';
import { _outbox } from '#data/outbox';
import { change } from '#data/records';
import { OWNER_TAG_KEY } from '#data/session';
import { writeText } from '#data/storage';
import {
  catchUpRecurExp,
  deleteEntry,
  deleteSeries,
  loadRecurStop,
  monthsLater,
  seriesDayOf,
  startSeries,
  stopSeries,
} from './recurring-expenses';

/**
 * Dated the 31st, so that shorter months matter, and filled with fields that a copy must not take
 * over.
 */
const PHONE: Expense = {
  id: 'e_1',
  date: '2026-01-31',
  amount: '89.00',
  category: 'Phone & Internet',
  gst: '10',
  note: 'Plan',
  receiptUrl: 'https://images.example/1.jpg',
  billedTo: { kind: 'job', id: 'j_1' },
  _crewBy: 'c_1',
  _crewNew: false,
  _log: [{ t: 1, by: 'u', a: 'new' }],
};

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-04-20T09:00:00') });
  forgetLists('vlm_');
  forgetDeletes();
  // With the gate shut, catching up returns before it adds anything.
  setPushGate(true);
});

afterEach(() => vi.useRealTimers());

function days(): string[] {
  return lists.exps.map(({ date = '' }) => date).sort();
}

/**
 * Ordered by due day, not date, since a corrected date may differ. The list must not be empty.
 */
function latest(): Expense {
  return lists.exps.toSorted((a, b) => (seriesDayOf(a) < seriesDayOf(b) ? -1 : 1)).at(-1)!;
}

/** A new day on which the app opens the tab, twice. */
function liveOn(day: string): void {
  // Without a zone the time is local, so the day is the same wherever the tests run.
  vi.setSystemTime(new Date(`${day}T09:00:00`));
  catchUpRecurExp();
  catchUpRecurExp();
}

// For 31 January plus one month, day 0 of March gives 28 February, and the smaller of 31 and 28 is
// kept.
test.each([
  ['2026-01-31', 1, '2026-02-28'],
  ['2024-01-31', 1, '2024-02-29'],
  // One day later would be the next financial year.
  ['2026-05-31', 1, '2026-06-30'],
  ['2025-11-30', 3, '2026-02-28'],
  ['2026-01-15', 11, '2026-12-15'],
  ['no day', 1, ''],
])('%s and %i months is %s', (day, months, later) => {
  expect(monthsLater(day, months)).toBe(later);
});

test('a series has an entry for each period until today, and each new one once', () => {
  // The expense itself, 28 February and 31 March make 3; 30 April is still to come.
  expect(startSeries(PHONE, 'monthly')).toBe(3);
  expect(days()).toEqual(['2026-01-31', '2026-02-28', '2026-03-31']);
  const copy = latest();
  expect(copy).toMatchObject({ amount: '89.00', note: 'Plan', gst: '10', recurring: true });
  for (const field of ['receiptUrl', 'billedTo', '_crewBy', '_crewNew', '_log']) {
    expect(copy).not.toHaveProperty(field);
  }

  liveOn('2026-04-29');
  expect(days()).toHaveLength(3);
  // Each day is counted from the start, not from the entry before, so May is back on the 31st
  // after April's 30th.
  liveOn('2026-06-30');
  expect(days().slice(3)).toEqual(['2026-04-30', '2026-05-31', '2026-06-30']);
});

test('an entry that moves to its real charge date still stands for its period', () => {
  startSeries(PHONE, 'monthly');
  // Without its due day, the entry would count as 27 March and the 31st would be made again.
  change('exps', latest().id, { date: '2026-03-27', seriesDay: '2026-03-31', amount: '95.00' });
  liveOn('2026-04-30');
  expect(days()).toEqual(['2026-01-31', '2026-02-28', '2026-03-27', '2026-04-30']);
  expect(latest().amount).toBe('95.00');
});

test('what was deleted stays away, and what was stopped brings nothing new', () => {
  startSeries(PHONE, 'monthly');
  deleteEntry(latest());
  // January's entry already carries 31 March as done, so deleting February's needs no further
  // mark.
  deleteEntry(latest());
  liveOn('2026-04-20');
  expect(days()).toEqual(['2026-01-31']);
  liveOn('2026-04-30');
  expect(days()).toEqual(['2026-01-31', '2026-04-30']);

  stopSeries(latest().seriesId!);
  liveOn('2026-05-31');
  expect(days()).toHaveLength(2);
  deleteSeries(latest().seriesId!);
  expect(days()).toEqual([]);
});

test('two devices make the same entry, and neither beats what somebody changed in it', () => {
  startSeries(PHONE, 'monthly');
  const before = lists.exps;
  liveOn('2026-04-30');
  const { id } = latest();
  // Plays a second device, which hasn't got April's entry yet.
  hold('exps', before);
  liveOn('2026-04-30');
  // The id comes from series and day, and the low stamp lets a real edit win.
  expect(latest()).toMatchObject({ id, _u: 1 });
});

test('two people who set up one series, or delete two of its entries, have one series', () => {
  hold('exps', [PHONE]);
  startSeries(PHONE, 'monthly');
  const entries = lists.exps.map(({ id }) => id);
  hold('exps', [PHONE]);
  startSeries(PHONE, 'monthly');
  expect(lists.exps.map(({ id }) => id)).toEqual(entries);

  deleteEntry(latest());
  // Somebody else has deleted the one before, and that must stay so.
  expect(latest()._u).toBe(2);
  // January's entry also carries the mark, so neither deleted day returns.
  hold(
    'exps',
    lists.exps.filter((entry) => entry !== latest()),
  );
  liveOn('2026-04-20');
  expect(days()).toEqual(['2026-01-31']);
});

test('a device that is still asking for news waits: somebody may have stopped the series', () => {
  startSeries(PHONE, 'monthly');
  setPushGate(false);
  liveOn('2026-04-30');
  expect(days()).toHaveLength(3);
});

test('series that older versions stopped stay stopped, on every device', () => {
  writeText(OWNER_TAG_KEY, 'owner');
  // Bare ids, a record, an empty slot and duplicates: each id must end up as one record.
  const stored = ['se_1', 'se_2', { id: 'se_1' }, null, 'se_2'];
  hold('stoppedSeries', stored as unknown as StoppedSeries[]);
  loadRecurStop();
  expect(lists.stoppedSeries).toEqual([
    { id: 'se_1', _u: 1 },
    { id: 'se_2', _u: 1 },
  ]);
  expect(_outbox('owner').map(({ recordId }) => recordId)).toEqual(['se_1', 'se_2']);
});
