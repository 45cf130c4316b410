import { mkdir } from 'node:fs/promises';
import { resolve } from 'node:path';
import { claimInstance } from '../../scripts/single-instance.mjs';

/**
 * Takes a data folder for this process: two servers writing to one database would destroy it.
 * The result gives the folder free again; one whose server was killed is free already.
 */
export async function claimFolder(folder: string): Promise<() => Promise<void>> {
  await mkdir(folder, { recursive: true });
  const claimed = await claimInstance(folder, () => String(process.pid));
  if (typeof claimed === 'string') {
    throw new Error(
      `The data in ${resolve(folder)} is in use by another server (process ${claimed}).`,
    );
  }
  return claimed;
}
