/** What a person's answer changes of the work that the records couldn't tell about. */
import { isRepriced } from '#core/agreed-quotes';
import { scopeLine } from '#core/document-lines';
import { type JobAccount, nextToBill, noteOf } from '#core/job-account';
import { isClosed, isFinished } from '#core/job-statuses';
import { dollars } from '#core/money';
import { paragraphs } from '#core/text';
import type { Doc, Job } from '#core/types';
import { logChanges, logLines } from '#data/change-log';
import { accountOf, accountOfQuote } from '#data/job-accounts';
import { lists } from '#data/lists';
import { amend, change, find, put } from '#data/records';
import { _expApplyBill } from '#features/expenses/billing-on';
import { amendJobStatus } from '#features/jobs/job-status';
import { ask } from '#ui/dialogs';
import { endBilledJob } from './job-billing';
import { askedWith, leftOff, questionOf } from './unclear-work';

/** Puts it on the next invoice that is built, or on the draft that bills the rest of it. */
export function chargeToo(jobId: string, id: string): void {
  const job = find('jobs', jobId);
  const expense = find('exps', id);
  if (expense) _expApplyBill(expense);
  else if (id === jobId) change('jobs', jobId, { priceOnTop: true });
  else if (job && settleRest(job, accountOf(job), id, 'charge')) endBilledJob(jobId);
  else {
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
  const job = find('jobs', quote.jobId);
  // Nobody has said so of what it comes to by now.
  settleRest(job, accountOfQuote(quote), rest.id, 'leave');
  const isAhead = accountOfQuote(quote).pieces.some(
    (piece) => piece.quote && piece.state !== 'billed',
  );
  // Billed without being done, it would stay a visit to make, and be forgotten with its invoice. Somebody else may
  // have booked it meanwhile: that stands.
  if (job?.status === 'quote-pending' && !isAhead) amendJobStatus(job, 'done');
  endBilledJob(quote.jobId);
}

/**
 * The answer stands on the invoice that the rest counts from, and goes with it. False when there's no such
 * rest.
 */
function settleRest(
  job: Job | undefined,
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
  const isAdded = job && draft && answer === 'charge';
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
