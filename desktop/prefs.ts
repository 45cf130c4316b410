/** What this computer remembers of the host itself. */
import { messageOf } from '#core/guard';
import { readState, writeState } from './stored-state';

const FILE = 'desktop-prefs.json';

interface DesktopPrefs {
  /** The start-at-login value last written. The operating system's login item is the truth. */
  autoStart?: boolean;
  /** The first start's default has been applied, or the user has chosen. */
  autoStartInitialised?: boolean;
  /** The notice that closing only hides the window has been shown. */
  hideExplained?: boolean;
}

export function readPrefs(): DesktopPrefs {
  return readState(FILE);
}

export function writePrefs(patch: DesktopPrefs): void {
  try {
    writeState(FILE, patch);
  } catch (failure) {
    console.log(`[TRAY] could not save prefs: ${messageOf(failure)}`);
  }
}
