/** Photos of the work: on the phone at once, with the owner as soon as they're uploaded. */
import type { PhotoLabel } from '#core/types';
import type { PhotoQueueItem } from '#features/photos/photo-database';
import { addPickedPhotos } from '#features/photos/photo-queue';
import { empPush } from './phone-outbox';
import { noteRefused } from './phone-news';
import { changeJob } from './phone-store';

const FOLDER = 'job_photos';

export function addEmpJobPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  void addPickedPhotos(
    input,
    label,
    FOLDER,
    (photo) =>
      changeJob(jobId, ({ photos = [] }) => ({
        photos: [...photos, { ...photo, _crewLocal: true }],
      })),
    jobId,
  );
}

/** It stays on this phone. Nothing there shows a receipt, so somebody has to say it. */
export function empPhotoRefused({ kind }: PhotoQueueItem): void {
  noteRefused(kind === 'receipt' ? 'The photo of a receipt' : 'A photo');
}

/** The image host has taken a photo or a receipt: now the owner can hear of it. */
export function empPhotoUploaded(item: PhotoQueueItem, url: string, publicId = ''): void {
  const { id, employeeJobId: jobId = '', createdAt: at, label, kind } = item;
  if (kind === 'receipt') {
    void empPush('expense.receipt', { at, url }, `exprcpt_${jobId}_${at}`);
    return;
  }
  changeJob(jobId, ({ photos = [] }) => ({
    photos: photos.map((photo) =>
      photo.id === id ? { ...photo, url, publicId, pending: false } : photo,
    ),
  }));
  void empPush('photo.added', { jobId, photo: { id, url, publicId, label }, at }, `photo_${id}`);
}
