/** What a customer of the demo's business gets to see: the page of a quote and that of photos. */
import { change } from '#data/records';
import { addBackStep } from '#ui/back-steps';
import { toast } from '#ui/message-bar';
import { html, paint, type TemplateResult } from '#ui/paint';
import { show } from '#ui/tabs';
import { DEMO_BUSINESS, DEMO_CUSTOMERS } from './demo-business';
import { drivewayPicture } from './demo-pictures';
import { PLACES } from './demo-places';
import { bringIntoView } from './demo-view';
import { later } from './demo-steps';

const APPROVAL_DELAY_MS = 700;

/** What QT-003 says when the demo begins; editing that quote leaves the preview as it is. */
const QUOTE_LINES = [
  ['Gutter guard mesh, 24 m', '$480.00'],
  ['Clips and corners', '$120.00'],
  ['Labour (2 hrs)', '$190.00'],
] as const;

function approvalPage(): TemplateResult {
  const { name, abn, phone, defaultNotes } = DEMO_BUSINESS;
  return html`<header>
      <strong>${name}</strong>
      <span>ABN ${abn} · ${phone}</span>
    </header>
    <article>
      <h1>Quote QT-003</h1>
      <p><strong>Gutter guard installation</strong></p>
      <p class="soft">${PLACES.gutterGuard}</p>
      <dl class="totals">
        ${QUOTE_LINES.map(
          ([what, amount]) =>
            html`<div>
              <dt>${what}</dt>
              <dd>${amount}</dd>
            </div>`,
        )}
        <div>
          <dt>GST (10%)</dt>
          <dd>$79.00</dd>
        </div>
        <div class="total">
          <dt>Total</dt>
          <dd>$869.00</dd>
        </div>
      </dl>
      <p class="soft">${defaultNotes}</p>
      <button type="button" class="btn gold wide" @click=${simulateDemoApproval}>
        ✅ Approve This Quote
      </button>
      ${closeButton()}
    </article>`;
}

function galleryPage(): TemplateResult {
  return html`<header>
      <strong>${DEMO_BUSINESS.name}</strong>
      <span>Job Photos — Pressure Wash · ${DEMO_CUSTOMERS.dc3.name}</span>
    </header>
    <article>
      <h2>Before</h2>
      <img src=${drivewayPicture('before')} alt="The driveway, dark with moss" />
      <h2>After</h2>
      <img src=${drivewayPicture('after')} alt="The driveway, clean" />
      <p class="demo-note">
        This gallery was sent automatically with the invoice email
        <small>Powered by Kestravon</small>
      </p>
      ${closeButton()}
    </article>`;
}

function closeButton(): TemplateResult {
  return html`<button type="button" class="btn wide" @click=${closePreviews}>
    Close Preview
  </button>`;
}

export function showDemoApproval(): void {
  open('demo-approval-modal', approvalPage());
}

export function showDemoGallery(): void {
  open('demo-gallery-modal', galleryPage());
}

/** The browser's own dialogs lie over everything, the tour's card too, and keep the focus. */
function open(id: string, page: TemplateResult): void {
  closePreviews();
  const dialog = document.createElement('dialog');
  dialog.id = id;
  dialog.className = 'demo-preview';
  dialog.setAttribute('aria-label', 'What your customer sees');
  dialog.addEventListener('close', () => dialog.remove());
  paint(dialog, page);
  document.body.append(dialog);
  dialog.showModal();
  addBackStep();
}

export function closePreviews(): void {
  document.querySelector<HTMLDialogElement>('.demo-preview')?.close();
}

/** The customer approves, and the quote changes before the person's eyes. */
function simulateDemoApproval(): void {
  closePreviews();
  const showQuote = () => bringIntoView('#doc-list .card', 'QT-003');
  show('docs');
  showQuote();
  later(APPROVAL_DELAY_MS, () => {
    change('docs', 'dd5', { status: 'approved', approvedAt: new Date().toISOString() });
    // The list is drawn again once this turn has ended, and the quote has moved by then.
    later(0, () => {
      showQuote();
      toast('✅ Approved by customer — QT-003 updated');
    });
  });
}
