import type { StoredRecord } from './types';

const SUFFIXES = 36 ** 4;

/** The last millisecond that an id was made of: this device never uses one twice. */
let lastTime = 0;

/**
 * New record ids: the prefix, a millisecond and a random ending, since two devices may make a record
 * in the same millisecond.
 */
export function freshIds(prefix: string, count: number): string[] {
  const first = Math.max(Date.now(), lastTime + 1);
  lastTime = first + count - 1;
  return Array.from({ length: count }, (_, place) => {
    const ending = Math.floor(Math.random() * SUFFIXES).toString(36);
    return `${prefix}${first + place}_${ending.padStart(4, '0')}`;
  });
}

export function freshId(prefix: string): string {
  return freshIds(prefix, 1)[0];
}

/**
 * The record that an edit form saves: only what the form changed since it opened, on the record as
 * it is stored by now, so that it never undoes what a pull has changed meanwhile. A record that was
 * deleted meanwhile comes back.
 */
export function editedRecord<T extends StoredRecord, F extends object>(
  records: readonly T[],
  opened: T,
  fieldsBefore: Partial<F>,
  fieldsNow: F,
): T {
  const stored = records.find((record) => record.id === opened.id) ?? opened;
  const changed = (Object.entries(fieldsNow) as [keyof F, unknown][]).filter(
    ([field, value]) => value !== fieldsBefore[field],
  );
  return { ...stored, ...Object.fromEntries(changed) };
}

/**
 * The list of a record that an edit form saves: what the form added and removed since it opened,
 * done to the list as it is stored by now. Lines and photos also arrive from crew phones, payments
 * and uploads while a form is open.
 */
export function editedList<T>(
  stored: readonly T[],
  before: readonly T[],
  now: readonly T[],
  key: (item: T) => string,
): T[] {
  const removed = without(before, now, key);
  return [...without(stored, removed, key), ...without(now, before, key)];
}

/** Each of the others takes away one item with its key. */
function without<T>(items: readonly T[], others: readonly T[], key: (item: T) => string): T[] {
  const taken = others.map(key);
  return items.filter((item) => {
    const place = taken.indexOf(key(item));
    if (place >= 0) taken.splice(place, 1);
    return place < 0;
  });
}
