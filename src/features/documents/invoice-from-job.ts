/** The invoice of a job, built from what its account has open. */
import { owingOn } from '#core/document-figures';
import { scopeLine, scopeOf } from '#core/document-lines';
import {
  forOneInvoice,
  type JobAccount,
  nextToBill,
  noteOf,
  type Piece,
  unsentInvoice,
} from '#core/job-account';
import { isBilled } from '#core/job-statuses';
import { byMaking } from '#core/records';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { accountOf } from '#data/job-accounts';
import { find, lastRestore } from '#data/records';
import { shownAddress } from './doc-recipient';
import { freshDoc, notesFor } from './doc-start';

/**
 * The next invoice of a job, in memory only; null when nothing is certain to be billed, or the job has been
 * cancelled. Several that are built before any is stored take the batch positions 0, 1, 2 …
 */
export function buildInvoiceFromJob(job: Job | null | undefined, batchPosition = 0): Doc | null {
  if (!job || job.status === 'cancelled') return null;
  const account = accountOf(job);
  return invoiceFor(job, account, nextToBill(account), batchPosition);
}

/** The invoice that somebody writes by hand: it holds all that stands on none, certain or not. */
export function wholeInvoiceOf(job: Job): Doc | null {
  const account = accountOf(job);
  const unbilled = account.pieces.filter(({ invoices }) => !invoices.length);
  return invoiceFor(job, account, forOneInvoice(unbilled));
}

function invoiceFor(
  job: Job,
  account: JobAccount,
  pieces: readonly Piece[],
  batchPosition = 0,
): Doc | null {
  if (!pieces.length) return null;
  const quotes = pieces.flatMap(({ quote }) => quote ?? []);
  // A later visit of a series is worth its quote, and isn't that quote's work.
  const billed = quotes.find(({ id }) => pieces.some((piece) => piece.id === id));
  const customer = find('custs', job.customerId);
  const invoice = freshDoc('invoice', batchPosition);
  return {
    ...invoice,
    id: firstInvoiceId(billed ?? job) ?? invoice.id,
    customerId: job.customerId || null,
    customerName: customer?.name || job.customerName || '',
    phone: job.phone || customer?.phone || '',
    // Whoever chose where the quote or the job's mail goes wants the invoice there, too.
    ...addressOf(job, quotes),
    ccEmail: '',
    siteAddress: job.address ?? '',
    siteContact: job.siteContact ?? '',
    description: job.type ?? '',
    items: pieces.flatMap(({ lines }) => structuredClone(lines)),
    gst: (pieces.find(({ quote }) => quote)?.hasGst ?? BIZ.gstRegistered) ? '10' : '0',
    bundle: quotes.some(({ bundle }) => bundle),
    scope: scopeFor(pieces, quotes),
    notes: notesFor(job, quotes[0]?.notes || undefined),
    amountPaid: 0,
    payments: [],
    jobId: job.id,
    pieces: noteOf(job, account, pieces),
    depositRequired: false,
    depositAmount: 0,
    photos: structuredClone(job.photos ?? []),
    sourceEmail: job.sourceEmail ?? '',
    visitDate: '',
    visitTime: '',
  };
}

/**
 * The first invoice of a quote or job has an id that follows from it: two people may bill the same
 * work before they hear of each other, and the customer owes it once. Later ones have ids of their
 * own, or what was paid on a deleted invoice would come back with the new one. Restored work doesn't tell
 * whether it had one: a restore begins new ids.
 */
export function firstInvoiceId(work: Doc | Job): string | undefined {
  const id = `${work.id}_inv${lastRestore() || ''}`;
  return wasBilled(work) || find('docs', id) ? undefined : id;
}

/** Whether a quote or job says that it has an invoice, or had one. */
function wasBilled(work: Doc | Job): boolean {
  if ('number' in work) return work.invoicedId !== undefined;
  const log = work._log ?? [];
  const isEnded = log.some(({ a, f }) => a === 'set-status' && (f === 'invoiced' || f === 'paid'));
  return work.invoiceDeleted !== undefined || isBilled(work) || isEnded;
}

function addressOf(job: Job, quotes: readonly Doc[]): Pick<Doc, 'custEmail' | 'custEmailTyped'> {
  const chosen = [...quotes, job].find(({ custEmailTyped }) => custEmailTyped);
  return chosen
    ? { custEmail: chosen.custEmail, custEmailTyped: true }
    : { custEmail: shownAddress(job) };
}

/** One price stands for all of it: what no quote's scope tells of is named beside it. */
function scopeFor(pieces: readonly Piece[], quotes: readonly Doc[]): string {
  const isBundle = quotes.some(({ bundle }) => bundle);
  if (pieces.length === 1 || !isBundle) return quotes[0]?.scope ?? '';
  // Without anybody's own words all lines are named, also those that are still to come.
  if (!quotes.some(({ scope }) => scope?.trim())) return '';
  const texts = pieces.map(({ lines, quote }) => (quote ? scopeOf(quote) : lines.map(scopeLine)));
  return texts.map((text) => text.join('\n')).join('\n\n');
}

/** Whether there is somebody to bill. Open-ended work is billed when it's over. */
export function mayBeBilled({ ongoing, dateTo, customerId, customerName }: Job): boolean {
  const goesOn = ongoing && !dateTo;
  return !goesOn && Boolean(customerId || customerName?.trim());
}

/** Whether a job has its next invoice ahead: somebody to bill, and something that is certain. */
export function awaitsInvoice(job: Job): boolean {
  return mayBeBilled(job) && nextToBill(accountOf(job)).length > 0;
}

/** Which invoice of a job somebody means: one that is still to send, else the last one to pay, or that was paid. */
export function invoiceMeant(account: JobAccount): Doc | undefined {
  const invoices = account.invoices.toSorted(byMaking);
  const owing = invoices.findLast((invoice) => owingOn(invoice) > 0);
  return unsentInvoice(account) ?? owing ?? invoices.at(-1);
}
