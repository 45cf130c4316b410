import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { beforeEach, expect, test, vi } from 'vitest';
import type { StoredRecord } from '#core/types';

/** Opens the app's page anew: what memory held is gone, what the device holds is there. */
async function openPage() {
  vi.resetModules();
  const storage = await import('./storage');
  const { heldList } = await import('./held-lists');
  await storage.openStorage();
  return { ...storage, heldList };
}

beforeEach(() => {
  vi.stubGlobal('indexedDB', new IDBFactory());
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

function customers(count: number): StoredRecord[] {
  return Array.from({ length: count }, (_, at) => ({ id: `c${at}` }));
}

test('a long list comes back in its order after random changes, and a change writes one page', async () => {
  let seed = 7;
  const random = (below: number) => (seed = (seed * 16_807) % 2_147_483_647) % below;
  let expected = customers(1000);
  let page = await openPage();
  page.heldList('vlm_cust').replace(expected);
  for (let round = 0; round < 300; round++) {
    const list = page.heldList('vlm_cust');
    const record = { id: `c${random(1500)}`, name: `round ${round}` };
    const place = expected.findIndex(({ id }) => id === record.id);
    if (round % 3 === 0) {
      list.remove(record.id);
      expected = expected.filter(({ id }) => id !== record.id);
    } else {
      list.put(record);
      expected = place < 0 ? [...expected, record] : expected.with(place, record);
    }
    if (round % 50 === 0) {
      expected = [...expected.slice(0, 500 + random(400)), { id: `more ${round}` }];
      list.replace(expected);
    }
    expect(list.find(record.id)).toEqual(expected.find(({ id }) => id === record.id));
    if (round % 40 !== 0) continue;
    await page.writesSettled();
    page = await openPage();
    await page.heldList('vlm_cust').read();
    expect(page.heldList('vlm_cust').records).toEqual(expected);
  }

  await page.writesSettled();
  const before = new Map(await page.readRows('vlm_cust'));
  page.heldList('vlm_cust').put({ ...expected[200]!, phone: '1' } as StoredRecord);
  await page.writesSettled();
  const after = await page.readRows('vlm_cust');
  expect(after.filter(([row, text]) => before.get(row) !== text)).toHaveLength(1);
});

test('a list of the first versions is taken over, and what can’t be read is kept aside', async () => {
  const page = await openPage();
  page.writeText('vlm_cust', '[{"id":"a","name":"Zoë’s"},{"id":7}]');
  page.writeText('vlm_jobs', '[{"id":"a"');
  page.writeText('vlm_settings', '{"name":"Jo"}');
  const [custs, jobs, settings] = ['vlm_cust', 'vlm_jobs', 'vlm_settings'].map(page.heldList);
  expect(await custs!.read()).toBe(true);
  expect(await jobs!.read()).toBe(false);
  expect(await settings!.read()).toBe(true);
  expect(custs!.records).toEqual([{ id: 'a', name: 'Zoë’s' }, { id: 7 }]);
  expect(custs!.find('7')).toEqual({ id: 7 });
  expect(jobs!.records).toEqual([]);
  expect(page.storedKeys().sort()).toEqual(['vlm_jobs_unreadable', 'vlm_settings']);
});

test.each<[string, object[]]>([
  ['', []],
  ['null', []],
  ['[{"id":"b"', []],
  ['[{"id":"b"},null]', [{ id: 'b' }]],
])('a page that reads %j is brought again, once', async (text, rest) => {
  let page = await openPage();
  page.writeRow('vlm_cust', 0, () => text);
  page.writeRow('vlm_cust', 1, () => '[{"id":"a"}]');
  await page.writesSettled();
  page = await openPage();
  const list = page.heldList('vlm_cust');
  expect(await list.read()).toBe(false);
  expect(list.records).toEqual([...rest, { id: 'a' }]);

  list.put({ id: 'a', name: 'Ann' } as StoredRecord);
  await page.writesSettled();
  page = await openPage();
  expect(await page.heldList('vlm_cust').read()).toBe(true);
  expect(page.heldList('vlm_cust').records).toEqual([...rest, { id: 'a', name: 'Ann' }]);
});
