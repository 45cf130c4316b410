import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';

const OWNER = '11111111-1111-4111-8111-111111111111';

/** Opens the app's page anew: what memory held is gone, what the device holds is there. */
async function openPage() {
  vi.resetModules();
  const storage = await import('./storage');
  const outbox = await import('./outbox');
  const deletes = await import('./known-deletes');
  const { heldList } = await import('./held-lists');
  await storage.openStorage();
  return { ...storage, ...outbox, ...deletes, heldList };
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

test('a damaged entry of the outbox holds up nothing, and its record goes up all the same', async () => {
  let page = await openPage();
  page.heldList('vlm_odometer').put({ id: 'v1:2026 02' });
  page._enqueue(OWNER, { type: 'odometer', recordId: 'v1:2026 02', op: 'upsert', ts: 1 });
  page._enqueue(OWNER, { type: 'jobs', recordId: 'j1', op: 'delete', ts: 2 });
  page.writeRow('quorvel_outbox', `${OWNER} odometer v1:2026 02`, () => '{"owner":"11');
  page.writeRow('vlm_jobs', 0, () => '{"id":"no list"}');
  page.writeRow('vlm_jobs', 1, () => '[{"id":"j2"}]');
  await page.writesSettled();

  page = await openPage();
  expect(await page.readOutbox()).toBe(false);
  expect(await page.heldList('vlm_jobs').read()).toBe(false);
  expect(page.heldList('vlm_jobs').records).toEqual([{ id: 'j2' }]);
  await page.heldList('vlm_odometer').read();
  expect(page.rowsFor(OWNER, page._outbox(OWNER))).toMatchObject([
    { record_id: 'j1', deleted: true, payload: { _u: 2 } },
    { record_id: 'v1:2026 02', deleted: false },
  ]);

  // Once the list has been written again, no later start has to bring the whole business anew.
  page.heldList('vlm_jobs').put({ id: 'j3' });
  await page.writesSettled();
  page = await openPage();
  expect(await page.heldList('vlm_jobs').read()).toBe(true);
});

test('a delete by a clock that is ahead is known until this one has come as far', async () => {
  const now = Date.now();
  let page = await openPage();
  page.noteDelete('cust', 'ahead', now + 3_600_000);
  page.noteDelete('cust', 'past', now - 1);
  await page.writesSettled();
  page = await openPage();
  await page.readDeletes();
  expect(page.knownDelete('cust', 'ahead')).toBe(now + 3_600_000);
  expect(page.knownDelete('cust', 'past')).toBe(0);
  page.forgetDeletes();
  await page.writesSettled();
  expect(await page.readRows('quorvel_deletes_ahead')).toEqual([]);
});
