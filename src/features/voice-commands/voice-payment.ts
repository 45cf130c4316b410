import { notBuilt } from '#core/not-built';

export function _voiceRecordPayment(): void {
  notBuilt('_voiceRecordPayment');
}
