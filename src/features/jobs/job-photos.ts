import { notBuilt } from '#core/not-built';
import type { PhotoLabel } from '#core/types';

export function addJobPhoto(input: HTMLInputElement, label: PhotoLabel): void {
  notBuilt('addJobPhoto');
  void [input, label];
}

export function addJobDetailPhoto(input: HTMLInputElement, label: PhotoLabel, jobId: string): void {
  notBuilt('addJobDetailPhoto');
  void [input, label, jobId];
}
