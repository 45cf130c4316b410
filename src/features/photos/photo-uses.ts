import { guarded } from '#core/guard';
import type { Photo } from '#core/types';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { draft } from '#features/documents/doc-draft';
import { renderDocs } from '#features/documents/doc-list';
import { renderExp } from '#features/expenses/expenses';
import { jobDraft } from '#features/jobs/job-draft';
import { renderJobs } from '#features/jobs/job-list';
import { renderWeek } from '#features/schedule/schedule';
import { cldUrl } from './image-delivery';

/** Where a photo of the queue is shown: open forms and saved records know it by its id. */

interface WithPhotos {
  photos?: Photo[];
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

/** Gives an uploaded photo its address wherever it is shown, and saves the records that have it. */
export function _pqPatch(id: string, url: string, publicId?: string): void {
  const patch = (records: readonly WithPhotos[]): boolean => {
    const photos = records.flatMap((record) => record.photos ?? []).filter((one) => one.id === id);
    for (const photo of photos) {
      Object.assign(photo, { url, publicId });
      delete photo.pending;
    }
    return photos.length > 0;
  };
  patch([{ photos: jobDraft._jobPhotos }, { photos: draft._docPhotos }]);
  if (patch(lists.jobs)) {
    save(K.jobs, lists.jobs);
    guarded('schedule', renderWeek);
    guarded('jobs', renderJobs);
  }
  if (patch(lists.docs)) {
    save(K.docs, lists.docs);
    guarded('documents', renderDocs);
  }
  const receipts = lists.exps.filter((expense) => expense.receiptPending === id);
  for (const expense of receipts) {
    expense.receiptUrl = url;
    delete expense.receiptPending;
  }
  if (receipts.length) {
    save(K.exp, lists.exps);
    guarded('expenses', renderExp);
  }
  _pqPatchThumb(id, url);
}

/** Changes this one picture in place: a redrawn gallery would flicker with every upload of many. */
function _pqPatchThumb(id: string, url: string): void {
  for (const image of document.querySelectorAll<HTMLImageElement>('img[data-photo]')) {
    if (image.dataset.photo !== id) continue;
    image.src = cldUrl(url, 'thumb');
    image.closest('.photo')?.classList.remove('pending');
  }
}
