import { beforeEach, describe, expect, test, vi } from 'vitest';
import { lists, readLists } from './lists';
import { setDemoMode } from './mode';
import { setSession } from './session';
import { readPages, readText, removeKey, storedKeys, writeText } from './storage';
import {
  _mergeById,
  K,
  load,
  save,
  storedRecords,
  storeList,
  timeOfDelete,
  wipeNonKAccountKeys,
} from './store';
import { sbSync } from './sync';

vi.mock('./sync', () => ({ sbSync: vi.fn() }));

const NOW = 1_770_000_000_000;

interface Thing {
  id?: string | number;
  name?: string;
  status?: string;
  _u?: number;
  _by?: string;
  _unpaid?: number;
}

/** The ids that the last save handed to sync; undefined asks for every record of the list. */
function queued(): readonly string[] | undefined {
  return vi.mocked(sbSync).mock.lastCall?.[2];
}

function customers(count: number): Thing[] {
  return Array.from({ length: count }, (_, at) => ({
    id: `c_${NOW + at * 977}`,
    name: 'Zoë O’Hara',
  }));
}

/** The pages that a change wrote anew. */
function rewritten(change: () => void): number {
  const before = new Set(readPages(K.cust));
  change();
  return readPages(K.cust)!.filter((page) => !before.has(page)).length;
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.mocked(sbSync).mockClear();
  for (const key of storedKeys()) removeKey(key);
  setDemoMode(false);
  setSession({ access_token: 'token', user: { id: 'me' } });
});

describe('save', () => {
  const stored: Thing[] = [
    { id: 'a', name: 'Ann', _u: 1, _by: 'ann' },
    { id: 'b', name: 'Bob', _u: 2 },
    { id: 3, name: 'Cy' },
  ];
  const [a, b, c] = stored as [Thing, Thing, Thing];
  const stamp = { _u: NOW, _by: 'me' };

  test.each<[string, Thing[], readonly string[] | undefined, Thing[]]>([
    ['nothing changed', stored, [], stored],
    [
      'a changed field',
      [a, { ...b, name: 'Rob' }, c],
      ['b'],
      [a, { ...b, name: 'Rob', ...stamp }, c],
    ],
    ['a new record', [...stored, { id: 'd' }], ['d'], [...stored, { id: 'd', ...stamp }]],
    ['a removed record', [a, c], [], [a, c]],
    ['another order', [c, b, a], [], [c, b, a]],
    ['another time alone', [{ ...a, _u: 99 }, b, c], [], stored],
    [
      'a record without an id',
      [{ ...a, name: 'X' }, { id: '' }],
      undefined,
      [{ ...a, name: 'X' }, { id: '' }],
    ],
    ['nothing left', [], [], []],
  ])('with %s', (_, list, ids, result) => {
    storeList(K.cust, stored);
    const saved = structuredClone(list);
    save(K.cust, saved);
    expect(queued()).toEqual(ids);
    expect(saved).toEqual(result);
    expect(load(K.cust)).toEqual(result);
  });

  test('stamps without a person when nobody is signed in', () => {
    setSession(null);
    save(K.cust, [{ id: 'a' }]);
    expect(load(K.cust)).toEqual([{ id: 'a', _u: NOW }]);
  });

  test('dates every change after the version that it changes, even one of a faster clock', () => {
    storeList(K.jobs, [{ id: 'a', status: 'paid', _u: NOW + 9000 }]);
    save(K.jobs, [{ id: 'a', status: 'done' }]);
    const time = NOW + 9001;
    expect(load(K.jobs)).toEqual([{ id: 'a', status: 'done', _u: time, _by: 'me', _unpaid: time }]);
    save(K.jobs, []);
    expect(timeOfDelete(['a', 'b'])).toBe(time + 1);
    expect(timeOfDelete(['b'])).toBe(NOW);
  });

  test('of a long list writes only what lies about the change', () => {
    const list = customers(2000);
    storeList(K.cust, list);
    const change = (edit: (list: Thing[]) => void) =>
      rewritten(() => {
        edit(list);
        save(K.cust, list);
      });
    expect(change(() => (list[1234]!.name = 'Changed'))).toBe(1);
    expect(queued()).toEqual([list[1234]!.id]);
    expect(change(() => list.unshift({ id: 'c_new' }))).toBeLessThan(4);
    expect(change(() => list.splice(700, 1))).toBeLessThan(4);
    expect(load(K.cust)).toEqual(list);
  });

  test('in the demo writes the twin and queues nothing', () => {
    save(K.cust, [{ id: 'real' }]);
    vi.mocked(sbSync).mockClear();
    setDemoMode(true);
    save(K.cust, [{ id: 'demo' }]);
    expect(load(K.cust)).toMatchObject([{ id: 'demo' }]);
    expect(sbSync).not.toHaveBeenCalled();
    setDemoMode(false);
    expect(load(K.cust)).toMatchObject([{ id: 'real' }]);
  });

  test('over text that can’t be read keeps it aside, until the business leaves the device', () => {
    writeText(K.cust, '[{"id":"a"');
    expect(load(K.cust)).toEqual([]);
    save(K.cust, [{ id: 'b' }]);
    expect(queued()).toBeUndefined();
    expect(load(K.cust)).toEqual([{ id: 'b' }]);
    expect(readText(`${K.cust}_unreadable`)).toBe('[{"id":"a"');
    wipeNonKAccountKeys();
    expect(storedKeys()).toEqual([K.cust]);
  });

  test('takes over a list that was written as text', () => {
    writeText(K.cust, JSON.stringify([{ id: 'a', name: 'Zoë’s', _u: 5 }, { id: 'b' }]));
    save(K.cust, [
      { id: 'a', name: 'Zoë’s' },
      { id: 'b', name: 'new' },
    ]);
    expect(queued()).toEqual(['b']);
    expect(load(K.cust)).toMatchObject([{ id: 'a', name: 'Zoë’s', _u: 5 }, { id: 'b' }]);
  });
});

test('stored records are found one by one and many at once, whatever their ids look like', () => {
  const odd = ['v1:2026-08-11', 'Zoë’s "home"\\', '7'].map((id) => ({ id, name: id }));
  const list = [...customers(200), ...odd, ...customers(400).slice(200)];
  for (const store of [storeList, (key: string) => writeText(key, JSON.stringify(list))]) {
    store(K.cust, list);
    for (const record of odd) {
      expect([...storedRecords(K.cust, [record.id, 'c_none'])]).toEqual([[record.id, record]]);
    }
    expect(
      storedRecords(
        K.cust,
        list.map((record) => String(record.id)),
      ).size,
    ).toBe(403);
  }
});

test('lists in memory are lists, whatever is stored', () => {
  for (const key of Object.values(K)) storeList(key, [{ id: key }]);
  writeText(K.jobs, '{"a":1}');
  writeText(K.docs, 'null');
  readLists();
  expect(lists).toMatchObject({
    jobs: [],
    docs: [],
    custs: [{ id: K.cust }],
    timeEntries: [{ id: K.times }],
    sentLog: [{ id: K.sent }],
  });
});

describe('a merge keeps', () => {
  test.each<[string, Thing, Thing, 'local' | 'cloud']>([
    ['the later change', { _u: 2 }, { _u: 1 }, 'local'],
    ['the later change from elsewhere', { _u: 1 }, { _u: 2 }, 'cloud'],
    ['the backend’s of two from one moment', { _u: 1 }, { _u: 1 }, 'cloud'],
    ['the backend’s where the device knows no time', {}, {}, 'cloud'],
    ['the device’s where the backend knows no time', { _u: 1 }, {}, 'local'],
    ['a payment that the device knows of', { status: 'paid', _u: 1 }, { _u: 2 }, 'local'],
    ['a payment that the backend knows of', { _u: 2 }, { status: 'paid', _u: 1 }, 'cloud'],
    ['what was opened again here', { _u: 3, _unpaid: 2 }, { status: 'paid', _u: 1 }, 'local'],
    ['what was opened again elsewhere', { status: 'paid', _u: 1 }, { _u: 3, _unpaid: 2 }, 'cloud'],
    ['a payment after that', { status: 'paid', _u: 3 }, { _u: 4, _unpaid: 2 }, 'local'],
  ])('%s', (_, local, cloud, kept) => {
    const sides = { local: { id: 'a', ...local }, cloud: { id: 'a', ...cloud } };
    expect(_mergeById([sides.local], [sides.cloud])[0]).toBe(sides[kept]);
  });

  test('the device’s order, new records last and none without an id', () => {
    const merged = _mergeById<Thing>(
      [{ id: 'b' }, { name: 'x' }, { id: 'a' }, { id: 'b', name: 'again' }],
      [{ id: 'd' }, { id: '' }, { id: 'a' }, { id: 'c' }],
    );
    expect(merged.map((record) => record.id)).toEqual(['b', 'a', 'd', 'c']);
    expect(merged[0]).toEqual({ id: 'b', name: 'again' });
  });
});
