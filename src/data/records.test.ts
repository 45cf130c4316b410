import { beforeEach, expect, test, vi } from 'vitest';
import { joined } from '#core/record-versions';
import type { Customer, OdometerReading } from '#core/types';
import { noteDelete } from './known-deletes';
import { hold, lists } from './lists';
import { setDemoMode } from './mode';
import { _enqueue, _outbox, forgetOutbox } from './outbox';
import {
  amend,
  change,
  find,
  lastRestore,
  noteRestore,
  put,
  putShared,
  receive,
  recordHooks,
  remove,
  restore,
  seed,
} from './records';
import { setSession } from './session';
import { queueChanges } from './uploads';

vi.mock('./uploads', () => ({ queueChanges: vi.fn() }));

const NOW = 1_770_000_000_000;

/** What has been handed to sync since the last look. */
function queued(): string[] {
  const calls = vi.mocked(queueChanges).mock.calls.flatMap(([entries]) => entries);
  vi.mocked(queueChanges).mockClear();
  return calls.map(({ op, recordId, ts }) => `${op} ${recordId} ${ts - NOW}`);
}

beforeEach(() => {
  vi.useFakeTimers({ now: NOW });
  vi.mocked(queueChanges).mockClear();
  setDemoMode(false);
  setSession({ access_token: 'token', user: { id: 'me' } });
  hold('custs', [
    { id: 'a', name: 'Ann', _u: NOW - 9, _by: 'ann' },
    { id: 'b', name: 'Bob', _u: NOW + 5000 },
  ]);
});

test('a saved record is stamped and sent when it differs, and only then', () => {
  const before = lists.custs;
  put('custs', { ...before[0]! }, { ...before[1]!, phone: '1' }, { id: 'c', name: 'Cy' });
  expect(lists.custs).toMatchObject([
    { id: 'a', name: 'Ann', _u: NOW - 9, _by: 'ann' },
    // Another device's clock may be ahead: what changes its version is later all the same.
    { id: 'b', name: 'Bob', phone: '1', _u: NOW + 5001, _by: 'me' },
    { id: 'c', name: 'Cy', _u: NOW, _by: 'me' },
  ]);
  expect(queued()).toEqual(['upsert b 5001', 'upsert c 0']);
  expect(before).toHaveLength(2);

  expect(change('custs', 'c', { name: 'Di', phone: undefined })).toMatchObject({ name: 'Di' });
  expect(change('custs', 'gone', { name: 'X' })).toBeUndefined();
  setSession(null);
  put('custs', { id: 'e', name: 'Ed' });
  expect(find('custs', 'e')).toEqual({ id: 'e', name: 'Ed', _u: NOW });
});

test('what a form goes on to change after a save stays out of the list', () => {
  const draft = {
    id: 'd1',
    number: '1',
    type: 'quote' as const,
    items: [{ desc: 'x', qty: 1, price: 1 }],
  };
  put('docs', draft);
  draft.items[0]!.desc = 'y';
  expect(find('docs', 'd1')!.items).toMatchObject([{ desc: 'x' }]);
  put('docs', draft);
  expect(find('docs', 'd1')!.items).toMatchObject([{ desc: 'y' }]);
});

test('of a record that two devices make under one id, what only one of them has set stays', () => {
  const made = (record: OdometerReading, base?: OdometerReading) => {
    hold('odo', []);
    vi.advanceTimersByTime(10);
    putShared('odo', record, base);
    return find('odo', record.id)!;
  };
  const day = { id: 'v1:2026-02-02', vid: 'v1' };
  const morning = made({ ...day, start: 100 });
  const evening = made({ ...day, end: 150 });
  expect(joined(morning, evening)).toMatchObject({ start: 100, end: 150, _u: evening._u });
  expect(joined(evening, morning)).toMatchObject({ start: 100, end: 150, _u: evening._u });

  made({ ...day, end: 150 }, { ...day, end: 150 });
  const corrected = change('odo', day.id, { end: 155 })!;
  const again = made({ ...day, end: 150 }, { ...day, end: 150 });
  expect([joined(again, corrected).end, joined(corrected, again).end]).toEqual([155, 155]);
});

test('what the app writes by itself never beats a person', () => {
  amend('custs', 'a', { phone: '1' });
  expect(find('custs', 'a')).toMatchObject({ phone: '1', _u: NOW - 8, _by: 'ann' });
  seed('custs', { id: 'a', name: 'blank' });
  seed('custs', { id: 'next', name: 'blank' });
  expect(lists.custs.map(({ name, _u }) => [name, _u! - NOW])).toEqual([
    ['Ann', -8],
    ['Bob', 5000],
    ['blank', 1 - NOW],
  ]);
  expect(queued()).toEqual(['upsert a -8', `upsert next ${1 - NOW}`]);
});

test('a fresh copy of what was deleted here doesn’t take the place of the delete', () => {
  _enqueue('me', { type: 'cust', recordId: 'gone', op: 'delete', ts: NOW });
  seed('custs', { id: 'gone', name: 'Gus' });
  expect(find('custs', 'gone')).toBeUndefined();
  expect(queued()).toEqual([]);
});

test('what the backend knows to be deleted is seeded once, not after each pull', () => {
  seed('custs', { id: 'c', name: 'Cy' });
  noteDelete('cust', 'c', NOW - 9);
  hold('custs', []);
  seed('custs', { id: 'c', name: 'Cy' });
  expect(lists.custs).toEqual([]);
});

test('what came from the backend is taken in as it is, over what hasn’t gone up yet', () => {
  change('custs', 'a', { phone: 'typed here' });
  queued();
  const theirs: Customer = {
    id: 'a',
    name: 'Anna',
    _u: NOW - 5,
    _when: { '*': NOW - 9, name: NOW - 5 },
  };
  receive('custs', theirs, { id: 'new', name: 'Nat', _u: 3 });
  expect(find('custs', 'a')).toMatchObject({ name: 'Anna', phone: 'typed here', _u: NOW });
  expect(find('custs', 'new')).toEqual({ id: 'new', name: 'Nat', _u: 3 });
  expect(queued()).toEqual([]);
});

test('a delete is later than the last change, and what brings the record back is later still', () => {
  const bob = find('custs', 'b')!;
  remove('custs', 'a', 'b');
  expect(lists.custs).toEqual([]);
  put('custs', bob);
  remove('custs', 'b');
  restore('custs', bob);
  expect(queued()).toEqual([
    'delete a 0',
    'delete b 5001',
    'upsert b 5002',
    'delete b 5003',
    'upsert b 5004',
  ]);
});

test('other devices hear of a restore before they hear of its deletes', () => {
  _enqueue('me', { type: 'cust', recordId: 'a', op: 'delete', ts: NOW + 7 });
  noteRestore();
  expect(lastRestore()).toBe(NOW + 7);
  const order = _outbox('me').map(({ recordId }) => recordId);
  expect(order.indexOf('restore')).toBeLessThan(order.indexOf('a'));
  forgetOutbox('me');
  hold('settings', []);
});

test('the demo has records of its own', () => {
  setDemoMode(true);
  put('custs', { id: 'demo', name: 'Dee' });
  expect(lists.custs.map(({ id }) => id)).toEqual(['demo']);
  setDemoMode(false);
  expect(lists.custs.map(({ id }) => id)).toEqual(['a', 'b']);
});

test('the screens hear of the changed lists once a turn', async () => {
  await Promise.resolve();
  recordHooks.changed = vi.fn();
  put('custs', { id: 'c', name: 'Cy' });
  put('jobs', { id: 'j' });
  remove('custs', 'c');
  expect(recordHooks.changed).not.toHaveBeenCalled();
  await Promise.resolve();
  expect(recordHooks.changed).toHaveBeenCalledExactlyOnceWith(new Set(['custs', 'jobs']));
});
