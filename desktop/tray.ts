/** The tray icon with its menu, closing into it, and start at login. */
import { join } from 'node:path';
import {
  app,
  type BrowserWindow,
  Menu,
  type MenuItemConstructorOptions,
  nativeImage,
  Notification,
  Tray,
} from 'electron';
import { messageOf } from '#core/guard';
import { bringForward } from './bring-forward';
import { readPrefs, writePrefs } from './prefs';
import { isQuitting, setQuitting } from './quitting';

interface LoginItem {
  get(): boolean;
  set(on: boolean): void;
  supported: boolean;
}

/** What the tray shows and asks of the updater. */
export interface TrayUpdater {
  getState(): {
    phase: 'idle' | 'checking' | 'downloading' | 'downloaded' | 'disabled';
    version: string;
    percent: number;
  };
  checkNow(): unknown;
  restartAndInstall(): unknown;
}

interface TrayOptions {
  getWindow: () => BrowserWindow | undefined;
  createWindow: () => void;
  loginItem?: LoginItem;
  updater?: TrayUpdater;
}

const HIDDEN_START = ['--hidden'];

/**
 * The operating system's own login item. It would start a checkout without its backend, and on
 * Windows and macOS even without the app, so only a packaged app has one.
 */
function systemLoginItem(): LoginItem {
  return {
    // Windows finds the item only by the arguments that it was written with.
    get: () => app.getLoginItemSettings({ args: HIDDEN_START }).openAtLogin,
    set: (on) => app.setLoginItemSettings({ openAtLogin: on, args: on ? HIDDEN_START : [] }),
    supported: app.isPackaged && ['darwin', 'win32'].includes(process.platform),
  };
}

export function installTray(options: TrayOptions) {
  const { getWindow, createWindow, loginItem = systemLoginItem(), updater } = options;
  const onMac = process.platform === 'darwin';
  let icon: Tray | undefined;

  function getAutoStart(): boolean {
    return loginItem.supported && loginItem.get();
  }

  /** Answers what the operating system holds afterwards: a managed machine can refuse. */
  function setAutoStart(on: boolean): boolean {
    if (!loginItem.supported) return false;
    try {
      loginItem.set(on);
      writePrefs({ autoStart: on, autoStartInitialised: true });
    } catch (failure) {
      console.log(`[TRAY] auto-start failed: ${messageOf(failure)}`);
    }
    rebuildMenu();
    return getAutoStart();
  }

  /** On at the first start, and never again: the user may have switched it off since. */
  function initAutoStartDefault(): boolean {
    if (!loginItem.supported) return false;
    return readPrefs().autoStartInitialised === true ? getAutoStart() : setAutoStart(true);
  }

  /** The icon, or undefined on a system that can't show one. */
  function create(): Tray | undefined {
    if (icon) return icon;
    try {
      icon = new Tray(trayImage());
    } catch (failure) {
      console.log(`[TRAY] could not create tray: ${messageOf(failure)}`);
      return undefined;
    }
    icon.setToolTip('Kestravon');
    rebuildMenu();
    if (!onMac) icon.on('click', showWindow);
    console.log(
      `[TRAY] tray created  platform=${process.platform}  autoStart=${String(getAutoStart())}`,
    );
    return icon;
  }

  function trayImage() {
    const name = onMac ? 'trayTemplate.png' : 'tray-win.png';
    const image = nativeImage.createFromPath(join(__dirname, 'assets', name));
    // The menu bar recolours a template for its light and dark looks.
    if (onMac) image.setTemplateImage(true);
    return image;
  }

  function rebuildMenu(): void {
    if (!icon) return;
    const items: MenuItemConstructorOptions[] = [
      { label: 'Open Kestravon', click: showWindow },
      { type: 'separator' },
      {
        label: 'Start at login',
        type: 'checkbox',
        checked: getAutoStart(),
        click(item) {
          item.checked = setAutoStart(item.checked);
        },
      },
      ...(onMac && updater ? [{ type: 'separator' } as const, updateItem(updater)] : []),
      { type: 'separator' },
      {
        label: 'Quit Kestravon',
        click() {
          setQuitting(true);
          app.quit();
        },
      },
    ];
    icon.setContextMenu(Menu.buildFromTemplate(items));
  }

  function showWindow(): void {
    if (getWindow()?.isDestroyed() ?? true) createWindow();
    const window = getWindow();
    if (!window) return;
    bringForward(window);
    void app.dock?.show();
  }

  /** Only for a window that a tray icon can bring back. */
  function guardWindow(window: BrowserWindow): void {
    window.on('close', (event) => {
      if (isQuitting) return;
      event.preventDefault();
      window.hide();
      console.log('[TRAY] close intercepted -> hidden, app still running');
      notifyFirstHide();
    });
  }

  function notifyFirstHide(): void {
    if (readPrefs().hideExplained === true) return;
    // First, so that a notice that can't be shown is not tried at every close.
    writePrefs({ hideExplained: true });
    try {
      if (!Notification.isSupported()) return;
      new Notification({
        title: 'Kestravon is still running',
        body: onMac
          ? 'It lives in the menu bar so reminders keep working. Click the leaf up top to reopen it.'
          : 'It lives in the notification area so reminders keep working. Click the leaf to reopen it.',
        silent: true,
      }).show();
    } catch {
      // The window is hidden all the same, and the icon is there.
    }
  }

  return {
    create,
    guardWindow,
    showWindow,
    rebuildMenu,
    getAutoStart,
    setAutoStart,
    initAutoStartDefault,
    readPrefs,
    destroy() {
      icon?.destroy();
      icon = undefined;
    },
    icon: () => icon,
  };
}

function updateItem(updater: TrayUpdater): MenuItemConstructorOptions {
  const { phase, version, percent } = updater.getState();
  switch (phase) {
    case 'downloaded':
      return {
        label: `Restart to update Kestravon${version ? ` to ${version}` : ''}`,
        click: () => void updater.restartAndInstall(),
      };
    case 'checking':
      return { label: 'Checking for updates…', enabled: false };
    case 'downloading':
      return { label: `Downloading update… ${percent || 0}%`, enabled: false };
    default:
      return { label: 'Check for updates', click: () => void updater.checkNow() };
  }
}
