/** Reminders and notices on their whole way: the built page, in the desktop host's window. */
import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Doc, Job, Todo } from '#core/types';
import { type RunningBackend, startBackend } from '../backend/server';
import { dist } from '../scripts/build.mjs';
import { pageDocument } from '../scripts/page.mjs';
import { findBrowser } from '../scripts/prepare.mjs';
import {
  PATIENCE_MS,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  storeRecords,
} from './running-app';

const MODULES = fileURLToPath(new URL('../node_modules', import.meta.url));
/**
 * Tomorrow by the real clock, so the noon at which the test starts lies ahead of it, while
 * moment(-2, …) is yesterday. It is worked out once, so a run that crosses midnight keeps the same
 * days.
 */
const FIRST_DAY = addDays(todayStr(), 1);
const EMAIL = 'jo@example.com';

/** Runs in the host before its own code: its clock goes by the test's, and the test gets a way in. */
function prepareHost() {
  // The body may use nothing from this module, because it's written out as text and run in another
  // process. Since require hands out one cached object for a module, a function replaced on it
  // here is the one that the host calls later.
  const playwright = require('playwright-core') as typeof import('playwright-core');
  const launch = playwright.chromium.launchPersistentContext.bind(playwright.chromium);
  // Port 0 makes the browser choose a free port itself and write it to DevToolsActivePort, where
  // beforeAll reads it. The host's own arguments must stay in the list.
  playwright.chromium.launchPersistentContext = (folder, options) =>
    launch(folder, { ...options, args: [...options!.args!, '--remote-debugging-port=0'] });
  const realNow = Date.now;
  let ahead = 0;
  // This moves Date.now alone: new Date() without arguments still gives the real time.
  Date.now = () => realNow() + ahead;
  // The host looks for due reminders every few seconds: a test has no time for that.
  const every = setInterval;
  // Waits above 100 ms are cut to 100 ms and shorter ones stay, so a check that is due every few
  // seconds runs about ten times a second.
  globalThis.setInterval = ((call: () => void, wait: number) =>
    every(call, Math.min(wait, 100))) as typeof setInterval;
  // The distance is measured from the real clock, so a second message replaces the first and
  // doesn't add to it. The time is sent back once it's in force, which is what setHostTime waits
  // for.
  process.on('message', (time: number) => {
    ahead = time - realNow();
    process.send!(time);
  });
}

let folder: string;
let backend: RunningBackend;
let host: ChildProcess;
let browser: Browser;
let page: Page;

beforeAll(async () => {
  folder = mkdtempSync(join(tmpdir(), 'kestravon-reminders-'));
  backend = await startBackend({ page: null });
  // The build is copied because index.html is written into it below, and the build itself must
  // stay as it is.
  for (const part of ['app', 'desktop'])
    cpSync(join(dist, part), join(folder, part), { recursive: true });
  // The copied host looks for its packages upwards from its own folder, so it needs a node_modules
  // there.
  symlinkSync(MODULES, join(folder, 'node_modules'), 'junction');
  writeFileSync(join(folder, 'app/index.html'), await pageDocument(backend.address));
  // The function becomes source text that calls itself. --require runs it before the host's first
  // line, so the launch and the timers are replaced by the time the host uses them.
  writeFileSync(join(folder, 'prepare.cjs'), `(${prepareHost})()`);
  // fork, unlike spawn, opens the message channel that setHostTime needs on both sides.
  host = fork(join(folder, 'desktop/stand-in.cjs'), {
    silent: true,
    execArgv: ['--require', join(folder, 'prepare.cjs')],
    env: {
      ...process.env,
      CHROMIUM_PATH: findBrowser(),
      KESTRAVON_HEADLESS: '1',
      KESTRAVON_USER_DATA: join(folder, 'data'),
    },
  });
  // The file appears in the browser's data folder once the debugging port is chosen, and its first
  // line is the port.
  const port = join(folder, 'data/browser/DevToolsActivePort');
  await vi.waitFor(() => expect(existsSync(port)).toBe(true), PATIENCE_MS);
  browser = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(port, 'utf8').split('\n')[0]}`,
  );
  // The window exists before the app is loaded in it, so the tests wait for its address to be an
  // https one.
  await vi.waitFor(
    () => expect(browser.contexts()[0]?.pages()[0]?.url()).toMatch(/^https:/),
    PATIENCE_MS,
  );
  page = browser.contexts()[0]!.pages()[0]!;
});

afterAll(async () => {
  // The browser is missing if the setup failed before it connected. The host must be gone before
  // the folder is removed, because its data lies in there.
  await browser?.close();
  host.kill();
  await once(host, 'exit');
  await backend.close();
  rmSync(folder, { recursive: true });
});

interface Shown {
  text: string;
  click(): void;
}
/**
 * This exists only in the page, so it may be used only inside functions given to page.evaluate.
 */
declare const shown: Shown[];

/** Runs in the page before its own scripts: what the host shows is kept for the test to click. */
function keepNotifications() {
  const kept: Shown[] = [];
  Object.assign(window, { shown: kept });
  window.Notification = class extends EventTarget {
    constructor(title: string, { body }: NotificationOptions) {
      super();
      // A click is an event on the notification itself, so the listeners that the app added to it
      // run. Entries are not taken out again, not even by close(), so the list only grows until
      // the page loads anew.
      kept.push({ text: `${title}: ${body}`, click: () => this.dispatchEvent(new Event('click')) });
    }
    close() {}
  } as unknown as typeof Notification;
}

/** A moment of a day after the first, local time. */
function moment(day: number, time: string): Date {
  // A date with a time but no zone is read as local time: moment(1, '06:30') is half past six on
  // the day after FIRST_DAY.
  return new Date(`${addDays(FIRST_DAY, day)}T${time}`);
}

async function setHostTime(time: Date): Promise<void> {
  // The wait begins before the message is sent, so the answer can't slip by.
  const isSet = once(host, 'message');
  host.send(time.getTime());
  await isSet;
}

/** Lets time pass for the host and the page, as on a computer that stays on. */
async function passTimeTo(time: Date): Promise<void> {
  // The page's clock runs on by itself between calls, so the jump is worked out from what it shows
  // now. Times have to come in rising order.
  const now = await page.evaluate(() => Date.now());
  // The page must not leave out as past what the host still takes for early.
  await setHostTime(time);
  await page.clock.fastForward(time.getTime() - now);
}

function shownTexts(): Promise<string[]> {
  // Functions can't leave the page, so only the texts come back, and click() looks its notice up
  // inside the page.
  return page.evaluate(() => shown.map(({ text }) => text));
}

async function windowState(): Promise<string | undefined> {
  const session = await page.context().newCDPSession(page);
  const { bounds } = await session.send('Browser.getWindowForTarget');
  await session.detach();
  return bounds.windowState;
}

async function minimise(): Promise<void> {
  const session = await page.context().newCDPSession(page);
  const { windowId } = await session.send('Browser.getWindowForTarget');
  await session.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
  await session.detach();
}

async function click(text: string): Promise<void> {
  // The first notice that contains the text is taken, and without one the call fails.
  await page.evaluate((wanted) => shown.find((one) => one.text.includes(wanted))!.click(), text);
}

test('a window that stays open for days reminds on time, and a click opens the record', async () => {
  await signUp(page, EMAIL);
  // j1 gives two reminders: at 17:30 the evening before, and at 06:30, half an hour ahead. j2 is
  // done without an invoice, which the 18:00 notice counts. j3 leaves day 2 empty, so its reminder
  // on day 3 has to come after a long gap without a reload.
  const jobs: Job[] = [
    { id: 'j1', status: 'confirmed', date: addDays(FIRST_DAY, 1), time: '07:00', type: 'Taps' },
    { id: 'j2', status: 'done', date: FIRST_DAY, customerName: 'Ann' },
    { id: 'j3', status: 'pending', date: addDays(FIRST_DAY, 4), time: '08:00', type: 'Gutters' },
  ];
  // INV-7 is due on day 0 and so overdue on the morning of day 1. QT-3 was sent on day -2 at
  // 10:00, and its reminder comes three days later to the hour.
  const docs: Doc[] = [
    { id: 'd1', number: 'INV-7', type: 'invoice', status: 'sent', dueDate: FIRST_DAY },
    {
      id: 'd2',
      number: 'QT-3',
      type: 'quote',
      status: 'sent',
      sentAt: moment(-2, '10:00').toISOString(),
    },
  ];
  const todo: Todo = {
    id: 't1',
    text: 'Call Ann',
    date: addDays(FIRST_DAY, 1),
    time: '11:00',
    jobId: 'j2',
  };
  const app = { backend } as RunningApp;
  await storeRecords(app, 'jobs', EMAIL, jobs);
  await storeRecords(app, 'docs', EMAIL, docs);
  await storeRecords(app, 'todos', EMAIL, [todo]);

  // The script and the page's clock take effect with the reload, and by then the host has to show
  // the same noon.
  await page.addInitScript(keepNotifications);
  await page.clock.install({ time: moment(0, '12:00') });
  await setHostTime(moment(0, '12:00'));
  await page.reload();
  await page.waitForSelector('#s-week :text("Taps")');

  // An open quote is the starting point, so the first click has to leave that screen to reach the
  // week.
  await press(page, '#nav-bar', 'Quotes');
  await page.click('#doc-list :text("QT-3")');
  for (const [day, time, text, place] of [
    [0, '17:30', 'First job tomorrow: 7:00am — Taps', 'html:not(.has-screen) #s-week.active'],
    [0, '18:00', '1 finished job not invoiced yet', '#m-wrapup.open'],
    [1, '06:30', 'Upcoming job: 7:00am', '#m-jobd.open :text("Taps")'],
    [1, '09:00', 'INV-7 for client is overdue', '#m-docd.open :text("INV-7")'],
    [1, '10:00', 'QT-3 to client — no response yet', '#m-docd.open :text("QT-3")'],
    [1, '11:00', 'Reminder: Call Ann', '#m-jobd.open :text("Ann")'],
    [3, '17:30', 'First job tomorrow: 8:00am — Gutters', 'html:not(.has-screen) #s-week.active'],
  ] as const) {
    const at = moment(day, time);
    // One minute early the reminder must already wait in the host, so it's the host's clock that
    // brings it out.
    await passTimeTo(new Date(at.getTime() - 60_000));
    const pending = () => page.evaluate(() => window.kestravonDesktop!.notif.getPending());
    // Title and body are joined by ': ' in the kept text but not in the host's list, so only the
    // last part is looked for: '7:00am — Taps' for the first row.
    await expect
      .poll(async () => JSON.stringify(await pending()))
      .toContain(text.split(': ').at(-1));
    await passTimeTo(at);
    await expect.poll(shownTexts).toContainEqual(expect.stringContaining(text));
    // The window is put away first, so that its return to 'normal' can only come after the click.
    await minimise();
    expect(await windowState()).toBe('minimized');
    await click(text);
    await page.waitForSelector(place);
    await expect.poll(windowState).toBe('normal');
  }
});

test('news from other devices is told once', async () => {
  // The page and its notices are those of the test before, so only what comes after this count is
  // looked at.
  const before = await shownTexts();
  const quote = { id: 'd2', number: 'QT-3', type: 'quote', approvalToken: 'a' } as const;
  const app = { backend } as RunningApp;
  await saveElsewhere(app, page, 'docs', EMAIL, [{ ...quote, status: 'sent' }]);
  const approved = { ...quote, status: 'approved', approvedExternal: true };
  const paid = {
    id: 'd1',
    number: 'INV-7',
    type: 'invoice',
    status: 'paid',
    payments: [{ method: 'stripe', amount: 0 }],
  };
  // Both pieces of news arrive together. The save after it changes just the notes of a quote that
  // is already approved, and that must not be told a second time.
  await saveElsewhere(app, page, 'docs', EMAIL, [approved, paid]);
  await saveElsewhere(app, page, 'docs', EMAIL, [{ ...approved, notes: 'Gate code 12' }]);
  // The two may be shown in either order, hence the sorting.
  await expect
    .poll(async () => (await shownTexts()).slice(before.length).sort())
    .toEqual([
      'Invoice paid: Invoice INV-7 is paid',
      'Quote approved: Quote QT-3 was approved by the customer',
    ]);
  await click('Quote approved');
  await page.waitForSelector('#m-docd.open :text("QT-3")');
});
