import fs from 'node:fs';
import { mkdtemp, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { syncBuiltinESMExports } from 'node:module';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type Database, openDatabase } from './database';
import { refuseWithoutRoom } from './free-room';

let folder: string;
let database: Database;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestravon-'));
});

afterEach(async () => {
  vi.restoreAllMocks();
  syncBuiltinESMExports();
  await database.close();
  await rm(folder, { recursive: true });
});

test('a new database is on the disk, and so is what is saved', async () => {
  const written = new Set<number>();
  vi.spyOn(fs, 'fsyncSync').mockImplementation((file) => written.add(fs.fstatSync(file).ino));
  syncBuiltinESMExports();
  const writtenIn = async (place: string) => {
    const names = await readdir(join(folder, place));
    const files = await Promise.all(names.map((name) => stat(join(folder, place, name))));
    return names.filter((_, at) => written.has(files[at]!.ino));
  };

  database = await openDatabase(folder);
  // The database itself never writes to this one: it's as it was made.
  expect(await writtenIn('database')).toContain('PG_VERSION');

  written.clear();
  await database.query('create table notes (said text)');
  expect(await writtenIn('database/pg_wal')).toHaveLength(1);
});

test('a database opens whose power was cut', async () => {
  database = await openDatabase(folder);
  await database.query(`create table notes as select 'tea' as said`);
  await database.close();
  await writeFile(join(folder, 'database/postmaster.pid'), '');
  database = await openDatabase(folder);
  expect(await database.query('select said from notes')).toEqual([{ said: 'tea' }]);
});

test('a full disk is refused before the database meets it, and room is enough to go on', async () => {
  database = await openDatabase(folder);
  const disk = vi.spyOn(fs, 'statfsSync').mockReturnValue({ bavail: 499, bsize: 2 ** 20 } as never);
  syncBuiltinESMExports();
  const told = vi.spyOn(console, 'error').mockReturnValue();
  await expect(database.query('select 1')).rejects.toMatchObject({
    status: 503,
    reply: { message: 'The disk is full.' },
  });
  expect(told.mock.calls.flat()).toEqual([expect.stringContaining('needs 500 MB')]);
  // Where its own log has filled the disk, the database makes room by itself.
  disk.mockReturnValueOnce({ bavail: 499, bsize: 2 ** 20 } as never);
  disk.mockReturnValueOnce({ bavail: 499, bsize: 2 ** 20 } as never);
  disk.mockReturnValueOnce({ bavail: 500, bsize: 2 ** 20 } as never);
  expect(await database.query('select 1 as one')).toEqual([{ one: 1 }]);
  // It can't where nothing is left to write with.
  disk.mockReturnValue({ bavail: 49, bsize: 2 ** 20 } as never);
  const clearLog = vi.fn();
  await expect(refuseWithoutRoom(folder, clearLog)).rejects.toMatchObject({ status: 503 });
  expect(clearLog).not.toHaveBeenCalled();
  await database.close();
  await expect(openDatabase(join(folder, 'new'))).rejects.toThrow('The disk is full.');

  disk.mockReturnValue({ bavail: 500, bsize: 2 ** 20 } as never);
  database = await openDatabase(folder);
  expect(await database.query('select 1 as one')).toEqual([{ one: 1 }]);
});
