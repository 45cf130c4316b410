import { isIdle } from './voice-session';
import { wakeWord } from './wake-word';

/** The system's own windows hide the page for a moment, too. */
const REAL_BACKGROUND_MS = 1200;

let _wakeHiddenAt = 0;

/** Notes whether the page can be seen, from now on. */
export function noteVisibility(): void {
  _wakeHiddenAt = document.hidden ? Date.now() : 0;
}

/** Whether the app is really in the background, where it mustn't hold a microphone open. */
export function _wakeIsRealBackground(): boolean {
  // The phone's recogniser hides the page while somebody answers.
  if (!document.hidden || wakeWord._wakeHandoff || !isIdle()) return false;
  _wakeHiddenAt ||= Date.now();
  return Date.now() - _wakeHiddenAt > REAL_BACKGROUND_MS;
}
