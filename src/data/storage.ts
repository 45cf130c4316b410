/**
 * Device storage on IndexedDB. Texts are all in memory and are read and written at once by key. The
 * rows of a group (the pages of a record list, the changes that wait to go up) stay on the device:
 * whoever owns a group reads it when the app starts and keeps it. All writes of one turn go out in
 * one transaction. What the device hasn't confirmed when the page goes is left to the next start.
 */
import { forgetLeft, leave, readLeft } from './left-writes';

const DATABASE = 'kestravon';
const STORE = 'values';
/** The key of the number of the latest transaction that the device has taken. */
const TAKEN = 'transactions';
/** So far apart the pages begin to count: a page's numbers lie above those of all before it. */
const PAGE_APART = 1_000_000;
const RETRY_MS = 30_000;
/** In characters. Later writes wait for a transaction beyond it instead of carrying it again. */
const LARGE_TRANSACTION = 4_000_000;

type Row = string | number;
/** Older versions had numbers for the pages of all lists. */
type Key = string | number | [group: string, row: Row];

interface Write {
  key: Key;
  /** What to store by the time that it goes out; null for a key that goes. */
  value: string | (() => string) | null;
  whenFull?: (() => void) | undefined;
}

const texts = new Map<string, string>();

/**
 * What the device may not hold yet, by key. Every transaction carries all of it: whichever succeeds
 * leaves the device as memory was at that moment, whatever became of those before it.
 */
const unsettled = new Map<string, Write>();

/** The texts of the device while the demo works on its own. */
let setAside: Map<string, string> | null = null;

let database: IDBDatabase | null = null;
/** The number of the latest transaction; 0 while the device has nothing that a change could go with. */
let taken = 0;
/** Another page writes now: what this one still remembers counts no more. */
export let takenOver = false;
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
 * Opens the device's storage and reads its texts. Nothing else here may be called before it is done.
 * Where the storage doesn't work, the app runs from memory alone.
 */
export async function openStorage(): Promise<void> {
  try {
    const opened = await connect();
    use(opened);
    const stored = await readTexts(opened);
    taken = opened.version * PAGE_APART;
    takeInLeft(stored);
  } catch (failure) {
    database = null;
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

function use(opened: IDBDatabase): void {
  opened.addEventListener('versionchange', () => giveWay(opened));
  opened.addEventListener('close', () => void openAgain(opened.version));
  database = opened;
}

function giveWay(opened: IDBDatabase): void {
  largeUnderWay = false;
  send();
  // It may not get there: the device may be full, or this page may close.
  leaveUnsettled();
  opened.close();
  stopWriting();
}

function stopWriting(): void {
  takenOver = true;
  database = null;
  storageHooks.takenOver();
}

/**
 * The browser itself has closed the database. Under the same version nobody else has written since.
 * WebKit opens it only for the next page: until then this one works from memory.
 */
async function openAgain(version: number): Promise<void> {
  database = null;
  const request = indexedDB.open(DATABASE, version);
  request.addEventListener('upgradeneeded', () => {
    // The person has cleared it.
    taken = 0;
    request.transaction?.abort();
  });
  try {
    use(await answer(request));
    send();
  } catch (failure) {
    if (request.error?.name === 'VersionError') stopWriting();
    else console.warn('[STORAGE] lost, working from memory', failure);
  }
}

/**
 * Answers the number of the latest transaction. Numbers sort before texts, and texts before the pairs
 * that rows are stored under.
 */
async function readTexts(opened: IDBDatabase): Promise<number> {
  const store = opened.transaction(STORE).objectStore(STORE);
  const upToRows = IDBKeyRange.upperBound([], true);
  const [keys, contents] = await Promise.all([
    answer(store.getAllKeys(upToRows)),
    answer<(string | number[])[]>(store.getAll(upToRows)),
  ]);
  const pages = new Map<number, string>();
  let latest = 0;
  for (const [at, content] of contents.entries()) {
    const key = keys[at] as string | number;
    if (key === TAKEN) latest = Number(content);
    else if (typeof key === 'number') pages.set(key, String(content));
    else if (typeof content === 'string') texts.set(key, content);
    else takeOverPages(key, content, pages);
  }
  return latest;
}

/** Older versions stored the pages of all lists under numbers, and each list as its pages' numbers. */
function takeOverPages(list: string, numbers: number[], pages: ReadonlyMap<number, string>): void {
  for (const [row, number] of numbers.entries()) {
    write({ key: [list, row], value: pages.get(number) ?? '[]' });
    write({ key: number, value: null });
  }
  write({ key: list, value: null });
}

/** Writes down what the device hasn't confirmed. The page calls it as it goes or is hidden. */
export function leaveUnsettled(): void {
  if (takenOver || !taken || !unsettled.size) return;
  const textsOf = ({ key, value }: Write): [Key, string | null] => [key, value && textOf(value)];
  leave({ taken, writes: Array.from(unsettled.values(), textsOf) });
}

/** Stores what the page before this one has left, unless the device has moved on since. */
function takeInLeft(stored: number): void {
  const left = readLeft<Key>();
  if (!left) return;
  if (left.taken < stored) return forgetLeft();
  for (const [key, text] of left.writes) {
    if (typeof key === 'string' && text !== null) texts.set(key, text);
    else if (typeof key === 'string') texts.delete(key);
    write({ key, value: text });
  }
}

function answer<T>(request: IDBRequest<T>): Promise<T> {
  return new Promise((resolve, reject) => {
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}

export function readText(key: string): string | null {
  return texts.get(key) ?? null;
}

/** `whenFull` runs when this very write can't be stored; without it that passes in silence. */
export function writeText(key: string, text: string, whenFull?: () => void): void {
  texts.set(key, text);
  if (!setAside) write({ key, value: text, whenFull });
}

export function removeKey(key: string): void {
  if (texts.delete(key) && !setAside) write({ key, value: null });
}

/**
 * Sets the device's texts aside until `bringTextsBack`: nothing of a business or a person can be read
 * meanwhile, and what is written is only in memory.
 */
export function setTextsAside(): void {
  setAside ??= new Map(texts);
  texts.clear();
}

export function bringTextsBack(): void {
  if (!setAside) return;
  texts.clear();
  for (const [key, text] of setAside) texts.set(key, text);
  setAside = null;
}

/** The keys of the texts. */
export function storedKeys(): string[] {
  return [...texts.keys()];
}

/** The rows of a group in the order of their names. */
export async function readRows(group: string): Promise<[row: Row, text: string][]> {
  const rows = new Map<Row, string>();
  if (database) {
    const store = database.transaction(STORE).objectStore(STORE);
    const range = IDBKeyRange.bound([group], [group, []]);
    const [keys, contents] = await Promise.all([
      answer(store.getAllKeys(range)),
      answer<string[]>(store.getAll(range)),
    ]);
    for (const [at, text] of contents.entries()) rows.set((keys[at] as [string, Row])[1], text);
  }
  for (const { key, value } of unsettled.values()) {
    if (typeof key !== 'object' || key[0] !== group) continue;
    if (value === null) rows.delete(key[1]);
    else rows.set(key[1], textOf(value));
  }
  return [...rows].sort(([a], [b]) => (a < b ? -1 : 1));
}

/** The names of all groups that the device holds rows of. */
export async function storedGroups(): Promise<string[]> {
  const groups = Array.from(unsettled.values(), ({ key }) =>
    typeof key === 'object' ? key[0] : '',
  );
  if (!database) return groups;
  const rows = database.transaction(STORE).objectStore(STORE);
  for (let next = await firstKey(rows, []); next; next = await firstKey(rows, [next[0], []])) {
    groups.push(next[0]);
  }
  return groups;
}

async function firstKey(
  rows: IDBObjectStore,
  after: IDBValidKey,
): Promise<[string, Row] | undefined> {
  return (await answer(rows.getKey(IDBKeyRange.lowerBound(after)))) as [string, Row] | undefined;
}

/** Stores what the row's text is when this turn ends, however often it's written in it. */
export function writeRow(group: string, row: Row, text: () => string): void {
  write({ key: [group, row], value: text, whenFull: storageHooks.full });
}

export function removeRow(group: string, row: Row): void {
  write({ key: [group, row], value: null });
}

/** Settles when everything written so far has reached the device (true) or has failed to. */
export async function writesSettled(): Promise<boolean> {
  sendWaiting();
  let seen;
  do {
    seen = lastTransaction;
    await seen;
  } while (seen !== lastTransaction);
  return unsettled.size === 0;
}

function nameOf(key: Key): string {
  return typeof key === 'object' ? key.join('\n') : String(key);
}

function textOf(value: string | (() => string)): string {
  return typeof value === 'string' ? value : value();
}

/**
 * Notes a write for the transaction that ends this turn. It must start in the turn itself: what a
 * timer would still have to send is lost when the page closes right after a save.
 */
function write(wanted: Write): void {
  if (takenOver) return;
  unsettled.set(nameOf(wanted.key), wanted);
  if (sendWaits) return;
  sendWaits = true;
  queueMicrotask(sendWaiting);
}

/** Somebody may have sent it before the turn was over. */
function sendWaiting(): void {
  if (sendWaits) send();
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
      sendWaiting();
    });
}

/** Answers whether the device took all of it; it never takes a part. */
async function store(writes: ReadonlyMap<string, Write>): Promise<boolean> {
  // What hasn't gone up yet exists nowhere else: a power cut must not find it on its way to the disk.
  const transaction = database?.transaction(STORE, 'readwrite', { durability: 'strict' });
  if (!transaction) return false;
  const stored = new Promise<boolean>((resolve) => {
    transaction.addEventListener('complete', () => resolve(true));
    transaction.addEventListener('abort', () => resolve(false));
  });
  try {
    const rows = transaction.objectStore(STORE);
    taken++;
    rows.put(String(taken), TAKEN);
    let size = 0;
    for (const { key, value } of writes.values()) {
      if (value === null) {
        rows.delete(key);
        continue;
      }
      const text = textOf(value);
      rows.put(text, key);
      size += text.length;
    }
    // Without it the rows are lost if the page closes before the last of them is answered. WebKit
    // then keeps the database shut for every page that follows.
    if (!isWebKit()) transaction.commit();
    largeUnderWay = size > LARGE_TRANSACTION;
  } catch {
    transaction.abort();
  }
  return stored;
}

function settle(sent: ReadonlyMap<string, Write>): void {
  for (const [name, write] of sent) {
    if (unsettled.get(name) === write) unsettled.delete(name);
  }
  // What this page has left for the next one is that one's.
  if (!unsettled.size && !takenOver) forgetLeft();
}

/** What could not be stored goes out again with the next write, or by itself after a while. */
function keepForLater(sent: ReadonlyMap<string, Write>): void {
  const notices = new Set<Write['whenFull']>();
  for (const write of sent.values()) {
    notices.add(write.whenFull);
    // Told once: a retry that fails as well is no news.
    write.whenFull = undefined;
  }
  for (const notice of notices) notice?.();
  if (database) retryTimer = setTimeout(send, RETRY_MS);
}

function isWebKit(): boolean {
  return /AppleWebKit(?!.*Chrome)/.test(globalThis.navigator?.userAgent);
}
