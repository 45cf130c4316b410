/** Keeps the screen lit while the voice screen is open: nobody wipes their hands to wake a phone. */

let _voiceWakeLock: WakeLockSentinel | null = null;

/** The system takes it back whenever the page is hidden: it's asked for again on return. */
export async function _voiceKeepAwake(): Promise<void> {
  if (!('wakeLock' in navigator) || document.visibilityState !== 'visible') return;
  const isOpen = () => document.getElementById('m-voice')?.classList.contains('open');
  try {
    const lock = await navigator.wakeLock.request('screen');
    if (!isOpen()) {
      await lock.release();
      return;
    }
    _voiceAllowSleep();
    _voiceWakeLock = lock;
    lock.addEventListener('release', () => {
      if (_voiceWakeLock === lock) _voiceWakeLock = null;
    });
  } catch {
    // Refused on a low battery: the screen may sleep then.
  }
}

export function _voiceAllowSleep(): void {
  _voiceWakeLock?.release().catch(() => {});
  _voiceWakeLock = null;
}
