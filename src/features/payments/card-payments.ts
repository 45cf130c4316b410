/**
 * Invoices that customers pay by card on the web: the backend marks them paid, and this device hears
 * of it with the next pull.
 */
import { guarded } from '#core/guard';
import { billedStatus } from '#core/job-account';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { accountOf } from '#data/job-accounts';
import { _isDemoMode } from '#data/mode';
import { maySave } from '#data/roles';
import { uidKey } from '#data/session';
import { amend, find } from '#data/records';
import { readText, writeText } from '#data/storage';
import { pullOnce } from '#data/sync';
import { crewSyncJobById } from '#features/crew/crew-dispatch';
import { openSettings } from '#features/settings/settings-menu';
import { desktopNotify } from '#services/notifications';
import { isMessageShown, toast, toastAction } from '#ui/message-bar';
import { learnCardAccount } from './card-account';
import { settleOpenCharges } from './card-charges';

/** The message that the invoice has gone out is read by then. */
const NUDGE_DELAY_MS = 2200;

/**
 * Asks for payments: they come with whatever else has changed. At the start it also learns whether
 * the business takes cards, which other screens go by.
 */
export async function pollStripePayments(): Promise<void> {
  if (_isDemoMode) return;
  guarded('card account', learnCardAccount);
  guarded('card charges', settleOpenCharges);
  await pullOnce();
}

/** Takes the card payments that a pull has brought; `before` are the changed documents as they were. */
export function cardPaymentsPulled(before: readonly Doc[]): void {
  for (const { id, status } of before) {
    const doc = find('docs', id);
    if (doc && status !== 'paid' && isPaidByCard(doc)) takePayment(doc);
  }
}

/** Payments that somebody recorded by hand have ended their job already, on that person's device. */
function isPaidByCard({ status, payments }: Doc): boolean {
  return status === 'paid' && !!payments?.some(({ method }) => method === 'stripe');
}

function takePayment(invoice: Doc): void {
  const { id, number, customerName, jobId } = invoice;
  const job = find('jobs', jobId);
  const status = job && billedStatus(job, accountOf(job));
  if (job && status && status !== job.status) {
    amend('jobs', job.id, { status });
    guarded('job to its crew member', () => crewSyncJobById(job.id));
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
  if (BIZ.stripeAccountId || !maySave('settings')) return;
  setTimeout(() => {
    // What somebody has to act on stays. The offer comes with the next invoice.
    if (readText(shown) === '1' || isMessageShown()) return;
    writeText(shown, '1');
    toastAction('Want clients to pay by card?', 'Set up', openSettings);
  }, NUDGE_DELAY_MS);
}
