/*
 * Follows one open notification list while records change on another device, checking its rows and
 * the number on the bell together. The count goes from nothing to 9, then 10, then down to 2, and
 * finally rows are opened to see that they lead to their document or job.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { press, type RunningApp, saveElsewhere, signUp, startApp } from './running-app';

const EMAIL = 'bell@example.com';
let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

test('the bell shows how many things wait behind it, also while they change', async () => {
  const { page } = await app.openDevice();
  await signUp(page, EMAIL);
  await page.click('#tb-notifs');
  await page.waitForSelector('#m-notifs :text("You’re all caught up")');

  // Each job waiting for a quote makes one row, so nine are the most that the badge shows as a
  // plain number.
  const jobs = Array.from({ length: 9 }, (_, place): Job => ({
    id: `j${place}`,
    status: 'quote-pending',
    customerName: `Ann ${place}`,
  }));
  const quote: Doc = {
    id: 'd1',
    number: 'QT-3',
    type: 'quote',
    status: 'approved',
    customerName: 'Bo',
    siteAddress: '1 High St, Bardon QLD',
  };
  const rows = page.locator('#notifs .card');
  const badge = page.locator('#notif');
  await saveElsewhere(app, page, 'jobs', EMAIL, jobs);
  await expect.poll(() => rows.count()).toBe(9);
  expect(await badge.textContent()).toBe('9');
  await saveElsewhere(app, page, 'docs', EMAIL, [quote]);
  await expect.poll(() => rows.count()).toBe(10);
  // From ten on the badge says 9+, while the list still has all the rows.
  expect(await badge.textContent()).toBe('9+');

  // Somebody else sends eight of the quotes.
  await saveElsewhere(
    app,
    page,
    'docs',
    EMAIL,
    jobs.slice(1).map(({ id }) => ({ id: `q${id}`, type: 'quote', status: 'sent', jobId: id })),
  );
  // The eight quotes settle the jobs j1 to j8 through `jobId`. Of 9 + 1 rows, Ann 0 and the
  // approved quote are left.
  await expect
    .poll(() => rows.allInnerTexts())
    .toEqual(['Quote needed\nAnn 0', 'Schedule job\nQT-3 · Bo · 1 High St']);
  // Read without polling: once the rows are right, the badge has to be right as well.
  expect(await badge.textContent()).toBe('2');
  await rows.last().click();
  await page.waitForSelector('#m-docd.open :text("QT-3")');
  expect(await page.isVisible('#m-notifs')).toBe(false);
  await press(page, '#m-docd', 'Back');
  await page.click('#tb-notifs');
  await rows.first().click();
  await page.waitForSelector('#m-jobd.open :text("Ann 0")');
});
