import { guarded } from '#core/guard';
import {
  amendedVersion,
  broughtBackAt,
  changedAt,
  changedVersion,
  deletedVersion,
  joined,
  lateVersion,
  wholeVersion,
} from '#core/record-versions';
import type { StoredRecord } from '#core/types';
import { knownDelete, noteDelete } from './known-deletes';
import { type ListName, listOf, type RecordOf, typeOf } from './lists';
import { SB_ENABLED } from './mode';
import { _enqueue, _outbox, waitingDelete } from './outbox';
import { dataOwner, ownerTag, sbUser } from './session';
import { queueChanges } from './uploads';

/**
 * How records change. Whoever changes one names its list and says what is new; memory, storage,
 * stamp, upload and every screen that shows it follow from that.
 *
 *     who saves                    with          counts from             beats
 *     a person, what they changed  put, change   now                     earlier changes of that, and deletes
 *     a person, by sending it      putAnew       now                     as `put` does, and more: what it names
 *     two people, under one id     putShared     now; its `base` from 1  as `put` does; with its `base` nothing
 *     a person, from a backup      restore       now                     all earlier changes, payments too
 *     a person, by deleting        remove        now                     all earlier changes but payments
 *     the app, by itself           amend         the last change         nothing that a person changes meanwhile
 *     the app, from late news      amend, dated  when it happened        what was changed before that
 *     each device, under one id    seed          1, or the last restore  deletes from before that restore
 *     the app, what comes next     seedNext      as `seed`, or a delete  every delete that it knows of
 *     the backend                  receive       its own times           what was changed before them
 *
 * “Now” is later than the record's last change and delete, whichever clock they were made by.
 */

export type { ListName, RecordOf } from './lists';

/** Calls that go up: filled in src/app. */
export const recordHooks = {
  /** Records of these lists have changed since the last call: once a turn. */
  changed: (names: ReadonlySet<ListName>): void => void names,
};

/** The settings record that says when the business was last restored. */
export const RESTORE = 'restore';
/** What strangers send may bring an id along: the backend would refuse every upload with a much longer one. */
const LONGEST_ID = 300;

/** The record as it stands in its list by now. */
export function find<Name extends ListName>(
  name: Name,
  id: string | null | undefined,
): RecordOf<Name> | undefined {
  // Old records and what names them may have numbers for ids.
  return id ? (listOf(name).find(String(id)) as RecordOf<Name> | undefined) : undefined;
}

/** Saves records whole, new ones and changed ones. */
export function put<Name extends ListName>(
  name: Name,
  ...records: readonly RecordOf<Name>[]
): void {
  store(
    name,
    records.flatMap((record) => signedVersion(name, record) ?? []),
  );
}

/** Saves a record of which some fields count as changed now, also those that are as before. */
export function putAnew<Name extends ListName>(
  name: Name,
  record: RecordOf<Name>,
  fields: readonly (keyof RecordOf<Name>)[],
): void {
  const version = signedVersion(name, record, fields);
  if (version) store(name, [version]);
}

function signedVersion<Name extends ListName>(
  name: Name,
  record: RecordOf<Name>,
  anew?: readonly (keyof RecordOf<Name>)[],
): RecordOf<Name> | null {
  const person = sbUser();
  const signed = person ? { ...record, _by: person } : record;
  return changedVersion(find(name, record.id), signed, laterThan(name, record.id), anew);
}

/**
 * Changes some fields of a record as it stands by now, and answers the record; undefined when it is
 * gone. A field set to undefined is removed.
 */
export function change<Name extends ListName>(
  name: Name,
  id: string | null | undefined,
  fields: Partial<RecordOf<Name>>,
): RecordOf<Name> | undefined {
  const record = find(name, id);
  if (record) put(name, { ...record, ...fields });
  return find(name, id);
}

/**
 * Like `change`, for what the app writes by itself (answers of a poll, finished uploads, repairs):
 * it never beats what a person has changed meanwhile, on whichever device. News that can arrive late
 * says when it happened: then what has been changed since stays, also here.
 */
export function amend<Name extends ListName>(
  name: Name,
  id: string | null | undefined,
  fields: Partial<RecordOf<Name>>,
  happenedAt?: number,
): RecordOf<Name> | undefined {
  const record: StoredRecord | undefined = find(name, id);
  if (!record) return undefined;
  const amended = { ...record, ...fields };
  const version =
    happenedAt === undefined
      ? amendedVersion(record, amended)
      : lateVersion(record, amended, happenedAt);
  if (version) store(name, [version]);
  return find(name, id);
}

/**
 * Stores a record that every device makes by itself under the same id (this month's entry of a
 * recurring expense): nothing happens where there is one or somebody has deleted it, and a fresh copy
 * never beats one that somebody worked on. News that can arrive late says when it happened.
 */
export function seed<Name extends ListName>(
  name: Name,
  record: RecordOf<Name>,
  happenedAt?: number,
): void {
  if (record.id.length > LONGEST_ID) return;
  const time = seedTime(happenedAt);
  if (find(name, record.id) || deletedAt(name, record.id) >= time) return;
  store(name, [{ ...record, _u: time }]);
}

/**
 * Like `seed`, for what follows from something that somebody has just done (the next visit, once this one
 * is over): it's due also where an earlier one under its id was deleted.
 */
export function seedNext<Name extends ListName>(name: Name, record: RecordOf<Name>): void {
  if (find(name, record.id)) return;
  store(name, [{ ...record, _u: Math.max(seedTime(), deletedAt(name, record.id) + 1) }]);
}

/**
 * A restore deletes what had been made since the backup, and life goes on from there: the same visit
 * falls due again. What happened before it stays deleted.
 */
function seedTime(happenedAt = Infinity): number {
  const restoredAt = lastRestore();
  return happenedAt > restoredAt ? restoredAt + 1 : 1;
}

/** When the business was last restored; 0 when it never was. */
export function lastRestore(): number {
  return Number(find('settings', RESTORE)?.restoredAt) || 0;
}

/**
 * Whether a field of a record isn't as the last restore left it: somebody has changed the record after that,
 * also one that the restore took away and that came back with the change.
 */
export function isSinceRestore(record: StoredRecord, field: string): boolean {
  const restoredAt = lastRestore();
  const isChanged = restoredAt > 0 && (record._u ?? 0) > restoredAt;
  return isChanged && changedAt(record, field) > broughtBackAt(record);
}

/** Notes on every device that the business has just been restored. */
export function noteRestore(): void {
  const owner = dataOwner();
  const deletes = owner ? _outbox(owner).filter(({ op }) => op === 'delete') : [];
  // An earlier restore may have counted by a clock that was ahead: its deletes stand until then.
  const restoredAt = deletes.reduce(
    (latest, { ts }) => Math.max(latest, ts),
    Math.max(Date.now(), lastRestore()),
  );
  put('settings', { id: RESTORE, restoredAt });
  if (!owner) return;
  // It goes up before the deletes, also after a reload: devices that hear of those have to know it.
  const note = { type: typeOf('settings'), recordId: RESTORE, op: 'upsert', ts: 0 } as const;
  for (const entry of [note, ...deletes]) _enqueue(owner, entry);
}

/**
 * Saves a record that has the same id on every device. Somebody else may be making it as well: what
 * they set on it stays, unless it's set here too. What both of them start from is given as `base`, and
 * beats nothing. Where they may start from different things, `ages` says by path which is the newer one.
 *
 * A day's reading: one notes `{ start: 100 }`, the other `{ end: 160 }`; it becomes
 * `{ start: 100, end: 160 }`. An invoice that both build with the notes "": one writes "Thanks" on it,
 * the other stores it later as it was built, with `{ notes: '' }` in `base`; "Thanks" stays.
 */
export function putShared<Name extends ListName>(
  name: Name,
  record: RecordOf<Name>,
  base: Partial<RecordOf<Name>> = {},
  ages: Readonly<Record<string, number>> = {},
): void {
  const { id } = record;
  if (find(name, id) || waitingDelete(dataOwner() ?? ownerTag(), typeOf(name), id)) {
    put(name, record);
    return;
  }
  const person = sbUser();
  const signed: StoredRecord = person ? { ...record, _by: person } : record;
  // Without an id it differs from the record in any case.
  const _when = { '*': 1, ...ages };
  const _u = Math.max(...Object.values(_when));
  const was = { ...base, id: undefined, _u, _when } as unknown as StoredRecord;
  store(name, [changedVersion(was, signed, laterThan(name, id)) ?? signed]);
}

/**
 * Brings records back as they were, whatever has been changed or deleted since. Their history goes on, and
 * what customers have paid by card stays.
 */
export function restore<Name extends ListName>(
  name: Name,
  ...records: readonly RecordOf<Name>[]
): void {
  const versions = records.map((record: StoredRecord) => {
    const was: StoredRecord | undefined = find(name, record.id);
    const version = wholeVersion(record, laterThan(name, record.id));
    return was ? joined(was, version) : version;
  });
  store(name, versions);
}

/**
 * Takes in records as the backend has them: neither stamped nor sent back. What was changed here
 * and still waits to go up stays.
 */
export function receive<Name extends ListName>(
  name: Name,
  ...records: readonly RecordOf<Name>[]
): void {
  for (const record of records as readonly StoredRecord[]) {
    const was: StoredRecord | undefined = find(name, record.id);
    listOf(name).put(was ? joined(was, record) : record);
  }
  noteChange(name);
}

/** Deletes records, here and on every other device. */
export function remove(name: ListName, ...ids: readonly string[]): void {
  const type = typeOf(name);
  const entries = ids.map((recordId) => {
    const ts = laterThan(name, recordId);
    const payload = deletedVersion(listOf(name).find(recordId) ?? { id: recordId }, ts);
    listOf(name).remove(recordId);
    if (SB_ENABLED) noteDelete(type, recordId, ts);
    return { type, recordId, op: 'delete', ts, payload } as const;
  });
  if (SB_ENABLED) guarded('sync after a delete', () => queueChanges(entries));
  noteChange(name);
}

/** Now, or right after the record's last change where another device's clock is ahead. */
function laterThan(name: ListName, id: string): number {
  const changed = listOf(name).find(String(id))?._u ?? 0;
  return Math.max(Date.now(), changed + 1, deletedAt(name, id) + 1);
}

/** When the record was last deleted; 0 when nothing is known of it. The demo has records of its own. */
function deletedAt(name: ListName, id: string): number {
  return SB_ENABLED ? knownDelete(typeOf(name), id) : 0;
}

function store(name: ListName, versions: readonly StoredRecord[]): void {
  if (!versions.length) return;
  // A form may go on working on what it has saved, and memory must hold what storage holds.
  const copies = JSON.parse(JSON.stringify(versions)) as StoredRecord[];
  for (const version of copies) listOf(name).put(version);
  const type = typeOf(name);
  const entries = copies.map(
    ({ id, _u = 0 }) => ({ type, recordId: String(id), op: 'upsert', ts: _u }) as const,
  );
  if (SB_ENABLED) guarded('sync after a save', () => queueChanges(entries));
  noteChange(name);
}

const changedLists = new Set<ListName>();

/** Tells the screens at the end of the turn, however many records change in it. */
export function noteChange(name: ListName): void {
  if (!changedLists.size) {
    queueMicrotask(() => {
      const names = new Set(changedLists);
      changedLists.clear();
      recordHooks.changed(names);
    });
  }
  changedLists.add(name);
}
