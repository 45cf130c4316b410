/** Offers the invoice of a job that has just been finished: to send, to edit first, or to skip. */
import { unpricedCrewLineIdx } from '#core/document-lines';
import { guarded } from '#core/guard';
import { isOpen, unsentInvoice } from '#core/job-account';
import { isFinished } from '#core/job-statuses';
import { docTotal, dollars, lineTotal } from '#core/money';
import { dashed, streetOf } from '#core/text';
import type { Doc, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { coachIntercept } from '#features/coach/coach-marks';
import { railJobForDoc } from '#features/rail/manager-reports';
import { railCreds } from '#features/rail/rail-connections';
import { flashField } from '#ui/flash-field';
import { toast, toastAction } from '#ui/message-bar';
import { leadOn } from '#ui/next-screen';
import { element, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, openM } from '#ui/screens';
import { editDoc } from './doc-editor';
import { recipientOf } from './doc-recipient';
import { viewDoc } from './doc-viewer';
import { buildInvoiceFromJob, mayBeBilled } from './invoice-from-job';
import { gstNotice } from './invoice-gst';
import { endBilledJob } from './job-billing';
import { missingDetails } from './missing-details';
import { takeOffered } from './offered-invoice';
import { checkPhotosWarning } from './photos-question';
import { emailWithPDF } from './send-document';
import { unclearNotices } from './unclear-questions';
import { forgetLeftOff, invoiceHints, nothingToBill, unclearWork } from './unclear-work';

/** The job whose invoice is on offer. */
let offeredJobId = '';
/** Whether it was done then: one may also bill work that is still ahead. */
let wasDone = false;
/** For whoever has asked for an invoice, and leaves out all that there is to put on it. */
let writeByHand: ((job: Job) => void) | undefined;
/** The invoice as the sheet shows it; it joins the documents only when the offer is taken. */
let _autoInvDoc: Doc | null = null;
/** Whether it has somewhere to go: an e-mail address or a linked property manager. */
let _autoInvHasEmail = false;

/** The sheet has slid away by then. */
const NEXT_STEP_DELAY_MS = 300;

/** A job was marked done a moment ago: offers its invoice, or ends it where all of it has been billed. */
export function checkAutoInvoice({ id }: Job): void {
  // The demo may have ended meanwhile, and its jobs with it.
  const job = find('jobs', id);
  if (!job) return;
  endBilledJob(id);
  offerInvoice(job);
}

/**
 * False when the job has no invoice to offer: it goes on, or there is nobody or nothing to bill. `write` begins
 * one that is written by hand.
 */
export function offerInvoice(job: Job, write?: (job: Job) => void): boolean {
  forgetLeftOff();
  writeByHand = write;
  if (!drawOffer(job)) return false;
  wasDone = isFinished(job);
  coachIntercept(
    'auto_invoice',
    'Job done — so the invoice is already built for you, from the quote or the job price. This pops up each time you finish a job: check it over, then send.',
    () => openM('m-autoinv'),
  );
  return true;
}

/** Draws the sheet as its job is by now; false when nothing is left to offer, which closes it. */
export function refreshOffer(): boolean {
  const job = find('jobs', offeredJobId);
  const isStanding = !isNoLongerDone(job);
  if (job && isStanding && drawOffer(job)) return true;
  closeM('m-autoinv');
  if (!job) toast('This job has been deleted');
  else if (isStanding) endOffer(job);
  else toast('This job isn’t done any more');
  return false;
}

/** Nothing is asked any more, and nothing is there to bill. */
function endOffer(job: Job): void {
  const account = accountOf(job);
  const unsent = unsentInvoice(account);
  if (unsent) {
    toastAction(`${unsent.number} isn’t sent yet`, 'View', () => viewDoc(unsent.id));
  } else if (writeByHand && !account.invoices.length && !isOpen(account)) writeByHand(job);
  else toast(nothingToBill([job]));
}

/** Whether somebody has opened the job again since its invoice was offered. */
function isNoLongerDone(job: Job | undefined): boolean {
  return wasDone && job !== undefined && !isFinished(job);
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
      <div id="ai-unclear"></div>
      <div id="ai-invoice">
        <div id="ai-missing"></div>
        <div class="panel" id="ai-preview"></div>
        <p id="ai-email-row"></p>
      </div>`,
    footer: html`<button type="button" class="btn quiet" @click=${() => closeM('m-autoinv')}>
        Skip
      </button>
      <button type="button" class="btn" id="ai-edit-btn" @click=${autoInvEdit}>Edit First</button>
      <button type="button" class="btn gold" id="ai-send-btn" @click=${autoInvPrimary}></button>`,
  });
}

/** False without anybody to bill, or anything to bill or to decide. */
function drawOffer(job: Job): boolean {
  const invoice = buildInvoiceFromJob(job);
  if (!mayBeBilled(job) || (!invoice && !unclearWork(job).length)) return false;
  offeredJobId = job.id;
  _autoInvDoc = invoice;
  const isBilled = accountOf(job).invoices.length > 0;
  const title = invoice ? 'Invoice Ready' : isBilled ? 'Anything Else to Bill?' : 'No Invoice Yet';
  // Work that goes on is billed from its own screen.
  paint('ai-title', dashed(isFinished(job) && 'Job Complete', title));
  paint('ai-subtitle', [customerOf(job), streetOf(job.address)].filter(Boolean).join(' • '));
  paint('ai-unclear', questions(job));
  element('ai-invoice').hidden = !invoice;
  element('ai-edit-btn').hidden = element('ai-send-btn').hidden = !invoice;
  if (invoice) showInvoice(invoice);
  return true;
}

/** What only a person can tell stays open, and is asked with each offer, until somebody has said it. */
function questions(job: Job): TemplateResult {
  const take = (answer: () => void) => {
    answer();
    refreshOffer();
  };
  return html`${unclearNotices(unclearWork(job), invoiceHints(job, dollars), take)}
  ${gstNotice(job, take)}`;
}

function showInvoice(invoice: Doc): void {
  const email = recipientOf(invoice);
  const manager = railJobForDoc(invoice) && (railCreds()?.name || 'your PM');
  _autoInvHasEmail = Boolean(manager || email);

  // The job keeps asking for its invoice on the Schedule.
  paint(
    'ai-missing',
    missingDetails(invoice, () => closeM('m-autoinv')),
  );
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
            <dd>${dollars(lineTotal(line))}</dd>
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
    const stored = takeOffer(invoice);
    if (!stored) return;
    guarded('invoiced job', () => endBilledJob(stored.jobId));
    toast(`Invoice ${stored.number} created`);
    setTimeout(() => void emailWithPDF(stored.id, true), NEXT_STEP_DELAY_MS);
  });
}

function autoInvEdit(): void {
  // How much of the work it bills is said in the editor, whose save ends the job.
  const stored = _autoInvDoc && takeOffer(_autoInvDoc);
  if (!stored) return;
  leadOn(NEXT_STEP_DELAY_MS, () => {
    editDoc(stored.id);
    // The editor itself points at a line without a price, which comes first.
    const isPriced = unpricedCrewLineIdx(stored.items ?? []) < 0;
    if (!_autoInvHasEmail && isPriced) flashField('d-cemail');
  });
}

/** Stores the invoice; null when it can't be taken any more, with what there is in its place on show. */
function takeOffer(invoice: Doc): Doc | null {
  const isOver = isNoLongerDone(find('jobs', invoice.jobId));
  const taken = isOver ? ({ is: 'changed' } as const) : takeOffered(invoice);
  if (taken.is === 'changed' || taken.is === 'gone') {
    if (refreshOffer()) toast('That work has just been changed — check it again');
    return null;
  }
  _autoInvDoc = null;
  closeM('m-autoinv');
  if (taken.is === 'billed') {
    viewDoc(taken.invoice.id);
    return null;
  }
  return taken.invoice;
}
