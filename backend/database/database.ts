import { closeSync, existsSync, openSync } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { PGlite, type Transaction, types } from '@electric-sql/pglite';
import localTables from '../local.sql?raw';
import tables from '../schema.sql?raw';
import { claimFolder } from './data-folder';
import { DURABLE, DurableFolder, writeThrough } from './durable-folder';
import { lackOfRoom, refuseWithoutRoom } from './free-room';
import { freshDatabase, type Tables } from './fresh-database';
import { openServerDatabase } from './server-database';
import { startUpkeep } from './upkeep';

/** Who is asking, as the access token tells it and the row rules read it. */
export interface Claims {
  role: 'anon' | 'authenticated' | 'service_role';
  /** The person's user id. */
  sub?: string;
  email?: string;
  session_id?: string;
}

export type Query = <Row = Record<string, unknown>>(
  sql: string,
  values?: unknown[],
) => Promise<Row[]>;

export interface Database {
  /** The server's own statements: no row rules. */
  query: Query;
  /** One transaction of the server's own. */
  transaction<T>(work: (query: Query) => Promise<T>): Promise<T>;
  /** One transaction under the rules that hold for a caller. */
  as<T>(claims: Claims, work: (query: Query) => Promise<T>): Promise<T>;
  close(): Promise<void>;
}

export const BUSINESS: Tables = { name: 'database', schema: 'public', sql: localTables + tables };

/**
 * Nothing here gathers the planner's figures. Without them it would sort all of a business's records
 * for each page of a pull instead of walking the index that holds them in order.
 */
const SETTINGS = ['-c', 'enable_bitmapscan=off'];

/** What lies in memory gains nothing from a large cache, and clearing one is most of a start's work. */
const SETTINGS_IN_MEMORY = [...PGlite.defaultStartParams, ...SETTINGS, '-c', 'shared_buffers=8MB'];

/** Makes what a new database starts from, so that many that open at once find it there. */
export async function prepareDatabase(made = BUSINESS): Promise<void> {
  await freshDatabase(made);
}

/**
 * Opens the database of a data folder, or one that lives in memory only. Where a server is named, it
 * keeps what would lie in the folder.
 */
export async function openDatabase(folder: string | null, made = BUSINESS): Promise<Database> {
  const server = process.env.KESTRAVON_DATABASE_URL;
  if (folder !== null && server) return openServerDatabase(server, made);
  const lack = folder !== null && lackOfRoom(folder);
  if (lack) throw new Error(lack);
  const release = folder === null ? null : await claimFolder(folder);
  try {
    const postgres = folder === null ? await openInMemory(made) : await openFolder(folder, made);
    const opened = database(postgres, folder, async () => {
      await endUpkeep?.();
      await postgres.close();
      await release?.();
    });
    const endUpkeep = folder === null ? null : startUpkeep(opened.query, folder);
    return opened;
  } catch (failure) {
    await release?.();
    throw failure;
  }
}

async function openInMemory(made: Tables): Promise<PGlite> {
  return PGlite.create({
    loadDataDir: await freshDatabase(made),
    startParams: SETTINGS_IN_MEMORY,
  });
}

async function openFolder(folder: string, made: Tables): Promise<PGlite> {
  const place = join(folder, 'database');
  if (!existsSync(place)) {
    // Made aside and moved into place whole: a half-written database would never open again.
    const unfinished = join(folder, 'database.new');
    await rm(unfinished, { recursive: true, force: true });
    // The archive was taken of a running database: opening it begins with writing all its files through.
    const fresh = await openDurably(unfinished, await freshDatabase(made));
    await fresh.close();
    await rename(unfinished, place);
    const moved = openSync(folder, 'r');
    writeThrough(moved);
    closeSync(moved);
  }
  // Says that somebody works here, which the claim on the folder rules out. A power cut can leave it
  // empty, and the database wouldn't start.
  await rm(join(place, 'postmaster.pid'), { force: true });
  const postgres = await openDurably(place);
  // The folder may be older than the tables.
  await postgres.exec(made.sql);
  return postgres;
}

function openDurably(place: string, loadDataDir?: Blob): Promise<PGlite> {
  return PGlite.create({
    fs: new DurableFolder(place),
    loadDataDir,
    startParams: [...DURABLE, ...SETTINGS],
  });
}

function database(postgres: PGlite, folder: string | null, close: () => Promise<void>): Database {
  let last: Promise<unknown> = Promise.resolve();

  /**
   * A failure deep inside the database can leave its one session in a broken transaction, where
   * nobody gets an answer any more. It's ended before anybody else has a turn.
   */
  function inTurn<T>(work: () => Promise<T>): Promise<T> {
    const begin = async () => {
      if (folder !== null) await refuseWithoutRoom(folder, () => postgres.exec('checkpoint'));
      return work();
    };
    const result = last.then(begin).catch(async (failure: unknown) => {
      await postgres.exec('rollback');
      // Failures are logged, and a statement's values may be somebody's token.
      if (failure instanceof Error && 'params' in failure) failure.params = undefined;
      throw failure;
    });
    last = result.catch(() => {});
    return result;
  }

  return {
    query: (sql, values) => inTurn(() => queryOn(postgres)(sql, values)),
    transaction: (work) =>
      inTurn(() => postgres.transaction((transaction) => work(queryOn(transaction)))),
    as: (claims, work) =>
      inTurn(() =>
        postgres.transaction(async (transaction) => {
          const query = queryOn(transaction);
          await query(
            `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`,
            [claims.role, JSON.stringify(claims)],
          );
          return work(query);
        }),
      ),
    close,
  };
}

/** Its driver would fail at what is neither true nor false; the database refuses it, and says why. */
const SENT_AS_TEXT = { serializers: { [types.BOOL]: String } };

function queryOn(postgres: PGlite | Transaction): Query {
  return async <Row>(sql: string, values?: unknown[]) =>
    (await postgres.query<Row>(sql, values, SENT_AS_TEXT)).rows;
}
