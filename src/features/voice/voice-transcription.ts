import { messageOf } from '#core/guard';
import { parseObject } from '#core/text';
import { efFetch } from '#data/backend-client';
import { toast } from '#ui/message-bar';
import { _WV_RATE, takeRecording } from './voice-capture';
import { _voiceExternalFinish } from './voice-dictation';
import { _dbg, _vlogEnd, _vlogSet } from './voice-log';
import { _voiceMicVisual, _voiceSetStatus, _voiceShowTranscript, enableMic } from './voice-panel';
import { _voiceFinishWhisperPlugin, recorder } from './voice-recorder';
import { isIdle, sameTake, voice, voiceHooks } from './voice-session';
import { _voiceSpeak } from './voice-speech';
import { _wvFloatToWavB64 } from './voice-wav';
import { _wakeRearmNow } from './wake-capture';

/** Makes words of a take that has ended, and hands them on. */

/** Less than the session may stay busy for: see `watchBusySession` of ./wake-loop. */
const ANSWER_LIMIT_MS = 40_000;
const SHORTEST_MS = 500;
const MOST_SAMPLES = _WV_RATE * 125;
/** A command is loud for longer than the noise that wakes the app by mistake. */
const LEAST_LOUD_BLOCKS = 12;

const MISSED = 'Didn’t catch that — tap the mic and try again';
const NO_WORDS = 'Couldn’t hear any words in that — try again';

/** Ends the take: called when the speaker has stopped, and by the tap that says so. */
export async function _voiceFinishWhisper(): Promise<void> {
  if (recorder._wvPluginMode) return _voiceFinishWhisperPlugin();
  const recording = takeRecording();
  if (!recording) {
    endTake('', '', 'The microphone did not start.');
    return;
  }
  voice._voiceState = 'processing';
  enableMic(false);
  _voiceMicVisual(false);
  _voiceSetStatus('Got it — one sec…');

  const { chunks, heardSpeech, loudBlocks } = recording;
  const samples = joined(chunks);
  const duration = Math.round((samples.length / _WV_RATE) * 1000);
  if (voice._voiceWakeTake && loudBlocks < LEAST_LOUD_BLOCKS) {
    // Nobody has spoken to the app.
    endTake('Say “Hey Kestravon” or tap the mic', 'wake-empty-fast', '');
  } else if (!heardSpeech || duration < SHORTEST_MS) {
    endTake(MISSED, 'whisper-empty');
  } else if (samples.length > MOST_SAMPLES) {
    endTake(
      'That recording was too big — keep it shorter and try again',
      'whisper-too-big',
      'That recording was too long — keep it shorter and try again.',
    );
  } else {
    await transcribe(samples, duration);
  }
}

async function transcribe(samples: Float32Array, duration: number): Promise<void> {
  const isOn = sameTake();
  _voiceSetStatus('Transcribing…');
  let words: string;
  try {
    const audio = _wvFloatToWavB64(samples, _WV_RATE);
    words = await askForWords({ audio, mime: 'audio/wav', duration_ms: duration });
  } catch (failure) {
    if (!isOn()) return;
    const reason = messageOf(failure, '');
    _vlogSet(
      'ai',
      `voice-stt fail: ${reason} | sent=audio/wav | bytes~${Math.round((samples.length * 2) / 1024)}KB | dur=${duration}ms`,
    );
    // It may name an address, and the message is gone before anybody has read that.
    failTranscription(reason, `Transcription failed: ${reason || 'unknown error'}`, 'Whisper');
    return;
  }
  if (isOn()) handOn(words);
  else keepLateWords(words);
}

interface SpeechRequest {
  audio: string;
  mime: string;
  duration_ms: number;
}

/** Asks the speech service for the words; fails with what went wrong. */
export async function askForWords(request: SpeechRequest): Promise<string> {
  const signal = AbortSignal.timeout(ANSWER_LIMIT_MS);
  try {
    const response = await efFetch('voice-stt', request, signal);
    const body = await response.text().catch(() => '');
    const reply = parseObject(body);
    if (!response.ok || !reply || reply['error']) {
      const reason = String(reply?.['error'] || body || 'no body').slice(0, 160);
      throw new Error(`HTTP ${response.status} — ${reason}`);
    }
    return String(reply['text'] ?? '').trim();
  } catch (failure) {
    if (signal.aborted) {
      throw new Error('the speech service took too long', { cause: failure });
    }
    // What a browser says of a lost connection helps nobody.
    throw failure instanceof TypeError ? new Error('no connection') : failure;
  }
}

/** Gives the words of a take to whoever it was for. */
export function handOn(words: string): void {
  if (!words) {
    endTake(NO_WORDS, 'whisper-no-words');
    return;
  }
  voice._voiceTranscript = words;
  if (voice._voiceExternalCapture) {
    _vlogEnd('help-dictation');
    _voiceExternalFinish(words);
    return;
  }
  _voiceShowTranscript(words);
  void voiceHooks.process(words);
}

/** Nobody waits for them any more: they're kept, and do nothing. */
export function keepLateWords(words: string): void {
  _dbg('TAKE', `late words dropped: ${words}`);
  if (isIdle() && !voice._voiceTranscript) voice._voiceTranscript = words;
}

/**
 * The take is over without words. That is said, or the dictation told, in the words of the status
 * line unless there are others.
 */
export function endTake(status: string, outcome: string, error = `${status}.`): void {
  voice._voiceState = 'idle';
  enableMic();
  _voiceMicVisual(false);
  if (status) _voiceSetStatus(status);
  if (outcome) _vlogEnd(outcome);
  if (_voiceExternalFinish('', error)) return;
  // The wake word gives way to speech, so that has to come first.
  void _voiceSpeak(error);
  _wakeRearmNow();
}

export function failTranscription(reason: string, status: string, what: string): void {
  if (voice._voiceExternalCapture) {
    const error = reason
      ? `Dictation failed — ${reason}`
      : 'Dictation failed — type this one instead.';
    endTake(status, 'help-dictation-error', error);
  } else {
    endTake(status, 'whisper-error');
    toast(`${what}: ${reason || 'unknown error'}`);
  }
}

function joined(chunks: readonly Float32Array[]): Float32Array {
  const samples = new Float32Array(chunks.reduce((sum, chunk) => sum + chunk.length, 0));
  let at = 0;
  for (const chunk of chunks) {
    samples.set(chunk, at);
    at += chunk.length;
  }
  return samples;
}
