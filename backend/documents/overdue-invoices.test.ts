/*
 * Runs the chasing of overdue invoices against a started backend, with the time of each round
 * passed in. Settings, customers, invoices and pay links are sent in over REST, then the mail that
 * each round adds is compared. The rounds build on each other: what one notes as chased decides
 * what the next one sends.
 */
import { expect, test } from 'vitest';
import { allMail } from '../mail/mailbox';
import { startBackend } from '../server';
import { send, type Session, signUp } from '../client-for-tests';
import { chaseOverdueInvoices } from './overdue-invoices';

test('customers are chased once a week about invoices overdue, where the business asks for it', async () => {
  const backend = await startBackend();
  const owner = await signUp(backend, 'owner@example.com');
  const other = await signUp(backend, 'other@example.com');

  let uploads = 0;
  async function upload(
    session: Session,
    type: string,
    fields: { id: string; [field: string]: unknown },
  ) {
    // Rises with every upload, so the second `defaults` counts as newer than the first.
    const payload = { _u: ++uploads, ...fields };
    const record = { user_id: session.user.id, type, record_id: payload.id, payload };
    const headers = { Prefer: 'resolution=merge-duplicates' };
    const body = { ...record, deleted: false };
    await send(backend, '/rest/v1/vlm_records', { method: 'POST', session, body, headers });
  }

  async function invoice(session: Session, id: string, fields: object) {
    const items = [{ desc: 'Tap', qty: '1', price: '100' }];
    const sent = {
      type: 'invoice',
      status: 'sent',
      dueDate: '2026-05-10',
      customerId: 'c1',
      items,
    };
    await upload(session, 'docs', { id, number: id, ...sent, ...fields });
    const user_id = session.user.id;
    // The invoice's id doubles as its token, and a round looks only at links with the status
    // `pay`.
    const link = { id: `${user_id}_${id}`, quote_id: id, token: id, status: 'pay', user_id };
    await send(backend, '/rest/v1/vlm_approvals', { method: 'POST', session, body: link });
  }

  async function chasedAt(time: string) {
    const before = (await allMail(backend.database.query)).length;
    await chaseOverdueInvoices(backend, new Date(time));
    const mails = await allMail(backend.database.query);
    // Relies on `allMail` listing the newest first: what this round added stands at the front.
    return mails.slice(0, mails.length - before);
  }

  await upload(owner, 'settings', { id: 'defaults', autoReminders: true });
  await upload(owner, 'settings', { id: 'biz', name: 'Ray’s Roofs', email: 'ray@roofs' });
  await upload(owner, 'cust', { id: 'c1', email: 'mary@example.com' });
  // These items are no list. Kim gets nothing, and the others must still get their mail.
  await invoice(owner, 'broken', { custEmail: 'kim@example.com', custEmailTyped: true, items: 5 });
  // Without an address of its own it goes to Mary's saved one, with 100 - 40 = 60 owing.
  await invoice(owner, 'late', { amountPaid: 40 });
  await invoice(owner, 'typed', { custEmail: 'bob@example.com', custEmailTyped: true });
  await invoice(owner, 'due-today', { dueDate: '2026-05-11' });
  // Due before 13 April, 28 days back from the first round that mails, so it's left alone.
  await invoice(owner, 'long-ago', { dueDate: '2026-01-11' });
  await invoice(owner, 'covered', { amountPaid: 100 });
  await invoice(owner, 'cancelled', { status: 'void' });
  await upload(owner, 'cust', { id: 'c2', email: 'sue@example,com' });
  await invoice(owner, 'mistyped', { customerId: 'c2' });
  await invoice(owner, 'nobody', { customerId: 'c9' });
  await invoice(other, 'not-asked', { custEmail: 'ann@example.com' });

  // It's still night in Sydney.
  expect(await chasedAt('2026-05-10T20:00:00Z')).toEqual([]);
  const mails = await chasedAt('2026-05-11T01:00:00Z');
  expect(mails.map(({ to }) => to).toSorted()).toEqual(['bob@example.com', 'mary@example.com']);
  const toMary = mails.find(({ to }) => to === 'mary@example.com')!;
  // `ray@roofs` fails the address check, so replies go to the address the owner signed up with.
  expect(toMary).toMatchObject({
    from: 'Ray’s Roofs',
    replyTo: 'owner@example.com',
    subject: 'Invoice late is overdue',
  });
  expect(toMary.html).toContain('$60.00');
  expect(toMary.html).toContain('/pay?token=late');

  // An hour on, both are noted as chased. On the 18th exactly 7 days have passed, which is enough.
  expect(await chasedAt('2026-05-11T02:00:00Z')).toEqual([]);
  // By then the third one is late, too.
  expect(await chasedAt('2026-05-18T01:00:00Z')).toHaveLength(3);
  await upload(owner, 'settings', { id: 'defaults', autoReminders: false });
  expect(await chasedAt('2026-05-25T01:00:00Z')).toEqual([]);
  await backend.close();
});
