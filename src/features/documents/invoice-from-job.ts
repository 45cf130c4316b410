/** The invoice of a finished job, built from its approved quote or from what the job itself holds. */
import { toNumber } from '#core/numbers';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ, businessDefaults } from '#data/business';
import { lists } from '#data/lists';
import { freshDoc } from './doc-start';

/** How the notes of a job begin that was scheduled from a quote. */
const NOTES_FROM_QUOTE = /^(From (approved )?quote|Quote request) [A-Z]+-\d/;

/**
 * The invoice of a job, in memory only; null when nothing is billable. Several that are built
 * before any is stored take the batch positions 0, 1, 2 …
 */
export function buildInvoiceFromJob(job: Job | null | undefined, batchPosition = 0): Doc | null {
  if (!job) return null;
  const quote = lists.docs.find(
    (doc) => doc.type === 'quote' && doc.status === 'approved' && doc.jobId === job.id,
  );
  const work = billedWork(job, quote);
  if (!work.items?.length) return null;
  const customer = lists.custs.find(({ id }) => id === job.customerId);
  return {
    ...freshDoc('invoice', batchPosition),
    customerId: job.customerId || null,
    customerName: customer?.name || job.customerName || '',
    phone: job.phone || customer?.phone || '',
    custEmail: job.custEmail || customer?.email || '',
    ccEmail: '',
    siteAddress: job.address ?? '',
    siteContact: job.siteContact ?? '',
    description: job.type ?? '',
    ...work,
    notes: notesForCustomer(job, quote),
    amountPaid: 0,
    payments: [],
    jobId: job.id,
    depositRequired: false,
    depositAmount: 0,
    photos: structuredClone(job.photos ?? []),
    sourceEmail: job.sourceEmail ?? '',
    visitDate: '',
    visitTime: '',
  };
}

/** Notes that the job took over from a quote hold those of the site visit: they stay inside. */
function notesForCustomer({ notes = '' }: Job, quote?: Doc): string {
  const ofJob = NOTES_FROM_QUOTE.test(notes) ? '' : notes.trim();
  return ofJob || quote?.notes || BIZ.defaultNotes || businessDefaults().defaultNotes;
}

/** The approved quote is the agreed work; whatever the job holds itself comes on top. */
function billedWork(job: Job, quote?: Doc): Pick<Doc, 'items' | 'gst' | 'bundle' | 'scope'> {
  const extras = (job.lineItems ?? []).map(billedLine);
  if (quote?.items?.length) {
    return {
      items: [...structuredClone(quote.items), ...extras.filter((line) => line.desc.trim())],
      gst: quote.gst || '0',
      bundle: Boolean(quote.bundle),
      scope: quote.scope ?? '',
    };
  }
  const price = toNumber(job.price);
  const work = { desc: job.type || 'Work completed', qty: '1', price, unit: 'item' };
  return {
    items: price > 0 ? [work, ...extras] : extras,
    gst: BIZ.gstRegistered ? '10' : '0',
    bundle: false,
    scope: '',
  };
}

function billedLine({ desc, qty, price, unit, _crew = '', _by = '' }: LineItem): LineItem {
  return {
    desc: String(desc ?? ''),
    qty: String(qty || 1),
    price: toNumber(price),
    unit: unit || 'item',
    _crew,
    _by,
  };
}

export function invoiceOfJob(jobId: string): Doc | undefined {
  return lists.docs.find((doc) => doc.type === 'invoice' && doc.jobId === jobId);
}
