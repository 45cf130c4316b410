import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import {
  logIn,
  openTab,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stopTime,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

const hint = '#coach-anchor.placed:visible, #coach-overlay:visible';

/** A device on which nobody has dismissed anything. */
async function newDevice(): Promise<Page> {
  const { context, page } = await app.openDevice();
  await context.unroute('**/user_device_hint_progress?select*');
  return page;
}

/** Waits for what the person has dismissed: before that the page shows no hint at all. */
async function enter(page: Page, email: string, way: typeof signUp | typeof logIn): Promise<void> {
  const isReady = page.waitForResponse('**/user_device_hint_progress?select*');
  await way(page, email);
  await (await isReady).finished();
}

/** A hint would be there by then: each waits for its moment. */
async function expectNone(page: Page): Promise<void> {
  await page.clock.runFor(1000);
  expect(await page.isVisible(hint)).toBe(false);
}

test('a hint shows once per person and device, beside what it points at', async () => {
  const page = await newDevice();
  const email = 'hints@example.com';
  await enter(page, email, signUp);
  await openTab(page, 'clients');
  await page.waitForSelector(`${hint} >> text=tap Import`);
  const [button, bubble] = await Promise.all([
    page.locator('#cust-import-btn').boundingBox(),
    page.locator('#coach-anchor-bubble').boundingBox(),
  ]);
  expect(bubble!.y).toBeGreaterThanOrEqual(button!.y + button!.height);
  // The ringed button isn't pressed by the tap that dismisses the hint.
  await page.mouse.click(button!.x + 5, button!.y + 5);
  await page.waitForSelector(hint, { state: 'hidden' });
  expect(await page.isVisible('#m-import')).toBe(false);

  await stopTime(page);
  await openTab(page, 'jobs');
  await openTab(page, 'clients');
  await expectNone(page);
  await page.clock.resume();

  await expect
    .poll(async () => {
      const rows = await app.backend.database.query<{ seen: object }>(
        'select seen from user_device_hint_progress',
      );
      return rows.map(({ seen }) => seen);
    })
    .toEqual([{ c1_import: 1 }]);

  // Somebody else's device hasn't shown it yet.
  const other = await newDevice();
  await enter(other, email, logIn);
  await other.waitForSelector('#auth-screen', { state: 'hidden' });
  await openTab(other, 'clients');
  await other.waitForSelector(hint);
  // The keyboard leads to its button.
  await other.keyboard.press('Enter');
  await other.waitForSelector(hint, { state: 'hidden' });
});

test('hints wait for open screens, questions and whoever types', async () => {
  const page = await newDevice();
  await enter(page, 'busy@example.com', signUp);
  // The tab's own hint would come before a slow press, and lie over what it's for.
  await stopTime(page);
  await openTab(page, 'clients');
  await press(page, '#s-clients', '+ New');
  await expectNone(page);
  await press(page, '#m-client', 'Back');

  await openTab(page, 'inbox');
  await page.focus('#ib-panel-inbox input');
  await expectNone(page);

  await page.click('#tb-settings');
  await press(page, '#m-settings', 'Log Out');
  await expectNone(page);
  await press(page, 'dialog.ask', 'Cancel');
  await press(page, '#m-settings', 'Back');
  await page.click('#tb-settings');
  await page.clock.runFor(1000);
  await page.waitForSelector(`${hint} >> text=make Kestravon yours`);
  await page.keyboard.press('Escape');
  await page.waitForSelector(hint, { state: 'hidden' });
  expect(await page.isVisible('#m-settings')).toBe(true);
});

test('swiping is explained to fingers alone, on a job that isn’t done yet', async () => {
  const page = await newDevice();
  const email = 'swiping@example.com';
  await enter(page, email, signUp);
  const date = todayStr();
  await saveElsewhere(app, page, 'jobs', email, [
    { id: 'done', date, time: '07:00', customerName: 'Dan', status: 'done' },
    { id: 'open', date, time: '09:00', customerName: 'Olga', status: 'confirmed' },
  ]);
  await page.waitForSelector('#tl-list [data-id="open"]');
  await stopTime(page);
  await openTab(page, 'jobs');
  await openTab(page, 'week');
  await expectNone(page);

  const browser = page.context().browser()!;
  const phone = await browser.newPage({ isMobile: true, hasTouch: true });
  await phone.goto(app.backend.address);
  await enter(phone, email, logIn);
  await phone.waitForSelector('#tl-list [data-id="open"]');
  // The hint may be there already, over the tabs.
  await phone.locator('.nb[data-s="week"]').dispatchEvent('click');
  await phone.waitForSelector(`${hint} >> text=Swipe a job card`);
  const topOf = async (part: string) => (await phone.locator(part).boundingBox())!.y;
  // The list may still be scrolling to its place.
  await expect
    .poll(
      async () => (await topOf('#tl-list [data-id="open"]')) - (await topOf('#coach-anchor-ring')),
    )
    .toBeCloseTo(6, 0);
});
