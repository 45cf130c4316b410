import { voice } from './voice-session';
import { stopListening } from './voice-listening';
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
  const isOn = () => voice._voiceConfirmGen === round && voice._voiceTake === take;
  voice._voiceConfirmBusy = true;
  try {
    await steps(isOn);
  } finally {
    if (isOn()) voice._voiceConfirmBusy = false;
  }
}

/** For every tap that decides, cancels or goes on elsewhere: the round falls silent and deaf. */
export function _voiceEndRound(): void {
  voice._voiceConfirmGen++;
  voice._voiceConfirmBusy = false;
  _voiceTtsStop();
  stopListening();
}
