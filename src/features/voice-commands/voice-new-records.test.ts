/*
 * Runs the job and document creators on a small fixed business and reads what they leave waiting
 * in the shared voice session: the pending record, its checks and its meta. Geocoding, the panel,
 * the confirmation and the fallback are mocked, so a case ends at that state instead of on screen.
 * The setup before a test puts back the clock, the business, the session and the lists, and the
 * expected numbers and dates follow from those.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { BIZ, resetBusiness } from '#data/business';
import { hold } from '#data/lists';
import type { VoiceConfidence, VoiceFields } from '#features/voice/voice-intent';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { _voiceConfirmStart } from './voice-confirmation';
import { _voiceCreateDoc } from './voice-create-doc';
import { _voiceCreateJob } from './voice-create-job';
import { _voiceOfferFallback } from './voice-fallback';

vi.mock('#features/places/geocoding', () => ({
  // Answers at once with no place, so whatever waits for the callback goes on without a network.
  geoResolve: (_: string, done: (place: null) => void) => done(null),
  geoStampDoc: vi.fn(),
  geoStampJob: vi.fn(),
}));
vi.mock('#features/voice/voice-panel', () => ({ _voiceSetStatus: vi.fn() }));
vi.mock('./voice-confirmation', () => ({
  _voiceConfirmStart: vi.fn(),
  voiceDiscardPending: vi.fn(),
}));
vi.mock('./voice-fallback', () => ({ _voiceOfferFallback: vi.fn() }));

const TOMORROW = '2026-12-24';
const AT_NINE = { date: TOMORROW, time: '09:00' };
const GUTTER = { desc: 'Gutter', qty: 12, price: 60, vl: 'gutter' };

beforeEach(() => {
  vi.clearAllMocks();
  // Only Date is faked: timers stay real, so awaited work can finish. The offset is written out,
  // which fixes the instant whatever the machine's zone; in UTC it is still 20:00 on 22 December.
  vi.useFakeTimers({ now: new Date('2026-12-23T06:00:00+10:00'), toFake: ['Date'] });
  // The GST cases write straight into the shared BIZ, so it has to be put back before the next
  // test.
  resetBusiness();
  nextTake();
  dropPending();
  hold('jobs', []);
  // The one stored quote makes the next quote QT-010. No invoice is stored, so the first is
  // INV-001.
  hold('docs', [{ id: 'd', number: 'QT-009', type: 'quote' }]);
  // The first customer has an email and the second has none, which decides below whether a quote
  // may be sent.
  hold('custs', [
    { id: 'c1', name: 'Mary Walsh', email: 'mary@example.com', address: '1 Gum St', phone: '0400' },
    { id: 'c2', name: 'Priya Raman' },
  ]);
});

// The first row finds a stored customer in spite of the lower case and copies the contact details.
// The second has no job type, so the first eight words of the transcript become one, and its price
// of -50 becomes 0. In the third, "soon" and "25:00" are no use as a day and time, so the job gets
// the opening at 07:00 today.
test.each<[VoiceFields, string, VoiceConfidence, Partial<Job>, checks: string[]]>([
  [
    { ...AT_NINE, customerName: 'mary walsh', jobType: 'Gutter clean', price: 250, duration: 2 },
    'Book it',
    { customerName: 'low', autoSlot: 'low' },
    {
      ...AT_NINE,
      customerId: 'c1',
      customerName: 'Mary Walsh',
      address: '1 Gum St',
      phone: '0400',
      custEmail: 'mary@example.com',
      duration: '2 hr',
      price: 250,
      notes: 'Book it',
      status: 'pending',
    },
    ['double-check the client name'],
  ],
  [
    { ...AT_NINE, customerName: 'Bluey', price: -50, recurring: 'weekdays' },
    'Replace the old hot water system out the back, it leaks',
    {},
    {
      type: 'Replace the old hot water system out the',
      customerId: null,
      customerName: 'Bluey',
      price: 0,
      duration: '1 hr',
      seriesFreq: 'weekday',
      seriesStart: TOMORROW,
    },
    ['job description was derived — worth a look', 'new client name "Bluey" saved on the job'],
  ],
  [
    { date: 'soon', time: '25:00', jobType: 'Tap', recurring: '1' },
    'Fix a tap',
    {},
    { date: '2026-12-23', time: '07:00' },
    ['no day heard — slotted into the first good opening'],
  ],
])('%j becomes a whole job', async (fields, transcript, confidence, job, checks) => {
  await _voiceCreateJob(fields, transcript, confidence);
  expect(voice._voicePendingJob).toMatchObject(job);
  // toMatchObject ignores extra keys, so a stray seriesId would go unnoticed: it must be there
  // exactly when the row expects a series. The recurring "1" of the last row makes none.
  expect('seriesId' in voice._voicePendingJob!).toBe('seriesFreq' in job);
  expect(voice._voicePendingChecks).toEqual(checks);
  expect(_voiceConfirmStart).toHaveBeenCalledOnce();
});

test.each([
  ['06:00', '18:00', '2026-12-23'],
  ['22:50', '18:00', TOMORROW],
])('at %s, “at six” without a day is %s of %s', async (now, time, date) => {
  // Replaces the clock of the setup. At 06:00, 18:00 is still ahead and stays on the 23rd; at
  // 22:50 it has passed, so the job moves to the 24th.
  vi.setSystemTime(new Date(`2026-12-23T${now}:00+10:00`));
  await _voiceCreateJob({ time, jobType: 'Tap' }, 'book Steve in at six');
  expect(voice._voicePendingJob).toMatchObject({ date, time });
});

// "Send it" in the words is enough without the field, while "don’t send it yet" wins over a field
// that says true. A missing email, a zero total or no client rules sending out, but a missing
// email is only mentioned when sending was asked for.
test.each<[VoiceFields, string, sendIt: boolean, canSend: boolean, checks: string[]]>([
  [{ customerName: 'Mary Walsh', lineItems: [GUTTER] }, 'quote it and send it', true, false, []],
  [{ customerName: 'Mary Walsh', lineItems: [GUTTER] }, 'I emailed her already', false, true, []],
  [
    { customerName: 'Mary Walsh', lineItems: [GUTTER], sendIt: true },
    'quote it, but don’t send it yet',
    false,
    true,
    [],
  ],
  [{ customerName: 'Priya Raman', lineItems: [GUTTER] }, 'quote it', false, false, []],
  [
    { customerName: 'Priya Raman', lineItems: [GUTTER], sendIt: true },
    'quote it',
    false,
    false,
    ['no email on file — saved as a draft'],
  ],
  [
    { customerName: 'Mary Walsh', lineItems: [{ desc: 'Gutter' }], sendIt: true },
    'quote it',
    false,
    false,
    ['price to fill in on “Gutter”', 'it totals $0.00 — saved as a draft'],
  ],
  [
    { lineItems: [GUTTER], visitDate: TOMORROW, visitTime: '07:00' },
    'quote it',
    false,
    false,
    ['no client heard — add one before sending', 'site visit booked Thu 24 Dec 2026 at 7:00am'],
  ],
])('%j with “%s” is sent: %s, may be sent: %s', async (fields, words, sendIt, canSend, checks) => {
  await _voiceCreateDoc('quote', fields, words);
  const { _voicePendingMeta: meta } = voice;
  // A missing meta or flag counts as false here.
  expect([!!meta?.sendIt, !!meta?.canSend]).toEqual([sendIt, canSend]);
  expect(voice._voicePendingChecks).toEqual(checks);
  // Even a quote that is to be sent waits as a draft.
  expect(voice._voicePendingJob).toMatchObject({ number: 'QT-010', status: 'draft' });
});

test.each<[boolean, boolean | null, string]>([
  [true, null, '10'],
  [true, true, '0'],
  [false, false, '0'],
])('a business registered for GST: %s, told “no GST”: %s', async (gstRegistered, gstFree, gst) => {
  Object.assign(BIZ, { gstRegistered, defaultPaymentDays: 14 });
  const fields = { lineItems: [GUTTER], gstFree, date: TOMORROW };
  await _voiceCreateDoc('invoice', fields, 'invoice it');
  // Fourteen days after 24 December is 7 January, so the due date crosses into the next year.
  const doc: Partial<Doc> = { gst, date: TOMORROW, dueDate: '2027-01-07', number: 'INV-001' };
  expect(voice._voicePendingJob).toMatchObject(doc);
});

test('without lines nothing waits, and the words are kept for the editor', async () => {
  // A description of one space doesn't count as a line.
  await _voiceCreateDoc(
    'quote',
    { customerName: 'Mary', lineItems: [{ desc: ' ' }] },
    'quote Mary',
  );
  expect(_voiceOfferFallback).toHaveBeenCalledOnce();
  expect(voice._voicePendingJob).toBeNull();
  expect(voice._voiceLastDocAttempt).toMatchObject({ type: 'quote', transcript: 'quote Mary' });
});
