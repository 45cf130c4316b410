import { owingOn } from '#core/document-figures';
import { toCents, toNumber } from '#core/numbers';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import { changedVersion } from '#core/record-versions';
import type { Doc } from '#core/types';
import type { Query } from '../database/database';
import { chargeCard } from '../outside/card-service';
import { businessAccount } from './card-accounts';
import { type CustomerLink, findCustomerLink } from './customer-links';

/** `changed`: the page no longer showed what is owing, so nothing was charged. */
type PaymentResult = 'paid' | 'declined' | 'changed';

/** The account that the business takes card payments into; undefined when it takes none now. */
export async function chargeableAccount(
  query: Query,
  { owner, business }: CustomerLink,
): Promise<string | undefined> {
  const account = await businessAccount(query, owner, business.stripeAccountId);
  return account?.chargesEnabled ? account.id : undefined;
}

/**
 * Charges the balance of an invoice to a card and marks the invoice's record paid. All of it is one
 * transaction that holds the business's lock: a second press of the button finds the invoice paid,
 * and no device can upload the invoice in between.
 */
export async function payInvoice(
  query: Query,
  { token, owner, docId }: CustomerLink,
  shownBalance: number,
  card: string,
): Promise<PaymentResult> {
  await query('select private.lock_business($1)', [owner]);
  const link = await findCustomerLink(query, 'invoice', token);
  if (!link || link.withdrawn) return 'changed';
  const doc = link.doc as Doc;
  const balance = owingOn(doc);
  if (balance === 0) return 'paid';
  const account = await chargeableAccount(query, link);
  if (!account || balance < LEAST_CARD_PAYMENT || balance !== shownBalance) return 'changed';
  const payment = { description: `Invoice ${doc.number}`, amount: balance };
  if (!(await chargeCard(query, account, payment, card))) return 'declined';
  const now = new Date();
  const paid: Doc = {
    ...doc,
    status: 'paid',
    payments: [
      ...(doc.payments ?? []),
      { amount: balance, date: now.toISOString(), method: 'stripe' },
    ],
    amountPaid: toCents(toNumber(doc.amountPaid) + balance),
    paidAt: now.toISOString(),
  };
  // A device's clock may be ahead: the payment has to be later than the version that it changes.
  const time = Math.max(now.getTime(), (doc._u ?? 0) + 1);
  await query(
    `update vlm_records set payload = $3, updated_at = now()
     where user_id = $1 and type = 'docs' and record_id = $2`,
    [owner, docId, JSON.stringify(changedVersion(doc, paid, time))],
  );
  return 'paid';
}
