/*
 * Starts a card payment on a business's account, or tells how an earlier one went. Both paths
 * first need an account that is found for the caller's business. Starting returns a
 * paymentIntentId, which the app sends back with the action status to ask about that payment.
 */
import { toCents, toNumber } from '#core/numbers';
import { LEAST_CARD_PAYMENT } from '#core/payment-methods';
import { personOf } from '../auth/access-tokens';
import { businessOf } from '../auth/businesses';
import { businessAccount } from '../documents/card-accounts';
import { textOf } from '../json-body';
import { cardPayments, startReaderPayment } from '../outside/card-service';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** Starts a payment for a phone's card reader, and tells whether one went through. */
export async function terminalPayment({ backend, caller, body }: FunctionCall): Promise<Response> {
  const { query } = backend.database;
  const business = await businessOf(query, personOf(caller), ['office', 'supervisor']);
  // Without a business the lookup is skipped, and both cases end in the same refusal.
  const account = business && (await businessAccount(query, business, body.acct));
  if (!account) throw new Refusal(403, { error: 'this account isn’t yours' });
  if (body.action === 'status') {
    const payments = await cardPayments(query, account.id);
    // Only this account's payments are searched, so an id from elsewhere counts as unknown.
    const payment = payments.find(({ id }) => id === body.paymentIntentId);
    if (!payment) throw new Refusal(404, { error: 'there is no such payment' });
    const { status } = payment;
    return Response.json({ status, captured: status === 'succeeded' });
  }
  // Status was answered above, so earlier payments can be looked up even while the account takes
  // no new ones.
  if (!account.chargesEnabled) throw new Refusal(409, { error: 'card payments aren’t active yet' });
  // An amount of 12.5 becomes 1250, and the least payment is compared in cents too.
  const amount = toCents(toNumber(body.amount));
  if (amount < LEAST_CARD_PAYMENT) throw new Refusal(400, { error: 'the amount is too low' });
  const description = textOf(body.description);
  const { id, clientSecret } = await startReaderPayment(query, account.id, { amount, description });
  return Response.json({ paymentIntentId: id, clientSecret });
}
