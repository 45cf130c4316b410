import { settled, wait } from '#core/waits';
import { BlockAverager, runSilently } from './speech-levels';
import { micHeld, micOwner } from './microphone-lease';
import { _dbg } from './voice-log';
import { isIdle, voice } from './voice-session';
import { _wakeIsRealBackground } from './wake-background';
import { _wakeAck } from './wake-chimes';
import { _wakeEnsureEngine, _wakeFeed, forgetSound } from './wake-engine';
import { _wakeNativeAvail, _wakeNativeStart, _wakeNativeStop } from './wake-plugin';
import { wakeHooks, wakeWord } from './wake-word';

/** The page's own microphone for the wake word. It gives way to everything else that needs one. */

const BUFFER = 1024;
const ENGINE_RATE = 16_000;
const WARM_UP_MS = 400;
const SETTLE_MS = 120;
const LONGEST_CHIME_MS = 900;
/** The files that are missing now are missing in a second, too. */
const ENGINE_RETRY_MS = 30_000;

const CONSTRAINTS: readonly (MediaTrackConstraints | true)[] = [
  { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
  { echoCancellation: false, noiseSuppression: false, autoGainControl: false },
  true,
];
const HINTS: Record<string, string> = {
  NotAllowedError: ' (the page may not record: the phone app must grant it the microphone)',
  NotFoundError: ' (no mic device found)',
  NotReadableError: ' (mic busy/held by another capture)',
};

interface WakeCapture {
  stream: MediaStream;
  context?: AudioContext;
  processor?: ScriptProcessorNode;
  lastFrameAt: number;
}

let capture: WakeCapture | null = null;
/** The start under way. One that has been given up opens nothing any more. */
let start: { since: number } | null = null;
let _wakeEverGranted = false;
let engineFailedAt = 0;

export function wakeCapture(): { lastFrameAt: number } | null {
  return capture;
}

export function wakeStart(): { since: number } | null {
  return start;
}

export function giveUpWakeStart(): void {
  start = null;
}

/** Starts listening where nothing speaks against it; never fails. */
export async function _wakeStart(fromToggle = false): Promise<void> {
  if (micHeld() && !fromToggle) {
    _dbg('WAKE', `start refused — mic leased to ${micOwner()}`);
    return;
  }
  if (_wakeNativeAvail()) {
    start = null;
    await _wakeNativeStart();
    return;
  }
  if (capture || start || !mayListen()) return;
  if (!fromToggle && (_wakeIsRealBackground() || Date.now() < engineFailedAt + ENGINE_RETRY_MS)) {
    return;
  }
  const mine = { since: Date.now() };
  start = mine;
  // A take, a dialogue or the background may have come first, at every step.
  const isOn = () => start === mine && mayListen() && (fromToggle || !micHeld());
  await open(fromToggle, isOn);
  if (start === mine) start = null;
}

function mayListen(): boolean {
  return wakeWord._wakeEnabled && !wakeWord._wakeHandoff && isIdle();
}

async function open(fromToggle: boolean, isOn: () => boolean): Promise<void> {
  if (!fromToggle && !_wakeEverGranted && (await isDenied())) return;
  const isLoaded = await _wakeEnsureEngine();
  engineFailedAt = isLoaded ? 0 : Date.now();
  if (!isLoaded || !isOn()) return;
  const stream = await openStream(isOn);
  if (!stream) return;
  try {
    listen(stream);
    wakeWord._wakeSetupErr = '';
  } catch (failure) {
    const reason =
      failure instanceof Error
        ? `${failure.name}: ${failure.message.slice(0, 120)}`
        : String(failure);
    wakeWord._wakeSetupErr = `Wake mic failed — ${reason}`;
    _wakeTeardownCapture();
  }
}

async function isDenied(): Promise<boolean> {
  try {
    const name = 'microphone' as PermissionName;
    return (await navigator.permissions.query({ name })).state === 'denied';
  } catch {
    return false;
  }
}

async function openStream(isOn: () => boolean): Promise<MediaStream | null> {
  let last: unknown;
  for (const audio of CONSTRAINTS) {
    try {
      const stream = await navigator.mediaDevices.getUserMedia({ audio });
      if (isOn()) return stream;
      for (const track of stream.getTracks()) track.stop();
      return null;
    } catch (failure) {
      last = failure;
      console.warn('[WAKE] microphone', failure);
      if (!isOn()) return null;
    }
  }
  const name = (last instanceof Error && last.name) || 'unknown';
  wakeWord._wakeSetupErr = `Wake mic: ${name}${HINTS[name] ?? ''}`;
  return null;
}

function listen(stream: MediaStream): void {
  const mine: WakeCapture = { stream, lastFrameAt: Date.now() };
  capture = mine;
  const context = new AudioContext();
  mine.context = context;
  const rate = context.sampleRate || 48_000;
  const processor = context.createScriptProcessor(BUFFER, 1, 1);
  mine.processor = processor;
  processor.addEventListener('audioprocess', ({ inputBuffer }) => {
    if (capture !== mine) return;
    mine.lastFrameAt = Date.now();
    const samples = inputBuffer.getChannelData(0);
    // Each block by itself: what is left over at its end is dropped.
    const averager = new BlockAverager(rate / ENGINE_RATE);
    _wakeFeed(averager.average(samples), () => void _wakeTrigger());
  });
  runSilently(context, stream, processor);

  wakeWord._wakeActive = true;
  wakeWord._wakeWarmUntil = Date.now() + WARM_UP_MS;
  _wakeEverGranted = true;
  const leased = micHeld() ? `  <-- WHILE MIC IS LEASED TO ${micOwner()}` : '';
  _dbg('WAKE', `capture LIVE @${rate}Hz${leased}`);
}

/** Closes the page's capture at once, and any start under way. The models stay loaded. */
export function _wakeTeardownCapture(): void {
  start = null;
  if (!capture) return;
  _dbg('WAKE', `capture teardown (was active=${wakeWord._wakeActive})`);
  const { stream, context, processor } = capture;
  capture = null;
  wakeWord._wakeActive = false;
  processor?.disconnect();
  for (const track of stream.getTracks()) track.stop();
  context?.close().catch(() => {});
  forgetSound();
}

/** Stops listening, in the page and in the phone. */
export function _wakePause(): void {
  _wakeTeardownCapture();
  void _wakeNativeStop();
}

/** Listens for the wake word again right away, where nothing else needs the microphone. */
export function _wakeRearmNow(): void {
  if (!wakeWord._wakeEnabled || wakeWord._wakeHandoff) return;
  if (micHeld()) {
    _dbg('WAKE', `rearm refused — mic leased to ${micOwner()}`);
  } else if (!isIdle()) {
    const { _voiceState, _voiceConfirmBusy } = voice;
    _dbg(
      'WAKE',
      `rearm refused — voice flow in progress (state=${_voiceState} busy=${_voiceConfirmBusy})`,
    );
  } else {
    void _wakeStart();
  }
}

/** The page has heard the phrase. The take waits for the end of the chime, which it would record. */
async function _wakeTrigger(): Promise<void> {
  if (wakeWord._wakeHandoff || !isIdle()) return;
  _wakePause();
  await wakeHooks.heard(async () => {
    await wait(SETTLE_MS);
    await settled(_wakeAck(), LONGEST_CHIME_MS);
  });
}
