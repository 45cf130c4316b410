import { notBuilt } from '#core/not-built';

export function _voiceReschedule(): void {
  notBuilt('_voiceReschedule');
}
