import { mkdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';

/**
 * Takes a data folder for this process: two servers writing to one database would destroy it.
 * The result gives the folder free again; one left behind by a killed server is taken over.
 */
export async function claimFolder(folder: string): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  const file = join(folder, 'server.pid');
  const holder = Number(await readFile(file, 'utf8').catch(() => '0'));
  if (holder > 0 && holder !== process.pid && isRunning(holder)) {
    throw new Error(
      `The data in ${resolve(folder)} is in use by another server (process ${holder}).`,
    );
  }
  await writeFile(file, String(process.pid));
  return () => rm(file, { force: true });
}

function isRunning(id: number): boolean {
  try {
    process.kill(id, 0);
    return true;
  } catch (failure) {
    // Somebody else's process can't be signalled, but it runs.
    return (failure as NodeJS.ErrnoException).code === 'EPERM';
  }
}
