import { wakeWord } from '#features/voice/wake-word';
import { IS_WEB_APP } from '#platform/browser-adapter';

/** What only a browser or the desktop window needs, before anything is seen. */
export function webAppEnhance(): void {
  if (!IS_WEB_APP) return;
  // From 1024 px on this makes a sidebar of the tab bar and drawers of the screens.
  document.documentElement.classList.add('is-web');
  wakeWord._wakeEnabled = false;
  document.getElementById('voice-wake-chip')?.toggleAttribute('hidden', true);
}

/** A long press belongs to the app's own gestures; in text it still brings the system's menu. */
export function blockContextMenu(): void {
  document.addEventListener('contextmenu', (event) => {
    const target = event.target as Element;
    if (!target.closest('input, textarea')) event.preventDefault();
  });
}

/** Scrolling past the number field that was typed in last would change its amount unseen. */
export function keepAmountsFromWheel(): void {
  document.addEventListener(
    'wheel',
    () => {
      const field = document.activeElement;
      if (field instanceof HTMLInputElement && field.type === 'number') field.blur();
    },
    { passive: true },
  );
}
