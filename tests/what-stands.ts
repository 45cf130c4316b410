import type { StoredRecord } from '#core/types';

interface Change {
  time: number;
  /** More than one when two devices changed the same thing in the same millisecond. */
  values: unknown[];
}

interface Delete {
  time: number;
  /** The payments that the device had heard of, as paths. */
  known: readonly string[];
}

type Fields = Readonly<Record<string, unknown>>;

/**
 * What must stand in the end of all that people changed: of every single thing the last change, by
 * the times of their devices. A thing is a field (`notes`), an entry of a list (`photos/p1`, true
 * while it's there) or a field of an entry (`photos/p1/url`).
 */
export class WhatStands {
  private readonly records = new Map<string, Map<string, Change>>();
  private readonly deletes = new Map<string, Delete[]>();
  private readonly restores = new Map<string, number>();

  changed({ id, _u = 0, _when = {} }: StoredRecord, path: string, value: unknown): void {
    const time = _when[path] ?? _u;
    const changes = this.records.get(id) ?? new Map<string, Change>();
    this.records.set(id, changes);
    const last = changes.get(path);
    if (time === last?.time) last.values.push(value);
    else if (time > (last?.time ?? 0)) changes.set(path, { time, values: [value] });
  }

  deleted(id: string, time: number, known: readonly string[]): void {
    const deletes = [...(this.deletes.get(id) ?? []), { time, known }];
    this.deletes.set(
      id,
      deletes.sort((one, other) => one.time - other.time),
    );
  }

  private deletedAt(id: string): number {
    return this.deletes.get(id)?.at(-1)?.time ?? 0;
  }

  /**
   * Whether money on a deleted record brings it back; undefined where that depends on what came first: only
   * some of the deletes knew of it, or it was taken back.
   */
  private comesBack(id: string, restoredAt: number): boolean | undefined {
    const deletes = this.deletes.get(id) ?? [];
    const paid = [...this.records.get(id)!].filter(
      ([path, { time }]) => /^payments\/[^/]+$/.test(path) && time >= restoredAt,
    );
    const isUnheard = (by: readonly Delete[]) =>
      paid.some(([path]) => by.every(({ known }) => !known.includes(path)));
    if (!deletes.length || !isUnheard(deletes.slice(-1))) return false;
    const isTakenBack = paid.some(([, { values }]) => values.includes(false));
    return (isUnheard(deletes) && !isTakenBack) || undefined;
  }

  /** Takes the place of whatever was changed before. */
  restored({ id, _u: time = 0 }: StoredRecord): void {
    this.restores.set(id, Math.max(time, this.restores.get(id) ?? 0));
  }

  /** What is wrong with the records that a device shows, one line each. */
  faults(shown: readonly StoredRecord[]): string[] {
    const found = new Map(shown.map((record) => [record.id, record]));
    return [...this.records].flatMap(([id, changes]) => {
      const record = found.get(id);
      const restoredAt = this.restores.get(id) ?? 0;
      const last = Math.max(restoredAt, ...[...changes.values()].map(({ time }) => time));
      const isThere = last > this.deletedAt(id) || this.comesBack(id, restoredAt);
      if (isThere !== undefined && isThere !== !!record)
        return `${id} is ${record ? 'back' : 'gone'}`;
      return record ? this.faultsOf(record, changes) : [];
    });
  }

  private faultsOf(record: StoredRecord, changes: ReadonlyMap<string, Change>): string[] {
    const replacedAt = Math.max(this.restores.get(record.id) ?? 0, this.deletedAt(record.id));
    const faults: string[] = [];
    for (const [path, { time, values }] of changes) {
      if (time <= replacedAt) continue;
      const [list, key, field] = path.split('/') as [string, string?, string?];
      const entries = ((record as unknown as Fields)[list] ?? []) as readonly Fields[];
      const entry = key && entries.find(({ id }) => id === key);
      // Who removes an entry takes along what was changed on it before.
      const removed = changes.get(`${list}/${key}`);
      if (field && (!entry || (removed?.values.includes(false) && removed.time >= time))) continue;
      const isChangedLater = [...changes].some(
        ([other, change]) => other.startsWith(`${path}/`) && change.time >= time,
      );
      if (key && !field && isChangedLater) values.push(true);
      const value = field
        ? (entry as Fields)[field]
        : key
          ? !!entry
          : (record as unknown as Fields)[list];
      if (!values.includes(value)) {
        faults.push(`${record.id} has ${path} ${String(value)}, not ${values.join(' or ')}`);
      }
    }
    return faults;
  }
}
