import type { Expense, Photo } from '#core/types';
import { lists } from '#data/lists';
import { amend, change, find } from '#data/records';
import { draft } from '#features/documents/doc-draft';
import { receiptLanded } from '#features/expenses/receipt-badge';
import { jobDraft } from '#features/jobs/job-draft';
import { cldUrl } from './image-delivery';

/** Where a photo of the queue is shown: open forms and saved records know it by its id. */

/** Where the image host keeps a photo. */
export interface UploadedPhoto {
  url: string;
  publicId?: string;
}

interface WithPhotos {
  readonly id: string;
  readonly photos?: readonly Photo[];
}

/** Adds a photo to a saved record as it stands by now: reading a picture takes a while. */
export function addPhoto(name: 'jobs' | 'docs', recordId: string, photo: Photo): void {
  const photos = find(name, recordId)?.photos ?? [];
  change(name, recordId, { photos: [...photos, photo] });
}

export function isPhotoInUse(id: string): boolean {
  const isIt = (photo: Photo) => photo.id === id;
  const shows = ({ photos }: WithPhotos) => photos?.some(isIt) ?? false;
  return (
    jobDraft._jobPhotos.some(isIt) ||
    draft._docPhotos.some(isIt) ||
    lists.jobs.some(shows) ||
    lists.docs.some(shows) ||
    lists.exps.some((expense) => expense.receiptPending === id)
  );
}

/**
 * Gives an uploaded photo its address wherever it is shown without one; answers whether that was
 * anywhere.
 */
export function _pqPatch(id: string, { url, publicId }: UploadedPhoto): boolean {
  const waits = (photo: Photo) => photo.id === id && !photo.url;
  const mended = (photo: Photo) =>
    waits(photo) ? { ...photo, url, publicId, pending: undefined } : photo;
  const waiting = ({ photos }: WithPhotos) => photos?.some(waits) ?? false;

  const forms = [jobDraft._jobPhotos, draft._docPhotos].filter((photos) => photos.some(waits));
  // The lists stay the same ones: pictures that are still being read join them.
  for (const photos of forms) photos.splice(0, photos.length, ...photos.map(mended));
  const jobs = lists.jobs.filter(waiting);
  for (const job of jobs) amend('jobs', job.id, { photos: job.photos?.map(mended) });
  const docs = lists.docs.filter(waiting);
  for (const doc of docs) amend('docs', doc.id, { photos: doc.photos?.map(mended) });
  const receipts = lists.exps.filter((expense: Expense) => expense.receiptPending === id);
  for (const expense of receipts) {
    amend('exps', expense.id, { receiptUrl: url, receiptPending: undefined });
  }
  const isAwaited = receiptLanded(id, url);
  _pqPatchThumb(id, url);
  return isAwaited || forms.length + jobs.length + docs.length + receipts.length > 0;
}

/** Changes this one picture in place: a redrawn gallery would flicker with every upload of many. */
function _pqPatchThumb(id: string, url: string): void {
  for (const image of document.querySelectorAll<HTMLImageElement>('img[data-photo]')) {
    if (image.dataset.photo !== id) continue;
    image.src = cldUrl(url, 'thumb');
    image.closest('.photo')?.classList.remove('pending');
  }
}
