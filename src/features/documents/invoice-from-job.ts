/** The invoice of a finished job, built from its approved quote or from what the job itself holds. */
import { scopeOf } from '#core/document-lines';
import { isBilled } from '#core/job-statuses';
import { hasGst } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { invoiceOfQuote } from './billed-work';
import { recipientOf } from './doc-recipient';
import { freshDoc, usualNotes } from './doc-start';

/** How the notes of a job begin that was scheduled from a quote. */
const NOTES_FROM_QUOTE = /^(From (approved )?quote|Quote request) [A-Z]+-\d/;

/**
 * The invoice of a job, in memory only; null when nothing is billable, or nothing that earlier
 * invoices of the job don't bill. Several that are built before any is stored take the batch
 * positions 0, 1, 2 …
 */
export function buildInvoiceFromJob(job: Job | null | undefined, batchPosition = 0): Doc | null {
  if (!job) return null;
  const earlier = invoicesOfJob(job.id);
  const quotes = quotesToBill(job, earlier.length > 0);
  const work = billedWork(job, quotes, earlier);
  if (!work.items?.length) return null;
  const customer = find('custs', job.customerId);
  const invoice = freshDoc('invoice', batchPosition);
  return {
    ...invoice,
    id: firstInvoiceId(quotes[0] ?? job) ?? invoice.id,
    customerId: job.customerId || null,
    customerName: customer?.name || job.customerName || '',
    phone: job.phone || customer?.phone || '',
    // Whoever chose where the quote or the job's mail goes wants the invoice there, too.
    ...addressOf(job, quotes),
    ccEmail: '',
    siteAddress: job.address ?? '',
    siteContact: job.siteContact ?? '',
    description: job.type ?? '',
    ...work,
    notes: notesForCustomer(job, quotes[0]),
    amountPaid: 0,
    payments: [],
    jobId: job.id,
    quoteIds: quotes.map(({ id }) => id),
    billsJob: !earlier.some(billsJob),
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
 * own, or what was paid on a deleted invoice would come back with the new one.
 */
export function firstInvoiceId(work: Doc | Job): string | undefined {
  const id = `${work.id}_inv`;
  return wasBilled(work) || find('docs', id) ? undefined : id;
}

/** Whether a quote or job says that it has an invoice, or had one. */
export function wasBilled(work: Doc | Job): boolean {
  if (work.invoicedId !== undefined) return true;
  if ('number' in work) return false;
  const log = work._log ?? [];
  return isBilled(work) || log.some(({ a, f }) => a === 'set-status' && f === 'invoiced');
}

function addressOf(job: Job, quotes: readonly Doc[]): Pick<Doc, 'custEmail' | 'custEmailTyped'> {
  const chosen = [...quotes, job].find(({ custEmailTyped }) => custEmailTyped);
  return chosen
    ? { custEmail: chosen.custEmail, custEmailTyped: true }
    : { custEmail: recipientOf(job) };
}

/** Notes that the job took over from a quote hold those of the site visit: they stay inside. */
function notesForCustomer({ notes = '' }: Job, quote?: Doc): string {
  const ofJob = NOTES_FROM_QUOTE.test(notes) ? '' : notes.trim();
  return ofJob || quote?.notes || usualNotes();
}

/**
 * The quotes whose work the job's invoice bills: the approved ones that have no invoice yet. A job
 * without a price of its own was booked at its quote's, whether or not anybody marked that approved.
 */
function quotesToBill({ id, price }: Job, isBilled: boolean): Doc[] {
  const open = lists.docs.filter(
    (doc) =>
      doc.type === 'quote' &&
      doc.jobId === id &&
      !['cancelled', 'void'].includes(doc.status ?? '') &&
      doc.items?.length &&
      !invoiceOfQuote(doc),
  );
  const approved = open.filter(({ status }) => status === 'approved');
  const [first] = approved;
  if (!first) return isBilled || toNumber(price) > 0 ? [] : open.slice(-1);
  // A document has GST on all its lines or on none: what differs goes on an invoice of its own.
  return approved.filter((quote) => hasGst(quote) === hasGst(first));
}

/** The quotes are the agreed work; whatever the job holds itself comes on top. */
function billedWork(
  job: Job,
  quotes: readonly Doc[],
  earlier: readonly Doc[],
): Pick<Doc, 'items' | 'gst' | 'bundle' | 'scope'> {
  const extras = earlier.some(billsJob) ? [] : (job.lineItems ?? []).map(billedLine);
  if (quotes.length) {
    const bundle = quotes.some((quote) => quote.bundle);
    return {
      items: [
        ...quotes.flatMap(({ items = [] }) => structuredClone(items)),
        ...extras.filter((line) => line.desc.trim()),
      ],
      gst: quotes[0]?.gst || '0',
      bundle,
      scope:
        quotes.length > 1 && bundle
          ? quotes.map((quote) => scopeOf(quote).join('\n')).join('\n\n')
          : (quotes[0]?.scope ?? ''),
    };
  }
  // An invoice that was made from a quote bills the agreed price already.
  const price = earlier.length ? 0 : toNumber(job.price);
  const work = { desc: job.type || 'Work completed', qty: '1', price, unit: 'item' };
  return {
    items: price > 0 ? [work, ...extras] : extras,
    gst: BIZ.gstRegistered ? '10' : '0',
    bundle: false,
    scope: '',
  };
}

function billedLine({ id, desc, qty, price, unit, _crew = '', _by = '' }: LineItem): LineItem {
  return {
    ...(id && { id }),
    desc: String(desc ?? ''),
    qty: String(qty || 1),
    price: toNumber(price),
    unit: unit || 'item',
    _crew,
    _by,
  };
}

/** Older invoices don't say what they bill: it was everything. */
function billsJob(invoice: Doc): boolean {
  return invoice.billsJob ?? !invoice.quoteIds;
}

/** Whether there is somebody to bill. Open-ended work is billed when it's over. */
export function mayBeBilled({ ongoing, dateTo, customerId, customerName }: Job): boolean {
  const goesOn = ongoing && !dateTo;
  return !goesOn && Boolean(customerId || customerName?.trim());
}

/** Whether a job still has its invoice ahead: somebody to bill, and something. */
export function awaitsInvoice(job: Job): boolean {
  return mayBeBilled(job) && !invoiceOfJob(job.id) && buildInvoiceFromJob(job) !== null;
}

/** The invoices that were made for a job, or of a quote before the job was booked from it. */
export function invoicesOfJob(jobId: string): Doc[] {
  const quotes = lists.docs.filter((doc) => doc.type === 'quote' && doc.jobId === jobId);
  const ids = new Set(quotes.map(({ invoicedId }) => invoicedId));
  return lists.docs.filter(
    (doc) => doc.type === 'invoice' && (doc.jobId === jobId || ids.has(doc.id)),
  );
}

export function invoiceOfJob(jobId: string): Doc | undefined {
  return invoicesOfJob(jobId)[0];
}
