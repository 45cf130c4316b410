import { beforeEach, expect, test, vi } from 'vitest';
import { billedStatus, isOpen, needsInvoice, type Piece } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { docSubtotal, docTotal, lineTotal } from '#core/money';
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
import { awaitsInvoice, buildInvoiceFromJob, wholeInvoiceOf } from './invoice-from-job';
import { isBilledOnce } from './job-billing';
import { chargeToo, leaveOut } from './unclear-answers';
import { unclearWork } from './unclear-work';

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

/** What went wrong on the way. */
let odd: string[];
/** Somebody has put the work of an invoice in words of their own: only its sums tell any more. */
let isReworded: boolean;
/** The work has changed its price: what an invoice leaves depends on what is asked about by now. */
let isRepriced: boolean;
/** Invoices that somebody has deleted: they come back when somebody else goes on with them. */
let removed: Set<string>;
/** What customers were sent, by invoice, until somebody who knows that changes it by hand. */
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

/** What the invoices leave of each piece of work. */
const rests = () =>
  new Map(accountOf(job()).pieces.flatMap(({ of, amount }) => (of ? [[of, amount]] : [])));
const sumOf = (amounts: Iterable<number>) => [...amounts].reduce((sum, amount) => sum + amount, 0);
const asksFor = () => sumOf(rests().values());

/** An invoice that its customer hasn't paid, as far as this device knows. */
function editable(random: Random): Doc | undefined {
  const invoice = pick(random, invoices());
  return invoice?.status !== 'paid' ? invoice : undefined;
}

function rewrite({ id, sentAt }: Doc, items: readonly LineItem[]): void {
  // Whoever hasn't heard that it went out changes nothing of what the customer has.
  if (sentAt) sent.delete(id);
  change('docs', id, { items });
}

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
    isRepriced = true;
    const dearer = <T extends LineItem>(lines: readonly T[] = []) =>
      lines.map((item, place) =>
        place || lineTotal(item) < 0 ? item : { ...item, price: toNumber(item.price) + by },
      );
    const quote = pick(random, [undefined, ...quotes()]);
    if (quote) change('docs', quote.id, { items: dearer(quote.items) });
    else if (toNumber(job().price) > 0) change('jobs', 'j', { price: toNumber(job().price) + by });
    else change('jobs', 'j', { lineItems: dearer(job().lineItems) });
  },
  endOngoing: () => void change('jobs', 'j', { ongoing: false }),
  addLine: () => void change('jobs', 'j', { lineItems: [...(job().lineItems ?? []), line()] }),
  discount: () => {
    const goodwill = { ...line(), price: -40 };
    change('jobs', 'j', { lineItems: [...(job().lineItems ?? []), goodwill] });
  },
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
    const before = rests();
    const answer = pick(random, [chargeToo, chargeToo, leaveOut]);
    answer('j', question.id);
    if (answer === chargeToo) agreed.add(question.id);
    else {
      for (const [of, amount] of before) {
        waived.set(of, (waived.get(of) ?? 0) + amount - (rests().get(of) ?? 0));
      }
    }
  },
  takeOffer: () => {
    const isReady = awaitsInvoice(job());
    const before = invoices().length;
    if (offerInvoice(job())) autoInvSend();
    if (invoices().length !== before + Number(isReady)) odd.push('an offer can’t be taken');
  },
  writeByHand: () => {
    const items = wholeInvoiceOf(job())?.items ?? [line()];
    save({ type: 'invoice', jobId: 'j', status: 'draft', items });
  },
  /** Some of it is left for another invoice, or is a better price. */
  lowerByHand: (random) => {
    const invoice = editable(random);
    const [first, ...others] = invoice?.items ?? [];
    if (!invoice || !first) return;
    const lowered = { ...first, price: 7 };
    rewrite(invoice, pick(random, [others, [lowered, ...others]]));
  },
  /** It comes to the same, and nobody has to be asked. */
  reword: (random) => {
    const invoice = editable(random);
    const sum = docSubtotal(invoice ?? {});
    const [first, ...others] = invoice?.items ?? [];
    const isDiscounted = others.some((item) => lineTotal(item) < 0);
    if (!invoice || !first || lineTotal(first) < 50 || isDiscounted) return;
    const part = { ...first, price: lineTotal(first) - 40, qty: 1 };
    const typed = (price: number) => ({ id: `t${++works}`, desc: 'Labour', qty: 1, price });
    const asked = asksFor();
    rewrite(invoice, pick(random, [[typed(sum)], [part, ...others, typed(40)]]));
    const isSimple = !isRepriced && !waived.size && !removed.size && invoices().length === 1;
    if (isSimple && Math.abs(asksFor() - asked) > 1) odd.push('a word costs money');
    isReworded = true;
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
  isReworded = isRepriced = false;
  odd = [];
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
    if (docTotal(buildInvoiceFromJob(job()) ?? {}) < 0) odd.push('a discount is billed alone');
    keep(device);
    if (random() < 0.4) sync(device);
  }
  [0, 1, 0, 1].forEach(sync);
  return told;
}

/** What of the work is neither billed nor asked about, and what is asked for again. */
function moneyFaults(works: readonly Piece[]): string[] {
  const charged = (amounts: readonly number[]) => sumOf(amounts.filter((amount) => amount > 0));
  const billedFor = (some: readonly Piece[]) => {
    const names = some.flatMap(({ lines }) => lines.map(({ desc }) => desc));
    const isFor = ({ desc }: LineItem) =>
      desc.split(', ').some((name) => names.includes(name.replace(/ \(.*/, '')));
    const lines = invoices().flatMap(({ items = [] }) => items);
    return charged(lines.filter((item) => isReworded || isFor(item)).map(lineTotal));
  };
  // Of two people who answer apart the later one may have seen another amount.
  const answers = invoices().flatMap(({ pieces = [] }) =>
    pieces.map(({ answer, amount = 0 }) => (answer === 'leave' ? amount : 0)),
  );
  const left = Math.max(sumOf(answers), sumOf(waived.values()));
  // A discount may have been taken off an invoice by hand.
  const given = charged(works.map(({ amount }) => -amount));
  const worth = charged(works.map(({ amount }) => amount));
  const forgotten = worth - billedFor(works) - asksFor() - left - given;
  const again = works.filter((piece) => {
    const missing = Math.max(0, piece.amount - billedFor([piece]));
    return !isReworded && (rests().get(piece.id) ?? 0) > missing + 1;
  });
  return [
    ...(forgotten > 1 ? [`${forgotten} are forgotten`] : []),
    ...again.map(({ id }) => `${id} is asked for again`),
  ];
}

/** What is wrong with the job in the end, from what its customer reads. */
function faults(): string[] {
  const account = accountOf(job());
  const works = account.pieces.filter(({ of }) => !of);
  const found = [...odd, ...moneyFaults(works.filter(({ state }) => state === 'billed'))];
  for (const { id, lines, state } of works) {
    const { desc } = lines[0]!;
    const on = invoices().filter(({ items = [] }) => items.some((item) => item.desc === desc));
    const out = on.filter((invoice) => invoice.status !== 'draft' && !removed.has(invoice.id));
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
