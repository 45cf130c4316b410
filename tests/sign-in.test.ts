/*
 * Walks through signing up and logging in, and through what happens when one device has the app
 * open in two windows. The tests share a backend, but have accounts and devices of their own.
 * Windows opened from the same `context` share storage, log-in and locks, while `openDevice` gives
 * a device that knows nothing of the others. The order of steps matters in the window tests,
 * because the window that starts or is asked for last usually takes over from the one before.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { PASSWORD, press, type RunningApp, signUp, startApp } from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

const opened = (page: Page) => page.waitForSelector('#auth-screen', { state: 'hidden' });

/**
 * Looks at the line on the sign-in screen, which carries refusals and good news alike, and not at
 * the messages that the helper of the same name in `running-app` reads.
 */
async function expectMessage(page: Page, text: string): Promise<void> {
  await page.waitForSelector(`#auth-err:has-text("${text}")`);
}

test('a new user is told what is missing, signs up and stays signed in', async () => {
  const { page } = await app.openDevice();
  await page.click('#auth-toggle');
  // Each step fills one more field and so meets the next check: no password yet, then a password
  // without its repetition, then two that match but have five characters where six are needed.
  const steps = [
    ['#auth-email', 'ann@example.com', 'Enter your email and password.'],
    ['#auth-pass', 'short', 'Passwords do not match.'],
    ['#auth-pass2', 'short', 'Password must be at least 6 characters.'],
  ] as const;
  for (const [field, text, refusal] of steps) {
    await page.fill(field, text);
    await page.click('#auth-btn');
    await expectMessage(page, refusal);
  }
  await page.fill('#auth-pass', PASSWORD);
  await page.fill('#auth-pass2', PASSWORD);
  // Agreeing is asked for anew each time.
  await page.check('#auth-consent-cb');
  // Going to the log-in form and back clears the consent, while the email and passwords still get
  // the form as far as asking for it.
  await page.click('#auth-toggle');
  await page.click('#auth-toggle');
  await page.click('#auth-btn');
  await expectMessage(page, 'Please accept the Terms of Service and Privacy Policy to continue.');
  await page.check('#auth-consent-cb');
  await page.click('#auth-btn');
  await opened(page);
  expect(await page.isVisible('#s-week')).toBe(true);

  await page.reload();
  // `isVisible` answers at once, so the start has to be over before it is asked.
  await page.waitForSelector('#starting', { state: 'detached' });
  expect(await page.isVisible('#auth-screen')).toBe(false);
});

test('somebody with an account finds the way in', async () => {
  const email = 'bob@example.com';
  // The account is made on another device, so the one below has no session and must log in.
  await signUp((await app.openDevice()).page, email);

  const { page } = await app.openDevice();
  await page.click('#auth-toggle');
  await page.fill('#auth-email', email);
  await page.fill('#auth-pass', PASSWORD);
  await page.fill('#auth-pass2', PASSWORD);
  await page.check('#auth-consent-cb');
  await page.click('#auth-btn');
  await expectMessage(page, 'That email is already registered. Log in below.');

  await page.click('#auth-forgot-link');
  // A wifi's log-in page says that all went well, too.
  await page.route('**/auth/v1/recover**', (route) => route.fulfill({ body: '<p>Hotel</p>' }));
  await page.click('#auth-btn');
  await expectMessage(page, 'Connection error. Try again.');
  // From here the same press reaches the backend, which really sends the mail.
  await page.unroute('**/auth/v1/recover**');
  await page.click('#auth-btn');
  await expectMessage(page, 'Reset email sent! Check your inbox and open the link.');
  await page.click('#auth-toggle');

  // What is the server's trouble is not said to be the password's.
  const trouble = 'The database can’t be reached.';
  // The password typed below is the right one, so blaming it would be plainly wrong.
  await page.route('**/auth/v1/token**', (route) =>
    route.fulfill({ status: 503, json: { message: trouble } }),
  );
  await page.fill('#auth-pass', PASSWORD);
  await page.press('#auth-pass', 'Enter');
  await expectMessage(page, trouble);
  await page.unroute('**/auth/v1/token**');
  await page.fill('#auth-pass', 'wrong horse');
  await page.press('#auth-pass', 'Enter');
  await expectMessage(page, 'Wrong email or password.');
  await page.fill('#auth-pass', PASSWORD);
  await page.press('#auth-pass', 'Enter');
  await opened(page);
});

test('the newest window works, the older one says so and can take over', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'di@example.com');
  await page.click('#tb-settings');
  // The question would lie over what the window says.
  await press(page, '#m-settings', 'Log Out');
  await page.waitForSelector('.ask');
  const second = await context.newPage();
  await second.goto(app.backend.address);
  // The click waits for its text, so it also checks that the older window has given way to the
  // second.
  await page.click('text=Use it here');
  await second.waitForSelector('text=Kestravon is open in another window.');
  await page.waitForSelector('#starting', { state: 'detached' });
  expect(await page.isVisible('#s-week')).toBe(true);
});

test('of two windows that start at once one stores, and the other says that it’s open', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'flo@example.com');
  // Despite its name this window is opened second: it starts first in the race, and `page`,
  // reloaded from within it, is the one that overtakes it.
  const first = await context.newPage();
  const renewals: string[] = [];
  first.on('request', (request) => {
    if (request.url().includes('/auth/v1/token')) renewals.push(request.url());
  });
  // `void` lets the call return without waiting for the reload, which the calling window has no
  // use for.
  await first.exposeFunction('startNext', () => void page.reload());
  // It has read nothing yet when the next one takes the storage.
  await first.addInitScript(() => {
    // Bends just the first `getAll` of this window: it sets off the other window and holds its
    // result back until that one reaches for the database.
    const { getAll } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.getAll = function (range) {
      const request = getAll.call(this, range);
      // Bound before the method is replaced below, or the replacement would end up calling itself.
      const listen = request.addEventListener.bind(request);
      const { db } = this.transaction;
      // An open connection gets this event when another one wants to upgrade or delete the
      // database. Listeners added with `addEventListener` wait for it; a handler set as
      // `onsuccess` would not be held back.
      const taken = new Promise((resolve) => db.addEventListener('versionchange', resolve));
      request.addEventListener = (type: string, heard: EventListener) =>
        listen(type, (event) => void taken.then(() => heard(event)));
      IDBObjectStore.prototype.getAll = getAll;
      (globalThis as unknown as { startNext(): void }).startNext();
      return request;
    };
  });
  await first.goto(app.backend.address);
  await first.waitForSelector('text=Kestravon is open in another window.');
  await page.waitForSelector('#starting', { state: 'detached' });
  expect(await page.isVisible('text=Kestravon is open in another window.')).toBe(false);

  // Without signal only the device has it.
  await context.route('**/rest/**', (route) => route.abort());
  await page.click('.nb[data-s="clients"]');
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', 'Kept here');
  await press(page, '#m-client', 'Save Customer');
  // Requests for records are cut off, so after this the name can come from nowhere but the
  // device's storage.
  await page.reload();
  await page.click('.nb[data-s="clients"]');
  await page.waitForSelector('#s-clients >> text=Kept here');
  // It would spend the log-in of the one that works.
  expect(renewals).toEqual([]);
});

test('half-typed text keeps the next window waiting until somebody wants that one', async () => {
  const { context, page } = await app.openDevice();
  // The browser lists the locks of the whole origin, so this counts those of every window on the
  // device. With one window open, 1 means that its text is being guarded and 0 that another window
  // may take over.
  const held = () => page.evaluate(async () => (await navigator.locks.query()).held?.length);
  await signUp(page, 'eve@example.com');
  // The Inbox has a letter on its tab.
  await page.click('.nb[data-s="inbox"]');
  await page.fill('#ib-cmp-body', 'Half a letter');
  await expect.poll(held).toBe(1);
  await page.fill('#ib-cmp-body', '');
  await expect.poll(held).toBe(0);
  await page.click('.nb[data-s="clients"]');
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', 'Half typed');
  const second = await context.newPage();
  await second.goto(app.backend.address);
  await second.waitForSelector('text=Kestravon is open in another window.');
  // The window with the half-typed name still works and can save, while the second one has to
  // wait.
  await press(page, '#m-client', 'Save Customer');

  await second.click('text=Use it here');
  await second.waitForSelector('#starting', { state: 'detached' });
  await page.waitForSelector('text=Kestravon is open in another window.');
  await second.click('.nb[data-s="clients"]');
  await second.waitForSelector('#s-clients >> text=Half typed');

  // Who wants the first one again says so once, whatever is half typed in the second.
  await press(second, '#s-clients', '+ New');
  await second.fill('#c-name', 'Given up');
  await page.click('text=Use it here');
  await page.waitForSelector('#s-week:visible');
  // What is saved keeps nobody waiting,
  await page.click('.nb[data-s="clients"]');
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', 'Saved');
  await press(page, '#m-client', 'Save Customer');
  // nor does a field that the app has emptied, as it does with a message that has gone,
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', 'Sent');
  // Setting a value by script fires no `input` event, so the lock's release can't depend on one.
  await page.evaluate(() => (document.querySelector<HTMLInputElement>('#c-name')!.value = ''));
  // Two windows are open by now, so 0 also means that 'Given up' in the second one holds nothing
  // any more.
  await expect.poll(held).toBe(0);
  // The reloaded window opens without a press on 'Use it here', which shows that nothing made it
  // wait.
  await second.reload();
  await second.waitForSelector('#s-week:visible');
  await page.click('text=Use it here');
  await page.waitForSelector('#s-week:visible');
  // nor does a window wait for itself.
  await page.click('.nb[data-s="clients"]');
  await press(page, '#s-clients', '+ New');
  await page.fill('#c-name', 'Lost');
  await page.reload();
  await page.waitForSelector('#s-week:visible');
});
