/*
 * Follows sessions through their life in a browser: logging out, expiry, a change of account or
 * role, and the renewal of tokens. Two things are checked throughout: where records end up on the
 * backend, and what stays in the device's storage. Tests share one app and keep apart by their
 * addresses. They bring about what a user can't, such as an ended session or a new role, by SQL,
 * and then make the open page notice it.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Customer } from '#core/types';
import {
  addCustomer,
  expectMessage,
  logIn,
  loseSignalForAMoment,
  press,
  type RunningApp,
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

const isOpen = (page: Page) => page.waitForSelector('#auth-screen', { state: 'hidden' });

/** The customers that the backend holds for an account. */
async function uploaded(email: string): Promise<string[]> {
  // Sorted because the order in which records arrive says nothing; expected lists must be in
  // alphabetical order.
  return (await stored<Customer>(app, 'cust', email)).map(({ name }) => name).sort();
}

/** Everything that the device keeps, as one text. */
async function kept(page: Page): Promise<string> {
  return page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) =>
        request.addEventListener('success', () => resolve(request.result)),
      );
    const database = await answer(indexedDB.open('kestravon'));
    const store = database.transaction('values').objectStore('values');
    // Both requests are made at once, while the transaction is still active. Only success is
    // listened for, so a failing request would leave the test waiting until it times out.
    const [keys, values] = await Promise.all([answer(store.getAllKeys()), answer(store.getAll())]);
    database.close();
    return JSON.stringify([keys, values]);
  });
}

async function query(sql: string, ...values: unknown[]): Promise<void> {
  await app.backend.database.query(sql, values);
}

async function logOut(page: Page): Promise<void> {
  // The settings may still stand open from an earlier try that ended with staying logged in.
  if (!(await page.isVisible('#m-settings'))) await page.click('#tb-settings');
  await press(page, '#m-settings', 'Log Out');
  await press(page, 'dialog', 'Log out');
}

test('logging out waits for changes that are not safe yet and leaves nothing behind', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  // From here on the page's timers can be moved by hand, so the wait for the last changes passes
  // without four real seconds.
  await page.clock.install();
  // Must come before the customer is added, or the change might be uploaded at once and there
  // would be nothing to wait for.
  await context.setOffline(true);
  await addCustomer(page, 'Made offline');
  await logOut(page);
  await expectMessage(page, 'Sending your last changes…');
  await page.clock.fastForward(4000);
  await page.waitForSelector('dialog:has-text("1 change hasn’t reached the cloud yet")');
  await press(page, 'dialog', 'Stay logged in');

  await context.setOffline(false);
  await logOut(page);
  await page.waitForSelector('#auth-screen');
  // The address stays for the next login, while the records must be gone from the device.
  expect(await page.inputValue('#auth-email')).toBe('ann@example.com');
  expect(await uploaded('ann@example.com')).toEqual(['Made offline']);
  expect(await kept(page)).not.toContain('Made offline');
});

test('nobody else gets a device with unsent changes; their owner finds them again', async () => {
  const device = await app.openDevice();
  const { context, page } = device;
  // The second account has to exist, so that its login is turned away for the unsent change and
  // not for a wrong password.
  await signUp((await app.openDevice()).page, 'cy@example.com');
  await signUp(page, 'bob@example.com');
  await context.route('**/vlm_records', (route) => route.abort());
  await addCustomer(page, 'Unsent');
  // An open form must not keep the sign-in page out of reach.
  await page.click('.card:has-text("Unsent")');
  // Ends the session on the backend only; the page still believes in it until it next has to renew
  // it.
  await query(
    'delete from auth.sessions where user_id = (select id from auth.users where email = $1)',
    'bob@example.com',
  );
  await loseSignalForAMoment(device.page);
  await expectMessage(page, 'Your session expired — please log in again');

  await logIn(page, 'cy@example.com');
  await page.waitForSelector(
    'dialog:has-text("This device has 1 unsent change from bob@example.com")',
  );
  await press(page, 'dialog', 'OK');
  await press(page, 'dialog', 'Keep them');
  // The choice to keep the changes must outlast the page: after the reload the sign-in form names
  // their owner again.
  await page.reload();
  await page.waitForSelector('#auth-screen');
  expect(await page.inputValue('#auth-email')).toBe('bob@example.com');

  // Lifted before the owner's login. Nothing could be uploaded until now, so the customer that
  // turns up can only come from the device.
  await context.unroute('**/vlm_records');
  await logIn(page, 'bob@example.com');
  await page.click('.nb[data-s="clients"]');
  await page.waitForSelector('.card:has-text("Unsent")');
  await expect.poll(() => uploaded('bob@example.com')).toEqual(['Unsent']);
});

test('a team member works in the business until the owner ends it', async () => {
  const [owner, device] = await Promise.all([app.openDevice(), app.openDevice()]);
  const { page } = device;
  await signUp(owner.page, 'di@example.com');
  await addCustomer(owner.page, 'Di’s customer');
  await signUp(page, 'ed@example.com');
  // Logged out before the membership exists, so that the next login is the first one to find it.
  await logOut(page);
  await query(
    `insert into business_members (owner_uid, member_uid, role, status)
     select owner.id, member.id, 'supervisor', 'live' from auth.users owner, auth.users member
     where owner.email = 'di@example.com' and member.email = 'ed@example.com'`,
  );
  const tabs = () => page.locator('.nb:visible').allInnerTexts();
  await logIn(page, 'ed@example.com');
  await page.click('.nb[data-s="clients"]');
  await page.waitForSelector('.card:has-text("Di’s customer")');
  expect(await tabs()).toEqual(['Schedule', 'Jobs', 'Quotes', 'Saved', 'Inbox']);
  await addCustomer(page, 'Ed’s find');
  // What the member adds goes to the owner's account, next to the owner's own customer.
  await expect.poll(() => uploaded('di@example.com')).toEqual(['Di’s customer', 'Ed’s find']);

  // Another role reaches the open app with the next token: tabs come, and a refused one closes.
  const restricted = await tabs();
  // Each round of a poll interrupts the connection again, since the role only arrives with a
  // renewed token and one round may come too early.
  const tabsAfterReturn = async () => {
    await loseSignalForAMoment(device.page);
    return tabs();
  };
  const unhurried = { interval: 300 };
  // Needs no condition, as the row inserted above is the only membership that this file makes.
  await query(`update business_members set role = 'office'`);
  await expect.poll(tabsAfterReturn, unhurried).toContain('Income');
  await page.click('.nb[data-s="exp"]');
  // Opens a form on a tab that a supervisor doesn't have, to see what becomes of both when the
  // role is taken back.
  await press(page, '#s-exp', '+ Expense');
  await query(`update business_members set role = 'supervisor'`);
  await expect.poll(tabsAfterReturn, unhurried).toEqual(restricted);
  expect(await page.isVisible('#s-week')).toBe(true);
  // What is saved on it would never leave the device.
  expect(await page.isVisible('#m-exp')).toBe(false);

  await query('delete from business_members');
  await expect.poll(tabsAfterReturn, unhurried).toEqual([]);
  await expectMessage(page, 'Your access to this business changed — please log in again');
  await logIn(page, 'ed@example.com');
  await isOpen(page);
  // The member's own account opens again, but the business's records must have left the device.
  // Polled, as the clearing may end after the sign-in page is hidden.
  await expect.poll(() => kept(page)).not.toContain('Di’s customer');
});

test('calls that find the access token expired share one new one', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'flo@example.com');
  const sent = { status: 'sent', customerName: 'Kelby Roofing', approvalToken: 'a' };
  // Written straight to the backend; the page gets them with the reload below.
  await storeRecords(app, 'docs', 'flo@example.com', [
    { id: 'd_1', type: 'quote', ...sent },
    { id: 'd_2', type: 'invoice', ...sent },
  ]);
  await page.clock.install();
  await page.reload();
  await page.click('.nb[data-s="docs"]');
  await page.waitForSelector('.card:has-text("Kelby Roofing")');

  const answers: string[] = [];
  // Listens only after the page has loaded, so that the first requests don't count. A path that
  // ends in /v1/vlm_records and is refused becomes "vlm_records 401"; addresses without /v1/ give
  // "undefined" and match no filter below.
  page.on('response', (response) => {
    const [, name] = /\/v1\/(\w+)/.exec(response.url()) ?? [];
    answers.push(`${name} ${response.status()}`);
  });
  // The backend runs in this process, so for it a day has passed.
  vi.setSystemTime(Date.now() + 86_400_000);
  // The page's own clock moves by just five seconds, enough to set off its next calls. It has no
  // reason to think its token old and learns it from the refusals.
  await page.clock.fastForward(5000);
  const tables = (status: number) =>
    answers.filter((answer) => answer.startsWith('vlm') && answer.endsWith(` ${status}`));
  // Waits for the repeated calls to succeed; the refusals and the renewal that led there have been
  // noted by then.
  await expect.poll(() => tables(200).length).toBeGreaterThanOrEqual(3);
  // Only after the poll: the backend must stay in the later day until the calls have been
  // repeated.
  vi.useRealTimers();
  // With fewer than two refusals there would be nothing to share, and a single renewal would prove
  // nothing.
  expect(tables(401).length).toBeGreaterThanOrEqual(2);
  expect(answers.filter((answer) => answer.startsWith('token'))).toEqual(['token 200']);
});
