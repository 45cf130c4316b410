import { notBuilt } from '#core/not-built';

export function _voiceNavJob(): void {
  notBuilt('_voiceNavJob');
}
