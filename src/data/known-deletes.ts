import { waitingDelete } from './outbox';
import { dataOwner, ownerTag } from './session';
import { readRows, removeRow, writeRow } from './storage';

/**
 * When records were deleted, as far as this device has heard: what it saves afterwards has to count as
 * later, also on a clock that is slow. A time that this clock hasn't reached stays on the device until it
 * has.
 */

const GROUP = 'quorvel_deletes_ahead';

const times = new Map<string, number>();

/** Takes in what the device holds. */
export async function readDeletes(): Promise<void> {
  times.clear();
  for (const [row, text] of await readRows(GROUP)) {
    const time = Number(text);
    if (time > Date.now()) times.set(String(row), time);
    else removeRow(GROUP, row);
  }
}

/** When a record was last deleted; 0 when this device hasn't heard of it. */
export function knownDelete(type: string, id: string): number {
  const waiting = waitingDelete(dataOwner() ?? ownerTag(), type, id);
  return Math.max(times.get(`${type} ${id}`) ?? 0, waiting?.ts ?? 0);
}

export function noteDelete(type: string, id: string, time: number): void {
  const name = `${type} ${id}`;
  times.set(name, time);
  if (time > Date.now()) writeRow(GROUP, name, () => String(time));
}

/** The next business on this device may have records with the same ids. */
export function forgetDeletes(): void {
  // What the clock has passed goes with the next start.
  for (const [name, time] of times) if (time > Date.now()) removeRow(GROUP, name);
  times.clear();
}
