/*
 * Signs up a fresh account at two window widths, gives it a record of six types filled with very
 * long values, and clicks through the tabs to check that none makes the document wider than the
 * window. Both runs share one running app, and an email made from the width keeps their accounts
 * apart.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import { type RunningApp, signUp, startApp, storeRecords } from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

const NAME = 'Bartholomew & Featherstonehaugh-Cholmondeley Property Maintenance Pty Ltd';
/**
 * The part before the @ has 68 characters (17 times 4) and no space.
 */
const EMAIL = `${'accounts-payable-'.repeat(4)}@cholmondeley.example`;
const date = todayStr();
const item = { desc: NAME, qty: '1000', price: '98765.43' };

const BUSINESS = {
  cust: { name: NAME, type: 'Company', email: EMAIL, address: NAME },
  jobs: { date, time: '08:00', status: 'done', customerName: NAME, type: EMAIL, address: NAME },
  docs: {
    date,
    type: 'quote',
    number: 'QT-1',
    status: 'approved',
    customerName: NAME,
    items: [item],
  },
  exp: { date, category: 'Subcontractors', paidTo: NAME, note: EMAIL, amount: '98765432.10' },
  km: { date, from: NAME, to: EMAIL, purpose: NAME, km: 1234.5, tripType: 'work' },
  todos: { text: EMAIL },
};

test.each([390, 1280])('at %i px no tab scrolls sideways', async (width) => {
  const { page } = await app.openDevice();
  await page.setViewportSize({ width, height: 800 });
  const email = `${width}@example.com`;
  await signUp(page, email);
  for (const [type, record] of Object.entries(BUSINESS)) {
    await storeRecords(app, type, email, [{ id: 'r1', ...record }]);
  }
  await page.reload();
  await page.waitForSelector('#tl-list .tlr');
  for (const tab of await page.locator('#nav-bar .nb').all()) {
    await tab.click();
    // A document that fits reports the window's own width, so at 390 an element reaching to 400
    // gives 400 and fails.
    expect(await page.evaluate(() => document.documentElement.scrollWidth)).toBeLessThanOrEqual(
      width,
    );
  }
});
