/*
 * Runs a take on the phone's own recorder in two halves. The first checks the device and the
 * permission, starts the recorder and leaves the session in 'listening'. The second stops it,
 * turns away empty, overlong and very short recordings, and has the rest converted to WAV and
 * transcribed. `_wvPluginMode` links the halves: while it is set, the recorder still has to be
 * stopped. After their waits on the phone both ask whether the take is still theirs, since it may
 * have ended meanwhile.
 */
import { guarded, messageOf } from '#core/guard';
import { plugin } from '#platform/browser-adapter';
import type { VoiceRecorder, VoiceRecording } from '#platform/phone-plugins';
import { toast } from '#ui/message-bar';
import { _voiceExternalFinish } from './voice-dictation';
import { _vlogEnd, _vlogSet } from './voice-log';
import { _voiceMicVisual, _voiceSetStatus, enableMic } from './voice-panel';
import { endOfTake, sameTake, voice } from './voice-session';
import { _voiceSpeak } from './voice-speech';
import {
  askForWords,
  endTake,
  failTranscription,
  handOn,
  keepLateWords,
} from './voice-transcription';
import { _b64ToArrBuf, _wvToWavB64 } from './voice-wav';

/** Records a take with the phone's recorder, where the page can't. It ends with a tap. */

const LONGEST_MS = 120_000;
const SHORTEST_MS = 400;

export const recorder = { /** The take runs on the phone's recorder. */ _wvPluginMode: false };

function _vrPlugin(): VoiceRecorder | null {
  return plugin('VoiceRecorder') ?? null;
}

export async function _voiceStartWhisperPlugin(reason: string): Promise<void> {
  // Both belong to the take that is on now, so they are fetched before the first wait: `nextTake`
  // swaps the controller, and a signal fetched later would be a newer take's.
  const isOn = sameTake();
  const end = endOfTake();
  _vlogSet('plugin-fallback', reason || 'WebView mic unavailable');
  const phone = _vrPlugin();
  if (!phone) {
    refuse('Voice recorder unavailable on this device');
    _vlogEnd('whisper-unavailable');
    return;
  }
  // Only a clear false refuses. A question that fails becomes null and the take goes on, so that
  // starting the recorder decides. The permission below is handled likewise.
  const canRecord = await phone.canDeviceVoiceRecord().catch(() => null);
  if (!isOn()) return;
  if (canRecord?.value === false) {
    refuse('This device can’t record audio');
    return;
  }
  const permission = await phone.requestAudioRecordingPermission().catch(() => null);
  if (!isOn()) return;
  if (permission?.value === false) {
    refuse(
      'Microphone permission needed — enable it in phone Settings',
      'Microphone permission is needed — enable it in phone Settings.',
    );
    return;
  }
  // From here on it records, whatever becomes of the take.
  const stop = () => {
    recorder._wvPluginMode = false;
    guarded('stop the recorder', () => phone.stopRecording());
  };
  try {
    await phone.startRecording();
  } catch (failure) {
    const message = `Couldn’t start recording: ${messageOf(failure, 'unknown error')}`;
    if (isOn()) refuse(message, message);
    return;
  }
  // The take ended while the recorder was starting. Its abort event is past, so a listener added
  // now would never run, and the recorder has to be stopped here.
  if (!isOn()) {
    stop();
    return;
  }
  recorder._wvPluginMode = true;
  // Finishing clears the flag before it stops the recorder, so a take that ends after that doesn't
  // stop it a second time.
  end.addEventListener('abort', () => recorder._wvPluginMode && stop(), { once: true });
  voice._voiceState = 'listening';
  _voiceMicVisual(true);
  _voiceSetStatus('Recording… tap again when done');
}

/**
 * Where `_voiceExternalFinish` takes the error, nothing is shown or spoken here. Without an error
 * of its own, the message is spoken with a full stop added.
 */
function refuse(message: string, error = `${message}.`): void {
  if (_voiceExternalFinish('', error)) return;
  toast(message);
  void _voiceSpeak(error);
}

export async function _voiceFinishWhisperPlugin(): Promise<void> {
  const isOn = sameTake();
  recorder._wvPluginMode = false;
  voice._voiceState = 'processing';
  enableMic(false);
  _voiceMicVisual(false);
  let recording: VoiceRecording | undefined;
  try {
    recording = (await _vrPlugin()?.stopRecording())?.value;
  } catch (failure) {
    if (!isOn()) return;
    const message = `Recording failed: ${messageOf(failure, 'unknown error')}`;
    if (!voice._voiceExternalCapture) toast(message);
    endTake('Tap the mic and describe the job', '', message);
    return;
  }
  if (!isOn()) return;
  // A missing length counts as 0, which passes both limits, so such audio is transcribed. 350 ms
  // is refused as too short, while 400 ms and 120,000 ms still go through.
  const duration = recording?.msDuration ?? 0;
  if (!recording?.recordDataBase64) {
    endTake('Didn’t capture any audio — try again', 'whisper-empty');
  } else if (duration > LONGEST_MS) {
    endTake(
      'That recording was over 2 minutes — keep it shorter and try again',
      'whisper-too-big',
      'That recording was too long — keep it shorter and try again.',
    );
  } else if (duration > 0 && duration < SHORTEST_MS) {
    endTake('Didn’t catch that — tap the mic and try again', 'whisper-empty');
  } else {
    await transcribe(recording.recordDataBase64, recording.mimeType || 'audio/aac', duration);
  }
}

async function transcribe(audio: string, mime: string, duration: number): Promise<void> {
  const isOn = sameTake();
  _voiceSetStatus('Transcribing…');
  try {
    const file = await wavOf(audio, mime);
    const words = await askForWords({ ...file, duration_ms: duration });
    // Words that come after the take has ended must not start a dialogue, so they go to
    // `keepLateWords`. A late failure is dropped without a message.
    if (isOn()) handOn(words);
    else keepLateWords(words);
  } catch (failure) {
    if (!isOn()) return;
    failTranscription(
      messageOf(failure, ''),
      'Transcription failed — check signal and try again',
      'Transcription failed',
    );
  }
}

/** What the phone can't decode goes as it is: the service may read it. */
async function wavOf(audio: string, mime: string): Promise<{ audio: string; mime: string }> {
  try {
    return { audio: await _wvToWavB64(_b64ToArrBuf(audio)), mime: 'audio/wav' };
  } catch (failure) {
    const reason = messageOf(failure, 'unknown error').slice(0, 100);
    _vlogSet('ai', `plugin wav convert failed (${reason}) — sent raw ${mime}`);
    return { audio, mime };
  }
}
