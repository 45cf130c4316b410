/**
 * What a job is worth, and what of it has been billed. Its work comes in pieces: its own price, each
 * quote that was agreed on, and each of its lines. What its invoices leave of one, or what it has become dearer
 * by since, is a piece as well. Whoever has to know asks here and nowhere else.
 */
import { agreedQuotes, bookedFrom, isMadeFrom, isRepriced } from './agreed-quotes';
import {
  billsQuote,
  notes,
  restId,
  restLine,
  settledAmounts,
  settledBefore,
  typedDiscounts,
} from './billed-amounts';
import { owingOn } from './document-figures';
import { isBilled, isFinished, isOpenedAgain, lastDoneAt } from './job-statuses';
import { docSubtotal, docTotal, hasGst, HALF_CENT, isSettled } from './money';
import { toCents, toNumber } from './numbers';
import { withEntryIds } from './record-versions';
import { byText } from './text';
import type { BilledPiece, Doc, Expense, Job, LineItem } from './types';

export interface Piece extends BilledPiece {
  /** What it's worth by now, before GST. */
  readonly amount: number;
  /** As they stand on an invoice. */
  readonly lines: readonly LineItem[];
  /** Says their scope. What the job itself holds has that of its invoice. */
  readonly quote?: Doc;
  /** Whether their invoice adds GST; undefined for what the job itself holds, which goes with any. */
  readonly hasGst?: boolean;
  /** `unclear` is open as well, but only a person can tell whether the customer is charged. */
  readonly state: 'open' | 'unclear' | 'billed';
  /** Where it's billed. Two people may do so before they hear of each other, and elsewhere counts as well. */
  readonly invoices: readonly Doc[];
  /** How much of it somebody has let go: no invoice asks for that. */
  readonly left?: number;
  /** On what its invoices leave of a piece. */
  readonly since?: Since;
}

export interface Since {
  readonly piece: Piece;
  /** What has billed that so far, the oldest first. */
  readonly invoices: readonly Doc[];
  /** They were for a part of it, whether or not it has become dearer as well. */
  readonly isPart: boolean;
  /** Whole lines aren't on them, and nothing else of it. */
  readonly isLeftOut: boolean;
}

export interface JobAccount {
  readonly pieces: readonly Piece[];
  /** All that were written for it, agreed on or not, the oldest first. */
  readonly quotes: readonly Doc[];
  /** The quotes that nobody has said yes to: they're asked about, and keep no job open. */
  readonly unanswered: readonly Doc[];
  readonly invoices: readonly Doc[];
  /** What crew members have paid for it, while nobody has said whether the customer is charged. */
  readonly crewExpenses: readonly Expense[];
}

/** What there is about a job. */
export interface JobRecords {
  /** Its quotes and invoices, and the invoices of its quotes. */
  readonly docs: readonly Doc[];
  /** On a later visit, the quote that its series was booked from. */
  readonly seriesQuote?: Doc | undefined;
  /** Those that crew members have tagged to it. Supervisors neither see nor charge them. */
  readonly expenses?: readonly Expense[];
  /** Whether an invoice that is made of a quote by now adds GST; without it, as the quote says. */
  readonly addsGst?: (quote: Doc) => boolean;
}

/** What the customer reads where nobody has described it. */
const WORK = 'Work completed';

export function jobAccount(
  job: Job,
  { docs, seriesQuote, expenses = [], addsGst = hasGst }: JobRecords,
): JobAccount {
  const invoices = docs.filter(({ type }) => type === 'invoice');
  // A job that was closed without an invoice has been billed elsewhere.
  const isElsewhere = isBilled(job) && !invoices.length && !job.invoiceDeleted;
  const isClosed = job.status === 'finalised' || isElsewhere;
  const isOld = isClosed || invoices.some(({ pieces }) => !pieces);
  const billed = (isOn: (invoice: Doc) => boolean): Pick<Piece, 'state' | 'invoices'> => {
    const its = invoices.filter(isOn);
    return { state: its.length || isClosed ? 'billed' : 'open', invoices: its };
  };
  const billedOwn = (id: string) => billed((invoice) => notes(invoice, id) ?? true);

  const written = docs
    .filter(({ type }) => type === 'quote')
    .toSorted((a, b) => byText(a.createdAt, b.createdAt));
  const standing = written.filter(
    ({ status, items }) => status !== 'cancelled' && status !== 'void' && workOf(items).length,
  );
  const agreed = agreedQuotes(job, standing, invoices, isOld);
  const quotes = agreed.map((quote): Piece => {
    const state = billed((invoice) => billsQuote(invoice, quote));
    // The others may be for extra work, or revise this one.
    const mayBeReplaced = quote.status !== 'approved' && agreed.length > 1;
    const piece = { id: quote.id, ...priced(workOf(quote.items)), quote, ...state };
    return asked(piece, mayBeReplaced || isRepriced(quote));
  });
  const lines = workOf(withEntryIds(job).lineItems).map((line): Piece => {
    const id = line.id!;
    return { id, ...priced([ownLine(line)]), ...billedOwn(id) };
  });
  // An invoice may bill a quote that was deleted since, or have been that quote itself.
  const known = new Set([job.id, ...[...quotes, ...lines].map(({ id }) => id)]);
  const isQuotedElsewhere = invoices.some(({ pieces }) =>
    pieces?.some(({ id, of = id }) => !known.has(of)),
  );
  const price = ownPrice(job, seriesQuote).map((work): Piece => {
    const piece: Piece = { ...work, id: job.id, ...billedOwn(job.id) };
    const mayBeCovered = (quotes.length > 0 || isQuotedElsewhere) && !work.quote && !job.priceOnTop;
    return asked(piece, mayBeCovered);
  });
  // On what was billed before invoices noted their work, the quotes had taken the place of the price.
  const isReplaced = quotes.length > 0 && isOld && !seriesQuote;
  const isCharged = ({ id }: Expense) =>
    job.lineItems?.some(({ fromExpense }) => fromExpense === id);
  const pieces = [...(isReplaced ? [] : price), ...quotes, ...lines, ...invoices.flatMap(turned)];
  const withGst = (piece: Piece): Piece => {
    const { quote, invoices: its } = piece;
    return quote ? { ...piece, hasGst: its.length ? its.some(hasGst) : addsGst(quote) } : piece;
  };
  return {
    pieces: (isClosed ? pieces : withoutCredits(withRests(job, pieces, invoices), invoices)).map(
      withGst,
    ),
    quotes: written,
    unanswered: isOld ? [] : standing.filter((quote) => !agreed.includes(quote)),
    invoices,
    crewExpenses: isOld ? [] : expenses.filter((expense) => !isCharged(expense)),
  };
}

function priced(lines: readonly LineItem[]): Pick<Piece, 'lines' | 'amount'> {
  return { lines, amount: toCents(docSubtotal({ items: lines })) };
}

/** What other work may stand for waits until somebody has said whether it's charged as well. */
function asked(piece: Piece, mayBeCovered: boolean): Piece {
  return piece.state === 'open' && mayBeCovered ? { ...piece, state: 'unclear' } : piece;
}

/** Of a quote that somebody has made an invoice of in its form, only that invoice tells what it came to. */
function turned(invoice: Doc): Piece[] {
  const { id, pieces = [], description } = invoice;
  const amount = pieces.find((note) => note.id === id)?.amount;
  if (!amount) return [];
  const line = { id, desc: description || WORK, qty: '1', price: amount, unit: 'item' };
  return [{ id, ...priced([line]), state: 'billed', invoices: [invoice] }];
}

/**
 * Adds what the invoices leave of each piece: they are for a part of it, or it has become dearer since. Whether
 * the customer is charged for that, only a person can tell.
 */
function withRests(job: Job, pieces: readonly Piece[], invoices: readonly Doc[]): Piece[] {
  const settledOf = settledAmounts(pieces, invoices, job.ongoing);
  return pieces.flatMap((piece) => {
    const { id, lines, quote, state } = piece;
    const { billed, settled, noted, isPart } = settledOf(id);
    const isOld = piece.invoices.some((invoice) => !invoice.pieces);
    // Its first invoice may have been deleted while another one bills what came on top.
    if (isOld || (state !== 'billed' && !settled)) return piece;
    const its = invoices
      .filter((invoice) => invoice.pieces?.some((note) => (note.of ?? note.id) === id))
      .toSorted((a, b) => byText(a.createdAt, b.createdAt));
    // A later visit costs what its series was quoted at then, whatever becomes of that quote.
    const isVisit = quote && quote.id !== id;
    const worth = isVisit ? Math.min(piece.amount, noted) : piece.amount;
    const left = Math.max(0, Math.min(settled, worth) - billed);
    const begun: Piece = { ...piece, amount: worth, left, state: 'billed', invoices: its };
    const amount = toCents(worth - settled);
    if (amount < HALF_CENT || worth < 0) return begun;

    const rest = restId(id, settled, its);
    const isCharged = its.some((invoice) =>
      invoice.pieces?.some(
        (note) => note.id === rest && note.answer === 'charge' && note.amount === amount,
      ),
    );
    const word = isPart ? 'balance' : 'extra';
    const { line, isLeftOut } = restLine(rest, lines, its, amount, word);
    return [
      begun,
      {
        id: rest,
        of: id,
        amount,
        lines: [line],
        ...(quote && { quote: { ...quote, items: [line], bundle: false, scope: '' } }),
        state: isCharged ? 'open' : 'unclear',
        invoices: [],
        since: { piece: begun, invoices: its, isPart, isLeftOut },
      },
    ];
  });
}

/** A discount goes on an invoice with other work: what comes to less than nothing waits for more. */
function withoutCredits(pieces: readonly Piece[], invoices: readonly Doc[]): readonly Piece[] {
  const left = withDiscountsGiven(pieces, invoices);
  const open = left.filter(({ state }) => state === 'open');
  if (sumOf(open) >= 0) return left;
  return left.map((piece) => (open.includes(piece) ? { ...piece, state: 'billed' } : piece));
}

/**
 * Whoever gives a discount later is told what the last invoice comes to, and takes it off there, by a line or by a
 * lower price: it's billed then, and what that lacks isn't asked about.
 */
function withDiscountsGiven(pieces: readonly Piece[], invoices: readonly Doc[]): readonly Piece[] {
  const credits = pieces.filter(({ state, amount }) => state === 'open' && amount < 0);
  if (!credits.length) return pieces;
  const rests = pieces.filter(({ of }) => of);
  const typed = coveredBy(typedDiscounts(invoices), credits);
  const others = credits.filter((piece) => !typed.includes(piece));
  const lowered = coveredBy(sumOf(rests), others);
  // An invoice that lacks more than that is for a part.
  const isLowered = lowered.length > 0 && sumOf([...rests, ...lowered]) < HALF_CENT;
  const given = isLowered ? [...typed, ...lowered] : typed;
  const its = invoices.slice(-1);
  return pieces
    .filter((piece) => !isLowered || !rests.includes(piece))
    .map((piece) => (given.includes(piece) ? { ...piece, state: 'billed', invoices: its } : piece));
}

/** The discounts that an amount is enough for, the oldest first. */
function coveredBy(amount: number, credits: readonly Piece[]): Piece[] {
  let left = amount;
  return credits.filter((credit) => {
    const isCovered = left + credit.amount > -HALF_CENT;
    if (isCovered) left += credit.amount;
    return isCovered;
  });
}

function sumOf(pieces: readonly Piece[]): number {
  return pieces.reduce((sum, { amount }) => sum + amount, 0);
}

/** A visit without a price of its own is worth the quote that its series was booked from. */
function ownPrice(
  { id, type, price }: Job,
  quote?: Doc,
): Pick<Piece, 'lines' | 'amount' | 'quote'>[] {
  const amount = toNumber(price);
  const desc = type || WORK;
  if (amount > 0) return [priced([{ id, desc, qty: '1', price: amount, unit: 'item' }])];
  return quote ? [{ ...priced(workOf(quote.items)), quote }] : [];
}

/** Without the lines that nobody has filled in. */
function workOf(lines: readonly LineItem[] | undefined): readonly LineItem[] {
  // One record that arrived with something else there must not empty a whole list.
  if (!Array.isArray(lines)) return [];
  return lines.filter((line: LineItem) => String(line?.desc ?? '').trim() || toNumber(line?.price));
}

function ownLine({ id, desc, qty, price, unit, _crew, _by }: LineItem): LineItem {
  return {
    id: id!,
    desc: String(desc ?? ''),
    qty: String(qty || 1),
    price: toNumber(price),
    unit: unit || 'item',
    ...(_crew && { _crew, _by: _by ?? '' }),
  };
}

/** What the next invoice bills: all that is certain. */
export function nextToBill({ pieces }: JobAccount): Piece[] {
  return forOneInvoice(pieces.filter(({ state }) => state === 'open'));
}

/** What is as certain, and waits for an invoice of its own. */
export function billedLater(account: JobAccount): Piece[] {
  const next = nextToBill(account);
  return account.pieces.filter((piece) => piece.state === 'open' && !next.includes(piece));
}

/** A document has GST on all its lines or on none: what differs goes on an invoice of its own. */
export function forOneInvoice(pieces: readonly Piece[]): Piece[] {
  const first = pieces.find(({ quote }) => quote);
  return pieces.filter((piece) => !piece.quote || piece.hasGst === first?.hasGst);
}

/** Whether work is left that stands on no invoice. */
export function isOpen({ pieces }: JobAccount): boolean {
  return pieces.some(({ state }) => state !== 'billed');
}

/** An invoice that was made and never went out. */
export function unsentInvoice({ invoices }: JobAccount): Doc | undefined {
  return invoices.find(({ status }) => status === 'draft');
}

/** The unpaid invoice that asks for more than its work is worth by now. */
export function dearerInvoice({ pieces, invoices }: JobAccount): Doc | undefined {
  const works = pieces.filter(({ of, state }) => !of && state === 'billed');
  const credit = sumOf(works.filter(({ amount, invoices: its }) => amount < 0 && !its.length));
  return invoices.findLast((invoice) => {
    const { status, pieces: billed = [] } = invoice;
    const worth = works
      .filter(({ invoices: its }) => its.includes(invoice))
      .reduce((sum, { id, amount }) => {
        const note = billed.find((one) => (one.of ?? one.id) === id);
        // A later part bills what the earlier ones have left.
        return sum + (note ? Math.max(0, amount - settledBefore(note)) : amount);
      }, credit);
    const isUnpaid = (status === 'draft' || status === 'sent') && owingOn(invoice) > 0;
    return isUnpaid && docSubtotal(invoice) - worth >= HALF_CENT;
  });
}

/** The quote that the customer has said yes to when the job was over already: that may be new work. */
export function lateQuote(job: Job, { pieces }: JobAccount): Doc | undefined {
  // What was agreed while it was open again has been done by now.
  const doneAt = lastDoneAt(job);
  const isLate = ({ approvedAt = '' }: Doc) => Date.parse(approvedAt) > doneAt;
  return pieces.find(
    ({ id, state, quote }) => state === 'open' && quote?.id === id && isLate(quote),
  )?.quote;
}

/** Whether a job is over and somebody still has to price it, to make an invoice of it, or to send one. */
export function needsInvoice(job: Job, account: JobAccount): boolean {
  const isOver = isFinished(job) && job.status !== 'finalised';
  const isDue = isOpen(account) || unsentInvoice(account) !== undefined || isUnpriced(job, account);
  return isOver && isDue;
}

/**
 * Whether a job is done and nobody has said what it costs: agencies order work without a price. Visits of a
 * series may be billed together.
 */
export function isUnpriced({ status, seriesId }: Job, account: JobAccount): boolean {
  return status === 'done' && !seriesId && !account.invoices.length && !isOpen(account);
}

/** The quote that hasn't gone out yet. One that the job was booked from needn't any more. */
export function unsentQuote(job: Job, { quotes }: JobAccount): Doc | undefined {
  return quotes.findLast(
    (quote) =>
      (quote.status ?? 'draft') === 'draft' && !quote.invoicedId && !isMadeFrom(job, quote),
  );
}

/**
 * What its invoices make of a job; undefined while there is none, work is left to bill, or somebody has
 * opened it again. Ongoing work goes on while an invoice of it is only part-paid.
 */
export function billedStatus(job: Job, account: JobAccount): 'invoiced' | 'paid' | undefined {
  const { invoices } = account;
  if (!invoices.length || isOpen(account) || isOpenedAgain(job)) return undefined;
  if (job.ongoing && invoices.some(isPartPaid)) return undefined;
  const isOwing = ({ status = 'draft' }: Doc) => !['paid', 'cancelled', 'void'].includes(status);
  if (!invoices.some(isOwing)) return 'paid';
  // Whoever has closed it by hand needs no invoice for that.
  return job.status === 'finalised' ? undefined : 'invoiced';
}

function isPartPaid(invoice: Doc): boolean {
  const paid = toNumber(invoice.amountPaid);
  return paid > 0 && !isSettled(paid, docTotal(invoice));
}

/** What an invoice notes that bills these pieces. */
export function noteOf(
  job: Job,
  { pieces, invoices }: JobAccount,
  billed: readonly BilledPiece[],
): BilledPiece[] {
  // What was billed elsewhere must not become open by the job's first invoice.
  const elsewhere = invoices.length ? [] : pieces.filter(({ state }) => state === 'billed');
  const ids = new Set(billed.map(({ id }) => id));
  const isLine = ({ id }: BilledPiece) =>
    id !== job.id && pieces.some((piece) => piece.id === id && !piece.quote);
  const hasNoPrice =
    [...pieces, ...billed].every(isLine) && !invoices.some((invoice) => notes(invoice, job.id));
  return [
    // One that somebody fills in later may stand on this invoice by then.
    ...(hasNoPrice ? [{ id: job.id, amount: 0, ongoing: true }] : []),
    ...billed.map(({ id, of, amount }) => ({ id, ...(of && { of }), amount, ongoing: true })),
    ...elsewhere.filter(({ id }) => !ids.has(id)).map(({ id }) => ({ id })),
  ];
}

/** The other invoices that bill some of an invoice's work, whether or not it's stored itself. */
export function othersForSameWork(
  invoice: Doc,
  { pieces, invoices }: Pick<JobAccount, 'pieces' | 'invoices'>,
): Doc[] {
  const others = invoices.filter(({ id }) => id !== invoice.id);
  const shared = pieces.filter(({ id }) => notes(invoice, id));
  const isOlderOn = (other: Doc) => shared.some((piece) => piece.invoices.includes(other));
  // What an earlier one had left for it may have gone out all the same: somebody else has sent that as it was.
  const settledOn = (some: readonly Doc[], id: string) => settledAmounts(pieces, some)(id).settled;
  const twice = (invoice.pieces ?? []).flatMap((note) => {
    const whole = pieces.find(({ id }) => id === note.of);
    if (!whole || settledOn(invoices, whole.id) <= whole.amount) return [];
    return settledOn(others, whole.id) > settledBefore(note) ? whole.id : [];
  });
  return others.filter(
    (other) =>
      other.pieces?.some(
        ({ id, of = id }) => (notes(invoice, id) || twice.includes(of)) && notes(other, id),
      ) ?? isOlderOn(other),
  );
}

/** What a job comes to, and beside it what its approved quotes may cover. */
export function jobWorth({ pieces, unanswered }: JobAccount): {
  readonly agreed: number;
  readonly unclear: number;
} {
  const quote = unanswered.at(-1);
  if (!pieces.length && quote) return { agreed: docTotal(quote), unclear: 0 };
  const sum = (isUnclear: boolean) =>
    pieces
      // What a piece is worth by now includes what it has become dearer by.
      .filter(({ of, state }) => !of && (state === 'unclear') === isUnclear)
      .reduce((total, piece) => total + shownWorth(piece), 0);
  return { agreed: sum(false), unclear: sum(true) };
}

/** What a piece comes to where people read it: with GST where it's quoted. */
export function shownWorth({ lines, hasGst }: Piece): number {
  return docTotal({ items: lines, gst: hasGst ? '10' : '0' });
}

/** The quote that says what the later visits of a job's series cost. */
export function seriesQuoteOf(job: Job, { pieces }: JobAccount): Doc | undefined {
  if (toNumber(job.price) > 0) return undefined;
  return bookedFrom(
    job,
    pieces.flatMap(({ quote }) => quote ?? []),
  );
}
