import { notBuilt } from '#core/not-built';
import type { Photo } from '#core/types';

export function generatePhotoGalleryLink(record: {
  id: string;
  number?: string;
  customerName?: string;
  photos?: Photo[];
}): string | null {
  notBuilt('generatePhotoGalleryLink');
  void record;
  return null;
}
