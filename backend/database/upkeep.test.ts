import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { openDatabase } from './database';

test('deleted rows give their room back within a day', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'kestravon-'));
  vi.useFakeTimers({ toFake: ['setTimeout', 'setInterval'] });
  const database = await openDatabase(folder);
  vi.advanceTimersByTime(12 * 3_600_000);
  await database.query('create table notes as select generate_series(1, 10000) as number');
  await database.query('delete from notes');
  vi.advanceTimersByTime(12 * 3_600_000);
  vi.useRealTimers();
  await expect
    .poll(() => database.query(`select pg_relation_size('notes')::int as bytes`))
    .toEqual([{ bytes: 0 }]);
  await database.close();
  await rm(folder, { recursive: true });
});
