import { guarded } from '#core/guard';
import { settled, wait } from '#core/waits';
import { plugin } from '#platform/browser-adapter';
import { _voiceResolveAuMale } from './voice-choice';
import { _wakeNativeAvail } from './wake-plugin';

/** Everything that the assistant says aloud goes through here. */

const MS_A_LETTER = 95;
const LONGEST_LOUD_WAIT_MS = 1200;

interface LoudLease {
  /** The phone's audio is loud. */
  ready: Promise<unknown>;
  release(): void;
}

/**
 * While a read-back holds the phone's audio loud, the wake word must not start: its capture would
 * switch the audio back to the quiet mode in mid-sentence.
 */
let _loudRefs = 0;
let _loudOnP: Promise<unknown> | null = null;

/** Stops a text, too, that still waits for the phone's audio. */
let speechStops = 0;

export function isSpeakingLoud(): boolean {
  return _loudRefs > 0;
}

/**
 * Reads a text aloud, and answers when it has been said; never fails. Speech engines stall, so that
 * it waits no longer than the text can take.
 */
export async function _voiceSpeak(text: string | null | undefined): Promise<void> {
  const speech = plugin('TextToSpeech');
  const spoken = speakable(text ?? '');
  if (!speech || !spoken) return;
  const ceiling = Math.max(2500, spoken.length * MS_A_LETTER + 1500);
  const lease = _loudAcquire();
  const stops = speechStops;
  const speak = async () => {
    await settled(lease.ready, LONGEST_LOUD_WAIT_MS);
    const voice = await _voiceResolveAuMale();
    if (speechStops !== stops) return;
    const options = { text: spoken, lang: 'en-AU', rate: 1, pitch: 1, volume: 1 };
    await speech.speak(voice === null ? options : { ...options, voice });
  };
  await settled(speak(), ceiling);
  lease.release();
}

/** Engines stop at, or spell out, what stands for a word in writing. */
function speakable(text: string): string {
  return text
    .replace(/&amp;/gi, ' and ')
    .replace(/&nbsp;|&#\d+;/gi, ' ')
    .replaceAll('&', ' and ')
    .replace(/(\w)\/(\w)/g, '$1, $2')
    .replace(/\s+/g, ' ')
    .trim();
}

export function _voiceTtsStop(): void {
  speechStops++;
  guarded('stop speech', () => plugin('TextToSpeech')?.stop?.());
}

/** The first holder switches the phone's audio loud, the last one back. */
function _loudAcquire(): LoudLease {
  const wake = guarded('wake plug-in', _wakeNativeAvail);
  if (!wake?.setLoud) return { ready: Promise.resolve(), release: () => {} };

  const setLoud = (on: boolean) => wake.setLoud!({ on });
  _loudRefs++;
  if (_loudRefs === 1) {
    _loudOnP = wait(0)
      .then(() => setLoud(true))
      .catch(() => {});
  }
  let isHeld = true;
  return {
    ready: _loudOnP ?? Promise.resolve(),
    release() {
      if (!isHeld) return;
      isHeld = false;
      _loudRefs--;
      if (_loudRefs > 0) return;
      _loudOnP = null;
      guarded('quiet audio', () => setLoud(false));
    },
  };
}
