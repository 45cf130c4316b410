import { notBuilt } from '#core/not-built';

export function _voiceOmwJob(): void {
  notBuilt('_voiceOmwJob');
}
