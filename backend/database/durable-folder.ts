import { fsyncSync } from 'node:fs';
import { PGlite } from '@electric-sql/pglite';
import { NodeFS } from '@electric-sql/pglite/nodefs';

/** PGlite starts with `-F`, which writes nothing through. Of the ways to do it, only `fsync` gets as far as its files. */
export const DURABLE = [
  ...PGlite.defaultStartParams.filter((setting) => setting !== '-F'),
  '-c',
  'wal_sync_method=fsync',
];

/** What PGlite needs to know of its files, as far as it's used here. */
interface NodeFiles {
  stream_ops: { fsync?(file: { nfd: number }): void };
  /** Tells the database of a failure in a way that it understands. */
  tryFSOperation(work: () => void): void;
}

/**
 * A folder whose files are on the disk when the database says so. PGlite's own leaves them to the
 * system, and a power cut takes along what was confirmed, or the whole database.
 */
export class DurableFolder extends NodeFS {
  override async init(...given: Parameters<NodeFS['init']>): ReturnType<NodeFS['init']> {
    const result = await super.init(...given);
    result.emscriptenOpts.preRun!.push((module) => {
      const files = module.NODEFS as unknown as NodeFiles;
      files.stream_ops.fsync = ({ nfd }) => files.tryFSOperation(() => writeThrough(nfd));
    });
    return result;
  }
}

/** Windows refuses it for folders, and does without. */
export function writeThrough(file: number): void {
  try {
    fsyncSync(file);
  } catch (failure) {
    if ((failure as NodeJS.ErrnoException).code !== 'EPERM') throw failure;
  }
}
