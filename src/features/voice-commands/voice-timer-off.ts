/*
 * Stops a request that needs job timers: false lets the caller carry on, while true means that the
 * refusal was already shown, spoken and logged.
 */
import { timerEnabled } from '#features/timer/job-timer';
import { _vlogEnd, _vlogSet } from '#features/voice/voice-log';
import { _voiceSetStatus } from '#features/voice/voice-panel';
import { voice } from '#features/voice/voice-session';
import { _voiceSpeak } from '#features/voice/voice-speech';
import { _wakeRearmNow } from '#features/voice/wake-capture';

/** Where job timers are off, it says so, and the dialogue ends there. */
export function _voiceTimerOff(): boolean {
  if (timerEnabled()) return false;
  voice._voiceState = 'idle';
  _voiceSetStatus('Job timer is off');
  // Not awaited, so the steps below run without waiting for the speech to finish.
  void _voiceSpeak(
    'The job timer is switched off. Turn it on in Settings and I’ll time your jobs.',
  );
  _vlogSet('out', 'timer:disabled');
  _vlogEnd('timer-disabled');
  _wakeRearmNow();
  return true;
}
