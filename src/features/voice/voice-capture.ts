/*
 * Opens the microphone for a new take, brings its sound down to 16 kHz and collects it in chunks
 * until silence, a time limit or a caller ends it. Every audio block goes two ways: averaged into
 * the chunks, and measured by SpeechLevels, whose findings followSpeech acts on. The single
 * capture variable holds the open take; blocks of any other are ignored. Where the page can't
 * record, the recorder plugin takes over. After each wait the start checks that its take is still
 * the current one.
 */
import { settled } from '#core/waits';
import { BlockAverager, levelOf, runSilently, SpeechLevels } from './speech-levels';
import { _dbg, _vlogGet, _vlogSet, _vlogStart } from './voice-log';
import { stopListening } from './voice-listening';
import { _voiceMicVisual, _voiceSetStatus } from './voice-panel';
import { _voiceStartWhisperPlugin } from './voice-recorder';
import { endOfTake, nextTake, sameTake, voice } from './voice-session';
import { _voiceTtsStop } from './voice-speech';
import { _voiceCancelTake } from './voice-teardown';
import { _voiceFinishWhisper } from './voice-transcription';
import { _wakeTeardownCapture } from './wake-capture';
import { _wakeNativeStop } from './wake-plugin';

/**
 * Records a take in the page. It ends by itself when the speaker stops, and closes its microphone
 * with the take, whichever way that ends.
 */

export const _WV_RATE = 16_000;
/**
 * Counted from the last loud block. The status texts below promise the same 3 seconds in words, so
 * they have to change with it.
 */
const VOICE_AUTOFINISH_MS = 3000;
/**
 * Counted from the start of the take, so the 700 ms in which SpeechLevels only learns the
 * background are part of it.
 */
const NO_SPEECH_MS = 3500;
const LONGEST_MS = 120_000;
const LONGEST_STOP_MS = 900;
const STALLED_MS = 2500;
/**
 * At 48 kHz a block lasts about 85 ms, so 25 of them put the statistics in the log about every two
 * seconds.
 */
const BLOCK = 4096;
const STATISTICS_BLOCKS = 25;

interface Capture {
  stream: MediaStream;
  /**
   * The optional fields are filled in one after the other once the take is already in capture, so
   * a teardown halfway finds some of them missing.
   */
  context?: AudioContext;
  processor?: ScriptProcessorNode;
  meter?: ReturnType<typeof setInterval>;
  startedAt: number;
  levels: SpeechLevels;
  /** What was said, at the rate that it's sent in. */
  chunks: Float32Array<ArrayBuffer>[];
}

interface Recording {
  chunks: Float32Array<ArrayBuffer>[];
  heardSpeech: boolean;
  loudBlocks: number;
}

let capture: Capture | null = null;

/** Starts a take, and answers once it records; never fails. Whatever went on before has ended. */
export async function _voiceStartWhisper(): Promise<void> {
  // The new take has to begin before sameTake is called, or isOn would speak for the one before.
  nextTake();
  const isOn = sameTake();
  voice._voiceOpening = true;
  _vlogStart('whisper');
  _voiceTtsStop();
  // Both let go of the microphone late.
  _wakeTeardownCapture();
  await Promise.all([settled(_wakeNativeStop(), LONGEST_STOP_MS), stopListening()]);
  if (!isOn()) return;

  const reason = await openMicrophone(isOn);
  if (!isOn()) return;
  // The failure may have come after record had set capture, with the stream already open. The
  // teardown lets go of it before the plugin starts; if the page never got a stream, it does
  // nothing.
  if (reason) {
    _vlogSet('mic', `webview fallback: ${reason}`);
    _wvWebTeardown();
    await _voiceStartWhisperPlugin(reason);
  }
  if (isOn()) voice._voiceOpening = false;
}

/** Answers why it can't record; an empty text when it does. */
async function openMicrophone(isOn: () => boolean): Promise<string> {
  if (!navigator.mediaDevices?.getUserMedia || !globalThis.AudioContext) {
    return 'the page has neither microphone capture nor an audio context';
  }
  try {
    const stream = await navigator.mediaDevices.getUserMedia({
      // Gain control lifts the background in every pause, and the end of speech would go unseen.
      audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: false },
    });
    // The permission prompt can stay open for long. If the take is over by then, the stream is
    // stopped at once, and the empty text keeps this from counting as a failure.
    if (isOn()) record(stream);
    else stopTracks(stream);
    return '';
  } catch (failure) {
    if (!(failure instanceof Error)) return String(failure);
    return `${failure.name}: ${failure.message.slice(0, 150)}`;
  }
}

function record(stream: MediaStream): void {
  const startedAt = Date.now();
  const levels = new SpeechLevels(startedAt);
  const take: Capture = { stream, startedAt, levels, chunks: [] };
  // Set before the audio context is made: if a later step throws, the teardown can still find the
  // stream and stop it.
  capture = take;
  endOfTake().addEventListener('abort', _wvWebTeardown, { once: true });
  const context = new AudioContext();
  take.context = context;
  // At 48 kHz three samples make one: a block of 4096 gives 1365, and the averager counts the one
  // left over towards the next block.
  const rate = context.sampleRate || 48_000;
  const averager = new BlockAverager(rate / _WV_RATE);

  const processor = context.createScriptProcessor(BLOCK, 1, 1);
  take.processor = processor;
  processor.addEventListener('audioprocess', ({ inputBuffer }) => {
    if (capture !== take || voice._voiceState !== 'listening') return;
    const samples = inputBuffer.getChannelData(0);
    // Kept from the first block on, also while the levels are still calibrating, so that early
    // words aren't lost.
    take.chunks.push(averager.average(samples));
    if (levels.measure(levelOf(samples), Date.now())) followSpeech(take);
  });
  take.meter = setInterval(() => watchForStall(take), 1000);

  runSilently(context, stream, processor);

  _vlogSet('mic', `webview-pcm @${rate}Hz`);
  voice._voiceState = 'listening';
  _voiceMicVisual(true);
  _voiceSetStatus('Recording… pause 3 seconds or tap when you’re done');
}

function followSpeech({ startedAt, levels }: Capture): void {
  const now = Date.now();
  const seconds = Math.floor((now - startedAt) / 1000);
  const heard = levels.heardSpeech ? ' — heard you ✓' : '';
  _voiceSetStatus(`Recording… ${seconds}s${heard} — pause 3 seconds or tap when done`);

  // Checked once per block: with the last loud block at 5000 ms, the first block after 8000 ms
  // ends the take. A take without any speech is cancelled instead of being transcribed.
  if (levels.heardSpeech && now - levels.lastLoudAt > VOICE_AUTOFINISH_MS) {
    finish('silence-3s');
  } else if (!levels.heardSpeech && now - startedAt > NO_SPEECH_MS) {
    _vlogSet('finish', 'no-speech-timeout');
    _voiceCancelTake('no-speech');
  } else if (now - startedAt > LONGEST_MS) {
    finish('2min-cap');
  }
  if (levels.blocks % STATISTICS_BLOCKS === 0) noteLevels(levels);
}

function finish(how: string): void {
  _vlogSet('finish', how);
  void _voiceFinishWhisper();
}

function noteLevels(levels: SpeechLevels): void {
  const { noiseFloor, threshold, loudBlocks, blocks, heardSpeech } = levels;
  // The count of blocks is at least 1 here, as followSpeech runs only after measure has counted
  // one. 12 loud blocks of 25 give 48%.
  const share = Math.round((loudBlocks / blocks) * 100);
  _vlogSet(
    'micstat',
    `floor=${noiseFloor.toFixed(4)} thresh=${threshold.toFixed(4)} loud=${share}% frames=${blocks} ${heardSpeech ? 'heard' : 'not-heard'}`,
  );
}

/** Without blocks nothing else ends the take. */
function watchForStall({ startedAt, levels }: Capture): void {
  const now = Date.now();
  // lastBlockAt begins as the start of the take, so a processor that never delivers is noticed
  // too: at the check after 3 seconds, the first one past 2500 ms.
  if (voice._voiceState !== 'listening' || now - levels.lastBlockAt <= STALLED_MS) return;
  if (now - startedAt > LONGEST_MS) {
    finish('2min-cap');
    return;
  }
  const before = _vlogGet('mic');
  // This runs every second during a stall; the check keeps the note from being added again each
  // time.
  if (!before.includes('stalled')) {
    _vlogSet('mic', [before, 'processor stalled'].filter(Boolean).join(' | '));
  }
  _voiceSetStatus('Mic stalled — tap to finish, or tap the mic to retry');
}

/** Closes the microphone and hands over what it has recorded; null when it never opened. */
export function takeRecording(): Recording | null {
  if (!capture) return null;
  // Read before the teardown, which sets capture to null. The chunks live on through these
  // references.
  const { chunks, levels } = capture;
  _wvWebTeardown();
  return { chunks, heardSpeech: levels.heardSpeech, loudBlocks: levels.loudBlocks };
}

/** Lets go of everything that the page records with. */
function _wvWebTeardown(): void {
  if (!capture) return;
  const { stream, context, processor, meter } = capture;
  // Cleared first, so that late blocks are ignored and a second call, say from the abort listener,
  // returns at once.
  capture = null;
  _dbg('WV', `teardown: stream=${!!stream} proc=${!!processor} ctx=${!!context}`);
  clearInterval(meter);
  stopTracks(stream);
  processor?.disconnect();
  context?.close().catch(() => {});
}

function stopTracks(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop();
}
