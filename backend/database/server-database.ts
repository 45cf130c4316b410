import { createHash } from 'node:crypto';
import { Pool, type PoolClient, types } from 'pg';
import { Refusal } from '../refusal';
import type { Database, Query } from './database';
import { isDatabaseError } from './database-error';
import type { Tables } from './fresh-database';

/** Requests that work at one time; the others wait for their turn. */
const MOST_LINES = 20;
const LONGEST_WAIT_MS = 30_000;
/** A line can die without a word, and the system takes a quarter of an hour to notice. Devices give up by then. */
const LONGEST_ANSWER_MS = 120_000;
const ROLLBACK = { text: 'rollback', query_timeout: 5000 };
/** How often work begins anew that the database broke off. */
const MOST_TRIES = 5;

/** The server is shutting down, has too many lines, or has cut this one. */
const GONE = /^(?:08|57P|53300)/;
/** Of two that wait for each other the database breaks one off. */
const BROKEN_OFF = ['40P01', '40001'];

/** Numbers and days as the embedded database gives them. */
const READERS: Record<number, (text: string) => unknown> = {
  [types.builtins.INT8]: Number,
  [types.builtins.DATE]: (day) => new Date(day),
};

const getTypeParser = ((type) =>
  READERS[type] ?? types.getTypeParser(type)) as typeof types.getTypeParser;

/**
 * Opens the database that an address like `postgres://user:password@host:port/name` leads to. Requests
 * don't wait for each other there: whoever reads, decides and then writes holds what was decided on.
 */
export async function openServerDatabase(
  address: string,
  made: Tables,
  longestAnswerMs = LONGEST_ANSWER_MS,
): Promise<Database> {
  let pool: Pool | undefined;
  let reason: string;
  try {
    // The client would take anything, and look for a server of its own choice.
    if (!/^postgres(?:ql)?:/.test(address)) throw new Error('It has to begin with postgres://');
    pool = new Pool({
      connectionString: address,
      options: `-c search_path=${made.schema}`,
      max: MOST_LINES,
      connectionTimeoutMillis: LONGEST_WAIT_MS,
      keepAlive: true,
      types: { getTypeParser },
    });
    // A line that breaks while nobody asks anything would end the process. The next request finds out.
    pool.on('error', () => {});
    pool.on('connect', (line) => line.on('error', () => {}));
    // Only this tells what is wrong with the address.
    (await pool.connect()).release();
    // Only this may take as long as it needs.
    await install(database(pool), made);
    return database(pool, longestAnswerMs);
  } catch (failure) {
    reason = reasonOf(failure);
  }
  await pool?.end();
  // Nothing else of the failure: it may hold the address, and that a password.
  throw new Error(`The database of KESTRAVON_DATABASE_URL can’t be used: ${reason}`);
}

/** Brings the tables up to date, unless another server has: that would stop everybody's work. */
function install({ transaction }: Database, made: Tables): Promise<void> {
  return transaction(async (query) => {
    await query(`select pg_advisory_xact_lock(hashtextextended('tables', 0))`);
    // Refused to whoever doesn't own the database, also where there is nothing to bring up to date.
    await query(`create schema if not exists ${made.schema}`);
    const { found, due } = await marksOf(query, made);
    if (found === due) return;
    await query(made.sql);
    await query(`comment on schema ${made.schema} is '${(await marksOf(query, made)).due}'`);
  });
}

/**
 * The mark that says that the tables are up to date, as it's found and as it's due. It names the very tables and
 * roles that it's about: a dump brings it to another database, but no roles, and often no rights.
 */
async function marksOf(
  query: Query,
  { schema, sql }: Tables,
): Promise<{ found: string | null; due: string }> {
  const [marks] = await query<{ found: string | null; due: string }>(
    `select obj_description(to_regnamespace($1), 'pg_namespace') as found, concat_ws(' ',
       $2::text,
       (select min(oid) from pg_class where relnamespace = to_regnamespace($1) and relkind = 'r'),
       (
         select string_agg(oid::text, ' ' order by rolname) from pg_roles
         where rolname in ('anon', 'authenticated', 'service_role', current_user)
       )
     ) as due`,
    [schema, createHash('sha256').update(sql).digest('hex')],
  );
  return marks!;
}

function database(pool: Pool, longestAnswerMs?: number): Database {
  async function onLine<T>(work: (line: PoolClient) => Promise<T>): Promise<T> {
    for (let tries = 1; ; tries++) {
      const line = await pool.connect().catch(unreachable);
      let isBroken = false;
      try {
        return await work(line);
      } catch (failure) {
        await line.query(ROLLBACK).catch(() => (isBroken = true));
        const isBrokenOff = isDatabaseError(failure) && BROKEN_OFF.includes(failure.code);
        if (!isBrokenOff || tries === MOST_TRIES) throw failure;
      } finally {
        line.release(isBroken);
      }
    }
  }

  function transaction<T>(work: (query: Query) => Promise<T>): Promise<T> {
    return onLine(async (line) => {
      const query = queryOn(line, longestAnswerMs);
      await query('begin');
      const result = await work(query);
      await query('commit');
      return result;
    });
  }

  return {
    query: (sql, values) => onLine((line) => queryOn(line, longestAnswerMs)(sql, values)),
    transaction,
    as: (claims, work) =>
      transaction(async (query) => {
        await query(
          `select set_config('role', $1, true), set_config('request.jwt.claims', $2, true)`,
          [claims.role, JSON.stringify(claims)],
        );
        return work(query);
      }),
    close: () => pool.end(),
  };
}

function queryOn(line: PoolClient, longestAnswerMs?: number): Query {
  return async <Row>(sql: string, values?: unknown[]) => {
    const question = { text: sql, values, query_timeout: longestAnswerMs };
    const { rows } = await line.query(question).catch((failure: unknown) => {
      if (isDatabaseError(failure) && !GONE.test(failure.code)) throw failure;
      return unreachable(failure);
    });
    return rows as Row[];
  };
}

/** Devices keep what they couldn't send, and try again. */
function unreachable(failure: unknown): never {
  console.error(`The database can’t be reached: ${reasonOf(failure)}`);
  // No `code` or `error`: a device would take it for the end of its session.
  throw new Refusal(503, { message: 'The database can’t be reached. Try again in a moment.' });
}

/** Where a name leads to several addresses, only the failure's code says what is wrong. */
function reasonOf(failure: unknown): string {
  const { message, code } = failure as NodeJS.ErrnoException;
  return message || String(code);
}
