/*
 * Plays whole voice dialogues about invoicing and checks what they leave behind: stored invoices,
 * job statuses, mails, and the words spoken and shown. Paint, speech, recogniser and listening are
 * replaced by a shared stage, and mailing by a mock. A test puts its jobs in the lists, queues the
 * answers with `enter`, starts a dialogue and lets fake time pass with `run`, then may tap buttons
 * on the card. The jobs aren't reset between tests, so each one sets its own.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Customer, Doc, Job, LineItem } from '#core/types';
import { hold, lists } from '#data/lists';
import { change, put } from '#data/records';
import { emailWithPDF } from '#features/documents/send-document';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { askAgain } from './voice-ask-again';
import { _voiceInvoiceDay } from './voice-invoice-day';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { _voiceMarkDone } from './voice-mark-done';
import { allWords, enter, lastWords, shown, tap } from './voice-stage-for-tests';

// Vitest lifts `vi.mock` above the imports, so the stage is imported inside the factory. The
// original is spread first: the stage replaces what it defines, and the other exports remain.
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
// Always resolves to true, so a test sees which documents were to be mailed without making a PDF
// or sending anything.
vi.mock('#features/documents/send-document', () => ({ emailWithPDF: vi.fn(async () => true) }));

const DAY = '2026-12-23';
const MARY: Customer = { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com' };
const TOM: Customer = { id: 'c_tom', name: 'Tom Nguyen' };
/**
 * An empty price marks the line as unpriced, unlike a price of 0, which is a real amount.
 */
const CREW_LINE: LineItem = { desc: 'Skip', qty: '1', price: '', _crew: 'e1' };

/**
 * A finished job for Mary at $100, which can be billed and mailed as it is; a test overrides only
 * what its case is about.
 */
function job(id: string, fields: Partial<Job> = {}): Job {
  return {
    id,
    status: 'done',
    date: DAY,
    time: '08:00',
    type: 'Gutter clean',
    customerId: MARY.id,
    price: 100,
    ...fields,
  };
}

beforeEach(() => {
  vi.clearAllMocks();
  // 16:00 at +10:00 is 06:00 UTC, so it's 23 December by both clocks and "today" matches `DAY`.
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  hold('custs', [MARY, TOM]);
  hold('docs', []);
  hold('kms', []);
});

async function run(dialogue?: void | Promise<void>): Promise<void> {
  // Time is moved on before the dialogue is awaited: one that waits for a fake timer would
  // otherwise never finish.
  await vi.advanceTimersByTimeAsync(1000);
  await dialogue;
}

function invoices(): string[] {
  return lists.docs.map(({ number, jobId }) => `${number} ${jobId}`);
}

function statuses(): (string | undefined)[] {
  return lists.jobs.map(({ status }) => status);
}

/**
 * The first argument of each call, the document's id, in the order of the calls.
 */
const sent = () => vi.mocked(emailWithPDF).mock.calls.map(([id]) => id);

// Each row changes one thing that must keep the job out of its day's batch. In the last one even a
// void invoice does.
test.each<[string, Partial<Job>, Doc[]?]>([
  ['marked invoiced by hand', { status: 'invoiced' }],
  ['marked paid by hand', { status: 'paid' }],
  ['cancelled', { status: 'cancelled' }],
  ['open-ended', { ongoing: true }],
  ['for nobody', { customerId: null, customerName: ' ' }],
  ['free', { price: 0 }],
  ['on another day', { date: '2026-12-22' }],
  ['invoiced', {}, [{ id: 'd', number: 'INV-1', type: 'invoice', status: 'void', jobId: 'j' }]],
])('a job that is %s is not billed with its day', async (_, fields, docs = []) => {
  hold('jobs', [job('j', fields)]);
  hold('docs', docs);
  // There should be no question to answer. The yeses are there to carry the dialogue on if the job
  // slipped through, and the unchanged documents then show that it didn't.
  enter(['yes', 'yes', 'yes']);
  await run(_voiceInvoiceDay({ dayContext: 'today' }, 'invoice the lot'));
  expect(lastWords()).toBe(
    'Nothing to invoice for that day — either already invoiced, or nothing billable.',
  );
  expect(lists.docs).toEqual(docs);
});

// The answers belong to three questions in turn: include open work, send, and confirm the batch.
// The last two columns are the invoices stored and those mailed; Tom has no address, so his b is
// stored but never mailed.
test.each<[string, string[], string[], string[]]>([
  // Open work is finished and invoiced only on a yes,
  ['yes, not sent', ['yes', 'no', 'yes'], ['INV-001 a', 'INV-002 b', 'INV-003 c'], []],
  ['silence about open work', ['', 'no', 'yes'], ['INV-001 a', 'INV-002 b'], []],
  // and a yes to sending is still no leave to send.
  ['sent', ['no', 'yes', 'TOKEN'], ['INV-001 a', 'INV-002 b'], ['INV-001 a']],
  ['kept after all', ['no', 'yes', 'save them'], ['INV-001 a', 'INV-002 b'], []],
  ['a plain yes', ['no', 'yes', 'yes'], [], []],
  ['dropped', ['no', 'no', 'no'], [], []],
])('a day’s invoices: %s', async (_, answers, saved, mailed) => {
  hold('jobs', [
    job('c', { status: 'confirmed', time: '07:00' }),
    job('a'),
    job('b', { customerId: TOM.id, time: '09:00', seriesId: 's', seriesFreq: '7' }),
  ]);
  enter(answers);
  await run(_voiceInvoiceDay({}, 'invoice the lot'));
  expect(invoices()).toEqual(saved);
  // The table names invoices by number and job, while mails are recorded by document id, so one is
  // translated into the other.
  const ids = lists.docs.filter(({ number, jobId }) => mailed.includes(`${number} ${jobId}`));
  expect(sent()).toEqual(ids.map(({ id }) => id));
  // The last character of "INV-001 a" is the job's id, which works because the ids here are single
  // letters.
  const billed = saved.map((invoice) => invoice.at(-1));
  // Leaves out the newly booked visit of the series, which has an id of its own.
  for (const { id, status } of lists.jobs.filter((one) => 'abc'.includes(one.id))) {
    expect(status === 'invoiced').toBe(billed.includes(id));
  }
  // The next visit of the series is booked with its invoice.
  expect(lists.jobs).toHaveLength(billed.includes('b') ? 4 : 3);
});

test('on a desktop one tap sends what can go, and names what stays', async () => {
  hold('jobs', [
    job('a'),
    job('b', { customerId: TOM.id }),
    job('c', { lineItems: [CREW_LINE] }),
    job('d', { status: 'confirmed' }),
  ]);
  // Without answers the stage can't hear, so questions are replaced by spoken notes and buttons.
  enter();
  await run(_voiceInvoiceDay({ sendIt: true }, 'invoice the lot and send them'));
  expect(allWords()[0]).toBe('One job isn’t marked done yet, so I’ve left it out.');
  // Three jobs at $100 each; the unpriced crew line adds nothing, and d is left out because it's
  // still open.
  expect(shown()).toMatch(/^3 invoices drafted — \$300.00/);
  expect(shown()).toContain('No email on file for Tom Nguyen — saved as a draft instead');
  expect(shown()).toContain('Crew-added line needs pricing for Mary Walsh');
  expect(shown('voice-status')).toBe('Tap Send or Save on the card');
  tap('Send');
  expect(sent()).toEqual([lists.docs.find(({ jobId }) => jobId === 'a')?.id]);
  // Moves no time, but lets the promises behind the tap settle, so that the closing words have
  // been spoken.
  await vi.advanceTimersByTimeAsync(0);
  expect(lastWords()).toBe('1 invoice sending, 3 saved.');
  expect(shown()).toContain('2 saved as draft');
  expect(statuses()).toEqual(['invoiced', 'invoiced', 'invoiced', 'confirmed']);
});

test('a waiting batch ends with the screen: a late word or tap creates nothing', async () => {
  hold('jobs', [job('a')]);
  // A no to sending, silence at the confirmation, and a yes that is still queued when the batch is
  // dropped.
  enter(['no', '', 'yes']);
  await run(_voiceInvoiceDay({}, 'invoice the lot'));
  expect(shown('voice-status')).toBe('Tap Save or say the word when ready');
  expect(voice).toMatchObject({ _voiceState: 'confirming', _voiceConfirmBusy: false });
  nextTake();
  dropPending();
  // Listening again could pick up the queued yes, and the old button is still there to tap; with
  // the batch gone, neither may store anything.
  await run(askAgain());
  tap('Save as draft');
  expect(toast).toHaveBeenLastCalledWith('Nothing waiting');
  expect(lists.docs).toEqual([]);
});

test('a tap on the mic listens again for a batch that waits', async () => {
  hold('jobs', [job('a')]);
  enter(['no', '', 'yes']);
  await run(_voiceInvoiceDay({}, 'invoice the lot'));
  // The same queue as in the test before, but nothing is dropped, so the third answer confirms the
  // batch.
  await run(askAgain());
  expect(invoices()).toEqual(['INV-001 a']);
});

test('what was billed on another device while the card waited is not billed twice', async () => {
  hold('jobs', [job('a'), job('b', { time: '09:00' })]);
  enter();
  await run(_voiceInvoiceDay({}, 'invoice the lot'));
  // Stands for an invoice that arrives from elsewhere after the card was drawn. Saving then makes
  // one for b only, with the next free number and a total of $100.
  put('docs', { id: 'd', number: 'INV-001', type: 'invoice', jobId: 'a', items: [] });
  tap('Save all as drafts');
  expect(invoices()).toEqual(['INV-001 a', 'INV-002 b']);
  expect(shown()).toContain('1 invoice saved ✓ Total $100.00');
});

test('a price that is corrected while a card waits is shown before anything is stored or sent', async () => {
  // The same correction is tried on the three ways to an invoice: a day's batch, a single job, and
  // the offer after marking a job done. The last has to start from a job that is still open.
  const dialogues = [
    async () => run(_voiceInvoiceDay({ sendIt: true }, 'invoice the lot and send them')),
    async () => run(_voiceInvoiceJob({ sendIt: true }, 'invoice it and send it')),
    async () => {
      await run(_voiceMarkDone({}, 'the job is done'));
      tap('Mark Done');
      await run();
    },
  ];
  for (const [place, dialogue] of dialogues.entries()) {
    hold('jobs', [job('a', { status: place === 2 ? 'confirmed' : 'done' })]);
    hold('docs', []);
    enter();
    await dialogue();
    change('jobs', 'a', { price: 400 });
    // The first tap was meant for $100, so it must store nothing and bring up a card with $400.
    // Only the second tap stores and sends.
    tap('Send');
    await run();
    expect(lists.docs).toEqual([]);
    expect(toast).toHaveBeenLastCalledWith('That work has just been changed — check it again');
    expect(shown()).toContain('$400.00');
    expect(lastWords()).toContain('400');
    tap('Send');
    expect(lists.docs).toMatchObject([{ items: [{ price: 400 }] }]);
    // The mocks are cleared before each test, not in each pass of this loop, so the mails add up
    // to 1, 2 and 3.
    expect(sent()).toHaveLength(place + 1);
    await run();
  }
});

// All four ask to send, but only the first may. The free job has a line priced at 0, so an invoice
// can be built; without any line it would lead to the editor.
test.each<[string, Partial<Job>, object, RegExp]>([
  ['sends', {}, { sendIt: true, canSend: false }, /Send Now/],
  ['no address', { customerId: TOM.id }, { sendIt: false, canSend: false }, /Save/],
  ['an unpriced line', { lineItems: [CREW_LINE] }, { sendIt: false, canSend: false }, /Save/],
  [
    'free',
    { price: 0, lineItems: [{ desc: 'Look', qty: '1', price: 0 }] },
    { sendIt: false },
    /Save/,
  ],
])('“invoice it and send it”: %s', async (_, fields, decision, button) => {
  hold('jobs', [job('a', fields)]);
  enter();
  await run(_voiceInvoiceJob({ sendIt: true }, 'invoice it and send it'));
  expect(voice._voicePendingMeta).toMatchObject({ jobId: 'a', markDone: false, ...decision });
  expect(shown()).toMatch(button);
  expect(lists.docs).toEqual([]);
});

test('a job without anything to bill leads to the editor; an invoiced one is not offered', async () => {
  hold('jobs', [job('a', { price: 0 })]);
  enter();
  await run(_voiceInvoiceJob({}, 'invoice it'));
  expect(shown()).toContain('has no price, lines, or approved quote to bill from');
  // The same job now has an invoice, so it's no longer found, although it still has nothing to
  // bill.
  hold('docs', [{ id: 'd', number: 'INV-1', type: 'invoice', jobId: 'a' }]);
  await run(_voiceInvoiceJob({}, 'invoice it'));
  expect(shown()).toContain('jobs already invoiced don’t count');
});

/** Marks the one job done by voice; what follows are the answers to its invoice's offer. */
async function finish(fields: Partial<Job>, answers: string[] | null): Promise<void> {
  hold('jobs', [job('a', { status: 'confirmed', ...fields })]);
  // The first yes marks the job done. Null is passed on as it is: the stage then can't hear, and
  // the job is marked with a tap instead.
  enter(answers && ['yes', ...answers]);
  await run(_voiceMarkDone({}, 'the job is done'));
  if (!answers) tap('Mark Done');
  await run();
}

// Both answers store the invoice and bill the job; a no only refuses the sending.
test.each<[string, string[], string, boolean, string | undefined]>([
  ['the two words', ['TOKEN'], 'Invoice sending.', true, 'invoiced'],
  ['a no', ['no'], 'Saved as a draft.', false, 'invoiced'],
])('an invoice offered for a job just done: %s', async (_, answers, words, isSent, status) => {
  await finish({}, answers);
  expect(lastWords()).toBe(words);
  expect(sent()).toHaveLength(Number(isSent));
  expect([...invoices(), ...statuses()]).toEqual(['INV-001 a', status]);
});

test('a plain yes, and silence, leave the offer for a tap', async () => {
  // The yes isn't the token, so it doesn't send, and after it the queue is empty, which counts as
  // silence.
  await finish({}, ['yes']);
  expect(lists.docs).toEqual([]);
  expect(shown('voice-status')).toBe('Tap Save or say the token when ready');
  tap('No invoice');
  // The list of invoices is empty, so only the job's status is left in the comparison.
  expect([...invoices(), ...statuses()]).toEqual(['done']);
});

test('an offer that can’t go by mail is saved, and never said to be sending', async () => {
  await finish({ customerId: TOM.id }, null);
  expect(lastWords()).toContain('Tap send on the card to invoice the client');
  tap('Send');
  expect(lastWords()).toBe('Saved as a draft.');
  expect(shown()).toContain('Invoice INV-001 saved ✓');

  // Emptied so that the second half starts again at INV-001.
  hold('docs', []);
  await finish({ lineItems: [CREW_LINE] }, ['TOKEN']);
  expect(shown()).toContain('still needs a price');
  // The stage throws when no such button is on the card, which shows that sending isn't offered.
  expect(() => tap('Send')).toThrow();
  tap('Save invoice as draft');
  expect(invoices()).toEqual(['INV-001 a']);
});

test('leaving the screen drops the offer; the job stays done', async () => {
  await finish({}, null);
  nextTake();
  dropPending();
  // A change to the job must not bring the dropped offer back, and the tap on the old card then
  // finds nothing to store.
  change('jobs', 'a', { notes: 'later' });
  tap('Send');
  expect([...invoices(), ...statuses()]).toEqual(['done']);
});
