/*
 * Plays one working day twice, first with recordings and taps, then with spoken answers, each on
 * an account and page of its own but in one app. Within a round the tests build on the same stored
 * customers, jobs and invoice, and the last one turns the day's jobs into invoices. The mailbox is
 * common to both rounds, so its expected count in the second includes the mail of the first.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { allMail } from '../backend/mail/mailbox';
import { RECORDINGS } from '../backend/outside/known-recordings';
import { addDays, todayStr } from '#core/days';
import type { Customer, Doc, Job } from '#core/types';
import { nextWeekday } from '#features/voice-commands/voice-times';
import { press, type RunningApp, signUp, startApp, stored, storeRecords } from './running-app';
import {
  answer,
  giveRecogniser,
  openVoice,
  type SpokenMicrophone,
  spokenMicrophone,
  tell,
} from './voice-device';

/** A working day by voice: what is on, money that came in, a job moved, and everything invoiced. */

const TODAY = todayStr();
/**
 * Tom has no email address, so his invoice can be made but not sent.
 */
const CUSTOMERS: Customer[] = [
  { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com' },
  { id: 'c_sarah', name: 'Sarah Mitchell', email: 'sarah@example.com' },
  { id: 'c_tom', name: 'Tom Nguyen' },
];
/**
 * Ids are compared as strings: j_1 and j_2 come before j_3 and are done, while j_3 and j_4 stay
 * confirmed. Three of the four are today, which is the number the agenda must give.
 */
const JOBS: Job[] = [
  { id: 'j_1', customerId: 'c_mary', type: 'Gutter clean', price: 250, date: TODAY, time: '07:00' },
  { id: 'j_2', customerId: 'c_tom', type: 'New tap', price: 120, date: TODAY, time: '09:30' },
  { id: 'j_3', customerId: 'c_mary', type: 'Downpipe', price: 80, date: TODAY, time: '13:00' },
  { id: 'j_4', customerId: 'c_sarah', type: 'Blocked drain', price: 90, date: addDays(TODAY, 1) },
].map((job) => ({ ...job, status: job.id < 'j_3' ? 'done' : 'confirmed' }));
/**
 * The one item makes the total 450, so a payment of 450 settles it. Its number, INV-007, makes
 * INV-008 the next one.
 */
const INVOICE: Doc = {
  id: 'd_1',
  number: 'INV-007',
  type: 'invoice',
  status: 'sent',
  date: addDays(TODAY, -9),
  customerId: 'c_mary',
  customerName: 'Mary Walsh',
  items: [{ desc: 'Roof repair', qty: '1', price: '450' }],
};

let mic: SpokenMicrophone;
let app: RunningApp;

beforeAll(async () => {
  mic = spokenMicrophone();
  app = await startApp({}, mic.flags);
});

afterAll(async () => {
  await app?.close();
  mic.remove();
});

describe.each(['taps', 'spoken answers'])('with %s', (way) => {
  const isSpoken = way !== 'taps';
  const email = `${way.slice(0, 4)}@example.com`;
  let page: Page;

  beforeAll(async () => {
    ({ page } = await app.openDevice());
    await signUp(page, email);
    await storeRecords(app, 'cust', email, CUSTOMERS);
    await storeRecords(app, 'jobs', email, JOBS);
    await storeRecords(app, 'docs', email, [INVOICE]);
    await page.reload();
    if (isSpoken) await giveRecogniser(page);
    await openVoice(page);
  });

  /** One of the two shows the microphone at work. */
  const say = (recording: string) =>
    isSpoken ? tell(app, mic, page, RECORDINGS[recording]!.text) : mic.say(page, recording);
  /** The answer to a card: its button, or the words. */
  const confirm = (button: string, words: string) =>
    isSpoken ? answer(page, words) : press(page, '#voice-result', button);
  const status = (text: string) => page.waitForSelector(`#voice-status:has-text("${text}")`);
  // Reads the store afresh at each call, which lets expect.poll wait for a change to arrive.
  const find = async <T extends Doc | Job>(type: 'docs' | 'jobs', id: string) =>
    (await stored<T>(app, type, email)).find((record) => record.id === id);

  test('the day is read out and listed', async () => {
    await say('day-agenda');
    await status('3 on today');
    expect(await page.innerText('#voice-result')).toMatch(
      /Today — 3 things on\s+07:00\s*Mary Walsh\s+Gutter clean\s+DONE/,
    );
  });

  test('a payment is recorded', async () => {
    await say('record-payment');
    await page.waitForSelector('#voice-result >> text=marks it PAID');
    // The card already says what the payment will do, but nothing may be stored until it is
    // confirmed.
    expect(await find<Doc>('docs', 'd_1')).not.toHaveProperty('payments');
    await confirm('Mark paid', 'yes');
    await status('Marked paid');
    await expect
      .poll(() => find<Doc>('docs', 'd_1'))
      .toMatchObject({ status: 'paid', payments: [{ amount: 450, method: 'card' }] });
  });

  test('a job is moved', async () => {
    await say('move-job');
    await page.waitForSelector('#voice-result >> text=Move this job');
    await confirm('Move it', 'yeah, go on');
    await status('Moved');
    // The job had a date and no time; moving it must set both.
    await expect
      .poll(() => find<Job>('jobs', 'j_4'))
      .toMatchObject({ date: nextWeekday('friday'), time: '14:00' });
  });

  test('the jobs of the day are invoiced together, and sent where that is possible', async () => {
    await say('invoice-day');
    if (isSpoken) {
      // The open job is finished with its invoice; then it's about sending.
      await answer(page, 'yes please');
      await status('Send them now?');
      await answer(page, 'yep');
      await page.waitForSelector('#voice-token');
      await answer(page, (await page.textContent('#voice-token'))!);
    } else {
      await status('Tap Save on the card');
      // Two invoices are made, for the two finished jobs, but just Mary's can be sent.
      await press(page, '#voice-result', 'Send 1 of 2');
    }
    // By taps, j_1 and j_2 are invoiced and one is sent. By voice, the open j_3 is finished as
    // well, which makes three invoices with two sent. Tom's is the one left over both times.
    const count = isSpoken ? 3 : 2;
    await page.waitForSelector(`#voice-result >> text=${count} invoices — ${count - 1} sending ✓`);

    const jobs = async () => (await stored<Job>(app, 'jobs', email)).map(({ status }) => status);
    const last = isSpoken ? 'invoiced' : 'confirmed';
    // In the order of JOBS: the third depends on the round, and j_4, moved to Friday, is left
    // alone.
    await expect.poll(jobs).toEqual(['invoiced', 'invoiced', last, 'confirmed']);
    // INV-007 belongs to no job, so the filter drops it. Sorting makes the order in the store
    // irrelevant.
    const invoices = async () =>
      (await stored<Doc>(app, 'docs', email))
        .filter(({ jobId }) => jobId)
        .map(({ number, status }) => `${number} ${status}`)
        .sort();
    await expect
      .poll(invoices)
      .toEqual(['INV-008 sent', 'INV-009 draft', 'INV-010 sent'].slice(0, count));
    const addressees = async () => {
      const mails = await allMail(app.backend.database.query);
      return mails.map(({ to }) => to);
    };
    // One mail from the round with taps, then two more by voice: 1 + 2 = 3, all to Mary. The
    // rounds must therefore run in this order.
    await expect
      .poll(addressees)
      .toEqual(Array.from({ length: isSpoken ? 3 : 1 }, () => 'mary@example.com'));
  });
});
