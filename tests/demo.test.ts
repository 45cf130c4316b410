import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import { allMail } from '../backend/mail/mailbox';
import {
  addCustomer,
  type Device,
  expectMessage,
  logIn,
  openTab,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;
/** What the page has asked for since the demo began, besides its own files. */
let requests: string[] = [];

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

afterEach(() => {
  requests = [];
});

const STEPS = 15;
const tour = '#demo-tour';

/** Holds the logo until the way in appears, and takes it. */
async function tryDemo({ context, page }: Device): Promise<void> {
  await page.hover('#auth-logo');
  await page.mouse.down();
  await page.waitForSelector('#demo-try-section:visible');
  await page.mouse.up();
  context.on('request', (request) => {
    const { protocol, pathname } = new URL(request.url());
    const isOwn = ['blob:', 'data:'].includes(protocol) || /^\/(parts|fonts)\//.test(pathname);
    if (!isOwn) requests.push(`${request.method()} ${request.url()}`);
  });
  await press(page, '#demo-try-section', 'Try Demo');
  await page.waitForSelector(tour);
}

/** A picture as a phone takes one. */
async function picture(page: Page): Promise<{ name: string; mimeType: string; buffer: Buffer }> {
  const buffer = await page.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } });
  return { name: 'photo.png', mimeType: 'image/png', buffer };
}

test('every tab is alive, and whatever is sent stays in the page', async () => {
  const device = await app.openDevice();
  const { page } = device;
  await tryDemo(device);
  const alive = {
    week: 'Bathroom repair',
    jobs: 'Fence repair',
    docs: 'QT-003',
    clients: 'Heron Flat Rentals',
    inbox: 'Leaking kitchen tap',
    income: '$396',
    exp: 'Tools & Equipment',
  };
  for (const [tab, text] of Object.entries(alive)) {
    await openTab(page, tab);
    await page.waitForSelector(`#s-${tab}:has-text("${text}")`);
  }
  await press(page, '#s-exp', '📎 Receipt');
  await page.click('.photo-close');

  await openTab(page, 'week');
  await page.click('[data-id="dj0"] [title="On my way text"]');
  await expectMessage(page, 'The demo stays in the app');
  await page.click('[data-id="dj0"] .tl-km');
  await page.waitForSelector('[data-id="dj0"] .tl-km.ticked');

  await page.click('[data-id="dj0"] .tl-name');
  await page.click('#m-jobd a[href^="tel:"]');
  await expectMessage(page, 'The demo stays in the app');
  await press(page, '#m-jobd', 'After');
  await page.setInputFiles('#picker-gallery', await picture(page));
  await page.waitForSelector('#m-jobd .photo img[src^="data:image/png"]');
  await press(page, '#photo-picker-sheet', 'Cancel');
  await press(page, '#m-jobd', 'Back');

  // The invoice of a finished job goes to its customer, so to speak.
  await page.click('[data-id="dj1"] .tl-done');
  await page.click('#ai-send-btn');
  await press(page, 'dialog.ask', 'Send');
  await expectMessage(page, 'Email sent to repairs@banksiarise.example ✓');
  await expectMessage(page, 'It’s a demo: nobody has got this email');

  await page.click('#quick-add-btn');
  await page.click('#qa-scanreceipt');
  await page.setInputFiles('#scan-gallery', await picture(page));
  await page.click('#scan-read');
  await page.waitForSelector('#scan-result:has-text("Not in the demo")');

  expect(requests).toEqual([]);
  expect(await allMail(app.backend.database.query)).toEqual([]);
});

test.each([
  ['small phone', 320, 700],
  ['phone', 390, 844],
  ['desktop', 1280, 800],
])('on a %s the tour’s card covers nothing of what it points at', async (_name, width, height) => {
  const device = await app.openDevice();
  const { page } = device;
  await page.setViewportSize({ width, height });
  await tryDemo(device);
  // By step: what its text speaks of.
  const pointedAt: Record<number, string> = {
    2: '#tl-list .tlr',
    3: '.tlr.ongoing[data-id="dj0"]',
    4: '[data-id="dj0"]',
    6: '.nb[data-s="docs"]',
    8: '#doc-list .card:has-text("QT-003")',
    9: '#quick-add-btn',
    10: '#needs-invoicing-section .card',
    11: '#needs-invoicing-section .card',
    12: '#et-sum',
    14: '#tb-settings',
    15: '#m-settings .fs-head',
  };
  for (let step = 1; step <= STEPS; step++) {
    await page.waitForSelector(`[aria-label="Step ${step} of ${STEPS}"]`);
    const target = pointedAt[step];
    // A card that the page scrolls to takes a moment.
    if (target) await expect.poll(() => isClear(page, target), { message: target }).toBe(true);
    if (step === 8) {
      await press(page, tour, '👁 Open Approval Page');
      await press(page, '#demo-approval-modal', '✅ Approve This Quote');
      await expectMessage(page, '✅ Approved by customer — QT-003 updated');
      expect(await isClear(page, pointedAt[8]!)).toBe(true);
    }
    // Whoever tries out what the finger shows finishes the job that comes next.
    if (step === 2 && width > 1000) await page.click('[data-id="dj0"] .tl-done');
    expect(await page.locator(tour).evaluate((card) => card.scrollWidth - card.clientWidth)).toBe(
      0,
    );
    if (step < STEPS) await press(page, tour, 'Next →');
  }
  // Both ends of the settings can be reached under it.
  await press(page, tour, '← Back');
  await press(page, tour, 'Next →');
  await press(page, '#m-settings', 'Reset Demo Data');
  await page.waitForSelector(`[aria-label="Step 1 of ${STEPS}"]`);
  await page.click('#demo-tour [aria-label="Leave the demo"]');
  await press(page, 'dialog.ask', 'Leave');
  await page.waitForSelector('#auth-pass2');
  expect([await page.isVisible(tour), await page.isVisible('#demo-try-section')]).toEqual([
    false,
    true,
  ]);
  expect(requests).toEqual([]);
});

/** Whether the whole element can be seen beside the card. */
function isClear(page: Page, selector: string): Promise<boolean> {
  return page
    .locator(selector)
    .first()
    .evaluate((element) => {
      const { top, bottom, left, right } = element.getBoundingClientRect();
      const card = document.getElementById('demo-tour')!.getBoundingClientRect();
      const isApart =
        bottom <= card.top || top >= card.bottom || right <= card.left || left >= card.right;
      return isApart && bottom > 0 && top >= 0 && bottom <= innerHeight;
    });
}

test('a business beneath the demo stays as it was, and the demo as it ends', async () => {
  const email = 'beneath@example.com';
  const device = await app.openDevice();
  const { page } = device;
  await signUp(page, email);
  await addCustomer(page, 'Real Customer');
  await expect.poll(() => stored(app, 'cust', email)).toHaveLength(1);
  // The session ends for good; its business stays on the device.
  await app.backend.database.query(
    'delete from auth.sessions where user_id = (select id from auth.users where email = $1)',
    [email],
  );
  await page.reload();
  await page.waitForSelector('#auth-screen:visible');

  await tryDemo(device);
  await openTab(page, 'clients');
  expect(await page.isVisible('text=Real Customer')).toBe(false);
  await addCustomer(page, 'Demo Customer');
  await page.waitForSelector('#s-clients:has-text("Demo Customer")');
  await openTab(page, 'docs');
  await page.click('#chip-finalised');
  await press(page, tour, 'Next →');
  await page.click('#tb-settings');
  await press(page, '#m-settings', 'Log Out');
  await page.waitForSelector('#auth-screen:visible');
  expect(requests).toEqual([]);

  await logIn(page, email);
  await page.waitForSelector('#auth-screen', { state: 'hidden' });
  await openTab(page, 'clients');
  await page.waitForSelector('#s-clients:has-text("Real Customer")');
  const shown = await page.textContent('body');
  expect(['Demo Customer', 'Heron Flat'].filter((text) => shown!.includes(text))).toEqual([]);
  const customers = await stored<Customer>(app, 'cust', email);
  expect(customers.map(({ name }) => name)).toEqual(['Real Customer']);
  // What the demo was filtered by would hide the first quote.
  await openTab(page, 'docs');
  await page.waitForSelector('#chip-active.active');
});
