import { guarded, messageOf } from '#core/guard';
import { settled, wait } from '#core/waits';
import { _dbg } from './voice-log';
import { _wakeRearmNow, _wakeTeardownCapture } from './wake-capture';
import { _wakeNativeAvail } from './wake-plugin';
import { wakeWord } from './wake-word';

/**
 * Gives the microphone to one listener at a time. A recogniser that opens while the wake word still
 * records hears nothing.
 */

/** Nobody needs it for longer: somebody forgot to give it back. */
const _MIC_MAX_HOLD = 45_000;
/** What the system takes to let go of a capture that has ended. */
const _MIC_RELEASE_SETTLE = 350;
const LONGEST_STOP_MS = 900;
const WATCH_MS = 5000;

let _micOwner: string | null = null;
let _micSince = 0;

export function micHeld(): boolean {
  return _micOwner !== null;
}

export function micOwner(): string {
  return _micOwner ?? '';
}

/** Answers when the microphone is free for `who`; never fails. */
export async function micAcquire(who: string): Promise<string> {
  if (_micOwner && heldFor() > _MIC_MAX_HOLD) {
    log(`FORCE-RELEASE stale lease held by ${_micOwner} for ${heldFor()}ms`);
    _micOwner = null;
  }
  if (_micOwner && _micOwner !== who) log(`takeover: ${_micOwner} -> ${who}`);
  _micOwner = who;
  const since = Date.now();
  _micSince = since;
  const native = _wakeNativeAvail();
  log(
    `acquiring for ${who} — wake webview=${wakeWord._wakeActive} nativePlugin=${!!native} believedRunning=${wakeWord._wakeNativeRunning}`,
  );
  _wakeTeardownCapture();
  if (native) await stopNative(() => native.stop());
  await wait(_MIC_RELEASE_SETTLE);
  log(`acquired by ${who} after ${Date.now() - since}ms`);
  return who;
}

/** Asks also when the plug-in seems to have stopped: the page can be wrong about it. */
async function stopNative(stop: () => Promise<unknown>): Promise<void> {
  wakeWord._wakeNativeRunning = false;
  let answer = `native wake stop TIMED OUT at ${LONGEST_STOP_MS}ms — proceeding`;
  const stopping = async () => {
    try {
      await stop();
      answer = 'native wake stop resolved';
    } catch (failure) {
      answer = `native wake stop threw (may already be stopped): ${messageOf(failure)}`;
    }
  };
  await settled(stopping(), LONGEST_STOP_MS);
  log(answer);
}

export function micRelease(who: string): void {
  if (_micOwner !== who) {
    log(`release ignored: held by ${_micOwner}, not ${who}`);
    return;
  }
  free(`released by ${who}`);
}

/** A dialogue that fails past its release must not silence the wake word for good. */
export function watchMicrophoneLease(): void {
  setInterval(() => {
    if (_micOwner && heldFor() > _MIC_MAX_HOLD) free(`watchdog force-release from ${_micOwner}`);
  }, WATCH_MS);
}

function free(what: string): void {
  log(`${what} after ${heldFor()}ms`);
  _micOwner = null;
  _micSince = 0;
  guarded('wake word after the microphone', _wakeRearmNow);
}

function heldFor(): number {
  return Date.now() - _micSince;
}

function log(message: string): void {
  _dbg('MIC', message);
}
