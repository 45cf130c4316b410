/** What a document's customer gets, for the owner to see first: the e-mail and the PDF. */
import { messageOf } from '#core/guard';
import type { Markup } from '#core/markup';
import { docSubtotal, docTotal, shownGst } from '#core/money';
import type { Doc } from '#core/types';
import { amend, find } from '#data/records';
import { openPdf } from '#services/pdf-file';
import { pdfFailure } from '#services/pdf-page';
import { type Action, actionBar } from '#ui/action-bar';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { html, paint, repeat, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { closeScreen, openScreen } from '#ui/screens';
import { refreshShown } from '#ui/shown-record';
import { ensureApprovalTokenSaved } from './customer-links';
import { editDoc } from './doc-editor';
import { buildHtmlEmail } from './doc-email';
import { buildPDF, pdfFileName } from './doc-pdf';
import { dueWhenSent } from './doc-start';
import { recipientOf } from './doc-recipient';
import { isWithoutWrongGst } from './invoice-gst';
import { missingDetails } from './missing-details';
import { emailWithPDF, isLeaving } from './send-document';

const PREVIEW = 'm-pdfprev';

export function previewScreen(): TemplateResult {
  return screen({
    id: PREVIEW,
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
    busy: ({ id }) => isLeaving(id),
    run: async ({ id }) => {
      if ((await emailWithPDF(id)) && previewedId === id) closeScreen(PREVIEW);
    },
  },
  {
    label: 'Share PDF file',
    look: 'wide',
    when: hasAddress,
    run: ({ id }) => sharePDF(id),
  },
  {
    label: 'Share / Save PDF',
    icon: 'upload',
    look: 'gold',
    when: (doc) => !hasAddress(doc),
    run: ({ id }) => sharePDF(id),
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

function sharePDF(docId: string): Promise<void> {
  closeScreen(PREVIEW);
  return previewPDF(docId);
}

/** The document that the preview was opened on last. */
let previewedId = '';

/** Shows a document as the customer's e-mail will show it. */
export function previewInApp(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) {
    toast('Document not found');
    return;
  }
  previewedId = docId;
  if (drawPreview(doc)) openScreen(PREVIEW);
}

/** Keeps an open preview in step: what its customer would miss is added from there. */
export function refreshPreview(): void {
  refreshShown(PREVIEW, find('docs', previewedId), drawPreview, 'document');
}

function drawPreview(doc: Doc): boolean {
  let email: Markup;
  try {
    const sent = { ...doc, dueDate: dueWhenSent(doc) };
    email = buildHtmlEmail(sent, docSubtotal(doc), shownGst(doc), docTotal(doc));
  } catch (failure) {
    toast(`Preview error: ${messageOf(failure)}`);
    return false;
  }
  paint('pdfprev-title', `${doc.type === 'invoice' ? 'Invoice' : 'Quote'} ${doc.number}`);
  paint('pdfprev-body', html`${missingDetails(doc)} ${emailFrame(email)}`);
  paint('pdfprev-foot', actionBar(PREVIEW_ACTIONS, doc, doc.id));
  return true;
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
  closeScreen(PREVIEW);
  closeScreen('m-docd');
  editDoc(docId);
  flashField('d-cemail');
}

/** Shows the PDF that the customer gets. The approval link in it must work by then. */
export async function previewPDF(docId: string): Promise<void> {
  if (!(await isWithoutWrongGst(docId))) return;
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
  // Whoever gets the file knows the document by its number.
  if (!doc.numberGiven) amend('docs', docId, { numberGiven: doc.number });
  try {
    await openPDF(doc);
  } catch (failure) {
    toast(pdfFailure('Error: ', failure));
  }
}

export async function openPDF(doc: Doc): Promise<void> {
  await openPdf({ pdf: await buildPDF(doc), name: pdfFileName(doc), title: doc.number });
}
