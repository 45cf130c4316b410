/**
 * Invoices that customers pay by card on the web: the backend marks them paid, and this device hears
 * of it by asking or by a pull, whichever comes first.
 */
import { guarded } from '#core/guard';
import { withRecord } from '#core/records';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { lists } from '#data/lists';
import { _isDemoMode } from '#data/mode';
import { dataOwner, supRestricted, uidKey } from '#data/session';
import { readText, writeText } from '#data/storage';
import { K, save } from '#data/store';
import { isUnsent } from '#data/sync';
import { updateNotif } from '#features/notices/bell';
import { openSettings } from '#features/settings/settings-menu';
import { desktopNotify } from '#services/notifications';
import { toast, toastAction } from '#ui/message-bar';
import { renderDocs } from './doc-list';
import { moveJob } from './doc-payments';
import { matchingRows } from './matching-rows';

/** The message that the invoice has gone out is read by then. */
const NUDGE_DELAY_MS = 2200;

interface DocRow {
  record_id: string;
  payload: Doc;
}

/** Takes in the invoices that the backend has marked paid. */
export async function pollStripePayments(): Promise<void> {
  const owner = dataOwner();
  if (!owner || _isDemoMode) return;
  const rows = await matchingRows<DocRow>(
    lists.docs.filter(isOwing).map(({ id }) => `"${id.replaceAll('"', '')}"`),
    (list) =>
      `vlm_records?user_id=eq.${owner}&type=eq.docs&record_id=in.(${list})&select=record_id,payload`,
  );
  // The answer may come after a login to another business.
  if (dataOwner() !== owner || _isDemoMode) return;

  const payloads = new Map(rows.map((row) => [row.record_id, row.payload]));
  const paid: Doc[] = [];
  for (const invoice of lists.docs.filter(isOwing)) {
    const arrived = payloads.get(invoice.id);
    if (arrived?.status !== 'paid') continue;
    // The backend joins what was changed here, a payment in cash perhaps, and a pull brings both.
    if (isUnsent(K.docs, invoice.id)) continue;
    paid.push({ ...arrived, paidAt: arrived.paidAt || new Date().toISOString() });
  }
  if (!paid.length) return;
  for (const invoice of paid) lists.docs = withRecord(lists.docs, invoice);
  save(K.docs, lists.docs);
  paid.forEach(takePayment);
  guarded('bell', updateNotif);
  guarded('documents', renderDocs);
}

function isOwing({ type, status }: Doc): boolean {
  return type === 'invoice' && status === 'sent';
}

/** Takes the card payments that a pull has brought; `before` are the documents as they were. */
export function cardPaymentsPulled(before: readonly Doc[]): void {
  const unpaid = new Set(before.filter(({ status }) => status !== 'paid').map(({ id }) => id));
  lists.docs.filter((doc) => unpaid.has(doc.id) && isPaidByCard(doc)).forEach(takePayment);
}

/** Payments that somebody recorded by hand have ended their job already, on that person's device. */
function isPaidByCard({ status, payments }: Doc): boolean {
  return status === 'paid' && !!payments?.some(({ method }) => method === 'stripe');
}

function takePayment(invoice: Doc): void {
  const { id, number, customerName, jobId } = invoice;
  if (jobId && isPaidByCard(invoice)) {
    guarded('job of a paid invoice', () => moveJob(jobId, true));
  }
  toast(`Invoice ${number} paid ✓`);
  desktopNotify({
    title: 'Invoice paid',
    body: `Invoice ${number} is paid${customerName ? ` — ${customerName}` : ''}`,
    kind: 'doc',
    id: `paid${id}`,
    open: id,
  });
}

/** Offers card payments after an invoice has gone out, once for a business on each device. */
export function cardPaymentNudge(): void {
  const shown = uidKey('quorvel_stripe_nudge');
  if (BIZ.stripeChargesEnabled || supRestricted() || readText(shown) === '1') return;
  writeText(shown, '1');
  setTimeout(
    () => toastAction('Want clients to pay by card?', 'Set up', openSettings),
    NUDGE_DELAY_MS,
  );
}
