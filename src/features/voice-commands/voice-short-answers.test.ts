/*
 * Plays whole spoken exchanges against the real voice commands, with a scripted recogniser, a fake
 * clock and mocked delivery. QUESTIONS sets up the records and starts a command, untilItListens
 * moves the clock until it records, say feeds in the answer, and outcome sums up what the lists
 * and the session then hold. FLOWS gives the expected results for each question, and one shared
 * set of tests runs over them. The tables and single tests after that cover longer phrases,
 * records that change while a card waits, failed sends and taps.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { spaced } from '#core/text';
import type { Customer, Doc, Job, JobStatus } from '#core/types';
import { hold, lists } from '#data/lists';
import { emailWithPDF } from '#features/documents/send-document';
import { _cmpDeliver } from '#features/inbox/message-delivery';
import { voice } from '#features/voice/voice-session';
import { type ScriptedRecogniser, scriptedRecogniser } from '#platform/recogniser-for-tests';
import { _voiceCreateDoc } from './voice-create-doc';
import { _voiceCreateJob } from './voice-create-job';
import { _voiceSendEmail } from './voice-email';
import { _voiceInvoiceDay } from './voice-invoice-day';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { _voiceMarkDone } from './voice-mark-done';
import { _voiceRecordPayment } from './voice-payment';
import { _voiceReschedule } from './voice-reschedule';
import { _voiceSendDoc } from './voice-send-doc';
import { allWords, enter, lastWords, shown, tap } from './voice-stage-for-tests';

/** What short answers do when they come as people say them: word by word, with second thoughts. */

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
// The stage is imported inside the factory because vi.mock is moved above the file's imports,
// where an imported name wouldn't be ready yet.
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);
vi.mock('#features/documents/send-document', () => ({ emailWithPDF: vi.fn(async () => true) }));
vi.mock('#features/inbox/message-delivery', async (original) => ({
  ...(await original<object>()),
  _cmpDeliver: vi.fn(),
}));

/**
 * The day on which the clock is set. outcome leaves this date out, so a job's date shows up there
 * when it has been moved.
 */
const DAY = '2026-12-23';
const MARY: Customer = { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com' };
const TOM: Customer = { id: 'c_tom', name: 'Tom Nguyen' };
/**
 * Has a customer's name but no customerId; the question that sends it adds the id, which leads to
 * the address on file.
 */
const OWING: Doc = {
  id: 'd',
  number: 'INV-007',
  type: 'invoice',
  status: 'sent',
  customerName: 'Mary Walsh',
  items: [{ desc: 'Roof', qty: '1', price: '450' }],
};
const GUTTER = { customerName: 'Mary Walsh', lineItems: [{ desc: 'Gutter', qty: 1, price: 60 }] };

/**
 * The id is the same each time, as a test holds one job at a time. Whether the customer has an
 * address decides if an invoice can be sent: Mary has one, Tom has none.
 */
function job(customerId: string, status: JobStatus): Job {
  return { id: 'j', status, date: DAY, time: '08:00', type: 'Tap', customerId, price: 100 };
}

let recogniser: ScriptedRecogniser;

beforeEach(() => {
  // Forgets the calls, which outcome counts, but leaves the mocked answers, so emailWithPDF goes
  // on resolving to true.
  vi.clearAllMocks();
  // This moment is 06:00 UTC on the same date, so the day is the same in both zones. The job at
  // 08:00 is already behind by local time.
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  vi.mocked(_cmpDeliver).mockResolvedValue(true);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  recogniser = scriptedRecogniser();
  // The recogniser is offered as a plugin of a phone, so the commands listen to it instead of a
  // real microphone.
  vi.stubGlobal('phoneBridge', {
    getPlatform: () => 'ios',
    Plugins: { SpeechRecognition: recogniser },
  });
  hold('custs', [MARY, TOM]);
  // The lists outlive a test, so what an earlier one has saved must go; otherwise it would show in
  // outcome and shift numbers such as INV-001.
  for (const name of ['docs', 'jobs', 'kms', 'sentLog'] as const) hold(name, []);
  enter([]);
});

afterEach(() => {
  enter();
  vi.unstubAllGlobals();
});

/** Asks the question, up to where it listens. */
const QUESTIONS = {
  // The command's promise isn't awaited here: the caller moves the fake clock with untilItListens
  // until the question is listening.
  payment() {
    hold('docs', [OWING]);
    void _voiceRecordPayment({ customerName: 'Mary' }, 'Mary paid');
  },
  move() {
    hold('jobs', [job(MARY.id, 'confirmed')]);
    void _voiceReschedule({ newDate: 'tomorrow' }, 'move Mary to tomorrow');
  },
  'job that is done'() {
    hold('jobs', [job(MARY.id, 'confirmed')]);
    void _voiceMarkDone({}, 'the tap is done');
  },
  'invoice on file'() {
    hold('docs', [{ ...OWING, customerId: MARY.id }]);
    void _voiceSendDoc({ customerName: 'Mary' }, 'send Mary her invoice');
  },
  'mail to a guessed name': () =>
    void _voiceSendEmail({ customerName: 'Marie Walch', body: 'On Friday' }, 'email Marie'),
  'job with other slots': () => void _voiceCreateJob({ jobType: 'Tap' }, 'book a tap'),
  'quote for later': () => void _voiceCreateDoc('quote', GUTTER, 'quote Mary, don’t send it yet'),
  'quote without an address': () =>
    void _voiceCreateDoc('quote', { ...GUTTER, customerName: 'Tom Nguyen' }, 'quote Tom, send it'),
  'quote to be sent': () => void _voiceCreateDoc('quote', GUTTER, 'quote Mary and send it'),
  'invoice of a job'() {
    hold('jobs', [job(MARY.id, 'done')]);
    void _voiceInvoiceJob({ customerName: 'Mary' }, 'invoice Mary');
  },
  'invoice of work ahead'() {
    hold('jobs', [job(MARY.id, 'confirmed')]);
    void _voiceInvoiceJob({ customerName: 'Mary' }, 'invoice Mary');
  },
  'day without addresses'() {
    // Tom has no address, so these invoices can be saved but not sent, and a plain yes is enough
    // for that.
    hold('jobs', [job(TOM.id, 'done')]);
    void _voiceInvoiceDay({}, 'invoice the lot');
  },
  'day to be sent'() {
    hold('jobs', [job(MARY.id, 'done')]);
    void _voiceInvoiceDay({ sendIt: true }, 'invoice the lot and send them');
  },
  'day with open work'() {
    hold('jobs', [job(TOM.id, 'confirmed')]);
    void _voiceInvoiceDay({}, 'invoice the lot');
  },
  // Goes through a first question to reach a second: the yes marks the open work done, and the
  // caller then waits for the question about invoicing.
  async 'day of work ahead'() {
    QUESTIONS['day with open work']();
    await untilItListens();
    await say('yes');
  },
  // The same path with a customer who has an address and a wish to send, so the second question
  // asks for the two words.
  async 'day of work ahead, to be sent'() {
    hold('jobs', [job(MARY.id, 'confirmed')]);
    void _voiceInvoiceDay({ sendIt: true }, 'invoice the lot and send them');
    await untilItListens();
    await say('yes');
  },
  // Marking the job done leads to an offer to invoice it, and that offer is the question under
  // test.
  async 'invoice of a job just done'() {
    QUESTIONS['job that is done']();
    await untilItListens();
    await say('yes');
  },
};

/**
 * Steps of 100 ms, at most 100 of them, so it gives up after 10 seconds of fake time. It doesn't
 * throw then; the checks that follow would have to notice.
 */
async function untilItListens(): Promise<void> {
  for (let waited = 0; !recogniser.isRecording && waited < 100; waited++) {
    await vi.advanceTimersByTimeAsync(100);
  }
}

/** Each text half a second after the one before; the recogniser repeats what it has already heard. */
async function say(...texts: string[]): Promise<void> {
  let heard = '';
  for (const text of texts) {
    heard = spaced(heard, text);
    recogniser.hear(heard);
    await vi.advanceTimersByTimeAsync(500);
  }
  // With the 500 ms of the last round this makes 999 ms of silence, so an answer has to be acted
  // on in less than a second.
  await vi.advanceTimersByTimeAsync(499);
}

/** What there is now, and whether a card still waits for its answer. */
function outcome(): string {
  const { _voicePendingJob, _voiceBatch, _voiceMarkDoneInv } = voice;
  // A question can be waiting in any of these three fields, and one that is set is enough for
  // 'waits'.
  const isWaiting = _voicePendingJob || _voiceBatch || _voiceMarkDoneInv;
  const mails =
    vi.mocked(emailWithPDF).mock.calls.length + vi.mocked(_cmpDeliver).mock.calls.length;
  // The calls are counted, not their results, so a send that failed would still read 'mailed'.
  return [
    ...lists.docs.map(({ number, status }) => `${number} ${status}`),
    ...lists.jobs.map(({ status, date }) =>
      spaced('job', status, date !== DAY && status !== 'pending' && date),
    ),
    mails > 0 && 'mailed',
    isWaiting && 'waits',
  ]
    .filter(Boolean)
    .join(', ');
}

/** What a question leads to. */
interface Flow {
  /** Null where only the two words do what is asked for. */
  yes: string | null;
  /**
   * What outcome gives after a no; empty where nothing is kept. It can be a saved draft, as a no
   * to sending doesn't always throw the work away.
   */
  no: string;
  /** What is said to a no. */
  left: string;
  /** How it's put again. */
  again: string;
  /** What is said when the time is up. */
  waiting: string;
}

/**
 * Shared by the questions where a yes saves or changes something without sending it.
 */
const AS_IT_IS = 'Say yes to save it as it is, or no.';

/**
 * The mapped type asks for an entry for each question, so a new one in QUESTIONS won't compile
 * without its flow. TOKEN stands for the two words, which are filled in when the texts are
 * compared.
 */
const FLOWS: { [question in keyof typeof QUESTIONS]: Flow } = {
  payment: {
    yes: 'INV-007 paid',
    no: 'INV-007 sent',
    left: 'Left it. Nothing changed.',
    again: AS_IT_IS,
    waiting: 'The payment still waits.',
  },
  move: {
    yes: 'job confirmed 2026-12-24',
    no: 'job confirmed',
    left: 'Left it. Nothing changed.',
    again: AS_IT_IS,
    waiting: 'The move still waits.',
  },
  'mail to a guessed name': {
    yes: 'mailed',
    no: '',
    left: 'Left it. Nothing sent.',
    again: 'Say yes to send it as it is, or no.',
    waiting: 'the email still waits',
  },
  'job that is done': {
    yes: 'job done, waits',
    no: 'job confirmed',
    left: 'Left it. Nothing changed.',
    again: 'Say yes to mark it done as it is, or no.',
    waiting: 'The job for Mary Walsh still waits.',
  },
  'invoice on file': {
    yes: null,
    no: 'INV-007 sent',
    left: 'Left it. Nothing changed.',
    again: 'Say TOKEN to send it as it is.',
    waiting: 'The invoice for Mary Walsh still waits.',
  },
  'job with other slots': {
    yes: 'job pending',
    no: '',
    left: 'Discarded.',
    again: AS_IT_IS,
    waiting: 'The job still waits.',
  },
  'quote for later': {
    yes: null,
    no: 'QT-001 draft',
    left: 'Saved as a draft.',
    again: 'Say save for a draft, or TOKEN to send it as it is.',
    waiting: 'The quote for Mary Walsh still waits.',
  },
  'quote without an address': {
    yes: 'QT-001 draft',
    no: '',
    left: 'Discarded.',
    again: AS_IT_IS,
    waiting: 'The quote for Tom Nguyen still waits.',
  },
  'quote to be sent': {
    yes: null,
    no: 'QT-001 draft',
    left: 'Saved as a draft.',
    again: 'Say TOKEN to send it as it is.',
    waiting: 'The quote for Mary Walsh still waits.',
  },
  'invoice of a job': {
    yes: null,
    no: 'INV-001 draft, job invoiced',
    left: 'Saved as a draft.',
    again: 'Say save for a draft, or TOKEN to send it as it is.',
    waiting: 'The invoice for Mary Walsh still waits.',
  },
  // Even a draft would mark it done.
  'invoice of work ahead': {
    yes: null,
    no: 'job confirmed',
    left: 'Discarded.',
    again: 'Say save for a draft, or TOKEN to send it as it is.',
    waiting: 'The invoice for Mary Walsh still waits.',
  },
  'day without addresses': {
    yes: 'INV-001 draft, job invoiced',
    no: 'job done',
    left: 'Cancelled. Nothing invoiced.',
    again: 'Nothing sent yet — say yes to save it as draft.',
    waiting: '1 invoice still to be saved.',
  },
  'day to be sent': {
    yes: null,
    no: 'INV-001 draft, job invoiced',
    left: '1 invoice saved as draft.',
    again: 'Say TOKEN to send it, or save them as drafts.',
    waiting: '1 invoice still to be saved.',
  },
  'day with open work': {
    yes: 'job confirmed, waits',
    no: 'job confirmed',
    left: 'No worries — left those open, nothing invoiced.',
    again: 'Say yes to mark done what is open, or no.',
    waiting: 'left those open, nothing invoiced',
  },
  'day of work ahead': {
    yes: 'INV-001 draft, job invoiced',
    no: 'job confirmed',
    left: 'Cancelled. Nothing invoiced.',
    again: 'Nothing sent yet — say yes to save it as draft.',
    waiting: '1 invoice still to be saved.',
  },
  // Whoever has said that it's done may not want to send anything yet.
  'day of work ahead, to be sent': {
    yes: null,
    no: 'INV-001 draft, job invoiced',
    left: '1 invoice saved as draft.',
    again: 'Say TOKEN to send it, or save them as drafts.',
    waiting: '1 invoice still to be saved.',
  },
  'invoice of a job just done': {
    yes: null,
    no: 'INV-001 draft, job invoiced',
    left: 'Saved as a draft.',
    again: 'Say TOKEN to send it as it is, or save it as a draft.',
    waiting: 'The invoice still waits.',
  },
};

describe.each(Object.entries(FLOWS))('%s', (question, { yes, no, left, again, waiting }) => {
  let before: string;
  let asked: number;

  // Runs after the setup for the whole file. Both values are taken once the question is listening,
  // so since leaves out the question itself and before shows the state that an unclear answer must
  // not change.
  beforeEach(async () => {
    await QUESTIONS[question as keyof typeof QUESTIONS]();
    await untilItListens();
    before = outcome();
    asked = allWords().length;
  });

  /** What has been said since the question. */
  const since = () => allWords().slice(asked).join(' ');

  // The token is read when the check runs, so it's the one in force after the question has been
  // put again. Questions without a token have no TOKEN in their text, and the empty words then
  // change nothing.
  const expectAskedAgain = () => {
    const { a, b } = voice._voiceToken ?? { a: '', b: '' };
    expect([outcome(), since()]).toEqual([before, again.replace('TOKEN', `${a} ${b}`)]);
  };

  // 'No worries' begins with a no but means yes, so the first word alone must not decide. Where
  // yes is null, neither answer may send anything and the question is put again.
  test.each([[['yes']], [['no', 'worries']]])('a yes: %j', async (texts) => {
    await say(...texts);
    if (yes === null) expectAskedAgain();
    else expect(outcome()).toBe(yes);
  });

  // 'Yeah, nah' is the opposite case: it begins with a yes and counts as a no.
  test.each([[['no']], [['yeah', 'nah']]])('a no: %j', async (texts) => {
    await say(...texts);
    expect([outcome(), since()]).toEqual([no, left]);
  });

  // 'Yeah, Thursday' may be a wish for a change, so nothing is done and the question comes again.
  // The same goes for a no with more to it: the card stays as it was.
  test('a yes with more is no yes', async () => {
    await say('yeah,', 'Thursday');
    expectAskedAgain();
    await untilItListens();
    await say('no,', 'not that one');
    expect(outcome()).toBe(before);
  });

  // Talk that isn't an answer, or none at all, must neither settle the question nor end the
  // listening. After 13 more seconds the command says what is still waiting, and the records are
  // as before.
  test.each(['turn right', 'book Dave in for Friday', ''])(
    'nobody answers: “%s”',
    async (noise) => {
      await say(noise);
      expect(since()).toBe('');
      expect(recogniser.isRecording).toBe(true);
      await vi.advanceTimersByTimeAsync(13_000);
      expect(since()).toContain(waiting);
      expect(outcome()).toBe(before);
    },
  );
});

// Each row gives a question, the pieces of the answer and the outcome. Pieces that reverse one
// another matter here: 'save' followed by 'and send' does neither, while 'don’t' followed by 'send
// it' keeps the draft. 'Not yet' saves a draft for a job that is done, but for work ahead it saves
// nothing, since a draft would turn the job to invoiced.
test.each<[keyof typeof QUESTIONS, string[], string]>([
  ['payment', ['yep', 'hang on'], 'INV-007 sent'],
  ['payment', ['yeah, but', 'only a grand'], 'INV-007 sent'],
  ['mail to a guessed name', ['send it'], 'mailed'],
  ['mail to a guessed name', ['send it', 'to another client'], ''],
  ['job with other slots', ['no', 'find another'], 'waits'],
  ['quote for later', ['save', 'as draft'], 'QT-001 draft'],
  ['quote for later', ['save', 'and send'], 'waits'],
  ['quote for later', ['don’t', 'save it'], ''],
  ['quote for later', ['don’t', 'send it'], 'QT-001 draft'],
  ['quote for later', ['scrap', 'the draft'], ''],
  ['quote without an address', ['no,', 'save it', 'as a draft'], 'QT-001 draft'],
  ['quote without an address', ['don’t', 'send it'], 'waits'],
  ['quote without an address', ['don’t', 'discard it'], 'waits'],
  ['quote to be sent', ['save', 'as draft'], 'QT-001 draft'],
  ['quote to be sent', ['cancel'], ''],
  ['invoice on file', ['save it'], 'INV-007 sent, waits'],
  ['day without addresses', ['leave it'], 'job done, waits'],
  ['day to be sent', ['don’t', 'save it'], 'job done'],
  ['invoice of a job just done', ['no', 'invoice'], 'job done'],
  ['invoice of a job', ['not yet'], 'INV-001 draft, job invoiced'],
  ['invoice of work ahead', ['not yet'], 'job confirmed'],
  ['invoice of work ahead', ['no,', 'make it 300'], 'job confirmed, waits'],
  ['invoice of work ahead', ['not yet,', 'tomorrow'], 'job confirmed, waits'],
  ['invoice of work ahead', ['no,', 'save it'], 'INV-001 draft, job invoiced'],
  ['day of work ahead', ['not yet'], 'job confirmed, waits'],
  ['day of work ahead, to be sent', ['not yet'], 'INV-001 draft, job invoiced'],
  ['job that is done', ['not yet'], 'job confirmed'],
])('%s, answered with %j: %s', async (question, texts, expected) => {
  // Awaited because some questions first answer an earlier one; for the others this changes
  // nothing.
  await QUESTIONS[question]();
  await untilItListens();
  await say(...texts);
  expect(outcome()).toBe(expected);
});

/**
 * Questions whose invoice is made from a job, so a change to that job can make the card out of
 * date.
 */
const OF_A_JOB = ['invoice of a job', 'day to be sent', 'invoice of a job just done'] as const;

/** The two words that send it. */
async function sayToken(): Promise<void> {
  // Reads the token anew at each call, so a question that has been put again gets the words that
  // belong to it.
  await say(`${voice._voiceToken?.a} ${voice._voiceToken?.b}`);
}

test.each(OF_A_JOB)('%s, whose price changes meanwhile, is asked about anew', async (question) => {
  await QUESTIONS[question]();
  await untilItListens();
  // The card was shown with a price of 100. The first token must therefore send nothing, and the
  // card has to come back with $150.00; only the token said after that creates and mails the
  // invoice.
  hold('jobs', [{ ...lists.jobs[0]!, price: 150 }]);
  await sayToken();
  expect(outcome()).toBe('job done, waits');
  expect(shown()).toContain('$150.00');
  await untilItListens();
  await sayToken();
  expect(outcome()).toBe('INV-001 draft, job invoiced, mailed');
  expect(lists.docs).toMatchObject([{ items: [{ price: 150 }] }]);
});

test.each([...OF_A_JOB, 'quote to be sent'] as const)(
  '%s: that it hasn’t left is shown and said',
  async (question) => {
    // Only the first send fails. The document is saved by then, so the card has to offer a way to
    // open it.
    vi.mocked(emailWithPDF).mockResolvedValueOnce(false);
    await QUESTIONS[question]();
    await untilItListens();
    await sayToken();
    expect(shown('voice-status')).toBe('Not sent');
    expect(lastWords()).toBe('Not sent.');
    expect(shown()).toContain(`Open ${lists.docs[0]?.number}`);
  },
);

test('an invoice of which nobody knows whether it has arrived isn’t called unsent', async () => {
  // The log entry is written inside the mocked send, as the document's id isn't known before. Both
  // this and a plain failure return false, so the 'unsure' entry is what tells them apart.
  vi.mocked(emailWithPDF).mockImplementationOnce(async (docId) => {
    const texts = { docNumber: '', jobId: '', cust: '', to: '', subject: '', body: '', at: '' };
    hold('sentLog', [{ ...texts, id: 's', docId, docType: 'invoice', status: 'unsure' }]);
    return false;
  });
  QUESTIONS['invoice of a job']();
  await untilItListens();
  await sayToken();
  expect(shown('voice-status')).toBe('It may not have arrived');
  expect(lastWords()).toBe('It may not have arrived.');
});

test('a payment isn’t recorded on an invoice that is voided meanwhile', async () => {
  QUESTIONS.payment();
  await untilItListens();
  // Voided between the question and the yes, so the invoice has to be looked at again when the
  // answer comes.
  hold('docs', [{ ...OWING, status: 'void' }]);
  await say('yes');
  expect(outcome()).toBe('INV-007 void');
  expect(shown('voice-status')).toBe('Nothing is owing on INV-007 any more');
});

test('what is about to be sent can be kept by a tap', async () => {
  QUESTIONS['quote to be sent']();
  await untilItListens();
  tap('Save as draft');
  // The clock isn't moved after the tap, so the draft must be there as soon as the tap has been
  // handled.
  expect(outcome()).toBe('QT-001 draft');
});

test('the first word is shown at once, and a tap still wins', async () => {
  QUESTIONS.payment();
  await untilItListens();
  // Calls the recogniser directly, since say would move the clock before the status can be
  // checked.
  recogniser.hear('yeah');
  expect(shown('voice-status')).toBe('Heard “yeah”…');
  await vi.advanceTimersByTimeAsync(600);
  // The tap comes 600 ms after 'yeah', before the answer has been acted on. The further second
  // shows that the word heard earlier doesn't record the payment after all.
  tap('Cancel');
  await vi.advanceTimersByTimeAsync(1000);
  expect(outcome()).toBe('INV-007 sent');
  expect(shown('voice-status')).toBe('Cancelled — nothing changed');
});
