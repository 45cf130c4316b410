/*
 * Runs the slot search on held jobs and a fixed clock, and checks both what it returns and what it
 * leaves behind in the shared `voice` session. A placement returns the moved record, adds its
 * notes to the array passed in and stores its offer in the session. The phrase and the step to the
 * next slot then read that offer, so a placement has to come before them. Only the geocoding is
 * mocked, so the expected days and hours come from the real slot finder.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { resetBusiness } from '#data/business';
import { forgetLists } from '#data/held-lists';
import { hold } from '#data/lists';
import { geoResolve } from '#features/places/geocoding';
import type { VoiceFields } from '#features/voice/voice-intent';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { _voiceSlotNext, _voiceSlotPhrase, _voiceSlotSpokenLen } from './voice-slot-words';
import { _voiceSlotPlace, _voiceSlotPlaceVisit, _voiceSlotWindow } from './voice-slots';

// It answers at once with no place, so a lookup settles without the fake clock having to move.
vi.mock('#features/places/geocoding', () => ({
  geoResolve: vi.fn((_: string, done: (place: null) => void) => done(null)),
  geoStampDoc: vi.fn(),
  geoStampJob: vi.fn(),
}));

/** A Wednesday. */
const TODAY = '2026-12-23';
const TOMORROW = '2026-12-24';
/**
 * This lies from 13:30 to 15:00: an hour from 14:00 runs into it, while one from 10:15 ends at
 * 11:15 and is clear.
 */
const BUSY: readonly Job[] = [
  { id: 'b', date: TOMORROW, time: '13:30', duration: '1.5 hr', customerName: 'Steven' },
];
/** Two days without any room. */
const FULL = [TODAY, TOMORROW].map((date) => ({
  id: date,
  date,
  time: '00:00',
  duration: '24 hr',
  customerName: 'Priya',
}));

beforeEach(() => {
  // In UTC this instant is 20:00 on 22 December, so it falls on TODAY only for a clock far enough
  // to the east. Setting it before each test also takes back the seconds that an earlier one let
  // pass.
  vi.useFakeTimers({ now: new Date(`${TODAY}T06:00:00+10:00`) });
  forgetLists('vlm_');
  resetBusiness();
  // A placement still waiting from an earlier test then belongs to an old take and can't write its
  // offer into this one.
  nextTake();
  dropPending();
});

/**
 * Date and time are filled in even where a case counts them as unsaid; only the flags passed
 * beside the job tell the difference.
 */
const heard = (fields: Partial<Job>): Job => ({
  id: 'j',
  date: TODAY,
  time: '08:00',
  duration: '1 hr',
  ...fields,
});

test.each<{
  what: string;
  jobs?: readonly Job[];
  job?: Partial<Job>;
  fields?: VoiceFields;
  /**
   * Becomes the two spoken flags. With "day", the 08:00 of the job is a mere filler, so the search
   * is free to choose the hour.
   */
  said: 'day' | 'time' | 'both' | 'nothing';
  at: string;
  notes: string[];
  phrase: string;
}>([
  {
    what: 'a free time is taken as it was said',
    jobs: BUSY,
    job: { date: TOMORROW, time: '10:15' },
    said: 'both',
    at: `${TOMORROW} 10:15`,
    notes: [],
    phrase: '',
  },
  {
    what: 'a taken time moves, and its holder is named',
    jobs: BUSY,
    job: { date: TOMORROW, time: '14:00' },
    said: 'both',
    at: `${TOMORROW} 07:00`,
    notes: ['2:00pm was taken by Steven — moved to the next opening'],
    phrase: 'Heads up — 2 p m is already taken by Steven, so I found the next opening.',
  },
  {
    what: 'a full day widens the search',
    jobs: FULL,
    job: { date: TOMORROW },
    said: 'day',
    at: '2026-12-25 07:00',
    notes: [],
    phrase: 'Tomorrow’s full for that long, so I looked further out.',
  },
  {
    what: 'a day that is months away',
    job: { date: '2027-04-01' },
    said: 'day',
    at: '2027-04-01 07:00',
    notes: [],
    phrase: '',
  },
  {
    what: 'the next one, where that is full: never one before it',
    jobs: [{ ...FULL[0]!, date: '2027-04-01' }],
    job: { date: '2027-04-01' },
    said: 'day',
    at: '2027-04-02 07:00',
    notes: [],
    phrase: 'Thu 1 Apr’s full for that long, so I looked further out.',
  },
  {
    what: 'no day and no time: the first opening, also for a series',
    jobs: FULL,
    job: { seriesId: 's', seriesStart: TODAY },
    said: 'nothing',
    at: '2026-12-25 07:00',
    notes: ['no day heard — slotted into the first good opening'],
    phrase: '',
  },
  {
    what: 'somebody asks for the afternoon of a day',
    job: { date: TOMORROW, time: '10:00' },
    fields: { autoSlot: true, partOfDay: 'afternoon' },
    jobs: BUSY,
    said: 'both',
    at: `${TOMORROW} 12:00`,
    notes: [],
    phrase: '',
  },
  {
    what: 'no room at all: as it was heard',
    job: { duration: '30 hr' },
    said: 'nothing',
    at: `${TODAY} 08:00`,
    notes: ['no 30 hr opening in the next 42 days — booked as heard, worth a look'],
    phrase: '',
  },
])('$what', async ({ jobs = [], job, fields = {}, said, at, notes, phrase }) => {
  // The jobs must be held before the placement, which looks for clashes and openings among them.
  hold('jobs', jobs);
  const checks: string[] = [];
  const placed = await _voiceSlotPlace(heard(job ?? {}), fields, checks, {
    dateSpoken: said === 'day' || said === 'both',
    timeSpoken: said === 'time' || said === 'both',
  });
  expect(`${placed.date} ${placed.time}`).toBe(at);
  // A series has to start on the day of its first visit, so its start moves along with the job.
  if (placed.seriesId) expect(placed.seriesStart).toBe(placed.date);
  expect(checks).toEqual(notes);
  // Read from the offer that the placement has just left. It is empty when a free time was kept,
  // since no offer is made then, and when the list has no slot.
  expect(_voiceSlotPhrase()).toBe(phrase);
});

// In the first row neither day nor time is set, so the expected visit is just the space between
// two empty strings.
test.each<[Partial<Doc>, VoiceFields, visit: string, notes: string[]]>([
  [{}, {}, ' ', []],
  [{ visitDate: TOMORROW, visitTime: '07:00' }, {}, `${TOMORROW} 07:00`, []],
  [
    { visitDate: TOMORROW },
    {},
    '2026-12-25 07:00',
    ['site visit slotted Fri 25 Dec 2026 at 7:00am'],
  ],
  [{}, { visitAutoSlot: true }, '2026-12-25 07:00', [expect.stringContaining('slotted')]],
])('a site visit of %j with %j is on %s', async (doc, fields, visit, notes) => {
  // A visit with a set hour needs an empty diary to keep it; the others meet two full days, so
  // whatever is slotted lands on the 25th.
  hold('jobs', doc.visitTime ? [] : FULL);
  const checks: string[] = [];
  const placed = await _voiceSlotPlaceVisit(
    { id: 'd', number: 'QT-1', type: 'quote', visitDate: '', visitTime: '', ...doc },
    fields,
    checks,
  );
  expect(`${placed.visitDate} ${placed.visitTime}`).toBe(visit);
  expect(checks).toEqual(notes);
});

test('an address that nobody places holds the booking up for a moment only', async () => {
  // Now the lookup never answers, and only the time limit can end the wait. `beforeEach` doesn't
  // put the answering mock back, so placements in later tests go without an address.
  vi.mocked(geoResolve).mockImplementation(() => {});
  const isPlaced = vi.fn();
  const nothingSaid = { dateSpoken: false, timeSpoken: false };
  void _voiceSlotPlace(heard({ address: '1 Gum St' }), {}, [], nothingSaid).then(isPlaced);
  // Well past the 4000 ms that a lookup may take.
  await vi.advanceTimersByTimeAsync(10_000);
  expect(isPlaced).toHaveBeenCalledOnce();
  expect(voice._voiceSlotCtx).not.toBeNull();

  // What comes of it in the next take is not for that one.
  void _voiceSlotPlace(heard({ address: '1 Gum St' }), {}, [], nothingSaid);
  // The take changes while the second placement waits. It had cleared the offer on starting, and
  // must return without storing a new one.
  nextTake();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(voice._voiceSlotCtx).toBeNull();
});

// A spoken day beats the window, a start in the past becomes today, an end before the start is
// dropped, and an unreadable start or unsupported part of the day is ignored.
test.each<[VoiceFields, string | undefined, object]>([
  [{ windowStart: '2026-12-28' }, TOMORROW, { from: TOMORROW, to: TOMORROW }],
  [
    { windowStart: '2026-12-01', windowEnd: '2026-12-31' },
    undefined,
    { from: TODAY, to: '2026-12-31' },
  ],
  [{ windowStart: '2026-12-31', windowEnd: '2026-12-25' }, undefined, { from: '2026-12-31' }],
  [{ windowStart: 'soon', partOfDay: 'evening' }, undefined, { from: TODAY }],
])('%j with the day %s is looked for in %j', (fields, day, window) => {
  // `toEqual` treats an undefined property like an absent one, so what a row leaves out must come
  // back undefined.
  expect(_voiceSlotWindow(fields, day)).toEqual({ to: undefined, part: undefined, ...window });
});

test('the next slot moves the record with it, round and round', async () => {
  hold('jobs', BUSY);
  // Placing only returns the job. It has to be made the pending record here, or the step to the
  // next slot would give null.
  voice._voicePendingJob = await _voiceSlotPlace(heard({ seriesId: 's' }), {}, [], {
    dateSpoken: false,
    timeSpoken: false,
  });
  const first = voice._voicePendingJob;
  const count = voice._voiceSlotCtx!.list.length;
  // With a single slot the next one would be the same, and the test would show nothing.
  expect(count).toBeGreaterThan(1);
  const second = _voiceSlotNext()!;
  expect(voice._voicePendingJob).toMatchObject({
    date: second.date,
    time: second.time,
    seriesStart: second.date,
  });
  // One step is already done, so this makes `count` in all: with three slots the index goes 1, 2
  // and back to 0.
  for (let step = 1; step < count; step++) _voiceSlotNext();
  expect(voice._voicePendingJob).toEqual({ ...first, seriesStart: first.date });
});

// 95 splits into one hour and a rest of 35; a rest of 0, as in 60 or 120, leaves out the "and".
test.each([
  [20, '20 minutes'],
  [60, 'an hour'],
  [95, 'an hour and 35 minutes'],
  [120, '2 hours'],
  [undefined, ''],
])('%s minutes are said as “%s”', (minutes, text) => {
  expect(_voiceSlotSpokenLen(minutes)).toBe(text);
});
