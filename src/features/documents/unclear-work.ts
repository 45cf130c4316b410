/** What the records can't tell of a job's next invoice: somebody has to say whether it's charged. */
import { isRepriced } from '#core/agreed-quotes';
import { depositOf } from '#core/document-figures';
import { scopeLine } from '#core/document-lines';
import {
  billedLater,
  isOpen,
  type JobAccount,
  nextToBill,
  noteOf,
  type Piece,
  shownWorth,
  type Since,
} from '#core/job-account';
import { isBilled, isClosed, isFinished } from '#core/job-statuses';
import { docTotal, dollars, shownTotal } from '#core/money';
import { firstPart, paragraphs } from '#core/text';
import type { BilledPiece, Doc, Job } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { accountOf, accountOfQuote } from '#data/job-accounts';
import { lists } from '#data/lists';
import { amend, change, find, put } from '#data/records';
import { _expApplyBill, billedText, chargeOf } from '#features/expenses/billing-on';
import { setJobStatus } from '#features/jobs/job-status';
import { ask } from '#ui/dialogs';
import { endBilledJob } from './job-billing';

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
const leftOff = new Set<string>();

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
function askedWith(piece: Piece, { pieces }: JobAccount): readonly Piece[] {
  const { since } = piece;
  if (!since?.isPart) return [piece];
  return pieces.filter(
    (other) =>
      other.state === 'unclear' &&
      other.since?.isPart &&
      isOnSame(other.since.invoices, since.invoices),
  );
}

function isOnSame(invoices: readonly Doc[], others: readonly Doc[]): boolean {
  return invoices.length === others.length && invoices.every((one, at) => one === others[at]);
}

function questionOf(piece: Piece, account: JobAccount): Question {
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
  const worth = sumOf(
    account.pieces.filter(({ of, invoices: its }) => !of && isOnSame(its, invoices)),
  );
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

function riseQuestion({ id, amount }: Piece, { piece, invoices }: Since): Question {
  const what = find('jobs', piece.id) ? 'Price' : (piece.quote?.number ?? piece.lines[0]!.desc);
  const text = (money: Money) =>
    `${what} went up by ${money(amount)} since ${invoices.at(-1)!.number}`;
  return { id, text, add: 'Add it', leaveOut: 'Leave it' };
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
  const { pieces, invoices } = account;
  const isBought = ({ id }: Piece) =>
    lineItems?.some((line) => line.id === id && line.fromExpense) ?? false;
  // Visits of a series may be billed together.
  const isFirst = !invoices.length && !seriesId;
  return isFirst && pieces.length && pieces.every(isBought)
    ? ['Only what you bought is on it: the work has no price yet.']
    : [];
}

/** Puts it on the next invoice that is built, or on the draft that bills the rest of it. */
export function chargeToo(jobId: string, id: string): void {
  const job = find('jobs', jobId);
  const expense = find('exps', id);
  if (expense) _expApplyBill(expense);
  else if (id === jobId) change('jobs', jobId, { priceOnTop: true });
  else if (!job || !settleRest(job, accountOf(job), id, 'charge')) {
    keepOffered(jobId);
    settleQuote(id, 'approved');
  }
}

/**
 * What the next invoice bills by now stays on it, whatever joins it: beside one more quote nobody could tell any
 * more whether the job's price counts, or the quote that the job was booked from.
 */
function keepOffered(jobId: string): void {
  const job = find('jobs', jobId);
  for (const { id, quote } of job ? nextToBill(accountOf(job)) : []) {
    if (id === jobId && !quote) change('jobs', jobId, { priceOnTop: true });
    else if (quote?.id === id && quote.status !== 'approved') settleQuote(id, 'approved');
  }
}

export function leaveOut(jobId: string, id: string): void {
  if (find('exps', id)) {
    change('exps', id, { billedTo: undefined });
    return;
  }
  const job = find('jobs', jobId);
  if (!job) return;
  const account = accountOf(job);
  const quote = find('docs', id);
  const isRest = account.pieces.some((piece) => piece.id === id && piece.since);
  const mayFollow = isRest
    ? !isFinished(job)
    : quote && (isRepriced(quote) || account.unanswered.includes(quote));
  if (mayFollow) leftOff.add(id);
  else if (isRest) settleRest(job, account, id, 'leave');
  else if (settleQuote(id, 'cancelled')) priceVisits(job, id);
  else if (id === jobId) {
    // Without a price a later visit would be worth what its series was quoted at.
    put('jobs', logChanges(job, { ...job, price: 0, seriesQuoteId: '' }, ['price']));
  }
  // Perhaps nothing else of it was left.
  endBilledJob(jobId);
}

/** The work of a quote may be over without anybody having booked it, and its invoice all that it cost. */
export async function endQuote(quote: Doc): Promise<void> {
  const account = accountOfQuote(quote);
  const rest = account.pieces.find(({ of }) => of === quote.id);
  if (!rest) return;
  const billed = questionOf(rest, account).text(dollars);
  const question = `${billed}. Is nothing left to do or to bill of ${quote.number}?`;
  if (!(await ask(question, { yes: 'That’s all' }))) return;
  // Nobody has said so of what it comes to by now.
  settleRest(find('jobs', quote.jobId) ?? { id: '' }, accountOfQuote(quote), rest.id, 'leave');
  const job = find('jobs', quote.jobId);
  const isAhead = accountOfQuote(quote).pieces.some(
    (piece) => piece.quote && piece.state !== 'billed',
  );
  // What else was bought for it is asked for once it's done.
  if (job?.status === 'quote-pending' && !isAhead) setJobStatus(job, 'done');
}

/**
 * The answer stands on the invoice that the rest counts from, and goes with it. False when there's no such
 * rest.
 */
function settleRest(
  job: Job,
  account: JobAccount,
  id: string,
  answer: 'charge' | 'leave',
): boolean {
  const piece = account.pieces.find((one) => one.id === id);
  if (!piece?.since) return false;
  const { invoices, isPart, isLeftOut } = piece.since;
  const rests = askedWith(piece, account);
  const draft = invoices.findLast(({ status }) => status === 'draft');
  const invoice = draft ?? invoices.at(-1)!;
  const others = (invoice.pieces ?? []).filter(
    (note) => !rests.some((rest) => rest.id === note.id),
  );
  const isAdded = draft && answer === 'charge';
  // A discount that was given since would come to nothing without other work.
  const credits = account.pieces.filter(({ amount, invoices: its }) => amount < 0 && !its.length);
  const added = isAdded ? [...rests, ...credits] : [];
  const notes = isAdded
    ? noteOf(job, account, added)
    : rests.map((rest) => ({ id: rest.id, of: rest.of!, amount: rest.amount, answer }));
  const lines = added.flatMap((piece) => piece.lines);
  const items = [...(invoice.items ?? []), ...lines];
  // Whoever reads one price for all of it has to read what makes it dearer.
  const isNamed = invoice.bundle && invoice.scope?.trim() && (!isPart || isLeftOut);
  const scope = isNamed ? paragraphs(invoice.scope, ...lines.map(scopeLine)) : invoice.scope;
  const answered = { ...invoice, items, scope, pieces: [...others, ...notes] };
  // Gone out elsewhere by now, it stands as it was sent, and the question comes again; deleted, it stays so.
  amend('docs', invoice.id, logLines(invoice.items, items, answered));
  endBilledJob(job.id);
  return true;
}

/** False when there is no such quote. */
function settleQuote(id: string, status: 'approved' | 'cancelled'): boolean {
  const quote = find('docs', id);
  if (!quote) return false;
  // What somebody of the business has said isn't the customer's own yes, which holds for one price.
  put('docs', logChanges(quote, { ...quote, status, approvedExternal: false }, ['status']));
  return true;
}

/** The visits to come cost what the new quote of their series says. */
function priceVisits(job: Job, replacedId: string): void {
  const quote = accountOf(job).quotes.findLast(({ status }) => status === 'approved');
  if (!quote) return;
  for (const visit of lists.jobs) {
    if (visit.seriesQuoteId !== replacedId || isClosed(visit)) continue;
    change('jobs', visit.id, { seriesQuoteId: quote.id });
  }
}
