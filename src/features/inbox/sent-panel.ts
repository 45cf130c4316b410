/** The Inbox's second view: everything that the business has e-mailed from here. */
import { fmtTime, localTimeStr } from '#core/days';
import { newestFirst } from '#core/records';
import { dotted } from '#core/text';
import type { Doc, SentLogEntry } from '#core/types';
import { lists } from '#data/lists';
import { customerOf } from '#data/names';
import { find } from '#data/records';
import { openEmailPreview } from '#features/diary/sent-email-preview';
import { previewPDF } from '#features/documents/doc-preview';
import { viewDoc } from '#features/documents/doc-viewer';
import { ICO } from '#ui/icons';
import { paintCards } from '#ui/long-list';
import { element, html, nothing, type Paintable, paint, type TemplateResult } from '#ui/paint';
import { emptyState } from '#ui/parts';

/**
 * Day and month without the year, in the device's own time zone.
 */
const SENT_AT = new Intl.DateTimeFormat('en-AU', { day: 'numeric', month: 'short' });

/**
 * By the status of an entry; one that isn't listed here adds no words to the card.
 */
const DOUBTS: Record<string, string> = {
  failed: 'not delivered',
  unsure: 'may not have arrived',
};

export function renderSent(): void {
  // A hidden panel isn't painted, so this has to run again once the panel is shown.
  if (element('ib-panel-sent').hidden) return;
  // toSorted makes a new array and leaves the order of lists.sentLog as it is.
  const sent = lists.sentLog.toSorted(newestFirst);
  if (!sent.length) {
    const hint = 'Invoices and quotes you email will be logged here.';
    paint('ib-panel-sent', emptyState('mail', 'Nothing sent yet.', hint));
    return;
  }
  paintCards('ib-panel-sent', sent, sentCard);
}

/** The first versions logged messages without saying so. */
function isMessage({ docType, docId, docNumber }: SentLogEntry): boolean {
  // The type alone doesn't settle it: an entry typed "invoice" with neither id nor number still
  // counts as a message, while a number alone is enough to make it a document.
  return docType === 'message' || (docId ?? '').startsWith('msg_') || (!docId && !docNumber);
}

/**
 * Trouble with the delivery goes before the kind: a failed invoice gets a red "Failed", not
 * "Invoice". At the end, whatever is neither a message nor an invoice counts as a quote.
 */
function looksOf(entry: SentLogEntry): [hue: string, badge: string] {
  if (entry.status === 'failed') return ['red', 'Failed'];
  if (entry.status === 'unsure') return ['orange', 'Unsure'];
  if (isMessage(entry)) return ['blue', 'Email'];
  return entry.docType === 'invoice' ? ['blue', 'Invoice'] : ['green', 'Quote'];
}

function sentCard(entry: SentLogEntry): TemplateResult {
  const { id, docId, to, subject, at, status } = entry;
  // A message about a document doesn't bring it.
  const doc = isMessage(entry) ? undefined : find('docs', docId);
  const [hue, badge] = looksOf(entry);
  // Opens the document while it can still be found, otherwise the e-mail. For a message doc is
  // undefined, so it opens the e-mail.
  const open = () => (doc ? viewDoc(doc.id) : openEmailPreview(id));
  return html`<article class="card edge ${hue} inbox-order">
    <button type="button" class="cover card-title" @click=${open}>
      ${titleOf(entry, doc, badge)}
    </button>
    <span class="card-side"><span class="badge ${hue}">${badge}</span></span>
    <span class="card-line">${ICO.mail} ${to || '—'}</span>
    ${subject ? html`<span class="card-line">${subject}</span>` : nothing}
    <span class="card-line">
      ${timeOf(at)}${DOUBTS[status] ? html` · <b class=${hue}>${DOUBTS[status]}</b>` : nothing}
    </span>
    <footer>
      <button type="button" class="btn small" @click=${() => openEmailPreview(id)}>
        View email
      </button>
      ${pdfButton(entry, doc)}
    </footer>
  </article>`;
}

function titleOf(entry: SentLogEntry, doc: Doc | undefined, badge: string): Paintable {
  // The name logged with the e-mail goes before the one that the document leads to, so a title can
  // keep its customer after the document is deleted.
  const customer = entry.cust || (doc ? customerOf(doc) : '');
  if (isMessage(entry)) return customer || entry.subject || 'Email';
  // Where no number was logged, the text of the badge stands in for it.
  const number = entry.docNumber || badge;
  return customer ? html`${customer} <small class="soft">· ${number}</small>` : number;
}

/**
 * There are three outcomes: a button while the document exists, nothing for a message, and
 * otherwise a note that the PDF is gone.
 */
function pdfButton(entry: SentLogEntry, doc: Doc | undefined): Paintable {
  if (doc) {
    return html`<button type="button" class="btn small" @click=${() => previewPDF(doc.id)}>
      View PDF
    </button>`;
  }
  return isMessage(entry)
    ? nothing
    : html`<span class="soft">PDF unavailable — document was deleted</span>`;
}

function timeOf(at: string): string {
  const time = new Date(at);
  // An unreadable date has NaN as its time, and formatting it would throw. The card then shows no
  // time instead of breaking the list.
  return Number.isNaN(time.getTime())
    ? ''
    : dotted(SENT_AT.format(time), fmtTime(localTimeStr(time)));
}
