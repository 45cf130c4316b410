import { _screenStack } from '#ui/screens';
import { _vlogSet, _vlogStart } from './voice-log';
import { _voiceResetUI } from './voice-panel';
import { _voiceStartWhisper } from './voice-capture';
import { openVoice } from './voice-screen';
import { isIdle, sameTake, voice } from './voice-session';
import { wakeWord } from './wake-word';

/**
 * The wake phrase was heard: opens the voice screen, and starts a take when the sound that says so
 * is over. Nothing happens in the middle of anything else.
 */
export async function startSpokenTake(acknowledge: () => Promise<unknown>): Promise<void> {
  if (wakeWord._wakeHandoff || !isIdle()) return;
  wakeWord._wakeHandoff = true;
  wakeWord._wakeNativeRunning = false;
  _vlogStart('native');
  _vlogSet('finish', 'wake-word');
  if (_screenStack.at(-1) === 'm-voice') _voiceResetUI();
  else openVoice();

  const isOn = sameTake();
  await acknowledge();
  wakeWord._wakeHandoff = false;
  // Whoever has closed the screen meanwhile, or tapped the mic, wants no other take.
  if (!isOn() || !isIdle()) return;
  voice._voiceWakeTake = true;
  await _voiceStartWhisper();
}
