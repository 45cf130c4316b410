/*
 * Runs the spoken errands (directions, on-my-way texts, trips, to-dos, odometer, timer) with
 * painting, speech, road routing, odometer saving and the opening of other apps replaced. A test
 * calls a dialogue with ready-made fields, then checks the last words spoken, what the screen
 * shows, what was opened or what the lists hold. The faked clock starts at 9 in the morning with
 * one visit behind it and one job ahead, and many of the expected answers depend on that.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job, TimeEntry } from '#core/types';
import { BIZ, setHome } from '#data/business';
import { hold, lists } from '#data/lists';
import { googleRouteBetween } from '#features/places/road-routing';
import { navJob, navVisit, omwSms, omwSmsVisit } from '#features/schedule/on-my-way';
import { submitOdometerReading } from '#features/travel/odometer';
import { dropPending, nextTake } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { _voiceCreateTodo } from './voice-create-todo';
import { _voiceNavJob } from './voice-directions';
import { voiceHandOffAgain } from './voice-hand-off';
import { _voiceLogTrip } from './voice-log-trip';
import { _voiceSetOdometer } from './voice-odometer';
import { _voiceOmwJob } from './voice-on-my-way';
import { enter, lastWords, shown, tap } from './voice-stage-for-tests';
import { _voiceTimerCheck, _voiceTimerStart, _voiceTimerStop } from './voice-timer';

// `vi.mock` is moved above the imports, so the factory has to import the stage itself; the helpers
// imported above come from that same module.
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
// The original isn't spread in here: this module has only what `speechModule` holds.
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);
// A bare `vi.fn()` returns undefined, so `isSamePlace` is falsy for any two places, and a route
// gives no answer until a test supplies one.
vi.mock('#features/places/road-routing', () => ({
  googleRouteBetween: vi.fn(),
  isSamePlace: vi.fn(),
}));
vi.mock('#features/travel/odometer', async (original) => ({
  ...(await original<object>()),
  submitOdometerReading: vi.fn(),
}));
vi.mock('#features/schedule/on-my-way', async (original) => ({
  ...(await original<object>()),
  navJob: vi.fn(),
  navVisit: vi.fn(),
  omwSms: vi.fn(),
  omwSmsVisit: vi.fn(),
}));

const DAY = '2026-12-23';
const JOB: Job = {
  id: 'j',
  date: DAY,
  time: '10:00',
  type: 'Gutter clean',
  customerName: 'Mary Walsh',
  address: '1 Gum St, Oakdale QLD 4000',
  phone: '0412 345 678',
};
const VISIT: Doc = {
  id: 'd',
  number: 'QT-1',
  type: 'quote',
  visitDate: DAY,
  visitTime: '08:00',
  siteContact: 'Jo 0400 111 222',
  siteAddress: '8 King St, Newtown',
};

beforeEach(() => {
  // Clears the recorded calls, which the counts below rely on. Implementations survive it, so a
  // test that needs a route sets its own.
  vi.clearAllMocks();
  // The offset fixes the instant whatever zone the tests run in. In UTC it is still 23:00 on 22
  // December, so a date taken from UTC would be a day behind `DAY`.
  vi.useFakeTimers({ now: new Date(`${DAY}T09:00:00+10:00`) });
  setHome('1 Home St, Bardon', null);
  BIZ.timerEnabled = true;
  hold('jobs', [JOB]);
  hold('docs', [VISIT]);
  for (const name of ['kms', 'todos', 'timeEntries', 'savedAddrs', 'odo'] as const) hold(name, []);
  enter();
});

// The visit at 8:00 is the first stop of the day. The job at 10:00 is the last, and also the next,
// as the visit's time is over at 9:00.
test.each([
  ['first', _voiceNavJob, navVisit, 'Directions to the job, 8 King St.'],
  ['last', _voiceNavJob, navJob, 'Directions to Mary Walsh, 1 Gum St.'],
  [
    'first',
    _voiceOmwJob,
    omwSmsVisit,
    'Opening an on my way message to Jo. Hit send when you are ready.',
  ],
  [
    'next',
    _voiceOmwJob,
    omwSms,
    'Opening an on my way message to Mary Walsh. Hit send when you are ready.',
  ],
])('the %s stop of the day is handed over', async (ordinal, dialogue, open, words) => {
  await dialogue({ ordinal }, 'take me there');
  expect(lastWords()).toBe(words);
  expect(open).toHaveBeenCalledOnce();
  // Opens the stop that the session remembers, without looking for it again, so the same function
  // is called a second time.
  voiceHandOffAgain();
  expect(open).toHaveBeenCalledTimes(2);
});

// Part of a name finds the customer but isn't the whole name, so a question comes first. The full
// name at the end goes straight through, which makes the second call.
test('a text to somebody whose name was guessed waits for a tap', async () => {
  await _voiceOmwJob({ customerName: 'Ma' }, 'tell Ma I’m on my way');
  expect(lastWords()).toMatch(/^I matched that name to Mary Walsh\./);
  // Lets waiting promises and due timers run, so that the next check doesn't pass merely because
  // it comes too early.
  await vi.advanceTimersByTimeAsync(0);
  expect(omwSms).not.toHaveBeenCalled();
  tap('Message Mary Walsh');
  await vi.advanceTimersByTimeAsync(0);
  expect(omwSms).toHaveBeenCalledExactlyOnceWith('j');
  await _voiceOmwJob({ customerName: 'Mary Walsh' }, 'tell Mary Walsh I’m on my way');
  expect(omwSms).toHaveBeenCalledTimes(2);
});

test('what is missing is said, and its record opens', async () => {
  // Without address, phone or customer there is nothing to hand over, and the sentences say "the
  // job" in place of a name. It has no time either, yet still counts as the last stop after the
  // visit.
  hold('jobs', [{ id: 'j', date: DAY }]);
  await _voiceNavJob({ ordinal: 'last' }, 'take me there');
  expect(lastWords()).toBe('There is no address on the job. Opening it so you can add one.');
  await _voiceOmwJob({ ordinal: 'last' }, 'tell them');
  expect(lastWords()).toBe('There is no contact number on the job. Opening it so you can add one.');
  expect([navJob, omwSms].map((open) => vi.mocked(open).mock.calls)).toEqual([[['j']], [['j']]]);
});

test('nothing opens any more once the screen has been left', async () => {
  // Not awaited yet, so the take can change while the line is being said. `sayAndOpen` compares
  // the takes afterwards and then opens nothing.
  const going = _voiceNavJob({ ordinal: 'last' }, 'take me there');
  nextTake();
  dropPending();
  await going;
  expect(navJob).not.toHaveBeenCalled();
});

// `km` is one way and `totalKm` what is driven: 12.3 there and back makes 24.6. A single kilometre
// is spoken in the singular.
test.each([
  [
    { to: '12 Smith St, Toowong', isReturn: true },
    12.3,
    24.6,
    'Trip logged. 24.6 kilometres, return.',
  ],
  [{ to: 'Tip', from: 'Depot', tripType: 'personal' }, 1, 1, 'Trip logged. 1 kilometre.'],
])('a trip is logged with its distance on the road: %j', async (fields, km, totalKm, words) => {
  vi.mocked(googleRouteBetween).mockImplementation((_from, _to, done) =>
    done({ km, distanceMeters: km * 1000, duration: '' }),
  );
  await _voiceLogTrip(fields, 'log a trip');
  expect(lists.kms).toMatchObject([{ date: DAY, km, totalKm, cardLogged: true }]);
  expect(lastWords()).toBe(words);
});

test.each<[object, string]>([
  [{}, 'I heard a trip but not a clear destination'],
  [{ to: 'Nowhere' }, 'Google couldn’t verify that road route'],
])('a trip that can’t be measured isn’t logged: %j', async (fields, message) => {
  // A route that can't be found is answered with null.
  vi.mocked(googleRouteBetween).mockImplementation((_from, _to, done) => done(null));
  await _voiceLogTrip(fields, 'log a trip');
  expect(shown()).toContain(message);
  expect(lists.kms).toEqual([]);
});

test('a distance that comes after the screen was left logs nothing', async () => {
  // Keeps the callback, so that the test decides when the distance arrives. The route must be
  // asked for before the dialogue first waits, or `answer` would still be this empty function when
  // it's called.
  let answer = () => {};
  vi.mocked(googleRouteBetween).mockImplementation((_from, _to, done) => {
    answer = () => done({ km: 5, distanceMeters: 5000, duration: '' });
  });
  const logging = _voiceLogTrip({ to: 'Tip' }, 'log a trip');
  nextTake();
  answer();
  await logging;
  expect(lists.kms).toEqual([]);
});

test('without a home address no trip starts there', async () => {
  // Overrides the address that `beforeEach` has set. The trip has to stop before any route is
  // asked for.
  setHome('', null);
  await _voiceLogTrip({ to: 'Tip', from: 'home' }, 'log a trip');
  expect(shown()).toContain('I couldn’t use your home address');
  expect(googleRouteBetween).not.toHaveBeenCalled();
});

// With the clock at 9:00 sharp, `09:00` already counts as over and moves to tomorrow, while
// `17:00` stays today. `7:00` lacks its leading zero and isn't taken as a time, and `soon` isn't
// taken as a date; the to-do is added all the same.
test.each([
  [
    { date: '2026-12-24', time: '07:00' },
    'Reminder set for tomorrow at 7 a.m.',
    'You’ll get a reminder then.',
  ],
  // A time that is over reminds nobody, whether the day was said or not.
  [{ date: DAY, time: '07:00' }, 'Reminder set for tomorrow at 7 a.m.', '7:00am'],
  [{ time: '09:00' }, 'Reminder set for tomorrow at 9 a.m.', '9:00am'],
  [{ time: '17:00' }, 'Reminder set for today at 5 p.m.', 'Today at 5:00pm'],
  [{ date: '2026-12-24', time: '7:00' }, 'To-do added.', '(no time — no reminder)'],
  [{ date: 'soon' }, 'To-do added.', 'No date set'],
])('a to-do for %j', (when, words, card) => {
  // Not awaited: the words, the card and the list entry have to be there when the call returns.
  _voiceCreateTodo({ text: 'Order tiles', ...when }, 'remind me');
  expect(lastWords()).toBe(words);
  expect(shown()).toContain(card);
  expect(lists.todos).toMatchObject([{ text: 'Order tiles', done: false }]);
});

/**
 * A session that began `minutes` ago and still runs unless an end is given. The id is made of job
 * and minutes, so two sessions of one job need different minutes.
 */
function session(jobId: string, minutes: number, end: string | null = null): TimeEntry {
  const start = new Date(Date.now() - minutes * 60_000).toISOString();
  return { id: `tm_${jobId}_${minutes}`, jobId, start, end, who: '' };
}

test.each<[number, boolean, string]>([
  [0, true, 'not a clear number'],
  // Somebody has said that it isn't right.
  [1245, false, '1,245 km wasn’t saved'],
  [124_500, true, 'Starting odometer set ✓'],
])('an odometer reading of %i km, found right: %s', async (reading, isRight, card) => {
  // Answers with the reading as a number when it's found right, and with false when it isn't.
  vi.mocked(submitOdometerReading).mockImplementation(async (km) => isRight && Number(km));
  await _voiceSetOdometer({ reading }, 'the odometer is on');
  expect(shown()).toContain(card);
});

test('the timer starts on the only job of today, and moves', async () => {
  // The second job is five days off, which leaves one job today for a request that names none.
  hold('jobs', [JOB, { ...JOB, id: 'later', date: '2026-12-28' }]);
  hold('timeEntries', [session('later', 30)]);
  await _voiceTimerStart({}, 'start the timer');
  expect(lastWords()).toBe('Timer moved to Mary Walsh. The other one’s stopped.');
  expect(lists.timeEntries.map(({ jobId, end }) => [jobId, Boolean(end)])).toEqual([
    ['later', true],
    ['j', false],
  ]);
  // The timer already runs on this job, so the list stays at two entries.
  await _voiceTimerStart({ customerName: 'Mary', dayContext: 'today' }, 'start the timer');
  expect(lastWords()).toBe('Timer started on Mary Walsh.');
  expect(lists.timeEntries).toHaveLength(2);
});

test('the timer tells its time, and what the job has taken all up', () => {
  // From 200 to 80 minutes ago is 120 minutes. With the 45 of the running session that makes 165,
  // or 2h 45m.
  const earlier = session('j', 200, new Date(Date.now() - 80 * 60_000).toISOString());
  hold('timeEntries', [earlier, session('j', 45)]);
  _voiceTimerCheck({}, 'how long');
  expect(lastWords()).toBe('45m so far on Mary Walsh. 2h 45m on the job all up.');
  // With the job deleted the timer can still be stopped, but there is no name to say and no job to
  // open.
  hold('jobs', []);
  _voiceTimerStop({}, 'stop');
  expect(lastWords()).toBe('Stopped. 45m on that job. That’s 2h 45m all up.');
  expect(shown()).not.toContain('Open the job');
  _voiceTimerStop({}, 'stop');
  expect(lastWords()).toBe('You haven’t got a timer running.');
});

test('no timer is said to run where timers are off', async () => {
  // `beforeEach` turns it on again for the next test. The refusal shows in the status line, not as
  // a toast.
  BIZ.timerEnabled = false;
  await _voiceTimerStart({}, 'start the timer');
  expect(shown('voice-status')).toBe('Job timer is off');
  expect(lists.timeEntries).toEqual([]);
  expect(toast).not.toHaveBeenCalled();
});
