import { _voiceExternalFinish } from './voice-dictation';
import { _vlogEnd, isTakeLogOpen } from './voice-log';
import { _voiceMicVisual, _voiceSetStatus, enableMic } from './voice-panel';
import { dropPending, nextTake, voice } from './voice-session';
import { _voiceTtsStop } from './voice-speech';
import { _wakeRearmNow } from './wake-capture';

/** The ways back to a session where nothing is going on. */

/** Nothing was said, or the session got stuck. */
export function _voiceCancelTake(reason: string): void {
  _vlogEnd(reason);
  endEverything();
  _voiceSetStatus('Say “Hey Kestravon” or tap the mic');
  if (!_voiceExternalFinish('', 'Didn’t catch that — tap the mic and try again.')) _wakeRearmNow();
}

/** Whoever leaves the voice screen, by whichever way, wants nothing of it to go on. */
export function _voiceStopEverything(): void {
  if (isTakeLogOpen()) _vlogEnd('cancelled');
  endEverything();
  // Another screen's dictation has lost its microphone: it would wait for good.
  _voiceExternalFinish('', 'The microphone is already in use.');
}

/** What a take holds open closes with it: microphone, recorder and recogniser. */
function endEverything(): void {
  nextTake();
  _voiceTtsStop();
  dropPending();
  voice._voiceState = 'idle';
  _voiceMicVisual(false);
  enableMic();
}
