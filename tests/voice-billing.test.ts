/*
 * Takes one job from spoken words to a mailed invoice. A customer, a $1,300 job and its approved
 * $80 quote are stored for a new account, and the page is reloaded before the voice screen opens.
 * The card first comes to the quote's amount; the job's price is added by a tap, and the words
 * shown on the card then release the invoice, which is checked in the mailbox and on the stored
 * job.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { allMail } from '../backend/mail/mailbox';
import { todayStr } from '#core/days';
import type { Customer, Doc, Job } from '#core/types';
import { press, type RunningApp, signUp, startApp, stored, storeRecords } from './running-app';
import {
  answer,
  giveRecogniser,
  openVoice,
  type SpokenMicrophone,
  spokenMicrophone,
  tell,
} from './voice-device';

const OWNER = 'deck@example.com';

let mic: SpokenMicrophone;
let app: RunningApp;

beforeAll(async () => {
  mic = spokenMicrophone();
  app = await startApp({}, mic.flags);
});

afterAll(async () => {
  // If startApp fails, app is still undefined here, and the microphone must be removed all the
  // same.
  await app?.close();
  mic.remove();
});

test('a job is finished by voice, and its price asked for beside a small quote before it’s sent', async () => {
  const { page } = await app.openDevice();
  await signUp(page, OWNER);
  await storeRecords<Customer>(app, 'cust', OWNER, [
    { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com' },
  ]);
  await storeRecords<Job>(app, 'jobs', OWNER, [
    {
      id: 'deck',
      date: todayStr(),
      status: 'confirmed',
      type: 'Deck',
      price: 1300,
      customerId: 'c_mary',
    },
  ]);
  await storeRecords<Doc>(app, 'docs', OWNER, [
    {
      id: 'step',
      number: 'QT-001',
      type: 'quote',
      status: 'approved',
      jobId: 'deck',
      customerId: 'c_mary',
      items: [{ id: 's', desc: 'Step', qty: '1', price: '80' }],
    },
  ]);
  await page.reload();
  await giveRecogniser(page);
  await openVoice(page);

  await tell(app, mic, page, 'Mary Walsh’s job is done');
  await answer(page, 'yes');
  await page.waitForSelector('#voice-result:has-text("$80.00")');
  const question = '#voice-result .notice:has-text("Price of the job itself: $1,300.00")';
  await page.waitForSelector(question);
  await press(page, question, 'Add it');

  await page.waitForSelector('#voice-result:has-text("$1,380.00")');
  // count() doesn't wait, so it comes after the new total is up: 1300 + 80 = 1380.
  expect(await page.locator(question).count()).toBe(0);
  await answer(page, (await page.innerText('#voice-token')).toLowerCase());
  await page.waitForSelector('#voice-status:has-text("Invoice sending")');
  await expect
    .poll(async () => (await allMail(app.backend.database.query)).map(({ to }) => to))
    .toEqual(['mary@example.com']);
  // The step's $80 goes on the invoice alone: the job keeps its own price.
  await expect
    .poll(() => stored<Job>(app, 'jobs', OWNER))
    .toMatchObject([{ status: 'invoiced', price: 1300 }]);
});
