/** The desktop runtime as the host's tests see it: it records what it is asked and fires events. */
import { EventEmitter } from 'node:events';
import type { BrowserWindowConstructorOptions, MenuItemConstructorOptions } from 'electron';

type Answer = (event: object, ...values: unknown[]) => unknown;

/** What the operating system holds or allows, as a test sets it up. */
export const system = {
  firstInstance: true,
  packaged: true,
  tray: true,
  notifications: true,
  userData: '',
  loginItem: false,
  openedAtLogin: false,
  opened: [] as string[],
};

class App extends EventEmitter {
  quits = 0;
  dock: undefined;
  get isPackaged() {
    return system.packaged;
  }
  requestSingleInstanceLock = () => system.firstInstance;
  whenReady = async () => {};
  getPath = () => system.userData;
  getVersion = () => '1.0.2';
  getLoginItemSettings = () => ({
    openAtLogin: system.loginItem,
    wasOpenedAtLogin: system.openedAtLogin,
  });
  setLoginItemSettings = ({ openAtLogin }: { openAtLogin: boolean }) => {
    system.loginItem = openAtLogin;
  };
  quit() {
    this.quits++;
  }
}

export const app = new App();

class Messages extends EventEmitter {
  private readonly answers = new Map<string, Answer>();
  handle(name: string, answer: Answer) {
    this.answers.set(name, answer);
  }
  ask(name: string, ...values: unknown[]) {
    return this.answers.get(name)!({}, ...values);
  }
}

export const ipcMain = new Messages();

export class Notification extends EventEmitter {
  static shown: Notification[] = [];
  static isSupported = () => system.notifications;
  constructor(readonly options: { title: string; body: string; silent?: boolean }) {
    super();
  }
  show() {
    Notification.shown.push(this);
  }
}

class WebContents extends EventEmitter {
  sent: unknown[][] = [];
  openWindow: (request: { url: string }) => { action: string } = () => ({ action: 'none set' });
  setWindowOpenHandler(handler: WebContents['openWindow']) {
    this.openWindow = handler;
  }
  send(...message: unknown[]) {
    this.sent.push(message);
  }
}

export class BrowserWindow extends EventEmitter {
  static all: BrowserWindow[] = [];
  readonly webContents = new WebContents();
  visible = true;
  destroyed = false;
  constructor(readonly options: BrowserWindowConstructorOptions = {}) {
    super();
    BrowserWindow.all.push(this);
  }
  loadURL = async () => {};
  isDestroyed = () => this.destroyed;
  isMinimized = () => false;
  isVisible = () => this.visible;
  focus() {}
  show() {
    this.visible = true;
  }
  hide() {
    this.visible = false;
  }
  /** As the user closes it: true when the host let it go. */
  close(): boolean {
    let kept = false;
    this.emit('close', { preventDefault: () => (kept = true) });
    if (kept) return false;
    this.destroyed = true;
    this.emit('closed');
    app.emit('window-all-closed');
    return true;
  }
}

export class Tray extends EventEmitter {
  static menu: MenuItemConstructorOptions[] = [];
  constructor() {
    super();
    if (!system.tray) throw new Error('no tray host');
  }
  setToolTip() {}
  destroy() {}
  setContextMenu(menu: MenuItemConstructorOptions[]) {
    Tray.menu = menu;
  }
}

/** The page's scheme, with what answers for it. */
export const protocol = {
  answer: undefined as ((request: { url: string }) => Promise<Response>) | undefined,
  registerSchemesAsPrivileged() {},
  handle(_scheme: string, answer: (request: { url: string }) => Promise<Response>) {
    protocol.answer = answer;
  },
};

export const Menu = { buildFromTemplate: (items: MenuItemConstructorOptions[]) => items };

export const nativeImage = { createFromPath: () => ({ setTemplateImage() {} }) };

export const shell = {
  async openExternal(url: string) {
    system.opened.push(url);
  },
};

/** A runtime as freshly started, without the events of the test before. */
export function freshRuntime(setUp: Partial<typeof system> = {}): void {
  app.removeAllListeners();
  ipcMain.removeAllListeners();
  app.quits = 0;
  Notification.shown = [];
  BrowserWindow.all = [];
  Tray.menu = [];
  Object.assign(system, {
    firstInstance: true,
    packaged: true,
    tray: true,
    notifications: true,
    userData: '',
    loginItem: false,
    openedAtLogin: false,
    opened: [],
    ...setUp,
  });
}
