/** The steps that the owner takes by hand with a document, or from a job to its invoice. */
import { isOpen, unsentInvoice } from '#core/job-account';
import { hasGst } from '#core/money';
import { draftOf } from '#core/record-versions';
import { freshId } from '#core/records';
import type { Doc, DocType, Draft, Job } from '#core/types';
import { logEventOn } from '#data/change-log';
import { logEvent } from '#data/usage-events';
import { accountOf, addsGst } from '#data/job-accounts';
import { change, find, put } from '#data/records';
import { unfinished } from '#features/jobs/unfinished-jobs';
import { toast } from '#ui/message-bar';
import { leadOn } from '#ui/next-screen';
import { control } from '#ui/paint';
import { closeScreen } from '#ui/screens';
import { invoiceOfQuote, piecesOfQuote } from './quote-billing';
import { generateApprovalToken } from './customer-links';
import { offerInvoice } from './auto-invoice';
import { draft } from './doc-draft';
import { editDoc, newDoc } from './doc-editor';
import { setBundle } from './doc-form-look';
import { renderLI } from './doc-lines';
import { dueWhenSent, freshDoc } from './doc-start';
import { viewDoc } from './doc-viewer';
import { firstInvoiceId, invoiceMeant, mayBeBilled, wholeInvoiceOf } from './invoice-from-job';
import { mayAddGst } from './invoice-gst';
import { scheduleFromQuote, scheduleLinkedJob } from './schedule-approved';
import { autoMarkSent } from './sent-mark';
import { storeBuilt } from './store-document';

/** Left from a job's screen, it has closed by then. */
const INVOICE_DELAY_MS = 250;
const SCHEDULE_DELAY_MS = 400;

/** What belongs to one document alone: its links, its events and its accounting identity. */
const LIFECYCLE = [
  'numberGiven',
  'approvalToken',
  'payToken',
  'approvedAt',
  'approvedBy',
  'approvedExternal',
  'approvedByPM',
  'railLanded',
  'sendTried',
  'sentAt',
  'sentBy',
  'sentAsOf',
  'sentTotal',
  'paidAt',
  'paidBy',
  'xeroInvoiceId',
  'xeroNumber',
  'xeroSyncedAt',
  'xeroError',
  'xeroErrorAt',
  'approvedTotal',
  '_log',
  '_unpaid',
  '_set',
] as const satisfies (keyof Doc)[];

/** What a copy for other work leaves behind as well. */
const ENGAGEMENT = [
  'invoicedId',
  'pieces',
  'jobId',
  'amountPaid',
  'payments',
  'visitDate',
  'visitTime',
  'visitDuration',
  'visitNotes',
] as const satisfies (keyof Doc)[];

/** A new document like another one. */
function copyOf(doc: Doc, type: DocType, dropped: readonly (keyof Doc)[]): Doc {
  const copy = _clearLifecycle(structuredClone(doc) as Draft<Doc>);
  for (const field of dropped) delete copy[field];
  return { ...copy, ...freshDoc(type) };
}

function _clearLifecycle<T extends Draft<Doc> | null | undefined>(doc: T): T {
  if (doc) for (const field of LIFECYCLE) delete doc[field];
  return doc;
}

/** Turns a quote into a new draft invoice, once; the quote keeps its status. */
export function toInvoice(docId: string): void {
  const quote = find('docs', docId);
  if (!quote) return;
  const existing = invoiceOfQuote(quote);
  if (existing) {
    viewDoc(existing.id);
    return;
  }
  const copy = copyOf(quote, 'invoice', ['invoicedId']);
  const id = firstInvoiceId(quote) ?? copy.id;
  const gst = addsGst(quote, find('jobs', quote.jobId)) ? '10' : '0';
  const { number } = storeBuilt({ ...copy, id, gst, pieces: piecesOfQuote(quote) });
  if (hasGst(quote) && gst === '0') toast(`${number} has no GST: you aren’t registered for it`);
  closeScreen('m-docd');
  viewDoc(id);
}

/** A new draft for the same customer and work: no visit, no job, nothing paid. */
export function duplicateDoc(docId: string): void {
  const source = find('docs', docId);
  if (!source) return;
  const copy = copyOf(source, source.type, ENGAGEMENT);
  // Its lines charge for no expense: that is billed on to the customer who had the first one.
  const own = () => ({ id: freshId('l_'), fromExpense: undefined });
  const items = copy.items?.map((line) => ({ ...line, ...own() }));
  put('docs', { ...copy, items, gst: mayAddGst(copy.type) ? copy.gst : '0' });
  closeScreen('m-docd');
  editDoc(copy.id);
  toast('Duplicated — swap the line items');
}

/** Records that a document went out by another way. */
export function markSent(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  if (doc.type === 'quote') {
    // A link that was handed out already must keep working.
    const approvalToken = doc.approvalToken || generateApprovalToken(docId, doc);
    change('docs', docId, { approvalToken });
  } else if (!doc.numberGiven) {
    // Otherwise the customer has a PDF, which says when it's due.
    change('docs', docId, { dueDate: dueWhenSent(doc) });
  }
  autoMarkSent(docId);
  logEvent('status_changed', 'sent');
  viewDoc(docId);
}

/** Records an approval that the customer gave the owner directly, and offers to schedule the work. */
export function markApproved(docId: string): void {
  const quote = find('docs', docId);
  if (!quote) return;
  const job = find('jobs', quote.jobId);
  // Without the job that it names, scheduling makes a new one.
  const stamps = {
    approvedAt: new Date().toISOString(),
    // Their own yes on the web may have been for another price.
    approvedExternal: false,
    jobId: job?.id ?? null,
  };
  const approved = { ...quote, ...stamps, status: 'approved' } as const;
  put('docs', logEventOn(approved, 'approved', '', quote.approvedBy || 'the client'));
  logEvent('status_changed', 'approved');
  closeScreen('m-docd');

  if (job && job.status !== 'quote-pending') {
    toast('Quote approved ✓');
    return;
  }
  toast('Quote approved — pick a slot when ready');
  leadOn(SCHEDULE_DELAY_MS, () => (job ? scheduleLinkedJob : scheduleFromQuote)(docId));
}

/**
 * Leads to the invoice of a job: the one that never went out, the one that it's ready for, the one that
 * has billed it all, or a new one to write.
 */
export function invoiceFromJob(jobId: string): void {
  const job = find('jobs', jobId);
  if (!job) return;
  // The next of several unfinished jobs would open over the invoice.
  unfinished._unfinishedQueue = [];
  closeScreen('m-jobd');
  const account = accountOf(job);
  const isAllBilled = !isOpen(account) && !account.crewExpenses.length;
  // Whoever sends a draft has to know first that its work has become dearer.
  const isDearer = account.pieces.some(
    ({ state, since }) => state === 'unclear' && since && !since.isPart,
  );
  const unsent = isDearer && mayBeBilled(job) ? undefined : unsentInvoice(account);
  const invoice = isAllBilled ? invoiceMeant(account) : unsent;
  if (invoice) {
    viewDoc(invoice.id);
    return;
  }
  leadOn(INVOICE_DELAY_MS, () => {
    const current = find('jobs', jobId) ?? job;
    if (!offerInvoice(current, writeInvoice)) writeInvoice(current);
  });
}

/**
 * Opens the editor on the invoice of a job that can't be offered as it is: open-ended work, nobody
 * to bill yet, or no price. What the job holds already is on it.
 */
export function writeInvoice(job: Job): void {
  newDoc('invoice', job.id);
  const built = wholeInvoiceOf(job);
  if (!built) return;
  draft.lineItems = draftOf(built).items ?? [];
  draft.pieces = built.pieces;
  draft._docScope = built.scope ?? '';
  control('d-gst').value = built.gst ?? '0';
  setBundle(Boolean(built.bundle));
  renderLI();
}
