import { notBuilt } from '#core/not-built';

export function _voiceCommitJob(): void {
  notBuilt('_voiceCommitJob');
}
