import { EventEmitter } from 'node:events';
import type { BrowserWindow } from './browser-window';

class App extends EventEmitter {
  readonly isPackaged = false;
  readonly dock = undefined;
  /** Set before the host starts: it wants the answer at once. */
  isFirstInstance = true;
  /** The app window while it's open. */
  window: BrowserWindow | undefined;

  requestSingleInstanceLock(): boolean {
    return this.isFirstInstance;
  }

  async whenReady(): Promise<void> {}

  /** The user-data folder: the host asks for no other. */
  getPath(): string {
    const folder = process.env.KESTRAVON_USER_DATA;
    if (!folder) throw new Error('KESTRAVON_USER_DATA names no folder for what the window keeps');
    return folder;
  }

  getLoginItemSettings() {
    return { openAtLogin: false, wasOpenedAtLogin: false };
  }

  quit(): void {
    this.emit('before-quit');
    void Promise.resolve(this.window?.close()).finally(() => process.exit());
  }
}

export const app = new App();
