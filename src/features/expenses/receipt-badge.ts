/** What the open expense form says of its receipt. */
import { find } from '#data/records';
import { element, html, paint } from '#ui/paint';
import { expenseDraft } from './expense-draft';
import { _viewLocalReceipt, openUploaded } from './receipt-viewing';

/** A stored expense has the receipt that is stored with it: it may arrive while the form is open. */
export function _setReceiptBadge(): void {
  const { opened, _pendingReceiptId, _pendingReceiptUrl } = expenseDraft;
  const expense = opened && (find('exps', opened.id) ?? opened);
  const address = expense ? expense.receiptUrl : _pendingReceiptUrl;
  const queueId = expense ? expense.receiptPending : _pendingReceiptId;
  element('e-receipt').hidden = !address && !queueId;
  const open = () => {
    if (address) openUploaded(address);
    else if (queueId) void _viewLocalReceipt(queueId);
  };
  paint(
    'e-receipt',
    html`📎 Receipt photo attached
      <button type="button" class="link" @click=${open}>
        ${address ? 'view' : 'view (uploading…)'}
      </button>`,
  );
}

/** Gives an uploaded receipt its address in the form that waits for it; false when none does. */
export function receiptLanded(queueId: string, address: string): boolean {
  if (expenseDraft._pendingReceiptId !== queueId) return false;
  Object.assign(expenseDraft, { _pendingReceiptId: null, _pendingReceiptUrl: address || null });
  _setReceiptBadge();
  return true;
}
