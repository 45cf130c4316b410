/*
 * Runs the storage module against an IndexedDB in memory and plays reloads, second tabs, full
 * devices and lost connections. The database and `beside` outlive a call of `openPage`, while the
 * module's own memory starts afresh, so whatever a new page can read came through one of the two.
 * Earlier pages aren't shut down: they keep their connection and give way when the next one opens,
 * which is also when they send and leave what is unsettled. Tests wait for `writesSettled` before
 * they judge what the device has, since writes go out only at the end of a turn.
 */
import { forceCloseDatabase, IDBFactory, IDBKeyRange, IDBTransaction } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

type Storage = typeof import('./storage');

/** Opens the app's page anew: what memory held is gone, what the device holds is there. */
async function openPage(): Promise<Storage> {
  // Without this the import would hand back the module that is already loaded, with its texts and
  // unsettled writes.
  vi.resetModules();
  const storage = await import('./storage');
  storage.storageHooks.full = vi.fn();
  storage.storageHooks.takenOver = vi.fn();
  await storage.openStorage();
  return storage;
}

/** What the browser keeps beside the database. */
const beside = new Map<string, string>();

/** The device takes nothing more: every transaction fails when it is committed. */
function fillDevice() {
  // An aborted transaction makes `store` answer false, just as a refused one would. This works
  // only because `store` calls `commit` itself, which it leaves out on WebKit.
  return vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementation(function (this: unknown) {
    (this as IDBTransaction).abort();
  });
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
  beside.clear();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => beside.get(key) ?? null,
    setItem: (key: string, text: string) => beside.set(key, text),
    removeItem: (key: string) => beside.delete(key),
  });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The spies sit on prototypes that all tests share: a device left full would fail the next test,
  // too.
  vi.restoreAllMocks();
});

test('what was written is there after a reload', async () => {
  const before = await openPage();
  before.writeText('text', 'one');
  before.writeText('gone', 'x');
  // Row 11 shows that rows are sorted as numbers; as texts, 11 would come before 2.
  for (const row of [0, 1, 2, 11]) before.writeRow('list', row, () => `page ${row}`);
  before.writeRow('other list', 'by name', () => '1');
  expect(await before.writesSettled()).toBe(true);
  before.removeKey('gone');
  before.removeRow('list', 1);
  let page = 'as it was when it was written';
  // The row's text is asked for only when the transaction is filled, so the value that `page` gets
  // on the next line is the one stored.
  before.writeRow('list', 2, () => page);
  page = 'as it is at the end of the turn';
  expect(await before.writesSettled()).toBe(true);

  const after = await openPage();
  expect(after.storedKeys()).toEqual(['text']);
  expect(after.readText('text')).toBe('one');
  expect(await after.storedGroups()).toEqual(['list', 'other list']);
  expect(await after.readRows('list')).toEqual([
    [0, 'page 0'],
    [2, page],
    [11, 'page 11'],
  ]);
});

test('what somebody waits for in the same turn is stored once', async () => {
  const page = await openPage();
  const commits = vi.spyOn(IDBTransaction.prototype, 'commit');
  page.writeText('text', 'one');
  // This sends at once, although the microtask of the write is still queued. That one then finds
  // nothing waiting and must not open a second transaction.
  expect(await page.writesSettled()).toBe(true);
  expect(commits).toHaveBeenCalledTimes(1);
});

test('the pages of older versions are taken over in their order', async () => {
  const opened = indexedDB.open('kestravon', 1);
  await new Promise((resolve) => {
    opened.onupgradeneeded = () => {
      const rows = opened.result.createObjectStore('values');
      rows.put('["b"]', 1);
      rows.put('["a"]', 2);
      rows.put([2, 1], 'list');
      rows.put('one', 'text');
    };
    opened.onsuccess = resolve;
  });
  // This connection doesn't listen for 'versionchange', so if it stayed open the page could never
  // raise the version and would wait forever.
  opened.result.close();
  // The list was stored as [2, 1]: row 0 is what lay under 2, row 1 what lay under 1.
  const pages = [
    [0, '["a"]'],
    [1, '["b"]'],
  ];
  // Also while the device can't take them.
  const commit = fillDevice();
  expect(await (await openPage()).readRows('list')).toEqual(pages);
  commit.mockRestore();
  const page = await openPage();
  expect([page.readText('text'), await page.writesSettled()]).toEqual(['one', true]);
  // Had the list's own key outlived its numbered pages, this start would take it over again and
  // put '[]' into both rows.
  const after = await openPage();
  expect(await after.readRows('list')).toEqual(pages);
  expect(after.storedKeys()).toEqual(['text']);
});

test('a write behind a very large one is not lost', async () => {
  const before = await openPage();
  before.writeText('large', 'x'.repeat(5_000_000));
  // Lets the microtask send the large text first. With 5,000,000 characters it's beyond the limit
  // of 4,000,000, so 'small' has to wait and goes out when that transaction is done;
  // `writesSettled` must wait for both.
  await Promise.resolve();
  before.writeText('small', 'y');
  await before.writesSettled();
  expect((await openPage()).readText('small')).toBe('y');
});

test('a full device takes all writes of a turn or none, and gets them with a later one', async () => {
  const page = await openPage();
  page.writeRow('list', 1, () => 'old');
  await page.writesSettled();

  const commit = fillDevice();
  // Nor is there room beside the database.
  vi.spyOn(localStorage, 'setItem').mockImplementation(() => {
    throw new DOMException('', 'QuotaExceededError');
  });
  const whenFull = vi.fn();
  page.writeRow('list', 1, () => 'new');
  page.writeRow('outbox', 'one', () => 'waits');
  page.writeText('message', 'hi', whenFull);
  expect(await page.writesSettled()).toBe(false);
  expect(await page.readRows('list')).toEqual([[1, 'new']]);
  // Both rows carry the same notice, and notices are gathered in a set, so two failed rows make
  // one call.
  expect(page.storageHooks.full).toHaveBeenCalledTimes(1);
  expect(whenFull).toHaveBeenCalledTimes(1);
  const meanwhile = await openPage();
  expect(await meanwhile.readRows('list')).toEqual([[1, 'old']]);
  expect(await meanwhile.readRows('outbox')).toEqual([]);

  meanwhile.writeRow('list', 1, () => 'newer');
  expect(await meanwhile.writesSettled()).toBe(false);
  commit.mockRestore();
  // Each transaction carries all that is unsettled, so writing another text is enough to bring
  // 'newer' to the device.
  meanwhile.writeText('other', 'x');
  expect(await meanwhile.writesSettled()).toBe(true);
  expect(await (await openPage()).readRows('list')).toEqual([[1, 'newer']]);
});

test('what was still being stored when the page went is there at the next start', async () => {
  const before = await openPage();
  before.writeText('gone', 'x');
  before.writeRow('list', 1, () => 'old');
  await before.writesSettled();
  const commit = fillDevice();
  before.removeKey('gone');
  before.writeText('text', 'one');
  before.writeRow('list', 1, () => 'new');
  before.leaveUnsettled();
  await before.writesSettled();

  // Covers the three kinds of write that can be left: a removed key, a text and a row that
  // replaces a stored one.
  const stands = async (page: Storage) => {
    expect(page.storedKeys()).toEqual(['text']);
    expect(await page.readRows('list')).toEqual([[1, 'new']]);
  };
  // The page that takes it in may end before the device has it.
  const brief = await openPage();
  await stands(brief);
  await brief.writesSettled();
  commit.mockRestore();
  const after = await openPage();
  await stands(after);
  expect(await after.writesSettled()).toBe(true);
  // The note goes once everything in it is confirmed, so the page opened next can have this from
  // the database alone.
  expect(beside.size).toBe(0);
  await stands(await openPage());
});

test('a session that a page left is gone after a logout', async () => {
  const page = await openPage();
  const commit = fillDevice();
  page.writeText('session', 'secret');
  page.leaveUnsettled();
  const next = await openPage();
  expect(next.readText('session')).toBe('secret');
  await next.writesSettled();
  commit.mockRestore();
  next.removeKey('session');
  await next.writesSettled();
  // The next start would pass over the note because of its lower number, but the session's text
  // would still lie there to be read.
  expect(beside.size).toBe(0);
});

test('what a page left never comes back over what was stored later', async () => {
  const page = await openPage();
  page.writeText('a', 'left');
  page.leaveUnsettled();
  await page.writesSettled();
  // Somebody went back to the page, and then it crashed.
  page.writeText('a', 'later');
  await page.writesSettled();
  // The note was made at number 1,000,000, and 'left' and 'later' went out as 1,000,001 and
  // 1,000,002. The first success already removes the note, and if it had stayed, its lower number
  // would rule it out.
  expect((await openPage()).readText('a')).toBe('later');
});

test('failed writes are tried again by themselves, and told only once', async () => {
  const page = await openPage();
  // Only the timer for the retry is moved by hand. It has to be faked before the write fails, as
  // `keepForLater` sets it then.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const commit = fillDevice();
  page.writeRow('list', 1, () => 'x');
  await page.writesSettled();
  vi.advanceTimersByTime(30_000);
  expect(await page.writesSettled()).toBe(false);
  // The first failure clears the write's `whenFull`, so the retry has nobody to tell.
  expect(page.storageHooks.full).toHaveBeenCalledTimes(1);

  commit.mockRestore();
  vi.advanceTimersByTime(30_000);
  expect(await page.writesSettled()).toBe(true);
});

test('a text that nobody asked about fails in silence', async () => {
  const page = await openPage();
  fillDevice();
  page.writeText('cursor', '1');
  expect(await page.writesSettled()).toBe(false);
  expect(page.storageHooks.full).not.toHaveBeenCalled();
});

test('of two pages the newer one writes', async () => {
  const older = await openPage();
  older.writeText('a', 'older');
  const newer = await openPage();
  expect(newer.readText('a')).toBe('older');
  expect(older.storageHooks.takenOver).toHaveBeenCalledTimes(1);

  older.writeRow('a', 1, () => 'x');
  // A page that was taken over drops the write before it is noted. Nothing is sent, so nothing
  // fails and no notice comes.
  await older.writesSettled();
  expect(older.storageHooks.full).not.toHaveBeenCalled();
  newer.writeText('b', 'newer');
  await newer.writesSettled();
  const next = await openPage();
  expect([next.readText('a'), next.readText('b')]).toEqual(['older', 'newer']);
});

test('the newer page has what a full device didn’t take from the older one', async () => {
  const older = await openPage();
  const commit = fillDevice();
  older.writeText('a', 'nowhere else');
  await older.writesSettled();
  const newer = await openPage();
  // The device refused the text again when the older page gave way, so it can only have come
  // through the note left beside the database.
  expect(newer.readText('a')).toBe('nowhere else');
  newer.writeText('a', 'later');
  // It's no longer the older one's to leave.
  older.leaveUnsettled();
  commit.mockRestore();
  await newer.writesSettled();
  expect((await openPage()).readText('a')).toBe('later');
});

test('a page whose database the browser closes goes on, unless a newer one writes', async () => {
  const opening = vi.spyOn(IDBFactory.prototype, 'open');
  // Closes the connection of the latest `open` as a browser would, with a 'close' event, on which
  // the page tries to open the same version again.
  const closeLast = () => forceCloseDatabase(opening.mock.results.at(-1)?.value.result);
  const page = await openPage();
  closeLast();
  page.writeText('a', 'after the loss');
  // Until the page has its connection back a write fails and this answers false, so it's asked
  // again until the resend has gone through.
  await expect.poll(() => page.writesSettled()).toBe(true);

  closeLast();
  const newer = await openPage();
  expect(newer.readText('a')).toBe('after the loss');
  newer.writeText('a', 'newer');
  await newer.writesSettled();
  // The page may learn it in two ways: its reopening fails with a VersionError, or it succeeds in
  // time and is then asked to give way. Both must end in one call.
  await expect.poll(() => page.storageHooks.takenOver).toHaveBeenCalledTimes(1);
  page.writeText('a', 'late');
  page.leaveUnsettled();
  expect((await openPage()).readText('a')).toBe('newer');
});

test('a page that can’t open the database again leaves what it holds, unless a newer one has written', async () => {
  const opening = vi.spyOn(IDBFactory.prototype, 'open');
  const loseDatabase = async () => {
    const opened = opening.mock.results.at(-1)?.value.result;
    const refused = Object.assign(new EventTarget(), { error: new DOMException('', 'Unknown') });
    opening.mockReturnValueOnce(refused as never);
    forceCloseDatabase(opened);
    // The error may be sent only after `openAgain` has made its request; before that nobody
    // listens, and the page would wait for an answer forever.
    await expect.poll(() => opening.mock.results.at(-1)?.value).toBe(refused);
    refused.dispatchEvent(new Event('error'));
  };
  const page = await openPage();
  await loseDatabase();
  page.writeText('a', 'from memory');
  page.leaveUnsettled();
  const next = await openPage();
  expect(next.readText('a')).toBe('from memory');
  await next.writesSettled();

  const commit = fillDevice();
  next.writeText('a', 'old');
  await next.writesSettled();
  commit.mockRestore();
  await loseDatabase();
  const newest = await openPage();
  newest.writeText('a', 'newest');
  await newest.writesSettled();
  // This page never heard of the newer one, so it does leave 'old', at number 2,000,002. The
  // device stands at 3,000,001 by then, and the next start throws the note away.
  next.leaveUnsettled();
  expect((await openPage()).readText('a')).toBe('newest');
});

test('of pages opened at the same moment one writes', async () => {
  const pages: Storage[] = [];
  // All modules are loaded before one of them opens, so that the three really compete for the
  // version; `openPage` would open them one after another.
  for (let at = 0; at < 3; at++) {
    vi.resetModules();
    const storage = await import('./storage');
    pages.push(storage);
    storage.storageHooks.takenOver = vi.fn();
  }
  await Promise.all(pages.map((page) => page.openStorage()));
  const stopped = () =>
    pages.filter((page) => vi.mocked(page.storageHooks.takenOver).mock.calls.length);
  await expect.poll(stopped).toHaveLength(2);
});

test('without working storage the app runs from memory and says that nothing is stored', async () => {
  vi.stubGlobal('indexedDB', {
    open() {
      throw new DOMException('denied', 'SecurityError');
    },
  });
  const page = await openPage();
  // With no database the row lives among the unsettled writes, where `readRows` finds it, and
  // every attempt to store it fails at once.
  page.writeRow('list', 1, () => 'x');
  expect(await page.readRows('list')).toEqual([[1, 'x']]);
  expect(await page.writesSettled()).toBe(false);
  expect(page.storageHooks.full).toHaveBeenCalledTimes(1);
});
