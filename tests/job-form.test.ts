/*
 * Fills in the job form in a browser page and checks what gets stored: a booking made offline, a
 * job made from an approved quote, unsaved lines against Escape, and the hints in the price
 * fields. Each test signs up its own account on one shared app. newJob opens a new form by the
 * quick-add button; the other ways in are a quote's button and the Edit button of a stored job.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import {
  expectMessage,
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

const PICTURE = {
  name: 'deck.gif',
  mimeType: 'image/gif',
  buffer: Buffer.from('R0lGODlhAQABAAAAACH5BAEKAAEALAAAAAABAAEAAAICTAEAOw==', 'base64'),
};

async function newJob(page: Page): Promise<void> {
  await page.click('#quick-add-btn');
  await page.click('#qa-newjob');
}

/**
 * A locked step is inert, which puts its fields out of reach of clicks and keys, so the property
 * is read instead of waiting for a click to fail.
 */
const isLocked = (page: Page, step: string) =>
  page.$eval(step, (element) => (element as HTMLElement).inert);

test('a job booked without signal goes up with its photo, and the form says what it lacks', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await context.setOffline(true);

  await newJob(page);
  await page.fill('#j-addr', '9 Bay St');
  expect(await isLocked(page, '#j-step-when')).toBe(false);
  expect(await isLocked(page, '#j-step-what')).toBe(true);
  // The messages come one at a time: with both missing the slot is named first, and the
  // description once a slot is chosen.
  await page.click('text=Save Job');
  await expectMessage(page, 'Pick a slot for this job first');
  await page.click('.slot-gap.fits .cover');
  await page.click('text=Save Job');
  await expectMessage(page, 'Add a job description');
  await page.fill('#j-type', 'Deck');
  // The line is typed but not added by a press. Saving the job must take it along, with a quantity
  // of 1 and "48.50" as the number 48.5.
  await page.fill('#j-line-desc', 'Sleepers');
  await page.fill('#j-line-price', '48.50');

  await page.click('#m-job >> text=Before');
  const choosing = page.waitForEvent('filechooser');
  await page.click('text=Choose from Gallery');
  await (await choosing).setFiles([PICTURE, PICTURE]);
  // A second pending preview with a data URL shows that both copies of the same picture were kept
  // while nothing could be uploaded.
  await page.waitForSelector('.photo.pending:nth-child(2) img[src^="data:"]');
  await page.click('text=Save Job');
  await page.waitForSelector('#m-job', { state: 'hidden' });

  await context.setOffline(false);
  const uploaded = { label: 'before', url: expect.stringContaining('/images/upload/') };
  // toMatchObject wants arrays of equal length, so this also proves one job, two photos and a
  // single log entry, though the uploads finish after the save.
  await expect
    .poll(() => stored<Job>(app, 'jobs'))
    .toMatchObject([
      {
        type: 'Deck',
        address: '9 Bay St',
        lineItems: [{ desc: 'Sleepers', qty: '1', price: 48.5 }],
        photos: [uploaded, uploaded],
        _log: [{ a: 'new' }],
      },
    ]);
});

test('an approved quote gets the job that its own form saves, and it stays', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  const quote: Doc = {
    id: 'd_1',
    number: 'QT-007',
    type: 'quote',
    status: 'approved',
    customerName: 'Kelby Roofing',
    approvedAt: new Date().toISOString(),
  };
  await storeRecords(app, 'docs', 'bob@example.com', [quote]);
  await page.reload();

  // The slot picker lies over the form. Closing it without a choice leaves the form open, and the
  // job saved from it below still gets a time and a duration.
  const schedule = async () => {
    await page.click('#s-week article:has-text("Kelby Roofing") .btn.gold');
    await page.waitForSelector('#job-title:has-text("Schedule Approved Work")');
    await page.click('#m-slotpick >> [aria-label="Back"]');
  };
  await schedule();
  expect(await page.inputValue('#j-type')).toBe('Job from quote QT-007');
  await page.click('#m-job >> [aria-label="Back"]');

  // A form opened for the quote was just left without saving. The job made here must not take over
  // that tie: the jobId checked at the end has to lead to Kelby Roofing, not to Cara.
  await newJob(page);
  await page.fill('#j-cname', 'Cara');
  await page.click('#j-when-toggle');
  await page.fill('#j-date', '2027-02-03');
  await page.fill('#j-type', 'Deck');
  await page.click('text=Save Job');

  await schedule();
  await page.click('text=Save Job');
  await expectMessage(page, 'Job scheduled from quote ✓');
  const docs = () => stored<Doc>(app, 'docs');
  await expect.poll(docs).toMatchObject([{ id: 'd_1', jobId: expect.any(String) }]);
  const { jobId } = (await docs())[0]!;
  expect((await stored<Job>(app, 'jobs')).find(({ id }) => id === jobId)).toMatchObject({
    customerName: 'Kelby Roofing',
    status: 'confirmed',
    time: '08:00',
    duration: '1 hr',
  });
});

test('Escape closes a job’s form only while it holds no line that isn’t saved', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'cyd@example.com');
  // Posts is stored with the job already, so it doesn't hold the form open; the added Sleepers
  // line does, until it is removed.
  const saved = { id: 'l', desc: 'Posts', qty: '1', price: 20 };
  const job: Job = { id: 'j', type: 'Deck', date: todayStr(), customerName: 'Flo' };
  await storeRecords(app, 'jobs', 'cyd@example.com', [{ ...job, lineItems: [saved] }]);
  await page.reload();
  await page.click('.nb[data-s="jobs"]');
  await page.click('#jobs-list .card-title');
  await press(page, '#jd-foot', 'Edit');
  await page.fill('#j-line-desc', 'Sleepers');
  await press(page, '#m-job', '+ Add line');
  await page.press('#j-type', 'Escape');
  expect(await page.isVisible('#m-job')).toBe(true);
  await page.click('.job-lines li:has-text("Sleepers") >> text=Remove');
  await page.press('#j-type', 'Escape');
  await page.waitForSelector('#m-job', { state: 'hidden' });
});

test('whoever is registered for GST reads that a job’s price is before it', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'dee@example.com');
  const examples = async () => {
    await newJob(page);
    const shown = await page.$$eval('#j-price, #j-line-price', (fields) =>
      fields.map((field) => (field as HTMLInputElement).placeholder),
    );
    await press(page, '#m-job', 'Back');
    return shown;
  };
  expect(await examples()).toEqual(['0.00', '0.00']);
  const tax = { id: 'tax', gstRegistered: true };
  await saveElsewhere(app, page, 'settings', 'dee@example.com', [tax]);
  // Each attempt calls examples again, which opens a fresh form, so the setting is seen as soon as
  // it has arrived.
  await expect.poll(examples).toEqual(['before GST', 'before GST']);
});
