import { notBuilt } from '#core/not-built';

export function _voiceTimerStart(): void {
  notBuilt('_voiceTimerStart');
}

export function _voiceTimerStop(): void {
  notBuilt('_voiceTimerStop');
}

export function _voiceTimerCheck(): void {
  notBuilt('_voiceTimerCheck');
}
