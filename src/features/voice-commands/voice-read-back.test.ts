/*
 * Checks the two texts that are read aloud for a document and for a job, and the label under which
 * a spoken length of work is booked. Table rows give only the details that matter; the test bodies
 * add the rest of the record and compare the whole text. Both readers also look at the shared
 * `voice` session, so what one test leaves there could change the text of the next.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { dropPending, voice } from '#features/voice/voice-session';
import { _voiceDurationLabel } from './voice-job-lengths';
import { _voiceDocReadbackText, _voiceReadbackText } from './voice-read-back';

beforeEach(() => {
  // Only `Date` is replaced, so timers run as usual. This instant makes 2026-12-24 “tomorrow” in
  // the rows below.
  vi.useFakeTimers({ now: new Date('2026-12-23T10:15:00+10:00'), toFake: ['Date'] });
  dropPending();
});

const line = (desc: string, qty: string, price: string, _vl?: string) => ({
  desc,
  qty,
  price,
  _vl,
});

// The total of the second row is 12 × 60 + 2 × 0 + 80.05 = 800.05, and with 10% GST 880.06 after
// rounding. The line without a price still counts as read, and its text is cut to three words as
// it has no `_vl`.
test.each<[Partial<Doc>, string]>([
  [{ items: [] }, 'New quote. QT 104. Total 0 dollars.'],
  [
    {
      customerName: 'Mary Walsh',
      siteAddress: '1 Gum St',
      gst: '10',
      items: [
        line('Supply and fit new gutter', '12', '60', 'gutter'),
        line('Supply and fit downpipes', '2', '0'),
        line('Call-out', '1', '80.05'),
      ],
    },
    'New quote for Mary Walsh. QT 104. At 1 Gum St. gutter, 12, 60 dollars each. Supply and fit, 2 — price to fill in. Call-out, 80 dollars 5. Total 880 dollars 6 including GST.',
  ],
  [
    { items: [line('Tap', '1', '200'), line('Regular customer', '1', '-50')] },
    'New quote. QT 104. Tap, 200 dollars. Regular customer, minus 50 dollars. Total 150 dollars.',
  ],
  [
    { items: [line('Tap', '1', '20')], visitDate: '2026-12-24', visitTime: '07:05' },
    'New quote. QT 104. Tap, 20 dollars. Total 20 dollars. Site visit tomorrow at 7 oh 5 a m.',
  ],
])('a document is read with all its lines: %j', (doc, text) => {
  expect(_voiceDocReadbackText({ id: 'd', number: 'QT-104', type: 'quote', ...doc })).toBe(text);
});

// In the first row the time stays unsaid because there is no date to hang it on, and the price
// because it is 0.
test.each<[Partial<Job>, string]>([
  [{ time: '10:00', duration: '1 hr', price: 0 }, 'New job. Gutter clean.'],
  [
    {
      customerName: 'Mary Walsh',
      date: '2026-12-24',
      time: '14:30',
      duration: '8 hr',
      address: '1 Gum St',
      price: 99.5,
      seriesFreq: '21',
    },
    'New job for Mary Walsh. Gutter clean. Tomorrow at 2 30 p m. Allowing a full day. At 1 Gum St. 99.50 dollars. Repeating every three weeks.',
  ],
  [
    { date: '2026-12-25', time: '00:30' },
    'New job. Gutter clean. Friday the 25 of December at 12 30 a m.',
  ],
])('a job is read without what goes without saying: %j', (job, text) => {
  expect(_voiceReadbackText({ id: 'j', type: 'Gutter clean', ...job })).toBe(text);
});

test('the reason for a slot follows its own kind of record only', () => {
  const slot = { date: '2026-12-24', time: '15:00', beforeName: 'Priya', inMins: 15 };
  // The wanted 14:00 and the clashing name give the “Heads up” sentence, and `beforeName` in the
  // slot gives the one about Priya.
  voice._voiceSlotCtx = {
    kind: 'job',
    list: [slot as never],
    idx: 0,
    clashName: 'Steven',
    wantedTime: '14:00',
    widened: false,
    wantedDayName: '',
  };
  const doc: Doc = { id: 'd', number: 'QT-1', type: 'quote', visitDate: slot.date };
  expect(_voiceDocReadbackText(doc)).toMatch(/Site visit tomorrow\.$/);
  // The job has no date, yet the reason is read: for a job the kind of the context decides alone.
  expect(_voiceReadbackText({ id: 'j', type: 'Tap' })).toBe(
    'New job. Tap. Heads up — 2 p m is already taken by Steven, so I found the next opening. Straight after Priya — you’re already down that way.',
  );
});

// Bare numbers up to 12 are hours, and from 13 on they are minutes. 45 lies midway between 30 and
// 60, and 75 between 60 and 90: both take the shorter label. Ten hours still end at '8 hr', and a
// range counts by its first number.
test.each([
  [2, '2 hr'],
  [12, '8 hr'],
  [13, '30 min'],
  [45, '30 min'],
  [75, '1 hr'],
  [270, '4 hr'],
  [600, '8 hr'],
  ['90 min', '1.5 hr'],
  ['10 min', '30 min'],
  ['2-3 hours', '2 hr'],
  ['1.5 hrs', '1.5 hr'],
  ['half an hour', null],
  ['', null],
  [0, null],
  [-30, null],
  [null, null],
])('%s of work is booked as %s', (said, label) => {
  expect(_voiceDurationLabel(said)).toBe(label);
});
