/** The app window of the stand-in: a Chromium window without the browser's own controls. */
import { EventEmitter } from 'node:events';
import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { messageOf } from '#core/guard';
import { type BrowserContext, chromium, type Page } from 'playwright-core';
import { app } from './app';
import { keepDownloads } from './downloads';
import { ipcMain } from './messages';
import { type HostCall, type PageSetup, standInPage } from './page-side';
import { ownAddress, PAGE_ORIGIN, serveOwnAddresses, shownAddress } from './protocol';

interface WindowOptions {
  width: number;
  height: number;
  title: string;
  webPreferences: { preload: string };
}

interface WindowRequest {
  url: string;
}

const BINDING = 'kestravonHost';

/** The page's links, and the events that the host sends to it. */
class WebContents extends EventEmitter {
  private readonly events: unknown[][] = [];
  private wake: (() => void) | undefined;
  private openWindow: (request: WindowRequest) => void = () => {};

  setWindowOpenHandler(handler: (request: WindowRequest) => void): void {
    this.openWindow = handler;
  }

  send(name: string, ...values: unknown[]): void {
    this.events.push([name, ...values]);
    this.wake?.();
  }

  /** What the page asks the host. */
  async answer(...[kind, name = '', ...values]: Parameters<HostCall>): Promise<unknown> {
    switch (kind) {
      case 'invoke':
        return ipcMain.answer(name, values);
      case 'send':
        return void ipcMain.emit(name, {}, ...values);
      case 'open':
        return this.openWindow({ url: name });
      case 'navigate':
        return this.leave(name);
      case 'next':
        return this.nextEvent();
    }
  }

  /** The page has been kept from leaving: the host only decides where the address goes. */
  leave(url: string): void {
    this.emit('will-navigate', { url: ownAddress(url), preventDefault() {} });
  }

  private async nextEvent(): Promise<unknown[]> {
    while (this.events.length === 0) {
      await new Promise<void>((resolve) => (this.wake = resolve));
    }
    return this.events.shift()!;
  }
}

export class BrowserWindow extends EventEmitter {
  readonly webContents = new WebContents();
  private readonly page: Promise<Page>;

  constructor(options: WindowOptions) {
    super();
    app.window = this;
    this.page = this.open(options);
    this.page.catch((failure: unknown) => {
      console.error(`The window could not be opened: ${messageOf(failure)}`);
      process.exit(1);
    });
  }

  async close(): Promise<void> {
    const page = await this.page;
    await page.context().close();
  }

  async loadURL(url: string): Promise<void> {
    const page = await this.page;
    const address = shownAddress(url);
    await page.goto(address);
    // A file that is dropped while the page hangs gets into the window all the same, without a
    // bridge, and goes again.
    page.on('framenavigated', (frame) => {
      if (frame === page.mainFrame() && !isPage(frame.url())) void page.goto(address);
    });
  }

  async inPage<Value, Result>(
    script: (value: Value) => Promise<Result>,
    value: Value,
  ): Promise<Result> {
    const page = await this.page;
    return page.evaluate(script as never, value) as Promise<Result>;
  }

  isDestroyed(): boolean {
    return app.window !== this;
  }

  /** Only Chromium knows, and answers later: showing the window brings it back from there too. */
  isMinimized(): boolean {
    return false;
  }

  show(): void {
    void this.bringForward();
  }

  focus(): void {}

  private async bringForward(): Promise<void> {
    const page = await this.page;
    const session = await page.context().newCDPSession(page);
    const { windowId, bounds } = await session.send('Browser.getWindowForTarget');
    if (bounds.windowState === 'minimized') {
      await session.send('Browser.setWindowBounds', {
        windowId,
        bounds: { windowState: 'normal' },
      });
    }
    await page.bringToFront();
    await session.detach();
  }

  private async open(options: WindowOptions): Promise<Page> {
    const context = await launch(options);
    const page = context.pages()[0]!;
    page.once('close', () => void context.close());
    context.once('close', () => {
      app.window = undefined;
      this.emit('closed');
      app.emit('window-all-closed');
    });
    // A document's window has no bridge, and its links go where the page's go.
    keepDownloads(page);
    context.on('page', (child) => {
      keepDownloads(child);
      void child.route(/^https?:/, async (route) => {
        if (!route.request().isNavigationRequest()) return route.fallback();
        await route.abort();
        this.webContents.leave(route.request().url());
      });
    });
    await serveOwnAddresses(context);
    await page.exposeBinding(BINDING, (source, ...call: Parameters<HostCall>) => {
      if (!isPage(source.frame.url())) throw new Error('Only the app’s page reaches the host');
      return this.webContents.answer(...call);
    });
    const setup: PageSetup = {
      binding: BINDING,
      origin: PAGE_ORIGIN,
      process: {
        platform: process.platform,
        env: { QARN_VIS_DEBUG: process.env.QARN_VIS_DEBUG },
      },
      documentWindow: 'popup,width=900,height=1100',
    };
    const bridgeScript = await readFile(options.webPreferences.preload, 'utf8');
    await page.addInitScript(
      `(${standInPage})(${JSON.stringify(setup)}, (require, process) => {${bridgeScript}\n});`,
    );
    return page;
  }
}

function isPage(url: string): boolean {
  return new URL(url).origin === PAGE_ORIGIN;
}

/** Chromium would offer to save the person's password, over the app's top bar. */
async function offerNoPasswords(profile: string): Promise<void> {
  const folder = join(profile, 'Default');
  const file = join(folder, 'Preferences');
  const stored = await readFile(file, 'utf8')
    .then(JSON.parse)
    .catch(() => ({}));
  await mkdir(folder, { recursive: true });
  await writeFile(file, JSON.stringify({ ...stored, credentials_enable_service: false }));
}

async function launch({ width, height, title }: WindowOptions): Promise<BrowserContext> {
  const profile = join(app.getPath(), 'browser');
  await offerNoPasswords(profile);
  const start = (chromiumSandbox: boolean) =>
    chromium.launchPersistentContext(profile, {
      executablePath: process.env.CHROMIUM_PATH,
      headless: process.env.KESTRAVON_HEADLESS === '1',
      chromiumSandbox,
      // The user's own window size, colours and motion, not a test's.
      viewport: null,
      colorScheme: null,
      reducedMotion: null,
      permissions: [
        'notifications',
        'microphone',
        'camera',
        'geolocation',
        // The backend is on this machine.
        'local-network-access',
      ],
      args: [
        `--app=data:text/html,<title>${title}</title>`,
        `--window-size=${width},${height}`,
        // Keeps the browser's bar about a missing sandbox off the app.
        ...(chromiumSandbox ? [] : ['--test-type']),
      ],
      ignoreDefaultArgs: ['--enable-automation'],
      handleSIGINT: false,
      handleSIGTERM: false,
      handleSIGHUP: false,
    });
  // Chromium has no sandbox for root, nor in many containers.
  return process.getuid?.() === 0 ? start(false) : start(true).catch(() => start(false));
}
