/** Money that came in on invoices. Every payment goes through `recordPayment`. */
import { balanceDue } from '#core/document-figures';
import { guarded } from '#core/guard';
import { docTotal, dollars, isSettled } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Amount, Doc, Payment } from '#core/types';
import { logEventOn } from '#data/change-log';
import { _who } from '#data/session';
import { logEvent } from '#data/usage-events';
import { find, put } from '#data/records';
import { settlementId } from '#features/documents/doc-money';
import { repairSettledTwice } from '#features/documents/doc-repairs';
import { endBilledJob } from '#features/documents/job-billing';
import { amendJobStatus } from '#features/jobs/job-status';
import { toast } from '#ui/message-bar';
import { closeScreen } from '#ui/screens';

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
    amendJobStatus(job, 'confirmed', { openedByPayment: true });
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
