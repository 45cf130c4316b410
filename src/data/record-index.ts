import { byMaking } from '#core/records';
import type { StoredRecord } from '#core/types';

/**
 * What a record is found by: one key, several different ones, or none. It follows from the record alone:
 * the index asks again only once the record has changed.
 */
export type KeysOf = (record: StoredRecord) => string | readonly string[] | undefined;
export type Order = (one: StoredRecord, other: StoredRecord) => number;

/** One record as the list had it, and as the list has it now. */
export interface Change {
  readonly was?: StoredRecord | undefined;
  readonly now?: StoredRecord;
}

interface RecordList {
  readonly records: readonly StoredRecord[];
}

/** With more changes than that, going through the whole list again is quicker. */
const MOST_CHANGES = 50;

/** The records of a list by key. Once it's made, it follows the records that change. */
export class RecordIndex {
  private groups: Map<string, readonly StoredRecord[]> | undefined;
  /** What has changed since somebody last asked. */
  private changes: Change[] = [];

  constructor(
    private readonly list: RecordList,
    private readonly keysOf: KeysOf,
    private readonly order: Order = () => 0,
  ) {}

  /** Each key's records in the index's order, else as they were made: lists that never change. */
  get byKey(): ReadonlyMap<string, readonly StoredRecord[]> {
    if (this.groups) this.catchUp(this.groups);
    return (this.groups ??= this.made());
  }

  note(change: Change): void {
    if (this.groups && this.changes.push(change) > MOST_CHANGES) this.forget();
  }

  /** The next question is answered from the whole list. */
  forget(): void {
    this.groups = undefined;
    this.changes = [];
  }

  private made(): Map<string, readonly StoredRecord[]> {
    const groups = new Map<string, StoredRecord[]>();
    for (const record of this.list.records) {
      for (const key of this.keys(record)) {
        const group = groups.get(key);
        if (group) group.push(record);
        else groups.set(key, [record]);
      }
    }
    for (const [key, group] of groups) {
      this.sort(group);
      // A list that has grown keeps room for 16 more: with thousands of groups that's most of the memory.
      if (group.length > 1) groups.set(key, group.slice());
    }
    return groups;
  }

  private catchUp(groups: Map<string, readonly StoredRecord[]>): void {
    const mixedUp = new Set<string>();
    for (const { was, now } of this.changes.splice(0)) {
      const [before, after] = [this.keys(was), this.keys(now)];
      for (const key of before) {
        const group = groups.get(key) ?? [];
        const place = group.indexOf(was!);
        // Days of timestamps are others once the device has moved to another time zone.
        if (place < 0) return this.forget();
        const next = after.includes(key) ? group.with(place, now!) : group.toSpliced(place, 1);
        if (next.length) groups.set(key, next);
        else groups.delete(key);
      }
      for (const key of after) {
        if (!before.includes(key)) groups.set(key, [...(groups.get(key) ?? []), now!]);
        mixedUp.add(key);
      }
    }
    for (const key of mixedUp) {
      const group = groups.get(key) ?? [];
      if (group.length > 1) groups.set(key, this.sort(group.slice()));
    }
  }

  private sort(group: StoredRecord[]): StoredRecord[] {
    return group.sort((one, other) => this.order(one, other) || byMaking(one, other));
  }

  private keys(record: StoredRecord | undefined): readonly string[] {
    const keys = (record && this.keysOf(record)) ?? [];
    // One record that arrived with something else in place of a text must not stop the others.
    return Array.isArray(keys) ? (keys as readonly string[]) : [keys as string];
  }
}
