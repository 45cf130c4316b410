import { notBuilt } from '#core/not-built';

/** True when it closed an open photo. */
export function closePhotoOverlay(): boolean {
  notBuilt('closePhotoOverlay');
  return false;
}
