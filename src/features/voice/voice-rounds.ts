import { stopListening } from './voice-listening';
import { _voiceMicVisual, _voiceSetStatus, isPanelCovered } from './voice-panel';
import { voice } from './voice-session';
import { _voiceTtsStop } from './voice-speech';

/**
 * Runs one round of speaking and listening. Its steps ask after every wait whether it's still on: a
 * tap, a newer round or the end of the take may have ended it meanwhile.
 *
 *     await _voiceRound(async (isOn) => {
 *       await _voiceSpeak('Shall I save it?');
 *       if (!isOn()) return;
 *       const { verdict } = await _voiceListenMatch(7000, judge);
 *       if (!isOn()) return;
 *       …
 *     });
 */
export async function _voiceRound(
  steps: (isOn: () => boolean) => void | Promise<void>,
): Promise<void> {
  _voiceEndRound();
  const { _voiceConfirmGen: round, _voiceTake: take } = voice;
  const isCurrent = () => voice._voiceConfirmGen === round && voice._voiceTake === take;
  const isOn = () => {
    if (isCurrent() && isPanelCovered()) _voiceCutOff();
    return isCurrent();
  };
  voice._voiceConfirmBusy = true;
  try {
    await steps(isOn);
  } finally {
    if (isCurrent()) voice._voiceConfirmBusy = false;
  }
}

/**
 * Another screen lies over the cards: what is said there is no answer to them. They keep what waits
 * on them, and the mic asks again.
 */
export function _voiceCutOff(): void {
  // What only says a last word may do so.
  if (!voice._voiceConfirmBusy || voice._voiceState !== 'confirming') return;
  _voiceEndRound();
  _voiceMicVisual(false);
  _voiceSetStatus('Stopped listening — tap the mic, or a button below');
  const { _voicePendingJob, _voiceBatch, _voiceMarkDoneInv } = voice;
  if (!_voicePendingJob && !_voiceBatch && !_voiceMarkDoneInv) voice._voiceState = 'idle';
}

/** For every tap that decides, cancels or goes on elsewhere: the round falls silent and deaf. */
export function _voiceEndRound(): void {
  voice._voiceConfirmGen++;
  voice._voiceConfirmBusy = false;
  _voiceTtsStop();
  // Deaf at once; whoever listens next waits until the microphone is free.
  void stopListening();
}
