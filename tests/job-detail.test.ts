/*
 * Follows a job through its detail view in a browser page: done and invoiced, re-opened,
 * cancelled, billed in part, and changed or deleted from elsewhere while it is open. Each test
 * signs up an account of its own, but they share one app and database, and each uses a job with
 * the id j1. Records get in through saveElsewhere or storeRecords, actions go through the page,
 * and results are read from the screen or the stored records.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import {
  expectMessage,
  fetchNews,
  newestMail,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/**
 * The tests spread this and change what they need, and storedJob finds it by its id. A second job
 * therefore has to bring another id, as j2 does.
 */
const job: Job = { id: 'j1', date: todayStr(), status: 'confirmed', type: 'Tap', price: 80 };

async function storedJob(email: string): Promise<Job | undefined> {
  return (await stored<Job>(app, 'jobs', email)).find(({ id }) => id === 'j1');
}

async function open(page: Page, customer: string): Promise<void> {
  await page.click(`.tl-name:has-text("${customer}")`);
}

test('a finished job goes to its invoice, and opened again it stays open', async () => {
  const email = 'ann@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const customer = { customerName: 'Jo', custEmail: 'jo@example.com' };
  await saveElsewhere(app, page, 'jobs', email, [{ ...job, ...customer }]);
  await open(page, 'Jo');
  await press(page, '#jd-foot', 'Done');
  await press(page, '#m-autoinv', 'Send Invoice ➤');
  await press(page, 'dialog', 'Send');
  await expectMessage(page, 'Email sent to jo@example.com ✓');
  await expect.poll(() => storedJob(email)).toMatchObject({ status: 'invoiced' });

  await page.click('[data-s="jobs"]');
  await page.click('#jobs-list .card-title');
  await press(page, '#jd-foot', 'Re-open');
  await page.waitForSelector('#jd-body .badge:has-text("Confirmed")');
  await expect.poll(() => storedJob(email)).toMatchObject({ status: 'confirmed' });
  // Its sent invoice must not close it when the app starts and pulls the next time.
  await page.reload();
  // The new job is a signal: once Priya shows, the pull after the start has been worked in, and
  // the sent invoice has had its chance to close j1 again. Looking sooner could pass too early.
  await saveElsewhere(app, page, 'jobs', email, [{ ...job, id: 'j2', customerName: 'Priya' }]);
  await page.waitForSelector('.tl-name:has-text("Priya")');
  await open(page, 'Jo');
  await press(page, '#jd-foot', 'Edit');
  await page.selectOption('#j-status', 'cancelled');
  await press(page, '#m-job', 'Save Job');
  await page.waitForSelector('.tlr:has-text("Cancelled")');
  await expect.poll(() => storedJob(email)).toMatchObject({ status: 'cancelled' });
});

test('a paid invoice goes out again at once, or by a yes while more of its job is to bill', async () => {
  const email = 'cy@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const customer = { customerName: 'Jo', custEmail: 'jo@example.com' };
  // The job costs 80 and this invoice bills 40, with its piece marked ongoing, so 40 is still to
  // come. That open rest is what makes the press ask before a paid invoice goes out.
  const half: Doc = {
    ...customer,
    id: 'half',
    number: 'INV-011',
    type: 'invoice',
    status: 'paid',
    jobId: 'j1',
    amountPaid: 40,
    items: [{ id: 'j1', desc: 'Tap', qty: '1', price: '40' }],
    pieces: [{ id: 'j1', amount: 80, ongoing: true }],
  };
  await storeRecords(app, 'docs', email, [half]);
  const done: Job = { ...job, ...customer, status: 'done', doneAt: new Date().toISOString() };
  await saveElsewhere(app, page, 'jobs', email, [done]);
  await open(page, 'Jo');
  await press(page, '#jd-foot', 'Send Invoice');
  // Paid in cash, it may never have left.
  await press(page, 'dialog:has-text("INV-011 is paid. Send it?")', 'Send');
  await press(page, 'dialog:has-text("photos")', 'Send');
  await expect.poll(async () => (await newestMail(app))?.subject).toMatch('INV-011');
  await expectMessage(page, 'Email sent');
  // It has been sent once by now, so the question changes to "Send it again?".
  await press(page, '#jd-foot', 'Send Invoice');
  await press(page, 'dialog:has-text("INV-011 is paid. Send it again?")', 'Cancel');

  // With all of it billed nothing else can be meant.
  await saveElsewhere(app, page, 'docs', email, [{ ...half, pieces: [{ id: 'j1' }] }]);
  // The piece now has neither an amount nor the ongoing mark, so no question about INV-011 is in
  // the way and the press leads to the dialog about photos.
  await press(page, '#jd-foot', 'Send Invoice');
  await page.waitForSelector('dialog:has-text("photos")');
});

test('an open job follows other devices, and a note that is being written is kept', async () => {
  const email = 'bob@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await saveElsewhere(app, page, 'jobs', email, [{ ...job, customerName: 'Jo' }]);
  await open(page, 'Jo');
  await page.click('text=+ Add note');
  await page.keyboard.type('Gate code 4471');
  // Arrives between typing and saving. The note then has to be added to the newer record: had the
  // page written back its earlier copy of the job, the name would fall back to Jo.
  await saveElsewhere(app, page, 'jobs', email, [{ ...job, customerName: 'Jo Tran' }]);
  await page.waitForSelector('#jd-title:has-text("Jo Tran")');
  await press(page, '#m-jobd', 'Save Note');
  await expectMessage(page, 'Note saved');
  await expect
    .poll(() => storedJob(email))
    .toMatchObject({ customerName: 'Jo Tran', notes: 'Gate code 4471' });

  // Marks the jobs of every account in this database, those of the earlier tests too, so a test
  // placed after this one can't count on jobs stored before it.
  await app.backend.database.query(`update vlm_records set deleted = true where type = 'jobs'`);
  await fetchNews(page);
  await expectMessage(page, 'This job has been deleted');
  expect(await page.isVisible('#m-jobd')).toBe(false);
});
