import type { BrowserWindow } from 'electron';

/** Wherever the window is: hidden in the tray, minimised or behind others. */
export function bringForward(window: BrowserWindow): void {
  if (window.isMinimized()) window.restore();
  window.show();
  window.focus();
}
