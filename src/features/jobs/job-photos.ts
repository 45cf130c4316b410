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

const FOLDER = 'job_photos';

/** Adds photos to the job form: the job has them once the form is saved. */
export function addJobPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  void addPickedPhotos(input, label, FOLDER, jobDraft._jobPhotos, renderJobPhotoPreview);
}

/** Adds photos to a saved job at once. */
export function addJobDetailPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  const photosNow = (): Photo[] => {
    const job = lists.jobs.find(({ id }) => id === jobId);
    return job ? (job.photos ??= []) : [];
  };
  void addPickedPhotos(input, label, FOLDER, photosNow, () => {
    save(K.jobs, lists.jobs);
    guarded('schedule', renderWeek);
    guarded('jobs', renderJobs);
  });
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
