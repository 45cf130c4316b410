import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CHANNELS } from './channels';
import {
  app,
  BrowserWindow,
  freshRuntime,
  ipcMain,
  Notification,
  system,
  Tray,
} from './electron-for-tests';
import { startHost } from './host';
import { setQuitting } from './quitting';

vi.mock('electron', () => import('./electron-for-tests'));

const realPlatform = process.platform;
let userData: string;
let lines: string[];

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'kestravon-host-'));
  freshRuntime({ userData });
  setQuitting(false);
  lines = [];
  vi.spyOn(console, 'log').mockImplementation((line: string) => void lines.push(line));
});

afterEach(() => {
  setPlatform(realPlatform);
  vi.restoreAllMocks();
  rmSync(userData, { recursive: true });
});

function setPlatform(platform: string) {
  Object.defineProperty(process, 'platform', { value: platform });
}

function prefs() {
  return JSON.parse(readFileSync(join(userData, 'desktop-prefs.json'), 'utf8'));
}

async function start(platform = 'win32') {
  setPlatform(platform);
  startHost();
  await Promise.resolve();
  return BrowserWindow.all[0]!;
}

function choose(label: string) {
  const item = Tray.menu.find((item) => item.label === label)!;
  item.checked = !item.checked;
  (item.click as (item: object) => void)(item);
}

test('a second copy quits before it does anything', async () => {
  system.firstInstance = false;
  await start();
  expect([app.quits, BrowserWindow.all.length, app.eventNames()]).toEqual([1, 0, []]);
});

test('a second launch shows the window, and opens none before the app is ready', async () => {
  setPlatform('win32');
  startHost();
  app.emit('second-instance');
  expect(BrowserWindow.all).toHaveLength(0);
  await Promise.resolve();
  const window = BrowserWindow.all[0]!;
  window.close();
  expect(window.visible).toBe(false);
  app.emit('second-instance');
  expect([window.visible, BrowserWindow.all.length]).toEqual([true, 1]);
});

test('the first start shows its window however it was launched; later ones start hidden', async () => {
  system.openedAtLogin = true;
  const first = await start();
  expect(first.visible).toBe(true);
  expect(lines).toContain('[MAIN] window shown  (firstRun=true openedHidden=true)');
  expect(prefs()).toEqual({ autoStart: true, autoStartInitialised: true });

  freshRuntime({ userData, openedAtLogin: true, loginItem: true });
  const second = await start();
  expect(second.visible).toBe(false);
  expect(lines).toContain('[MAIN] launched hidden at login');
});

test('start at login stays off once the user has switched it off', async () => {
  await start();
  expect(system.loginItem).toBe(true);
  choose('Start at login');
  expect([system.loginItem, prefs().autoStart]).toEqual([false, false]);

  freshRuntime({ userData });
  await start();
  expect(system.loginItem).toBe(false);
  expect(ipcMain.ask(CHANNELS.getAutoStart)).toBe(false);
  expect(ipcMain.ask(CHANNELS.setAutoStart, true)).toBe(true);
  expect(Tray.menu.find((item) => item.label === 'Start at login')!.checked).toBe(true);
});

test('an unreadable prefs file counts as a first start', async () => {
  writeFileSync(join(userData, 'desktop-prefs.json'), '{"autoStartInit');
  await start();
  expect(prefs().autoStartInitialised).toBe(true);
});

test('closing hides the window, says so once, and only Quit ends the app', async () => {
  const window = await start();
  expect([window.close(), window.close()]).toEqual([false, false]);
  expect(Notification.shown.map(({ options }) => options.title)).toEqual([
    'Kestravon is still running',
  ]);
  expect(app.quits).toBe(0);
  choose('Quit Kestravon');
  expect([app.quits, window.close()]).toEqual([1, true]);
});

test('without a tray, closing the window ends the app and forgets its reminders', async () => {
  system.tray = false;
  const window = await start('linux');
  const at = Date.now() + 60_000;
  expect(ipcMain.ask(CHANNELS.schedule, [{ id: 1, schedule: { at } }])).toMatchObject({ count: 1 });
  expect(window.close()).toBe(true);
  expect(app.quits).toBe(1);
  expect(ipcMain.ask(CHANNELS.getPending)).toEqual({ notifications: [] });
});

test.each([
  ['blob:null/1', 'allow', []],
  ['DATA:application/pdf,x', 'allow', []],
  ['https://pay.example/1', 'deny', ['https://pay.example/1']],
  ['HTTPS://PAY.EXAMPLE', 'deny', ['HTTPS://PAY.EXAMPLE']],
  ['tel:0400000000', 'deny', ['tel:0400000000']],
  ['file:///etc/passwd', 'deny', []],
  ['smb://server/share', 'deny', []],
  ['\\\\server\\share', 'deny', []],
])('the page asks for a window with %s', async (url, action, opened) => {
  const { webContents } = await start();
  const child = new BrowserWindow();
  webContents.emit('did-create-window', child, { url: 'blob:null/1' });
  for (const contents of [webContents, child.webContents]) {
    system.opened = [];
    expect(contents.openWindow({ url }).action).toBe(action);
    expect(system.opened).toEqual(opened);
  }
});

test.each([
  ['kestravon://app/index.html?a#b', false, []],
  ['kestravon://app/other.html', true, []],
  ['file:///home/jo/invoice.html', true, []],
  ['https://maps.example/', true, ['https://maps.example/']],
  ['smb://server/share', true, []],
])('the page leaves for %s', async (url, kept, opened) => {
  const { webContents } = await start();
  const preventDefault = vi.fn();
  webContents.emit('will-navigate', { url, preventDefault });
  expect(preventDefault.mock.calls.length === 1).toBe(kept);
  expect(system.opened).toEqual(opened);
  // A document's window never shows the app.
  const child = new BrowserWindow();
  webContents.emit('did-create-window', child, { url: 'blob:null/1' });
  child.webContents.emit('will-navigate', { url, preventDefault });
  expect(preventDefault).toHaveBeenCalledTimes(kept ? 2 : 1);
});
