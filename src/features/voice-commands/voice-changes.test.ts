/*
 * Runs the spoken changes to stored records from the request to the saved result: payments, added
 * lines and moved jobs. The lists, the session and the dialogues are real, while painting, speech,
 * recognition and listening come from a shared stage. A test puts records into the lists, queues
 * answers with enter, starts a dialogue through run, and then reads the words and the card or taps
 * a button. Several tests change a record between the card and the tap, to fix which values count
 * at that moment.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import { dropPending, nextTake, voice } from '#features/voice/voice-session';
import { toast } from '#ui/message-bar';
import { _voiceAddLine } from './voice-add-line';
import { _voiceRecordPayment } from './voice-payment';
import { _voiceReschedule } from './voice-reschedule';
import { allWords, enter, lastWords, shown, tap } from './voice-stage-for-tests';

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  ...(await import('./voice-stage-for-tests')).paintModule,
}));
// The stage is imported inside the factory because vi.mock is hoisted above the file's imports.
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

/**
 * Of the 450 dollars 150 are paid, so 300 are owing; the payment tests build on that.
 */
const INVOICE: Doc = {
  id: 'd_1',
  number: 'INV-007',
  type: 'invoice',
  status: 'sent',
  customerName: 'Mary Walsh',
  amountPaid: 150,
  items: [{ desc: 'Roof', qty: '1', price: '450' }],
};
const JOB: Job = {
  id: 'j_1',
  status: 'confirmed',
  date: '2026-12-25',
  time: '08:00',
  type: 'Blocked drain',
  customerName: 'Sarah Mitchell',
};

beforeEach(() => {
  // The clock stands still at a fixed time, so that “today”, “tomorrow” and “friday” give the same
  // dates on every run. The job above is on this same day.
  vi.clearAllMocks();
  // A Friday.
  vi.useFakeTimers({ now: new Date('2026-12-25T10:15:00+10:00') });
  hold('docs', [INVOICE]);
  hold('jobs', [JOB]);
  enter();
});

/**
 * With fake timers a dialogue that waits for one would hang if it were awaited first, so the clock
 * moves before the await. Passing undefined lets the work that a tap has started finish.
 */
async function run(dialogue: void | Promise<void>): Promise<void> {
  await vi.advanceTimersByTimeAsync(1000);
  await dialogue;
}

// Each row holds the spoken fields, the amount and method stored, the closing words and a pattern
// for the card. Without an amount the whole 300 is taken, and 500 is cut down to 300.
test.each([
  [{}, 300, 'other', 'Marked INV 007 paid.', /Recording \$300.00 — marks it PAID/],
  // Never more than is owing,
  [{ amount: 500, method: 'EFTPOS' }, 300, 'card', 'Marked INV 007 paid.', /\$300.00 by card/],
  [{ amount: 50, method: 'bank transfer' }, 50, 'bank', 'Recorded 50 dollars.', /part payment/],
  [{ amount: 12.5, method: 'cash' }, 12.5, 'cash', 'Recorded 12 dollars 50.', /by cash/],
])('a payment of %j is recorded as $%d by %s', async (fields, amount, method, words, card) => {
  enter(['yes']);
  await run(_voiceRecordPayment({ customerName: 'Mary', ...fields }, 'she paid'));
  expect(lists.docs[0]!.payments).toMatchObject([{ amount, method }]);
  expect(lastWords()).toBe(words);
  // It was on screen before.
  hold('docs', [INVOICE]);
  // The second run has no answer queued, so the card stays up to be read and no payment may be
  // stored. The invoice was put back because the first run had changed it.
  enter();
  await run(_voiceRecordPayment({ customerName: 'Mary', ...fields }, 'she paid'));
  expect(shown()).toMatch(card);
  expect(lists.docs[0]!.payments).toBeUndefined();
});

// Of 1350 dollars 300 are owing, which leaves 1050 to be mentioned both aloud and on the card.
test('who has paid more than is owing is told what becomes of the rest', async () => {
  await run(_voiceRecordPayment({ customerName: 'Mary', amount: 1350 }, 'paid'));
  const rest = 'The other $1,050 isn’t recorded.';
  expect(lastWords()).toContain(`That marks it paid in full. ${rest}`);
  expect(shown()).toContain(rest);
});

// The void and cancelled invoices still have 450 open by their sums, so it's the status that has
// to rule them out.
test.each([
  ['paid', 450],
  ['void', 0],
  ['cancelled', 0],
] as const)('a %s invoice takes no payment', async (status, amountPaid) => {
  hold('docs', [{ ...INVOICE, status, amountPaid }]);
  await run(_voiceRecordPayment({ customerName: 'Mary' }, 'she paid'));
  expect(shown()).toContain('No unpaid invoice matched.');
});

// A name or number that fits nothing must not fall back on the one open invoice, even with a yes
// already queued. After the tap no button is pressed, so it's the yes that completes the payment.
test.each([
  [{ customerName: 'Kevin' }, 'Kevin'],
  [{ customerName: 'Gary' }, 'Gary'],
  [{ customerName: 'Mary', docNumber: '99' }, 'number 99'],
])('a yes doesn’t pay somebody else’s invoice: %j', async (fields, missed) => {
  enter(['yes']);
  await run(_voiceRecordPayment(fields, 'paid'));
  expect(lastWords()).toBe(`I found nothing for ${missed} — tap the one you mean.`);
  expect(lists.docs[0]).toEqual(INVOICE);
  // It may have been misheard.
  tap('INV-007');
  await run(undefined);
  expect(lists.docs[0]!.status).toBe('paid');
});

test('of two invoices the tapped one gets the payment that was spoken', async () => {
  hold('docs', [INVOICE, { ...INVOICE, id: 'd_2', number: 'INV-008' }]);
  await run(_voiceRecordPayment({ customerName: 'Mary', amount: 100, method: 'cash' }, 'paid'));
  tap('INV-008');
  await run(undefined);
  tap('Record payment');
  // The 100 dollars are added to the 150 already paid on the tapped invoice, and the other keeps
  // its 150.
  expect(lists.docs.map(({ amountPaid }) => amountPaid)).toEqual([150, 250]);
});

test.each([
  [['no'], 'Left it. Nothing changed.'],
  [
    [''],
    'I did not catch that, so I have not changed anything. The payment still waits. Tap to confirm.',
  ],
])('the answer %j changes nothing, but the button still does', async (said, words) => {
  enter(said);
  await run(_voiceRecordPayment({}, 'paid'));
  expect(lastWords()).toBe(words);
  expect(lists.docs[0]!.amountPaid).toBe(150);
  // The busy flag has to be released after a no or an unclear answer, or the button on the card
  // could not confirm any more. The tap then adds the 300 owing to the 150.
  expect(voice).toMatchObject({ _voiceState: 'idle', _voiceConfirmBusy: false });
  tap('Mark paid');
  expect(lists.docs[0]!.amountPaid).toBe(450);
});

test('where nobody hears an answer, nobody is asked to say one', async () => {
  await run(_voiceRecordPayment({}, 'paid'));
  // The whole list of spoken lines is compared, so a further request to say yes would fail here.
  expect(allWords()).toEqual([
    'Recording 300 dollars against INV 007 for Mary Walsh. That marks it paid in full. Tap the button below to confirm.',
  ]);
  tap('Cancel');
  expect(shown()).toBe('Cancelled — nothing changed.');
  expect(voice._voiceActPending).toBeNull();
});

test('a left screen drops the change, also when its yes is still to come', async () => {
  enter(['yes']);
  const asked = _voiceRecordPayment({}, 'paid');
  // The round ends before the clock moves, so the queued yes comes too late. The button of the old
  // card finds nothing pending either.
  nextTake();
  dropPending();
  await run(asked);
  tap('Mark paid');
  expect(toast).toHaveBeenLastCalledWith('Nothing waiting');
  expect(lists.docs[0]!.amountPaid).toBe(150);
});

test('the card tells what was recorded when less was owing by then', async () => {
  await run(_voiceRecordPayment({}, 'paid'));
  // With 400 of 450 paid by then, 50 are left. The tap records those and not the 300 that were
  // read out.
  change('docs', 'd_1', { amountPaid: 400 });
  tap('Mark paid');
  expect(shown()).toContain('Marked paid INV-007 · Mary Walsh $50.00');
});

test('a line goes onto the job as it is by then', async () => {
  const washer = { desc: 'Tap washer', qty: 3, price: 14.5, customerName: 'Sarah' };
  await run(_voiceAddLine(washer, 'add it'));
  expect(lastWords()).toContain(
    'Adding 3 Tap washer at 14 dollars 50 each, 43 dollars 50 total to the Sarah Mitchell Blocked drain at 8:00am.',
  );
  // The pipe arrives while the card waits. Both lines must be there afterwards, so the new one is
  // added to the stored job and not to an earlier copy. Three washers at 14.50 make the 43.50 that
  // were read out.
  change('jobs', 'j_1', { lineItems: [{ id: 'l', desc: 'Pipe', qty: '1', price: '5' }] });
  tap('Add the line');
  expect(lists.jobs[0]!.lineItems).toMatchObject([
    { desc: 'Pipe' },
    { desc: 'Tap washer', qty: '3', price: '14.50', unit: 'item' },
  ]);
});

// The line without a price leaves the approval alone, while 90 dollars change what was agreed, and
// the quote goes back to 'sent'. The second request names no target, and the document number is
// enough to find the quote.
test('a line without a price says so; on an approved quote it asks for a new approval', async () => {
  const quote: Doc = {
    ...INVOICE,
    id: 'd_2',
    number: 'QT-003',
    type: 'quote',
    status: 'approved',
    approvedExternal: true,
  };
  hold('docs', [quote]);
  await run(_voiceAddLine({ desc: 'Skip', target: 'doc', docNumber: '3' }, 'add a skip'));
  tap('Add the line');
  expect(lastWords()).toBe('Line added, but it has no price on it yet.');
  expect(lists.docs[0]).toMatchObject({ status: 'approved', items: [{}, { price: '' }] });

  await run(_voiceAddLine({ desc: 'Skip', price: 90, docNumber: '3' }, 'add a skip'));
  tap('Add the line');
  expect(lists.docs[0]).toMatchObject({ status: 'sent', items: [{}, {}, { price: '90.00' }] });
});

// A settled document is refused at two points: at the tap, if it was paid while the card waited,
// and at the start of a new request.
test('a document that was paid while the card waited stays as it is', async () => {
  await run(_voiceAddLine({ desc: 'Skip', price: 90, target: 'doc' }, 'add a skip'));
  change('docs', 'd_1', { status: 'paid' });
  tap('Add the line');
  expect(toast).toHaveBeenLastCalledWith('That document is settled and cannot be changed');
  expect(lists.docs[0]!.items).toHaveLength(1);
  await run(_voiceAddLine({ desc: 'Skip', price: 90, target: 'doc' }, 'add a skip'));
  expect(lastWords()).toContain('A paid or voided one cannot be changed.');
});

// Each row holds a title, changes to the job, the spoken place, the fields expected and the
// closing words. Said on a Friday, “friday” means a week later, 1 January. The job from the 25th
// to the 27th keeps its length, so from the 30th it lasts until 1 January.
test.each<[string, Partial<Job>, object, Partial<Job>, string]>([
  [
    'the next Friday',
    {},
    { newDate: 'friday', newTime: '14:00' },
    { date: '2027-01-01', time: '14:00' },
    'Moved to Friday the 1 of January at 2:00pm.',
  ],
  [
    'another time',
    {},
    { newTime: '10:00' },
    { date: '2026-12-25', time: '10:00' },
    'Moved to today at 10:00am.',
  ],
  [
    'another day, as long as before',
    { dateTo: '2026-12-27', multiDay: true },
    { newDate: '2026-12-30' },
    { date: '2026-12-30', dateTo: '2027-01-01', time: '08:00' },
    'Moved to Wednesday the 30 of December at 8:00am.',
  ],
])('a job is moved to %s', async (_, job, place, moved, words) => {
  hold('jobs', [{ ...JOB, ...job }]);
  enter(['yes']);
  await run(_voiceReschedule({ customerName: 'Sarah Mitchell', ...place }, 'move it'));
  expect(lists.jobs[0]).toMatchObject(moved);
  expect(lastWords()).toBe(words);
});

// What was read back wins over a later change by somebody else, including the part that wasn't
// spoken. The first move names just a time, yet the date goes back to the 25th; the second names
// just a day, yet the time goes back to 14:00.
test('a job goes where it was read back, whoever has moved it meanwhile', async () => {
  await run(_voiceReschedule({ newTime: '14:00' }, 'move it to two'));
  expect(lastWords()).toContain('to today at 2:00pm');
  change('jobs', JOB.id, { date: '2026-12-28', time: '09:00' });
  tap('Move it');
  expect(lists.jobs[0]).toMatchObject({ date: '2026-12-25', time: '14:00' });

  await run(_voiceReschedule({ newDate: 'tomorrow' }, 'move it to tomorrow'));
  change('jobs', JOB.id, { time: '09:00' });
  tap('Move it');
  expect(lists.jobs[0]).toMatchObject({ date: '2026-12-26', time: '14:00' });
});

test('one visit of a series moves alone, and that is said', async () => {
  hold('jobs', [{ ...JOB, seriesId: 's', seriesFreq: '7', seriesStart: '2026-12-18' }]);
  await run(_voiceReschedule({ newDate: 'tomorrow' }, 'move it'));
  expect(lastWords()).toContain('Only this one moves, the rest of the series stays.');
  expect(shown()).toContain('This is a repeating job');
  tap('Move it');
  // The start of the series must stay at the 18th, although this visit moves to the 26th.
  expect(lists.jobs[0]).toMatchObject({ date: '2026-12-26', seriesStart: '2026-12-18' });
});

// The second row has a usable time, but an unclear day stops the whole move, so the job isn't put
// at 10:00 on its old day.
test.each([
  { newDate: 'whenever' },
  // Of this week, or of the next one?
  { newDate: 'next friday', newTime: '10:00' },
])('nothing is moved to %j', async (place) => {
  await run(_voiceReschedule(place, 'move it'));
  expect(lastWords()).toBe('Say it again with the day or the time.');
  expect(shown()).toContain('I did not catch the new day or time.');
});
