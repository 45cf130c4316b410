import { notBuilt } from '#core/not-built';

export function _voiceMarkDone(): void {
  notBuilt('_voiceMarkDone');
}
