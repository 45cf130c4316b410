import { notBuilt } from '#core/not-built';

export function openPhotoScan(): void {
  notBuilt('openPhotoScan');
}
