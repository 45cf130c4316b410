import { guarded } from '#core/guard';
import type { Photo, PhotoLabel } from '#core/types';
import { lists } from '#data/lists';
import { K, save } from '#data/store';
import { _pqDel, _pqHydrate, addPickedPhotos } from '#features/photos/photo-queue';
import { photoTiles } from '#features/photos/photo-tiles';
import { renderWeek } from '#features/schedule/schedule';
import { element, paint } from '#ui/paint';
import { jobDraft } from './job-draft';
import { renderJobs } from './job-list';
import { findJob } from './job-record';

const FOLDER = 'job_photos';

/** Adds photos to the job form; those still being read when it is saved join the saved job. */
export function addJobPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  const { opened, _jobPhotos } = jobDraft;
  void addPickedPhotos(
    input,
    label,
    FOLDER,
    () => (opened.savedAs ? photosOf(opened.savedAs) : _jobPhotos),
    () => (opened.savedAs ? photosChanged() : renderJobPhotoPreview()),
  );
}

/** Adds photos to a saved job at once. */
export function addJobDetailPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  void addPickedPhotos(input, label, FOLDER, () => photosOf(jobId), photosChanged);
}

/** Asked for with every picture: a pull may put another record in its place in the meantime. */
function photosOf(jobId: string): Photo[] {
  const job = findJob(jobId);
  return job ? (job.photos ??= []) : [];
}

function photosChanged(): void {
  save(K.jobs, lists.jobs);
  guarded('schedule', renderWeek);
  guarded('jobs', renderJobs);
}

export function loadJobPhotos(photos: readonly Photo[]): void {
  jobDraft._jobPhotos = [...photos];
  renderJobPhotoPreview();
}

export function renderJobPhotoPreview(): void {
  paint('job-photos-preview', photoTiles(jobDraft._jobPhotos, removeJobPhoto));
  void _pqHydrate(element('job-photos-preview'));
}

function removeJobPhoto(photo: Photo): void {
  jobDraft._jobPhotos.splice(jobDraft._jobPhotos.indexOf(photo), 1);
  renderJobPhotoPreview();
  guarded('photo bytes', () => _pqDel(photo.id));
}
