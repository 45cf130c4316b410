import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Doc } from '#core/types';
import type { Query } from '../database/database';
import { submitCardDetails } from '../outside/card-service';
import { type RunningBackend, startBackend } from '../server';
import { addMember, send, type Session, signUp } from '../client-for-tests';
import { findCustomerLink } from './customer-links';
import { payInvoice } from './invoice-payment';

let backend: RunningBackend;
let owner: Session;

beforeAll(async () => {
  backend = await startBackend();
  owner = await signUp(backend, 'owner@example.com');
});

afterAll(() => backend.close());

const ITEMS = [{ desc: 'New <b>gutter</b>', qty: '3', price: '100' }];

let uploads = 0;

function upload(type: string, fields: { id: string; [field: string]: unknown }, deleted = false) {
  const payload = { _u: ++uploads, ...fields };
  const record = { user_id: owner.user.id, type, record_id: payload.id, payload, deleted };
  return send(backend, '/rest/v1/vlm_records', {
    method: 'POST',
    session: owner,
    body: record,
    headers: { Prefer: 'resolution=merge-duplicates' },
  });
}

function register(
  docId: string,
  token: string,
  status: string,
  metadata: object = {},
  session = owner,
  number?: string,
) {
  const id = `${owner.user.id}_${docId}`;
  return send(backend, '/rest/v1/vlm_approvals', {
    method: 'POST',
    session,
    body: { id, quote_id: docId, token, status, user_id: owner.user.id, metadata, number },
    headers: { Prefer: 'resolution=merge-duplicates' },
  });
}

async function approvals(filter: string) {
  return (await send(backend, `/rest/v1/vlm_approvals?${filter}`, { session: owner })).body;
}

async function invoice(id: string): Promise<Doc> {
  const path = `/rest/v1/vlm_records?type=eq.docs&record_id=eq.${id}`;
  return (await send(backend, path, { session: owner })).body[0].payload;
}

async function open(path: string) {
  const { status, body, headers } = await send(backend, path);
  return { status, text: body as string, headers };
}

async function submit(path: string, fields: Record<string, string>) {
  const response = await fetch(backend.address + path, {
    method: 'POST',
    body: new URLSearchParams(fields),
  });
  return { status: response.status, text: await response.text() };
}

async function takeCards(): Promise<void> {
  const { body } = await send(backend, '/functions/v1/stripe-connect', {
    method: 'POST',
    session: owner,
    body: { action: 'create' },
  });
  await submitCardDetails(backend.database.query, body.accountId, true);
  await upload('settings', { id: 'money', stripeAccountId: body.accountId });
}

test('a customer reads a quote and approves it; opening the page approves nothing', async () => {
  const quote = { id: 'q1', type: 'quote', number: 'QT-001', items: ITEMS, gst: '10' };
  await upload('docs', { ...quote, visitNotes: 'Dog bites', status: 'sent' });
  await upload('settings', { id: 'biz', name: 'Ray’s Roofs' });
  await register('q1', 'token-1', 'pending');

  const page = await open('/approve?token=token-1');
  for (const text of ['Ray’s Roofs', 'QT-001', '$30.00', '$330.00']) {
    expect(page.text).toContain(text);
  }
  expect(page.text).toContain('New &lt;b&gt;gutter&lt;/b&gt;');
  expect(page.text).not.toContain('Dog bites');
  expect(page.headers.get('referrer-policy')).toBe('no-referrer');
  expect(await approvals('status=eq.approved')).toEqual([]);

  // The price went up after the customer had opened the page.
  const old = await submit('/approve', { token: 'token-1', total: '300.00' });
  expect(old.text).toContain('has changed');
  expect(await approvals('status=eq.approved')).toEqual([]);

  const approved = await submit('/approve', { token: 'token-1', total: '330.00' });
  expect(approved.text).toContain('Quote approved');
  const [row] = await approvals('token=in.(token-1)&status=eq.approved');
  expect(row).toMatchObject({ quote_id: 'q1', approved_at: expect.any(String) });
  await submit('/approve', { token: 'token-1', total: '330.00' });
  expect(await approvals('status=eq.approved')).toEqual([row]);

  // Nobody has approved the price that the quote got afterwards.
  await upload('docs', { ...quote, gst: '0', status: 'approved' });
  await register('q1', 'token-1', 'pending');
  const changed = (await open('/approve?token=token-1')).text;
  expect(changed).toContain('You approved this quote at $330.00');
  expect(changed).not.toContain('Quote approved');
  const again = await submit('/approve', { token: 'token-1', total: '300.00' });
  expect(again.text).toContain('Quote approved');

  // Half a cent is rounded as on the owner's devices, or they'd hear of another price.
  const items = [{ desc: 'Gutter', qty: '1', price: '16217.25' }];
  await upload('docs', { ...quote, items });
  expect((await open('/approve?token=token-1')).text).toContain('value="17838.98"');
});

test('an approval shows the business’s day, and an invoiced quote takes none', async () => {
  const quote = { id: 'q9', type: 'quote', items: ITEMS, depositRequired: true, depositAmount: 1 };
  await upload('docs', { ...quote, invoicedId: 'i9' });
  await register('q9', 'token-9', 'pending', { timeZone: 'Australia/Perth' });
  const invoiced = await open('/approve?token=token-9');
  expect(invoiced.text).toContain('This quote has been invoiced.');
  expect(invoiced.text).not.toContain('<form');
  expect(invoiced.text).toContain('50% deposit: $150.00');
  const refused = await submit('/approve', { token: 'token-9', total: '300.00' });
  expect(refused).toMatchObject({ status: 409, text: expect.stringContaining('been invoiced') });

  // In Perth it's still the day before.
  await backend.database.query(
    `update vlm_approvals set status = 'approved', approved_total = '300.00',
       approved_at = '2026-08-03T15:30:00Z' where token = 'token-9'`,
  );
  expect((await open('/approve?token=token-9')).text).toContain('approved on Mon 3 Aug 2026');
});

test('a link and its approval stand, whoever registers it again or another one', async () => {
  await register('q2', 'token-2', 'pending');
  await submit('/approve', { token: 'token-2', total: '0.00' });
  const [approved] = await approvals('quote_id=eq.q2');

  await register('q2', 'token-2', 'pending', { phone: '0412 345 678' });
  const metadata = { phone: '0412 345 678' };
  expect(await approvals('quote_id=eq.q2')).toEqual([{ ...approved, metadata }]);

  await register('q2', 'token-3', 'pending');
  expect(await approvals('quote_id=eq.q2')).toEqual([{ ...approved, metadata: {} }]);
  expect((await open('/approve?token=token-2')).status).toBe(200);

  // The quote has become an invoice.
  await register('q2', 'token-3', 'pay');
  const fresh = { token: 'token-3', status: 'pay', approved_at: null };
  expect(await approvals('quote_id=eq.q2')).toMatchObject([fresh]);
  expect((await open('/approve?token=token-2')).status).toBe(404);
});

test('what a business says of itself stands in its settings alone', async () => {
  const supervisor = await signUp(backend, 'supervisor@example.com');
  await addMember(backend, owner, supervisor, 'supervisor');
  await upload('docs', { id: 'i7', type: 'invoice', number: 'INV-007', items: ITEMS });
  const details = {
    bizName: 'Mine',
    abn: '666',
    phone: '666',
    email: 'mine@example.com',
    web: 'mine',
  };
  const metadata = { ...details, payid: 'mine@example.com', acc: '666', bank: 'Mine' };
  expect((await register('i7', 'pay-7', 'pay', metadata, supervisor)).status).toBe(201);
  const { text } = await open('/pay?token=pay-7');
  expect(text).toContain('INV-007');
  expect(text).not.toMatch(/mine|666/i);
});

test('an invoice’s number is given out once, also when its invoice has been deleted', async () => {
  const give = async (docId: string, number: string) =>
    (await register(docId, `pay ${docId}`, 'pay', {}, owner, number)).status;
  const answers = await Promise.all(['n1', 'n2', 'n3'].map((docId) => give(docId, 'INV-100')));
  expect(answers.sort()).toEqual([201, 409, 409]);
  const [first] = await approvals('number=eq.INV-100');
  await upload('docs', { id: first.quote_id, deleted: true }, true);
  expect(await give('n4', 'INV-100')).toBe(409);
  expect(await give(first.quote_id, 'INV-100')).toBe(201);
  expect(await give('n4', 'INV-101')).toBe(201);
  // Another device has called it something else meanwhile: the customer may have the first.
  expect(await give('n4', 'INV-102')).toBe(201);
  expect(await approvals('quote_id=eq.n4')).toMatchObject([{ number: 'INV-101' }]);
});

test('links from before numbers were given out all stay, and keep theirs to themselves', async () => {
  const data = await mkdtemp(join(tmpdir(), 'kestravon-'));
  const older = await startBackend({ data });
  const { user } = await signUp(older, 'older@example.com');
  await older.database.query(`alter table vlm_approvals drop column number`);
  await older.database.query(
    `insert into vlm_records (user_id, type, record_id, payload)
     select $1, type, id, payload::jsonb from (values
       ('docs', 'a', '{"number": "INV-1", "status": "draft"}'),
       ('docs', 'b', '{"number": "INV-1", "status": "sent"}'),
       ('docs', 'gone', '{"deleted": true}'),
       ('sent', 's', '{"docId": "gone", "docNumber": "INV-2"}')
     ) as records (type, id, payload)`,
    [user.id],
  );
  await older.database.query(
    `insert into vlm_approvals (id, quote_id, token, status, user_id)
     select $1 || '_' || id, id, id, 'pay', $1::uuid from unnest(array['a', 'b', 'gone']) as id`,
    [user.id],
  );
  await older.close();

  const { database, close } = await startBackend({ data });
  const links = await database.query('select token, number from vlm_approvals order by token');
  await close();
  await rm(data, { recursive: true });
  expect(links).toEqual([
    { token: 'a', number: null },
    { token: 'b', number: 'INV-1' },
    { token: 'gone', number: 'INV-2' },
  ]);
});

test('unknown links, links of the other kind and withdrawn documents do nothing', async () => {
  await upload('docs', { id: 'i0', type: 'invoice', number: 'INV-000', items: ITEMS });
  await register('i0', 'pay-0', 'pay');
  await register('q3', 'token-4', 'pending');
  const unknown = await open('/approve?token=guess');
  expect(unknown.status).toBe(404);
  for (const path of ['/approve', '/approve?token=pay-0', '/pay?token=', '/pay?token=token-4']) {
    expect(await open(path)).toMatchObject({ status: 404, text: unknown.text });
  }
  expect((await submit('/approve', { token: 'pay-0', total: '300.00' })).text).toBe(unknown.text);
  expect((await submit('/pay', { token: 'token-4', balance: '0' })).text).toBe(unknown.text);

  await upload('docs', { id: 'q3', deleted: true }, true);
  const withdrawn = await submit('/approve', { token: 'token-4', total: '0.00' });
  expect(withdrawn.text).toContain('isn’t available');
  expect(await approvals('quote_id=eq.q3')).toMatchObject([{ status: 'pending' }]);
});

test('an invoice is paid by card once, for what is owing', async () => {
  const payments = [{ amount: 100, date: '2026-08-01T01:00:00Z', method: 'cash' }];
  const sent = { type: 'invoice', items: ITEMS, gst: '10', status: 'sent', payments };
  // A device whose clock is ahead.
  const later = Date.now() + 1e7;
  await upload('docs', { id: 'i1', number: 'INV-001', ...sent, amountPaid: 100, _u: later });
  await upload('settings', { id: 'money', acc: '12345678' });
  await register('i1', 'pay-1', 'pay');

  const transferOnly = await open('/pay?token=pay-1');
  expect(transferOnly.text).toContain('12345678');
  expect(transferOnly.text).toContain('Please pay by bank transfer');
  expect(transferOnly.text).not.toContain('card');
  const payment = { token: 'pay-1', balance: '230', card: 'accepted' };
  expect((await submit('/pay', payment)).text).toContain('Nothing was charged');

  await takeCards();
  expect((await submit('/pay', { ...payment, card: 'declined' })).text).toContain('declined');
  expect((await submit('/pay', { ...payment, balance: '1' })).text).toContain('has changed');
  await upload('docs', { id: 'i2', number: 'INV-002', ...sent, status: 'void' });
  await register('i2', 'pay-2', 'pay');
  const withdrawn = await submit('/pay', { token: 'pay-2', balance: '330', card: 'accepted' });
  expect(withdrawn.text).toContain('isn’t available');
  expect(await invoice('i1')).toMatchObject({ status: 'sent', payments });

  const pages = await Promise.all([1, 2, 3].map(() => submit('/pay', payment)));
  for (const page of pages) expect(page.text).toContain('This invoice is paid');
  const paid = await invoice('i1');
  expect(paid).toMatchObject({
    status: 'paid',
    amountPaid: 330,
    paidAt: expect.stringMatching(/^\d{4}-.*Z$/),
    payments: [...payments, { amount: 230, date: paid.paidAt, method: 'stripe' }],
  });
  expect(paid._u).toBeGreaterThan(later);
  const charged = await backend.database.query('select amount::float8 from outside.card_payments');
  expect(charged).toEqual([{ amount: 230 }]);
});

test('the business works on while a card is charged, and the payment comes on top', async () => {
  await takeCards();
  const sent = { id: 'i6', type: 'invoice', number: 'INV-006', items: ITEMS, status: 'sent' };
  await upload('docs', sent);
  await register('i6', 'pay-6', 'pay');
  const { database } = backend;
  const link = await findCustomerLink(database.query, 'invoice', 'pay-6');
  const more = [...ITEMS, { desc: 'Downpipe', qty: 1, price: 50 }];
  const answers: unknown[] = [];
  const query: Query = async (sql, values) => {
    if (sql.includes('outside.card_payments')) {
      answers.push((await upload('docs', { ...sent, items: more })).status);
      // A reloaded page shows another balance, and the charge isn't on the invoice yet.
      answers.push(await payInvoice(database, link!, 350, 'accepted'));
    }
    return database.query(sql, values);
  };
  expect(await payInvoice({ ...database, query }, link!, 300, 'accepted')).toBe('paid');
  expect(answers).toEqual([201, 'changed']);
  expect(await invoice('i6')).toMatchObject({ items: more, status: 'sent', amountPaid: 300 });
  expect(await payInvoice(database, link!, 50, 'accepted')).toBe('paid');
  expect(await invoice('i6')).toMatchObject({ status: 'paid', amountPaid: 350 });
});

test('what was charged before the database went away is paid, and no part of it is charged again', async () => {
  await takeCards();
  const sent = { id: 'i8', type: 'invoice', number: 'INV-008', items: ITEMS, status: 'sent' };
  await upload('docs', sent);
  await register('i8', 'pay-8', 'pay');
  const { database } = backend;
  const link = await findCustomerLink(database.query, 'invoice', 'pay-8');
  let transactions = 0;
  const transaction: typeof database.transaction = async (work) => {
    if (++transactions > 1) throw new Error('away');
    return database.transaction(work);
  };
  await expect(payInvoice({ ...database, transaction }, link!, 300, 'accepted')).rejects.toThrow();
  await database.query('update vlm_card_charges set busy_until = now()');
  await upload('docs', { ...sent, items: [...ITEMS, { desc: 'Downpipe', qty: 1, price: 50 }] });
  expect(await payInvoice(database, link!, 350, 'accepted')).toBe('changed');
  expect((await open('/pay?token=pay-8')).text).toContain('Balance due: $50.00');
  expect(await invoice('i8')).toMatchObject({ amountPaid: 300 });
});
