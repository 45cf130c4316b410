/*
 * Drives the payment, card-reader and accounting functions over HTTP against one running backend,
 * as an owner, two members in different roles and somebody outside the business. Pages that a
 * person would fill in with a browser are answered by posting their forms with the token from the
 * link. The people and the database are shared, so the card account created in the first test is
 * still there in the second. The invoice test makes its own accounting link and ends it again.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { tapTestCard } from '../outside/card-service';
import { type RunningBackend, startBackend } from '../server';
import { addMember, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let owner: Session;
let office: Session;
let supervisor: Session;
let stranger: Session;

beforeAll(async () => {
  backend = await startBackend();
  owner = await signUp(backend, 'owner@example.com');
  office = await signUp(backend, 'office@example.com');
  supervisor = await signUp(backend, 'supervisor@example.com');
  stranger = await signUp(backend, 'stranger@example.com');
  await addMember(backend, owner, office, 'office');
  await addMember(backend, owner, supervisor, 'supervisor');
});

afterAll(() => backend.close());

function call(name: string, body: object | undefined, session?: Session, method = 'POST') {
  return send(backend, `/functions/v1/${name}`, { method, body, session });
}

/** Follows a link that the app opens, and sends the form of the page behind it. */
async function fillIn(link: string, fields: Record<string, string>): Promise<number> {
  const { origin, pathname, searchParams } = new URL(link);
  // The token arrives in the link's query but is sent as a form field, so only origin and pathname
  // are kept for the address. A URLSearchParams body makes fetch send the encoding of an ordinary
  // HTML form.
  const body = new URLSearchParams({ token: searchParams.get('token')!, ...fields });
  return (await fetch(origin + pathname, { method: 'POST', body })).status;
}

test('a business connects its card account; others can’t use it', async () => {
  const create = { action: 'create', email: 'ray@example.com', businessName: 'Ray’s Roofs' };
  expect((await call('stripe-connect', create)).status).toBe(401);
  expect((await call('stripe-connect', create, supervisor)).body).toHaveProperty('error');
  const { accountId, onboardingUrl } = (await call('stripe-connect', create, owner)).body;
  // The office connects the same business, not one of its own.
  expect((await call('stripe-connect', create, office)).body.accountId).toBe(accountId);

  const status = { action: 'status', accountId };
  // The stranger sends the real account id and still gets nothing but an error: knowing the id
  // gives no access.
  expect((await call('stripe-connect', status, stranger)).body).toEqual({
    error: expect.any(String),
  });
  const ask = async () => (await call('stripe-connect', status, office)).body;
  expect(await ask()).toEqual({ chargesEnabled: false, detailsSubmitted: false });
  // One extra character at the end spoils the link, so the form behind it is refused.
  expect(await fillIn(`${onboardingUrl}x`, { review: 'passed' })).toBe(400);
  // Handing in the details and being allowed to charge are separate steps: 'waiting' sets
  // detailsSubmitted alone, and 'passed' sets chargesEnabled as well.
  expect(await fillIn(onboardingUrl, { review: 'waiting' })).toBe(200);
  expect(await ask()).toEqual({ chargesEnabled: false, detailsSubmitted: true });
  // A second link for the same account takes up the onboarding where it was left, so the details
  // needn't lead to a new account.
  const resumed = await call('stripe-connect', { action: 'onboarding-link', accountId }, owner);
  expect(await fillIn(resumed.body.onboardingUrl, { review: 'passed' })).toBe(200);
  expect(await ask()).toEqual({ chargesEnabled: true, detailsSubmitted: true });

  const payment = { acct: accountId, amount: 55.5, currency: 'aud', description: 'Invoice INV-1' };
  expect((await call('terminal-payment', payment, stranger)).status).toBe(403);
  // The owner may charge, so this 400 comes from the amount of 0.49 and not from a lack of access.
  expect((await call('terminal-payment', { ...payment, amount: 0.49 }, owner)).status).toBe(400);
  const started = (await call('terminal-payment', payment, supervisor)).body;
  // A client secret begins with the id of its payment, followed by '_secret_' and the secret part,
  // so the piece before the separator must equal the id.
  expect(started.clientSecret.split('_secret_')[0]).toBe(started.paymentIntentId);
  const { paymentIntentId } = started;
  const check = { action: 'status', acct: accountId, paymentIntentId };
  const isCaptured = async () => (await call('terminal-payment', check, owner)).body.captured;
  expect(await isCaptured()).toBe(false);
  // The tap goes straight to the database, as no request of the app stands for it. The payment has
  // to exist first, and asking afterwards must show the change from false to true.
  await tapTestCard(backend.database.query, paymentIntentId);
  expect(await isCaptured()).toBe(true);
});

test('a card reader gets in without headers only after a member has asked for it', async () => {
  // The business has had its card account since the test before, and creating it again answers
  // with the same id.
  const { accountId } = (await call('stripe-connect', { action: 'create' }, owner)).body;
  const path = `/functions/v1/terminal-token?acct=${accountId}`;
  // The reader sends neither session nor headers, so the key travels in the address.
  const reader = async () =>
    fetch(`${backend.address}${path}&apikey=${backend.settings.key}`, { method: 'POST' });
  expect((await reader()).status).toBe(403);
  expect((await send(backend, path, { method: 'POST', session: stranger })).status).toBe(403);
  // The stranger's refused request must not count as a member's asking, so the reader is tried
  // again before the supervisor asks.
  expect((await reader()).status).toBe(403);
  const asked = await send(backend, path, { method: 'POST', session: supervisor });
  expect(asked.body).toHaveProperty('locationId');
  expect(await (await reader()).json()).toHaveProperty('secret');
});

test('invoices go to the accounting service that the business has linked', async () => {
  // The action stays in the address; a body makes the request a POST, and without one it is a GET.
  // That is why 'disconnect' below passes an empty object.
  const xero = (action: string, session?: Session, body?: object) =>
    call(`xero-oauth?action=${action}`, body, session, body ? 'POST' : 'GET');
  const invoice = {
    number: 'INV-1',
    date: '2026-08-01',
    customerName: 'Jo',
    gst: '10',
    items: [{ desc: 'Gutter', qty: '1', price: '100' }],
  };
  expect((await xero('status', owner)).body.connected).toBe(false);
  expect((await xero('push', owner, { invoice })).body.error).toBe('not_connected');
  // A supervisor may send invoices, as the push further down shows, but may not link the
  // accounting service.
  expect((await xero('connect', supervisor)).body.error).toBe('unauthorized');
  const { authorizeUrl } = (await xero('connect', office)).body;
  // A link for one thing is no good for another.
  const { search } = new URL(authorizeUrl);
  expect((await send(backend, `/card-setup${search}`)).status).toBe(400);
  await fillIn(authorizeUrl, { organisation: 'Ray’s Books' });
  expect((await xero('status', owner)).body).toEqual({
    connected: true,
    tenantName: 'Ray’s Books',
  });
  expect((await xero('status', stranger)).body.connected).toBe(false);

  expect((await xero('push', supervisor, { invoice })).body).toEqual({
    ok: true,
    xeroInvoiceId: expect.any(String),
    xeroNumber: 'INV-1',
  });
  // A device that has lost the answer asks again, and the browser may by itself.
  const asked = ['a', 'a', 'b'].map((id) => xero('push', owner, { id, invoice }));
  const [first, repeated, other] = (await Promise.all(asked)).map(({ body }) => body.xeroInvoiceId);
  expect(repeated).toBe(first);
  expect(other).not.toBe(first);
  // A missing invoice or an empty customer name is caught as 'missing_invoice', whereas an empty
  // list of items is answered with 'xero_rejected'.
  const cases: [object | null, string][] = [
    [null, 'missing_invoice'],
    [{ ...invoice, customerName: '' }, 'missing_invoice'],
    [{ ...invoice, items: [] }, 'xero_rejected'],
  ];
  for (const [wrong, error] of cases) {
    expect((await xero('push', owner, { invoice: wrong })).body.error).toBe(error);
  }
  expect((await xero('push', undefined, { invoice })).body.error).toBe('unauthorized');
  await xero('disconnect', owner, {});
  // The owner unlinks and the office sees it: the link belongs to the business, not to a login.
  expect((await xero('status', office)).body.connected).toBe(false);
});
