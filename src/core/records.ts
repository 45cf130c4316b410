import { byText } from './text';
import type { Draft, StoredRecord } from './types';

const SUFFIXES = 36 ** 4;

const WHEN = ['date', 'time'];

/** The last millisecond that an id was made of: this device never uses one twice. */
let lastTime = 0;

/**
 * A new record's id: the prefix, a millisecond and a random ending, since two devices may make a
 * record in the same millisecond.
 */
export function freshId(prefix: string): string {
  lastTime = Math.max(Date.now(), lastTime + 1);
  const ending = Math.floor(Math.random() * SUFFIXES).toString(36);
  return `${prefix}${lastTime}_${ending.padStart(4, '0')}`;
}

interface Made {
  readonly id: string;
  readonly createdAt?: string | undefined;
}

/**
 * The order in which records were made. Each device holds its lists in the order in which they reached it:
 * what is sorted by something else ends with this, or the records of one day would stand differently on
 * every device.
 */
export function byMaking(one: Made, other: Made): number {
  return byText(one.createdAt, other.createdAt) || byText(one.id, other.id);
}

interface Dated extends Made {
  readonly date?: string | undefined;
  readonly time?: string | undefined;
  /** The moment of what has no day of its own: an e-mail. */
  readonly at?: string | undefined;
}

/** The latest day and time first, and of one moment what was made last. */
export function newestFirst(one: Dated, other: Dated): number {
  return (
    byText(other.date, one.date) ||
    byText(other.time, one.time) ||
    byText(other.at, one.at) ||
    byMaking(other, one)
  );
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
  const changes = changedFields(fieldsBefore, fieldsNow);
  // Somebody else may have moved it meanwhile: the time that was chosen here is meant for the day shown here.
  const isMoved = WHEN.some((field) => field in changes);
  const shown = Object.entries(fieldsNow).filter(([field]) => isMoved && WHEN.includes(field));
  return { ...stored, ...changes, ...Object.fromEntries(shown) };
}

/**
 * The note that somebody saves: what another person has added to it since its field opened stays, as long
 * as both only wrote on. What one of them wrote on the last line stays on it.
 */
export function editedNote(opened: string, typed: string, stored = ''): string {
  const before = opened.trim();
  if (stored === opened || !stored.startsWith(before) || !typed.startsWith(before)) return typed;
  if (!before) return `${stored}\n${typed}`.trim();
  const [ours, theirs] = [typed.slice(before.length), stored.slice(before.length)];
  if (ours.startsWith('\n')) return stored + ours;
  return theirs.startsWith('\n') ? typed + theirs : typed;
}

/** The fields that differ from what they were. */
export function changedFields<T extends object>(before: Partial<T>, now: T): Partial<T> {
  const changed = Object.entries(now).filter(
    ([field, value]) => !isSame(value, before[field as keyof T]),
  );
  return Object.fromEntries(changed) as Partial<T>;
}

function isSame(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b);
}

/** Each key's records, in their order. */
export function grouped<T>(
  records: Iterable<T>,
  keyOf: (record: T) => string | undefined,
): Map<string, T[]> {
  const groups = new Map<string, T[]>();
  for (const record of records) {
    const key = keyOf(record) ?? '';
    const group = groups.get(key);
    if (group) group.push(record);
    else groups.set(key, [record]);
  }
  return groups;
}

interface Entry {
  id?: string;
}

/**
 * The list of a record that an edit form saves, in the form's order. Each entry is as it is stored by
 * now, with what the form changed of it; entries that reached the record since the form opened join at
 * the end: lines and photos also arrive from crew phones, payments and uploads.
 */
export function editedEntries<T extends Entry>(
  opened: readonly T[] = [],
  form: readonly T[] = [],
  stored: readonly Draft<T>[] = [],
): Draft<T>[] {
  const before = byId(opened);
  const now = byId(stored as readonly T[]);
  const kept = form.flatMap((entry) => {
    const was = before.get(entry.id);
    if (!was) return entry;
    const changes = changedFields(was, entry);
    const current = now.get(entry.id);
    // What somebody else has removed stays only when the person worked on it.
    if (!current) return Object.keys(changes).length ? entry : [];
    return { ...current, ...changes };
  });
  const shown = new Set([...opened, ...form].map(({ id }) => id));
  return [...kept, ...[...now.values()].filter(({ id }) => !shown.has(id))] as Draft<T>[];
}

function byId<T extends Entry>(entries: readonly T[]): Map<string | undefined, T> {
  return new Map(entries.filter(({ id }) => id).map((entry) => [entry.id, entry]));
}
