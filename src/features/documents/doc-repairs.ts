/**
 * Mends documents that older versions, two devices or an interrupted flow left inconsistent. Each
 * pass changes only what its rule names.
 */
import { neverLeft, SETTLEMENT, standingPayments } from '#core/document-figures';
import { guarded } from '#core/guard';
import { billedStatus } from '#core/job-account';
import { docTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { isPaidOnline } from '#core/payment-methods';
import { grouped } from '#core/records';
import type { Doc, Job, Payment, SentLogEntry } from '#core/types';
import { lists } from '#data/lists';
import { accountOf } from '#data/job-accounts';
import { amend, find } from '#data/records';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { advanceSeries } from '#features/jobs/job-series';
import { correctionId } from './doc-money';
import { keepsNumber, numberAfter } from './doc-numbers';

/**
 * Ties quotes to the invoice that bills them: one that was deleted and came back, since somebody was
 * working on it, would be made a second time. Older invoices don't say which quotes they bill: an
 * approved one is billed by the invoice that its job got after the approval.
 */
export function backfillQuoteInvoiceLinks(): void {
  const invoices = lists.docs.filter(({ type }) => type === 'invoice');
  const billedBy = new Map(
    invoices.flatMap(({ id, pieces = [] }) => pieces.map((piece) => [piece.id, id] as const)),
  );
  const older = invoices.filter(({ jobId, pieces }) => jobId && !pieces);
  for (const quote of lists.docs) {
    const { id, type, status, jobId, invoicedId, approvedAt } = quote;
    if (type !== 'quote' || invoicedId) continue;
    let invoiceId = billedBy.get(id);
    if (!invoiceId && status === 'approved') {
      const approved = Date.parse(approvedAt ?? '') || _docCreatedTs(quote);
      invoiceId = older.find(
        (invoice) => invoice.jobId === jobId && _docCreatedTs(invoice) >= approved,
      )?.id;
    }
    if (invoiceId) amend('docs', id, { invoicedId: invoiceId });
  }
}

/**
 * Gives older drafts the scope that their job's quote was approved with. What says which work it bills has
 * its own, and what the customer has stays as it went out.
 */
export function backfillInvoiceScope(): void {
  const scopes = new Map<string, string>();
  for (const { type, status, jobId, bundle, scope } of lists.docs) {
    if (type === 'quote' && status === 'approved' && jobId && bundle && scope?.trim()) {
      if (!scopes.has(jobId)) scopes.set(jobId, scope);
    }
  }
  for (const { id, type, status, jobId, bundle, scope, pieces } of lists.docs) {
    const approved = scopes.get(jobId ?? '');
    const isBare = !bundle && !scope?.trim() && !pieces;
    if (approved && isBare && type === 'invoice' && status === 'draft') {
      amend('docs', id, { bundle: true, scope: approved });
    }
  }
}

/**
 * Two people who bill the same work apart may number its invoice differently, and a device that hears late of a
 * send may number it anew: either number can stand in the end. The customer pays by the one that they have.
 */
export function repairSentNumbers(): void {
  const byTime = (a: SentLogEntry, b: SentLogEntry) => Number(a.at > b.at) - Number(a.at < b.at);
  // Messages about a document carry no number.
  const numbered = lists.sentLog.filter(({ docNumber }) => docNumber).sort(byTime);
  const sentAs = new Map(numbered.map(({ docId, docNumber }) => [docId, docNumber]));
  const issued = lists.docs.filter(keepsNumber);
  const knownAs = ({ id, number, numberGiven }: Doc) =>
    sentAs.get(id) || (typeof numberGiven === 'string' ? numberGiven : number);
  const isRight = (doc: Doc) => knownAs(doc) === doc.number;
  // Older versions gave documents that shared a number another one after they had gone out.
  const taken = new Set(issued.filter(isRight).map(({ number }) => number));
  for (const doc of issued) {
    const number = knownAs(doc);
    if (!isRight(doc) && !taken.has(number)) amend('docs', doc.id, { number });
  }
}

/**
 * Numbers come from each device's own list, so two devices can give out the same one. What has left
 * the business keeps its number, and of drafts alone the oldest does: every device decides alike.
 */
export function repairDocNumberClashes(): void {
  const numbered = lists.docs.filter(({ number = '' }) => /^[A-Z]+-\d+$/.test(number));
  for (const [number, group] of grouped(numbered, (doc) => doc.number)) {
    if (group.length < 2) continue;
    const drafts = group.filter((doc) => !keepsNumber(doc));
    const issued = drafts.length < group.length;
    drafts.sort((a, b) => _docCreatedTs(a) - _docCreatedTs(b));
    for (const { id } of issued ? drafts : drafts.slice(1)) {
      amend('docs', id, { number: numberAfter(number) });
    }
  }
}

/**
 * Nobody is asked to send what is called sent. Older versions called a draft so with its first payment, and one
 * that was paid becomes it where somebody else has put work on it meanwhile.
 */
export function repairUnsentInvoices(): void {
  for (const doc of lists.docs) {
    const { id, type, status, payments = [], _when, _set } = doc;
    if (type !== 'invoice' || status !== 'sent' || !_when?.status || !neverLeft(doc)) continue;
    const isByPayment = payments.some(
      (payment) => _when[`payments/${payment.id}`] === _when.status,
    );
    if (isByPayment || _set) amend('docs', id, { status: 'draft' });
  }
}

/**
 * Whoever marks an invoice paid records all that was owing as far as their device knew. What had come in
 * by then elsewhere is taken off again, or it would count as income twice.
 */
export function repairSettledTwice(): void {
  for (const { id, payments = [] } of lists.docs) {
    for (const payment of payments) {
      if (payment.id?.startsWith(SETTLEMENT) && payment.method === 'other')
        takeOffMissed(id, payment);
    }
  }
}

function takeOffMissed(docId: string, settlement: Payment): void {
  const doc = find('docs', docId)!;
  const { payments = [], amountPaid } = doc;
  const { id = '', date, method } = settlement;
  const earlier = payments.filter((payment) => payment.date < date);
  // The id says how many payments the device knew.
  if (earlier.length <= Number(id.slice(SETTLEMENT.length))) return;
  // An invoice that became cheaper, or was paid again later, has more than its total for good reason.
  const cameBefore = earlier.reduce((sum, { amount }) => sum + toNumber(amount), 0);
  const certain = Math.max(0, toNumber(settlement.amount) - cameBefore);
  const standing = standingPayments(payments).find(
    (payment) => payment.date === date && payment.method === method,
  );
  const over = toNumber(amountPaid) - docTotal(doc);
  const missed = toCents(Math.min(over, toNumber(standing?.amount) - certain));
  if (missed <= 0) return;
  const correction = { id: correctionId(settlement, payments), date, method, amount: -missed };
  amend('docs', docId, {
    payments: [...payments, correction],
    amountPaid: toCents(toNumber(amountPaid) - missed),
  });
}

/** Somebody may have made a quote of an invoice before they heard that its customer has paid it by card. */
export function repairPaidQuotes(): void {
  const isPaid = ({ type, amountPaid, payments }: Doc) =>
    type === 'quote' && toNumber(amountPaid) > 0 && payments?.some(isPaidOnline);
  for (const { id } of lists.docs.filter(isPaid)) amend('docs', id, { type: 'invoice' });
}

/** Closes the jobs that stayed open although all of them has been billed; answers how many. */
export function repairSentInvoiceJobStates(): number {
  const jobs = new Map(lists.jobs.map((job) => [job.id, job]));
  const closed = new Map<string, Job>();
  for (const doc of lists.docs) {
    const job = jobs.get(doc.jobId ?? '');
    if (job && doc.type === 'invoice' && missedInvoice(job, doc)) closed.set(job.id, job);
  }
  for (const [id, job] of closed) {
    const status = billedStatus(job, accountOf(job));
    // Whoever opens the job again from now on means it.
    amend('jobs', id, { status, ...(job.invoiceDeleted && { invoiceDeleted: true }) });
    guarded('job to its crew member', () => crewSyncJobById(id));
    guarded('next job of the series', () => advanceSeries(id));
  }
  return closed.size;
}

/**
 * Whether a job hasn't heard that its invoice went out, or was paid. Whoever opens it again after that means
 * it.
 */
function missedInvoice(job: Job, invoice: Doc): boolean {
  const { status = 'pending', invoiceDeleted, _log } = job;
  const isPaid = invoice.status === 'paid';
  if (!isPaid && invoice.status !== 'sent') return false;
  // One person may have sent an invoice of it while another one marked the first as paid. Older jobs stay.
  const isBehind = invoice.pieces && status === (isPaid ? 'invoiced' : 'paid');
  if (!isBehind && !['pending', 'confirmed', 'done'].includes(status)) return false;
  const billed = billedStatus(job, accountOf(job));
  if (!billed || billed === status) return false;
  // Whoever deletes an invoice that has gone out by then gets it back, and hasn't meant to open its job.
  if (isBehind || status === 'done' || invoiceDeleted === invoice.id) return true;
  const changed = _log?.findLast(({ a, f }) => a === 'set-status' || f === 'status');
  return invoice.status === 'sent' && (changed?.t ?? 0) <= sentTime(invoice);
}

/** In older versions a part payment made a draft sent, without the stamp of a sending. */
function sentTime(invoice: Doc): number {
  const payment = invoice._log?.find(({ a }) => a === 'part-paid');
  return Date.parse(invoice.sentAt ?? '') || (payment?.t ?? _docCreatedTs(invoice));
}

/** When a document was created, for ordering. Only older ones lack the stamp. */
function _docCreatedTs(doc: Doc): number {
  return Date.parse(doc.createdAt ?? '') || Number(/^d_(\d+)/.exec(doc.id)?.[1] ?? doc._u ?? 0);
}
