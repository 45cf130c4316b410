import { notBuilt } from '#core/not-built';

export async function _voiceConfirmRound(readBack: boolean | 'slot'): Promise<void> {
  notBuilt('_voiceConfirmRound');
  void readBack;
}

export function voiceDiscardPending(): void {
  notBuilt('voiceDiscardPending');
}
