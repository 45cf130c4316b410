import { expect, test, vi } from 'vitest';
import { editedRecord, freshId, freshIds } from './records';

test('a device makes no id twice, and two devices none alike in the same millisecond', () => {
  vi.useFakeTimers({ now: 1000 });
  const ids = [...freshIds('c_', 500), ...Array.from({ length: 500 }, () => freshId('c_'))];
  expect(new Set(ids.map((id) => /^c_(\d+)_\w{4}$/.exec(id)?.[1])).size).toBe(1000);
  expect(new Set(ids.map((id) => id.slice(-4))).size).toBeGreaterThan(900);
  vi.useRealTimers();
});

test('a form saves what it changed and leaves the rest as it is stored by then', () => {
  const opened = { id: 'c_1', name: 'Anna', phone: '1', email: 'a@b.example' };
  const before = { name: 'Anna', phone: '1', email: 'a@b.example', notes: '' };
  const now = { ...before, phone: '' };

  const pulled = {
    id: 'c_1',
    name: 'Anna Reed',
    phone: '2',
    email: '',
    colour: 'a later version’s',
  };
  expect(editedRecord([pulled], opened, before, now)).toEqual({ ...pulled, phone: '' });
  expect(editedRecord([], opened, before, now)).toEqual({ ...opened, phone: '' });
});
