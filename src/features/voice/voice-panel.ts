import { element, nothing, paint, type Paintable } from '#ui/paint';
import { guarded } from '#core/guard';
import { dropPending, nextTake, voice } from './voice-session';

/** What the voice screen shows of the session. A dictation's own screen is told the same. */

const READY = 'Tap the mic and describe the job';

export function _voiceSetStatus(message: string): void {
  paint('voice-status', message);
  tellDictation(message);
}

/** The words as they were heard: faint while more may come. */
export function _voiceShowTranscript(text: string, partial = false): void {
  const place = element('voice-transcript');
  paint(place, text);
  place.classList.toggle('partial', partial);
  place.hidden = false;
}

/** The pulse around the mic while it records. */
export function _voiceMicVisual(on: boolean): void {
  element('voice-mic-btn').classList.toggle('live', on);
  tellDictation(on ? 'Recording… pause 3 seconds or tap when done' : '', on);
}

export function enableMic(on = true): void {
  element('voice-mic-btn').classList.toggle('busy', !on);
}

/** Shows a dialogue's card below the transcript, in place of the one before. */
export function _voiceShowResult(card: Paintable): void {
  paint('voice-result', card);
  element('m-voice').classList.toggle('has-answered', true);
  const place = element('voice-result');
  place.hidden = false;
  // On a phone its buttons would lie below the window.
  place.scrollIntoView({ block: 'nearest' });
}

/** Something else lies over the voice screen. */
export function isPanelCovered(): boolean {
  return element('m-voice').inert;
}

/** The card, and whatever the status said of it. */
export function clearPanel(): void {
  _voiceSetStatus(READY);
  paint('voice-transcript', nothing);
  element('voice-transcript').hidden = true;
  paint('voice-result', nothing);
  element('voice-result').hidden = true;
}

/** The screen as it opens. What was left waiting on its cards goes with them. */
export function _voiceResetUI(): void {
  nextTake();
  dropPending();
  voice._voiceState = 'idle';
  voice._voiceTranscript = '';
  voice._voiceStructured = null;
  clearPanel();
  element('m-voice').classList.toggle('has-answered', false);
  _voiceMicVisual(false);
  enableMic();
}

function tellDictation(message: string, recording = false): void {
  const dictation = voice._voiceExternalCapture;
  const state = recording ? 'listening' : voice._voiceState;
  guarded('dictation state', () => dictation?.onState?.(state, message));
}
