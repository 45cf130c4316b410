import { notBuilt } from '#core/not-built';

export function _voiceSendDoc(): void {
  notBuilt('_voiceSendDoc');
}
