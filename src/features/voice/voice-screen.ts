import { notBuilt } from '#core/not-built';

export function voiceRenderTtsPicker(): void {
  notBuilt('voiceRenderTtsPicker');
}

export function _voiceAllowSleep(): void {
  notBuilt('_voiceAllowSleep');
}
