import { notBuilt } from '#core/not-built';

export function _voiceSendEmail(): void {
  notBuilt('_voiceSendEmail');
}
