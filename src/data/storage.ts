/**
 * Device storage: the usual synchronous reads and writes by key. Behind it is IndexedDB: all of it
 * is read into memory once before the app starts, and all writes of one turn go out in one
 * transaction. A record list is held as pages (each a JSON array of records), so that saving one
 * changed record writes one page and not the whole list.
 */

const DATABASE = 'kestravon';
const STORE = 'values';
const RETRY_MS = 30_000;
/** In characters. Later writes wait for a transaction beyond it instead of carrying it again. */
const LARGE_TRANSACTION = 4_000_000;

/** The pages in order, each by the number of the row that holds it. */
type PagedList = ReadonlyMap<number, string>;

interface Write {
  /** A text, a list's row numbers in order, or null for a row that goes. */
  value: string | readonly number[] | null;
  whenFull?: (() => void) | undefined;
}

const values = new Map<string, string>();
const lists = new Map<string, PagedList>();

/**
 * What the device may not hold yet: texts and lists by key, pages by row number. Every transaction
 * carries all of it: whichever succeeds leaves the device as memory was at that moment, whatever
 * became of those before it.
 */
const unsettled = new Map<string | number, Write>();

let database: IDBDatabase | null = null;
let takenOver = false;
let nextRow = 1;
let sendWaits = false;
let largeUnderWay = false;
let lastTransaction: Promise<void> = Promise.resolve();
let retryTimer: ReturnType<typeof setTimeout> | undefined;

/** Calls that go up: filled in src/app. */
export const storageHooks = {
  /** Records could not be stored; they stay in memory until a later write succeeds. */
  full: (): void => {},
  /** Another page has opened the same storage: this one writes nothing any more. */
  takenOver: (): void => {},
};

/**
 * Reads everything that the device holds. Nothing else here may be called before it is done.
 * Where the device's storage doesn't work, the app runs from memory alone.
 */
export async function openStorage(): Promise<void> {
  try {
    const opened = await connect();
    opened.addEventListener('versionchange', () => giveWay(opened));
    opened.addEventListener('close', () => (database = null));
    await readEverything(opened);
    if (!takenOver) database = opened;
  } catch (failure) {
    console.warn('[STORAGE] not available, working from memory', failure);
  }
}

/**
 * Opens the database under a new version. Every older page has to close it first, so that only the
 * newest one ever writes: two of them would tear each other's lists apart.
 */
function connect(version?: number): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, version);
    let ours = false;
    request.addEventListener('upgradeneeded', () => {
      ours = true;
      if (!request.result.objectStoreNames.contains(STORE)) request.result.createObjectStore(STORE);
    });
    request.addEventListener('success', () => {
      const opened = request.result;
      if (ours) {
        resolve(opened);
      } else {
        opened.close();
        resolve(connect(opened.version + 1));
      }
    });
    request.addEventListener('error', () => {
      // Somebody else was quicker: look again.
      if (request.error?.name === 'VersionError') resolve(connect());
      else reject(request.error);
    });
  });
}

function giveWay(opened: IDBDatabase): void {
  largeUnderWay = false;
  send();
  takenOver = true;
  database = null;
  opened.close();
  storageHooks.takenOver();
}

async function readEverything(opened: IDBDatabase): Promise<void> {
  const store = opened.transaction(STORE).objectStore(STORE);
  const [keys, contents] = await Promise.all([
    answer(store.getAllKeys()),
    answer<(string | number[])[]>(store.getAll()),
  ]);
  const pages = new Map<number, string>();
  // Numbers sort before texts, so every page is known before the first list asks for it.
  for (const [at, content] of contents.entries()) {
    const key = keys[at] as string | number;
    if (typeof key === 'number') {
      pages.set(key, String(content));
      nextRow = key + 1;
    } else if (typeof content === 'string') {
      values.set(key, content);
    } else {
      lists.set(key, new Map(content.map((row) => [row, pages.get(row) ?? ''])));
    }
  }
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}

/** The text stored under a key (a record list as one JSON text), or null. */
export function readText(key: string): string | null {
  const list = lists.get(key);
  if (list) return `[${Array.from(list.values(), (page) => page.slice(1, -1)).join(',')}]`;
  return values.get(key) ?? null;
}

/** `whenFull` runs when this very write can't be stored; without it that passes in silence. */
export function writeText(key: string, text: string, whenFull?: () => void): void {
  dropPages(key);
  values.set(key, text);
  write(key, text, whenFull);
}

export function removeKey(key: string): void {
  if (!values.has(key) && !lists.has(key)) return;
  dropPages(key);
  values.delete(key);
  write(key, null);
}

export function storedKeys(): string[] {
  return [...values.keys(), ...lists.keys()];
}

/** The pages of a record list in order; null when the key is missing or was written as text. */
export function readPages(key: string): readonly string[] | null {
  const list = lists.get(key);
  return list ? [...list.values()] : null;
}

/** The same pages, those written last first. */
export function newestPages(key: string): readonly string[] | null {
  const list = lists.get(key);
  return list ? [...list].sort(([a], [b]) => b - a).map(([, page]) => page) : null;
}

/** Stores a record list. A page that was there before keeps its row and isn't written again. */
export function writePages(key: string, pages: readonly string[]): void {
  const before: PagedList = lists.get(key) ?? new Map();
  const rowOf = new Map(Array.from(before, ([row, page]) => [page, row]));
  const after = new Map<number, string>();
  for (const page of pages) {
    const row = rowOf.get(page) ?? nextRow++;
    after.set(row, before.get(row) ?? compact(page));
    // Taken out once found: a second page of the same text needs a row of its own.
    if (!rowOf.delete(page)) write(row, after.get(row) ?? page, storageHooks.full);
  }
  for (const row of before.keys()) if (!after.has(row)) write(row, null);
  const order = [...after.keys()];
  if (!lists.has(key) || String(order) !== String([...before.keys()])) {
    write(key, order, storageHooks.full);
  }
  values.delete(key);
  lists.set(key, after);
}

const encoder = new TextEncoder();
const decoder = new TextDecoder();
/** Room for a usual page: one that is larger, with photos in it, stays as it is. */
const bytes = new Uint8Array(1_000_000);

/**
 * The same text, in one byte a character where it is plain ASCII: engines leave a text at two bytes
 * when the character that needed them has been replaced.
 */
function compact(text: string): string {
  const { read, written } = encoder.encodeInto(text, bytes);
  return read === text.length ? decoder.decode(bytes.subarray(0, written)) : text;
}

function dropPages(key: string): void {
  for (const row of lists.get(key)?.keys() ?? []) write(row, null);
  lists.delete(key);
}

/** Settles when everything written so far has reached the device (true) or has failed to. */
export async function writesSettled(): Promise<boolean> {
  if (sendWaits) send();
  let seen;
  do {
    seen = lastTransaction;
    await seen;
  } while (seen !== lastTransaction);
  return unsettled.size === 0;
}

/**
 * Notes a row for the transaction that ends this turn. It must start in the turn itself: what a
 * timer would still have to send is lost when the page closes right after a save.
 */
function write(row: string | number, value: Write['value'], whenFull?: () => void): void {
  if (takenOver) return;
  unsettled.set(row, { value, whenFull });
  if (sendWaits) return;
  sendWaits = true;
  queueMicrotask(send);
}

function send(): void {
  if (largeUnderWay || !unsettled.size) return;
  sendWaits = false;
  clearTimeout(retryTimer);
  const sent = new Map(unsettled);
  lastTransaction = store(sent)
    .catch(() => false)
    .then((stored) => {
      largeUnderWay = false;
      if (stored) settle(sent);
      else keepForLater(sent);
      if (sendWaits) send();
    });
}

/** Answers whether the device took all of it; it never takes a part. */
async function store(writes: ReadonlyMap<string | number, Write>): Promise<boolean> {
  // What hasn't gone up yet exists nowhere else: a power cut must not find it on its way to the disk.
  const transaction = database?.transaction(STORE, 'readwrite', { durability: 'strict' });
  if (!transaction) return false;
  const stored = new Promise<boolean>((resolve) => {
    transaction.addEventListener('complete', () => resolve(true));
    transaction.addEventListener('abort', () => resolve(false));
  });
  try {
    const rows = transaction.objectStore(STORE);
    let size = 0;
    for (const [row, { value }] of writes) {
      if (value === null) rows.delete(row);
      else rows.put(value, row);
      size += value?.length ?? 0;
    }
    // Without it the rows are lost if the page closes before the last of them is answered.
    transaction.commit();
    largeUnderWay = size > LARGE_TRANSACTION;
  } catch {
    transaction.abort();
  }
  return stored;
}

function settle(sent: ReadonlyMap<string | number, Write>): void {
  for (const [row, write] of sent) {
    if (unsettled.get(row) === write) unsettled.delete(row);
  }
}

/** What could not be stored goes out again with the next write, or by itself after a while. */
function keepForLater(sent: ReadonlyMap<string | number, Write>): void {
  const notices = new Set<Write['whenFull']>();
  for (const write of sent.values()) {
    notices.add(write.whenFull);
    // Told once: a retry that fails as well is no news.
    write.whenFull = undefined;
  }
  for (const notice of notices) notice?.();
  if (database) retryTimer = setTimeout(send, RETRY_MS);
}
