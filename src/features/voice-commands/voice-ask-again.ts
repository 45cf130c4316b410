import { _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceConfirmRound } from './voice-confirmation';
import { _voiceBatchListen } from './voice-invoice-batch';
import { _voiceMarkDoneInvListen } from './voice-invoice-offer';

/** The mic was tapped while a card waits for its answer: listens once more. */
export function askAgain(): Promise<void> {
  if (voice._voiceBatch) return _voiceRound(_voiceBatchListen);
  if (voice._voiceMarkDoneInv) return _voiceRound(_voiceMarkDoneInvListen);
  return _voiceConfirmRound(false);
}
