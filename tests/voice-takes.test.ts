/*
 * Drives takes in a browser whose microphone plays recordings, and checks what ends them, what
 * becomes of their words and that the microphone is closed afterwards. One app and one microphone
 * are shared, while each test gets a device, an account and an open voice screen of its own. The
 * page is prepared to count its live microphone tracks, which the tests read through
 * `openMicrophones`.
 */
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from 'vitest';
import { expectMessage, type RunningApp, signUp, startApp, stopTime } from './running-app';
import { handOverText, openVoice, type SpokenMicrophone, spokenMicrophone } from './voice-device';

/** From what is said into the microphone to its words, on the real page. */

let app: RunningApp;
let microphone: SpokenMicrophone;
let page: Page;
/**
 * Goes on counting from test to test: they sign up with the same app, so speaker0 is followed by
 * speaker1.
 */
let people = 0;

beforeAll(async () => {
  microphone = spokenMicrophone();
  app = await startApp({}, microphone.flags);
});

afterAll(async () => {
  await app.close();
  microphone.remove();
});

beforeEach(async () => {
  ({ page } = await app.openDevice());
  // Must run before the mic is first tapped, or that track goes uncounted. Wrapper and list live
  // in this document alone; a reload would drop both.
  await page.evaluate(() => {
    const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
    const tracks: MediaStreamTrack[] = [];
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      const stream = await open(wanted);
      tracks.push(...stream.getTracks());
      return stream;
    };
    Object.assign(globalThis, {
      // A stopped track stays in the list but is 'ended', so it no longer counts.
      openMicrophones: () => tracks.filter(({ readyState }) => readyState === 'live').length,
    });
  });
  await signUp(page, `speaker${people++}@example.com`);
  await openVoice(page);
});

// Closes every window of the device, also the second one that a test opens.
afterEach(() => page.context().close());

/**
 * Matches a part of the text in either case: 'tap the mic' finds 'Tap the mic and describe the
 * job'.
 */
const status = (text: string) => page.waitForSelector(`#voice-status:has-text("${text}")`);
const openMicrophones = () => page.evaluate<number>('openMicrophones()');

test('what is said becomes text, and the microphone closes by itself', async () => {
  await microphone.say(page, 'day-agenda');
  await page.waitForSelector('#voice-transcript:has-text("What’s on today")');
  expect(await openMicrophones()).toBe(0);
  await page.waitForSelector('#voice-mic-btn:not(.busy)');
  // The keyboard is still where the mic was tapped.
  await page.keyboard.press('Escape');
  await page.waitForSelector('#m-voice', { state: 'hidden' });
});

test('with a radio on, a take ends by itself, too', async () => {
  // Differs from what the recording says, so the transcript below can only come from this take.
  await handOverText(app, 'What’s on tomorrow');
  await microphone.sayOverRadio(page, 'book-job');
  await page.waitForSelector('#voice-transcript:has-text("What’s on tomorrow")');
});

test('a tap ends a take at once; one without a word is dropped', async () => {
  await microphone.talk(page);
  await status('heard you ✓');
  // Shows that the count sees an open microphone; without it, the zeros elsewhere would prove
  // little.
  expect(await openMicrophones()).toBe(1);
  // Early enough in the middle of a take: its words are asked for only after the tap that ends it.
  await handOverText(app, 'What’s on tomorrow');
  await page.click('#voice-mic-btn');
  await page.waitForSelector('#voice-transcript:has-text("What’s on tomorrow")');
  await page.goBack();
  await page.click('#voice-dev-btn');

  // As long as no time passes, nothing has been heard.
  await stopTime(page);
  await microphone.talk(page);
  await status('Recording…');
  await page.click('#voice-mic-btn');
  await status('Didn’t catch that');
  expect(await openMicrophones()).toBe(0);
});

test('a microphone that opens under another screen closes at once', async () => {
  await page.evaluate(() => {
    // This is already the counting wrapper from `beforeEach`, so the track opened through it is
    // still counted.
    const open = navigator.mediaDevices.getUserMedia;
    navigator.mediaDevices.getUserMedia = async (wanted) => {
      // Opens the other screen after the page has asked for the microphone and before it gets it.
      document.querySelector<HTMLElement>('#voice-guide-btn')!.click();
      const stream = await open(wanted);
      Object.assign(globalThis, { hasOpened: true });
      return stream;
    };
  });
  await microphone.talk(page);
  // Without this wait, the zero below could be met before the microphone had opened at all.
  await expect.poll(() => page.evaluate(() => 'hasOpened' in globalThis)).toBe(true);
  await expect.poll(openMicrophones).toBe(0);
  await page.goBack();
  await status('tap the mic');
});

test('a newer window of the app ends the take in this one', async () => {
  await microphone.talk(page);
  await status('heard you ✓');
  // The same context, so both windows share one storage and sign-in.
  const newer = await page.context().newPage();
  await newer.goto(app.backend.address);
  await page.waitForSelector('text=Use it here');
  await expect.poll(openMicrophones).toBe(0);
});

test('a lost connection says so, and the next take works', async () => {
  // Only the first request fails; the second take's goes through to the backend.
  await page.route('**/functions/v1/voice-stt', (route) => route.abort(), { times: 1 });
  await microphone.talk(page);
  await status('heard you ✓');
  await page.click('#voice-mic-btn');
  await expectMessage(page, 'Whisper: no connection');
  // The message goes; why it failed stays.
  await status('no connection');
  await microphone.say(page, 'day-agenda');
  await page.waitForSelector('#voice-transcript:has-text("What’s on today")');
});

// Functions, because this table is built before `beforeEach` has set `page`; they read it when
// called.
test.each([
  ['the arrow', () => page.click('#m-voice .fs-head button')],
  ['the system’s Back', () => page.goBack()],
])('leaving by %s ends the take, and its words come too late', async (_, leave) => {
  await microphone.talk(page);
  await status('heard you ✓');
  await leave();
  await page.waitForSelector('#m-voice', { state: 'hidden' });
  expect(await openMicrophones()).toBe(0);

  // Replaced at once by the promise's `resolve`; calling it lets the held request go on.
  let answer = () => {};
  const held = new Promise<void>((resolve) => (answer = resolve));
  await page.route('**/functions/v1/voice-stt', async (route) => {
    await held;
    await route.continue();
  });
  await page.click('#voice-dev-btn');
  await microphone.talk(page);
  await status('heard you ✓');
  // Waiting starts before the tap, or a quick request could be missed. Leaving only after it was
  // sent makes its answer a late one.
  const asked = page.waitForRequest('**/functions/v1/voice-stt');
  await page.click('#voice-mic-btn');
  await asked;
  await leave();
  await page.click('#voice-dev-btn');
  // Again set up first, since `answer` releases the response.
  const answered = page.waitForResponse('**/functions/v1/voice-stt');
  answer();
  await (await answered).finished();
  // Whoever asks later is answered later: by now the page has read the words.
  await page.evaluate(async () => (await fetch('/')).text());
  // The reopened screen must look untouched: the late words neither show nor change its status.
  expect(await page.textContent('#voice-status')).toBe('Tap the mic and describe the job');
  expect(await page.isVisible('#voice-transcript')).toBe(false);
  expect(await page.locator('#voice-mic-btn.busy').count()).toBe(0);
});
