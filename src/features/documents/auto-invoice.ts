/** The invoice of a finished job: built from its approved quote or its own lines, and offered. */
import { guarded } from '#core/guard';
import { docTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job, LineItem } from '#core/types';
import { BIZ, businessDefaults } from '#data/business';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { coachIntercept } from '#features/coach/coach-marks';
import { setJobStatus } from '#features/jobs/job-status';
import { railCreds, railJobForDoc } from '#features/rail/rail';
import { toast } from '#ui/message-bar';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { editDoc } from './doc-editor';
import { dollars } from './doc-figures';
import { renderDocs } from './doc-list';
import { checkPhotosWarning } from './doc-preview';
import { _stampQuoteInvoiced, unpricedCrewLineIdx } from './doc-record';
import { freshDoc } from './doc-start';
import { viewDoc } from './doc-viewer';
import { emailWithPDF } from './send-document';

export const autoInvoice = {
  /** Set by a voice dialogue that offers the next invoice itself. */ _suppressAutoInvOnce: false,
};

/** The offered invoice; it joins the documents only when the offer is taken. */
let _autoInvDoc: Doc | null = null;
/** Whether it has somewhere to go: an e-mail address or a linked property manager. */
let _autoInvHasEmail = false;

/** The sheet has slid away by then. */
const NEXT_STEP_DELAY_MS = 300;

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
    notes: job.notes?.trim() || quote?.notes || BIZ.defaultNotes || businessDefaults().defaultNotes,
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

/** A job has been marked done: offers its invoice, unless a voice dialogue does that itself. */
export function checkAutoInvoice(job: Job): void {
  const suppressed = autoInvoice._suppressAutoInvOnce;
  autoInvoice._suppressAutoInvOnce = false;
  if (!suppressed) offerInvoice(job);
}

/** False when the job has no invoice to offer: it has one, goes on, or nobody or nothing to bill. */
export function offerInvoice(job: Job): boolean {
  if (invoiceOfJob(job.id) || (job.ongoing && !job.dateTo)) return false;
  if (!job.customerId && !job.customerName?.trim()) return false;
  const invoice = buildInvoiceFromJob(job);
  if (!invoice) return false;
  _autoInvDoc = invoice;
  showOffer(invoice, job);
  coachIntercept(
    'auto_invoice',
    'Job done — so the invoice is already built for you, from the quote or the job price. This pops up each time you finish a job: check it over, then send.',
    () => openM('m-autoinv'),
  );
  return true;
}

export function autoInvoiceModal(): TemplateResult {
  return modal({
    id: 'm-autoinv',
    title: 'Send Invoice?',
    z: 400,
    body: html`<div class="offer-head">
        <span class="offer-tick" aria-hidden="true">✓</span>
        <h3 id="ai-title"></h3>
        <p class="soft" id="ai-subtitle"></p>
      </div>
      <div class="panel" id="ai-preview"></div>
      <p id="ai-email-row"></p>`,
    footer: html`<button type="button" class="btn quiet" @click=${() => closeM('m-autoinv')}>
        Skip
      </button>
      <button type="button" class="btn" id="ai-edit-btn" @click=${autoInvEdit}>Edit First</button>
      <button type="button" class="btn gold" id="ai-send-btn" @click=${autoInvPrimary}></button>`,
  });
}

function showOffer(invoice: Doc, job: Job): void {
  const customer = lists.custs.find(({ id }) => id === job.customerId);
  const email = customer?.email || job.custEmail;
  const manager = railJobForDoc(invoice) && (railCreds()?.name || 'your PM');
  _autoInvHasEmail = Boolean(manager || email);

  const suburb = invoice.siteAddress?.split(',')[0];
  paint('ai-title', 'Job Complete — Invoice Ready');
  paint('ai-subtitle', [invoice.customerName, suburb].filter(Boolean).join(' • '));
  paint('ai-preview', preview(invoice));
  paint('ai-send-btn', _autoInvHasEmail ? 'Send Invoice ➤' : 'Finish & send ➤');
  element('ai-edit-btn').hidden = !_autoInvHasEmail;
  let destination = 'No email yet — finish to add it, then send';
  if (email) destination = `Will send to: ${email}`;
  if (manager) destination = `Will send to ${manager} via Kestravon`;
  paint('ai-email-row', destination);
}

function preview(invoice: Doc): TemplateResult {
  return html`<h3>${invoice.number} — ${invoice.customerName}</h3>
    <dl class="totals">
      ${invoice.items?.map(
        (line) =>
          html`<div>
            <dt>${line.desc}</dt>
            <dd>${dollars(toNumber(line.qty) * toNumber(line.price))}</dd>
          </div>`,
      )}
      <div class="total">
        <dt>Total</dt>
        <dd>${dollars(docTotal(invoice))}</dd>
      </div>
    </dl>`;
}

export function autoInvPrimary(): void {
  if (_autoInvHasEmail) autoInvSend();
  else autoInvEdit();
}

export function autoInvSend(): void {
  const invoice = _autoInvDoc;
  if (!invoice) return;
  // It may go out at $0, but never without the owner having seen the line.
  if (unpricedCrewLineIdx(invoice.items ?? []) >= 0) {
    autoInvEdit();
    return;
  }
  checkPhotosWarning(invoice, () => {
    if (!takeOffer(invoice)) return;
    toast(`Invoice ${invoice.number} created`);
    setTimeout(() => void emailWithPDF(invoice.id, true), NEXT_STEP_DELAY_MS);
  });
}

export function autoInvEdit(): void {
  const invoice = _autoInvDoc;
  if (!invoice || !takeOffer(invoice)) return;
  setTimeout(() => editDoc(invoice.id), NEXT_STEP_DELAY_MS);
}

/** Stores the invoice of the offer; false when the offer has lapsed. */
function takeOffer(invoice: Doc): boolean {
  if (_autoInvDoc !== invoice) return false;
  _autoInvDoc = null;
  closeM('m-autoinv');
  const other = invoiceOfJob(invoice.jobId ?? '');
  if (other) {
    // Somebody else has billed the job while the sheet was open.
    viewDoc(other.id);
    return false;
  }
  const taken = lists.docs.some(({ number }) => number === invoice.number);
  if (taken) invoice.number = freshDoc('invoice').number;
  lists.docs = [...lists.docs, invoice];
  _stampQuoteInvoiced(invoice);
  save(K.docs, lists.docs);
  const job = lists.jobs.find(({ id }) => id === invoice.jobId);
  if (job) guarded('invoiced job', () => setJobStatus(job, 'invoiced'));
  renderDocs();
  return true;
}
