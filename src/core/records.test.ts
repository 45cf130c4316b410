import { expect, test, vi } from 'vitest';
import { editedNote, editedRecord, freshId, newestFirst } from './records';

test('a device makes no id twice, and two devices none alike in the same millisecond', () => {
  vi.useFakeTimers({ now: 1000 });
  const ids = Array.from({ length: 1000 }, () => freshId('c_'));
  expect(new Set(ids.map((id) => /^c_(\d+)_\w{4}$/.exec(id)?.[1])).size).toBe(1000);
  expect(new Set(ids.map((id) => id.slice(-4))).size).toBeGreaterThan(900);
  vi.useRealTimers();
});

test('records of one day stand in one order, whichever of them reached the device first', () => {
  const wanted = [
    { id: 'd_1', date: '2026-02-03', time: '14:00' },
    { id: 'd_1', date: '2026-02-03', time: '09:00' },
    // Made from a job: its id tells nothing of when.
    { id: 'd_2', date: '2026-02-03', createdAt: '2026-02-03T02:00:00Z' },
    { id: 'j_1_invoice', date: '2026-02-03', createdAt: '2026-02-03T01:00:00Z' },
    { id: 'd_4', date: '2026-02-03' },
    { id: 'd_3', date: '2026-02-03' },
    { id: 'd_9', date: '2026-02-02' },
  ];
  for (let at = 0; at < wanted.length; at++) {
    const arrived = [...wanted.slice(at), ...wanted.slice(0, at).toReversed()];
    expect(arrived.sort(newestFirst)).toEqual(wanted);
  }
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

test('a time that is changed in a form is saved with the day that the form shows', () => {
  const opened = { id: 'j_1', date: '2026-02-03', time: '09:00', notes: '' };
  const { id, ...before } = opened;
  const pulled = { ...opened, date: '2026-02-05', time: '10:00' };
  const saved = (change: object) =>
    editedRecord([pulled], opened, before, { ...before, ...change });
  expect(saved({ time: '14:00' })).toEqual({ ...opened, time: '14:00' });
  expect(saved({ notes: 'Dog' })).toEqual({ ...pulled, id, notes: 'Dog' });
});

test.each([
  ['', 'Dog', '', 'Dog'],
  ['', 'Dog', 'Gate 12', 'Gate 12\nDog'],
  ['Key', 'Key\nDog', 'Key, gate 12', 'Key, gate 12\nDog'],
  ['Gate 12', 'Gate 1234', 'Gate 12\nDog', 'Gate 1234\nDog'],
  ['Gate 12', 'Gate 1234', 'Gate 125', 'Gate 1234'],
  // Whoever rewrites a note has the say.
  ['Key', 'Dog', 'Key, gate 12', 'Dog'],
  ['Key', 'Key, dog', 'Gate 12', 'Key, dog'],
])('a note %j that became %j here and %j elsewhere is %j', (opened, typed, stored, note) => {
  expect(editedNote(opened, typed, stored)).toBe(note);
});
