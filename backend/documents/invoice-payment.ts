import { isPaidInvoice, owingOn } from '#core/document-figures';
import { toCents, toNumber } from '#core/numbers';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import { changedVersion } from '#core/record-versions';
import type { Doc } from '#core/types';
import type { Database, Query } from '../database/database';
import { chargeCard, wasCharged } from '../outside/card-service';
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

interface Charge {
  id: string;
  account: string;
  description: string;
  amount: number;
}

/**
 * Charges the balance of an invoice to a card and notes it on the invoice. Nobody in the business waits
 * for the card service: what is charged is settled before, and a second press of the button asks for the
 * same charge again.
 */
export async function payInvoice(
  database: Database,
  link: CustomerLink,
  shownBalance: number,
  card: string,
): Promise<PaymentResult> {
  const { query, transaction } = database;
  await noteLostPayment(database, link);
  const charge = await transaction((query) => startCharge(query, link, shownBalance));
  if (typeof charge === 'string') return charge;
  if (!(await chargeCard(query, charge.id, charge.account, charge, card))) {
    await query('update vlm_card_charges set busy_until = now() where charge_id = $1', [charge.id]);
    return 'declined';
  }
  await transaction((query) => notePayment(query, link, charge));
  return 'paid';
}

/** The database may have gone away after a charge, before that stood on the invoice. */
export async function noteLostPayment(
  { query, transaction }: Database,
  link: CustomerLink,
): Promise<void> {
  const [charge] = await query<Pick<Charge, 'id' | 'amount'>>(
    `select charge_id as id, amount::float8 from vlm_card_charges where user_id = $1 and doc_id = $2`,
    [link.owner, link.docId],
  );
  if (!charge || !(await wasCharged(query, charge.id))) return;
  await transaction((query) => notePayment(query, link, charge));
}

async function startCharge(
  query: Query,
  { token, owner, docId }: CustomerLink,
  shownBalance: number,
): Promise<Charge | PaymentResult> {
  await query('select private.lock_business($1)', [owner]);
  const link = await findCustomerLink(query, 'invoice', token);
  if (!link || link.withdrawn) return 'changed';
  const amount = owingOn(link.doc);
  if (amount === 0) return 'paid';
  const account = await chargeableAccount(query, link);
  if (!account || amount < LEAST_CARD_PAYMENT || amount !== shownBalance) return 'changed';
  const [charge] = await query<{ id: string }>(
    `insert into vlm_card_charges as charge (user_id, doc_id, amount) values ($1, $2, $3)
     on conflict (user_id, doc_id) do update
       set amount = excluded.amount, busy_until = excluded.busy_until, charge_id =
         case charge.amount when excluded.amount then charge.charge_id else excluded.charge_id end
       where charge.amount = excluded.amount or charge.busy_until <= now()
     returning charge_id as id`,
    [owner, docId, amount],
  );
  if (!charge) return 'changed';
  return { id: charge.id, account, description: `Invoice ${link.doc.number}`, amount };
}

async function notePayment(
  query: Query,
  { owner, docId }: CustomerLink,
  { id, amount }: Pick<Charge, 'id' | 'amount'>,
): Promise<void> {
  await query('select private.lock_business($1)', [owner]);
  await query('delete from vlm_card_charges where charge_id = $1', [id]);
  // Whatever has become of the invoice meanwhile, its customer has paid this.
  const [record] = await query<{ payload: Doc }>(
    `select payload from vlm_records where user_id = $1 and type = 'docs' and record_id = $2`,
    [owner, docId],
  );
  const doc = record?.payload;
  // The other press of the button has noted it.
  if (!doc || doc.payments?.some((payment) => payment.id === id)) return;
  const now = new Date();
  const date = now.toISOString();
  const paid: Doc = {
    ...doc,
    payments: [...(doc.payments ?? []), { id, amount, date, method: 'stripe' }],
    amountPaid: toCents(toNumber(doc.amountPaid) + amount),
  };
  // A device's clock may be ahead: the payment has to be later than the version that it changes.
  const time = Math.max(now.getTime(), (doc._u ?? 0) + 1);
  const settled = isPaidInvoice(paid) ? { ...paid, status: 'paid' as const, paidAt: date } : paid;
  await query(
    `update vlm_records set payload = $3, updated_at = now()
     where user_id = $1 and type = 'docs' and record_id = $2`,
    [owner, docId, JSON.stringify(changedVersion(doc, settled, time))],
  );
}
