/*
 * Opens a business's card account, signs links for setting it up and reports its state. The action
 * in the body picks the path: create opens an account, onboarding-link signs a new link for an
 * existing one, and anything else gets the state.
 */
import { personOf } from '../auth/access-tokens';
import { businessOf } from '../auth/businesses';
import { signLink } from '../auth/signed-links';
import { businessAccount, openBusinessAccount } from '../documents/card-accounts';
import { textOf } from '../json-body';
import { Refusal } from '../refusal';
import type { FunctionCall } from './function-call';

/** Connects a business to the card payment service and tells how far its account is. */
export async function stripeConnect({ backend, caller, body }: FunctionCall): Promise<Response> {
  const { query } = backend.database;
  // Supervisors aren't let in here, though they may take payments through terminalPayment.
  const business = await businessOf(query, personOf(caller), ['office']);
  if (!business) {
    throw new Refusal(403, { error: 'card payments are managed by the owner or office' });
  }
  if (body.action === 'create') {
    const name = textOf(body.businessName) || textOf(body.email);
    const accountId = await openBusinessAccount(query, business, name);
    return Response.json({
      accountId,
      onboardingUrl: await signLink(backend, 'card-setup', accountId),
    });
  }
  // Create has returned by now, as it has no accountId to look up. Both answers below use the
  // account found here, not the id from the request.
  const account = await businessAccount(query, business, body.accountId);
  if (!account) throw new Refusal(404, { error: 'this account isn’t connected to your business' });
  if (body.action === 'onboarding-link') {
    return Response.json({ onboardingUrl: await signLink(backend, 'card-setup', account.id) });
  }
  const { chargesEnabled, detailsSubmitted } = account;
  return Response.json({ chargesEnabled, detailsSubmitted });
}
