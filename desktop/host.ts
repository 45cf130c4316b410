/** The outer process of the desktop edition: one window on the app's page, kept alive in the tray. */
import { join } from 'node:path';
import { app, BrowserWindow, ipcMain, nativeImage } from 'electron';
import { messageOf } from '#core/guard';
import { declarePageScheme, isPageAddress, PAGE_ADDRESS, servePage } from './app-page';
import { CHANNELS } from './channels';
import { applyLinkPolicy, ISOLATED } from './link-policy';
import { setQuitting } from './quitting';
import { installNotifIpc } from './reminder-queue';
import { installTray } from './tray';
import { installUpdater } from './updater';

const APP_ICON = join(__dirname, 'assets/appicon.png');

export function startHost(): void {
  // Two hosts on one user's storage would overwrite each other's data.
  if (!app.requestSingleInstanceLock()) {
    app.quit();
    return;
  }
  declarePageScheme();
  let win: BrowserWindow | undefined;
  let trayLive = false;
  let started = false;
  const getWindow = () => win;

  ipcMain.on(CHANNELS.line, (_event, line: string) => console.log(`[DESKTOP] ${line}`));
  const reminders = installNotifIpc({ getWindow, makeWindow: createWindow });
  const updater = installUpdater({ getWindow, onState: () => tray.rebuildMenu() });
  const tray = installTray({ getWindow, createWindow, updater });
  ipcMain.handle(CHANNELS.getAutoStart, () => tray.getAutoStart());
  ipcMain.handle(CHANNELS.setAutoStart, (_event, on: boolean) => tray.setAutoStart(on));
  ipcMain.handle(CHANNELS.staysOpen, () => trayLive);

  app.on('second-instance', comeForward);
  app.on('activate', comeForward);
  app.on('window-all-closed', () => {
    if (!trayLive) app.quit();
  });
  app.on('before-quit', () => setQuitting(true));
  void app.whenReady().then(start);

  /** Before the start sequence there is no window to bring forward, and it opens one itself. */
  function comeForward(): void {
    if (started) tray.showWindow();
  }

  function start(): void {
    // Before anything writes the login item: writing it makes macOS report this launch as its own.
    const openedHidden = app.getLoginItemSettings().wasOpenedAtLogin === true;
    const firstRun = tray.readPrefs().autoStartInitialised !== true;
    setDockIcon();
    servePage();
    trayLive = tray.create() !== undefined;
    tray.initAutoStartDefault();
    // No login item can have launched a first run: hidden, it would read as an app that won't start.
    const quiet = !firstRun && (process.argv.includes('--hidden') || openedHidden);
    createWindow();
    started = true;
    if (quiet && win) {
      win.hide();
      console.log('[MAIN] launched hidden at login');
    } else {
      console.log(`[MAIN] window shown  (firstRun=${firstRun} openedHidden=${openedHidden})`);
    }
    updater.start();
  }

  function createWindow(): void {
    const window = new BrowserWindow({
      width: 1280,
      height: 860,
      minWidth: 900,
      title: 'Kestravon',
      backgroundColor: '#ffffff',
      icon: APP_ICON,
      webPreferences: {
        ...ISOLATED,
        preload: join(__dirname, 'bridge-script.cjs'),
        // The page's polls and reminders go on while the window is away, most of its life.
        backgroundThrottling: false,
      },
    });
    win = window;
    applyLinkPolicy(window, isPageAddress);
    logWindowState(window);
    if (trayLive) tray.guardWindow(window);
    else console.log('[MAIN] no tray on this platform — close will quit, as it must');
    window.on('closed', () => {
      // No reminder may fire that a click can't follow.
      reminders.clearAll();
      win = undefined;
    });
    void window.loadURL(PAGE_ADDRESS);
  }
}

function logWindowState(window: BrowserWindow): void {
  window.on('minimize', () => {
    console.log(`[MAIN] window minimised   isVisible=${window.isVisible()}`);
  });
  window.on('restore', () => {
    console.log(`[MAIN] window restored    isVisible=${window.isVisible()}`);
  });
  window.on('hide', () => console.log('[MAIN] window hidden'));
  window.on('show', () => console.log('[MAIN] window shown'));
}

function setDockIcon(): void {
  if (!app.dock) return;
  try {
    const image = nativeImage.createFromPath(APP_ICON);
    if (image.isEmpty()) {
      console.log('[MAIN] dock icon missing or unreadable: desktop/assets/appicon.png');
    } else app.dock.setIcon(image);
  } catch (failure) {
    console.log(`[MAIN] could not set dock icon: ${messageOf(failure)}`);
  }
}
