import { beforeEach, expect, test, vi } from 'vitest';
import { billedStatus, isOpen, needsInvoice } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { docTotal, HALF_CENT, lineTotal } from '#core/money';
import { pick, type Random, randomNumbers } from '#core/random-versions-for-tests';
import { draftOf, joined } from '#core/record-versions';
import { toNumber } from '#core/numbers';
import type { Doc, Expense, Job, LineItem, StoredRecord } from '#core/types';
import { logChanges } from '#data/change-log';
import { accountOf } from '#data/job-accounts';
import { hold, lists } from '#data/lists';
import { change, find, put } from '#data/records';
import { _expApplyBill } from '#features/expenses/billing-on';
import { setJobStatus } from '#features/jobs/job-status';
import { recordPayment } from '#features/payments/invoice-payments';
import { ask } from '#ui/dialogs';
import { autoInvSend, checkAutoInvoice, offerInvoice } from './auto-invoice';
import { draft } from './doc-draft';
import { docFormFields } from './doc-fields';
import { toInvoice } from './doc-lifecycle';
import { autoMarkSent } from './sent-mark';
import {
  backfillInvoiceScope,
  backfillQuoteInvoiceLinks,
  repairSentInvoiceJobStates,
} from './doc-repairs';
import { delDoc, saveDoc } from './doc-save';
import { awaitsInvoice, wholeInvoiceOf } from './invoice-from-job';
import { isBilledOnce } from './job-billing';
import { chargeToo, leaveOut, unclearWork } from './unclear-work';

vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  control: () => ({ value: '' }),
  element: () => ({}),
  paint: vi.fn(),
}));
vi.mock('#ui/screens', () => ({
  _screenStack: [],
  closeM: vi.fn(),
  closeScreen: vi.fn(),
  openM: vi.fn(),
  openScreen: vi.fn(),
}));
vi.mock('#data/sync', () => ({ pullOnce: vi.fn(async () => true) }));
vi.mock('#features/coach/coach-marks', () => ({ coachIntercept: vi.fn(), coachAnchor: vi.fn() }));
vi.mock('./customer-links', () => ({ generateApprovalToken: () => 'token' }));
vi.mock('./doc-fields', () => ({ docFormFields: vi.fn() }));
vi.mock('./doc-viewer', () => ({ viewDoc: vi.fn() }));
vi.mock('./send-document', () => ({ emailWithPDF: vi.fn() }));

/** `JOB_STORIES=5000 npm test -- job-stories` tells many more of them. */
const STORIES = Number(process.env.JOB_STORIES ?? 150);
const STEPS = 24;

const LISTS = ['jobs', 'docs', 'exps'] as const;
type Kept = { name: (typeof LISTS)[number]; record: StoredRecord | null; at: number };

/** Two devices and what they share. The one that somebody uses has its records in the page's memory. */
const devices: Map<string, Kept>[] = [];
let cloud: Map<string, Kept>;

function use(device: number): void {
  const kept = [...devices[device]!.values()];
  for (const name of LISTS) {
    const records = kept.flatMap((entry) => (entry.name === name ? (entry.record ?? []) : []));
    hold(name, structuredClone(records) as never);
  }
}

function keep(device: number): void {
  const held = devices[device]!;
  const gone = new Set(held.keys());
  for (const name of LISTS) {
    for (const record of lists[name]) {
      gone.delete(record.id);
      held.set(record.id, { name, record, at: record._u ?? 0 });
    }
  }
  for (const id of gone) {
    const { name, record, at } = held.get(id)!;
    held.set(id, { name, record: null, at: record ? Date.now() : at });
  }
}

/** What is changed after a delete stands, else the delete. */
function merged(held: Kept | undefined, other: Kept): Kept {
  if (!held) return other;
  if (held.record && other.record) {
    const record = joined(held.record, other.record);
    return { ...other, record, at: record._u ?? 0 };
  }
  return other.at >= held.at ? other : held;
}

function sync(device: number): void {
  for (const [id, entry] of devices[device]!) cloud.set(id, merged(cloud.get(id), entry));
  devices[device] = new Map(cloud);
  use(device);
  backfillQuoteInvoiceLinks();
  backfillInvoiceScope();
  repairSentInvoiceJobStates();
  keep(device);
}

/** Each piece of work has a text of its own, by which it's found on invoices. */
let works = 0;

function line(): LineItem {
  works++;
  return { id: `l${works}`, desc: `work ${works}`, qty: '1', price: 100 + works };
}

/** Work that somebody has taken off an invoice by hand: it isn't open again. */
let struck: Set<string>;
/** Work of which somebody has changed what an invoice says. */
let corrected: Set<string>;
/** Invoices that somebody has deleted: they come back when somebody else goes on with them. */
let removed: Set<string>;
/** What customers were sent, by invoice, until somebody changes it by hand. */
let sent: Map<string, number>;
/** What somebody has said last of whether the work is over. */
let word: 'over' | 'goes on' | '';
/** The quotes that somebody has said yes to. */
let agreed: Set<string>;
/** How much of each piece somebody has said that nobody is charged for. */
let waived: Map<string, number>;

function save(fields: Partial<Doc>): void {
  Object.assign(draft, { opened: null, editDocId: null, pieces: undefined });
  const { id: _id, ...form } = draftOf({ id: '', type: 'quote', customerName: 'Anna', ...fields });
  vi.mocked(docFormFields).mockReturnValue(form as ReturnType<typeof docFormFields>);
  saveDoc();
}

const invoices = () => lists.docs.filter(({ type }) => type === 'invoice');
const quotes = () => lists.docs.filter(({ type }) => type === 'quote');
const job = () => find('jobs', 'j')!;

/** Opened after it had waited for a quote, on whichever device, a job is booked from that. */
function agreeToQuotes(): void {
  for (const held of devices) for (const id of held.keys()) agreed.add(id);
}

/** What people do with a job. */
const DOINGS: Record<string, (random: Random, device: number) => void | Promise<void>> = {
  quote: () => save({ jobId: 'j', items: [line()], gst: '10' }),
  approve: (random) => {
    const quote = pick(random, quotes());
    if (quote) change('docs', quote.id, { status: 'approved' });
    if (quote) agreed.add(quote.id);
  },
  billQuote: (random) => {
    const quote = pick(random, quotes());
    if (!quote || quote.status === 'approved') return;
    toInvoice(quote.id);
    agreed.add(quote.id);
  },
  extendQuote: (random) => {
    const quote = pick(random, quotes());
    if (quote) change('docs', quote.id, { items: [...(quote.items ?? []), line()] });
  },
  /** Up, or down again. */
  reprice: (random) => {
    const by = pick(random, [-60, 60, 150]);
    const dearer = <T extends LineItem>(lines: readonly T[] = []) =>
      lines.map((item, place) => (place ? item : { ...item, price: toNumber(item.price) + by }));
    const quote = pick(random, [undefined, ...quotes()]);
    if (quote) change('docs', quote.id, { items: dearer(quote.items) });
    else if (toNumber(job().price) > 0) change('jobs', 'j', { price: toNumber(job().price) + by });
    else change('jobs', 'j', { lineItems: dearer(job().lineItems) });
  },
  endOngoing: () => void change('jobs', 'j', { ongoing: false }),
  addLine: () => void change('jobs', 'j', { lineItems: [...(job().lineItems ?? []), line()] }),
  billExpense: () => {
    const { id = '', desc, price } = line();
    const billedTo = { kind: 'job', id: 'j' } as const;
    const expense: Expense = { id: `e${id}`, note: desc, amount: price, billedTo };
    put('exps', expense);
    _expApplyBill(expense);
  },
  crewPays: () => {
    const { id = '', desc, price } = line();
    const billedTo = { kind: 'job', id: 'j' } as const;
    put('exps', { id: `e${id}`, note: desc, amount: price, billedTo, _crewBy: 'sam' });
  },
  finish: () => {
    if (isFinished(job())) return;
    checkAutoInvoice(setJobStatus(job(), 'done'));
    word = 'over';
  },
  reopen: () => {
    if (!isFinished(job())) return;
    // Billed before the work, it has never been over.
    word = setJobStatus(job(), 'confirmed').doneAt ? 'goes on' : '';
    agreeToQuotes();
  },
  decide: (random) => {
    const question = pick(random, unclearWork(job()));
    if (!question) return;
    const { of, amount = 0 } = accountOf(job()).pieces.find(({ id }) => id === question.id) ?? {};
    const answer = pick(random, [chargeToo, chargeToo, leaveOut]);
    if (answer === chargeToo) agreed.add(question.id);
    else if (of) waived.set(of, (waived.get(of) ?? 0) + amount);
    answer('j', question.id);
  },
  takeOffer: () => {
    const isReady = awaitsInvoice(job());
    const before = invoices().length;
    if (offerInvoice(job())) autoInvSend();
    expect(invoices()).toHaveLength(before + Number(isReady));
  },
  writeByHand: () => {
    const items = wholeInvoiceOf(job())?.items ?? [line()];
    save({ type: 'invoice', jobId: 'j', status: 'draft', items });
  },
  changeByHand: (random) => {
    const invoice = pick(random, invoices());
    const [first, ...others] = invoice?.items ?? [];
    if (!invoice || !first || invoice.status === 'paid') return;
    // On an invoice that went out elsewhere without it, the line would be there twice.
    const shared = cloud.get(invoice.id)?.record as Doc | undefined;
    if (invoice.status === 'draft' && shared && shared.status !== 'draft') return;
    const isStruck = random() < 0.5;
    if (isStruck) struck.add(first.desc);
    // A lower price by hand is the customer's; of work that is ongoing for everybody it's a part.
    const isPart = devices.every((held) => (held.get('j')!.record as Job).ongoing);
    const names = first.desc.split(', ').map((name) => name.replace(/ \(.*/, ''));
    if (!isPart) names.forEach((name) => corrected.add(name));
    sent.delete(invoice.id);
    change('docs', invoice.id, { items: isStruck ? others : [{ ...first, price: 7 }, ...others] });
  },
  send: async (random, device) => {
    const unsent = pick(
      random,
      invoices().filter(({ status }) => status === 'draft'),
    );
    if (!unsent) return;
    // Nothing is sent without the backend: it's asked first.
    keep(device);
    sync(device);
    if (find('docs', unsent.id)?.status !== 'draft' || !(await isBilledOnce(unsent.id))) return;
    autoMarkSent(unsent.id);
    sent.set(unsent.id, docTotal(find('docs', unsent.id)!));
    keep(device);
    sync(device);
  },
  pay: (random) => {
    const owing = pick(
      random,
      invoices().filter(({ status }) => status === 'sent'),
    );
    if (owing) recordPayment(owing.id, docTotal(owing));
  },
  remove: async (random) => {
    const invoice = pick(random, invoices());
    if (!invoice || random() < 0.5) return;
    removed.add(invoice.id);
    draft.editDocId = invoice.id;
    vi.mocked(ask).mockResolvedValueOnce(true);
    await delDoc();
    agreeToQuotes();
  },
};

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 1, 3), toFake: ['Date'] });
});

async function tell(seed: number): Promise<string[]> {
  const random = randomNumbers(seed * 7919);
  vi.spyOn(Math, 'random').mockImplementation(randomNumbers(seed));
  const told: string[] = [];
  works = 0;
  struck = new Set();
  corrected = new Set();
  removed = new Set();
  sent = new Map();
  word = '';
  agreed = new Set();
  waived = new Map();
  cloud = new Map();
  devices.splice(0, 2, new Map(), new Map());
  use(0);
  const price = pick(random, [0, 1300]);
  // Without a photo an offer would wait for an answer.
  const photos = [{ id: 'p', label: 'after' }] as const;
  const booked: Job = {
    id: 'j',
    status: 'confirmed',
    customerName: 'Anna',
    type: 'the job',
    price,
    photos,
    ...(random() < 0.3 && { ongoing: true, dateTo: '2026-02-03' }),
  };
  put('jobs', logChanges(null, booked, []));
  keep(0);
  [0, 1].forEach(sync);
  for (let step = 0; step < STEPS; step++) {
    vi.setSystemTime(Date.now() + 60_000);
    const device = pick(random, [0, 1]);
    const doing = pick(random, Object.keys(DOINGS));
    use(device);
    told.push(`${device} ${doing}`);
    await DOINGS[doing]!(random, device);
    keep(device);
    if (random() < 0.4) sync(device);
  }
  [0, 1, 0, 1].forEach(sync);
  return told;
}

/** What is wrong with the job in the end, from what its customer reads. */
function faults(): string[] {
  const found: string[] = [];
  const account = accountOf(job());
  for (const { id, of, lines, state, amount: worth = 0 } of account.pieces) {
    if (of) continue;
    const { desc } = lines[0]!;
    const named = lines.map((item) => item.desc);
    const isFor = (item: LineItem) =>
      item.desc.split(', ').some((name) => named.includes(name.replace(/ \(.*/, '')));
    const billed = invoices()
      .flatMap(({ items = [] }) => items.filter(isFor))
      .reduce((sum, item) => sum + lineTotal(item), 0);
    const rest = account.pieces.find((piece) => piece.of === id)?.amount ?? 0;
    const isByHand = named.some((name) => corrected.has(name));
    if (state === 'billed' && rest > Math.max(0, worth - billed) + HALF_CENT && !isByHand)
      found.push(`${id} is asked for again`);
    if (
      state === 'billed' &&
      worth > billed + rest + (waived.get(id) ?? 0) + HALF_CENT &&
      !isByHand
    )
      found.push(`some of ${id} is forgotten`);
    const on = invoices().filter(({ items = [] }) => items.some((item) => item.desc === desc));
    const out = on.filter((invoice) => invoice.status !== 'draft' && !removed.has(invoice.id));
    if (!billed && !rest && state === 'billed' && !struck.has(desc) && !waived.has(id))
      found.push(`${id} is billed nowhere`);
    if (on.length && state !== 'billed') found.push(`${id} would be billed again`);
    if (out.length > 1) found.push(`${id} was sent twice`);
  }
  for (const { id, items = [], status } of quotes()) {
    const isBilled = invoices().some((invoice) =>
      invoice.items?.some(({ desc }) => items.some((item) => item.desc === desc)),
    );
    if (isBilled && !agreed.has(id) && status !== 'approved') found.push(`nobody agreed to ${id}`);
  }
  for (const [id, total] of sent) {
    const invoice = find('docs', id);
    if (invoice && !removed.has(id) && docTotal(invoice) !== total)
      found.push(`${id} isn't what was sent`);
  }
  if (word === 'over' && !isFinished(job())) found.push('it was finished and is open');
  if (word === 'goes on' && isClosed(job())) found.push('it was opened again and is closed');
  const isOut = invoices().some(({ status }) => status === 'sent' || status === 'paid');
  if (job().status === 'done' && isOut && billedStatus(job(), account)) found.push('it stays done');
  if (isFinished(job()) && isOpen(account) && !needsInvoice(job(), account)) {
    found.push('nobody is told');
  }
  return found;
}

test('whatever happens to a job, all its work ends up on one invoice or is named as open', async () => {
  const failed: string[] = [];
  for (let seed = 1; seed <= STORIES; seed++) {
    const told = await tell(seed);
    const found = faults();
    if (found.length) failed.push(`${seed}: ${found.join(', ')} (${told.join(', ')})`);
  }
  expect(failed).toEqual([]);
});
