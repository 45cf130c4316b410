/*
 * Runs the recurring-job functions against small in-memory lists and checks which jobs stand there
 * afterwards. A test puts its records in place with `hold`, calls the function and reads
 * `lists.jobs` back, so the outcome is judged by stored records rather than return values, except
 * for the plain date arithmetic. One finished visit, `j_1`, is the starting point, and its
 * follower is expected as `j_1_n`. The record lists are shared between tests, so whatever the
 * common setup doesn't reset has to be emptied by the test that filled it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { wholeVersion } from '#core/record-versions';
import type { Doc, Job, SeriesFrequency } from '#core/types';
import { forgetDeletes, noteDelete } from '#data/known-deletes';
import { hold, lists } from '#data/lists';
import { crewSendJob } from '#features/crew/crew-dispatch';
import {
  advanceSeries,
  backfillSeriesQuotes,
  dropStoppedVisits,
  nextSeriesDate,
  renewVisits,
} from './job-series';

vi.mock('#features/crew/crew-dispatch', () => ({ crewSendJob: vi.fn() }));

/**
 * Carries something of every kind that must stay behind: an end date, a completion stamp, repair
 * fields, a photo, a log, and lines from an expense and a crew member. Only the line for edges may
 * pass to the next visit.
 */
const mowing: Job = {
  id: 'j_1',
  seriesId: 's_1',
  seriesFreq: '7',
  date: '2026-06-01',
  dateTo: '2026-06-02',
  time: '09:00',
  status: 'done',
  price: 80,
  doneAt: '2026-06-20T01:00:00.000Z',
  railRepairId: 'r1',
  railSentSeq: 4,
  photos: [{ id: 'p_1', label: 'after' }],
  lineItems: [
    { desc: 'Edges', qty: '1', price: 20 },
    { desc: 'Fuel', qty: '1', price: 9, fromExpense: 'e_1' },
    { desc: 'Bark', qty: '2', price: 7, _crew: 'ev_1' },
  ],
  _log: [{ t: 1, by: '', a: 'new' }],
};

// `docs` and `settings` are not reset here, so the tests that fill these two empty them again at
// their end.
beforeEach(() => {
  vi.clearAllMocks();
  hold('jobs', [mowing]);
  hold('crew', []);
  hold('stoppedSeries', []);
});

// 4 September 2026 is a Friday, so one weekday step lands on Monday the 7th. From Saturday the
// 5th, six steps count Monday to Friday and then Monday the 14th. A month after 31 January
// overflows February's 28 days into 3 March, and the series then goes on from the 3rd.
test.each<[string, SeriesFrequency, number, string]>([
  ['2026-09-04', 'weekday', 1, '2026-09-07'],
  ['2026-09-05', 'weekday', 6, '2026-09-14'],
  ['2026-10-03', '14', 1, '2026-10-17'],
  ['2026-01-31', 'monthly', 1, '2026-03-03'],
  ['2026-03-03', 'monthly', 1, '2026-04-03'],
  ['2026-12-31', 'monthly', 1, '2027-01-31'],
])('%s goes on %s, %i steps: %s', (day, frequency, steps, next) => {
  expect(nextSeriesDate(day, frequency, steps)).toBe(next);
});

test('a completed job makes the next one, once, without what belongs to its own visit', () => {
  advanceSeries('j_1');
  hold(
    'jobs',
    lists.jobs.map((job) => (job.id === 'j_1' ? { ...job, status: 'invoiced' } : job)),
  );
  // Invoiced counts as completed too, so it is `seriesAdvanced`, set by the first call, that ends
  // this one early.
  advanceSeries('j_1');
  expect(lists.jobs).toHaveLength(2);
  // The write stamp varies, so it is levelled to 0. The strict comparison also fails on a key that
  // is present but undefined: a field that is left behind must be gone altogether.
  expect({ ...lists.jobs[1], _u: 0 }).toStrictEqual({
    _u: 0,
    id: 'j_1_n',
    seriesId: 's_1',
    seriesFreq: '7',
    seriesAdvanced: false,
    date: '2026-06-08',
    dateTo: null,
    time: '09:00',
    status: 'confirmed',
    price: 80,
    photos: [],
    lineItems: [{ desc: 'Edges', qty: '1', price: 20 }],
    assignedTo: '',
    _log: [],
  });
});

test('later visits cost what the series was booked at, also those that older versions booked', () => {
  // The price has to be 0, since the backfill passes over visits with a price of their own. The
  // log puts the booking at 1 May, between the April quote and the June one.
  const first = { ...mowing, price: 0, _log: [{ t: Date.UTC(2026, 4), by: '', a: 'new' }] };
  const written = (id: string, createdAt: string): Doc => ({
    id,
    number: id,
    type: 'quote',
    status: 'approved',
    jobId: 'j_1',
    items: [{ desc: id, qty: 1, price: 80 }],
    createdAt,
  });
  const extra = written('hedge', '2026-06-01T00:00:00Z');
  // Answers two quote ids: the one `advanceSeries` gave the new visit, and the one the backfill
  // finds after that has been wiped.
  const visits = (docs: Doc[], older: Partial<Job> = {}) => {
    hold('docs', docs);
    hold('jobs', [first]);
    advanceSeries('j_1');
    const [, next] = lists.jobs as [Job, Job];
    hold('jobs', [first, { ...next, seriesQuoteId: undefined, ...older }]);
    backfillSeriesQuotes();
    return [next.seriesQuoteId, lists.jobs[1]?.seriesQuoteId];
  };
  const agreed = written('lawn', '2026-04-01T00:00:00Z');
  expect(visits([agreed, extra])).toEqual(['lawn', 'lawn']);
  expect(visits([extra])).toEqual([undefined, undefined]);
  // The backfill leaves a visit that is already done as it is, whereas the new visit got its quote
  // before `older` was applied.
  expect(visits([agreed], { status: 'done' })).toEqual(['lawn', undefined]);
  hold('docs', []);
});

const since = { status: 30, seriesAdvanced: 30 };

// The numbers are the time of the delete, the time of the restore and the change times of the
// visit before.
test.each<[string, number, number, Job['_when'], boolean]>([
  ['the restore took it away, of which this device hadn’t heard', 10, 20, since, true],
  ['somebody has deleted it since', 25, 20, since, false],
  ['a later note brought the visit before back', 10, 20, { '*': 15, notes: 30 }, true],
  [
    'a later note was made on the visit before',
    10,
    20,
    { '*': 19, 'payments/*': 19, notes: 30 },
    false,
  ],
  ['nobody has changed the visit before since', 10, 20, { '*': 15 }, false],
  ['nothing was restored', 20, 0, since, false],
])(
  'a next visit that a pull takes away is due again? %s',
  (_, deletedAt, restoredAt, times, isDue) => {
    hold('settings', [{ id: 'restore', restoredAt }]);
    // A row's own `*` replaces the 1. The first row gives a `_u` of 30, the newest of its times.
    const _when = { '*': 1, ...times };
    hold('jobs', [
      { ...mowing, seriesAdvanced: true, _u: Math.max(...Object.values(_when)), _when },
    ]);
    noteDelete('jobs', 'j_1_n', deletedAt);
    renewVisits([{ id: 'j_1_n' }]);
    const [, next] = lists.jobs;
    // With a restore at 20 the renewed visit is stamped 21, not with the current time.
    expect(next?._u).toBe(isDue ? restoredAt + 1 : undefined);
    // The second pull finds `j_1_n` in place, so no further visit is made.
    renewVisits([{ id: 'j_1_n' }]);
    expect(lists.jobs).toHaveLength(isDue ? 2 : 1);
    forgetDeletes();
    hold('settings', []);
  },
);

test('only a job of the series that still stands blocks the next day', () => {
  const booked: Job = { id: 'j_2', seriesId: 's_1', date: '2026-06-08', status: 'cancelled' };
  hold('jobs', [mowing, booked]);
  advanceSeries('j_1');
  expect(lists.jobs).toHaveLength(3);

  hold('jobs', [mowing, { ...booked, status: 'confirmed' }]);
  advanceSeries('j_1');
  expect(lists.jobs).toHaveLength(2);
  // The flag is set even though no job was made: `j_2` already has the 8th, and `j_1` must not try
  // again later.
  expect(lists.jobs[0]?.seriesAdvanced).toBe(true);
});

test('every device gives the next job the same id, and every series its own', () => {
  vi.useFakeTimers();
  const next = (ids: string[]) => {
    // Moves the clock between calls, so an id that was built from the time would differ and fail
    // the comparison below.
    vi.advanceTimersByTime(1000);
    hold(
      'jobs',
      ids.map((id) => ({ ...mowing, id, seriesId: `s${id}` })),
    );
    ids.forEach(advanceSeries);
    return lists.jobs.slice(ids.length).map(({ id }) => id);
  };
  const booked = 'j_1780000000000';
  expect(next([booked])).toEqual(next([booked]));
  // `…_n` is followed by `…_n2`, so a visit never gets the id of the one before it.
  expect(next([next([booked])[0]!])).not.toEqual(next([booked]));
  expect(new Set(next([booked, 'j_rail_1', 'j_rail_2'])).size).toBe(3);
  vi.useRealTimers();
});

test('a series that was deleted elsewhere ends, whatever this device has made of it by then', () => {
  advanceSeries('j_1');
  const [done, next] = lists.jobs as [Job, Job];
  const moved = { ...next, id: 'j_moved', _by: 'somebody' };
  const earlier = { ...next, id: 'j_0', date: '2026-05-25' };
  const [restored, restoredBefore] = [6, 4].map((at) =>
    wholeVersion({ ...next, id: `j_${at}` }, at),
  );
  // The series ended from 1 June, at time 5. `next` goes, and so does the copy brought back at 4.
  // The others stay: one lies before that day, one is done, one bears a person's `_by`, and one
  // came back at 6.
  hold('jobs', [earlier, done, next, moved, restored!, restoredBefore!]);
  hold('stoppedSeries', [{ id: 's_1', from: '2026-06-01', _u: 5 }]);
  dropStoppedVisits();
  expect(lists.jobs).toEqual([earlier, done, moved, restored]);
  hold('jobs', [mowing]);
  advanceSeries('j_1');
  expect(lists.jobs).toHaveLength(1);
});

test('the next job goes to a crew member only with the whole series and a linked phone', () => {
  const next = (job: Partial<Job>, member: object) => {
    hold('jobs', [{ ...mowing, assignedTo: 'owner/1', ...job }]);
    hold('crew', [{ id: 'owner/1', ...member }]);
    advanceSeries('j_1');
    return lists.jobs[1]?.assignedTo;
  };
  expect(next({}, { connectionId: 'c1' })).toBe('');
  expect(next({ seriesAssignAll: true }, {})).toBe('');
  expect(next({ seriesAssignAll: true }, { connectionId: 'c1', removedAt: 1 })).toBe('');
  expect(crewSendJob).not.toHaveBeenCalled();
  expect(next({ seriesAssignAll: true }, { connectionId: 'c1' })).toBe('owner/1');
  // Built from the job and the member alone, so two devices that complete the same visit send the
  // same event id.
  const event = `assign_${lists.jobs[1]?.id}_owner/1`;
  expect(crewSendJob).toHaveBeenCalledExactlyOnceWith(
    'owner/1',
    'job.assigned',
    expect.anything(),
    event,
  );
});
