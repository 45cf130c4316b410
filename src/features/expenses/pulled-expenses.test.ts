/*
 * Plays two devices that change the same expense apart, and checks that both end with equal
 * records and that the customer the expense names is charged what it says. `on` loads a device's
 * records into the app's lists, runs app code on them and stores the result; `send` and `pull`
 * merge them with a shared cloud, and `pull` hands the replaced versions to `expensesPulled`. The
 * helpers share `devices`, `cloud` and `forms`, so `begin` has to run before each new story. One
 * test tells random stories from seeds, the others fixed ones.
 */
import { isDeepStrictEqual } from 'node:util';
import { beforeEach, expect, test, vi } from 'vitest';
import { lineTotal } from '#core/money';
import { pick, type Random, randomNumbers } from '#core/random-versions-for-tests';
import { joined } from '#core/record-versions';
import type { Doc, Expense, Job, StoredRecord } from '#core/types';
import { hold, lists } from '#data/lists';
import { change, find, put, restore } from '#data/records';
import { maySee } from '#data/roles';
import { autoMarkSent } from '#features/documents/sent-mark';
import { control } from '#ui/paint';
import { readBillOn } from './bill-on-form';
import { _expApplyBill, chargeOf } from './billing-on';
import { expenseDraft } from './expense-draft';
import { expenseFields, type ExpenseTexts, expenseTexts } from './expense-form';
import { saveExp } from './expense-save';
import { expensesPulled } from './pulled-expenses';

// The rest of the module stays real; `control` gets its return value in `beforeEach`, as there is
// no page to look a field up in.
vi.mock('#ui/paint', async (original) => ({ ...(await original<object>()), control: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn(), toastAction: vi.fn() }));
vi.mock('#ui/screens', () => ({ closeM: vi.fn(), closeScreen: vi.fn(), openM: vi.fn() }));
// Everybody may see expenses by default. The last test turns this off for a single pull.
vi.mock('#data/roles', async (original) => ({
  ...(await original<object>()),
  maySee: vi.fn(() => true),
}));
// Together with `expenseTexts` this stands for the page's form: `save` decides what both return
// just before it calls `saveExp`.
vi.mock('./bill-on-form', () => ({ readBillOn: vi.fn() }));
vi.mock('./expense-form', async (original) => ({
  ...(await original<object>()),
  expenseTexts: vi.fn(),
}));

/**
 * `EXPENSE_STORIES=1000 npm test -- pulled-expenses` tells many more of them. One in some thousand ends without a
 * line: whoever has taken one off by hand doesn't want it back, so a missing one isn't added.
 */
const STORIES = Number(process.env.EXPENSE_STORIES ?? 100);
const STEPS = 12;
const LISTS = ['jobs', 'docs', 'exps'] as const;

type Records = Record<(typeof LISTS)[number], StoredRecord[]>;

/** Two devices of one business, and what they share. The one that somebody uses has its records in memory. */
const OFFICE = 0;
const UTE = 1;
let devices: Records[];
let cloud: Records;
/** The forms that are open, by device. */
let forms: Map<number, { opened: Expense; texts: ExpenseTexts }>;

const TIMBER: Expense = {
  id: 'e',
  date: '2026-03-02',
  amount: '200.00',
  category: 'Fuel',
  gst: '10',
  note: 'Timber',
  billedTo: { kind: 'job', id: 'anna', markupPct: 0 },
  _crewBy: 'mia',
  _crewNew: true,
};

// Faking `Date` alone leaves timers and promises running as usual. Months count from zero, so the
// clock starts on 2 March 2026, the day of the expense.
beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 2, 2), toFake: ['Date'] });
  vi.mocked(control).mockReturnValue({ value: '', checked: false } as HTMLInputElement);
  begin();
});

function begin(): void {
  const jobs: Job[] = ['anna', 'bob', 'cy'].map((id) => ({ id, status: 'confirmed' }));
  cloud = { jobs: jobs.map((job) => ({ ...job, _u: 9 })), docs: [], exps: [{ ...TIMBER, _u: 1 }] };
  // Each device gets its own copy; a shared object would let a change on one device show up on the
  // other without any pull.
  devices = [structuredClone(cloud), structuredClone(cloud)];
  forms = new Map();
}

/** What somebody does on a device, a minute after what was done last. */
function on(device: number, work: () => void): void {
  // The clock moves before the work, so what is done in two calls of `on` never happens at the
  // same time, and it is clear which change is the later one.
  vi.setSystemTime(Date.now() + 60_000);
  // Records are copied on the way in and again on the way out. Otherwise work on the app's lists
  // could reach into what a device or the cloud has stored.
  for (const name of LISTS) hold(name, structuredClone(devices[device]![name]) as never);
  work();
  for (const name of LISTS) devices[device]![name] = structuredClone([...lists[name]]);
}

/**
 * Our records stay first and in their order, and new ones follow. A record that `theirs` lacks is
 * kept, so nothing is ever deleted by merging. `pull` relies on this order when it compares by
 * position.
 */
function merged(ours: readonly StoredRecord[], theirs: readonly StoredRecord[]): StoredRecord[] {
  const isNew = ({ id }: StoredRecord) => !ours.some((record) => record.id === id);
  return [
    ...ours.map((record) => {
      const other = theirs.find(({ id }) => id === record.id);
      return other ? joined(record, other) : record;
    }),
    ...theirs.filter(isNew),
  ];
}

function send(device: number): void {
  for (const name of LISTS) cloud[name] = merged(cloud[name], devices[device]![name]);
}

function pull(device: number): void {
  const before = devices[device]!;
  const now = structuredClone(before);
  for (const name of LISTS) now[name] = merged(before[name], cloud[name]);
  // Gives the versions from before the merge, and just of records that the merge has changed. A
  // record that is new here has no earlier version and isn't reported.
  const replaced = (name: (typeof LISTS)[number]) =>
    before[name].filter((record, at) => !isDeepStrictEqual(record, now[name][at]));
  // Has to be stored before `on` runs, because `on` loads the lists from `devices`:
  // `expensesPulled` must find the merged records there and get the old ones as its argument.
  devices[device] = now;
  on(device, () =>
    expensesPulled({
      jobs: replaced('jobs') as Job[],
      docs: replaced('docs') as never,
      exps: replaced('exps') as Expense[],
    }),
  );
  // What was settled on hearing the news is news itself, so it goes up at once.
  send(device);
}

/** Until nobody has news for anybody. */
function meet(): void {
  // One round isn't enough: the office pulls first, before Ute has sent anything. Her changes
  // reach it in its second turn, and her second turn brings her what the office made of them.
  for (const device of [OFFICE, UTE, OFFICE, UTE]) {
    send(device);
    pull(device);
  }
}

type BillOn = { id: string; markupPct: number };

function billOnOf({ billedTo }: Expense): BillOn | undefined {
  return billedTo && { id: billedTo.id, markupPct: Number(billedTo.markupPct) };
}

/**
 * Remembers the expense and its texts as they are now. `find` looks in the app's lists, so this
 * has to run inside `on`. Opening again replaces the older form.
 */
function openForm(device: number): void {
  const opened = find('exps', 'e')!;
  const { date = '', amount, category = '', gst = '', note = '' } = opened;
  const others = { paidTo: '', subTaxNo: '', subAddr: '' };
  forms.set(device, {
    opened,
    texts: { date, amount: String(amount), category, gst, note, ...others },
  });
}

/** Saves the form, which may have been open for a while, with what somebody has changed; null bills nobody. */
function save(device: number, typed: Partial<ExpenseTexts> = {}, billOn?: Partial<BillOn> | null) {
  // A form left open by an earlier call is used as it is, with its old texts, even when a pull has
  // changed the expense since. That is how the stories get stale forms.
  if (!forms.has(device)) openForm(device);
  const { opened, texts } = forms.get(device)!;
  const formOf = (shown: Partial<BillOn> | undefined | null) =>
    shown?.id ? { kind: 'job' as const, id: shown.id, markupPct: shown.markupPct ?? 0 } : undefined;
  // The draft holds what the form showed when it opened, and the mocks below return what it holds
  // on saving, so the two differ just by what somebody has changed.
  const shown = { ...expenseFields(texts), billedTo: formOf(billOnOf(opened)) };
  Object.assign(expenseDraft, { opened, shown });
  vi.mocked(expenseTexts).mockReturnValue({ ...texts, ...typed });
  // A partial `billOn` overrides single fields of the billing that the form opened with: `{
  // markupPct: 20 }` on Anna at 0 gives Anna at 20. On an expense that was billed to nobody there
  // is still no id, so it stays unbilled.
  vi.mocked(readBillOn).mockReturnValue(
    formOf(billOn === null ? null : { ...billOnOf(opened), ...billOn }),
  );
  saveExp();
  forms.delete(device);
}

/** What customers pay for the timber: of these jobs and documents, as the office has them. */
function prices(...ids: string[]): (number | undefined)[] {
  const records = [...devices[OFFICE]!.jobs, ...devices[OFFICE]!.docs] as (Job & Doc)[];
  return ids.map((id) => {
    const { lineItems, items } = records.find((record) => record.id === id)!;
    // `x_e` is the id of the line that belongs to expense `e`. Work without that line gives
    // undefined, which the tests read as "isn't asked to pay"; an unknown id makes the `find`
    // above fail.
    const line = (lineItems ?? items)?.find((one) => one.id === 'x_e');
    return line && lineTotal(line);
  });
}

/**
 * What a seed tells depends on the order of these keys and on how often each one draws a number,
 * so a change here gives the old seeds other stories.
 */
const DOINGS: Record<string, (device: number, random: Random) => void> = {
  open: openForm,
  onlySave: (device) => save(device),
  rename: (device, random) => save(device, { note: pick(random, ['Zinc', 'Bolts']) }),
  correct: (device, random) => save(device, { amount: pick(random, ['120', '130', '250']) }),
  mark: (device, random) => save(device, {}, { markupPct: pick(random, [0, 10, 20]) }),
  move: (device, random) => save(device, {}, { id: pick(random, ['anna', 'bob', 'cy']) }),
  billNobody: (device) => save(device, {}, null),
};

/**
 * The same seed gives the same story, as every choice comes from `random`. The returned steps,
 * such as `1 rename`, serve as the message of a failing expectation.
 */
function tell(seed: number): string[] {
  const random = randomNumbers(seed * 7919);
  begin();
  const told = Array.from({ length: STEPS }, () => {
    const device = pick(random, [OFFICE, UTE]);
    const doing = pick(random, Object.keys(DOINGS));
    on(device, () => DOINGS[doing]!(device, random));
    if (random() < 0.5) send(device);
    if (random() < 0.3) pull(device);
    return `${device} ${doing}`;
  });
  meet();
  return told;
}

test('whoever settles an expense with whom, the customer that it names pays what it says', () => {
  for (let seed = 1; seed <= STORIES; seed++) {
    const told = `${seed}: ${tell(seed).join(', ')}`;
    expect(devices[UTE], told).toEqual(devices[OFFICE]);
    const expense = devices[OFFICE]!.exps[0] as Expense;
    // Only the customer that the expense names owes anything, and the others must have no line at
    // all: undefined, not 0.
    const due = (id: string) => (expense.billedTo?.id === id ? chargeOf(expense) : undefined);
    const customers = ['anna', 'bob', 'cy'];
    expect(prices(...customers), told).toEqual(customers.map(due));
    // Once everybody has heard everything, another round must change nothing. Otherwise the
    // devices would go on correcting each other for ever.
    const settled = structuredClone(devices);
    meet();
    expect(devices, told).toEqual(settled);
  }
});

/**
 * Types a price on the line of Anna's job and keeps its other fields. The list is replaced by this
 * one line, so the job must have the line already and no others worth keeping.
 */
function type(price: number): void {
  const [line] = find('jobs', 'anna')!.lineItems!;
  change('jobs', 'anna', { lineItems: [{ ...line!, price }] });
}

test('what two people change apart comes together, also when one has put the phone away', () => {
  on(OFFICE, () => save(OFFICE, { amount: '120' }));
  on(UTE, () => save(UTE, {}, { markupPct: 20 }));
  send(UTE);
  pull(OFFICE);
  // The amount comes from the office and the markup from Ute: 120 plus 20% is 144.
  expect(prices('anna')).toEqual([144]);

  begin();
  on(UTE, () => save(UTE));
  on(OFFICE, () => save(OFFICE, { note: 'Bolts' }));
  meet();
  expect((devices[OFFICE]!.jobs[0] as Job).lineItems).toMatchObject([{ desc: 'Bolts' }]);

  // An older version of the app writes the line as if somebody had typed it.
  begin();
  on(OFFICE, () => save(OFFICE, { amount: '120' }));
  on(UTE, () => save(UTE));
  on(UTE, () => type(200));
  meet();
  // The 200 typed last is just what the expense said before its correction, so it doesn't count as
  // a price of somebody's own, and the earlier 120 wins.
  expect(prices('anna')).toEqual([120]);
});

test('a price that was typed on the line stays until the expense is charged at another', () => {
  on(UTE, () => save(UTE));
  meet();
  on(OFFICE, () => type(150));
  // A new note doesn't change what is charged, so the typed 150 survives it. The new amount
  // further down does, and takes its place.
  on(UTE, () => save(UTE, { note: 'Zinc' }));
  meet();
  expect(prices('anna')).toEqual([150]);
  const backup = structuredClone(devices[OFFICE]!);
  on(UTE, () => save(UTE, { amount: '220' }));
  meet();
  expect(prices('anna')).toEqual([220]);

  on(UTE, () => save(UTE, {}, { id: 'bob' }));
  meet();
  on(OFFICE, () => {
    restore('jobs', ...(backup.jobs as Job[]));
    restore('exps', ...(backup.exps as Expense[]));
  });
  // A large business goes up in parts: others hear of the job before they hear of the expense.
  cloud.jobs = merged(cloud.jobs, devices[OFFICE]!.jobs);
  // Ute now has Anna's job with the line again while her expense still names Bob. She must leave
  // that line alone until the restored expense arrives, or the backup's 150 would be lost.
  pull(UTE);
  meet();
  expect(prices('anna', 'bob')).toEqual([150, undefined]);
});

test('an invoice that was made before its maker heard of a correction follows, unless it has left', () => {
  // Copies the lines of Anna's job as this device has them at that moment, so the expense has to
  // be saved first.
  const bill = (id: string, status: Doc['status']) => {
    const { lineItems } = find('jobs', 'anna')!;
    put('docs', { id, type: 'invoice', number: id, jobId: 'anna', status, items: lineItems! });
  };
  on(UTE, () => {
    save(UTE);
    bill('draft', 'draft');
    bill('sent', 'sent');
  });
  on(OFFICE, () => save(OFFICE, { amount: '120' }));
  meet();
  // Ute made both invoices at 200 before she heard of the 120. The draft follows the correction,
  // while the sent one keeps what the customer was told.
  expect(prices('anna', 'draft', 'sent')).toEqual([120, 120, 200]);
  on(OFFICE, () => save(OFFICE, { amount: '130' }));
  meet();
  expect(prices('anna', 'draft', 'sent')).toEqual([130, 130, 200]);
  // The line that an invoice has kept with its customer isn't what the expense says when it comes back.
  on(OFFICE, () => save(OFFICE, {}, { id: 'bob' }));
  on(OFFICE, () => save(OFFICE, { amount: '90' }));
  on(OFFICE, () => save(OFFICE, {}, { id: 'anna' }));
  // Anna's job asks for 90, the amount corrected while Bob was to pay, and not for the 200 still
  // standing on her sent invoice.
  expect(prices('anna', 'bob')).toEqual([90, undefined]);
});

// The two cases run the same two steps in either order: the office marks the invoice as sent, and
// Ute bills the expense on to it, neither knowing of the other.
test.each([
  ['had gone out', [OFFICE, UTE]],
  ['went out without it', [UTE, OFFICE]],
])('what was billed on to an invoice that %s is asked for with its job', (_, order) => {
  const invoice: Doc = { id: 'draft', type: 'invoice', number: 'INV-1', jobId: 'anna', items: [] };
  on(OFFICE, () => put('docs', invoice));
  meet();
  for (const device of order) {
    on(device, () => {
      if (device === OFFICE) {
        change('docs', 'draft', { gst: '0' });
        autoMarkSent('draft');
      } else _expApplyBill(change('exps', 'e', { billedTo: { kind: 'doc', id: 'draft' } })!);
    });
  }
  // On Ute's own copy the line is there until she hears that the invoice has left. After that it
  // must be gone, and Anna's job asks for the 200 instead.
  expect((devices[UTE]!.docs[0] as Doc).items).toHaveLength(1);
  meet();
  expect(devices[UTE]).toEqual(devices[OFFICE]);
  expect(prices('draft', 'anna')).toEqual([undefined, 200]);
});

test('whoever hears that an expense has moved keeps the money on its unsent invoice', () => {
  on(UTE, () => {
    save(UTE);
    const items = find('jobs', 'anna')!.lineItems!;
    const pieces = [{ id: items[0]!.id!, amount: 200, ongoing: true }];
    const invoice = { id: 'draft', type: 'invoice', number: 'INV-1', jobId: 'anna' } as const;
    put('docs', { ...invoice, status: 'draft', items, pieces, amountPaid: 100 });
  });
  on(OFFICE, () => save(OFFICE, { amount: '120' }, { id: 'bob' }));
  send(OFFICE);
  pull(UTE);
  // The expense names Bob by now, yet the invoice with 100 paid on it keeps its line at the old
  // price. Bob's job asks for the corrected 120 beside it.
  expect(devices[UTE]!.docs).toMatchObject([{ amountPaid: 100, items: [{ price: '200.00' }] }]);
  meet();
  expect(prices('bob', 'draft')).toEqual([120, 200]);
});

test.each<[string, Partial<BillOn> | null, Partial<BillOn> | null | undefined, BillOn | undefined]>(
  [
    ['nothing', { id: 'bob', markupPct: 10 }, undefined, { id: 'bob', markupPct: 10 }],
    ['the markup', { id: 'bob' }, { markupPct: 20 }, { id: 'bob', markupPct: 20 }],
    ['the customer', { markupPct: 10 }, { id: 'cy' }, { id: 'cy', markupPct: 10 }],
    ['nothing, and nobody is charged by now', null, undefined, undefined],
    [
      'the markup of what nobody is charged for by now',
      null,
      { markupPct: 20 },
      { id: 'anna', markupPct: 20 },
    ],
    ['that nobody is charged', { id: 'bob' }, null, undefined],
  ],
)(
  'a form that was open meanwhile saves what was changed in it: %s',
  (_what, theirs, ours, result) => {
    // The form opens on Anna at 0 and stays open through the office's save and the exchange, since
    // `meet` doesn't touch `forms`. What Ute left alone must then come from the office, and what
    // she changed from her.
    on(UTE, () => openForm(UTE));
    on(OFFICE, () => save(OFFICE, {}, theirs));
    meet();
    on(UTE, () => save(UTE, {}, ours));
    expect(billOnOf(devices[UTE]!.exps[0] as Expense)).toEqual(result);
  },
);

test('whoever may not see expenses any more settles none', () => {
  on(OFFICE, () => save(OFFICE, {}, { id: 'bob' }));
  send(OFFICE);
  // Ute gets no expenses from the cloud any more, but merging deletes nothing: her device still
  // holds the old one, which names Anna.
  cloud.exps = [];
  vi.mocked(maySee).mockReturnValue(false);
  pull(UTE);
  // `beforeEach` doesn't reset this mock, so it has to be put back here.
  vi.mocked(maySee).mockReturnValue(true);
  // Bob's job keeps the line that the office gave it. Settled by Ute's outdated expense, it would
  // have gone back to Anna.
  expect((devices[UTE]!.jobs[1] as Job).lineItems).toHaveLength(1);
});
