/*
 * Scores the device's voices, remembers which one to speak with, and fills the picker on the voice
 * screen. A stored pick wins if the device still lists it; otherwise the highest score does. The
 * result is a place in the device's own list, so it is noted before any sorting. The found place
 * is cached as a promise, and voiceTestTts drops it so that a new pick takes effect.
 */
import { guarded } from '#core/guard';
import { readText, removeKey, writeText } from '#data/storage';
import type { SpeechVoice } from '#platform/browser-speech';
import { plugin } from '#platform/browser-adapter';
import { element, html, live, paint, type TemplateResult } from '#ui/paint';
import { _voiceSpeak } from './voice-speech';

/**
 * Which voice reads aloud: an Australian one that sounds like a person, where the device has one,
 * or whichever was picked. The pick is kept by the voice's name, since its place in the list changes.
 */

const CHOICE_KEY = 'vlm_tts_voice';
const TEST_SENTENCE = 'New job for Banksia Street Cafe. Tap replacement. Tomorrow at 8am.';

/**
 * The first start that fits counts, so plain “en” has to stay last: it would also fit “en-au” and
 * give it 25 points instead of 100.
 */
const ACCENTS: readonly [tag: string, points: number][] = [
  ['en-au', 100],
  ['en-nz', 70],
  ['en-gb', 55],
  ['en', 25],
];
const GOOD_ENGINE = /google|natural|neural|premium|enhanced|siri|online/i;
const POOR_ENGINE =
  /espeak|festival|flite|pico|robo|microsoft (david|zira|mark|hazel|george|susan) desktop/i;
const POOR_NAME = /^english \(/i;
const KNOWN_MALE = /en-au-x-au[bd]/i;
/**
 * The parts of the list are joined as they stand, so each but the last needs its space at the end,
 * or two names would melt into one.
 */
const FEMALE = wordsOf(
  'female woman karen catherine samantha victoria serena moira fiona tessa zira hazel susan linda ' +
    'aria jenny michelle ana natasha clara libby sonia emily joanna salli kimberly',
);
const MALE = wordsOf(
  'male man lee gordon william james russell daniel aaron fred arthur rishi oliver reed rocko ' +
    'albert ralph david mark george guy liam thomas ryan brandon christopher eric roger steffan',
);

/** What phones tell of a voice beyond what browsers do. */
interface Voice extends Partial<SpeechVoice> {
  localService?: boolean;
  default?: boolean;
}

let _voiceTtsVoicePromise: Promise<number | null> | null = null;

/** The place of the voice to speak with; null leaves it to the device. Found once a session. */
export function _voiceResolveAuMale(): Promise<number | null> {
  // The catch is inside what is cached: a failed search stays null, and isn't repeated, until
  // voiceTestTts clears it.
  _voiceTtsVoicePromise ??= findVoice().catch(() => null);
  return _voiceTtsVoicePromise;
}

async function findVoice(): Promise<number | null> {
  const voices = await listVoices();
  const choice = readText(CHOICE_KEY);
  // Searched in the unsorted list, because the index itself is the answer. Without a stored pick
  // nothing fits and the result is -1.
  const chosen = voices.findIndex(
    ({ name, voiceURI }) => choice && (voiceURI === choice || name === choice),
  );
  if (chosen >= 0) return chosen;
  return bestFirst(voices)[0]?.at ?? null;
}

async function listVoices(): Promise<readonly Voice[]> {
  return (await plugin('TextToSpeech')?.getSupportedVoices?.())?.voices ?? [];
}

/**
 * Drops voices that aren't English, which score -1000; no other score gets near that. Equal scores
 * keep the device's order.
 */
function bestFirst(voices: readonly Voice[]): { voice: Voice; at: number }[] {
  return voices
    .map((voice, at) => ({ voice, at, score: _ttsScore(voice) }))
    .filter(({ score }) => score > -1000)
    .sort((one, other) => other.score - one.score);
}

/**
 * Adds up accent, engine and name. A local “Lee (Premium)” tagged en_AU gets 100 + 60 + 25 = 185;
 * a plain “Karen” in en-AU that is the default gets 100 - 5 + 5 = 100.
 */
export function _ttsScore(voice: Voice): number {
  const name = voice.name ?? '';
  const both = `${name} ${voice.voiceURI ?? ''}`;
  const tag = tagOf(voice).toLowerCase();
  const accent = ACCENTS.find(([start]) => tag.startsWith(start));
  if (!accent) return -1000;
  let score = accent[1];
  // The 120 outweigh the best accent: an Australian voice from a poor engine falls to -20, below
  // any ordinary English one at 25.
  if (POOR_ENGINE.test(both) || POOR_NAME.test(name)) score -= 120;
  if (GOOD_ENGINE.test(both)) score += 60;
  if (voice.localService === false) score += 30;
  // At most one of the three applies. This one looks at the voiceURI too, for voices whose name
  // says nothing of a person.
  if (KNOWN_MALE.test(both)) score += 35;
  else if (FEMALE.test(name)) score -= 5;
  else if (MALE.test(name)) score += 25;
  return score + (voice.default ? 5 : 0);
}

function tagOf(voice: Voice): string {
  // Turns “en_AU” into “en-AU”, so that both spellings meet the same accent.
  return (voice.lang ?? '').replace('_', '-');
}

function wordsOf(list: string): RegExp {
  // The words must be parted by exactly one space. Two in a row would make an empty alternative,
  // which matches at the edge of any word and so fits nearly every name.
  return new RegExp(`\\b(${list.replaceAll(' ', '|')})\\b`, 'i');
}

/** The row of the voice screen to pick and try the voice with. */
export function voicePickerRow(): TemplateResult {
  // Hidden until voiceRenderTtsPicker has voices to offer; it finds the row, the list and the note
  // by these ids.
  return html`<div id="voice-tts-row" hidden>
    <label class="field">
      <span class="label">Read-back voice</span>
      <select
        id="voice-tts-pick"
        @change=${(event: Event) => voiceSetTtsVoice((event.target as HTMLSelectElement).value)}
      ></select>
    </label>
    <button type="button" class="btn" @click=${voiceTestTts}>Test</button>
    <p class="hint" id="voice-tts-note"></p>
  </div>`;
}

/** Browsers list their voices late: the row is filled whenever the screen opens. */
export async function voiceRenderTtsPicker(): Promise<void> {
  // A failed listing counts as no voices, and the row is hidden.
  const voices = bestFirst(await listVoices().catch(() => []));
  element('voice-tts-row').hidden = !voices.length;
  if (!voices.length) return;
  const choice = readText(CHOICE_KEY) ?? '';
  const options = voices.map(({ voice }) => {
    // This id is what gets stored. It may be the voiceURI or the name, which is why findVoice
    // compares the pick with both.
    const id = voice.voiceURI || voice.name || '';
    return { id, label: `${voice.name || id} · ${tagOf(voice)}` };
  });
  // If the picked voice is gone, the list shows the automatic entry, but the stored pick stays and
  // counts again once the voice is back.
  const shown = options.some(({ id }) => id === choice) ? choice : '';
  paint(
    'voice-tts-pick',
    html`<option value="" .selected=${live(!shown)}>Best available (automatic)</option>
      ${options.map(
        ({ id, label }) =>
          html`<option value=${id} .selected=${live(id === shown)}>${label}</option>`,
      )}`,
  );
  paint('voice-tts-note', choice ? 'Tap Test to hear it.' : automaticNote(voices[0]!.voice));
}

function automaticNote(voice: Voice): string {
  const isAustralian = tagOf(voice).toLowerCase().startsWith('en-au');
  const rest = isAustralian
    ? 'Tap Test to hear it.'
    : 'No Australian voice is installed on this device — pick another, or install one in your system settings.';
  return `Using ${voice.name || 'the system voice'}. ${rest}`;
}

function voiceSetTtsVoice(id: string): void {
  // The automatic entry has an empty id: it removes the pick instead of storing an empty one.
  if (id) writeText(CHOICE_KEY, id);
  else removeKey(CHOICE_KEY);
  guarded('voice picker', voiceRenderTtsPicker);
  voiceTestTts();
}

function voiceTestTts(): void {
  // Cleared before speaking, so that the next call of _voiceResolveAuMale reads the pick that was
  // just stored.
  _voiceTtsVoicePromise = null;
  void _voiceSpeak(TEST_SENTENCE);
}
