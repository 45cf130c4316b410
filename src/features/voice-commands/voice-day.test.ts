/*
 * Runs the spoken agenda and the evening check on hand-filled lists, and compares the exact
 * sentence said and the text on the card. Painting and speech are swapped for the stage module, so
 * lastWords and shown read back what the code said and drew. The lists are shared module state, so
 * they are emptied before each test, and a test states just the records it needs.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, Trip } from '#core/types';
import { BIZ } from '#data/business';
import { hold } from '#data/lists';
import { _voiceDayAgenda } from './voice-day-agenda';
import { _voiceDayWrap } from './voice-day-wrap';
import { enter, lastWords, shown } from './voice-stage-for-tests';

// The factory imports the stage itself, because vi.mock is hoisted above the imports and a name
// imported at the top would not be ready yet.
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);

const DAY = '2026-12-23';
/**
 * It has an address but no price. Tests below blank the address or set another status to single
 * out one leftover at a time.
 */
const JOB: Job = {
  id: 'j',
  status: 'invoiced',
  date: DAY,
  time: '07:00',
  type: 'Gutter clean',
  customerName: 'Mary Walsh',
  address: '1 Gum St, Oakdale QLD 4000',
};
const VISIT: Doc = {
  id: 'd',
  number: 'QT-1',
  type: 'quote',
  visitDate: DAY,
  visitTime: '14:30',
  customerName: 'Priya',
  siteAddress: '8 King St',
};
const TRIP: Trip = {
  id: 't',
  date: DAY,
  scheduled: true,
  status: 'booked',
  to: 'Tip',
  purpose: 'Rubbish run',
};
/**
 * Together with an odometer reading, these two trips settle everything the evening check asks
 * about driving for JOB.
 */
const DRIVEN: Trip = { id: 'k', date: DAY, jobId: 'j', cardLogged: true, km: 12 };
const HOME: Trip = { id: 'h', date: DAY, homeReturn: true, km: 12 };

beforeEach(() => {
  // Four in the afternoon at +10:00 is 06:00 UTC, so the date is DAY in both zones.
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  for (const name of ['jobs', 'docs', 'kms', 'todos', 'odo', 'timeEntries'] as const)
    hold(name, []);
  // One test switches the logbook off, and BIZ outlives it.
  BIZ.kmEnabled = true;
  enter();
});

test('the day is read in its order: jobs, visits and planned trips', () => {
  // Four things count: Mary's job, Priya's visit, the trip and the bare job y. The cancelled job
  // and the quote already sent drop out. With no time, name or type, y is just "a job" and comes
  // last.
  hold('jobs', [JOB, { id: 'x', status: 'cancelled', date: DAY }, { id: 'y', date: DAY }]);
  hold('docs', [VISIT, { ...VISIT, id: 'sent', status: 'sent' }]);
  hold('kms', [TRIP]);
  _voiceDayAgenda({}, 'what’s on');
  expect(lastWords()).toBe(
    'You’ve got 4 on today. 7 a.m. Mary Walsh Gutter clean in Oakdale, 2 30 p.m. Priya Site visit, Tip Rubbish run, a job.',
  );
  expect(shown()).toBe(
    'Today — 4 things on 07:00 Mary Walsh Gutter clean · Oakdale INVOICED 14:30 Priya Site visit — Tip Rubbish run — Job',
  );
});

test('a long day is read in short, and shown in full', () => {
  // These jobs have only a type to be named by. Speech reads four and counts the rest, 6 − 4 = 2,
  // while the card goes on to f.
  hold(
    'jobs',
    ['a', 'b', 'c', 'd', 'e', 'f'].map((id) => ({ id, date: '2026-12-24', type: id })),
  );
  _voiceDayAgenda({ dayContext: 'tomorrow' }, 'and tomorrow?');
  expect(lastWords()).toBe('You’ve got 6 on tomorrow. a, b, c, d, and 2 more.');
  expect(shown()).toMatch(/^Tomorrow — 6 things on .*— f$/);
});

// The agenda answers "yesterday" as today; the evening check, tested at the end, gives yesterday
// its own date.
test.each([
  ['today', 'Nothing booked today.'],
  ['yesterday', 'Nothing booked today.'],
  ['tomorrow', 'Nothing booked for tomorrow.'],
  ['2026-12-28', 'Nothing booked for Mon 28 Dec 2026.'],
])('an empty day, asked for as %s: “%s”', (dayContext, words) => {
  _voiceDayAgenda({ dayContext }, 'what’s on');
  expect(lastWords()).toBe(words);
});

// Each row gives a name, the records and the leftovers expected, with an empty string for none.
// Most rows with a job blank its address, which keeps the driving leftovers out; JOB as it stands
// brings all three. In the partly invoiced row the invoice line comes to 1 × 40 = 40 against a
// price of 90.
test.each<[string, Partial<Record<'jobs' | 'docs' | 'kms' | 'odo', object[]>>, string]>([
  ['an open job', { jobs: [{ ...JOB, status: 'confirmed', address: '' }] }, '1 not marked done'],
  ['open-ended work', { jobs: [{ ...JOB, status: 'confirmed', address: '', ongoing: true }] }, ''],
  [
    'work that nobody has billed',
    { jobs: [{ ...JOB, status: 'done', address: '', price: 90 }] },
    '1 done but not invoiced',
  ],
  [
    'an invoice over less than the work was worth',
    {
      jobs: [{ ...JOB, status: 'done', address: '', price: 90 }],
      docs: [
        {
          id: 'i',
          type: 'invoice',
          status: 'sent',
          jobId: 'j',
          items: [{ id: 'j', desc: 'Tap', qty: 1, price: 40 }],
          pieces: [{ id: 'j', amount: 90, ongoing: true }],
        },
      ],
    },
    '1 invoiced in part',
  ],
  [
    'an invoice that never went out',
    {
      jobs: [{ ...JOB, address: '', price: 90 }],
      docs: [{ id: 'i', number: 'INV-1', type: 'invoice', status: 'draft', jobId: 'j' }],
    },
    '1 invoiced but not sent',
  ],
  [
    'work that nobody has priced',
    { jobs: [{ ...JOB, status: 'done', address: '' }] },
    '1 done but not invoiced',
  ],
  ['a site visit', { docs: [{ ...VISIT, siteAddress: '' }] }, '1 site visit still to price'],
  [
    'planned trips',
    { kms: [TRIP, { ...TRIP, id: 't2' }], odo: [{ id: `v1:${DAY}`, vid: 'v1', date: DAY }] },
    '2 trips not done',
  ],
  [
    'drives that nobody has logged',
    { jobs: [JOB] },
    'kays missing on 1 job, the trip home isn’t logged, your starting odometer isn’t logged',
  ],
  [
    'a whole day',
    { jobs: [JOB], kms: [DRIVEN, HOME], odo: [{ id: `v1:${DAY}`, vid: 'v1', date: DAY }] },
    '',
  ],
])('what is left of a day: %s', (_, records, left) => {
  // The cast only satisfies the type of hold; the real list name is still passed at run time.
  for (const [name, list] of Object.entries(records)) hold(name as 'jobs', list as Job[]);
  _voiceDayWrap({}, 'is that it?');
  // The text is framed by "Not quite — " and the full stop, so one leftover too many fails the row
  // as well.
  expect(lastWords()).toMatch(left ? `Not quite — ${left}.` : /^Nope — .* Go enjoy your night\.$/);
});

test('without a logbook nobody hears of kilometres', () => {
  BIZ.kmEnabled = false;
  // The same job, with the logbook on, leaves three driving gaps in the table above.
  hold('jobs', [JOB]);
  _voiceDayWrap({}, 'is that it?');
  expect(shown('voice-status')).toBe('All wrapped up ✓');
});

test('the evening ends with the morning; yesterday’s does not', () => {
  hold('jobs', [{ ...JOB, date: '2026-12-24' }]);
  // Only the reminder with a time is read out; the milk has none and stays unsaid.
  hold('todos', [
    { id: 'a', date: '2026-12-24', text: 'buy milk' },
    { id: 'b', date: '2026-12-24', time: '06:30', text: 'load the ute' },
  ]);
  _voiceDayWrap({}, 'is that it?');
  expect(lastWords()).toBe(
    'Nothing was booked today — you’re all clear. Tomorrow, your first thing on the schedule is 7 a.m. Mary Walsh in Oakdale. You’ve got a reminder at 6 30 a.m. to load the ute. Go enjoy your night.',
  );
  // The records for the 24th are still held, so the missing morning comes from the day asked for
  // and not from empty lists.
  _voiceDayWrap({ dayContext: 'yesterday' }, 'and yesterday?');
  expect(lastWords()).toBe(
    'Nothing was booked for Tue 22 Dec 2026 — you’re all clear. Go enjoy your night.',
  );
});
