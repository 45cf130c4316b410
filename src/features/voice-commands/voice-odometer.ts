import { notBuilt } from '#core/not-built';

export function _voiceSetOdometer(): void {
  notBuilt('_voiceSetOdometer');
}
