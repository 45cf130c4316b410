import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { type RunningBackend, startBackend } from '../server';
import { send, type Session, signUp } from '../client-for-tests';
import { loadTables } from './catalogue';

let backend: RunningBackend;
let person: Session;

beforeAll(async () => {
  backend = await startBackend();
  await backend.database.transaction(async (query) => {
    await query(
      `create table tools (id int primary key, name text, "on loan" boolean, more jsonb)`,
    );
    await query('grant all on tools to authenticated');
    await query(
      `create function lend(tool int, note text) returns text language sql as
       $$ update tools set "on loan" = true where id = tool returning name || note $$`,
    );
  });
  backend.tables = await loadTables(backend.database.query);
  person = await signUp(backend, 'person@example.com');
});

afterAll(() => backend.close());

beforeEach(async () => {
  await backend.database.query(
    `insert into tools values (1, 'saw', false, '{"a": 1}'), (2, 'drill, "big" (red)', true, null),
       (3, 'ladder', null, null)
     on conflict (id) do update set name = excluded.name, "on loan" = excluded."on loan"`,
  );
});

function tools(query: string, method = 'GET', body?: unknown, prefer = '') {
  const headers = { Prefer: prefer };
  return send(backend, `/rest/v1/tools?${query}`, { method, session: person, body, headers });
}

test.each([
  ['id=eq.2&select=name', [{ name: 'drill, "big" (red)' }]],
  ['id=gt.1&select=id&order=id.desc', [{ id: 3 }, { id: 2 }]],
  ['select=id&order=name.asc&limit=1', [{ id: 2 }]],
  ['select=id&order=id&limit=5&offset=2', [{ id: 3 }]],
  ['on%20loan=eq.false&select=id,more', [{ id: 1, more: { a: 1 } }]],
  ['select=id&order=id&name=in.("drill, \\"big\\" (red)",saw)', [{ id: 1 }, { id: 2 }]],
  ['select=id&id=in.()', []],
  ['select=id&order=id&or=(id.eq.1,and(id.gt.1,name.eq."ladder"))', [{ id: 1 }, { id: 3 }]],
  ['select=id&or=(name.gt."ladder",and(name.eq."ladder",id.gt."3"))', [{ id: 1 }]],
  [`select=id&name=eq.saw'; drop table tools; --`, []],
])('reads %s', async (query, rows) => {
  expect(await tools(query)).toMatchObject({ status: 200, body: rows });
});

test.each([
  ['select=id,secret', 400],
  ['id;drop=eq.1', 400],
  ['id=eq.one', 400],
  ['id=eq', 400],
  ['id=like.1', 400],
  ['or=(id.eq.1', 400],
  ['or=()', 400],
  ['order=id);drop table tools', 400],
])('refuses %s', async (query, status) => {
  expect((await tools(query)).status).toBe(status);
});

test('writes, changes and removes what the address names', async () => {
  const returned = 'return=representation';
  expect(await tools('select=id', 'POST', [{ id: 4, name: 'tarp' }], returned)).toMatchObject({
    status: 201,
    body: [{ id: 4 }],
  });
  expect((await tools('', 'POST', { id: 4, name: 'tent' })).status).toBe(409);
  const merged = `resolution=merge-duplicates,${returned}`;
  expect((await tools('on_conflict=id', 'POST', { id: 4, name: 'tent' }, merged)).body).toEqual([
    { id: 4, name: 'tent', 'on loan': null, more: null },
  ]);
  expect((await tools('id=in.(1,4)', 'PATCH', { 'on loan': true, name: 'x' })).status).toBe(204);
  expect((await tools('select=id&name=eq.x&order=id')).body).toEqual([{ id: 1 }, { id: 4 }]);
  expect((await tools('id=eq.4', 'DELETE')).status).toBe(204);
  expect((await tools('select=id&order=id')).body).toEqual([{ id: 1 }, { id: 2 }, { id: 3 }]);
  // A refused batch changes nothing.
  expect((await tools('', 'POST', [{ id: 5 }, { id: 'five' }])).status).toBe(400);
  expect((await tools('', 'POST', [{ id: 5 }, { id: 6, name: '' }])).status).toBe(400);
  expect((await tools('id=eq.5')).body).toEqual([]);
});

test('calls functions by the names of their arguments', async () => {
  const call = (name: string, body: object) =>
    send(backend, `/rest/v1/rpc/${name}`, { method: 'POST', session: person, body });
  expect((await call('lend', { note: ' (lent)', tool: 3 })).body).toBe('ladder (lent)');
  expect((await call('lend', { note: '', hammer: 3 })).status).toBe(404);
  expect((await call('pg_sleep', { seconds: 3 })).status).toBe(404);
});

test('takes events and AI reports, and shows them to nobody', async () => {
  const add = (table: string, body: object, session?: Session) =>
    send(backend, `/rest/v1/${table}`, { method: 'POST', session, body });
  const event = { user_id: person.user.id, event: 'invoice_sent', label: null };
  expect((await add('vlm_events', event, person)).status).toBe(201);
  expect((await add('vlm_events', event)).status).toBe(401);
  const report = { user_id: null, source: 'settings', content: 'Odd words' };
  expect((await add('vlm_ai_reports', [report])).status).toBe(201);
  expect((await add('vlm_ai_reports', { ...report, user_id: person.user.id })).status).toBe(401);
  expect((await send(backend, '/rest/v1/vlm_events', { session: person })).status).toBe(403);
});

test('a phone is registered in its business, again each day, and in no other', async () => {
  const other = await signUp(backend, 'other@example.com');
  const register = (session: Session) =>
    send(backend, '/rest/v1/push_tokens', {
      method: 'POST',
      session,
      headers: { Prefer: 'resolution=merge-duplicates' },
      body: { user_id: person.user.id, token: 'phone', platform: 'ios', updated_at: new Date() },
    });
  const statuses = [await register(person), await register(person), await register(other)];
  expect(statuses.map(({ status }) => status)).toEqual([201, 201, 403]);
  const phones = 'select token from push_tokens';
  expect(await backend.database.query(phones)).toEqual([{ token: 'phone' }]);
});
