import { afterAll, beforeAll, expect, test } from 'vitest';
import { changedVersion, deletedVersion } from '#core/record-versions';
import { approveQuote } from '../documents/customer-links';
import { type RunningBackend, startBackend } from '../server';
import { addMember, refresh, send, type Session, signUp } from '../client-for-tests';

let backend: RunningBackend;
let owner: Session;

beforeAll(async () => {
  backend = await startBackend();
  owner = await signUp(backend, 'owner@example.com');
});

afterAll(() => backend.close());

interface Payload {
  id: string;
  [field: string]: unknown;
}

function row(business: Session, payload: Payload, type = 'docs', deleted = false) {
  return {
    user_id: business.user.id,
    type,
    record_id: payload.id,
    payload,
    deleted,
    updated_at: new Date().toISOString(),
  };
}

function upload(session: Session, rows: object[]) {
  return send(backend, '/rest/v1/vlm_records', {
    method: 'POST',
    session,
    body: rows,
    headers: { Prefer: 'resolution=merge-duplicates' },
  });
}

async function pull(session: Session, business: Session, filter = '', limit = 1000) {
  const { body } = await send(
    backend,
    `/rest/v1/vlm_records?user_id=eq.${business.user.id}` +
      `&order=server_updated_at.asc,record_id.asc&limit=${limit}${filter}`,
    { session },
  );
  return body as (ReturnType<typeof row> & { server_updated_at: string })[];
}

async function stored(business: Session, id: string) {
  return (await pull(business, business)).find((found) => found.record_id === id)!;
}

test('a pull in pages brings every row once and in the order of the cursor', async () => {
  const business = await signUp(backend, 'pages@example.com');
  // Two kinds share their ids, as records of the oldest versions do.
  const ids = Array.from({ length: 12 }, (_, index) => ({ id: String(index) }));
  await upload(
    business,
    ids.flatMap((payload) => [row(business, payload, 'docs'), row(business, payload, 'jobs')]),
  );
  await upload(business, [row(business, { id: '3', again: true }, 'jobs')]);

  const seen: string[] = [];
  const times: string[] = [];
  let page = await pull(business, business, '', 5);
  while (page.length > 0) {
    seen.push(...page.map((found) => `${found.type} ${found.record_id}`));
    times.push(...page.map((found) => found.server_updated_at));
    const last = page.at(-1)!;
    const after =
      `(server_updated_at.gt."${last.server_updated_at}",` +
      `and(server_updated_at.eq."${last.server_updated_at}",record_id.gt."${last.record_id}"))`;
    page = await pull(business, business, `&or=${encodeURIComponent(after)}`, 5);
  }
  expect(new Set(seen).size).toBe(24);
  expect(seen).toHaveLength(24);
  expect(seen.at(-1)).toBe('jobs 3');
  // Devices compare the times as text.
  expect(times).toEqual([...new Set(times)].sort());
  const cursor = encodeURIComponent(times.at(-2)!);
  expect(await pull(business, business, `&server_updated_at=gt.${cursor}`)).toHaveLength(1);
});

test('the version that was changed last on a device stays, whichever comes last', async () => {
  await upload(owner, [row(owner, { id: 'quote', _u: 20, notes: 'newer' })]);
  const before = await stored(owner, 'quote');
  await upload(owner, [row(owner, { id: 'quote', _u: 10, notes: 'older' })]);
  await upload(owner, [row(owner, { id: 'quote', deleted: true }, 'docs', true)]);
  const after = await stored(owner, 'quote');
  expect(after).toMatchObject({ deleted: false, payload: { _u: 20, notes: 'newer' } });
  // The sender has to hear of it.
  expect(after.server_updated_at > before.server_updated_at).toBe(true);

  await upload(owner, [row(owner, { id: 'quote', deleted: true, _u: 30 }, 'docs', true)]);
  expect(await stored(owner, 'quote')).toMatchObject({ deleted: true, payload: { _u: 30 } });
});

test('no payment on an invoice is lost, whichever version of it stays', async () => {
  const items = [{ qty: '3', price: '100' }];
  const invoice = { id: 'invoice', items, gst: '10', status: 'sent', amountPaid: 0 };
  const card = { amount: 330, date: '2026-08-02T01:00:00Z', method: 'stripe' };
  const cash = { amount: 100, date: '2026-08-01T01:00:00Z', method: 'cash' };
  const transfer = { amount: '230.00', date: '2026-08-03T01:00:00Z', method: 'transfer' };
  const byCard = { payments: [card], amountPaid: 330, status: 'paid', paidAt: card.date };
  const withCash = { payments: [cash], amountPaid: 100 };
  const withTransfer = { payments: [transfer], amountPaid: 230 };

  const cases = {
    'a device that knows of no payment': [byCard, { notes: 'Gate code 12', paidBy: null }, byCard],
    'cash taken while the card payment came in': [
      byCard,
      withCash,
      { ...byCard, payments: [cash, card], amountPaid: 430 },
    ],
    'two part payments that settle the total together': [
      withCash,
      withTransfer,
      { payments: [cash, transfer], amountPaid: 330, status: 'paid', paidAt: transfer.date },
    ],
    'a part payment that leaves a balance': [
      withCash,
      { notes: 'Gate code 12' },
      { ...withCash, status: 'sent' },
    ],
    'money in advance, before anything is priced': [
      { ...withCash, items: [] },
      { notes: 'Gate code 12', items: [] },
      { ...withCash, status: 'sent' },
    ],
    'a device that knows of the payment and adds to it': [
      withCash,
      { payments: [cash, transfer], amountPaid: 330, status: 'paid' },
      { payments: [cash, transfer], amountPaid: 330, status: 'paid' },
    ],
  };
  let time = 10;
  for (const [what, [before, incoming, expected]] of Object.entries(cases)) {
    for (const newer of [1, -1]) {
      const id = `${what} ${newer}`;
      time += 10;
      await upload(owner, [row(owner, { ...invoice, ...before, id, _u: time })]);
      await upload(owner, [row(owner, { ...invoice, ...incoming, id, _u: time + newer })]);
      const { payload } = await stored(owner, id);
      expect(payload, id).toMatchObject({ ...expected, _u: Math.max(time, time + newer) });
      expect(payload.notes, id).toBe(
        newer > 0 ? (incoming as { notes?: string }).notes : undefined,
      );
    }
  }
});

test('odd stamps on a record hold up nobody who changes it', async () => {
  const odd = [
    { _when: { '*': 'soon' } },
    { _when: { '*': 5 }, _set: [{ at: 'soon' }] },
    { _when: { '*': 5 }, _set: [{ at: 9, status: 'paid', beside: 'much', covered: 7 }] },
    { _when: 5, _unpaid: 'soon', _log: [{ t: 'soon' }], payments: [{ amount: 'much' }] },
  ];
  const records = odd.map((stamps, at) => ({ id: `odd ${at}`, status: 'sent', _u: 5, ...stamps }));
  await upload(
    owner,
    records.map((record) => row(owner, record)),
  );
  const changed = records.map(({ id }) => row(owner, { id, _u: 9, status: 'draft' }));
  expect((await upload(owner, changed)).status).toBe(201);
});

test('only somebody who saw a record paid turns it back', async () => {
  const paid = { status: 'paid', _u: 10 };
  const cases: [what: string, versions: object[], expected: object][] = [
    [
      'a change that knew of no payment',
      [paid, { status: 'done', _u: 20, notes: 'Gate' }],
      { status: 'paid', notes: 'Gate' },
    ],
    ['a payment that arrives late', [{ status: 'done', _u: 20 }, paid], { status: 'paid', _u: 20 }],
    ['opened again', [paid, { status: 'done', _u: 20, _unpaid: 20 }], { status: 'done' }],
    [
      'opened again before a change that knew of nothing',
      [paid, { status: 'done', _u: 20, _unpaid: 20 }, { status: 'done', _u: 30 }],
      { status: 'done', _unpaid: 20 },
    ],
    [
      'deleted and brought back',
      [paid, { deleted: true, _u: 20 }, { status: 'done', _u: 30 }],
      { status: 'done', _unpaid: 20 },
    ],
  ];
  for (const [id, versions, expected] of cases) {
    for (const version of versions) {
      await upload(owner, [row(owner, { id, ...version }, 'jobs', 'deleted' in version)]);
    }
    expect((await stored(owner, id)).payload, id).toMatchObject(expected);
  }
});

test('a deleted invoice that a later change brings back has its payments, and no older changes', async () => {
  const payments = [{ id: 'p1', amount: 50, date: '2026-08-02', method: 'stripe' }];
  const items = [{ id: 'l1', qty: 1, price: 50 }];
  const invoice = { id: 'back', status: 'sent', items, amountPaid: 0, _u: 10 };
  const edited = { ...invoice, notes: 'Gate', _u: 40, _when: { '*': 10, notes: 40 } };
  const outdated = {
    ...invoice,
    notes: 'Dog',
    ref: 7,
    _u: 20,
    _when: { '*': 10, notes: 20, ref: 20 },
  };
  await upload(owner, [row(owner, { ...invoice, payments, amountPaid: 50, _u: 15 })]);
  await upload(owner, [row(owner, { id: 'back', deleted: true, _u: 30 }, 'docs', true)]);
  await upload(owner, [row(owner, outdated)]);
  expect(await stored(owner, 'back')).toMatchObject({ deleted: true, payload: { payments } });
  await upload(owner, [row(owner, edited)]);
  await upload(owner, [row(owner, outdated)]);
  const { deleted, payload } = await stored(owner, 'back');
  expect({ deleted, payload }).toEqual({
    deleted: false,
    payload: {
      ...edited,
      payments,
      amountPaid: 50,
      status: 'paid',
      paidAt: '2026-08-02',
      _unpaid: 30,
      _set: [{ at: 30, status: 'sent', beside: 0, covered: false }],
      _when: { '*': 30, notes: 40, 'payments/p1': 15 },
    },
  });
});

test('an invoice that has gone out stands against the delete of a draft, whichever comes first', async () => {
  const draft = { type: 'invoice', status: 'draft', _u: 10 };
  const sent = { ...draft, status: 'sent', sentAt: '2026-08-02T09:00:00Z', _u: 20 };
  const unheard = { deleted: true, unsent: true, _u: 30 };
  const cases: [id: string, versions: object[], stands: object][] = [
    ['sent first', [draft, sent, unheard], { deleted: false, payload: { ...sent, _u: 31 } }],
    ['deleted first', [draft, unheard, sent], { deleted: false, payload: { ...sent, _u: 31 } }],
    ['only a draft', [draft, unheard, { ...draft, _u: 20 }], { deleted: true }],
    ['meant', [sent, { deleted: true, _u: 30 }, sent], { deleted: true }],
  ];
  for (const [id, versions, stands] of cases) {
    for (const version of versions) {
      await upload(owner, [row(owner, { id, ...version }, 'docs', 'deleted' in version)]);
    }
    expect(await stored(owner, id), id).toMatchObject(stands);
  }
});

test('an invoice comes back when its delete doesn’t know of money that was recorded on it', async () => {
  const cash = { id: 'p1', amount: 100, date: '2026-08-02', method: 'cash' };
  const more = { id: 'p2', amount: 50, date: '2026-08-03', method: 'cash' };
  const items = [{ id: 'l1', qty: 1, price: 150 }];
  const invoice = { type: 'invoice', status: 'sent', items };
  const sent = changed(invoice, {}, 10);
  const paid = changed(sent, { payments: [cash], amountPaid: 100 }, 20);
  const settled = changed(paid, { payments: [cash, more], amountPaid: 150, status: 'paid' }, 25);
  const takenBack = changed(paid, { payments: [], amountPaid: 0 }, 25);
  const deleteOf = (known: object) => deletedVersion({ id: '', ...known }, 30);
  const cases: [id: string, versions: object[], stands: object][] = [
    ['paid first', [sent, paid, deleteOf(sent)], { deleted: false, payload: { payments: [cash] } }],
    ['gone first', [sent, deleteOf(sent), paid], { deleted: false, payload: { payments: [cash] } }],
    [
      'more than it knew',
      [paid, deleteOf(paid), settled],
      { deleted: false, payload: { status: 'paid', payments: [cash, more], amountPaid: 150 } },
    ],
    ['heard of', [paid, deleteOf(paid), paid], { deleted: true }],
    ['taken back by then', [paid, deleteOf(takenBack), paid], { deleted: true }],
    ['by an older device', [paid, { deleted: true, _u: 30 }], { deleted: true }],
  ];
  for (const [id, versions, stands] of cases) {
    for (const version of versions) {
      await upload(owner, [row(owner, { ...version, id }, 'docs', 'deleted' in version)]);
    }
    expect(await stored(owner, id), id).toMatchObject(stands);
  }
});

function changed(was: object, fields: object, time: number): object {
  return (
    changedVersion({ id: '', ...was }, { id: '', ...was, ...fields }, time) ?? { ...was, _u: time }
  );
}

test('each member reaches the business as far as the role goes, and is out at once', async () => {
  const business = await signUp(backend, 'boss@example.com');
  const office = await signUp(backend, 'office@example.com');
  const supervisor = await signUp(backend, 'supervisor@example.com');
  await upload(business, [row(business, { id: 'bank' }, 'settings')]);

  expect(await pull(office, business)).toEqual([]);
  expect((await upload(office, [row(business, { id: 'x' }, 'jobs')])).status).toBe(403);

  await addMember(backend, business, office, 'office');
  await addMember(backend, business, supervisor, 'supervisor');
  expect((await upload(office, [row(business, { id: 'bank' }, 'settings')])).status).toBe(201);
  const kinds = ['jobs', 'docs', 'cust', 'sent', 'ib'].map((kind) =>
    row(business, { id: kind }, kind),
  );
  // The second time they are changes.
  for (const _ of [1, 2]) expect((await upload(supervisor, kinds)).status).toBe(201);
  const [ofJobs, ofExpenses] = ['s_1', 'se_1'].map((id) => [row(business, { id }, 'recur_stop')]);
  expect((await upload(supervisor, ofJobs!)).status).toBe(201);
  expect((await upload(supervisor, ofExpenses!)).status).toBe(403);
  expect((await upload(supervisor, [row(business, { id: 'e' }, 'exp')])).status).toBe(403);
  // One refused kind fails the whole batch.
  const mixed = [row(business, { id: 'job 2' }, 'jobs'), row(business, { id: 'bank' }, 'settings')];
  expect((await upload(supervisor, mixed)).status).toBe(403);
  const ids = (await pull(supervisor, business)).map((found) => found.record_id);
  expect(ids).toEqual(['bank', 'jobs', 'docs', 'cust', 'sent', 'ib', 's_1']);

  const renewed = (await refresh(backend, supervisor)).body as Session;
  expect(renewed.user.app_metadata).toMatchObject({
    sup_owner: business.user.id,
    sup_role: 'supervisor',
  });
  await backend.database.query('delete from business_members where owner_uid = $1', [
    business.user.id,
  ]);
  // Their devices have the token renewed, and learn from the new one that the business is closed to them.
  expect(await pull(renewed, business)).toMatchObject({ message: 'JWT expired' });
  expect((await upload(renewed, [row(business, { id: 'job' }, 'jobs')])).status).toBe(401);
  const later = (await refresh(backend, renewed)).body as Session;
  expect(later.user.app_metadata).not.toHaveProperty('sup_owner');
  expect(await pull(later, business)).toEqual([]);
  expect((await upload(later, [row(business, { id: 'job' }, 'jobs')])).status).toBe(403);
});

test('the links of a business’s documents are its own and its members’', async () => {
  const stranger = await signUp(backend, 'nosy@example.com');
  const supervisor = await signUp(backend, 'quotes@example.com');
  await addMember(backend, owner, supervisor, 'supervisor');
  const link = {
    id: `${owner.user.id}_quote`,
    quote_id: 'quote',
    token: 'abc',
    status: 'pending',
    user_id: owner.user.id,
    metadata: { bizName: 'Ray’s Roofs' },
  };
  const register = (session: Session, body: object) =>
    send(backend, '/rest/v1/vlm_approvals', {
      method: 'POST',
      session,
      body,
      headers: { Prefer: 'resolution=merge-duplicates' },
    });
  // Taking the id first would keep the business from sending its quote.
  expect((await register(stranger, { ...link, user_id: stranger.user.id })).status).toBe(400);
  expect((await register(owner, link)).status).toBe(201);
  // The customer may have the first link already.
  expect((await register(supervisor, { ...link, token: 'def' })).status).toBe(201);
  expect((await register(stranger, link)).status).toBe(403);
  // Nobody can lead a link that they have seen to a business of their own.
  const copied = { ...link, user_id: stranger.user.id };
  const copy = await register(stranger, { ...copied, id: `${stranger.user.id}_quote` });
  expect(copy.status).toBe(409);
  const approved = '/rest/v1/vlm_approvals?token=in.(abc,def)&status=eq.pending';
  expect((await send(backend, approved, { session: owner })).body).toMatchObject([
    { token: 'abc', approved_at: null },
  ]);
  expect((await send(backend, approved, { session: stranger })).body).toEqual([]);
});

test('a poll for approvals hears only of what was made or approved since the last one', async () => {
  const link = (quote: string, bizName: string) => ({
    id: `${owner.user.id}_${quote}`,
    quote_id: quote,
    token: `poll ${quote}`,
    status: 'pending',
    user_id: owner.user.id,
    metadata: { bizName },
  });
  const register = (...links: object[]) =>
    send(backend, '/rest/v1/vlm_approvals', {
      method: 'POST',
      session: owner,
      body: links,
      headers: { Prefer: 'resolution=merge-duplicates' },
    });
  const poll = async (after: string) => {
    const filter = `changed_at=gt.${encodeURIComponent(after)}&order=changed_at.asc`;
    const { body } = await send(backend, `/rest/v1/vlm_approvals?${filter}`, { session: owner });
    return body as { quote_id: string; changed_at: string }[];
  };
  await register(link('q1', 'Ray'), link('q2', 'Ray'), link('q3', 'Ray'));
  const seen = (await poll('2026-01-01')).at(-1)!;
  expect(seen.quote_id).toBe('q3');
  await register(link('q1', 'Ray’s Roofs'), link('q3', 'Ray’s Roofs'));
  expect(await poll(seen.changed_at)).toEqual([]);
  await approveQuote(backend.database.query, 'poll q2', '10.00');
  expect(await poll(seen.changed_at)).toMatchObject([{ quote_id: 'q2', status: 'approved' }]);
});

test('a row stays in its business, and nobody signs in as a member of another', async () => {
  const stranger = await signUp(backend, 'stranger@example.com');
  const supervisor = await signUp(backend, 'two-shops@example.com');
  await addMember(backend, owner, supervisor, 'supervisor');
  await upload(stranger, [row(stranger, { id: 'mine' })]);
  await upload(owner, [row(owner, { id: 'theirs' })]);
  const move = (from: Session, path: string, to: Session) =>
    send(backend, `/rest/v1/${path}`, {
      method: 'PATCH',
      session: from,
      body: { user_id: to.user.id },
    });
  expect((await move(stranger, 'vlm_records?record_id=eq.mine', owner)).status).toBe(403);
  // Somebody who may write in both businesses would otherwise carry records and pay links away.
  expect((await move(supervisor, 'vlm_records?record_id=eq.theirs', supervisor)).status).toBe(403);
  const link = { quote_id: 'theirs', token: 'stays', status: 'pay' };
  await send(backend, '/rest/v1/vlm_approvals', {
    method: 'POST',
    session: owner,
    body: { ...link, id: `${owner.user.id}_theirs`, user_id: owner.user.id },
  });
  const taken = await send(backend, '/rest/v1/vlm_approvals?token=eq.stays', {
    method: 'PATCH',
    session: supervisor,
    body: { id: `${supervisor.user.id}_theirs`, user_id: supervisor.user.id },
  });
  expect(taken.status).toBe(403);
  const unguarded = await backend.database.query(
    `select relname from pg_class join pg_attribute on attrelid = pg_class.oid
     where relnamespace = 'public'::regnamespace and relkind = 'r' and attname = 'user_id'
       and not exists (select from pg_trigger where tgrelid = pg_class.oid and tgname = 'keep_owner')`,
  );
  expect(unguarded).toEqual([]);
  const member = { owner_uid: owner.user.id, member_uid: stranger.user.id, role: 'office' };
  const joined = await send(backend, '/rest/v1/business_members', {
    method: 'POST',
    session: stranger,
    body: { ...member, status: 'live' },
  });
  expect(joined.status).toBe(403);
  expect((await upload(stranger, [row(owner, { id: 'theirs' })])).status).toBe(403);
});
