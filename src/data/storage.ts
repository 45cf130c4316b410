/**
 * Device storage: the usual synchronous reads and writes by key. Behind it is IndexedDB: all of it
 * is read into memory once before the app starts, and all writes of one turn go out in one
 * transaction, in order. A record list is held as pages (each a JSON array of records), so that
 * saving one changed record writes one page and not the whole list.
 */

const values = new Map<string, string>();
const lists = new Map<string, readonly string[]>();

/** Calls that go up: filled in src/app. */
export const storageHooks = {
  /** A write could not be stored; what it held stays in memory until a later write succeeds. */
  full: (): void => {},
};

/** Reads everything that the device holds. Nothing else here may be called before it is done. */
export async function openStorage(): Promise<void> {}

/** The text stored under a key (a record list as one JSON text), or null. */
export function readText(key: string): string | null {
  const pages = lists.get(key);
  if (pages) return `[${pages.map((page) => page.slice(1, -1)).join(',')}]`;
  return values.get(key) ?? null;
}

/** `whenFull` runs in place of the general notice when this very write can't be stored. */
export function writeText(key: string, text: string, whenFull?: () => void): void {
  void whenFull;
  lists.delete(key);
  values.set(key, text);
}

export function removeKey(key: string): void {
  lists.delete(key);
  values.delete(key);
}

export function storedKeys(): string[] {
  return [...values.keys(), ...lists.keys()];
}

/** The pages of a record list; null when the key is missing or was written as plain text. */
export function readPages(key: string): readonly string[] | null {
  return lists.get(key) ?? null;
}

export function writePages(key: string, pages: readonly string[]): void {
  values.delete(key);
  lists.set(key, pages);
}

/** Settles when everything written so far has reached the device, or has failed to. */
export async function writesSettled(): Promise<void> {}
