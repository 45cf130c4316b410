/** The one door through which a quote or an invoice leaves the business. */
import type { jsPDF } from 'jspdf';
import { fmtShort } from '#core/days';
import { dueDay } from '#core/document-figures';
import { unpricedCrewLineIdx } from '#core/document-lines';
import { guarded } from '#core/guard';
import { docSubtotal, docTotal, dollars, shownGst, shownTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc, Job } from '#core/types';
import { BIZ } from '#data/business';
import { logEvent } from '#data/usage-events';
import { lists } from '#data/lists';
import { amend, find } from '#data/records';
import { dataOwner } from '#data/session';
import { noteMailed, railSendDoc } from '#features/rail/manager-documents';
import { railJobForDoc, railSyncStatuses } from '#features/rail/manager-reports';
import { railCreds } from '#features/rail/rail-connections';
import { railDocWaits } from '#features/rail/rail-outbox';
import { _openExternal } from '#platform/outside-links';
import { type PhoneFile, shareFromPhone } from '#platform/phone-files';
import { mayHaveGone, sendMail, tellUnsure } from '#services/mail';
import { phoneFileOf } from '#services/pdf-file';
import { pdfFailure } from '#services/pdf-page';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast, toastAction } from '#ui/message-bar';
import { closeScreen } from '#ui/screens';
import { autoSendXeroOnIssue } from '#features/accounting/accounting-push';
import { ensureApprovalTokenSaved } from './customer-links';
import { cardPaymentNudge } from '#features/payments/card-payments';
import { editDoc } from './doc-editor';
import { buildHtmlEmail, emailBody } from './doc-email';
import { buildPDF, pdfFileName } from './doc-pdf';
import { openPDF, previewInApp, refreshPreview } from './doc-preview';
import { recipientOf } from './doc-recipient';
import { refreshDoc, viewDoc } from './doc-viewer';
import { isWithoutWrongGst } from './invoice-gst';
import { isBilledOnce } from './job-billing';
import { isStillToGo } from './news-before-sending';
import { checkPhotosWarning } from './photos-question';
import { brought, logSentEmail } from './sent-log';
import { autoMarkSent, noteTry } from './sent-mark';

const SECOND_PRESS_MS = 2000;

/** Documents on their way out: pressing again must not send them twice. */
const leaving = new Set<string>();
/** Those that have just been sent: the second click of a double click may still be to come. */
const gone = new Set<string>();
/** Those that were turned back for being free. Next time their send is only asked about. */
const turnedBack = new Set<string>();

/** True once the document has surely left. Every outcome is told in the message bar. */
export async function emailWithPDF(docId: string, skipPhotoCheck = false): Promise<boolean> {
  const doc = find('docs', docId);
  if (!doc) {
    toast('Document not found');
    return false;
  }
  if (!(await isPriced(doc))) return false;
  if (skipPhotoCheck) return sendOnPress(docId);
  let hasLeft = false;
  await checkPhotosWarning(doc, async () => {
    hasLeft = await sendOnPress(docId);
  });
  return hasLeft;
}

/** Whether a document is on its way out: the button that sends it shows that, however it was sent. */
export function isLeaving(docId: string): boolean {
  return leaving.has(docId);
}

async function isPriced(doc: Doc): Promise<boolean> {
  const { id, type, items = [] } = doc;
  const crewLine = unpricedCrewLineIdx(items);
  if (crewLine >= 0) {
    askForPrice(id, crewLine, 'Price the crew-added line before sending');
    return false;
  }
  const total = shownTotal(doc);
  if (total > 0) return true;
  if (total === 0 && !turnedBack.has(id)) {
    turnedBack.add(id);
    const freeLine = items.findIndex(({ price }) => toNumber(price) === 0);
    askForPrice(id, Math.max(freeLine, 0), 'Add a price before sending');
    return false;
  }
  const amount = dollars(total).replace('-', '−');
  const agreed = await ask(`This ${type} is ${amount} — are you sure you want to send it?`);
  if (agreed) turnedBack.delete(id);
  return agreed;
}

function askForPrice(docId: string, line: number, message: string): void {
  closeScreen('m-pdfprev');
  closeScreen('m-docd');
  editDoc(docId);
  flashField(`d-line-price-${line}`);
  toast(message);
}

async function sendOnPress(docId: string): Promise<boolean> {
  if (gone.has(docId)) return false;
  if (leaving.has(docId)) {
    toast('Sending...');
    return false;
  }
  leaving.add(docId);
  try {
    const hasLeft = await send(docId);
    if (hasLeft) passOverPresses(docId);
    return hasLeft;
  } catch (failure) {
    toast(pdfFailure('Error — ', failure));
    return false;
  } finally {
    leaving.delete(docId);
    refreshDoc();
    refreshPreview();
  }
}

function passOverPresses(docId: string): void {
  gone.add(docId);
  setTimeout(() => gone.delete(docId), SECOND_PRESS_MS);
}

async function send(docId: string): Promise<boolean> {
  if (!(await isStillToGo(docId)) || !(await isBilledOnce(docId))) return false;
  if (!(await isWithoutWrongGst(docId))) return false;
  const doc = find('docs', docId);
  if (!doc) return notFound();
  noteTry(doc);
  const job = railJobForDoc(doc);
  if (job) return sendToManager(doc, job);

  const to = recipientOf(doc);
  if (!to) {
    previewInApp(docId);
    toast('No email on file — share or print the PDF, or add an email.');
    return false;
  }
  toast('Sending...');
  if ((await ensureApprovalTokenSaved(doc)) !== true) return notSecured(doc);
  // The record has its token by now, and a pull may have changed it meanwhile.
  const current = find('docs', docId);
  return current ? sendEmail(current, to) : notFound();
}

function notSecured({ type }: Doc): false {
  const link = type === 'invoice' ? 'payment' : 'approval';
  toast(`Couldn't secure the ${link} link — not sent. Reconnect and try again.`);
  return false;
}

function notFound(): false {
  toast('Document not found');
  return false;
}

/** A property manager gets the documents of their jobs over the link, never by e-mail. */
async function sendToManager(doc: Doc, job: Job): Promise<boolean> {
  const agency = railCreds()?.name || 'your PM';
  toast(`Sending to ${agency}…`);
  const isInvoice = doc.type === 'invoice';
  const what = isInvoice ? 'invoice' : 'quote';
  const landed = await railSendDoc(doc, job);
  if (!landed && railDocWaits(doc.id)) {
    toast(`Saved — the ${what} will send to ${agency} when signal returns`);
    return false;
  }
  if (!landed) {
    previewInApp(doc.id);
    toast(`Couldn't send the ${what} to ${agency} — share or print the PDF instead.`);
    return false;
  }
  guarded('job statuses to the agency', railSyncStatuses);
  toast(`${isInvoice ? 'Invoice' : 'Quote'} sent to ${agency}`);
  return true;
}

function noteIssued(doc: Doc): void {
  const { id, type } = doc;
  guarded('sent mark', () => autoMarkSent(id));
  guarded('what the property manager has', () => noteMailed(doc));
  logEvent(type === 'invoice' ? 'invoice_sent' : 'quote_sent');
}

async function sendEmail(doc: Doc, to: string): Promise<boolean> {
  const subject = subjectOf(doc);
  const amounts = [docSubtotal(doc), shownGst(doc), docTotal(doc)] as const;
  // From now on its customer may have it, whoever hears of that.
  amend('docs', doc.id, { numberGiven: doc.number });
  const pdf = await buildPDF(doc);
  const file = phoneFileOf({ pdf, name: pdfFileName(doc), title: subject }, 'Email PDF');
  const owner = dataOwner();
  const failure = await sendMail({
    to,
    cc: doc.ccEmail,
    subject,
    body: buildHtmlEmail(doc, ...amounts),
    attachment: {
      fileName: file.name,
      base64: file.base64(),
      paper: doc.id,
      says: contentOf(doc, pdf),
    },
  });
  // After a logout, or at the end of the session, the document is no longer this device's.
  if (dataOwner() !== owner) return false;
  if (failure && mayHaveGone(failure)) {
    logSentEmail(doc, to, subject, 'unsure');
    tellUnsure(failure, to);
    return false;
  }
  noteIssued(doc);
  logSentEmail(doc, to, subject, failure ? 'failed' : 'sent');
  if (failure) {
    toast(`${failure} — opening share sheet`);
    await _emailFallback(doc, to, emailBody(doc, ...amounts), file);
    passOverPresses(doc.id);
    return false;
  }
  toast(`Email sent to ${to} ✓`);
  tellSent(find('docs', doc.id) ?? doc, doc);
  if (doc.type === 'invoice') {
    guarded('invoice to the accounting service', () => autoSendXeroOnIssue(doc));
    cardPaymentNudge();
  }
  return true;
}

/** Says so where the customer has a document as it was when it was `sent`, and no longer is. */
export function tellSent(doc: Doc, sent: Doc): void {
  const total = shownTotal(sent);
  if (shownTotal(doc) === total) return;
  const text = `${doc.number} has gone out meanwhile, at ${dollars(total)}. Send it again.`;
  toastAction(text, 'Open', () => viewDoc(doc.id), { stays: true });
}

/**
 * What its pages say, and its photos, which are only linked to. A draft is due later the next morning, and is the
 * same paper. Sent again by somebody who knows that it has left, it's another one.
 */
function contentOf(doc: Doc, pdf: jsPDF): string {
  const shown = [...(find('jobs', doc.jobId)?.photos ?? []), ...(doc.photos ?? [])];
  const pages = JSON.stringify(pdf.internal.pages).replaceAll(fmtShort(dueDay(doc)), '');
  const mails = lists.sentLog.filter(brought(doc.id)).filter(({ status }) => status === 'sent');
  return JSON.stringify([pages, shown.map(({ id }) => id), mails.length]);
}

function subjectOf({ type, number, siteAddress, jobId }: Doc): string {
  const place = siteAddress || find('jobs', jobId)?.address || BIZ.name;
  return `${type === 'invoice' ? 'Invoice' : 'Quote'} ${number}${place && ` — ${place}`}`;
}

/** Hands a document that couldn't be mailed to another app, with the PDF in the owner's hands. */
async function _emailFallback(doc: Doc, to: string, text: string, file: PhoneFile): Promise<void> {
  if (await shareFromPhone(file, text).catch(() => false)) return;
  // A mail link takes no attachment: the PDF opens beside it.
  await openPDF(doc).catch((failure: unknown) => console.warn('[SEND] the PDF', failure));
  const [address, subject, body] = [to, file.title, text].map(encodeURIComponent);
  _openExternal(`mailto:${address}?subject=${subject}&body=${body}`);
}
