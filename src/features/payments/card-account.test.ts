/*
 * Checks how the replies of the payment service become the state of the business's card account.
 * The backend, the settings store and the opening of links are replaced, while `BIZ` is the real
 * shared object that the code reads and changes. Each test therefore starts from a reset `BIZ` and
 * queues a reply before the call that consumes it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { efFetch } from '#data/backend-client';
import { BIZ } from '#data/business';
import { setSetting } from '#data/settings-store';
import { visitOutside } from '#platform/outside-links';
import { toast } from '#ui/message-bar';
import { resumeStripeSetup, updateStripeUI } from './card-account';

// Vitest lifts these calls above the imports, so `card-account` already receives the replacements
// when it loads.
vi.mock('#data/backend-client', () => ({ efFetch: vi.fn() }));
vi.mock('#data/settings-store', () => ({ setSetting: vi.fn() }));
vi.mock('#platform/outside-links', () => ({ visitOutside: vi.fn() }));

/**
 * Serves a single request. The code under test reads the body whatever the status, so it is
 * `error` in the reply that marks a refusal.
 */
function answer(reply: object, status = 200): void {
  vi.mocked(efFetch).mockResolvedValueOnce(Response.json(reply, { status }));
}

beforeEach(() => {
  vi.clearAllMocks();
  // The settings screen isn't there.
  vi.stubGlobal('document', { getElementById: () => null });
  Object.assign(BIZ, { stripeAccountId: 'acct_1', stripeChargesEnabled: false });
});

afterEach(() => vi.unstubAllGlobals());

// The last two columns differ for an account under review: the owner has nothing left to do, hence
// true, but cards aren't taken yet. The 404 leaves the stored flag as it was, which is false from
// the reset.
test.each<[string, object, number, boolean, boolean]>([
  ['active', { chargesEnabled: true, detailsSubmitted: true }, 200, true, true],
  ['under review', { chargesEnabled: false, detailsSubmitted: true }, 200, true, false],
  ['incomplete', { chargesEnabled: false, detailsSubmitted: false }, 200, false, false],
  ['somebody else’s', { error: 'not yours' }, 404, false, false],
])('an account that is %s', async (_how, reply, status, isDone, takesCards) => {
  answer(reply, status);
  expect(await updateStripeUI()).toBe(isDone);
  expect(BIZ.stripeChargesEnabled).toBe(takesCards);
});

test('the setup starts an account once and then goes on with it', async () => {
  BIZ.stripeAccountId = '';
  answer({ error: 'card payments are managed by the owner or office' }, 403);
  await resumeStripeSetup();
  expect(toast).toHaveBeenLastCalledWith('Error: card payments are managed by the owner or office');
  // A refused start brings no account id, so nothing may be saved.
  expect(setSetting).not.toHaveBeenCalled();

  answer({ accountId: 'acct_2', onboardingUrl: 'https://cards.example/1' });
  await resumeStripeSetup();
  expect(setSetting).toHaveBeenCalledExactlyOnceWith({ stripeAccountId: 'acct_2' });
  // The replaced `setSetting` doesn't touch `BIZ`, so the new id is put there by hand. From here
  // the setup asks for a link instead of creating a second account.
  BIZ.stripeAccountId = 'acct_2';
  answer({ onboardingUrl: 'https://cards.example/2' });
  await resumeStripeSetup();
  expect(vi.mocked(visitOutside).mock.calls.map(([address]) => address)).toEqual([
    'https://cards.example/1',
    'https://cards.example/2',
  ]);
  expect(efFetch).toHaveBeenLastCalledWith('stripe-connect', {
    action: 'onboarding-link',
    accountId: 'acct_2',
  });
});
