import { _voiceSetStatus } from '#features/voice/voice-panel';
import { _voiceRound } from '#features/voice/voice-rounds';
import { voice } from '#features/voice/voice-session';
import { _voiceConfirmRound } from './voice-confirmation';
import { _voiceBatchListen } from './voice-invoice-batch';
import { _voiceMarkDoneInvListen } from './voice-invoice-offer';

/** The mic was tapped while a card waits for its answer: listens once more. */
export function askAgain(): Promise<void> {
  const { _voiceBatch, _voiceMarkDoneInv } = voice;
  if (!_voiceBatch && !_voiceMarkDoneInv) return _voiceConfirmRound(false);
  _voiceSetStatus('Listening…');
  return _voiceRound(_voiceBatch ? _voiceBatchListen : _voiceMarkDoneInvListen);
}
