import { IDBFactory, IDBTransaction } from 'fake-indexeddb';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

type Storage = typeof import('./storage');

/** Opens the app's page anew: what memory held is gone, what the device holds is there. */
async function openPage(): Promise<Storage> {
  vi.resetModules();
  const storage = await import('./storage');
  storage.storageHooks.full = vi.fn();
  storage.storageHooks.takenOver = vi.fn();
  await storage.openStorage();
  return storage;
}

/** The device takes nothing more: every transaction fails when it is committed. */
function fillDevice() {
  return vi.spyOn(IDBTransaction.prototype, 'commit').mockImplementation(function (this: unknown) {
    (this as IDBTransaction).abort();
  });
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

test('what was written is there after a reload', async () => {
  const before = await openPage();
  before.writeText('text', 'one');
  before.writeText('gone', 'x');
  before.writePages('list', ['[1,2]', '[3]', '[3]']);
  before.writePages('empty', []);
  before.writeText('list, then text', 'x');
  before.writePages('text, then list', ['[1]']);
  expect(await before.writesSettled()).toBe(true);
  before.removeKey('gone');
  before.writePages('list', ['[0]', '[1,2]', '[3]']);
  before.writePages('list, then text', ['[1]']);
  before.writeText('list, then text', 'last');
  before.writeText('text, then list', 'x');
  before.writePages('text, then list', ['[2]']);
  expect(await before.writesSettled()).toBe(true);

  const after = await openPage();
  expect(after.storedKeys().sort()).toEqual(
    ['empty', 'list', 'list, then text', 'text', 'text, then list'].sort(),
  );
  expect(after.readPages('list')).toEqual(['[0]', '[1,2]', '[3]']);
  expect(after.readText('list')).toBe('[0,1,2,3]');
  expect(after.readText('empty')).toBe('[]');
  expect(after.readText('list, then text')).toBe('last');
  expect(after.readPages('text, then list')).toEqual(['[2]']);
  expect(after.readText('gone')).toBeNull();
});

test('a write behind a very large one is not lost', async () => {
  const before = await openPage();
  before.writeText('large', 'x'.repeat(5_000_000));
  await Promise.resolve();
  before.writeText('small', 'y');
  await before.writesSettled();
  expect((await openPage()).readText('small')).toBe('y');
});

test('a full device takes all writes of a turn or none, and gets them with a later one', async () => {
  const page = await openPage();
  page.writePages('list', ['[1]']);
  await page.writesSettled();

  const commit = fillDevice();
  const whenFull = vi.fn();
  page.writePages('list', ['[1]', '[2]']);
  page.writeText('outbox', '2');
  page.writeText('message', 'hi', whenFull);
  expect(await page.writesSettled()).toBe(false);
  expect(page.readText('list')).toBe('[1,2]');
  expect(page.storageHooks.full).toHaveBeenCalledTimes(1);
  expect(whenFull).toHaveBeenCalledTimes(1);
  const meanwhile = await openPage();
  expect([meanwhile.readText('list'), meanwhile.readText('outbox')]).toEqual(['[1]', null]);

  meanwhile.writePages('list', ['[1]', '[3]']);
  expect(await meanwhile.writesSettled()).toBe(false);
  commit.mockRestore();
  meanwhile.writeText('other', 'x');
  expect(await meanwhile.writesSettled()).toBe(true);
  expect((await openPage()).readText('list')).toBe('[1,3]');
});

test('failed writes are tried again by themselves, and told only once', async () => {
  const page = await openPage();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const commit = fillDevice();
  page.writePages('list', ['[1]']);
  await page.writesSettled();
  vi.advanceTimersByTime(30_000);
  expect(await page.writesSettled()).toBe(false);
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

  older.writePages('a', ['[1]']);
  await older.writesSettled();
  expect(older.storageHooks.full).not.toHaveBeenCalled();
  newer.writeText('b', 'newer');
  await newer.writesSettled();
  const next = await openPage();
  expect([next.readText('a'), next.readText('b')]).toEqual(['older', 'newer']);
});

test('of pages opened at the same moment one writes', async () => {
  const pages: Storage[] = [];
  for (let at = 0; at < 3; at++) {
    vi.resetModules();
    const storage = await import('./storage');
    pages.push(storage);
    storage.storageHooks.takenOver = vi.fn();
  }
  await Promise.all(pages.map((page) => page.openStorage()));
  await vi.waitFor(() => {
    const stopped = pages.filter(
      (page) => vi.mocked(page.storageHooks.takenOver).mock.calls.length,
    );
    expect(stopped).toHaveLength(2);
  });
});

test('without working storage the app runs from memory and says that nothing is stored', async () => {
  vi.stubGlobal('indexedDB', {
    open() {
      throw new DOMException('denied', 'SecurityError');
    },
  });
  const page = await openPage();
  page.writePages('list', ['[1]']);
  expect(page.readText('list')).toBe('[1]');
  expect(await page.writesSettled()).toBe(false);
  expect(page.storageHooks.full).toHaveBeenCalledTimes(1);
});
