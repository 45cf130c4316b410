import { notBuilt } from '#core/not-built';
import type { Photo, PhotoLabel } from '#core/types';

export function flushPhotoQueue(): void {
  notBuilt('flushPhotoQueue');
}

export function _photoQueued(
  file: File,
  label: PhotoLabel,
  folder: string,
  list: Photo[],
  repaint: () => void,
): void {
  notBuilt('_photoQueued');
  void [file, label, folder, list, repaint];
}

export function _photoDirect(
  file: File,
  label: PhotoLabel,
  folder: string,
  list: Photo[],
  repaint: () => void,
): void {
  notBuilt('_photoDirect');
  void [file, label, folder, list, repaint];
}

export function _pqHydrate(place: HTMLElement): void {
  notBuilt('_pqHydrate');
  void place;
}

export async function _pqDel(photoId: string): Promise<void> {
  notBuilt('_pqDel');
  void photoId;
}
