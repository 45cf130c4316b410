import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Server, type Socket } from 'node:net';
import { inspect } from 'node:util';
import { afterEach, expect, inject, test, vi } from 'vitest';
import { send, signUp } from '../backend/client-for-tests';
import { BUSINESS, openDatabase } from '../backend/database/database';
import { openServerDatabase } from '../backend/database/server-database';
import { startBackend } from '../backend/server';
import { RAIL, startRail } from '../rail/rail-server';
import { createDatabase } from './server-databases';

const server = inject('postgresServer');

afterEach(() => {
  vi.unstubAllEnvs();
  vi.restoreAllMocks();
});

async function newDatabase(): Promise<string> {
  const name = `t${randomUUID().replaceAll('-', '')}`;
  await createDatabase(server, name);
  return name;
}

/** Stands between a backend and its database, and can be cut. */
class Wire {
  private readonly ends = new Set<Socket>();
  private server!: Server;
  private port = 0;

  async join(): Promise<string> {
    const { hostname, port } = new URL(server);
    this.server = createServer((near) => {
      const far = connect(Number(port), hostname);
      for (const end of [near, far]) this.ends.add(end.on('error', () => {}));
      near.pipe(far).pipe(near);
    }).listen(this.port, '127.0.0.1');
    await once(this.server, 'listening');
    this.port = (this.server.address() as AddressInfo).port;
    return `127.0.0.1:${this.port}`;
  }

  /** What goes over the lines that there are is lost, and neither end hears of it. */
  silence(): void {
    for (const end of this.ends) end.unpipe();
  }

  cut(): void {
    this.server.close();
    for (const end of this.ends) end.destroy();
  }
}

test('backend and rail keep their data on the server, and go on when it’s back', async () => {
  const wire = new Wire();
  const place = await wire.join();
  const address = `postgres://postgres:secret@${place}/${await newDatabase()}`;
  vi.stubEnv('KESTRAVON_DATABASE_URL', address);
  // Two that start at once make the tables and the signing key once.
  const [backend, twin] = await Promise.all([1, 2].map(() => startBackend({ data: 'unused' })));
  const rail = await startRail(backend!, { data: 'unused' });
  const session = await signUp(backend!, 'owner@example.com');
  const asked = () => send(backend!, '/rest/v1/vlm_records', { session });
  expect((await send(twin!, '/auth/v1/user', { session })).body.email).toBe('owner@example.com');

  const log = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Nothing may end the process, also not a mail that can't go out at the same moment.
  const mails = createServer((line) => {
    wire.cut();
    line.destroy();
  }).listen(0, '127.0.0.1');
  await once(mails, 'listening');
  twin!.settings.mailServer = `smtp://127.0.0.1:${(mails.address() as AddressInfo).port}`;
  await send(twin!, '/auth/v1/recover', { method: 'POST', body: { email: 'owner@example.com' } });
  await vi.waitFor(() => expect(log.mock.calls.join('\n')).toMatch(/^The database can’t/m));
  mails.close();
  for (const _ of [1, 2]) {
    expect(await asked()).toMatchObject({
      status: 503,
      body: { message: 'The database can’t be reached. Try again in a moment.' },
    });
  }
  expect(log.mock.calls.join('\n')).not.toContain('secret');
  const page = await fetch(`${backend!.address}/pay?token=any`);
  expect(await page.text()).toContain('can’t be shown right now');
  await wire.join();
  expect((await asked()).status).toBe(200);

  for (const running of [rail, backend!, twin!]) await running.close();
  const next = await startBackend({ data: 'unused' });
  expect((await send(next, '/auth/v1/user', { session })).body.email).toBe('owner@example.com');
  await next.close();
  wire.cut();
});

test('lines that have gone silent are given up', { timeout: 20_000 }, async () => {
  const wire = new Wire();
  const address = `postgres://postgres@${await wire.join()}/${await newDatabase()}`;
  const database = await openServerDatabase(address, RAIL, 500);
  const ask = () => Promise.allSettled(Array.from({ length: 20 }, () => database.query('select')));
  await ask();
  wire.silence();
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const status of ['rejected', 'fulfilled']) {
    expect(new Set((await ask()).map((answer) => answer.status))).toEqual(new Set([status]));
  }
  await database.close();
  wire.cut();
});

test('an address that leads nowhere, or to somebody without rights, is refused with its reason', async () => {
  const { host } = new URL(server);
  const [name, guest] = [await newDatabase(), `guest_${randomUUID().slice(0, 8)}`];
  const postgres = await openDatabase(null);
  await postgres.query(`create role ${guest} login password 'secret'`);
  await postgres.close();
  const refusals = {
    [`postgres://sam:secret@127.0.0.1:1/${name}`]: 'ECONNREFUSED',
    [`postgres://postgres:secret@${host}/missing`]: 'database "missing" does not exist',
    [`postgres://${guest}:secret@${host}/${name}`]: 'permission denied',
    'postgres://sam:secret@[': 'Invalid URL',
    [`sam:secret@${host}/${name}`]: 'It has to begin with postgres://',
  };
  for (const [address, reason] of Object.entries(refusals)) {
    vi.stubEnv('KESTRAVON_DATABASE_URL', address);
    const failure: unknown = await openDatabase('unused').catch((refused: unknown) => refused);
    expect(String(failure)).toContain('The database of KESTRAVON_DATABASE_URL can’t be used: ');
    expect(String(failure)).toContain(reason);
    expect(inspect(failure, { showHidden: true })).not.toContain('secret');
  }
});

test('where a host opens new tables to everybody, they are closed again', async () => {
  const address = server + (await newDatabase());
  const opening = { name: 'host', schema: 'host', sql: '' };
  const host = await openServerDatabase(address, opening);
  await host.query('alter default privileges grant all on tables to anon, authenticated');
  await host.close();
  for (const tables of [BUSINESS, RAIL]) await (await openServerDatabase(address, tables)).close();

  const database = await openServerDatabase(address, opening);
  const open = await database.query(
    `select relname from pg_class
     where relnamespace::regnamespace::text in ('public', 'rail') and relkind = 'r'
       and not relrowsecurity`,
  );
  expect(open).toEqual([]);
  const rights = await database.query(
    `select table_name, privilege_type from information_schema.role_table_grants
     where table_schema = 'public' and grantee = 'anon'`,
  );
  expect(rights).toEqual([{ table_name: 'vlm_ai_reports', privilege_type: 'INSERT' }]);
  await database.close();
});

test('tables are made once, and again where a dump has brought no more than their mark', async () => {
  const sql = 'create table if not exists starts (); insert into starts default values';
  const made = { name: 'noted', schema: 'noted', sql };
  const start = async (address: string, before = '') => {
    const database = await openServerDatabase(address, { ...made, schema: 'host', sql: before });
    await database.close();
    const noted = await openServerDatabase(address, made);
    const [found] = await noted.query<{ starts: number; mark: string }>(
      `select count(*) as starts, obj_description('noted'::regnamespace) as mark from starts`,
    );
    await noted.close();
    return found!;
  };
  const home = server + (await newDatabase());
  const { mark } = await start(home);
  expect(await start(home)).toEqual({ starts: 1, mark });

  const dump = `create schema noted; create table noted.starts (); comment on schema noted is '${mark}'`;
  expect((await start(server + (await newDatabase()), dump)).starts).toBe(1);
  expect((await start(home, `drop schema noted cascade; ${dump}`)).starts).toBe(1);
  // Nor have rights that one user of the server was given come to another.
  const user = `user_${randomUUID().slice(0, 8)}`;
  const other = home.replace('postgres@', `${user}@`);
  await start(home, `create role ${user} login superuser`);
  expect((await start(other)).starts).toBe(2);
});

test('an older inbox gets its mail’s ids without being copied', async () => {
  const address = server + (await newDatabase());
  const older = await openServerDatabase(address, BUSINESS);
  await older.query('alter table vlm_inbox drop column mail_id');
  await older.query(
    `with owner as (
       insert into auth.users (email, encrypted_password) values ('owner@example.com', '') returning id
     )
     insert into vlm_inbox (user_id, sender, subject, body)
     select id, '', '', '' from owner, generate_series(1, 3)`,
  );
  const place = `select pg_relation_filenode('vlm_inbox') as place`;
  const before = await older.query(place);
  await older.close();

  const newer = { ...BUSINESS, sql: `${BUSINESS.sql}\n` };
  const database = await openServerDatabase(address, newer);
  expect(await database.query(place)).toEqual(before);
  const [ids] = await database.query('select count(distinct mail_id) as count from vlm_inbox');
  expect(ids).toEqual({ count: 3 });
  await database.close();
});
