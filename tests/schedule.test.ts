/*
 * Drives the day list of the built page in a browser, with jobs that arrive from another device.
 * The tests share one backend but sign up with different addresses, so one test's jobs stay out of
 * another's page. `bookElsewhere` writes to the backend, makes the page fetch and returns once a
 * row is drawn.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Job } from '#core/types';
import {
  expectMessage,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

async function bookElsewhere(page: Page, email: string, jobs: readonly Job[]): Promise<void> {
  const confirmed = jobs.map((job): Job => ({ status: 'confirmed', ...job }));
  await saveElsewhere(app, page, 'jobs', email, confirmed);
  // It waits for the row of the last job, so an empty list would wait for one that can't come.
  await page.waitForSelector(`.tlr[data-id="${jobs.at(-1)?.id}"]`);
}

test('a job is ticked off with the keyboard and asks for its invoice', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  const job = { date: todayStr(), time: '08:00', customerName: 'Jo' };
  await bookElsewhere(page, 'ann@example.com', [{ ...job, id: 'j1', type: 'Tiling', price: 80 }]);

  await page.focus('[data-id="j1"] [title="Done"]');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[data-id="j1"].done');
  await expectMessage(page, 'Job done ✓');
  await page.waitForSelector('#needs-invoicing-section:has-text("Tiling")');
  // No account is named here, so jobs of all accounts come back: there is exactly one because this
  // test runs before the others store theirs.
  await expect
    .poll(() => stored(app, 'jobs'))
    .toMatchObject([{ status: 'done', doneAt: expect.any(String) }]);
});

test('what another device books leaves the view and the focus where they are', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  // Shifting by two puts four jobs on each of seven days: j108 is the first one in two days' time
  // (8 >> 2 = 2), and j120 lies five days ahead.
  const week = Array.from({ length: 28 }, (_, at) => ({
    id: `j${at + 100}`,
    date: addDays(todayStr(), at >> 2),
    time: '08:00',
  }));
  await bookElsewhere(page, 'bob@example.com', week);

  const button = page.locator('[data-id="j120"] .tl-name');
  await button.focus();
  const place = await button.boundingBox();
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(0);
  // At 07:00 today it sorts in above the focused row, which would slide down if the page didn't
  // scroll along.
  await bookElsewhere(page, 'bob@example.com', [{ id: 'new', date: todayStr(), time: '07:00' }]);
  expect(await button.boundingBox()).toEqual(place);
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true);

  // The date field takes the press itself: iPhones open their dates for nothing else.
  await page.click('#tl-chooser');
  await page.fill('#tl-chooser', addDays(todayStr(), 2));
  await expect
    .poll(async () => (await page.locator('.tlr[data-id="j108"]').boundingBox())?.y)
    .toBeCloseTo(130, 0);
});

test('a window that stays open overnight shows the new day in the morning', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'cy@example.com');
  // The clock goes in before the reload, so that the timers of the fresh start run on it too.
  await page.clock.install();
  await page.reload();
  const tomorrow = { id: 'j1', date: addDays(todayStr(), 1), time: '07:00' };
  await bookElsewhere(page, 'cy@example.com', [tomorrow]);
  expect(await page.innerText('#tl-today')).toBe('Today · no jobs');
  // The app asks for news 5 seconds after its start, and from then on every half minute.
  await page.clock.runFor(6000);
  await page.clock.fastForward('24:00:00');
  await page.waitForSelector('#tl-today + .tlr[data-id="j1"]');
});
