import { existsSync, statfsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { Refusal } from '../refusal';

/**
 * One request can be 200 MB large, and goes into the database's log and its tables. A log that finds no
 * room leaves the database spinning for good: nobody gets an answer, and room doesn't help any more.
 */
const NEEDED_MB = 500;
/** Clearing the log writes as well: where that finds no room, the database answers nonsense from then on. */
const CLEARING_MB = 50;

/** What is free on the disk of a folder, which may still have to be made. */
export function freeBytes(folder: string): number {
  let place = resolve(folder);
  while (!existsSync(place)) place = dirname(place);
  const { bavail, bsize } = statfsSync(place);
  return bavail * bsize;
}

/** What its owner has to know where the disk of a data folder is too full to work on. */
export function lackOfRoom(folder: string): string | undefined {
  if (freeBytes(folder) >= NEEDED_MB * 2 ** 20) return undefined;
  return `The disk is full. ${resolve(folder)} needs ${NEEDED_MB} MB of free space.`;
}

/** Refuses work that the disk has no room for: devices keep what they couldn't send, and try again. */
export async function refuseWithoutRoom(
  folder: string,
  clearLog: () => Promise<unknown>,
): Promise<void> {
  if (!lackOfRoom(folder)) return;
  // It may be the database's own log that fills the disk.
  if (freeBytes(folder) >= CLEARING_MB * 2 ** 20) await clearLog();
  const lack = lackOfRoom(folder);
  if (!lack) return;
  console.error(lack);
  // No `code` or `error`: a device would take it for the end of its session.
  throw new Refusal(503, { message: 'The disk is full.' });
}
