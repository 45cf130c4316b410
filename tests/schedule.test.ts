import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Job } from '#core/types';
import { type RunningApp, signUp, startApp } from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/** Books jobs as another device of the business would, and lets the page hear of them. */
async function bookElsewhere(page: Page, email: string, jobs: readonly Job[]): Promise<void> {
  for (const job of jobs) {
    await app.backend.database.query(
      `insert into vlm_records (user_id, type, record_id, payload)
       select id, 'jobs', $2, $3 from auth.users where email = $1`,
      [email, job.id, JSON.stringify({ status: 'confirmed', _u: Date.now(), ...job })],
    );
  }
  // A return to the page counts once a second.
  await page.waitForTimeout(1000);
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await page.waitForSelector(`.tlr[data-id="${jobs.at(-1)?.id}"]`);
}

test('a job is ticked off with the keyboard and asks for its invoice', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  const job = { id: 'j1', date: todayStr(), time: '08:00', type: 'Tiling', customerName: 'Jo' };
  await bookElsewhere(page, 'ann@example.com', [job]);

  await page.focus('[data-id="j1"] [title="Done"]');
  await page.keyboard.press('Enter');
  await page.waitForSelector('[data-id="j1"].done');
  await page.waitForSelector('#toast:has-text("Job done ✓ — nothing to invoice")');
  await page.waitForSelector('#needs-invoicing-section:has-text("Tiling")');
  const stored = () =>
    app.backend.database.query(`select payload from vlm_records where record_id = 'j1'`);
  await expect
    .poll(stored)
    .toMatchObject([{ payload: { status: 'done', doneAt: expect.any(String) } }]);
});

test('what another device books leaves the view and the focus where they are', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  const week = Array.from({ length: 28 }, (_, at) => ({
    id: `j${at}`,
    date: addDays(todayStr(), at >> 2),
    time: '08:00',
  }));
  await bookElsewhere(page, 'bob@example.com', week);

  const button = page.locator('[data-id="j20"] .tl-name');
  await button.focus();
  const place = await button.boundingBox();
  expect(await page.evaluate(() => scrollY)).toBeGreaterThan(0);
  await bookElsewhere(page, 'bob@example.com', [{ id: 'new', date: todayStr(), time: '07:00' }]);
  expect(await button.boundingBox()).toEqual(place);
  expect(await button.evaluate((element) => element === document.activeElement)).toBe(true);
});
