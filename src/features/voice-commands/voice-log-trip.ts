import { notBuilt } from '#core/not-built';

export function _voiceLogTrip(): void {
  notBuilt('_voiceLogTrip');
}
