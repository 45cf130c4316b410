/*
 * Puts spoken fields and scripted answers through _voiceSendEmail and checks who gets the e-mail,
 * what is said and what the card shows. Delivery and the composer are mocks, so no mail leaves and
 * the recipients are read from the recorded calls. say prepares the stage and runs one request to
 * its end; mailed lists the addresses handed to delivery so far in the test. Buttons are tapped by
 * their label, after which the timers are advanced to let the sending finish.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Customer, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { openCompose } from '#features/inbox/composer';
import { _cmpDeliver } from '#features/inbox/message-delivery';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { toast, toastAction } from '#ui/message-bar';
import { _voiceSendEmail } from './voice-email';
import { enter, lastWords, shown, tap } from './voice-stage-for-tests';

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);
vi.mock(
  '#features/voice/voice-recogniser',
  async () => (await import('./voice-stage-for-tests')).recogniserModule,
);
vi.mock(
  '#features/voice/voice-listening',
  async () => (await import('./voice-stage-for-tests')).listeningModule,
);
vi.mock('#ui/screens', async (original) => ({
  ...(await original<object>()),
  closeScreen: vi.fn(),
}));
vi.mock('#features/inbox/composer', () => ({ openCompose: vi.fn() }));
// The original is spread first, so that only delivery is replaced and the rest of the module stays
// real.
vi.mock('#features/inbox/message-delivery', async (original) => ({
  ...(await original<object>()),
  _cmpDeliver: vi.fn(),
}));

const DAY = '2026-12-23';
/**
 * Tom has no address, and the two Robs share a first name and nearly a surname.
 */
const CLIENTS: Customer[] = [
  { id: 'ann', name: 'Ann Lee', email: 'ann@example.com' },
  { id: 'mary', name: 'Mary Walsh', email: 'mary@example.com' },
  { id: 'steven', name: 'Steven Kowalski', email: 'steven@example.com' },
  { id: 'tom', name: 'Tom Nguyen' },
  { id: 'rob', name: 'Rob Hall', email: 'rob@example.com' },
  { id: 'rob2', name: 'Rob Hale', email: 'hale@example.com' },
];
/**
 * Neither customer is a saved client, so they can be reached only through the jobs of the day, by
 * position or by name.
 */
const JOBS: Job[] = [
  { id: 'j1', date: DAY, time: '07:00', customerName: 'John Smith', custEmail: 'john@example.com' },
  { id: 'j2', date: DAY, time: '15:00', customerName: 'Bev', custEmail: 'bev@example.com' },
];
const body = 'The tiles are in.';

beforeEach(() => {
  vi.clearAllMocks();
  // Positions such as "first" are looked up among today's jobs, so today has to be DAY.
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  // Set again each time, because one test makes delivery fail and clearing the recorded calls does
  // not undo that.
  vi.mocked(_cmpDeliver).mockResolvedValue(true);
  hold('custs', CLIENTS);
  hold('jobs', JOBS);
  hold('docs', []);
  hold('sentLog', []);
});

/**
 * By default the one answer is empty, as if nothing had been heard, so an e-mail that needs a yes
 * is not sent.
 */
async function say(fields: object, transcript = 'email them', answers = ['']): Promise<void> {
  enter(answers);
  await _voiceSendEmail({ body, ...fields }, transcript);
}

const mailed = () => vi.mocked(_cmpDeliver).mock.calls.map(([{ to }]) => to);

// A position outweighs a name: "Peter Smith" with "last" goes to Bev at 15:00 and not to John
// Smith. As Peter is not Bev's name, it still needs a yes.
test.each<[object, string, 'at once' | 'after a yes']>([
  [{ customerName: 'Mary Walsh' }, 'mary@example.com', 'at once'],
  [{ customerName: 'ann' }, 'ann@example.com', 'at once'],
  [{ ordinal: 'first' }, 'john@example.com', 'at once'],
  // Short, without the first name, misheard, or only today's namesake:
  [{ customerName: 'Ma' }, 'mary@example.com', 'after a yes'],
  [{ customerName: 'Mr Kowalski' }, 'steven@example.com', 'after a yes'],
  [{ customerName: 'Stephen Kowalsky' }, 'steven@example.com', 'after a yes'],
  [{ customerName: 'Peter Smith' }, 'john@example.com', 'after a yes'],
  [{ customerName: 'Peter Smith', ordinal: 'last' }, 'bev@example.com', 'after a yes'],
])('an e-mail for %j goes to %s %s', async (fields, to, when) => {
  await say(fields);
  // The first run gives no answer, so a doubtful name has sent nothing yet. The calls add up over
  // both runs: two for a sure name, one for a doubtful one.
  expect(mailed()).toEqual(when === 'at once' ? [to] : []);
  await say(fields, 'email them', ['yeah, send it']);
  expect(mailed()).toEqual(when === 'at once' ? [to, to] : [to]);
  expect(shown()).toContain('Email sent');
});

// The day has two jobs, so "third" finds none. With no name or position at all, neither job is
// picked for want of a better one.
test.each<[object, RegExp]>([
  [{ customerName: 'Joanne' }, /^I could not find a client called Joanne\. Opening/],
  [{ customerName: 'Tom Nguyen' }, /^There is no email address saved for Tom Nguyen\./],
  [{ ordinal: 'third' }, /^Who should I email\?/],
  [{}, /^Who should I email\?/],
])('for %j there is nobody to send it to, and the words go to the composer', async (who, words) => {
  await say(who);
  expect(lastWords()).toMatch(words);
  expect(openCompose).toHaveBeenCalledOnce();
  expect(mailed()).toEqual([]);
});

test('of several clients the tapped one gets it', async () => {
  await say({ customerName: 'Rob' });
  expect(shown()).toBe('Which client? Rob Hall rob@example.com Rob Hale hale@example.com');
  // Emptied after the card was drawn, which shows that the tap looks the client up afresh. Once
  // the list is back, the same card works again.
  hold('custs', []);
  tap('Rob Hale');
  expect(toast).toHaveBeenLastCalledWith('That client has no email saved');
  hold('custs', CLIENTS);
  tap('Rob Hale');
  // The tap does not wait for the sending; advancing by nothing lets the pending promises run.
  await vi.advanceTimersByTimeAsync(0);
  expect(mailed()).toEqual(['hale@example.com']);
});

// An empty card means that one client was sure enough to be written to at once. Of names that
// sound alike, the one spelled as spoken is listed first. A full name settles it, so "Pat O’Brien"
// passes over the Homes business, while "Pat" offers both. Two clients saved under one name can't
// be told apart and are both offered.
test.each([
  // Nobody can hear which of them is meant.
  ['Steven', 'Which client? Steven Kowalski steven@example.com Stephen Ross ross@example.com'],
  ['Stephen', 'Which client? Stephen Ross ross@example.com Steven Kowalski steven@example.com'],
  ['Jeff', 'Which client? Jeff Lee jeff@example.com Geoff Park geoff@example.com'],
  ['Steven Kowalski', ''],
  ['Rob Hall', ''],
  // A business may bear its owner's name.
  ['Pat O’Brien', ''],
  ['Pat', 'Which client? Pat O’Brien Homes homes@example.com Pat O’Brien pat@example.com'],
  // Saved twice
  ['Zed Tiling', 'Which client? Zed Tiling zed@example.com Zed Tiling office@example.com'],
  ['Michael', ''],
])('“%s” among clients whose names sound alike', async (customerName, card) => {
  const others = ['Geoff Park', 'Jeff Lee', 'Michelle Hall', 'Michael Wu', 'Pete Robb'];
  const client = (name: string, address = name.split(' ')[0]!.toLowerCase()) => ({
    id: name,
    name,
    email: `${address}@example.com`,
  });
  hold('custs', [
    ...CLIENTS,
    client('Stephen Ross', 'ross'),
    client('Pat O’Brien Homes', 'homes'),
    client('Pat O’Brien'),
    client('Zed Tiling'),
    client('Zed Tiling', 'office'),
    ...others.map((name) => client(name)),
  ]);
  await say({ customerName });
  // Only the number is checked: none while a card asks, one otherwise.
  expect(mailed()).toHaveLength(card ? 0 : 1);
  if (card) expect(shown()).toBe(card);
});

test.each([
  ['no, don’t send it', 'Left it. Nothing sent.', false],
  [
    '',
    'I did not catch that, so the email still waits. Tap send if Steven Kowalski is right.',
    true,
  ],
])('the answer “%s” sends nothing', async (answer, words, isLeftOpen) => {
  await say({ customerName: 'Stephen Kowalsky' }, 'email', [answer]);
  expect(lastWords()).toBe(words);
  expect(mailed()).toEqual([]);
  expect(voice).toMatchObject({ _voiceState: 'idle', _voiceConfirmBusy: false });
  // A no empties the pending e-mail; an unclear answer keeps it, and the tap below can still send
  // it.
  expect(voice._voiceFuzzyPending !== null).toBe(isLeftOpen);
  if (!isLeftOpen) return;
  tap('Send to Steven Kowalski');
  await vi.advanceTimersByTimeAsync(0);
  expect(mailed()).toEqual(['steven@example.com']);
});

// The log alone separates the two titles: delivery fails in both rows, but in the second it leaves
// an unsure entry behind.
test.each([
  [[], 'Email not sent'],
  [['unsure' as const], 'The email may not have arrived'],
])(
  'an e-mail that didn’t go out (%j) is never called sent, and keeps its words',
  async (log, title) => {
    vi.mocked(_cmpDeliver).mockImplementation(async ({ to }) => {
      const entry = {
        docId: '',
        docNumber: '',
        docType: '',
        jobId: '',
        cust: '',
        subject: '',
      } as const;
      // The entry bears the same address and words as the e-mail, which is how the failed sending
      // finds it.
      hold(
        'sentLog',
        log.map((status) => ({ ...entry, id: 's', to, body, status, at: DAY })),
      );
      return false;
    });
    await say({ customerName: 'Mary Walsh' });
    expect(shown()).toMatch(`${title} To Mary Walsh`);
    expect(shown()).toContain(body);
    // Reporting the failure adds no entry of its own to the log.
    expect(lists.sentLog).toHaveLength(log.length);
  },
);

test('whoever leaves before it has gone is told so, and can still write it', async () => {
  enter(['yes']);
  // Not awaited yet, so that the take can change while the e-mail is still being announced.
  const sending = _voiceSendEmail({ body, customerName: 'Mary Walsh' }, 'email Mary');
  nextTake();
  dropPending();
  await sending;
  expect(mailed()).toEqual([]);
  // The label in the middle is skipped; the third argument is what the button runs.
  const [message, , open] = vi.mocked(toastAction).mock.calls[0]!;
  expect(message).toBe('The email to Mary Walsh was not sent.');
  open();
  // The subject comes from the words, less the final full stop. Job and document are undefined, as
  // Mary was found among the clients and not through a job.
  expect(openCompose).toHaveBeenCalledWith(
    'mary@example.com',
    'The tiles are in',
    undefined,
    undefined,
  );
});
