/**
 * What a restore puts in the place of the business's lists: those of the backup, with what has happened
 * since and can't be undone by it.
 */
import { guarded } from '#core/guard';
import { isObject } from '#core/text';
import type { CrewMember, Doc, Expense, Job, Photo, StoredRecord } from '#core/types';
import { listAt, type ListName, lists } from '#data/lists';
import { find, RESTORE } from '#data/records';
import { groupsOf } from '#data/settings-store';
import { K } from '#data/store';
import { readingsOf } from '#features/travel/odometer-readings';
import type { BackupSnapshot } from './backup-snapshot';

/**
 * The links to crew phones and property managers stay as they are: those of the backup may have ended or
 * had new tokens since, and without the right one nobody reaches the other end again.
 */
const LINKS: readonly ListName[] = ['railConnections', 'railInvites'];

export function restoredLists({ keys }: BackupSnapshot): [ListName, readonly StoredRecord[]][] {
  return Object.values(K).flatMap((key) => {
    const name = listAt(key);
    return name ? [[name, restoredList(name, recordsOf(key, keys[key]))]] : [];
  });
}

function restoredList(name: ListName, records: readonly StoredRecord[]): readonly StoredRecord[] {
  if (LINKS.includes(name) && lists[name].length) return lists[name];
  if (name === 'settings') return withLastRestore(records);
  if (name === 'crew') return [...records, ...membersSince(records)];
  if (name === 'exps') return records.map(withReceipt);
  if (name !== 'jobs' && name !== 'docs') return records;
  const addresses = guarded('uploaded photos', uploadedPhotos) ?? new Map<string, Photo>();
  // An odd record comes back as it is, and doesn't keep the others away.
  return records.map(
    (record) => guarded('restored record', () => withPhotos(record, addresses)) ?? record,
  );
}

/** The documents that a restore takes away: they came after the backup. */
export function docsSince({ keys }: BackupSnapshot): Doc[] {
  const kept = new Set(recordsOf(K.docs, keys[K.docs]).map(({ id }) => String(id)));
  return lists.docs.filter(({ id }) => !kept.has(String(id)));
}

/**
 * Older versions stored some lists in other forms. They become records here and not at the next start:
 * converted there they'd carry the oldest stamp, and this restore's own deletes would beat them.
 */
function recordsOf(key: string, stored: unknown): readonly StoredRecord[] {
  if (isObject(stored)) {
    if (key === K.settings) return groupsOf(stored);
    return key === K.odo ? readingsOf(stored) : [];
  }
  const entries: unknown[] = Array.isArray(stored) ? stored : [];
  const records = entries.map((entry) => (typeof entry === 'string' ? { id: entry } : entry));
  return records.filter(isObject) as unknown as StoredRecord[];
}

/** When the business was last restored stays known: the next one has to count as later. */
function withLastRestore(records: readonly StoredRecord[]): readonly StoredRecord[] {
  const last: StoredRecord | undefined = find('settings', RESTORE);
  return last ? [...records.filter(({ id }) => id !== RESTORE), last] : records;
}

/** Those who joined the crew after the backup: their phones go on reporting to the business. */
function membersSince(restored: readonly StoredRecord[]): CrewMember[] {
  const known = new Set(restored.map(({ id }) => id));
  const linked = new Set(lists.railConnections.map(({ id, employeeId }) => employeeId || id));
  return lists.crew.filter(({ id }) => linked.has(id) && !known.has(id));
}

/** The photos that the image host has by now, by id. */
function uploadedPhotos(): Map<string, Photo> {
  const photos = [...lists.jobs, ...lists.docs].flatMap((record) => record.photos ?? []);
  return new Map(photos.filter(({ url }) => url).map((photo) => [photo.id, photo]));
}

/** What waited for its upload then isn't in any device's queue any more. */
function withPhotos(record: Job | Doc, addresses: ReadonlyMap<string, Photo>): Job | Doc {
  if (!record.photos?.some(({ pending }) => pending)) return record;
  const photos = record.photos.map((photo) => {
    const { url, publicId } = addresses.get(photo.id) ?? {};
    return photo.pending && url ? { ...photo, url, publicId, pending: undefined } : photo;
  });
  return { ...record, photos };
}

function withReceipt(expense: Expense): Expense {
  const receiptUrl = find('exps', expense.id)?.receiptUrl;
  if (!expense.receiptPending || !receiptUrl) return expense;
  return { ...expense, receiptUrl, receiptPending: null };
}
