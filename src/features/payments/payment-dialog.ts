/** The dialog in which somebody notes money that came in on an invoice. */
import { balanceDue, owingOn } from '#core/document-figures';
import { docTotal, dollars } from '#core/money';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { flashField } from '#ui/flash-field';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, closeScreen, openM } from '#ui/screens';
import { recordPayment } from './invoice-payments';

/** The invoice that it's open for. */
let _recpayDocId: string | null = null;

export function paymentModal(): TemplateResult {
  return modal({
    id: 'm-recpay',
    title: 'Record Payment',
    z: 400,
    body: html`<p id="rp-balance"></p>
      <label class="field">
        <span class="label">Amount received ($)</span>
        <input
          id="rp-amount"
          type="number"
          inputmode="decimal"
          min="0"
          step="0.01"
          placeholder="0.00"
          @keydown=${(event: KeyboardEvent) => event.key === 'Enter' && recpaySubmit()}
        />
      </label>
      <label class="field">
        <span class="label">Method</span>
        <select id="rp-method">
          <option value="cash">Cash</option>
          <option value="transfer">Bank transfer</option>
          <option value="tap">Card (tap)</option>
          <option value="other">Other</option>
        </select>
      </label>
      <button type="button" class="btn wide" @click=${recpayFull}>Pay full balance</button>`,
    footer: html`<button type="button" class="btn" @click=${() => closeM('m-recpay')}>
        Cancel
      </button>
      <button type="button" class="btn gold" @click=${recpaySubmit}>Record ➤</button>`,
  });
}

export function openRecordPayment(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  _recpayDocId = docId;
  drawBalance();
  control('rp-amount').value = '';
  control('rp-method').value = 'cash';
  openM('m-recpay');
}

/** The customer may pay, or somebody else record it or delete the invoice, while the dialog is open. */
export function drawBalance(): void {
  const doc = find('docs', _recpayDocId);
  if (doc) paint('rp-balance', balanceLine(doc));
  else closeM('m-recpay');
}

export function balanceLine(invoice: Doc): TemplateResult {
  return html`Total ${dollars(docTotal(invoice))} ·
    <strong>Balance owing ${dollars(owingOn(invoice))}</strong>`;
}

function recpayFull(): void {
  const doc = find('docs', _recpayDocId);
  if (doc) control('rp-amount').value = balanceDue(doc).toFixed(2);
}

function recpaySubmit(): void {
  if (!_recpayDocId) return;
  if (!recordPayment(_recpayDocId, control('rp-amount').value, control('rp-method').value)) {
    flashField('rp-amount');
    return;
  }
  _recpayDocId = null;
  closeM('m-recpay');
  closeScreen('m-docd');
}
