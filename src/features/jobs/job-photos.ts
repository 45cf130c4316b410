/*
 * Holds the photos of the open job form in jobDraft and adds others straight to a saved job.
 * Picked files are read in the background, and a callback decides for each finished photo where it
 * goes. Changes to the form's list repaint its preview.
 */
import { guarded } from '#core/guard';
import type { Photo, PhotoLabel } from '#core/types';
import { _pqDel, _pqHydrate, addPickedPhotos } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { addPhoto } from '#features/photos/photo-uses';
import { element, paint } from '#ui/paint';
import { jobDraft } from './job-draft';

const FOLDER = 'job_photos';

/** Adds photos to the job form; those still being read when it is saved join the saved job. */
export function addJobPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  // Both are taken when the photos are picked, so one that is read late still reaches its own
  // form, even if another has been opened since. Whether that form was saved is looked up only
  // when the photo arrives.
  const { opened, _jobPhotos } = jobDraft;
  void addPickedPhotos(input, label, FOLDER, (photo) => {
    if (opened.savedAs) {
      addPhoto('jobs', opened.savedAs, photo);
    } else {
      _jobPhotos.push(photo);
      renderJobPhotoPreview();
    }
  });
}

/** Adds photos to a saved job at once. */
export function addJobDetailPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  void addPickedPhotos(input, label, FOLDER, (photo) => addPhoto('jobs', jobId, photo));
}

export function loadJobPhotos(photos: readonly Photo[]): void {
  // A new list for each opening keeps the record's own list unchanged when photos are added or
  // removed.
  jobDraft._jobPhotos = [...photos];
  renderJobPhotoPreview();
}

function renderJobPhotoPreview(): void {
  paint('job-photos-preview', photoTiles(jobDraft._jobPhotos, removeJobPhoto));
  // This works on the painted tiles, so it has to follow the paint.
  void _pqHydrate(element('job-photos-preview'));
}

function removeJobPhoto(photo: Photo): void {
  jobDraft._jobPhotos.splice(jobDraft._jobPhotos.indexOf(photo), 1);
  renderJobPhotoPreview();
  guarded('photo bytes', () => _pqDel(photo.id));
}
