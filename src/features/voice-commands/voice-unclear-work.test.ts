/*
 * Plays whole voice dialogues about work that may or may not have to be charged, and checks what
 * is shown, said, billed and stored. Each test holds its records in the lists, opens the stage
 * with `enter`, starts a command through `run` and answers by tapping buttons by their label. The
 * same deck job runs through most of them: it has a price of its own, a smaller approved quote and
 * an expense, of which only the quote is certain to be billed. The tests share the record lists,
 * so `beforeEach` puts the starting records back.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { find, put } from '#data/records';
import { _voiceCreateDoc } from './voice-create-doc';
import { _voiceInvoiceDay } from './voice-invoice-day';
import { _voiceInvoiceJob } from './voice-invoice-job';
import { _voiceMarkDone } from './voice-mark-done';
import { _voiceRoute } from './voice-router';
import { allWords, enter, shown, tap } from './voice-stage-for-tests';

// Vitest hoists `vi.mock` above the imports, so each factory has to import the stage itself. The
// painting module keeps its other exports, and only what the stage supplies is replaced.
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
// Answers true at once, so no dialogue here really sends an email.
vi.mock('#features/documents/send-document', () => ({ emailWithPDF: vi.fn(async () => true) }));

const DAY = '2026-12-23';
/** Booked at a price, with a small quote that came later: nobody has said whether that covers it. */
const DECK: Job = {
  id: 'deck',
  status: 'done',
  date: DAY,
  type: 'Deck',
  price: 1300,
  customerName: 'Anna',
};
/**
 * Approved and tied to the deck job, so its 80 dollars are billed without asking, while the job's
 * own 1300 wait for an answer.
 */
const STEP: Doc = {
  id: 'step',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  jobId: 'deck',
  items: [{ id: 's', desc: 'Step', qty: '1', price: '80' }],
};
/**
 * The invoice that somebody else makes: `pieces` names the quote, which marks it as billed. It's
 * put into the lists by the tests that need it.
 */
const BILLED_STEP: Doc = {
  id: 'i1',
  number: 'INV-001',
  type: 'invoice',
  status: 'sent',
  jobId: 'deck',
  items: STEP.items,
  pieces: [{ id: 'step' }],
};

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${DAY}T16:00:00+10:00`) });
  hold('custs', []);
  hold('kms', []);
  hold('jobs', [DECK]);
  hold('docs', [STEP]);
  const billedTo = { kind: 'job', id: 'deck' } as const;
  // Tied to the job but not certain to be charged: this is the second open question, beside the
  // price.
  hold('exps', [{ id: 'e', note: 'Screws', amount: 45, _crewBy: 'sam', billedTo }]);
});

/**
 * The clock has to move before the dialogue is awaited. A command that waits for a fake timer
 * would otherwise never come to its end.
 */
async function run(dialogue?: void | Promise<void>): Promise<void> {
  await vi.advanceTimersByTimeAsync(1000);
  await dialogue;
}

/** What each new invoice bills. */
function billed(): string[] {
  // One string for each invoice, with its lines joined: ['Deck, Step'] is one invoice of two
  // lines, not two invoices. The invoice from the fixture is left out by its id, so only those
  // made by the dialogue count.
  return lists.docs
    .filter(({ type, id }) => type === 'invoice' && id !== BILLED_STEP.id)
    .map(({ items }) => items!.map(({ desc }) => desc).join(', '));
}

const status = () => find('jobs', 'deck')?.status;

/**
 * `DECK` is already done, so it's held as confirmed here to leave something to mark. That replaces
 * any jobs a test has held before it starts this dialogue.
 */
async function finish(): Promise<void> {
  hold('jobs', [{ ...DECK, status: 'confirmed' }]);
  await run(_voiceMarkDone({}, 'the deck is done'));
  tap('Mark Done');
  await run();
}

/**
 * Three ways to the same questions, each with its own label on the button that saves. The tests
 * below run through all three, so an answer has to work alike in each.
 */
const DIALOGUES: [string, () => Promise<void>, save: string][] = [
  ['one job', () => run(_voiceInvoiceJob({}, 'invoice the deck')), 'Save'],
  ['a day', () => run(_voiceInvoiceDay({}, 'invoice the lot')), 'Save as draft'],
  ['a job just done', finish, 'Save invoice as draft'],
];

// Saving without an answer bills only the quote. The job stays 'done' and keeps its price, so the
// open work can still be asked about later.
test.each(DIALOGUES)('%s: what nobody decides stays open', async (_, start, save) => {
  enter();
  await start();
  expect(shown()).toContain('Price of the job itself: $1,300.00 isn’t on the invoice.');
  expect(shown()).toContain('Screws: $45.00 isn’t on the invoice.');
  expect(allWords().join(' ')).toContain(
    'Price of the job itself: 1300 dollars isn’t on the invoice. Screws: 45 dollars isn’t on the invoice.',
  );
  tap(save);
  expect(billed()).toEqual(['Step']);
  expect([status(), find('jobs', 'deck')?.price]).toEqual(['done', 1300]);
});

// Adding the price gives 1300 + 80 = 1380 and takes away that question, while the one about the
// screws stays. Only when both are answered does the job become 'invoiced'.
test.each(DIALOGUES)('%s: each answer builds the invoice anew', async (_, start, save) => {
  enter();
  await start();
  tap('Add it');
  await run();
  expect(shown()).toContain('$1,380.00');
  expect(shown()).not.toContain('Price of the job itself');
  tap('Don’t charge it');
  await run();
  expect(shown()).not.toContain('isn’t on the invoice');
  tap(save);
  expect(billed()).toEqual(['Deck, Step']);
  expect(status()).toBe('invoiced');
});

// With the quote billed and no expense, the price is the only thing left. The title speaks of more
// to bill because there is an invoice already. Saying that the quote covers it settles the job
// without another invoice.
test.each(DIALOGUES)('%s: nothing certain is left to bill', async (_, start) => {
  hold('docs', [STEP, BILLED_STEP]);
  hold('exps', []);
  enter();
  await start();
  expect(shown()).toMatch(/^There may be more to bill .*Price of the job itself: \$1,300.00/);
  tap('Quote covers it');
  await run();
  expect(shown()).toMatch(/^Nothing left to bill/);
  expect(billed()).toEqual([]);
  expect(status()).toBe('invoiced');
});

// The card was built before the other invoice arrived, so saving must look again at what is
// billed. In the first half nothing is left to save.
test.each(DIALOGUES)('%s: billed by somebody else while the card waits', async (_, start, save) => {
  enter();
  await start();
  put('docs', BILLED_STEP);
  tap(save);
  expect(billed()).toEqual([]);

  // What they left is still billed.
  hold('docs', [STEP]);
  // The second half starts afresh. Here the price is added after the other invoice has come in,
  // and the new invoice has to hold 'Deck' alone, without billing the step twice.
  hold('jobs', [DECK]);
  enter();
  await start();
  put('docs', BILLED_STEP);
  tap('Add it');
  await run();
  tap(save);
  expect(billed()).toEqual(['Deck']);
});

// `bills` lists new invoices only. The price rose from 1300 to 1450: where the invoice has been
// sent, adding the difference makes a second one of 150, and where it's a draft there is none. The
// job counts as invoiced in all three cases.
test.each([
  { status: 'draft', answer: 'Add it', shows: 'INV-001 isn’t sent yet.', bills: [] },
  { status: 'sent', answer: 'Add it', shows: 'Deck (extra) — $150.00', bills: ['Deck (extra)'] },
  { status: 'sent', answer: 'Leave it', shows: 'Nothing left to bill', bills: [] },
] as const)(
  'a price that has gone up since its $status invoice is asked about: $answer',
  async ({ status: sent, answer, shows, bills }) => {
    // The amount under `pieces` is the price as it was when billed. The rise is measured against
    // it: 1450 − 1300 = 150.
    const items = [{ id: 'deck', desc: 'Deck', qty: 1, price: 1300 }];
    hold('docs', [{ ...BILLED_STEP, status: sent, items, pieces: [{ id: 'deck', amount: 1300 }] }]);
    hold('jobs', [{ ...DECK, price: 1450 }]);
    hold('exps', []);
    enter();
    await run(_voiceInvoiceJob({}, 'invoice the deck'));
    expect(allWords().join(' ')).toContain('Price went up by 150 dollars since INV-001.');
    tap(answer);
    await run();
    expect(shown()).toContain(shows);
    if (bills.length) tap('Save');
    expect(billed()).toEqual(bills);
    expect(status()).toBe('invoiced');
  },
);

// The invoice bills 650 of 1300 and its piece is marked as ongoing. While the job is confirmed,
// "That’s all" settles nothing for good, so the second round has to ask the same again. After the
// job is marked done the answer holds, and the status becomes 'paid' like that of its invoice.
test('what is left of work that is still ahead is asked about again, each time until it’s done', async () => {
  const items = [{ id: 'deck', desc: 'Deck', qty: 1, price: 650 }];
  const pieces = [{ id: 'deck', amount: 1300, ongoing: true }];
  hold('docs', [{ ...BILLED_STEP, status: 'paid', items, pieces }]);
  hold('jobs', [{ ...DECK, status: 'confirmed' }]);
  hold('exps', []);
  enter();
  const say = (intent: 'invoice_job' | 'mark_job_done') =>
    run(_voiceRoute({ intent, fields: { customerName: 'Anna' } }, 'the deck'));
  for (const said of ['Nothing to bill yet', 'Nothing to bill yet', 'Nothing left to bill']) {
    const isLast = said === 'Nothing left to bill';
    await say(isLast ? 'mark_job_done' : 'invoice_job');
    if (isLast) tap('Mark Done');
    await run();
    expect(shown()).toContain('INV-001 bills $650.00 of $1,300.00');
    tap('That’s all');
    await run();
    expect(shown()).toContain(said);
    expect(status()).toBe(isLast ? 'paid' : 'confirmed');
  }
});

// With more than one job, the customer's name goes before the question, after a dash on the card
// and with a comma in speech. "Tap" follows at once, so no question about Tom's shed comes after
// Anna's.
test('among several jobs it’s said whose work is left', async () => {
  hold('jobs', [DECK, { ...DECK, id: 'shed', customerName: 'Tom', type: 'Shed' }]);
  hold('exps', []);
  enter();
  await run(_voiceInvoiceDay({}, 'invoice the lot'));
  expect(shown()).toContain('Anna — Price of the job itself: $1,300.00');
  expect(allWords().join(' ')).toContain(
    'Anna, Price of the job itself: 1300 dollars isn’t on the invoice. Tap',
  );
});

// Deck and step are both billed already, which leaves the rail as the only certain work. An
// invoiced status alone must not stop a further invoice.
test('a job that is invoiced gets another invoice for new work', async () => {
  const pieces = [{ id: 'deck' }, { id: 'step' }];
  hold('docs', [STEP, { ...BILLED_STEP, pieces }]);
  const rail = { id: 'rail', desc: 'Rail', qty: '1', price: 60 };
  hold('jobs', [{ ...DECK, status: 'invoiced', lineItems: [rail] }]);
  enter();
  await run(_voiceInvoiceJob({}, 'invoice the deck'));
  tap('Save');
  expect(billed()).toEqual(['Rail']);
});

test('an invoice of spoken work may be for a job that waits for one', async () => {
  const fields = { customerName: 'Anna', lineItems: [{ desc: 'Whole deck', qty: 1, price: 1400 }] };
  // The refusal goes first: it leaves the job 'done', so the second round can start from the same
  // job and only the documents have to be put back.
  for (const isForIt of [false, true]) {
    hold('docs', [STEP]);
    enter();
    await run(_voiceCreateDoc('invoice', fields, 'invoice Anna 1400 for the whole deck'));
    expect(allWords().join(' ')).toContain('Not invoiced yet: Deck for Anna');
    if (isForIt) tap('This invoice is for it');
    await run();
    tap('Save');
    expect(billed()).toEqual(['Whole deck']);
    expect(status()).toBe(isForIt ? 'invoiced' : 'done');
  }
});

// No line items were said, so the command has to turn to the finished job instead of making an
// empty invoice. The number is INV-001 because no invoice is held yet.
test('“invoice Anna” without any work is about the work that is done', async () => {
  enter();
  await run(_voiceCreateDoc('invoice', { customerName: 'Anna' }, 'invoice Anna'));
  expect(shown()).toContain('Invoice from job — INV-001');
});
