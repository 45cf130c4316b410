import { guarded } from '#core/guard';
import { wait } from '#core/waits';
import { plugin } from '#platform/browser-adapter';
import type { WakePlugin } from '#platform/phone-plugins';
import { _dbg } from './voice-log';
import { isIdle } from './voice-session';
import { isSpeakingLoud } from './voice-speech';
import { _wakeIsRealBackground } from './wake-background';
import { wakeHooks, wakeWord } from './wake-word';

/** Phones that listen for the wake word by themselves: the page only switches them on and off. */

let _wakeNativePlugin: WakePlugin | undefined;
let _wakeNativeBound = false;

export function _wakeNativeAvail(): WakePlugin | null {
  const platform = globalThis.phoneBridge?.getPlatform?.();
  const isPhone = platform === undefined || platform === 'android' || platform === 'ios';
  if (isPhone) _wakeNativePlugin ??= plugin('QarnWake');
  return _wakeNativePlugin ?? null;
}

/** Starts listening, unless something else needs the microphone or the loudspeaker. */
export async function _wakeNativeStart(): Promise<void> {
  const wake = _wakeNativeAvail();
  if (!wake) return;
  if (!wakeWord._wakeEnabled) {
    void _wakeNativeStop();
    return;
  }
  if (!isIdle() || wakeWord._wakeHandoff || isSpeakingLoud()) return;
  if (_wakeIsRealBackground() || wakeWord._wakeNativeRunning) return;
  wakeWord._wakeNativeRunning = true;
  try {
    const result = await wake.start();
    if (result?.running === false) wakeWord._wakeNativeRunning = false;
  } catch {
    wakeWord._wakeNativeRunning = false;
  }
}

/** Answers once the phone has let go of the microphone; never fails. */
export async function _wakeNativeStop(): Promise<void> {
  const wake = _wakeNativeAvail();
  const wasRunning = wakeWord._wakeNativeRunning;
  wakeWord._wakeNativeRunning = false;
  if (!wake || !wasRunning) return;
  _dbg('WAKE', 'native stop requested');
  try {
    await wake.stop();
    _dbg('WAKE', 'native stop resolved');
  } catch (failure) {
    _dbg('WAKE', `native stop threw: ${String(failure)}`);
  }
}

export function _wakeNativeSetEnabled(on: boolean): void {
  guarded('wake switch', () => _wakeNativeAvail()?.setEnabled({ enabled: on }));
  if (!on) void _wakeNativeStop();
}

export function _wakeNativeBind(): void {
  const wake = _wakeNativeAvail();
  if (!wake || _wakeNativeBound) return;
  _wakeNativeBound = true;
  guarded('wake event', () =>
    wake.addListener('wake', (event) => void _wakeNativeOnTrigger(event?.ackMs)),
  );
  _wakeNativeSetEnabled(wakeWord._wakeEnabled);
}

/** The take starts once the plug-in's own sound is over: it must not be recorded. */
export async function _wakeNativeOnTrigger(ackMs?: number): Promise<void> {
  if (!wakeWord._wakeEnabled) return;
  const sound = Number(ackMs);
  await wakeHooks.heard(() => wait(sound > 0 && sound < 3000 ? sound + 150 : 700));
}
