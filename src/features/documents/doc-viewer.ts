/** The screen on which the owner reads one quote or invoice and acts on it. */
import { isRepriced } from '#core/agreed-quotes';
import { balanceDue, isPaidInvoice } from '#core/document-figures';
import { guarded } from '#core/guard';
import { docTotal, dollars, shownTotal } from '#core/money';
import { toNumber } from '#core/numbers';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { _pqHydrate } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { outdatedTotal } from '#features/rail/manager-documents';
import { byLineHTML } from '#features/team/attribution';
import { actionBar } from '#ui/action-bar';
import { element, html, nothing, paint, type Paintable, type TemplateResult } from '#ui/paint';
import { screen } from '#ui/parts';
import { openScreen } from '#ui/screens';
import { refreshShown } from '#ui/shown-record';
import { buildActivityLog } from './activity-log';
import { DOC_ACTIONS } from './doc-actions';
import { docPaper } from './doc-paper';
import { missingDetails } from './missing-details';

const SCREEN = 'm-docd';

export function docViewerScreen(): TemplateResult {
  return screen({
    id: SCREEN,
    title: '',
    titleId: 'docd-title',
    body: html`<div id="docd-body" role="region" aria-label="Document" tabindex="0"></div>`,
    footer: html`<div id="docd-foot"></div>`,
  });
}

/** The document that the viewer was opened on last. */
let shownDocId = '';

export function viewDoc(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  shownDocId = docId;
  drawDoc(doc);
  openScreen(SCREEN);
}

/** Keeps an open viewer in step: a document is also sent, approved and paid while it's on show. */
export function refreshDoc(): void {
  refreshShown(SCREEN, find('docs', shownDocId), drawDoc, 'document');
}

function drawDoc(doc: Doc): void {
  const job = find('jobs', doc.jobId);
  const { photos = [] } = doc;
  paint('docd-title', doc.number);
  paint(
    'docd-body',
    html`${missingDetails(doc)} ${approvedElsewhere(doc)} ${arrivedElsewhere(doc)} ${overpaid(doc)}
    ${docPaper(doc, job)}
    ${
      photos.length
        ? html`<div class="section-head"><h2>Photos</h2></div>
            ${photoTiles(photos)}`
        : nothing
    }
    ${buildActivityLog(doc, doc.type === 'invoice')}
    ${guarded('attribution', () => byLineHTML(doc)) ?? nothing}`,
  );
  paint('docd-foot', html`${partPaid(doc)} ${actionBar(DOC_ACTIONS, { doc, job }, doc.id)}`);
  void _pqHydrate(element('docd-body'));
}

/** A customer's yes to another price is no approval, but the owner has to know of it. */
function approvedElsewhere(doc: Doc): Paintable {
  if (doc.type !== 'quote' || !isRepriced(doc)) return nothing;
  const [approved, total] = [doc.approvedTotal!, shownTotal(doc)].map(dollars);
  return html`<p class="notice gold">
    Your customer approved ${approved}. Send the quote again for ${total}.
  </p>`;
}

/** A property manager pays what has arrived, whatever an invoice says here by now. */
function arrivedElsewhere(doc: Doc): Paintable {
  const total = isPaidInvoice(doc) ? undefined : outdatedTotal(doc);
  if (total === undefined) return nothing;
  return html`<p class="notice gold">Your PM has ${dollars(total)}. Send it again.</p>`;
}

/** Nobody can record more than is owing: two people have, before they heard of each other. */
function overpaid(doc: Doc): Paintable {
  // A total below zero is no payment.
  const excess = Math.min(-balanceDue(doc), toNumber(doc.amountPaid));
  if (doc.type !== 'invoice' || excess <= 0) return nothing;
  return html`<p class="notice gold">
    ${dollars(excess)} more than the total was recorded. If a payment was recorded twice, correct
    Amount Paid with Edit.
  </p>`;
}

function partPaid(doc: Doc): Paintable {
  const paid = toNumber(doc.amountPaid);
  if (doc.type !== 'invoice' || isPaidInvoice(doc) || paid <= 0) return nothing;
  const total = docTotal(doc);
  return html`<p class="notice green">
    Paid ${dollars(paid)} of ${dollars(total)} · Balance ${dollars(balanceDue(doc))}
  </p>`;
}
