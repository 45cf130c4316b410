/**
 * What a job is worth, and what of it has been billed. Its work comes in pieces: its own price, each
 * quote that was agreed on, and each of its lines. Whoever has to know asks here and nowhere else.
 */
import { isBilled, isFinished, isOpenedAgain } from './job-statuses';
import { docTotal, hasGst, isSettled } from './money';
import { toNumber } from './numbers';
import { withEntryIds } from './record-versions';
import { byText } from './text';
import type { BilledPiece, Doc, Expense, Job, LineItem } from './types';

export interface Piece extends BilledPiece {
  /** As they stand on an invoice. */
  readonly lines: readonly LineItem[];
  /** Says their GST and their scope. What the job itself holds has those of its invoice. */
  readonly quote?: Doc;
  /** `unclear` is open as well, but only a person can tell whether the quotes cover it. */
  readonly state: 'open' | 'unclear' | 'billed';
  /** Where it's billed. Two people may do so before they hear of each other, and elsewhere counts as well. */
  readonly invoices: readonly Doc[];
}

export interface JobAccount {
  readonly pieces: readonly Piece[];
  /** All that were written for it, agreed on or not, the oldest first. */
  readonly quotes: readonly Doc[];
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
}

export function jobAccount(job: Job, { docs, seriesQuote, expenses = [] }: JobRecords): JobAccount {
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
  const agreed = agreedQuotes(job, written, invoices, isOld);
  const quotes = agreed.map((quote): Piece => {
    const state = billed((invoice) => billsQuote(invoice, quote));
    // The others may be for extra work, or revise this one.
    const mayBeReplaced = quote.status !== 'approved' && agreed.length > 1;
    return asked({ id: quote.id, lines: workOf(quote.items), quote, ...state }, mayBeReplaced);
  });
  const lines = workOf(withEntryIds(job).lineItems).map((line): Piece => {
    const id = line.id!;
    return { id, lines: [ownLine(line)], ...billedOwn(id) };
  });
  // An invoice may bill a quote that was deleted since, or have been that quote itself.
  const known = new Set([job.id, ...[...quotes, ...lines].map(({ id }) => id)]);
  const isQuotedElsewhere = invoices.some(({ pieces }) => pieces?.some(({ id }) => !known.has(id)));
  const price = ownPrice(job, seriesQuote).map((work): Piece => {
    const piece: Piece = { ...work, id: job.id, ...billedOwn(job.id) };
    const mayBeCovered = (quotes.length > 0 || isQuotedElsewhere) && !work.quote && !job.priceOnTop;
    return asked(piece, mayBeCovered);
  });
  // On what was billed before invoices noted their work, the quotes had taken the place of the price.
  const isReplaced = quotes.length > 0 && isOld && !seriesQuote;
  const isCharged = ({ id }: Expense) =>
    job.lineItems?.some(({ fromExpense }) => fromExpense === id);
  return {
    pieces: [...(isReplaced ? [] : price), ...quotes, ...lines],
    quotes: written,
    invoices,
    crewExpenses: isOld ? [] : expenses.filter((expense) => !isCharged(expense)),
  };
}

/** What other work may stand for waits until somebody has said whether it's charged as well. */
function asked(piece: Piece, mayBeCovered: boolean): Piece {
  return piece.state === 'open' && mayBeCovered ? { ...piece, state: 'unclear' } : piece;
}

/** Undefined on an invoice from before they noted their work. */
function notes({ pieces }: Doc, id: string): boolean | undefined {
  return pieces?.some((piece) => piece.id === id);
}

export function billsQuote(invoice: Doc, { id, invoicedId }: Doc): boolean {
  return notes(invoice, id) ?? invoicedId === invoice.id;
}

/**
 * The quotes that were approved or billed, and the one that the job was booked from, whether or not
 * anybody marked that approved.
 */
function agreedQuotes(
  job: Job,
  written: readonly Doc[],
  invoices: readonly Doc[],
  isOld: boolean,
): readonly Doc[] {
  const quotes = written.filter(
    ({ status, items }) => status !== 'cancelled' && status !== 'void' && workOf(items).length,
  );
  const source = isOld ? undefined : bookedFrom(job, quotes);
  const agreed = quotes.filter(
    (quote) =>
      quote.status === 'approved' ||
      quote === source ||
      invoices.some((invoice) => billsQuote(invoice, quote)),
  );
  const isAgreed = agreed.length || invoices.length || toNumber(job.price) > 0;
  return isAgreed ? agreed : quotes.slice(-1);
}

/** The quote that a job was booked from. What was written later is for extra work. */
function bookedFrom(job: Job, quotes: readonly Doc[]): Doc | undefined {
  const source = quotes.find((quote) => isMadeFrom(job, quote));
  const time = bookedAt(job);
  if (source || time === undefined || toNumber(job.price) > 0) return source;
  const earlier = quotes.filter(({ createdAt = '' }) => !(Date.parse(createdAt) > time));
  return earlier.find(({ status }) => status === 'approved') ?? earlier.at(-1);
}

/** When a job was made, or had waited for its quote. */
function bookedAt({ status, _log = [] }: Job): number | undefined {
  if (status === 'quote-pending') return undefined;
  const statuses = _log.filter(({ a, f }) => a === 'set-status' || f === 'status');
  const waited = statuses.findLastIndex(
    ({ a, f, n }) => (a === 'set-status' ? f : n) === 'quote-pending',
  );
  return (waited < 0 ? _log.find(({ a }) => a === 'new') : statuses[waited + 1])?.t;
}

/** A job that somebody booked from a quote has an id that follows from it. */
function isMadeFrom(job: Job, { id }: Doc): boolean {
  return job.id === `${id}_job`;
}

/** A visit without a price of its own is worth the quote that its series was booked from. */
function ownPrice({ type, price }: Job, quote?: Doc): Pick<Piece, 'lines' | 'quote'>[] {
  const amount = toNumber(price);
  const desc = type || 'Work completed';
  if (amount > 0) return [{ lines: [{ desc, qty: '1', price: amount, unit: 'item' }] }];
  return quote ? [{ lines: workOf(quote.items), quote }] : [];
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
  const first = pieces.find(({ quote }) => quote)?.quote;
  return pieces.filter(({ quote }) => !quote || hasGst(quote) === (!!first && hasGst(first)));
}

/** Whether work is left that stands on no invoice. */
export function isOpen({ pieces }: JobAccount): boolean {
  return pieces.some(({ state }) => state !== 'billed');
}

/** An invoice that was made and never went out. */
export function unsentInvoice({ invoices }: JobAccount): Doc | undefined {
  return invoices.find(({ status }) => status === 'draft');
}

/** Whether a job is over and somebody still has to make an invoice of it, or to send one. */
export function needsInvoice(job: Job, account: JobAccount): boolean {
  const isOver = isFinished(job) && job.status !== 'finalised';
  return isOver && (isOpen(account) || unsentInvoice(account) !== undefined);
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
  { pieces, invoices }: JobAccount,
  billed: readonly BilledPiece[],
): BilledPiece[] {
  // What was billed elsewhere must not become open by the job's first invoice.
  const elsewhere = invoices.length ? [] : pieces.filter(({ state }) => state === 'billed');
  return Array.from(new Set([...billed, ...elsewhere].map(({ id }) => id)), (id) => ({ id }));
}

/** The other invoices that bill some of an invoice's work, whether or not it's stored itself. */
export function othersForSameWork(invoice: Doc, { pieces, invoices }: JobAccount): Doc[] {
  const shared = pieces.filter(({ id }) => notes(invoice, id));
  const isOlderOn = (other: Doc) => shared.some((piece) => piece.invoices.includes(other));
  return invoices.filter(
    (other) =>
      other.id !== invoice.id &&
      (other.pieces?.some(({ id }) => notes(invoice, id)) ?? isOlderOn(other)),
  );
}

/** What a job comes to, and beside it what its approved quotes may cover. */
export function jobWorth({ pieces }: JobAccount): {
  readonly agreed: number;
  readonly unclear: number;
} {
  const sum = (isUnclear: boolean) =>
    pieces
      .filter(({ state }) => (state === 'unclear') === isUnclear)
      .reduce((total, piece) => total + worthOf(piece), 0);
  return { agreed: sum(false), unclear: sum(true) };
}

/** With GST where a quote says so. */
function worthOf({ lines, quote }: Piece): number {
  return docTotal({ items: lines, ...(quote && { gst: quote.gst ?? '0' }) });
}

/** The quote that says what the later visits of a job's series cost. */
export function seriesQuoteOf(job: Job, { pieces }: JobAccount): Doc | undefined {
  if (toNumber(job.price) > 0) return undefined;
  return bookedFrom(
    job,
    pieces.flatMap(({ quote }) => quote ?? []),
  );
}
