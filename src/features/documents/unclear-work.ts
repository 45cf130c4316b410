/** What the records can't tell of a job's next invoice: somebody has to say whether it's charged. */
import { isRepriced } from '#core/agreed-quotes';
import { depositOf } from '#core/document-figures';
import {
  billedLater,
  isOpen,
  type JobAccount,
  nextToBill,
  type Piece,
  shownWorth,
  type Since,
} from '#core/job-account';
import { isBilled } from '#core/job-statuses';
import { docTotal, shownTotal } from '#core/money';
import { firstPart } from '#core/text';
import type { BilledPiece, Doc, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { find } from '#data/records';
import { billedText, chargeOf } from '#features/expenses/billing-on';

/** How an amount is written, or spoken. */
type Money = (amount: number) => string;

export interface UnclearWork {
  readonly jobId: string;
  readonly id: string;
  readonly text: (money: Money) => string;
  /** What the button says that puts it on an invoice; none where somebody else has to say yes first. */
  readonly add?: string;
  readonly leaveOut: string;
}

/**
 * What somebody has left off the invoice on offer: the customer can still say yes to a quote, and the rest of work
 * that isn't done yet is still to bill.
 */
export const leftOff = new Set<string>();

/** Each offer asks anew. */
export function forgetLeftOff(): void {
  leftOff.clear();
}

/** What is said once nothing is asked any more: what was left out keeps its job open. */
export function nothingToBill(jobs: readonly Job[]): string {
  const isLeft = jobs.some((job) => isOpen(accountOf(job)));
  return isLeft ? 'Nothing to bill yet' : 'Nothing left to bill';
}

export function unclearWork(job: Job): UnclearWork[] {
  const account = accountOf(job);
  const { pieces, unanswered, crewExpenses } = account;
  const isAsked = ({ id }: BilledPiece) => !leftOff.has(id);
  const isSettled = isBilled(job) && !isOpen(account);
  const unclear = pieces.filter((piece) => piece.state === 'unclear' && isAsked(piece));
  return [
    ...unclear
      .filter((piece) => askedWith(piece, account)[0] === piece)
      .map((piece) => questionOf(piece, account)),
    ...(isSettled ? [] : unanswered.filter(isAsked)).map(quoteQuestion),
    ...crewExpenses.map((expense) => ({
      id: expense.id,
      text: (money: Money) => notOn(billedText(expense), money(chargeOf(expense))),
      add: 'Add it',
      leaveOut: 'Don’t charge it',
    })),
  ].map((question) => ({ ...question, jobId: job.id }));
}

type Question = Omit<UnclearWork, 'jobId'>;

/** What an invoice leaves is one question, whichever of its work that is missing from. */
export function askedWith(piece: Piece, { pieces }: JobAccount): readonly Piece[] {
  const { since } = piece;
  if (!since?.isPart) return [piece];
  return pieces.filter(
    (other) =>
      other.state === piece.state &&
      other.since?.isPart &&
      isOnSame(other.since.invoices, since.invoices),
  );
}

function isOnSame(invoices: readonly Doc[], others: readonly Doc[]): boolean {
  return invoices.length === others.length && invoices.every((one, at) => one === others[at]);
}

export function questionOf(piece: Piece, account: JobAccount): Question {
  const { id, lines, quote, since } = piece;
  if (since?.isPart) return partQuestion(askedWith(piece, account), since, account);
  if (since) return riseQuestion(piece, since);
  if (quote && isRepriced(quote)) return quoteQuestion(quote);
  if (quote) return { ...quoteQuestion(quote), leaveOut: 'Another quote replaces it' };
  const amount = docTotal({ items: lines });
  const text = (money: Money) => notOn('Price of the job itself', money(amount));
  return { id, text, add: 'Add it', leaveOut: 'Quote covers it' };
}

function notOn(what: string, amount: string): string {
  return `${what}: ${amount} isn’t on the invoice`;
}

function quoteQuestion(quote: Doc): Question {
  const { id, number, approvedTotal = 0, approvedByPM } = quote;
  const total = shownTotal(quote);
  // A property manager approves each price anew.
  const isTheirs = approvedByPM && isRepriced(quote);
  const next = isTheirs ? '. Send it to your PM again' : '';
  const text = (money: Money) =>
    isRepriced(quote)
      ? `${number}: ${money(total)}, approved at ${money(approvedTotal)}${next}`
      : `${number}, not approved: ${money(total)}`;
  return { id, text, ...(!isTheirs && { add: 'Add it' }), leaveOut: 'Leave it out' };
}

function partQuestion(rests: readonly Piece[], { invoices }: Since, account: JobAccount): Question {
  const numbers = new Intl.ListFormat('en-AU').format(invoices.map(({ number }) => number));
  const [bill, leave] = invoices.length > 1 ? ['bill', 'leave'] : ['bills', 'leaves'];
  const missing = sumOf(rests);
  const begun = account.pieces.filter(({ of, invoices: its }) => !of && isOnSame(its, invoices));
  const letGo = begun.map((piece) => ({
    ...piece,
    lines: [{ desc: '', qty: '1', price: piece.left ?? 0 }],
  }));
  const worth = sumOf(begun) - sumOf(letGo);
  const names = rests.flatMap(({ lines }) => lines.map(({ desc }) => firstPart(desc, '\n')));
  const isLeftOut = rests.every(({ since }) => since?.isLeftOut);
  const text = (money: Money) =>
    isLeftOut
      ? `${numbers} ${leave} out ${names.join(', ')}: ${money(missing)}`
      : `${numbers} ${bill} ${money(worth - missing)} of ${money(worth)}`;
  return { id: rests[0]!.id, text, add: 'Add the rest', leaveOut: 'That’s all' };
}

function sumOf(pieces: readonly Piece[]): number {
  return pieces.reduce((sum, piece) => sum + shownWorth(piece), 0);
}

function riseQuestion(rise: Piece, { piece, invoices }: Since): Question {
  const what = find('jobs', piece.id) ? 'Price' : (piece.quote?.number ?? piece.lines[0]!.desc);
  const text = (money: Money) =>
    `${what} went up by ${money(shownWorth(rise))} since ${invoices.at(-1)!.number}`;
  return { id: rise.id, text, add: 'Add it', leaveOut: 'Leave it' };
}

/** What else whoever makes the next invoice has to know, in sentences. */
export function invoiceHints(job: Job, money: Money): string[] {
  const account = accountOf(job);
  return [
    ...depositsAsked(account, money),
    ...laterWork(account),
    ...workWithoutPrice(job, account),
  ];
}

function depositsAsked(account: JobAccount, money: Money): string[] {
  return nextToBill(account).flatMap(({ id, quote }) => {
    const deposit = quote?.id === id ? depositOf(quote) : 0;
    return deposit
      ? `${quote!.number} asked for ${money(deposit)} in advance. If that’s paid, record it on the invoice.`
      : [];
  });
}

/** What the next invoice leaves for another one. */
function laterWork(account: JobAccount): string[] {
  return billedLater(account).flatMap(({ quote, hasGst }) =>
    quote
      ? `${quote.number} has ${hasGst ? '' : 'no '}GST: it waits for an invoice of its own.`
      : [],
  );
}

/** Work by the hour: its receipts alone would go out as all that it costs. */
function workWithoutPrice({ lineItems, seriesId }: Job, account: JobAccount): string[] {
  const { pieces, invoices, unanswered } = account;
  const isBought = ({ id }: Piece) =>
    lineItems?.some((line) => line.id === id && line.fromExpense) ?? false;
  // Visits of a series may be billed together.
  const isFirst = !invoices.length && !seriesId;
  // Its price may be that of the quote that is asked about.
  const isAsked = unanswered.some(({ id }) => !leftOff.has(id));
  return isFirst && !isAsked && pieces.length && pieces.every(isBought)
    ? ['Only what you bought is on it: the work has no price yet.']
    : [];
}
