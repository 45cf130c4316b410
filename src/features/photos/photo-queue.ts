import { freshId } from '#core/records';
import { capitalised } from '#core/text';
import type { Photo, PhotoLabel } from '#core/types';
import { settled } from '#core/waits';
import { _isDemoMode, _sbPulled } from '#data/mode';
import { SB_SESSION } from '#data/session';
import { takenOver } from '#data/storage';
import { SETTINGS } from '#platform/build-settings';
import { dataAddress } from '#services/data-address';
import { toast } from '#ui/message-bar';
import {
  _pqGet,
  _pqPut,
  photoOwner,
  type PhotoQueueItem,
  removeItem,
  storeUnstored,
  waitingIds,
} from './photo-database';
import { _pqPatch, isPhotoInUse } from './photo-uses';

/**
 * Photos are taken where there is no signal. Their bytes are stored on the device first and go to
 * the image host in the background; until then a record shows them from here.
 */

const RETRY_MS = 15_000;
const HUNG_MS = 5 * 60_000;
const MOST_REFUSALS = 10;

/** Puts a photo where it is to be seen: on a form, or on a saved record as it stands by then. */
type AddPhoto = (photo: Photo) => void;

/** What becomes of the photos that a crew phone takes: no record of this device shows them. */
export const crewPhotoHooks = {
  uploaded: (item: PhotoQueueItem, url: string, publicId?: string): void =>
    void [item, url, publicId],
  /** The image host won't have it, however often it's tried. */
  refused: (item: PhotoQueueItem): void => void item,
};

type HostReply = { secure_url?: string; public_id?: string; error?: { message?: string } };

const uploading = new Set<string>();
/** What a later try may bring up; the timer runs only while there is something here. */
const waiting = new Set<string>();
let _pqTimer: ReturnType<typeof setInterval> | undefined;

/** Adds every picture that was picked, one after another, so that they keep their order. */
export async function addPickedPhotos(
  input: HTMLInputElement,
  label: PhotoLabel,
  folder: string,
  addTo: AddPhoto,
  employeeJobId?: string,
): Promise<void> {
  // The next pick empties the input while these are still being read.
  const files = [...(input.files ?? [])];
  const add = _isDemoMode ? _photoDirect : _photoQueued;
  for (const file of files) {
    // Not every device says what a photo is. The host would refuse anything else for good.
    if (file.type && !file.type.startsWith('image/')) toast(`${file.name} isn’t a photo`);
    else await add(file, label, folder, addTo, employeeJobId);
  }
}

/** Settles when the photo is on its list and on the device; the upload goes on by itself. */
export async function _photoQueued(
  file: File,
  label: PhotoLabel,
  folder: string,
  addTo: AddPhoto,
  employeeJobId?: string,
): Promise<void> {
  const dataUrl = await dataAddress(file).catch(() => null);
  if (!dataUrl) {
    toast('Could not read photo');
    return;
  }
  const createdAt = Date.now();
  const id = freshId('p_');
  const stored = _pqPut({
    id,
    dataUrl,
    folder,
    label,
    createdAt,
    attempts: 0,
    ...(employeeJobId && { employeeJobId }),
  });
  addTo({ id, label, pending: true });
  try {
    await stored;
    toast('Photo saved — uploading…');
  } catch {
    toast('Could not save photo to this device');
  }
  void _pqFlushOne(id);
}

/** The demo's way: the photo stays in the page and goes with it. */
async function _photoDirect(
  file: File,
  label: PhotoLabel,
  _folder: string,
  addTo: AddPhoto,
): Promise<void> {
  const url = await dataAddress(file).catch(() => null);
  if (!url) {
    toast('Could not read photo');
    return;
  }
  addTo({ id: freshId('p_'), label, url });
  toast(`${capitalised(label)} photo added ✓`);
}

/** Fails when no answer comes or it isn't the image host's. */
async function _pqUpload(file: File | string, folder: string): Promise<HostReply> {
  const form = new FormData();
  form.set('file', file);
  form.set('upload_preset', SETTINGS.IMAGE_UPLOAD_PRESET);
  form.set('folder', folder || 'job_photos');
  const response = await fetch(SETTINGS.IMAGE_UPLOAD_URL, {
    method: 'POST',
    body: form,
    signal: AbortSignal.timeout(HUNG_MS),
  });
  return (await response.json()) as HostReply;
}

/** How many photos of the business exist on this device alone, after a last try to send them. */
export async function photosLeftHere(limitMs: number): Promise<number> {
  const count = async () => {
    const items = await Promise.all((await waitingIds()).map(_pqGet));
    return items.filter((item) => item && !item.uploaded && !hasGivenUp(item) && isOurs(item))
      .length;
  };
  if (!(await count())) return 0;
  await settled(flushPhotoQueue(), limitMs);
  return count();
}

/** Tries every photo that waits on this device. */
export async function flushPhotoQueue(): Promise<void> {
  if (_isDemoMode) return;
  await storeUnstored();
  for (const id of await waitingIds()) await _pqFlushOne(id);
}

/** Tries one photo; the timer tries it again where that may help. */
export async function _pqFlushOne(id: string): Promise<void> {
  // A second upload of the same photo would leave two copies on the host.
  if (uploading.has(id)) return;
  uploading.add(id);
  waiting.delete(id);
  try {
    if (await tryUpload(id)) waitFor(id);
  } catch {
    // No signal, or the device's storage didn't answer: it doesn't count as an attempt.
    waitFor(id);
  } finally {
    uploading.delete(id);
  }
}

/** True while a later try may help. */
async function tryUpload(id: string): Promise<boolean> {
  const item = await _pqGet(id);
  if (!item || hasGivenUp(item) || !isOurs(item)) return false;
  // Before a login's first pull no record shows the photo yet, and its address would be lost.
  if (SB_SESSION && !_sbPulled) return true;
  if (item.uploaded) {
    // A merge may have brought back a record as it was before the upload.
    if (_pqPatch(id, item.uploaded)) return true;
    await removeItem(id);
    return false;
  }

  const { secure_url: url, public_id: publicId } = await _pqUpload(item.dataUrl, item.folder);
  if (!url) {
    const refused = { ...item, attempts: item.attempts + 1 };
    await _pqPut(refused);
    if (item.employeeJobId && hasGivenUp(refused)) crewPhotoHooks.refused(refused);
    return true;
  }
  // Somebody has logged out meanwhile, or opened the demo: the photo waits for its business.
  if (!isOurs(item)) return false;
  if (item.employeeJobId) {
    crewPhotoHooks.uploaded(item, url, publicId);
    await removeItem(id);
    return false;
  }
  const uploaded = { url, publicId };
  _pqPatch(id, uploaded);
  // The bytes go with a later try, when the records still show the photo from the image host.
  await _pqPut({ ...item, uploaded });
  return true;
}

/**
 * Whether the lists in memory are those of the business that the photo was taken for. After another
 * page has taken over they show the photo's address, but nobody stores them: the bytes must stay.
 */
function isOurs(item: PhotoQueueItem): boolean {
  return !takenOver && !_isDemoMode && (item.owner ?? photoOwner()) === photoOwner();
}

/** The host won't have it: the photo stays on the device and isn't sent again. */
function hasGivenUp(item: PhotoQueueItem): boolean {
  return item.attempts >= MOST_REFUSALS;
}

function waitFor(id: string): void {
  waiting.add(id);
  _pqTimer ??= setInterval(retry, RETRY_MS);
}

async function retry(): Promise<void> {
  if (_isDemoMode || !waiting.size) {
    clearInterval(_pqTimer);
    _pqTimer = undefined;
  } else if (navigator.onLine) {
    await storeUnstored();
    // A photo that still has to wait joins the set again.
    for (const id of Array.from(waiting)) await _pqFlushOne(id);
  }
}

/** Shows the photos that still wait here: their tiles have no address to load an image from. */
export async function _pqHydrate(place: HTMLElement): Promise<void> {
  for (const image of place.querySelectorAll<HTMLImageElement>('img[data-photo]:not([src])')) {
    const item = await _pqGet(image.dataset.photo ?? '').catch(() => null);
    // The upload may have ended in the meantime.
    if (!item || image.hasAttribute('src')) continue;
    image.src = item.dataUrl;
    const note = image.closest('.photo')?.querySelector('.photo-note');
    if (note && hasGivenUp(item)) note.textContent = 'not uploaded';
  }
}

/**
 * Gives up the bytes of a photo that was taken off a form. They may be the only copy: they stay
 * while a saved record or another open form still shows the photo.
 */
export async function _pqDel(photoId: string): Promise<void> {
  const item = await _pqGet(photoId);
  // Asked after a wait, in which the caller has taken the photo off its own list.
  if (item && !isPhotoInUse(photoId)) await removeItem(photoId);
}
