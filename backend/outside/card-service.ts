import { newToken } from '../auth/secret-tokens';
import type { Query } from '../database/database';

/**
 * Stands in for the card payment service on this machine: it keeps accounts and payments, and no
 * money moves. Only test cards exist, so nobody is ever asked for a real card's number.
 */

export interface CardAccount {
  id: string;
  detailsSubmitted: boolean;
  chargesEnabled: boolean;
}

interface CardPayment {
  id: string;
  description: string;
  amount: number;
  status: 'waiting' | 'succeeded';
  createdAt: Date;
}

export const TEST_CARDS = { accepted: 'Test card', declined: 'Test card that is declined' };

/** Opens one account for a request, however often it comes. */
export async function openCardAccount(
  query: Query,
  request: string,
  business: string,
): Promise<string> {
  const [account] = await query<{ id: string }>(
    `insert into outside.card_accounts (id, request, business) values ($1, $2, $3)
     on conflict (request) do update set business = excluded.business returning id`,
    [`acct_${newToken()}`, request, business],
  );
  return account!.id;
}

export async function findCardAccount(query: Query, id: string): Promise<CardAccount | undefined> {
  const [account] = await query<CardAccount>(
    `select id, details_submitted as "detailsSubmitted", charges_enabled as "chargesEnabled"
     from outside.card_accounts where id = $1`,
    [id],
  );
  return account;
}

/** Takes in the business's details; the service may still want to look at them. */
export async function submitCardDetails(
  query: Query,
  id: string,
  reviewed: boolean,
): Promise<void> {
  await query(
    `update outside.card_accounts
     set details_submitted = true, charges_enabled = charges_enabled or $2 where id = $1`,
    [id, reviewed],
  );
}

/** Charges a card at once, and once for a request, however often it comes; false when it's declined. */
export async function chargeCard(
  query: Query,
  request: string,
  account: string,
  payment: Pick<CardPayment, 'description' | 'amount'>,
  card: string,
): Promise<boolean> {
  if (card !== 'accepted') return false;
  await addPayment(query, `pi_${request}`, account, payment, 'succeeded');
  return true;
}

/** What has become of a request, for whoever lost the answer. */
export async function wasCharged(query: Query, request: string): Promise<boolean> {
  const payments = await query(
    `select from outside.card_payments where id = $1 and status = 'succeeded'`,
    [`pi_${request}`],
  );
  return payments.length > 0;
}

/** Starts a payment that a card reader completes. */
export async function startReaderPayment(
  query: Query,
  account: string,
  payment: Pick<CardPayment, 'description' | 'amount'>,
): Promise<{ id: string; clientSecret: string }> {
  const id = `pi_${newToken()}`;
  await addPayment(query, id, account, payment, 'waiting');
  return { id, clientSecret: `${id}_secret_${newToken()}` };
}

async function addPayment(
  query: Query,
  id: string,
  account: string,
  { description, amount }: Pick<CardPayment, 'description' | 'amount'>,
  status: CardPayment['status'],
): Promise<void> {
  await query(
    `insert into outside.card_payments (id, account_id, description, amount, status)
     values ($1, $2, $3, $4, $5) on conflict (id) do nothing`,
    [id, account, description, amount, status],
  );
}

/** Plays the customer who holds a test card to the reader. */
export async function tapTestCard(query: Query, payment: string): Promise<void> {
  await query(`update outside.card_payments set status = 'succeeded' where id = $1`, [payment]);
}

/** The payments of an account, or of all, newest first. */
export async function cardPayments(query: Query, account?: string): Promise<CardPayment[]> {
  return query<CardPayment>(
    `select id, description, amount::float8 as amount, status, created_at as "createdAt"
     from outside.card_payments where $1::text is null or account_id = $1
     order by created_at desc`,
    [account ?? null],
  );
}
