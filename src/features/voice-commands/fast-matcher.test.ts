/*
 * Checks the fast matcher from whole sentences to intent and fields, then the sentences that it
 * must hand on, and last the normalising of text by itself. The first table also passes each
 * result through meantBy, so a command read on the device keeps the intent that the later
 * correction would give it. A new phrase belongs in the first table, and a near miss of it in the
 * second.
 */
import { expect, test } from 'vitest';
import type { VoiceFields, VoiceIntentName } from '#features/voice/voice-intent';
import { _vFastIntent } from './fast-matcher';
import { _vfNorm } from './fast-words';
import { meantBy } from './voice-mix-ups';

/** Only what was said: the matcher leaves the rest null. */
function read(transcript: string): [VoiceIntentName, VoiceFields] | null {
  const hit = _vFastIntent(transcript);
  if (!hit) return null;
  const said = Object.entries(hit.fields!).filter(([, value]) => value !== null);
  // Confidence must name exactly the fields that hold something. Both sides are sorted because the
  // order of the keys means nothing.
  expect(Object.keys(hit.confidence!).toSorted()).toEqual(said.map(([field]) => field).toSorted());
  return [hit.intent!, Object.fromEntries(said)];
}

// Apostrophes go before matching: "The 2 o'clock job's done" is matched as "the 2 oclock jobs
// done", so that phrase has to allow "jobs". With "oclock", the hours 1 to 6 are afternoon, so 2
// gives 14:00 and 7 gives 07:00.
test.each<[string, VoiceIntentName, VoiceFields]>([
  [
    'Invoice all of today’s jobs and send them',
    'invoice_day',
    { dayContext: 'today', sendIt: true },
  ],
  ['Bill the lot.', 'invoice_day', {}],
  ['invoice everything from yesterday', 'invoice_day', { dayContext: 'yesterday' }],
  [
    "Invoice yesterday's jobs and email them, cheers",
    'invoice_day',
    { dayContext: 'yesterday', sendIt: true },
  ],
  [
    'Hey Kestravon, invoice today’s midday job please.',
    'invoice_job',
    { dayContext: 'today', time: '12:00' },
  ],
  ['Mate, can you please bill up the 8am job for me, thanks', 'invoice_job', { time: '08:00' }],
  [
    'invoice the job from yesterday and send it',
    'invoice_job',
    { dayContext: 'yesterday', sendIt: true },
  ],
  ['Hey Kestravon, what’s on tomorrow, mate?', 'day_agenda', { dayContext: 'tomorrow' }],
  ["What've I got on today?", 'day_agenda', { dayContext: 'today' }],
  ['What’s my day looking like?', 'day_agenda', {}],
  ['whats tomorrow look like', 'day_agenda', { dayContext: 'tomorrow' }],
  ['Anything booked tonight?', 'day_agenda', { dayContext: 'today' }],
  ['Am I done for the day?', 'day_wrap', {}],
  ['Is everything done for today?', 'day_wrap', { dayContext: 'today' }],
  ['Are we all wrapped up?', 'day_wrap', {}],
  ['Anything left yesterday', 'day_wrap', { dayContext: 'yesterday' }],
  ["The 2 o'clock job's done", 'mark_job_done', { time: '14:00' }],
  ["The 7 o'clock job's done", 'mark_job_done', { time: '07:00' }],
  ['Job done!', 'mark_job_done', {}],
  ['Mark today’s 10:30am job as finished', 'mark_job_done', { dayContext: 'today', time: '10:30' }],
  ['Can you please start the timer now, thanks', 'timer_start', {}],
  ['kick off the clock on my 12 am job', 'timer_start', { time: '00:00' }],
  ["I'm clocking on to the job", 'timer_start', {}],
  ['Clock off', 'timer_stop', {}],
  ['stop the timer on the 12pm job', 'timer_stop', { time: '12:00' }],
  ['How long have I been on this job?', 'timer_check', {}],
  ['what is the timer at', 'timer_check', {}],
  ['Directions to my 2nd job', 'nav_job', { ordinal: 'second' }],
  ['Take me to tomorrow’s first job', 'nav_job', { dayContext: 'tomorrow', ordinal: 'first' }],
  ["Let the first job know I'm on my way", 'omw_job', { ordinal: 'first' }],
  ["I'm on my way to the 3pm job", 'omw_job', { time: '15:00' }],
  // No such time of day, yet nothing was left unread.
  ['invoice the 14pm job', 'invoice_job', {}],
])('reads “%s” on the device', (transcript, intent, fields) => {
  expect(read(transcript)).toEqual([intent, fields]);
  // It's what the AI's answer would have come to.
  expect(meantBy(intent, fields, transcript).intent).toBe(intent);
});

// Null comes about in several ways. "invoice the first job" fits no phrase, since invoicing has no
// slot for a place. "Invoice tomorrow’s job" fits one, but its day is refused. "8 a.m." turns into
// "8 a m", which is no known time. "Hey" is dropped only together with the wake word, and the last
// text is still over 80 characters once its courtesy is gone.
test.each([
  // With a name, a place or anything else to make sense of
  'Invoice Dave’s job',
  'Invoice the Paddington job',
  'invoice the first job',
  'Mark job 12 done',
  'the 2 job is done',
  'Quote Mary for twelve metres of gutter',
  // How people say when
  'Invoice the half seven job',
  'What’s on this arvo?',
  'What’s on next Friday?',
  'whats on fri',
  'start the timer on the mid-day job',
  'Invoice the 8 a.m. job',
  'directions to the first 8am job',
  // Days on which it makes no sense as it stands
  'Invoice tomorrow’s job',
  'Invoice today’s job from yesterday',
  'invoice everything tomorrow',
  'What’s on yesterday?',
  'Is everything done for tomorrow?',
  'start the timer on yesterdays job',
  'stop the timer on tomorrows job',
  'take me to yesterdays job',
  // Not to the app, or nothing at all
  'Hey, invoice the job',
  'Hey Kestravon',
  'thanks',
  '',
  `${'please '.repeat(3)}what’s on ${'today '.repeat(16)}`,
])('leaves “%s” to the AI', (transcript) => {
  expect(_vFastIntent(transcript)).toBeNull();
});

test('courtesy goes from both ends, and only there', () => {
  // The "now" in the middle stays, while "mate, could you" in front and "thanks mate" behind go as
  // runs of several courtesies.
  expect(_vfNorm('Ok Kestravon, mate, could you tell the now job thanks mate')).toBe(
    'tell the now job',
  );
  // "please" goes because a word follows it. "thanks" is then alone, without the space before it
  // that the closing pattern needs.
  expect(_vfNorm('please thanks')).toBe('thanks');
  // The colon survives, as a time such as 8:30am can't be read without it.
  expect(_vfNorm('Start at 8:30am; “Smith’s”')).toBe('start at 8:30am smiths');
});
