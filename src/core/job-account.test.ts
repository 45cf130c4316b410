/*
 * Pins down how a job's work is split into pieces, each open, unclear or billed, and what follows
 * from that for its invoices and its status. An account is built from a job and its records
 * (quotes, invoices, the quote of its series, expenses), and the other functions are asked about
 * that account. A piece has the id of the job, line or quote it stands for; what is left of one
 * that was billed in part is a further piece, which points back by 'of'. The fixtures at the top
 * serve the tests on whole pieces, and a second set further down, worth $4,250, serves those on
 * parts. They are shared between tests, so changing an amount in one shifts the expected numbers
 * in many rows.
 */
import { expect, test } from 'vitest';
import { billsPart } from './billed-amounts';
import {
  billedLater,
  dearerInvoice,
  type JobAccount,
  othersForSameWork,
  billedStatus,
  isOpen,
  jobAccount,
  type JobRecords,
  jobWorth,
  lateQuote,
  noteOf,
  nextToBill,
} from './job-account';
import type { BilledPiece, Doc, Expense, Job, LineItem } from './types';

/**
 * The price is a string here and a number in other tests, so both forms are covered.
 */
const job: Job = { id: 'j', status: 'done', type: 'Deck', price: '1300' };
/**
 * Worth 2 × 40 = 80. A job's own line has no GST of its own.
 */
const line = { id: 'l', desc: 'Skip hire', qty: '2', price: 40 };
/**
 * Worth 80 plus 10% GST, so 88. That it is approved matters: rows that need an offer without a yes
 * override the status.
 */
const quote: Doc = {
  id: 'q',
  number: 'QT-1',
  type: 'quote',
  status: 'approved',
  gst: '10',
  items: [{ desc: 'Step', qty: '1', price: '80' }],
};
/**
 * Without pieces it stands for an invoice that doesn't note what it bills; such a one counts as
 * billing the job's work as a whole.
 */
const sent: Doc = { id: 'i', number: 'INV-1', type: 'invoice', status: 'sent' };
/**
 * Without 'as const' the status would widen to string, and the object would no longer fit a Doc.
 */
const paid = { ...sent, id: 'p', status: 'paid' } as const;

/** 'q! j?' reads: the quote is open, and only a person can tell about the price. */
const MARKS = { open: '!', unclear: '?', billed: '' };

// Each row gives the ids of the expected pieces in order, with their marks. In 'j? q!' an approved
// quote stands beside a price: the quote is to be billed, but whether it already covers the price
// is for a person to say. Where 'becomes' is left out, the job's status must not move, as when a
// line was added after the invoice. With one invoice sent and another paid, the job becomes
// 'invoiced', not 'paid'.
test.each<{
  what: string;
  job?: Partial<Job>;
  docs?: Doc[];
  seriesQuote?: Doc;
  pieces: string;
  becomes?: 'invoiced' | 'paid';
}>([
  { what: 'its price and its lines', job: { lineItems: [line] }, pieces: 'j! l!' },
  { what: 'a quote beside its price', docs: [quote], pieces: 'j? q!' },
  { what: 'a quote beside nothing', job: { price: 0 }, docs: [quote], pieces: 'q!' },
  {
    what: 'the extra quote on an invoice',
    docs: [quote, { ...sent, pieces: [{ id: 'q' }] }],
    pieces: 'j? q',
  },
  {
    what: 'work that came after the invoice',
    job: { status: 'paid', lineItems: [line] },
    docs: [{ ...paid, pieces: [{ id: 'j' }] }],
    pieces: 'j l!',
  },
  {
    what: 'all of it on two invoices',
    job: { lineItems: [line] },
    docs: [
      { ...sent, pieces: [{ id: 'l' }] },
      { ...paid, pieces: [{ id: 'j' }] },
    ],
    pieces: 'j l',
    becomes: 'invoiced',
  },
  {
    what: 'all of it on a paid invoice',
    docs: [quote, { ...paid, pieces: [{ id: 'j' }, { id: 'q' }] }],
    pieces: 'j q',
    becomes: 'paid',
  },
  {
    what: 'the quote that it was made from, which an approved one may replace',
    job: { id: 'q_job', price: '' },
    docs: [
      { ...quote, status: 'sent' },
      { ...quote, id: 'x' },
    ],
    pieces: 'q? x!',
  },
  {
    what: 'the quote that it waited for, which an approved one may replace',
    job: {
      price: 0,
      _log: [
        { t: 1, by: '', a: 'new' },
        { t: 2, by: '', a: 'set-status', f: 'quote-pending' },
        { t: Date.UTC(2026, 1), by: '', a: 'set', f: 'status', o: 'quote-pending', n: 'confirmed' },
      ],
    },
    docs: [
      { ...quote, status: 'sent', createdAt: '2026-01-05T00:00:00Z' },
      { ...quote, id: 'x', createdAt: '2026-02-05T00:00:00Z' },
      { ...quote, id: 'y', status: 'sent', createdAt: '2026-02-06T00:00:00Z' },
    ],
    pieces: 'q? x!',
  },
  {
    what: 'a price beside a quote that has become the invoice itself, or is gone',
    docs: [{ ...sent, pieces: [{ id: 'i' }] }],
    pieces: 'j?',
  },
  {
    what: 'the last quote of a job that was booked without an approval',
    job: { price: '' },
    docs: [
      { ...quote, status: 'draft' },
      { ...quote, id: 'x', status: 'sent' },
    ],
    pieces: 'x!',
  },
  { what: 'a price that was never quoted', docs: [{ ...quote, status: 'sent' }], pieces: 'j!' },
  {
    what: 'an empty quote',
    docs: [{ ...quote, items: [{ desc: ' ', qty: 1, price: '' }] }],
    pieces: 'j!',
  },
  {
    what: 'what its series was quoted at, beside extra work',
    job: { price: 0 },
    docs: [{ ...quote, id: 'x' }],
    seriesQuote: quote,
    pieces: 'j! x!',
  },
  // As older versions left it.
  { what: 'everything billed elsewhere', job: { status: 'invoiced' }, docs: [quote], pieces: 'q' },
  {
    what: 'everything, closed by hand',
    job: { status: 'finalised', lineItems: [line] },
    pieces: 'j l',
  },
  {
    what: 'everything on an older invoice',
    job: { lineItems: [line] },
    docs: [sent],
    pieces: 'j l',
    becomes: 'invoiced',
  },
  {
    what: 'a quote in place of its price on an older invoice',
    job: { lineItems: [line] },
    docs: [{ ...quote, invoicedId: 'i' }, sent],
    pieces: 'q l',
    becomes: 'invoiced',
  },
])('a job has $what', ({ job: change, docs = [], seriesQuote, pieces, becomes }) => {
  const account = jobAccount({ ...job, ...change }, { docs, seriesQuote });
  // Compares one string, so a wrong order of the pieces fails as well as a wrong state. A billed
  // piece shows as its bare id.
  expect(account.pieces.map(({ id, state }) => id + MARKS[state]).join(' ')).toBe(pieces);
  // One piece that is open or unclear is enough to keep the job open. No id in the table holds
  // either mark, so the string can be searched for them.
  expect(isOpen(account)).toBe(/[!?]/.test(pieces));
  // Gets the unchanged job, which is 'done', and not the row's: the answer has to come from the
  // account.
  expect(billedStatus(job, account)).toBe(becomes);
});

test('a card shows the price beside the quotes until somebody knows whether they cover it', () => {
  // The line of 80 is on the job in each case, so it is part of all the sums below.
  const worth = (change: Partial<Job>, records: JobRecords) =>
    jobWorth(jobAccount({ ...job, lineItems: [line], ...change }, records));
  // 88 for the quote with its GST and 80 for the line make 168. The price of 1300 is kept apart,
  // as adding it could count the same work twice.
  expect(worth({}, { docs: [quote] })).toEqual({ agreed: 168, unclear: 1300 });
  const billed = { ...sent, gst: '10', pieces: [{ id: 'j' }, { id: 'q' }, { id: 'l' }] };
  // Once an invoice has billed the price beside the quote, the doubt is over: 1300 + 88 + 80 =
  // 1468. The invoice's own GST adds nothing to the price or the line.
  expect(worth({}, { docs: [quote, billed] })).toEqual({ agreed: 1468, unclear: 0 });
  expect(worth({ price: 0 }, { docs: [], seriesQuote: quote })).toEqual({
    agreed: 168,
    unclear: 0,
  });
});

test('an invoice bills what is certain, with one kind of GST', () => {
  // Differs from the first quote in its GST, which is what keeps the two off one invoice.
  const other: Doc = { ...quote, id: 'x', gst: '0', createdAt: '2026' };
  const due = (change: Partial<Job>) => {
    const account = jobAccount({ ...job, lineItems: [line], ...change }, { docs: [quote, other] });
    // Gives two lists of ids: what goes on the next invoice, and what has to wait for another.
    return [nextToBill(account), billedLater(account)].map((pieces) => pieces.map(({ id }) => id));
  };
  // The price is missing from both lists because it is unclear beside the quotes. The line, which
  // has no GST setting of its own, goes along with the first quote.
  expect(due({})).toEqual([['q', 'l'], ['x']]);
  // With 'priceOnTop' somebody has said that the price comes on top of the quotes, so it is
  // certain and joins the invoice.
  expect(due({ priceOnTop: true })).toEqual([['j', 'q', 'l'], ['x']]);
});

/**
 * The item has the id of the job, and by that the charge is matched to the piece 'j'.
 */
const claim = { id: 'j', desc: 'Deck', qty: 1, price: 1300 };
const first: Doc = { ...sent, items: [claim], pieces: [{ id: 'j', amount: 1300 }] };
/**
 * The number in the id is what had been billed before: after 1300 the price rose to 1400, and this
 * piece is the 100 between them.
 */
const extra = { id: 'j+1300', of: 'j', amount: 100 };

// The price is 1450 unless a row says otherwise. Billed at 1300, it leaves 'extra' 150; with a
// rise of 100 billed or left as well, 50. A yes to 100 holds only while the price is 1400: at 1450
// the whole 150 is asked about again. What was never charged in full is a 'balance': 450 of
// ongoing work leaves 1000. An invoice that doesn't say how much it billed leaves nothing to ask,
// since no difference can be worked out.
test.each<{ what: string; price?: number; job?: Partial<Job>; docs: Doc[]; rest?: string }>([
  { what: 'as it was billed', price: 1300, docs: [first] },
  { what: 'dearer', docs: [first], rest: 'Deck (extra) 150?' },
  { what: 'cheaper', price: 1200, docs: [first] },
  {
    what: 'as dear as its invoice was made',
    docs: [{ ...first, items: [{ ...claim, price: 1450 }] }],
  },
  {
    what: 'dearer, with a discount on its invoice',
    docs: [{ ...first, items: [{ ...claim, price: 900 }] }],
    rest: 'Deck (extra) 150?',
  },
  {
    what: 'dearer than somebody has dictated',
    docs: [{ ...first, items: [{ id: 'x', desc: 'All of it', qty: 1, price: 1400 }] }],
    rest: 'Deck (extra) 50?',
  },
  {
    what: 'dearer, billed before invoices said how much',
    docs: [{ ...first, pieces: [{ id: 'j' }] }],
  },
  { what: 'dearer, on an invoice that notes nothing', docs: [first, paid] },
  {
    what: 'dearer again',
    docs: [first, { ...paid, pieces: [extra] }],
    rest: 'Deck (extra) 50?',
  },
  {
    what: 'dearer again after somebody has left the first rise',
    docs: [{ ...first, pieces: [...first.pieces!, { ...extra, answer: 'leave' }] }],
    rest: 'Deck (extra) 50?',
  },
  {
    what: 'dearer than somebody has said yes to',
    docs: [{ ...first, pieces: [...first.pieces!, { ...extra, answer: 'charge' }] }],
    rest: 'Deck (extra) 150?',
  },
  {
    what: 'as dear as somebody has said yes to',
    price: 1400,
    docs: [{ ...first, pieces: [...first.pieces!, { ...extra, answer: 'charge' }] }],
    rest: 'Deck (extra) 100!',
  },
  {
    what: 'left by one and billed by another',
    price: 1400,
    docs: [
      { ...first, pieces: [...first.pieces!, { ...extra, answer: 'leave' }] },
      { ...paid, pieces: [extra] },
    ],
  },
  {
    what: 'billed by the rise alone, as the first invoice was deleted',
    docs: [{ ...paid, pieces: [extra] }],
    rest: 'Deck (balance) 1350?',
  },
  {
    what: 'ongoing, and billed in part',
    job: { ongoing: true },
    docs: [{ ...first, items: [{ ...claim, price: 450 }] }],
    rest: 'Deck (balance) 1000?',
  },
  {
    what: 'billed in part, and not ongoing any more',
    docs: [
      {
        ...first,
        items: [{ ...claim, price: 450 }],
        pieces: [{ id: 'j', amount: 1300, ongoing: true }],
      },
    ],
    rest: 'Deck (balance) 1000?',
  },
  {
    what: 'ongoing, and billed in part with words of one’s own',
    job: { ongoing: true },
    docs: [{ ...first, items: [{ id: 'x', desc: 'First claim', qty: 1, price: 450 }] }],
    rest: 'Deck (balance) 1000?',
  },
])('a job that is $what has the rest $rest', ({ price = 1450, job: change, docs, rest }) => {
  const account = jobAccount({ ...job, price, ...change }, { docs });
  // Only the rest of a piece has 'of'; the piece itself is left out here.
  const rests = account.pieces.filter(({ of }) => of);
  const shown = rests.map(
    ({ lines, state }) => `${lines[0]!.desc} ${lines[0]!.price}${MARKS[state]}`,
  );
  expect(shown.join()).toBe(rest ?? '');
  // A rest keeps the job open even where it is only a question.
  expect(isOpen(account)).toBe(!!rest);
  // What a card shows is the price, however it's billed.
  expect(jobWorth(account).agreed).toBe(price);
});

/**
 * Its id is that of the job, so this line is the charge for the job's price.
 */
const deck = { id: 'j', desc: 'Deck', qty: 1, price: 4000 };
const rail = { id: 'l', desc: 'Towel rail', qty: 2, price: 125 };
/** Worth $4,250 when it was billed. */
const whole: Doc = {
  ...sent,
  items: [deck, rail],
  pieces: [
    { id: 'j', amount: 4000, ongoing: true },
    { id: 'l', amount: 250, ongoing: true },
  ],
};
/**
 * Follows an invoice that charged 2000 of the deck's 4000.
 */
const balance = { id: 'j+2000', of: 'j', amount: 2000, ongoing: true };
/**
 * The id 'x' belongs to no piece, so such a line can only be set against the work by its amount.
 * Negative amounts serve as discounts or as earlier claims taken off.
 */
const typed = (price: number) => ({ id: 'x', desc: 'Labour', qty: 1, price });
/**
 * Only the items are lowered. The pieces still say 4000 and 250, what the work was worth, and the
 * gap of 2000 is what makes this a part payment.
 */
const half = { ...whole, items: [{ ...deck, price: 2000 }, rail] };
const nextFor = (piece: BilledPiece, ...items: LineItem[]): Doc => ({
  ...paid,
  items,
  pieces: [piece],
});
/**
 * The answer 'leave' on the balance closes the 2000 that was not charged, so that nobody is asked
 * about it again.
 */
const thatsAll = { ...half, pieces: [...half.pieces!, { ...balance, answer: 'leave' as const }] };

// Charges without a matching id fill the pieces in order: of 2125 in other words all goes to the
// deck, which leaves 1875 and the whole towel rail. A gap of 99 cents from rounding is not asked
// about. A minus line on a first invoice is a discount and leaves nothing. On a later one it can
// be an earlier claim: 3000 less 2000 bills 1000, so of the deck's 4000 another 1000 is left. If
// the job has that discount itself, it leaves nothing there either.
test.each<{ what: string; job?: Partial<Job>; docs: Doc[]; left?: string }>([
  { what: 'all of it', docs: [whole] },
  { what: 'half of it', docs: [half], left: 'Deck (balance) 2000?' },
  {
    what: 'not what was out of stock',
    docs: [{ ...whole, items: [deck] }],
    left: 'Towel rail 250?',
  },
  {
    what: 'nothing any more',
    docs: [{ ...whole, items: [] }],
    left: 'Deck 4000?, Towel rail 250?',
  },
  { what: 'it split up', docs: [{ ...whole, items: [{ ...deck, price: 2500 }, typed(1750)] }] },
  { what: 'it in other words', docs: [{ ...whole, items: [typed(4250)] }] },
  {
    what: 'it split up, without what was out of stock',
    docs: [{ ...whole, items: [{ ...deck, price: 2500 }, typed(1500)] }],
    left: 'Towel rail 250?',
  },
  {
    what: 'a deposit in other words',
    docs: [{ ...whole, items: [typed(2125)] }],
    left: 'Deck (balance) 1875?, Towel rail 250?',
  },
  {
    what: 'more for one thing and less for another',
    docs: [
      {
        ...whole,
        items: [
          { ...deck, price: 3900 },
          { ...rail, price: 175 },
        ],
      },
    ],
  },
  { what: 'it with a discount', docs: [{ ...whole, items: [deck, rail, typed(-300)] }] },
  { what: 'it rounded down', docs: [{ ...whole, items: [{ ...deck, price: 3999.01 }, rail] }] },
  {
    what: 'half of what has become cheaper',
    job: { price: 3000 },
    docs: [half],
    left: 'Deck (balance) 1000?',
  },
  { what: 'as much as is left of it', job: { price: 2000 }, docs: [half] },
  { what: 'half of it, and that’s all', docs: [thatsAll] },
  {
    what: 'half of it, and that’s all, put in other words since',
    docs: [{ ...thatsAll, items: [typed(2250)] }],
  },
  {
    what: 'half of it, and that was all before it became dearer',
    job: { price: 4300 },
    docs: [thatsAll],
    left: 'Deck (extra) 300?',
  },
  {
    what: 'half of it, and then a second part',
    docs: [half, { ...paid, items: [{ ...deck, id: 'j+2000', price: 500 }], pieces: [balance] }],
    left: 'Deck (balance) 1500?',
  },
  {
    what: 'half of it, and then a part with some of that taken off',
    docs: [half, nextFor(balance, { ...deck, id: 'j+2000', price: 1500 }, typed(-500))],
    left: 'Deck (balance) 1000?',
  },
  {
    what: 'half of it, and by then the rest with a discount',
    docs: [
      {
        ...whole,
        items: [...half.items, { ...deck, id: 'j+2000', price: 2000 }, typed(-50)],
        pieces: [...whole.pieces!, balance],
      },
    ],
  },
  {
    what: 'all work to date, less the earlier claims',
    docs: [half, nextFor(balance, typed(3000), typed(-2000))],
    left: 'Deck (balance) 1000?',
  },
  {
    what: 'all work to date, less the earlier claims, to the end',
    docs: [
      half,
      nextFor(balance, typed(3000), typed(-2000)),
      nextFor({ ...balance, id: 'j+3000', amount: 1000 }, typed(4000), typed(-3000)),
    ],
  },
  {
    what: 'half of it, and the rest with a discount that was on the job by then',
    job: { lineItems: [rail, { id: 'd', desc: 'Goodwill', qty: 1, price: -50 }] },
    docs: [half, nextFor(balance, typed(2000), typed(-50))],
  },
  {
    what: 'the rest with a discount, on a job that was billed before invoices told parts',
    docs: [
      { ...whole, pieces: [{ id: 'j', amount: 3000 }, whole.pieces![1]!], items: [deck, rail] },
      nextFor({ id: 'j+3000', of: 'j', amount: 1000 }, typed(1000), typed(-50)),
    ],
  },
  {
    what: 'a quarter of it, and the rest in other words and another line',
    docs: [
      { ...half, items: [{ ...deck, price: 1000 }, rail] },
      {
        ...paid,
        items: [typed(2000), { ...deck, id: 'j+3000', price: 1000 }],
        pieces: [balance, { ...balance, id: 'j+3000', amount: 1000 }],
      },
    ],
  },
  {
    what: 'half of all in other words, with the other half on another one',
    docs: [
      { ...whole, items: [typed(2125)] },
      {
        ...paid,
        items: [typed(2125)],
        pieces: [balance, { id: 'l+125', of: 'l', amount: 125, ongoing: true }],
      },
    ],
  },
  {
    what: 'the rest in one line, as its deposit invoice was deleted',
    docs: [
      {
        ...paid,
        items: [{ ...deck, id: 'j+1000', price: 3250 }],
        pieces: [
          { id: 'j+1000', of: 'j', amount: 3000, ongoing: true },
          { id: 'l+0', of: 'l', amount: 250, ongoing: true },
        ],
      },
    ],
    left: 'Deck (balance) 1000?',
  },
  {
    what: 'half of it, and somebody has left the rest at a lower price',
    job: { price: 3900 },
    docs: [
      {
        ...whole,
        items: [typed(2000)],
        pieces: [
          ...whole.pieces!,
          { ...balance, amount: 1900, answer: 'leave' },
          { id: 'l+0', of: 'l', amount: 250, answer: 'leave' },
        ],
      },
    ],
  },
  {
    what: 'half of it, which was all, and what it has become dearer by since',
    job: { price: 4100 },
    docs: [
      {
        ...whole,
        items: [typed(2000), { ...deck, id: 'j+4000', price: 100 }],
        pieces: [
          ...whole.pieces!,
          { ...balance, answer: 'leave' },
          { id: 'l+0', of: 'l', amount: 250, answer: 'leave' },
          { id: 'j+4000', of: 'j', amount: 100, ongoing: true },
        ],
      },
    ],
  },
  {
    what: 'less, as somebody has said, and as much less once more',
    docs: [
      {
        ...whole,
        items: [{ ...deck, price: 3600 }, rail],
        pieces: [...whole.pieces!, { id: 'j+3800', of: 'j', amount: 200, answer: 'leave' }],
      },
    ],
    left: 'Deck (balance) 200?',
  },
  {
    what: 'a deposit that was lowered since, and all the rest in other words',
    docs: [
      { ...whole, items: [typed(1800)], pieces: [whole.pieces![0]!] },
      { ...nextFor(balance, typed(2450)), pieces: [balance, whole.pieces![1]!] },
    ],
  },
  {
    what: 'half of it, and the rest of it nowhere any more',
    docs: [half, { ...paid, items: [], pieces: [balance] }],
    left: 'Deck (balance) 2000?',
  },
  {
    what: 'less, as somebody has put a discount on the job since',
    job: { lineItems: [rail, { id: 'd', desc: 'Goodwill', qty: 1, price: -50 }] },
    docs: [{ ...whole, items: [{ ...deck, price: 3950 }, rail] }],
  },
  {
    what: 'a price that was filled in later',
    job: { price: 330, lineItems: [] },
    docs: [{ ...sent, items: [typed(330)], pieces: [{ id: 'j', amount: 0, ongoing: true }] }],
  },
  {
    what: 'half of the quote that it was itself',
    job: { price: 0, lineItems: [] },
    docs: [{ ...sent, items: [typed(2000)], pieces: [{ id: 'i', amount: 4000, ongoing: true }] }],
    left: 'Work completed (balance) 2000?',
  },
  {
    what: 'what a crew member has added, and half of the rest',
    job: { lineItems: [{ ...rail, price: 0 }] },
    docs: [{ ...half, pieces: [whole.pieces![0]!, { id: 'l', amount: 0, ongoing: true }] }],
    left: 'Deck (balance) 2000?',
  },
])('of an invoice that bills $what, $left is asked about', ({ job: change, docs, left = '' }) => {
  // Without a change from the row the job is worth 4000 + 250, just what the invoices above were
  // made for.
  const worth = { ...job, price: 4000, lineItems: [rail], ...change };
  const account = jobAccount(worth, { docs });
  const rests = account.pieces.filter(({ of }) => of);
  // Shows the amount of the piece and not the price of its line, as the towel rail is two at 125.
  const asked = rests.map(
    ({ lines: [item], amount, state }) => `${item!.desc} ${amount}${MARKS[state]}`,
  );
  expect(asked.join(', ')).toBe(left);
  expect(isOpen(account)).toBe(!!left);
  // Its next invoice has a name of its own for it.
  const names = docs.flatMap(({ pieces = [] }) => pieces.map(({ id }) => id));
  // Matters where a balance was put on an invoice and then taken off it: 2000 is still all that
  // was billed, but 'j+2000' is already used by that invoice.
  expect(rests.filter(({ id }) => names.includes(id))).toEqual([]);
});

test('an invoice tells by itself whether it leaves some of its work', () => {
  const discounted = { ...whole, items: [deck, rail, typed(-300)] };
  // Charges 1500 for a balance of 2000.
  const lessDeposit = nextFor(balance, typed(2000), typed(-500));
  const parts = [whole, half, thatsAll, discounted, lessDeposit].map(billsPart);
  // The same kind of minus line is read in two ways. On the first invoice, 300 off is a discount
  // and the work is done with; on one for a balance, 500 off means that some is still to be
  // billed.
  expect(parts).toEqual([false, true, false, false, true]);
});

test('work that comes to less than nothing is billed with other work or not at all', () => {
  const goodwill = { id: 'd', desc: 'Goodwill', qty: 1, price: -50 };
  // The price is 0, so these jobs consist of their lines alone.
  const accountOf = (change: Partial<Job>, docs: Doc[] = []) =>
    jobAccount({ ...job, price: 0, ...change }, { docs });
  const due = (account: JobAccount) => nextToBill(account).map(({ id }) => id);
  const alone = accountOf({ lineItems: [goodwill] });
  // An invoice over minus 50 can't be sent, so nothing is due, and the job must not stay open for
  // it.
  expect([due(alone), isOpen(alone)]).toEqual([[], false]);
  const invoice = { ...whole, items: [rail], pieces: [whole.pieces![1]!] };
  // Beside the towel rail the discount can be given: 250 − 50 = 200.
  expect(due(accountOf({ lineItems: [rail, goodwill] }))).toEqual(['l', 'd']);
  // The towel rail is billed by now, which leaves the discount alone again.
  const later = accountOf({ lineItems: [rail, goodwill] }, [invoice]);
  expect([due(later), isOpen(later)]).toEqual([[], false]);
  // The job is worth 200 and the invoice asks for 250, so this is the one to lower.
  expect(dearerInvoice(later)).toBe(invoice);

  // Whoever takes it off that invoice gives it once, whichever way, and not again with later work.
  const hook = { id: 'h', desc: 'Hook', qty: 1, price: 80 };
  const lineItems = [rail, goodwill, hook];
  // The discount is given through the price: 2 × 100 is 50 less than 2 × 125.
  const lowered = { ...invoice, items: [{ ...rail, price: 100 }] };
  // The discount is given as a line under another id, so it has to be recognised by its amount.
  const typedOff = { ...invoice, items: [rail, { ...goodwill, id: 'x' }] };
  const offers = [invoice, lowered, typedOff].map((doc) => due(accountOf({ lineItems }, [doc])));
  // Only while the invoice is as it was does the discount go with the hook, for 80 − 50 = 30. In
  // the other two cases it would be given twice.
  expect(offers).toEqual([['d', 'h'], ['h'], ['h']]);

  // A deposit that is taken off a second invoice gives no discount.
  const deposit = { ...invoice, items: [{ ...rail, qty: 1, price: 100 }] };
  // The deposit charged 100 of 250, hence 'l+100' and 150 to go.
  const rest = { id: 'l+100', of: 'l', amount: 150, ongoing: true };
  const second = nextFor(rest, typed(250), typed(-100));
  // The minus 100 only repeats the deposit: 100 + 150 is the full 250. So the discount of 50 is
  // still to be given with the hook.
  expect(due(accountOf({ lineItems }, [deposit, second]))).toEqual(['d', 'h']);
});

// At a price of 3900 the job is worth 4150, and an unpaid invoice over 4250 asks too much. A paid
// one isn't named, nor is a deposit of 2250. With two parts, 2250 + 2000 stand against 3750, and
// the later part is named. The third invoice there bills only a piece of its own, so it has no
// share in this.
test.each<{ what: string; job?: Partial<Job>; docs?: Doc[]; named?: string }>([
  { what: 'as dear as its invoice' },
  { what: 'cheaper', job: { price: 3900 }, named: 'INV-1' },
  { what: 'cheaper than what is paid', job: { price: 3900 }, docs: [{ ...whole, status: 'paid' }] },
  { what: 'still dearer than its deposit', job: { price: 3900 }, docs: [half] },
  {
    what: 'cheaper than its two parts',
    job: { price: 3500 },
    docs: [
      half,
      { ...half, id: 'k', number: 'INV-2', items: [typed(2000)], pieces: [balance] },
      { ...whole, id: 'm', number: 'INV-3', items: [typed(80)], pieces: [{ id: 'm', amount: 80 }] },
    ],
    named: 'INV-2',
  },
  {
    what: 'cheaper than an older invoice',
    job: { price: 3900 },
    docs: [{ ...sent, items: [deck, rail] }],
    named: 'INV-1',
  },
])('of a job that is $what the invoice $named asks for more', ({ job: change, docs, named }) => {
  const worth = { ...job, price: 4000, lineItems: [rail], ...change };
  // Where no invoice asks too much there is no number, which matches a row without 'named'.
  expect(dearerInvoice(jobAccount(worth, { docs: docs ?? [whole] }))?.number).toBe(named);
});

test('a line that joins an invoiced quote is billed by its name, with the quote’s GST', () => {
  const items = [{ id: 's', desc: 'Step', qty: '1', price: '80' }];
  // Notes the quote at 80, from before the second line joined it.
  const invoice: Doc = { ...sent, items, pieces: [{ id: 'q', amount: 80 }] };
  // The quote now has a line of 40 more. As a bundle it would hide what its lines cost.
  const longer = { ...quote, bundle: true, items: [...items, { ...line, qty: 1 }] };
  const worth = (records: JobRecords) => jobAccount({ ...job, price: 0 }, records).pieces;
  // The second piece is the rest of the quote. The match allows no further line in it, so the step
  // that was already billed must be gone. It isn't a bundle any more, because one line out of it
  // needs its own price.
  expect(worth({ docs: [longer, invoice] })[1]).toMatchObject({
    lines: [{ desc: 'Skip hire', price: 40 }],
    quote: { gst: '10', bundle: false },
  });
  // Bills the joined line as the rest of the quote, after the 80 of the first invoice.
  const second = { ...paid, items: [{ ...line, id: 'q+80', qty: 1 }] };
  const next = { ...longer, items: [...longer.items, { ...line, id: 'm', desc: 'Tap', qty: 1 }] };
  const on = { ...second, pieces: [{ id: 'q+80', of: 'q', amount: 40 }] };
  // Two lines of the same price have joined, one after the other. The one still to bill has to be
  // named, not the one on the second invoice.
  expect(worth({ docs: [next, invoice, on] })[1]).toMatchObject({ lines: [{ desc: 'Tap' }] });
  // Later visits cost what they were billed at.
  const visit = { ...invoice, pieces: [{ id: 'j' }] };
  // The series quote has grown to more than this visit was billed at, and still no rest comes of
  // it.
  expect(worth({ docs: [visit], seriesQuote: longer })).toHaveLength(1);
});

test('a quote that nobody has said yes to is named, and keeps no job open', () => {
  const _log = [{ t: 1, by: '', a: 'new' }];
  const offered: Doc = { ...quote, status: 'sent', createdAt: '2026-01-05T00:00:00Z' };
  // The line is on the job throughout, so there is other work beside the quote.
  const account = (change: Partial<Job>, doc: Doc = offered) =>
    jobAccount({ ...job, price: 0, lineItems: [line], _log, ...change }, { docs: [doc] });
  // The list of pieces has to match in length, so this also proves that the offered quote is not
  // among them.
  expect(account({})).toMatchObject({ unanswered: [offered], pieces: [{ id: 'l' }] });
  // Whoever finishes a job while it waits for its quote hasn't booked it from that.
  const status = (t: number, f: string) => ({
    t: Date.UTC(2026, 1, t),
    by: '',
    a: 'set-status',
    f,
  });
  // Months count from 0 in Date.UTC, so this is 1 February, after the quote was made.
  const waiting = [..._log, status(1, 'quote-pending')];
  expect(account({ _log: [...waiting, status(2, 'done')] }).unanswered).toEqual([offered]);
  // Going from waiting to 'confirmed' is taken as the yes to the quote, though its own status is
  // still 'sent'.
  expect(account({ _log: [...waiting, status(2, 'confirmed')] }).unanswered).toEqual([]);
  // A yes to another price was a yes: somebody has to say what is charged.
  const repriced = { ...offered, approvedTotal: 70 };
  // The yes was to 70, while the quote comes to 88. So it counts as answered and becomes a piece,
  // but an unclear one.
  expect(account({}, repriced)).toMatchObject({
    unanswered: [],
    pieces: [{ state: 'unclear' }, {}],
  });
});

test('a yes that comes after the job was last done may be for new work', () => {
  const done = (day: number) => ({ t: Date.UTC(2026, 1, day), by: '', a: 'set-status', f: 'done' });
  const late = { ...quote, approvedAt: '2026-02-05T00:00:00Z' };
  // The job's own 'doneAt' stays at 3 February in each case; only the log changes.
  const lateOf = (...days: number[]) => {
    const ended = { ...job, doneAt: '2026-02-03T00:00:00Z', _log: days.map(done) };
    return lateQuote(ended, jobAccount(ended, { docs: [late] }));
  };
  // The yes came on the 5th. Without a log 'doneAt' decides. A second 'done' on the 8th lies after
  // the yes, so the quoted work may be finished, and the log counts over the older field.
  expect([lateOf(), lateOf(3), lateOf(3, 8)]).toEqual([late, late, undefined]);
});

test('ongoing work goes on after a progress payment', () => {
  const ongoing = { ...job, ongoing: true };
  const becomes = (amountPaid: number) => {
    const items = [{ desc: 'Deck', qty: 1, price: 1300 }];
    const docs = [{ ...sent, items, amountPaid, pieces: [{ id: 'j' }] }];
    return billedStatus(ongoing, jobAccount(ongoing, { docs }));
  };
  // With 60 of 1300 paid, the status is left alone so that the work can go on. Unpaid or paid in
  // full, the job becomes 'invoiced'; not 'paid', as the invoice itself still says 'sent'.
  expect([0, 60, 1300].map(becomes)).toEqual(['invoiced', undefined, 'invoiced']);
});

test('work that two people have billed apart is told, whichever invoice is asked about', () => {
  const ours = { ...sent, pieces: [{ id: 'j' }, { id: 'l' }] };
  const theirs = { ...paid, pieces: [{ id: 'l' }] };
  const account = jobAccount({ ...job, lineItems: [line] }, { docs: [ours, theirs] });
  // The two overlap in the line 'l' alone, and that is enough.
  expect(othersForSameWork(ours, account)).toEqual([theirs]);
  // This invoice is not among the job's records yet, so both that bill the line are others to it.
  expect(othersForSameWork({ ...theirs, id: 'offered' }, account)).toEqual([ours, theirs]);
  // Without pieces an invoice can't be shown to bill the same work.
  expect(othersForSameWork({ ...sent, id: 'older' }, account)).toEqual([]);

  // One has taken a line off the first invoice for a second one, while the other sent the first as it was.
  const second = { ...paid, items: [deck], pieces: [{ ...balance, id: 'j+0', amount: 4000 }] };
  const twice = (first: Doc) => {
    const docs = [first, second];
    return othersForSameWork(second, jobAccount({ ...job, price: 4000 }, { docs }));
  };
  // The pieces have different ids, 'j' and 'j+0', so what the first invoice charges has to decide.
  // With the deck still on it, the deck is billed twice; with only the towel rail left, it isn't.
  expect([twice(whole), twice({ ...whole, items: [rail] })]).toEqual([[whole], []]);
});

test('the first invoice of a job that was billed elsewhere leaves nothing of that open', () => {
  // Counts as billed by its status alone, as no invoice is on record.
  const closed = { ...job, status: 'invoiced' } as const;
  // The new invoice is for the quote only, but its note also has to take in what the status has
  // covered until now.
  const pieces = noteOf(closed, jobAccount(closed, { docs: [] }), [{ id: 'q' }]);
  const docs = [quote, { ...sent, pieces }];
  // The status no longer says that the work is billed. Without the note, the price of 1300 would
  // come up as unbilled.
  expect(isOpen(jobAccount({ ...closed, status: 'confirmed' }, { docs }))).toBe(false);
});

test('what a crew member paid is named until somebody has decided, and keeps no job open', () => {
  const expense: Expense = { id: 'e', amount: 45, _crewBy: 'sam' };
  const invoice = { ...sent, pieces: [{ id: 'j' }] };
  // The expense is among the records each time; only the job and its invoices differ.
  const account = (change: Partial<Job>, docs: Doc[]) =>
    jobAccount({ ...job, ...change }, { docs, expenses: [expense] });
  expect(account({}, [invoice])).toMatchObject({ crewExpenses: [expense] });
  // An undecided expense doesn't hold back the status.
  expect(billedStatus(job, account({}, [invoice]))).toBe('invoiced');
  // A line made from the expense is the decision to charge it, found by the expense's id.
  expect(account({ lineItems: [{ ...line, fromExpense: 'e' }] }, []).crewExpenses).toEqual([]);
  // An invoice without pieces is taken to have settled the expense too, so old jobs raise no
  // questions.
  expect(account({}, [sent]).crewExpenses).toEqual([]);
});
