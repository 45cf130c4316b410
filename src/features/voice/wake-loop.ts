import { _voiceKeepAwake } from './screen-awake';
import { isIdle, voice } from './voice-session';
import { _voiceCancelTake } from './voice-teardown';
import { _wakeIsRealBackground, noteVisibility } from './wake-background';
import {
  _wakePause,
  _wakeStart,
  _wakeTeardownCapture,
  giveUpWakeStart,
  wakeCapture,
  wakeStart,
} from './wake-capture';
import { wakeWord } from './wake-word';

/**
 * Keeps the wake word listening while the app is idle in the foreground, and only then. What got
 * stuck is freed here: nobody else would notice on a phone in a pocket.
 */

const TICK_MS = 800;
const STATE_LINE_MS = 4000;
const HAND_OFF_MS = 6000;
const SILENT_CAPTURE_MS = 2000;
const STUCK_START_MS = 4000;
/**
 * How long the session may stay as it is. A take may last two minutes, and transcribing and reading
 * it have shorter limits of their own.
 */
const STUCK_MS = { confirming: 120_000, listening: 130_000, other: 45_000 };

let _wakeArmTimer: ReturnType<typeof setInterval> | null = null;
let isFollowingPage = false;
let _wakeDiagAt = 0;
/** Since when the hand-off, and the session, have been as they are; 0 when nothing goes on. */
let _wakeHandoffAt = 0;
let _wakeBusyAt = 0;
let _wakeBusyState = '';

export function _wakeArm(): void {
  _wakeArmTimer ??= setInterval(tick, TICK_MS);
  if (isFollowingPage) return;
  isFollowingPage = true;
  document.addEventListener('visibilitychange', followVisibility);
  addEventListener('pagehide', _wakePause);
  addEventListener('beforeunload', _wakePause);
}

export function _wakeDisarm(): void {
  clearInterval(_wakeArmTimer ?? undefined);
  _wakeArmTimer = null;
}

function followVisibility(): void {
  noteVisibility();
  if (document.hidden) return;
  if (document.getElementById('m-voice')?.classList.contains('open')) void _voiceKeepAwake();
  if (isIdle()) void _wakeStart();
}

function tick(): void {
  const now = Date.now();
  const isAway = _wakeIsRealBackground();
  if (wakeWord._wakeEnabled && now - _wakeDiagAt > STATE_LINE_MS) noteState(now, isAway);
  if (!wakeWord._wakeEnabled || isAway) {
    _wakePause();
  } else if (wakeWord._wakeHandoff) {
    _wakeHandoffAt ||= now;
    if (now - _wakeHandoffAt <= HAND_OFF_MS) return;
    console.warn('[WAKE] hand-off stuck');
    wakeWord._wakeHandoff = false;
  } else if (!isIdle()) {
    if (wakeWord._wakeActive || wakeWord._wakeNativeRunning) _wakePause();
    watchBusySession(now);
  } else {
    _wakeBusyAt = 0;
    keepListening(now);
  }
  if (!wakeWord._wakeHandoff) _wakeHandoffAt = 0;
}

function watchBusySession(now: number): void {
  const { _voiceState: state, _voiceConfirmBusy, _voiceTake, _voiceTranscript } = voice;
  // Transcribing and understanding are one state, and each has its own time.
  const phase = `${state} ${_voiceTake} ${_voiceTranscript}`;
  if (phase !== _wakeBusyState || _voiceConfirmBusy || !_wakeBusyAt) {
    _wakeBusyState = phase;
    _wakeBusyAt = now;
  }
  const limit = state === 'confirming' || state === 'listening' ? STUCK_MS[state] : STUCK_MS.other;
  if (now - _wakeBusyAt <= limit) return;
  console.warn(`[WAKE] session stuck in ${state}`);
  _wakeBusyAt = 0;
  _voiceCancelTake('stuck');
}

function keepListening(now: number): void {
  const capture = wakeCapture();
  const start = wakeStart();
  if (capture && now - capture.lastFrameAt > SILENT_CAPTURE_MS) {
    console.warn('[WAKE] the system has taken the microphone back');
    _wakeTeardownCapture();
    void _wakeStart();
  } else if (!capture && start && now - start.since > STUCK_START_MS) {
    console.warn('[WAKE] start stuck');
    giveUpWakeStart();
  } else if (!capture && !start) {
    void _wakeStart();
  }
}

function noteState(now: number, isAway: boolean): void {
  _wakeDiagAt = now;
  const { _wakeEnabled, _wakeActive, _wakeHandoff } = wakeWord;
  console.log(
    `[WAKE] enabled=${_wakeEnabled} active=${_wakeActive} starting=${!!wakeStart()} handoff=${_wakeHandoff} state=${voice._voiceState} confirmBusy=${voice._voiceConfirmBusy} hidden=${document.hidden} realBg=${isAway}`,
  );
}
