/**
 * What a page leaves to the next one as it goes: the browser may drop what it was still storing. It lies
 * beside the database, where there's room for a few megabytes. More than that is lost.
 */

const PLACE = 'kestravon-left';

export interface Left<Key> {
  /** The latest transaction by then: it counts until the device takes another. */
  taken: number;
  writes: [key: Key, text: string | null][];
}

let isThere = false;

export function leave<Key>(left: Left<Key>): void {
  try {
    localStorage.setItem(PLACE, JSON.stringify(left));
    isThere = true;
  } catch (failure) {
    console.warn('[STORAGE] no room for what is still being stored', failure);
  }
}

export function readLeft<Key>(): Left<Key> | null {
  try {
    const left = JSON.parse(localStorage.getItem(PLACE) ?? 'null') as Left<Key> | null;
    isThere = left !== null;
    return left;
  } catch {
    return null;
  }
}

/** It holds the session and customers' details, which a logout takes off the device. */
export function forgetLeft(): void {
  if (isThere) localStorage.removeItem(PLACE);
  isThere = false;
}
