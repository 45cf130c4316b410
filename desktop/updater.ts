/**
 * Keeps an installed app up to date without a word: it asks for updates once a week, downloads what
 * it finds and installs that when the app quits. Whoever asks from the tray hears how it went.
 */
import { app, type BrowserWindow, Notification } from 'electron';
import { messageOf } from '#core/guard';
import { bringForward } from './bring-forward';
import { setQuitting } from './quitting';
import { readState, writeState } from './stored-state';
import type { TrayUpdater } from './tray';
import { systemUpdateClient, type UpdateClient, type UpdateReport } from './update-client';

export const WEEK_MS = 604_800_000;
export const FIRST_CHECK_DELAY_MS = 60_000;
const MIN_TIMER_MS = 1000;
const FILE = 'desktop-update.json';

type UpdaterState = ReturnType<TrayUpdater['getState']>;

interface UpdaterOptions {
  client?: UpdateClient;
  getWindow?: () => BrowserWindow | undefined;
  /** The tray shows the phase. */
  onState?: () => void;
}

export function installUpdater(options: UpdaterOptions = {}) {
  const { client = systemUpdateClient(), getWindow = () => undefined, onState } = options;
  const canUpdate = process.platform === 'darwin' && app.isPackaged && client !== undefined;
  let state: UpdaterState = { phase: 'idle', version: '', percent: 0 };
  let timer: NodeJS.Timeout | undefined;
  let started = false;
  /** Somebody has asked for the check that is under way. */
  let manual = false;

  function change(patch: Partial<UpdaterState>): void {
    state = { ...state, ...patch };
    onState?.();
  }

  function start(): void {
    if (started) return;
    started = true;
    if (!canUpdate) {
      change({ phase: 'disabled' });
      return;
    }
    client.listen(follow);
    scheduleNext();
    console.log(`[UPDATE] weekly checks enabled; current=${app.getVersion()}`);
  }

  function scheduleNext(): void {
    clearTimeout(timer);
    const last = getLastCheckAt();
    const wait = last ? Math.max(MIN_TIMER_MS, last + WEEK_MS - Date.now()) : FIRST_CHECK_DELAY_MS;
    // A clock that was wrong at the last check must not put the next one off for years.
    timer = setTimeout(() => void check(false), Math.min(wait, WEEK_MS));
    timer.unref();
  }

  /** True when a check was made or an update is ready. */
  async function check(asked: boolean): Promise<boolean> {
    if (!canUpdate || state.phase === 'checking' || state.phase === 'downloading') return false;
    if (state.phase === 'downloaded') {
      if (asked) {
        notify(
          'Kestravon update ready',
          'Restart when convenient to install the downloaded update.',
        );
      }
      return true;
    }
    manual = asked;
    // Before the check: one that fails counts as well.
    writeLastCheckAt(Date.now());
    change({ phase: 'checking', percent: 0 });
    scheduleNext();
    try {
      await client.check();
      return true;
    } catch (failure) {
      // The client may have reported the same failure already.
      if (state.phase !== 'idle') {
        fail(failure, 'Check your signal and try again from the menu.');
      }
      return false;
    }
  }

  function follow(report: UpdateReport): void {
    switch (report.what) {
      case 'checking':
        return change({ phase: 'checking', percent: 0 });
      case 'available':
        return change({ phase: 'downloading', version: report.version ?? '', percent: 0 });
      case 'progress': {
        const percent = Math.min(100, Math.max(0, Math.round(report.percent ?? 0)));
        return change({ phase: 'downloading', percent });
      }
      case 'none':
        change({ phase: 'idle', version: '', percent: 0 });
        if (manual) notify('Kestravon is up to date', 'You already have the latest Mac version.');
        return finish();
      case 'downloaded':
        return beReady(report.version || state.version);
      case 'error':
        if (state.phase === 'downloaded') return stayOpen(report.failure);
        return fail(
          report.failure ?? 'update check failed',
          'Kestravon will try again next week, or you can check again from the menu.',
        );
    }
  }

  function beReady(version: string): void {
    change({ phase: 'downloaded', version, percent: 100 });
    const named = version && ` version ${version}`;
    notify('Kestravon update ready', `Restart when convenient to install${named}.`, () => {
      const window = getWindow();
      if (window && !window.isDestroyed()) bringForward(window);
    });
    finish();
  }

  function fail(failure: unknown, advice: string): void {
    console.log(`[UPDATE] ${messageOf(failure)}`);
    change({ phase: 'idle', percent: 0 });
    if (manual) notify('Couldn’t check for updates', advice);
    finish();
  }

  function finish(): void {
    manual = false;
    scheduleNext();
  }

  function restartAndInstall(): boolean {
    if (!canUpdate || state.phase !== 'downloaded') return false;
    // Else the window would only hide.
    setQuitting(true);
    try {
      client.restart();
      return true;
    } catch (failure) {
      stayOpen(failure);
      return false;
    }
  }

  /** What has been downloaded stays, and is installed at the next quit. */
  function stayOpen(failure: unknown): void {
    setQuitting(false);
    console.log(`[UPDATE] could not restart into update: ${messageOf(failure)}`);
  }

  return {
    start,
    checkNow: () => check(true),
    restartAndInstall,
    getState: () => ({ ...state }),
  };
}

/** The system keeps a notification's click only while somebody holds the notification. */
let lastNotice: Notification | undefined;

function notify(title: string, body: string, onClick = () => {}): void {
  try {
    if (!Notification.isSupported()) return;
    lastNotice = new Notification({ title, body, silent: true });
    lastNotice.on('click', onClick);
    lastNotice.show();
  } catch {
    // The tray says the same.
  }
}

/** When the last check began, in milliseconds; 0 when there was none. */
function getLastCheckAt(): number {
  return Number(readState(FILE).lastCheckAt) || 0;
}

function writeLastCheckAt(lastCheckAt: number): void {
  try {
    writeState(FILE, { lastCheckAt });
  } catch (failure) {
    console.log(`[UPDATE] could not save update state: ${messageOf(failure)}`);
  }
}
