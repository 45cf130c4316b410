import { expect, test } from 'vitest';
import { editedRecord, freshIds } from './records';

test('new ids stay clear of every id that a record holds', () => {
  const imported = freshIds('c_', 30, [], 1000).map((id) => ({ id }));
  expect(imported.at(-1)?.id).toBe('c_1029');
  expect(freshIds('c_', 2, imported, 1010)).toEqual(['c_1030', 'c_1031']);
  expect(freshIds('c_', 2, [{ id: 'c_1003' }, { id: 'c_1005' }], 1002)).toEqual([
    'c_1006',
    'c_1007',
  ]);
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
