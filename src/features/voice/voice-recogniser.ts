import { settled } from '#core/waits';
import { plugin } from '#platform/browser-adapter';
import type { SpeechRecogniser } from '#platform/phone-plugins';

/** The phone's speech recogniser. Browsers and the desktop have none. */

const LONGEST_STOP_MS = 500;

/** Null until somebody has answered. */
let _srPermState: 'granted' | 'denied' | null = null;
let _srPermReq: Promise<boolean> | null = null;

export function _srPlugin(): SpeechRecogniser | null {
  return plugin('SpeechRecognition') ?? null;
}

/** Whether a spoken answer can be heard at all: elsewhere every confirmation is a tap. */
export function _voiceCanHearAnswers(): boolean {
  return _srPlugin() !== null;
}

/** Its own stop may never say that it has ended. */
export async function _srStopSafe(): Promise<void> {
  const recogniser = _srPlugin();
  if (!recogniser) return;
  const stop = async () => recogniser.stop();
  await settled(stop(), LONGEST_STOP_MS);
}

/** Asks for permission to recognise speech where it isn't there yet; never fails. */
export function _voiceEnsureSrPerm(): Promise<boolean> {
  const recogniser = _srPlugin();
  if (!recogniser) return Promise.resolve(false);
  if (_srPermState === 'granted') return Promise.resolve(true);
  _srPermReq ??= askPermission(recogniser).finally(() => (_srPermReq = null));
  return _srPermReq;
}

async function askPermission(recogniser: SpeechRecogniser): Promise<boolean> {
  try {
    const answer = recogniser.requestPermissions
      ? await recogniser.requestPermissions()
      : await recogniser.requestPermission?.();
    const isGranted = readPermission(answer);
    _srPermState = isGranted ? 'granted' : 'denied';
    return isGranted;
  } catch {
    _srPermState = null;
    return false;
  }
}

/** Plug-ins answer in different ways, some not at all: then it's granted. */
function readPermission(answer: unknown): boolean {
  if (typeof answer === 'boolean') return answer;
  const { speechRecognition, permission } = (answer ?? {}) as Record<string, unknown>;
  if (speechRecognition !== undefined) return speechRecognition === 'granted';
  if (permission !== undefined) return permission === true || permission === 'granted';
  return true;
}
