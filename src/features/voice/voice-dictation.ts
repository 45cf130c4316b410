import { guarded } from '#core/guard';
import { _voiceStartWhisper } from './voice-capture';
import { _voiceMicVisual, enableMic } from './voice-panel';
import { type Dictation, isIdle, nextTake, voice } from './voice-session';
import { _voiceFinishWhisper } from './voice-transcription';
import { _wakeRearmNow } from './wake-capture';

/** Turns speech into text for another screen: it never runs a command. */
export async function voiceCaptureText(
  onText: Dictation['onText'],
  onState?: Dictation['onState'],
  onError?: Dictation['onError'],
): Promise<void> {
  const refuse = (message: string) => guarded('dictation error', () => onError?.(message));
  if (voice._voiceExternalCapture || !isIdle()) {
    refuse('The microphone is already in use.');
    return;
  }
  if (!navigator.onLine) {
    refuse('No signal — dictation needs a connection.');
    return;
  }
  voice._voiceExternalCapture = {
    ...(onText && { onText }),
    ...(onState && { onState }),
    ...(onError && { onError }),
  };
  voice._voiceTranscript = '';
  voice._voiceWakeTake = false;
  await _voiceStartWhisper();
}

export function voiceExternalCaptureActive(): boolean {
  return voice._voiceExternalCapture !== null;
}

/** The caller's second tap: what was said is transcribed. */
export function voiceFinishExternalCapture(): void {
  if (voice._voiceExternalCapture && voice._voiceState === 'listening') void _voiceFinishWhisper();
}

/** The caller's screen has closed: what was said is dropped, and nobody is told. */
export function voiceCancelExternalCapture(): void {
  if (!voice._voiceExternalCapture) return;
  voice._voiceExternalCapture = null;
  nextTake();
  voice._voiceState = 'idle';
  _voiceMicVisual(false);
  enableMic();
  _wakeRearmNow();
}

/** Gives the open dictation its text, or says why there is none; false when none is open. */
export function _voiceExternalFinish(text: string, error = ''): boolean {
  const dictation = voice._voiceExternalCapture;
  if (!dictation) return false;
  voice._voiceExternalCapture = null;
  voice._voiceState = 'idle';
  enableMic();
  guarded('dictation', () => (error ? dictation.onError?.(error) : dictation.onText?.(text)));
  _wakeRearmNow();
  return true;
}
