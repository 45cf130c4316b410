/** How the quote and invoice form follows what is written there. */
import { depositOf } from '#core/document-figures';
import { docTotal, dollars, hasGst } from '#core/money';
import { toNumber } from '#core/numbers';
import type { DocType } from '#core/types';
import { find } from '#data/records';
import { control, element, html, paint } from '#ui/paint';
import { draft } from './doc-draft';
import { mayAddGst } from './invoice-gst';

/** Follows the type, the visit and the prices: what is shown, the title and the buttons. */
export function docType(): void {
  const type = control('d-type').value as DocType;
  const isQuote = type === 'quote';
  const { opened } = draft;
  const nameOf = (type: DocType) => (type === 'quote' ? 'Quote' : 'Invoice');
  // An opened document is titled by its own number or type, so switching the type in the form
  // doesn't rename it. A new one follows the type chosen.
  const title = opened ? opened.number || `Edit ${nameOf(opened.type)}` : `New ${nameOf(type)}`;
  paint('m-doc-title', title);
  element('d-visit-row').hidden = !isQuote;
  element('d-deposit-row').hidden = !isQuote;
  element('d-paid-row').hidden = isQuote;
  // Whether GST may be added depends on the type and the stored document, so this is asked again
  // on each change of type.
  element('d-gst-field').hidden = !formAddsGst();

  // A visit that isn't priced yet is booked, never sent.
  const isBooking = isUnpricedVisit();
  element('d-send').hidden = isBooking;
  paint('d-send', `Save & Send ${nameOf(type)}`);
  element('d-save').classList.toggle('gold', isBooking);
  // The label must agree with what the button does on a click, which doc-form.ts decides by the
  // same isUnpricedVisit test.
  paint('d-save', isBooking ? 'Add to Schedule' : 'Save & preview');
  // A change of type can take GST away or bring it back, so the totals are redrawn last.
  drawTotals();
}

/**
 * The type is checked too, because a visit date stays in its hidden field when a quote is switched
 * to an invoice.
 */
export function isUnpricedVisit(): boolean {
  const isVisit = control('d-type').value === 'quote' && control('d-visit').value !== '';
  // One line priced above zero is enough to make it a priced quote; no lines, or lines at 0, leave
  // it a booking.
  return isVisit && !draft.lineItems.some((line) => toNumber(line.price) > 0);
}

/**
 * Works from the draft's lines and the controls as they stand, without saving anything, so it can
 * run after each edit.
 */
export function drawTotals(): void {
  const depositRequired = control('d-deposit-req').checked;
  // A hidden GST select keeps its value, so '0' replaces it where GST may not be added: lines of
  // $300 then show $300 and not $330.
  const priced = { items: draft.lineItems, gst: formAddsGst() ? control('d-gst').value : '0' };
  paint(
    'd-total',
    html`<div class="total">
      <dt>Total${hasGst(priced) ? ' with GST' : ''}</dt>
      <dd>${dollars(docTotal(priced))}</dd>
    </div>`,
  );
  // The type is fixed as a quote because the deposit belongs to quotes; docType hides the whole
  // row for an invoice.
  const deposit = depositOf({ type: 'quote', depositRequired, ...priced });
  element('d-deposit').hidden = !depositRequired;
  paint('d-deposit', `Deposit required: ${dollars(deposit)}`);
}

function formAddsGst(): boolean {
  return mayAddGst(control('d-type').value as DocType, find('docs', draft.editDocId));
}

/** Whether the client sees the scope of work and one price in place of the lines. */
export function setBundle(on: boolean): void {
  // The draft holds the choice and the buttons are painted from it, so it has to be set before the
  // repaint.
  draft._docBundle = on;
  renderBundleToggle();
}

export function renderBundleToggle(): void {
  const choice = (on: boolean, label: string) =>
    html`<button
      type="button"
      class=${draft._docBundle === on ? 'active' : ''}
      aria-pressed=${draft._docBundle === on}
      @click=${() => setBundle(on)}
    >
      ${label}
    </button>`;
  paint('d-bundle', [choice(false, 'Itemised prices'), choice(true, 'Scope + one price')]);
  // The scope is hidden for itemised prices but stays in the draft, so it is back when the choice
  // is reversed.
  element('d-scope-block').hidden = !draft._docBundle;
  const scope = control('d-scope');
  // The field is written just when it differs from the draft, so a repaint leaves matching text
  // alone.
  if (scope.value !== draft._docScope) scope.value = draft._docScope;
}
