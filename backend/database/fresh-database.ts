import { createHash, randomUUID } from 'node:crypto';
import { mkdir, readdir, readFile, rename, rm, writeFile } from 'node:fs/promises';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { PGlite } from '@electric-sql/pglite';

/** What makes a new database, and brings an older one up to date at every start. */
export interface Tables {
  name: string;
  /** Where they stand on a server, which has room for several kinds. */
  schema: string;
  sql: string;
}

/**
 * A new database with its tables, as the archive that PGlite starts from. Making one takes seconds,
 * so it is kept beside the installed packages and made again when the tables or PGlite change.
 */
export async function freshDatabase(tables: Tables): Promise<Blob> {
  const packages = createRequire(import.meta.url).resolve('@electric-sql/pglite');
  const pglite = dirname(dirname(packages));
  const version = createHash('sha256')
    .update(await readFile(join(pglite, 'package.json')))
    .update(tables.sql)
    .digest('hex');
  const cache = join(pglite, '../../.cache/kestravon');
  const file = join(cache, `${tables.name}-${version.slice(0, 16)}.tar`);
  try {
    return new Blob([await readFile(file)]);
  } catch {
    const archive = await makeDatabase(tables);
    // Without the cache every start is slow but works: packages may lie where nobody can write.
    await keep(archive, cache, file, tables).catch(() => {});
    return archive;
  }
}

async function makeDatabase({ sql }: Tables): Promise<Blob> {
  // The log begins with a whole segment, which every new database would copy.
  const postgres = await PGlite.create({ initDbStartParams: ['--wal-segsize=1'] });
  await postgres.exec(sql);
  await postgres.exec('checkpoint');
  const archive = await postgres.dumpDataDir('none');
  await postgres.close();
  return archive;
}

async function keep(
  archive: Blob,
  cache: string,
  file: string,
  { name: kind }: Tables,
): Promise<void> {
  await mkdir(cache, { recursive: true });
  const older = await readdir(cache);
  const unfinished = join(cache, `${randomUUID()}.part`);
  await writeFile(unfinished, Buffer.from(await archive.arrayBuffer()));
  await rename(unfinished, file);
  await Promise.all(
    older
      .filter(
        (name) =>
          name.startsWith(`${kind}-`) && name.endsWith('.tar') && join(cache, name) !== file,
      )
      .map((name) => rm(join(cache, name), { force: true })),
  );
}
