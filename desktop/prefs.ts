/** What this computer remembers of the host itself, in one small file of the user-data folder. */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { app } from 'electron';
import { messageOf } from './message-of';

export interface DesktopPrefs {
  /** The start-at-login value last written. The operating system's login item is the truth. */
  autoStart?: boolean;
  /** The first start's default has been applied, or the user has chosen. */
  autoStartInitialised?: boolean;
  /** The notice that closing only hides the window has been shown. */
  hideExplained?: boolean;
}

export function prefsPath(): string {
  return join(app.getPath('userData'), 'desktop-prefs.json');
}

export function readPrefs(): DesktopPrefs {
  try {
    return (JSON.parse(readFileSync(prefsPath(), 'utf8')) as DesktopPrefs | null) ?? {};
  } catch {
    return {};
  }
}

/** Merges the patch into what is stored, so that what other code keeps there survives. */
export function writePrefs(patch: DesktopPrefs): DesktopPrefs {
  const prefs = { ...readPrefs(), ...patch };
  try {
    mkdirSync(dirname(prefsPath()), { recursive: true });
    writeFileSync(prefsPath(), JSON.stringify(prefs, null, 2));
  } catch (failure) {
    console.log(`[TRAY] could not save prefs: ${messageOf(failure)}`);
  }
  return prefs;
}
