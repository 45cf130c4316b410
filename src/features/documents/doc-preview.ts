/** What stands around sending a document: its preview, its PDF, and the checks before and after. */
import { guarded, messageOf } from '#core/guard';
import type { Markup } from '#core/markup';
import { docSubtotal, docTotal, shownGst } from '#core/money';
import type { Doc } from '#core/types';
import { logEventOn } from '#data/change-log';
import { find, put } from '#data/records';
import { _who } from '#data/session';
import { openPdf } from '#services/pdf-file';
import { type Action, actionBar } from '#ui/action-bar';
import { ask } from '#ui/dialogs';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { html, paint, repeat, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { markLinkedJobInvoiced } from './billed-work';
import { ensureApprovalTokenSaved } from './customer-links';
import { editDoc } from './doc-editor';
import { buildHtmlEmail } from './doc-email';
import { buildPDF, pdfFileName } from './doc-pdf';
import { recipientOf } from './doc-recipient';
import { missingDetails } from './missing-details';
import { emailWithPDF } from './send-document';

/** Notes that a draft has gone out. Sent again, a document keeps the stamps of its first time. */
export function autoMarkSent(docId: string): void {
  const doc = find('docs', docId);
  if (!doc || (doc.status || 'draft') !== 'draft') return;
  const stamps = { status: 'sent', sentAt: new Date().toISOString(), sentBy: _who() } as const;
  const sent = logEventOn({ ...doc, ...stamps }, 'sent');
  put('docs', sent);
  guarded('job of a sent invoice', () => markLinkedJobInvoiced(sent));
}

/** Goes on at once when the customer gets to see a photo, else only if the owner says so. */
export function checkPhotosWarning(doc: Doc, goOn: (doc: Doc) => void): void {
  const job = find('jobs', doc.jobId);
  if (doc.photos?.length || job?.photos?.length) goOn(doc);
  else void askForPhotos(doc, goOn);
}

/** A pull may change or delete the record while the question is open. */
async function askForPhotos(doc: Doc, goOn: (doc: Doc) => void): Promise<void> {
  const isSaved = !!find('docs', doc.id);
  const question = [
    `No photos attached to this ${doc.type === 'invoice' ? 'invoice' : 'quote'}.`,
    'Photos help show the customer what work was done.',
    'Send anyway?',
  ];
  if (!(await ask(question.join('\n\n'), { yes: 'Send' }))) return;
  const current = isSaved ? find('docs', doc.id) : doc;
  if (current) goOn(current);
  else toast('Document not found');
}

export function previewScreen(): TemplateResult {
  return screen({
    id: 'm-pdfprev',
    title: '',
    titleId: 'pdfprev-title',
    body: html`<div id="pdfprev-body"></div>`,
    footer: html`<div id="pdfprev-foot"></div>`,
  });
}

const PREVIEW_ACTIONS: readonly Action<Doc>[] = [
  {
    label: ({ type }) => (type === 'invoice' ? 'Email Invoice' : 'Email Quote'),
    icon: 'mail',
    look: 'gold',
    when: hasAddress,
    run: ({ id }) => leavePreview(() => emailWithPDF(id)),
  },
  {
    label: 'Share PDF file',
    look: 'wide',
    when: hasAddress,
    run: ({ id }) => leavePreview(() => previewPDF(id)),
  },
  {
    label: 'Share / Save PDF',
    icon: 'upload',
    look: 'gold',
    when: (doc) => !hasAddress(doc),
    run: ({ id }) => leavePreview(() => previewPDF(id)),
  },
  {
    label: 'Add email to send',
    icon: 'mail',
    look: 'wide',
    when: (doc) => !hasAddress(doc),
    run: ({ id }) => addEmailToDoc(id),
  },
];

function hasAddress(doc: Doc): boolean {
  return recipientOf(doc) !== '';
}

function leavePreview(next: () => Promise<void>): Promise<void> {
  closeScreen('m-pdfprev');
  return next();
}

/** Shows a document as the customer's e-mail will show it. */
export function previewInApp(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) {
    toast('Document not found');
    return;
  }
  let email: Markup;
  try {
    email = buildHtmlEmail(doc, docSubtotal(doc), shownGst(doc), docTotal(doc));
  } catch (failure) {
    toast(`Preview error: ${messageOf(failure)}`);
    return;
  }
  paint('pdfprev-title', `${doc.type === 'invoice' ? 'Invoice' : 'Quote'} ${doc.number}`);
  paint('pdfprev-body', html`${missingDetails(doc)} ${emailFrame(email)}`);
  paint('pdfprev-foot', actionBar(PREVIEW_ACTIONS, doc, doc.id));
  openScreen('m-pdfprev');
}

/**
 * The e-mail in a frame that may run nothing and reach nothing. Its links ask for a new window,
 * which the frame may not open either: the owner must not approve a quote by a slip of the thumb.
 */
function emailFrame(email: Markup): TemplateResult {
  const page = email.text.replace('<head>', '<head><base target="_blank">');
  const address = `data:text/html;charset=utf-8,${encodeURIComponent(page)}`;
  // A frame that is sent to another page leaves a step in the history: each page gets its own.
  return html`${repeat(
    [address],
    () => address,
    () => html`<iframe class="email-page" sandbox src=${address} title="The e-mail"></iframe>`,
  )}`;
}

/** Leaves the screens that lie over the editor and shows the field that is missing. */
function addEmailToDoc(docId: string): void {
  closeScreen('m-pdfprev');
  closeScreen('m-docd');
  editDoc(docId);
  flashField('d-cemail');
}

/** Shows the PDF that the customer gets. The approval link in it must work by then. */
export async function previewPDF(docId: string): Promise<void> {
  const asked = find('docs', docId);
  const secured = asked && (await ensureApprovalTokenSaved(asked));
  // By now the record has its token.
  const doc = find('docs', docId);
  if (!doc) {
    toast('Document not found');
    return;
  }
  if (!secured) {
    toast("Couldn't secure the approval link — try again with a connection.");
    return;
  }
  if (secured === 'queued') {
    toast("No connection — approval link will go live when you're back online.");
  }
  try {
    await openPDF(doc);
  } catch (failure) {
    toast(`Error: ${messageOf(failure)}`);
  }
}

export async function openPDF(doc: Doc): Promise<void> {
  await openPdf({ pdf: await buildPDF(doc), name: pdfFileName(doc), title: doc.number });
}
