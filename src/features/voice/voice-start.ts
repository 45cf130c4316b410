import { guarded } from '#core/guard';
import { isEmployeeDevice } from '#data/roles';
import { watchMicrophoneLease } from './microphone-lease';
import { _wakePause, _wakeStart } from './wake-capture';
import { _wakeArm, _wakeDisarm } from './wake-loop';
import { _wakeNativeBind } from './wake-plugin';
import { _wakeRenderChip, readWakeSwitch } from './wake-switch';
import { wakeWord } from './wake-word';

/** The app has drawn its first picture by then. */
const FIRST_START_MS = 800;

/** Starts listening for the wake word. The page switches it off again where there is none. */
export function _voiceBoot(): void {
  readWakeSwitch();
  if (voiceCrewLockdown()) return;
  _wakeRenderChip();
  _wakeNativeBind();
  _wakeArm();
  watchMicrophoneLease();
  if (wakeWord._wakeEnabled && !document.hidden)
    setTimeout(() => void _wakeStart(), FIRST_START_MS);
}

/**
 * What is said on site is nobody's order: a crew member's phone never listens. Hiding the buttons
 * isn't enough, since the wake word would hold a microphone open all day. True on a crew phone.
 */
export function voiceCrewLockdown(): boolean {
  if (!isEmployeeDevice()) return false;
  for (const id of ['voice-dev-btn', 'voice-dev-row']) {
    document.getElementById(id)?.toggleAttribute('hidden', true);
  }
  wakeWord._wakeEnabled = false;
  guarded('pause the wake word', _wakePause);
  _wakeDisarm();
  return true;
}
