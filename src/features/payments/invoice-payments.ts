/** Money that came in on invoices. Every payment goes through `recordPayment`. */
import { balanceDue, owingOn } from '#core/document-figures';
import { guarded } from '#core/guard';
import { docTotal, dollars, isSettled } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Amount, Doc, Payment } from '#core/types';
import { logEventOn } from '#data/change-log';
import { _who } from '#data/session';
import { logEvent } from '#data/usage-events';
import { find, put } from '#data/records';
import { setSetting } from '#data/settings-store';
import { settlementId } from '#features/documents/doc-money';
import { repairSettledTwice } from '#features/documents/doc-repairs';
import { endBilledJob } from '#features/documents/job-billing';
import { setJobStatus } from '#features/jobs/job-status';
import { flashField } from '#ui/flash-field';
import { toast } from '#ui/message-bar';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, closeScreen, openM } from '#ui/screens';

/** The invoice whose Record Payment dialog is open. */
let _recpayDocId: string | null = null;

/** Never takes more than is owing. False when nothing was recorded. */
export function recordPayment(docId: string, amount: Amount, method?: string): boolean {
  const doc = find('docs', docId);
  if (!doc) return false;
  const balance = balanceDue(doc);
  if (balance <= 0) {
    toast('Already paid in full');
    return false;
  }
  const received = Math.min(toCents(toNumber(amount)), balance);
  if (received <= 0) {
    toast('Enter a payment amount');
    return false;
  }
  const left = toCents(balance - received);
  addPayment(doc, received, method, left > 0 ? {} : { id: settlementId(doc) });
  toast(left > 0 ? `Payment recorded — balance ${dollars(left)}` : 'Invoice paid in full ✓');
  return true;
}

/**
 * Records money that has certainly come in, whole: somebody else may have paid the invoice while the
 * card was being charged.
 */
export function recordCharge(
  docId: string,
  amount: number,
  method: string,
  date = new Date().toISOString(),
): void {
  const doc = find('docs', docId);
  if (!doc) {
    toast(`${dollars(amount)} was charged, but the invoice has been deleted`);
    return;
  }
  addPayment(doc, amount, method, { date });
  // Somebody who knew of the charge may have marked the invoice paid before its signal was back.
  repairSettledTwice();
  const left = balanceDue(find('docs', docId) ?? doc);
  if (left < 0) toast(`Charged ${dollars(amount)} — ${dollars(-left)} more than was owing`);
  else toast(left > 0 ? `Payment recorded — balance ${dollars(left)}` : 'Invoice paid in full ✓');
}

function addPayment(doc: Doc, received: number, method = '', known: Partial<Payment> = {}): void {
  const now = new Date().toISOString();
  const amountPaid = toCents(toNumber(doc.amountPaid) + received);
  const settled = isSettled(amountPaid, docTotal(doc));
  const payment = { amount: received, date: now, method: method || 'other', ...known };
  const paid: Doc = {
    ...doc,
    payments: [...(doc.payments ?? []), payment],
    amountPaid,
    ...(doc.status === 'draft' && { status: 'sent' }),
    ...(settled && { status: 'paid', paidAt: now, paidBy: _who() }),
  };
  const detail = `${dollars(received)}${method ? ` · ${method}` : ''}`;
  put('docs', logEventOn(paid, settled ? 'paid' : 'part-paid', detail));
  logEvent('payment_recorded', method || 'other');
  if (doc.jobId) guarded('job of a paid invoice', () => moveJob(doc.jobId!, settled));
}

/** A paid invoice may end its job; ongoing work goes on after a progress payment. */
function moveJob(jobId: string, settled: boolean): void {
  if (settled) {
    endBilledJob(jobId);
    return;
  }
  const job = find('jobs', jobId);
  if (job?.ongoing && (job.status === 'invoiced' || job.status === 'done')) {
    setJobStatus(job, 'confirmed');
  }
}

/** Records all that is still owing; an invoice whose money is there already only becomes paid. */
export function markPaid(docId: string): void {
  const doc = find('docs', docId);
  if (!doc) return;
  const balance = balanceDue(doc);
  if (balance > 0 || doc.status === 'paid') {
    if (recordPayment(docId, balance, 'other')) closeScreen('m-docd');
    return;
  }
  const stamps = { status: 'paid', paidAt: new Date().toISOString(), paidBy: _who() } as const;
  put('docs', logEventOn({ ...doc, ...stamps }, 'paid'));
  if (doc.jobId) guarded('job of a paid invoice', () => moveJob(doc.jobId!, true));
  toast('Invoice paid in full ✓');
  closeScreen('m-docd');
}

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

/** Lets the backend chase overdue invoices by e-mail; the app itself sends nothing. */
export function setAutoReminders(on: boolean): void {
  setSetting({ autoReminders: on });
  const box = document.getElementById('s-auto-rem');
  if (box instanceof HTMLInputElement) box.checked = on;
  toast(on ? 'Auto reminders on ✓' : 'Auto reminders off');
}
