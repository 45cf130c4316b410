import { beforeEach, expect, test, vi } from 'vitest';
import type { VoiceFields, VoiceIntentName } from '#features/voice/voice-intent';
import { nextTake, voice } from '#features/voice/voice-session';
import { _voiceCreateTodo } from './voice-create-todo';
import { _voiceRoute, routeOf } from './voice-router';
import { enter, lastWords, shown } from './voice-stage-for-tests';

// Vitest lifts vi.mock above the imports, so the factory loads the stage helpers itself instead of
// using the static import. The original exports are spread first, which leaves in place whatever
// paintModule doesn't override.
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);
// The router puts this function in its table while it loads, so the replacement has to exist
// before that import runs. Being lifted to the top gives it that order.
vi.mock('./voice-create-todo', () => ({ _voiceCreateTodo: vi.fn() }));

beforeEach(() => {
  // Call counts are wiped between tests, which the toHaveBeenCalledOnce checks below depend on.
  vi.clearAllMocks();
  enter();
});

type Names = VoiceIntentName;
/**
 * Fields default to an empty object, not null, because a dialogue that needs fields is refused
 * without them. A row that gives no fields therefore tests the choice of intent alone. The result
 * is undefined when no route is found.
 */
const started = (transcript: string, intent: Names | undefined, fields: VoiceFields = {}) =>
  routeOf({ intent, fields }, transcript)?.intent;

/** What the AI confuses, and what was meant. */
test.each<[heard: Names, meant: Names, transcripts: string[]]>([
  [
    'send_document',
    'record_payment',
    ['Mark Mary’s invoice as paid', 'Record a payment on invoice 32', 'Mary paid, log it'],
  ],
  [
    'send_document',
    'send_email',
    [
      'Email Mary about the invoices',
      'Email Dave that the tiles are in',
      'Email Gary I’m running late',
    ],
  ],
  [
    'send_email',
    'send_document',
    ['Email Mary her quote', 'I need you to email Jim that invoice', 'Email it to Mary again'],
  ],
  ['omw_job', 'send_document', ['Text Mary the quote', 'Message Dave his invoice']],
  [
    'invoice_job',
    'add_line',
    ['Add another tap to the Smith job', 'Can you add an hour to the Paddington one'],
  ],
  [
    'invoice_job',
    'invoice_day',
    ['Invoice every job from yesterday', 'Bill all the jobs I did today', 'Invoice everything'],
  ],
  [
    'create_job',
    'reschedule_job',
    [
      'Move the Smith job to Friday',
      'Push Mary’s job back to Thursday arvo',
      'Hey mate, can you shift tomorrow’s eight o’clock job to ten',
      'I need to change the Paddington appointment to Monday',
    ],
  ],
  ['omw_job', 'nav_job', ['How do I get to Mary’s', 'Directions to the next job']],
  ['nav_job', 'omw_job', ['I’m on my way to Dave’s', 'I’m coming to the Smith place']],
  ['nav_job', 'log_trip', ['Record a drive to Paddington', 'Log the run out to Bunya Street']],
  [
    'day_agenda',
    'day_wrap',
    ['What have I got left', 'What do I have left', 'What haven’t I done today'],
  ],
])('%s is taken for %s', (heard, meant, transcripts) => {
  // Each sentence is paired with its intent and the whole list compared at once, so a failure
  // shows every wrong sentence of the row and not just the first.
  expect(transcripts.map((text) => [text, started(text, heard)])).toEqual(
    transcripts.map((text) => [text, meant]),
  );
});

/** The same words where the AI is right. */
test.each<[Names, string, VoiceFields?]>([
  ['create_job', 'Book a job in for Mary tomorrow to change a tap washer'],
  ['create_job', 'Book Dave in Friday, job’s to move his hot water system'],
  ['create_job', 'Change the taps at Mary’s Friday, small job'],
  ['create_job', 'Change of locks job for Dave, Monday'],
  ['create_job', 'Move a fridge for Dave on Monday, half-day job'],
  ['create_job', 'New job, add a power point to the shed at Gary’s'],
  ['create_job', 'Put Steve in for Tuesday, and text me his number'],
  ['create_todo', 'Remind me to email Gary'],
  ['create_todo', 'Set a reminder for Friday to pay the rego'],
  ['create_todo', 'Remind me to add the skip to the Smith invoice'],
  ['create_todo', 'Put on my list to move the job trailer'],
  ['create_todo', 'Remind me to let Mary know about the gate'],
  ['mark_job_done', 'Mark Mary’s job done, she’s paid cash'],
  ['mark_job_done', 'Knocked off the Wilson place, all paid, set'],
  ['nav_job', 'Take me to Dave’s, that’s my last job'],
  ['nav_job', 'Take me to Bunnings on my way home'],
  ['nav_job', 'Let me know how to get to Mary’s'],
  ['nav_job', 'Open the maps for the log cabin job'],
  ['omw_job', 'Tell Dave I’m ten minutes off, and I need directions to the gate'],
  ['omw_job', 'Text Mary I’m on my way with the invoice'],
  ['omw_job', 'Tell the quote at Paddington I’m running late'],
  ['send_email', 'Email Mary that the invoice was wrong and I’ll fix it tonight'],
  ['send_email', 'Email Karen about the quote, tell her I need another look'],
  ['send_document', 'Send Mark his invoice, he hasn’t paid'],
  ['send_email', 'Email Karen to ask if she got the quote', { body: 'Did you get the quote?' }],
  ['send_email', 'Email Sue, the quote will be there by Friday', { body: 'The quote will be…' }],
  ['send_document', 'Email Jim his bill'],
  ['send_document', 'Resend Mary’s quote, she never got the email'],
  ['send_document', 'Email number thirty-two to Gary', { docNumber: '32' }],
  ['send_document', 'Email that to Mary again'],
  ['send_document', 'Email Mary what I priced for the fence', { docType: 'quote' }],
  ['send_document', 'Get the invoice to Mark so he can pay it'],
  ['send_document', 'Get Mark his invoice, he still hasn’t paid'],
  ['send_document', 'Mark needs his invoice again, it was never paid'],
  ['send_document', 'Shoot Mark his invoice, he wants it paid by Friday'],
  ['invoice_job', 'Invoice the Paddington job, that’s all for today'],
  ['invoice_job', 'Bill Steve for all the extras', { customerName: 'Steve' }],
  ['invoice_job', 'Invoice the last one and send it, all good'],
  ['invoice_job', 'Add up the eight o’clock and send the bill to Mary'],
  ['invoice_job', 'Invoice Mary’s job and add it to the pile'],
  ['create_quote', 'Quote Mary to move the meter box, job’s in Ashgrove, and email it'],
  ['create_invoice', 'Invoice Dave two hours and a tap he’s paid for, and record it'],
  ['record_payment', 'Mary paid her invoice, text says four fifty'],
  ['reschedule_job', 'Dave’s job can wait, make it Friday'],
  ['add_line', 'Chuck another hour on Dave’s quote'],
  ['log_trip', 'Log a trip, I’m on my way to Paddington'],
  ['day_agenda', 'What’s on tomorrow, is there anything left open', { dayContext: 'tomorrow' }],
  ['day_agenda', 'What’s on once I’m done here'],
  ['day_agenda', 'I’ve just left Mary’s, what’s next'],
  ['timer_start', 'Start the timer, I’m on the job at Mary’s to change the taps'],
])('the AI is believed: %s for “%s”', (intent, transcript, fields) => {
  // Rows with a third entry pass fields because the choice may rest on them as well as on the
  // words: a docNumber of 32, for example, goes with a sentence that names neither quote nor
  // invoice.
  expect(started(transcript, intent, fields)).toBe(intent);
});

test('whoever was misunderstood gets the details where the right dialogue looks for them', () => {
  // For a new job, date and time say when it will be; for a move they have to become newDate and
  // newTime. So 14:00 ends up in newTime, and time must be null, because there it would describe
  // the start of the job being looked for.
  const job = { customerName: 'Smith', date: '2026-12-25', time: '14:00' };
  const moved = routeOf(
    { intent: 'create_job', fields: job },
    'Move the Smith job to Friday at two',
  );
  expect(moved?.fields).toMatchObject({
    customerName: 'Smith',
    newDate: '2026-12-25',
    newTime: '14:00',
    time: null,
  });
  // No fields are given at all, so the day and the wish to send must come from the words. As
  // invoice_job this would be refused for lack of fields; invoice_day doesn't require them.
  const day = routeOf({ intent: 'invoice_job' }, 'Bill the lot from yesterday and send them');
  expect(day).toMatchObject({
    intent: 'invoice_day',
    fields: { dayContext: 'yesterday', sendIt: true },
  });
});

test('what is nothing, or lacks its details, keeps its words and is told so', async () => {
  // Both requests have null fields, but only create_job is marked as needing them, so the timer
  // question still finds its dialogue.
  expect(routeOf({ intent: 'create_job', fields: null }, 'book it')).toBeUndefined();
  expect(routeOf({ intent: 'timer_check', fields: null }, 'how long')?.intent).toBe('timer_check');
  // The router passes no separate spoken text here, so what is said is the status line with a full
  // stop.
  await _voiceRoute({ intent: 'other', fields: null }, 'Email Mary’s song to the moon');
  expect(lastWords()).toBe('Heard you — can’t do that one yet.');
  expect(shown()).toContain('your words are saved below');
});

test('of two requests in one breath the second isn’t lost without a word', async () => {
  const first = { intent: 'create_todo', fields: { text: 'Order tiles' }, more: true } as const;
  // The check runs inside the replaced dialogue, at the moment it starts. That proves the notice
  // was spoken beforehand, which a check after the route has finished could not show.
  vi.mocked(_voiceCreateTodo).mockImplementation(() => {
    expect(lastWords()).toBe('One at a time. Say the other one afterwards.');
  });
  await _voiceRoute(first, 'Remind me to order tiles and take me to Mary’s');
  expect(_voiceCreateTodo).toHaveBeenCalledOnce();

  // Whoever leaves while that is said wants neither.
  const routed = _voiceRoute(first, '');
  // The route isn't awaited yet: it has run up to the spoken notice and has already noted its
  // take. Starting another take now is what makes it stop when it resumes.
  nextTake();
  await routed;
  // The one call is still that of the first route, so the second never started its dialogue.
  expect(_voiceCreateTodo).toHaveBeenCalledOnce();
  expect(voice._voiceState).toBe('idle');
});
