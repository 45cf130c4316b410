/** The sheet on which a card payment is taken on the phone itself. */
import { balanceDue } from '#core/document-figures';
import { toNumber } from '#core/numbers';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { find } from '#data/records';
import { coachIntercept } from '#features/coach/coach-marks';
import type { CardReader } from '#platform/phone-plugins';
import { toast } from '#ui/message-bar';
import { control, html, paint, type TemplateResult } from '#ui/paint';
import { modal } from '#ui/parts';
import { closeM, closeScreen, openM } from '#ui/screens';
import { openCharge, settleCharge } from './card-charges';
import { _ttpRun, ttpPlugin } from './card-reader';
import { balanceLine } from './payment-dialog';

/** The invoice that the sheet is open for. */
let tapDocId = '';

export function tapToPayModal(): TemplateResult {
  return modal({
    id: 'm-tapamt',
    title: 'Tap to Pay',
    z: 400,
    body: html`<p id="tapamt-bal"></p>
      <label class="field">
        <span class="label">Amount to charge ($)</span>
        <input
          id="tapamt-amt"
          type="number"
          inputmode="decimal"
          min="0"
          step="0.01"
          placeholder="0.00"
        />
      </label>
      <button type="button" class="btn wide" @click=${tapamtFull}>Charge full balance</button>`,
    footer: html`<button type="button" class="btn" @click=${() => closeM('m-tapamt')}>
        Cancel
      </button>
      <button type="button" class="btn gold" @click=${tapamtGo}>📱 Tap now</button>`,
  });
}

export function tapToPay(docId: string): void {
  coachIntercept(
    'g1_ttp',
    'Tap to Pay takes a card payment right on your phone — start the charge, then hold the customer’s card or phone to the back. No separate card reader needed.',
    () => openSheet(docId),
  );
}

async function openSheet(docId: string): Promise<void> {
  tapDocId = docId;
  // Nobody pays twice because the signal went after the first time.
  if (openCharge(docId) && (await endCharge(docId))) return;
  const charge = chargeable();
  if (!charge) return;
  const { balance } = charge;
  if (balance < LEAST_CARD_PAYMENT) {
    toast(balance <= 0 ? 'Already paid in full' : 'Balance too low to tap');
    return;
  }
  drawTapBalance();
  control('tapamt-amt').value = balance.toFixed(2);
  openM('m-tapamt');
}

/** Another payment may come in while the sheet is open. */
export function drawTapBalance(): void {
  const invoice = find('docs', tapDocId);
  if (invoice) paint('tapamt-bal', balanceLine(invoice));
  else closeM('m-tapamt');
}

interface Charge {
  reader: CardReader;
  invoice: Doc;
  balance: number;
  account: string;
}

/** All that a payment needs; says what is missing. */
function chargeable(): Charge | null {
  const reader = ttpPlugin();
  const invoice = find('docs', tapDocId);
  const account = BIZ.stripeAccountId;
  if (reader && invoice && account) {
    return { reader, invoice, account, balance: balanceDue(invoice) };
  }
  if (!reader) toast('Tap to Pay isn’t available on this device');
  else toast(invoice ? 'Connect your Stripe account first (Settings)' : 'Invoice not found');
  return null;
}

function tapamtFull(): void {
  const balance = chargeable()?.balance;
  if (balance) control('tapamt-amt').value = balance.toFixed(2);
}

export async function tapamtGo(): Promise<void> {
  const charge = chargeable();
  if (!charge) return;
  const { reader, invoice, balance, account } = charge;
  const amount = toNumber(control('tapamt-amt').value);
  if (amount < LEAST_CARD_PAYMENT) {
    toast('Amount too low to tap (min $0.50)');
    return;
  }
  if (amount > balance + 0.005) {
    toast('Amount exceeds balance owing');
    return;
  }
  closeM('m-tapamt');
  await _ttpRun(reader, invoice, amount, account).catch(() => {});
  if (!(await endCharge(invoice.id))) toast('Payment couldn’t complete. Please try again.');
}

/** Finds out what became of the last charge; false when no money has come and none is to come. */
async function endCharge(docId: string): Promise<boolean> {
  const charge = openCharge(docId);
  const state = charge ? await settleCharge(charge) : 'failed';
  if (state === 'charged') closeScreen('m-docd');
  if (state === 'unknown')
    toast('No signal — checking if the card was charged. Don’t charge it again');
  return state !== 'failed';
}
