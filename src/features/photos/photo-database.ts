import type { PhotoLabel } from '#core/types';
import { dataOwner, ownerTag } from '#data/session';
import type { UploadedPhoto } from './photo-uses';

/**
 * The photos that wait on this device for their upload, in a database of their own: records carry
 * only an entry with the same id, so that they stay small and sync at once.
 */

export interface PhotoQueueItem {
  id: string;
  /** The image as a data address. */
  dataUrl: string;
  folder: string;
  label: PhotoLabel | 'receipt';
  createdAt: number;
  /** How often the image host has refused it. */
  attempts: number;
  /** Where the image host keeps it, while the records may still have to learn that. */
  uploaded?: UploadedPhoto;
  /** The business whose record shows the photo; added when the item is stored. */
  owner?: string;
  /** On a crew phone: the job that the photo belongs to. */
  employeeJobId?: string;
  /** On receipts. */
  mime?: string;
  kind?: 'receipt';
}

const DATABASE = 'kestravon_photos';
const STORE = 'q';

/** What the device has no room for, or hasn't stored yet, lives as long as the page does. */
const unstored = new Map<string, PhotoQueueItem>();

/** The business that the lists in memory belong to; '' on a crew phone. */
export function photoOwner(): string {
  return dataOwner() ?? ownerTag() ?? '';
}

/** Fails when the device refuses the photo; it stays in the queue all the same. */
export async function _pqPut(item: PhotoQueueItem): Promise<void> {
  const owned = { owner: photoOwner(), ...item };
  unstored.set(item.id, owned);
  await inStore('readwrite', (store) => store.put(owned));
  if (unstored.get(item.id) === owned) unstored.delete(item.id);
}

export async function _pqGet(id: string): Promise<PhotoQueueItem | null> {
  const item: PhotoQueueItem | undefined =
    unstored.get(id) ?? (await inStore('readonly', (store) => store.get(id)));
  return item ?? null;
}

export async function removeItem(id: string): Promise<void> {
  unstored.delete(id);
  await inStore('readwrite', (store) => store.delete(id));
}

export async function waitingIds(): Promise<string[]> {
  const stored = await inStore('readonly', (store) => store.getAllKeys()).catch(() => []);
  return [...new Set([...stored.map(String), ...unstored.keys()])];
}

/** Somebody may have made room meanwhile. */
export async function storeUnstored(): Promise<void> {
  for (const item of unstored.values()) await _pqPut(item).catch(() => {});
}

async function inStore<T>(
  mode: IDBTransactionMode,
  action: (store: IDBObjectStore) => IDBRequest<T>,
): Promise<T> {
  const database = await open();
  try {
    const transaction = database.transaction(STORE, mode);
    const request = action(transaction.objectStore(STORE));
    await new Promise((resolve, reject) => {
      transaction.addEventListener('complete', resolve);
      transaction.addEventListener('abort', () => reject(transaction.error));
    });
    return request.result;
  } finally {
    database.close();
  }
}

function open(): Promise<IDBDatabase> {
  return new Promise((resolve, reject) => {
    const request = indexedDB.open(DATABASE, 1);
    request.addEventListener('upgradeneeded', () =>
      request.result.createObjectStore(STORE, { keyPath: 'id' }),
    );
    request.addEventListener('success', () => resolve(request.result));
    request.addEventListener('error', () => reject(request.error));
  });
}
