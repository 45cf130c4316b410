/*
 * Speaks requests for jobs, quotes, payments and mail, and compares the card, the words read
 * aloud, the stored records and the mailbox before and after each answer. The tests share one app,
 * page and account and must run in order: the second runs into the job booked by the first, and
 * counts of records and mails carry on from one to the next. The second also sets up the
 * recogniser and the speech stub that the later ones go on using, so spoken stays empty until
 * then.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Customer, Doc, Job } from '#core/types';
import { allMail } from '../backend/mail/mailbox';
import { RECORDINGS } from '../backend/outside/known-recordings';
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
import {
  answer,
  giveRecogniser,
  handOverText,
  isListening,
  openVoice,
  overhear,
  type SpokenMicrophone,
  spokenMicrophone,
  tell,
} from './voice-device';

/** From what is said to the saved record, and to the customer's mailbox. */

const OWNER = 'talker@example.com';

let mic: SpokenMicrophone;
let app: RunningApp;
let page: Page;
/** All that the page has read aloud. */
const spoken: string[] = [];

beforeAll(async () => {
  mic = spokenMicrophone();
  app = await startApp({}, mic.flags);
  ({ page } = await app.openDevice());
  await signUp(page, OWNER);
  await storeRecords<Customer>(app, 'cust', OWNER, [
    { id: 'c_mary', name: 'Mary Walsh', email: 'mary@example.com', address: '1 Gum St' },
    { id: 'c_sarah', name: 'Sarah Mitchell', address: '2 Fern Rd' },
    { id: 'c_joanna', name: 'Joanna Lee', email: 'joanna@example.com' },
  ]);
  await page.reload();
  await openVoice(page);
});

afterAll(async () => {
  await app?.close();
  mic.remove();
});

/**
 * has-text matches part of the text and ignores case, so "Job saved" also finds the longer "Job
 * saved — tap the mic for the next one".
 */
const status = (text: string) => page.waitForSelector(`#voice-status:has-text("${text}")`);
const card = () => page.innerText('#voice-result');
const jobs = () => stored<Job>(app, 'jobs', OWNER);
const docs = () => stored<Doc>(app, 'docs', OWNER);
/**
 * Addressee and subject are joined into one string, so a single comparison catches a right quote
 * sent to the wrong person.
 */
const mails = async () => {
  const sent = await allMail(app.backend.database.query);
  return sent.map(({ to, subject }) => `${to}: ${subject}`).toReversed();
};

/** For the stories after the first, which has shown the microphone at work. */
const say = (recording: string) => tell(app, mic, page, RECORDINGS[recording]!.text);

const TOMORROW = addDays(todayStr(), 1);
const GUTTER = 'Quote QT-001 — 1 Gum St';

test('a job and a quote, confirmed by taps', async () => {
  await mic.say(page, 'book-job');
  await status('Tap the button below to save it');
  expect(await card()).toContain('9:00am → 10:00am');
  // The card is up but untouched, so this proves that showing it stores nothing.
  expect(await jobs()).toEqual([]);
  await press(page, '#voice-result', 'Save');
  await status('Job saved — tap the mic for the next one');
  const booked = { date: TOMORROW, time: '09:00', customerId: 'c_sarah' };
  await expect.poll(jobs).toMatchObject([booked]);

  await mic.say(page, 'quote-and-send');
  await status('Tap the button below to send it');
  expect(await card()).toMatch(/12 × \$60\.00\s+Downpipe — 2 × \$90\.00\s+Call-out fee — \$80\.00/);
  expect(await mails()).toEqual([]);
  await press(page, '#voice-result', 'Send Now');
  await status('Saved & sending');
  await expectMessage(page, 'Email sent to mary@example.com ✓');
  expect(await mails()).toEqual([`mary@example.com: ${GUTTER}`]);
  // toMatchObject compares the length of arrays too: three empty objects accept whatever the items
  // hold, but there must be exactly three, as on the card.
  await expect
    .poll(docs)
    .toMatchObject([{ number: 'QT-001', status: 'sent', items: [{}, {}, {}] }]);
  // The quote opens over the voice screen and is closed again, since the next test begins by
  // speaking there.
  await press(page, '#voice-result', 'View quote');
  await page.waitForSelector('#m-docd:has-text("Downpipe")');
  await page.click('#m-docd .fs-head button');
  await openVoice(page);
});

test('the same by spoken answers alone', async () => {
  await giveRecogniser(page);
  // Reading aloud takes no time here.
  await page.exposeFunction('noteSpoken', (text: string) => void spoken.push(text));
  // Takes the place of the phone's speech plugin, so that each text read aloud lands in spoken. It
  // lives in the page's own globals: a reload would drop it, and the last test still reads spoken.
  await page.evaluate(`phoneBridge.Plugins.TextToSpeech = {
    getSupportedVoices: async () => ({ voices: [] }),
    speak: ({ text }) => noteSpoken(text),
    stop: async () => {},
  }`);
  const known = (await jobs()).length;

  // Nine o'clock is taken by now.
  await say('book-job');
  // Sarah's job from the first test holds 9:00 tomorrow, so the card can't simply be saved: one
  // answer asks for another time, the next accepts it.
  await answer(page, 'find another');
  await answer(page, 'yeah go on');
  await status('Job saved');
  expect(spoken[0]).toContain('9 a m is already taken by Sarah Mitchell');
  expect(spoken.at(-1)).toBe('Saved.');
  await expect.poll(async () => (await jobs()).length).toBe(known + 1);

  await say('quote-and-send');
  // A plain yes sends nothing.
  await answer(page, 'yes send it');
  const words = await page.innerText('#voice-token');
  // Still the one mail from the first test. The words are read from the card before this, so the
  // app has already dealt with the plain yes.
  expect(await mails()).toHaveLength(1);
  await answer(page, words.toLowerCase());
  await status('Saved & sending');
  await expect.poll(mails).toHaveLength(2);
  await expect.poll(() => spoken.at(-1)).toBe('Saved and sending.');

  // Sent again, the quote is found by its customer, and picked by a tap.
  await tell(app, mic, page, 'send Mary Walsh her quote again');
  // The tap decides which quote goes, so the last mail must carry the subject with QT-001.
  await page.click('#voice-result .card:has-text("QT-001")');
  await answer(page, (await page.innerText('#voice-token')).toLowerCase());
  await expect.poll(mails).toHaveLength(3);
  expect((await mails()).at(-1)).toBe(`mary@example.com: ${GUTTER}`);
});

test('what is discarded, or left, is never saved', async () => {
  // Whole records, not counts: the comparison at the end would also catch a change to an existing
  // job or quote.
  const known = [await jobs(), await docs()];
  await say('book-job');
  await answer(page, 'no, wrong one');
  await status('Discarded — nothing saved');
  expect(await page.isVisible('#voice-result')).toBe(false);

  // What is said under another screen is no answer.
  await say('book-job');
  // Without this wait, the "not listening" check after the click could pass before listening had
  // even begun.
  await expect.poll(() => isListening(page)).toBe(true);
  // dispatchEvent fires the click without Playwright's checks that the button is visible and
  // uncovered.
  await page.dispatchEvent('#voice-guide-btn', 'click');
  await expect.poll(() => isListening(page)).toBe(false);
  await page.goBack();
  await status('Stopped listening');
  // The card has outlived the visit to the guide, so a tap on the microphone is enough to answer
  // it. Leaving the voice screen itself, as below, drops the card.
  await page.click('#voice-mic-btn');
  await answer(page, 'no');
  await status('Discarded — nothing saved');

  await say('quote-and-send');
  await page.waitForSelector('#voice-token');
  await page.goBack();
  await expect.poll(() => isListening(page)).toBe(false);
  await openVoice(page);
  expect(await page.isVisible('#voice-result')).toBe(false);
  expect([await jobs(), await docs()]).toEqual(known);
});

test('on a drive with a radio and a sat-nav, only a whole answer counts', async () => {
  await saveElsewhere<Doc>(app, page, 'docs', OWNER, [
    {
      id: 'roof',
      number: 'INV-007',
      type: 'invoice',
      status: 'sent',
      customerId: 'c_mary',
      items: [{ id: 'r', desc: 'Roof', qty: '1', price: '1500' }],
    },
  ]);
  const known = (await jobs()).length;
  const sent = (await mails()).length;
  // The recording is book-job whatever the request: the text handed over beforehand is what the
  // app acts on, so it must come first.
  const ask = async (text: string) => {
    await handOverText(app, text);
    await mic.sayOverRadio(page, 'book-job');
  };

  await ask(RECORDINGS['book-job']!.text);
  await overhear(page, 'turn right');
  // Holds a "yeah", but with the sat-nav's words before it, so the app asks again and saves
  // nothing. "yeah, no worries" further down holds a "no" and still counts as a yes.
  await answer(page, 'turn right yeah');
  await expect.poll(() => spoken.at(-1)).toBe('Say yes to save it as it is, or no.');
  expect(await jobs()).toHaveLength(known);
  await answer(page, 'yeah, no worries');
  await status('Job saved');
  await expect.poll(jobs).toHaveLength(known + 1);

  await ask('mark Mary Walsh’s invoice as paid');
  // Opens with a yes but disputes the sum, a grand against the $1,500 invoiced, so it must not
  // mark it paid. "yeah, nah" then counts as a no.
  await answer(page, 'yeah, but only a grand');
  await answer(page, 'yeah, nah');
  await expect.poll(() => spoken.at(-1)).toBe('Left it. Nothing changed.');

  await ask('email Joanne that the tiles are in');
  await overhear(page, 'go back');
  await answer(page, 'nah');
  await expect.poll(() => spoken.at(-1)).toBe('Left it. Nothing sent.');
  expect(await mails()).toHaveLength(sent);
  expect((await docs()).find(({ id }) => id === 'roof')).toMatchObject({ status: 'sent' });
});
