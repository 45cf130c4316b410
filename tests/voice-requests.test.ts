/*
 * Says requests on the real voice screen and checks what the page makes of their words. One app,
 * page and signed-up person serve the whole file; `ask` sends a text through `tell` and waits for
 * the status it must lead to.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { expectMessage, press, type RunningApp, signUp, startApp } from './running-app';
import { type SpokenMicrophone, spokenMicrophone, tell } from './voice-device';

let mic: SpokenMicrophone;
let app: RunningApp;
let page: Page;

beforeAll(async () => {
  mic = spokenMicrophone();
  app = await startApp({}, mic.flags);
  ({ page } = await app.openDevice());
  await signUp(page, 'voice@example.com');
  await page.click('#voice-dev-btn');
});

afterAll(async () => {
  await app?.close();
  mic.remove();
});

async function ask(text: string, status: string): Promise<void> {
  await tell(app, mic, page, text);
  // Polled, since the take is answered some time after it ends; the two checks below read once and
  // must hold as soon as the status shows.
  await expect.poll(() => page.textContent('#voice-status')).toBe(status);
  // Were the bold tags in a request taken as markup, they would be missing here.
  expect(await page.textContent('#voice-transcript')).toBe(text);
  expect(await page.locator('#voice-mic-btn.busy').count()).toBe(0);
}

test('a request that nothing can be made of keeps its words, for a job to be drafted', async () => {
  // Neither the server's table nor anybody else knows it.
  await ask('Fix the <b>thing</b> out the back', 'Couldn’t structure that');
  await ask('Sing me a song', 'Heard you — can’t do that one yet');
  await press(page, '#voice-result', 'Draft a job with these words');
  await expectMessage(page, 'Your words are in the job notes — fill in the rest and save');
  expect(await page.inputValue('#j-notes')).toBe('Sing me a song');
  expect(await page.isVisible('#m-voice')).toBe(false);
});
