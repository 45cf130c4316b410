import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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
import { enter, lastWords, shown, tap } from './voice-stage-for-tests';

/** What short answers do when they come as people say them: word by word, with second thoughts. */

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
vi.mock(
  '#features/voice/voice-speech',
  async () => (await import('./voice-stage-for-tests')).speechModule,
);
vi.mock('#features/documents/send-document', () => ({ emailWithPDF: vi.fn(async () => true) }));
vi.mock('#features/inbox/message-delivery', async (original) => ({
  ...(await original<object>()),
  _cmpDeliver: vi.fn(),
}));

const DAY = '2026-12-23';
const MARY: Customer = { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com' };
const TOM: Customer = { id: 'c_tom', name: 'Tom Nguyen' };
const OWING: Doc = {
  id: 'd',
  number: 'INV-007',
  type: 'invoice',
  status: 'sent',
  customerName: 'Mary Walsh',
  items: [{ desc: 'Roof', qty: '1', price: '450' }],
};
const GUTTER = { customerName: 'Mary Walsh', lineItems: [{ desc: 'Gutter', qty: 1, price: 60 }] };

function job(customerId: string, status: JobStatus): Job {
  return { id: 'j', status, date: DAY, time: '08:00', type: 'Tap', customerId, price: 100 };
}

let recogniser: ScriptedRecogniser;

beforeEach(() => {
  vi.clearAllMocks();
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  vi.mocked(_cmpDeliver).mockResolvedValue(true);
  vi.spyOn(console, 'log').mockImplementation(() => {});
  recogniser = scriptedRecogniser();
  vi.stubGlobal('phoneBridge', {
    getPlatform: () => 'ios',
    Plugins: { SpeechRecognition: recogniser },
  });
  hold('custs', [MARY, TOM]);
  for (const name of ['docs', 'jobs', 'kms', 'sentLog'] as const) hold(name, []);
  enter([]);
});

afterEach(() => {
  enter();
  vi.unstubAllGlobals();
});

/** Asks the question, up to where it listens. */
const QUESTIONS = {
  payment() {
    hold('docs', [OWING]);
    void _voiceRecordPayment({ customerName: 'Mary' }, 'Mary paid');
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
  'day without addresses'() {
    hold('jobs', [job(TOM.id, 'done')]);
    void _voiceInvoiceDay({}, 'invoice the lot');
  },
  'day to be sent'() {
    hold('jobs', [job(MARY.id, 'done')]);
    void _voiceInvoiceDay({ sendIt: true }, 'invoice the lot and send them');
  },
  async 'invoice of a job just done'() {
    hold('jobs', [job(MARY.id, 'confirmed')]);
    void _voiceMarkDone({}, 'the tap is done');
    await untilItListens();
    await say('yes');
  },
};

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
  await vi.advanceTimersByTimeAsync(499);
}

/** What there is now, and whether a card still waits for its answer. */
function outcome(): string {
  const { _voicePendingJob, _voiceBatch, _voiceMarkDoneInv } = voice;
  const isWaiting = _voicePendingJob || _voiceBatch || _voiceMarkDoneInv;
  const mails =
    vi.mocked(emailWithPDF).mock.calls.length + vi.mocked(_cmpDeliver).mock.calls.length;
  return [
    ...lists.docs.map(({ number, status }) => `${number} ${status}`),
    ...lists.jobs.map(({ status }) => `job ${status}`),
    mails > 0 && 'mailed',
    isWaiting && 'waits',
  ]
    .filter(Boolean)
    .join(', ');
}

test.each<[keyof typeof QUESTIONS, string[], string]>([
  ['payment', ['yes'], 'INV-007 paid'],
  ['payment', ['yeah', 'nah'], 'INV-007 sent'],
  ['payment', ['yep', 'nope,', 'hang on'], 'INV-007 sent'],
  ['payment', ['nah', 'yeah'], 'INV-007 sent'],
  ['payment', ['yep', 'hang on'], 'INV-007 sent'],
  ['mail to a guessed name', ['yes'], 'mailed'],
  ['mail to a guessed name', ['yeah', 'nah'], ''],
  ['mail to a guessed name', ['send it', 'to another client'], ''],
  ['job with other slots', ['yes'], 'job pending'],
  ['job with other slots', ['yeah', 'nah'], ''],
  ['job with other slots', ['yeah', 'wait'], 'waits'],
  ['job with other slots', ['no', 'find another'], 'waits'],
  ['quote for later', ['save', 'as draft'], 'QT-001 draft'],
  ['quote for later', ['don’t', 'save it'], ''],
  ['quote for later', ['don’t', 'send it'], 'waits'],
  ['quote for later', ['save', 'and send'], 'waits'],
  ['quote for later', ['no,', 'save it', 'as a draft'], 'QT-001 draft'],
  ['quote for later', ['no,', 'leave it'], ''],
  ['quote for later', ['no,', 'don’t', 'send it'], 'waits'],
  ['quote for later', ['scrap', 'the draft'], ''],
  ['quote without an address', ['yes'], 'QT-001 draft'],
  ['quote without an address', ['no'], ''],
  ['quote without an address', ['yes', 'wait'], 'waits'],
  ['quote without an address', ['save it', 'hold on'], 'waits'],
  ['quote without an address', ['no,', 'save it', 'as a draft'], 'QT-001 draft'],
  ['quote without an address', ['don’t', 'send it'], 'waits'],
  ['quote without an address', ['don’t', 'discard it'], 'waits'],
  ['quote to be sent', ['save', 'as draft'], 'QT-001 draft'],
  ['quote to be sent', ['no,', 'save it', 'as a draft'], 'QT-001 draft'],
  ['quote to be sent', ['save', 'and send'], 'waits'],
  ['quote to be sent', ['don’t', 'send it'], 'waits'],
  ['quote to be sent', ['yes'], 'waits'],
  ['day without addresses', ['yes'], 'INV-001 draft, job invoiced'],
  ['day without addresses', ['yeah', 'nah'], 'job done'],
  ['day without addresses', ['yeah', 'hang on'], 'job done, waits'],
  ['day without addresses', ['save', 'as draft'], 'INV-001 draft, job invoiced'],
  ['day without addresses', ['don’t', 'save it'], 'job done'],
  ['day without addresses', ['don’t', 'send it'], 'job done, waits'],
  ['day without addresses', ['no,', 'save it', 'as a draft'], 'INV-001 draft, job invoiced'],
  ['day without addresses', ['leave it'], 'job done, waits'],
  ['day to be sent', ['save', 'as draft'], 'INV-001 draft, job invoiced'],
  ['day to be sent', ['don’t', 'save it'], 'job done'],
  ['day to be sent', ['don’t', 'send it'], 'job done, waits'],
  ['invoice of a job just done', ['save it'], 'INV-001 draft, job invoiced'],
  ['invoice of a job just done', ['don’t', 'save it'], 'job done'],
  ['invoice of a job just done', ['don’t', 'send it'], 'INV-001 draft, job invoiced'],
  ['invoice of a job just done', ['no', 'invoice'], 'job done'],
  ['invoice of a job just done', ['scrap', 'the draft'], 'job done'],
  ['invoice of a job just done', ['yes'], 'job done, waits'],
])('%s, answered with %j: %s', async (question, texts, expected) => {
  await QUESTIONS[question]();
  await untilItListens();
  await say(...texts);
  expect(outcome()).toBe(expected);
});

const OF_A_JOB = ['invoice of a job', 'day to be sent', 'invoice of a job just done'] as const;

/** The two words that send it. */
async function sayToken(): Promise<void> {
  await say(`${voice._voiceToken?.a} ${voice._voiceToken?.b}`);
}

test.each(OF_A_JOB)('%s, whose price changes meanwhile, is asked about anew', async (question) => {
  await QUESTIONS[question]();
  await untilItListens();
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
    vi.mocked(emailWithPDF).mockResolvedValueOnce(false);
    await QUESTIONS[question]();
    await untilItListens();
    await sayToken();
    expect(shown('voice-status')).toBe('Not sent');
    expect(lastWords()).toBe('Not sent.');
    expect(shown()).toContain(`Open ${lists.docs[0]?.number}`);
  },
);

test('a payment isn’t recorded on an invoice that is voided meanwhile', async () => {
  QUESTIONS.payment();
  await untilItListens();
  hold('docs', [{ ...OWING, status: 'void' }]);
  await say('yes');
  expect(outcome()).toBe('INV-007 void');
  expect(shown('voice-status')).toBe('Nothing is owing on INV-007 any more');
});

test('what is about to be sent can be kept by a tap', async () => {
  QUESTIONS['quote to be sent']();
  await untilItListens();
  tap('Save as draft');
  expect(outcome()).toBe('QT-001 draft');
});

test('the first word is shown at once, and a tap still wins', async () => {
  QUESTIONS.payment();
  await untilItListens();
  recogniser.hear('yeah');
  expect(shown('voice-status')).toBe('Heard “yeah”…');
  await vi.advanceTimersByTimeAsync(600);
  tap('Cancel');
  await vi.advanceTimersByTimeAsync(1000);
  expect(outcome()).toBe('INV-007 sent');
  expect(shown('voice-status')).toBe('Cancelled — nothing changed');
});
