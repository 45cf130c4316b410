/** What a customer of the demo's business gets to see: the page of a quote and that of photos. */
import { change } from '#data/records';
import { toast } from '#ui/message-bar';
import { element, html, type TemplateResult } from '#ui/paint';
import { show } from '#ui/tabs';
import { DEMO_BUSINESS, DEMO_CUSTOMERS } from './demo-business';
import { drivewayPicture } from './demo-pictures';
import { PLACES } from './demo-places';
import { bringIntoView } from './demo-view';
import { later } from './demo-steps';

const APPROVAL = 'demo-approval-modal';
const GALLERY = 'demo-gallery-modal';
const APPROVAL_DELAY_MS = 700;

/** What QT-003 says when the demo begins; editing that quote leaves the preview as it is. */
const QUOTE_LINES = [
  ['Gutter guard mesh, 24 m', '$480.00'],
  ['Clips and corners', '$120.00'],
  ['Labour (2 hrs)', '$190.00'],
] as const;

export function demoPreviews(): TemplateResult {
  const { name, abn, phone, defaultNotes } = DEMO_BUSINESS;
  return html`
    <dialog id=${APPROVAL} class="demo-preview" aria-label="What your customer sees">
      <header>
        <strong>${name}</strong>
        <span>ABN ${abn} · ${phone}</span>
      </header>
      <main>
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
        ${closeButton(APPROVAL)}
      </main>
    </dialog>
    <dialog id=${GALLERY} class="demo-preview" aria-label="What your customer sees">
      <header>
        <strong>${name}</strong>
        <span>Job Photos — Pressure Wash · ${DEMO_CUSTOMERS.dc3.name}</span>
      </header>
      <main>
        <h2>Before</h2>
        <img src=${drivewayPicture('before')} alt="The driveway, dark with moss" />
        <h2>After</h2>
        <img src=${drivewayPicture('after')} alt="The driveway, clean" />
        <p class="demo-note">
          This gallery was sent automatically with the invoice email
          <small>Powered by Kestravon</small>
        </p>
        ${closeButton(GALLERY)}
      </main>
    </dialog>
  `;
}

function closeButton(id: string): TemplateResult {
  return html`<button type="button" class="btn wide" @click=${() => preview(id).close()}>
    Close Preview
  </button>`;
}

function preview(id: string): HTMLDialogElement {
  return element<HTMLDialogElement>(id);
}

export function showDemoApproval(): void {
  open(APPROVAL);
}

export function showDemoGallery(): void {
  open(GALLERY);
}

function open(id: string): void {
  const dialog = preview(id);
  if (!dialog.open) dialog.showModal();
  dialog.scrollTop = 0;
}

/** True when one was open: back navigation then closes nothing else. */
export function closePreviews(): boolean {
  const open = [APPROVAL, GALLERY].map(preview).filter((dialog) => dialog.open);
  for (const dialog of open) dialog.close();
  return open.length > 0;
}

/** The customer approves, and the quote changes before the person's eyes. */
export function simulateDemoApproval(): void {
  closePreviews();
  show('docs');
  bringIntoView('#doc-list .card', 'QT-003');
  later(APPROVAL_DELAY_MS, () => {
    change('docs', 'dd5', { status: 'approved', approvedAt: new Date().toISOString() });
    toast('✅ Approved by customer — QT-003 updated');
  });
}
