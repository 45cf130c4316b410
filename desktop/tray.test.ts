import { afterEach, expect, test, vi } from 'vitest';
import { freshRuntime, Tray } from './electron-for-tests';
import { installTray, type TrayUpdater } from './tray';

vi.mock('electron', () => import('./electron-for-tests'));

const realPlatform = process.platform;

afterEach(() => {
  Object.defineProperty(process, 'platform', { value: realPlatform });
  vi.restoreAllMocks();
});

function labels(platform: string, state: Partial<ReturnType<TrayUpdater['getState']>>) {
  freshRuntime();
  vi.spyOn(console, 'log').mockImplementation(() => {});
  Object.defineProperty(process, 'platform', { value: platform });
  const updater: TrayUpdater = {
    getState: () => ({ phase: 'idle', version: '', percent: 0, ...state }),
    checkNow: () => true,
    restartAndInstall: () => true,
  };
  installTray({ getWindow: () => undefined, createWindow() {}, updater }).create();
  return Tray.menu.map((item) => item.label ?? item.type);
}

test.each([
  [{ phase: 'downloaded', version: '1.1.0' }, 'Restart to update Kestravon to 1.1.0'],
  [{ phase: 'downloaded' }, 'Restart to update Kestravon'],
  [{ phase: 'checking' }, 'Checking for updates…'],
  [{ phase: 'downloading', percent: 40 }, 'Downloading update… 40%'],
  [{ phase: 'disabled' }, 'Check for updates'],
] as const)('on macOS the menu tells of the updater in %o', (state, label) => {
  expect(labels('darwin', state)).toEqual([
    'Open Kestravon',
    'separator',
    'Start at login',
    'separator',
    label,
    'separator',
    'Quit Kestravon',
  ]);
});

test('elsewhere the menu has no update item', () => {
  expect(labels('linux', {})).toEqual([
    'Open Kestravon',
    'separator',
    'Start at login',
    'separator',
    'Quit Kestravon',
  ]);
});
