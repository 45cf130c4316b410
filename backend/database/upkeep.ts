import { setImmediate as othersTurn } from 'node:timers/promises';
import type { Query } from './database';
import { freeBytes } from './free-room';

/** By then the app has started. */
const FIRST_MS = 60_000;
const ROUND_MS = 24 * 3_600_000;

/** Keeps a database small that has nobody else to do it. The result ends it. */
export function startUpkeep(query: Query, folder: string): () => Promise<void> {
  let isOver = false;
  let round = Promise.resolve();
  const begin = () => {
    round = tidy(query, folder, () => isOver).catch((failure: unknown) =>
      console.error('The database can’t be tidied', failure),
    );
  };
  const first = setTimeout(begin, FIRST_MS).unref();
  const rounds = setInterval(begin, ROUND_MS).unref();
  return async () => {
    isOver = true;
    clearTimeout(first);
    clearInterval(rounds);
    await round;
  };
}

/**
 * Makes room where rows were deleted, and drops the log of what has long been written. Everything else
 * in the process stands still for each statement, so it's done table by table.
 */
async function tidy(query: Query, folder: string, isOver: () => boolean): Promise<void> {
  await query('checkpoint');
  // All of it may go into the log, and a log that finds no room on the disk ends the database.
  const [room] = await query<{ needed: number }>(
    'select 2 * pg_database_size(current_database()) as needed',
  );
  const free = freeBytes(folder);
  if (free < room!.needed) throw new Error(`It needs ${room!.needed} bytes free`);
  // Where nobody ever made room, a few snapshots lie among years of deleted ones. Writing them anew takes
  // a fraction of the time, and gives the room back to the disk. Where none were deleted, it takes three
  // times their size.
  const statements = await query<{ sql: string }>(
    `select format('vacuum %s %s',
       case when relname = 'vlm_backups' and reltuples < 0 and $1 > 4 * pg_total_relation_size(oid)
         then 'full' end, oid::regclass) as sql
     from pg_class where relkind = 'r'`,
    [free],
  );
  for (const { sql } of [...statements, { sql: 'checkpoint' }]) {
    await othersTurn();
    if (isOver()) return;
    await query(sql);
  }
}
