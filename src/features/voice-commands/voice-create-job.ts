import { notBuilt } from '#core/not-built';

export function _voiceCreateJob(): void {
  notBuilt('_voiceCreateJob');
}
