/**
 * Stands in for the desktop runtime where that can't be had: just what the host calls, over a
 * Chromium window. There is no tray and no login item, and the host does without them.
 */
import { spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import { app } from './app';

export { app };
export { BrowserWindow } from './browser-window';
export { ipcMain } from './messages';
export { protocol } from './protocol';

export class Notification extends EventEmitter {
  constructor(private readonly options: { title: string; body?: string; silent?: boolean }) {
    super();
  }

  static isSupported(): boolean {
    return app.window !== undefined;
  }

  /** Chromium shows the page's notifications with the system's own, and brings their click. */
  show(): void {
    const event = app.window?.inPage(
      ({ title, ...options }) =>
        new Promise<string>((resolve) => {
          const notification = new window.Notification(title, options);
          // Pressed after that, it would open a bare browser window.
          addEventListener('pagehide', () => notification.close(), { once: true });
          notification.addEventListener('click', () => resolve('click'));
          notification.addEventListener('close', () => resolve('close'));
        }),
      this.options,
    );
    event?.then(
      (name) => this.emit(name),
      // The page went, and its notifications with it.
      () => this.emit('close'),
    );
  }
}

export const shell = {
  openExternal(url: string): Promise<void> {
    const openers: Partial<Record<NodeJS.Platform, [string, string[]]>> = {
      darwin: ['open', [url]],
      win32: ['rundll32', ['url.dll,FileProtocolHandler', url]],
    };
    const [program, values] = openers[process.platform] ?? ['xdg-open', [url]];
    return new Promise((resolve, reject) => {
      const opener = spawn(program, values, { detached: true, stdio: 'ignore' });
      opener.once('spawn', resolve);
      opener.once('error', reject);
      opener.unref();
    });
  },
};

export const nativeImage = {
  createFromPath: () => ({ setTemplateImage() {} }),
};

export function Tray(): never {
  throw new Error('the stand-in for the desktop runtime has none');
}

/** Never called: there is no tray to put a menu on. */
export const Menu = {};

/** Never called: only packaged apps update themselves. */
export const autoUpdater = {};
