/*
 * Drives the account settings and a team member's personal settings in a browser against one
 * running backend. The app is started once and shared, so each test signs up addresses of its own
 * and leaves the others' records alone. The tests act through the page, then look for the effect
 * where it counts: in the database, in a login from another device, in the browser's storage or
 * after a reload. Lost connections are played by routes that abort a request, either before the
 * backend gets it or after it has answered.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import {
  addCustomer,
  expectMessage,
  logIn,
  newestMail,
  openSettings,
  PASSWORD,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

// If the start fails, app is still undefined here, and a plain call would add a second error to
// the first.
afterAll(() => app?.close());

const ACCOUNT = '#m-set-account';

/** Makes people members of somebody's team. */
async function join(owner: string, member: string, role: string): Promise<void> {
  // Both people must have signed up before. The insert takes its row from a select over the two
  // addresses, so an unknown address inserts nothing and raises no error.
  await app.backend.database.query(
    `insert into business_members (owner_uid, member_uid, role, status)
     select owner.id, member.id, $3, 'live' from auth.users owner, auth.users member
     where owner.email = $1 and member.email = $2`,
    [owner, member, role],
  );
}

async function accounts(): Promise<string[]> {
  const people = await app.backend.database.query<{ email: string }>(
    'select email from auth.users',
  );
  return people.map(({ email }) => email);
}

/**
 * The spaces and the capital are deliberate: the word counts without regard to either. If the
 * deletion is refused, the form stays open with the word in it, so a second try needs only the
 * last button.
 */
async function typeDelete(page: Page): Promise<void> {
  await press(page, ACCOUNT, 'Delete Account');
  await page.fill('#account-delete-word', ' Delete ');
  await press(page, ACCOUNT, 'Delete Forever');
}

test('a new address counts once its mail is answered, a new password at once', async () => {
  const { page, context } = await app.openDevice();
  await signUp(page, 'old@example.com');
  await openSettings(page, 'Account');
  await press(page, ACCOUNT, 'Change Email');
  // Pressed while the field is still empty, which has to be refused before any mail goes out.
  await press(page, ACCOUNT, 'Update Email');
  await expectMessage(page, 'Enter a new email address');
  await page.fill('#m-set-account-email', 'new@example.com');
  await page.press('#m-set-account-email', 'Enter');
  await expectMessage(page, 'Confirmation sent to new@example.com. Check your inbox.');
  const mail = await newestMail(app);
  expect(mail!.to).toBe('new@example.com');
  const inbox = await context.newPage();
  // Takes the target of the first link in the mail. The page behind it asks for the password too,
  // so opening the link alone doesn't confirm the address.
  await inbox.goto(/href="([^"]+)"/.exec(mail!.html)![1]!);
  await inbox.fill('[name=password]', PASSWORD);
  await inbox.click('button');
  await inbox.waitForSelector('text=Email address confirmed');

  await press(page, ACCOUNT, 'Change Password');
  expect(await page.isVisible('#m-set-account-email')).toBe(false);
  // The refused entries come first, since the last row really changes the password. The entry
  // five5 has five characters, one too few, and its repetition differs as well: the message about
  // the length shows that this is checked before the match.
  for (const [password, repeated, message] of [
    ['', '', 'Enter a new password'],
    ['five5', 'other', 'Password must be at least 6 characters'],
    ['new password', 'other password', 'Passwords do not match'],
    ['new password', 'new password', 'Password updated ✓'],
  ] as const) {
    await page.fill('#m-set-account-pass', password);
    await page.fill('#m-set-account-pass2', repeated);
    await press(page, ACCOUNT, 'Update Password');
    await expectMessage(page, message);
  }
  const other = (await app.openDevice()).page;
  // The password is the right one by now, so the refusal can only be due to the old address.
  await logIn(other, 'old@example.com', 'new password');
  await expectMessage(other, 'Wrong email or password.');
  await logIn(other, 'new@example.com', 'new password');
  await other.waitForSelector('#auth-screen', { state: 'hidden' });
});

test('an account ends with everything on the backend and on the device, and never by mistake', async () => {
  const { page, context } = await app.openDevice();
  await signUp(page, 'bo@example.com');
  await addCustomer(page, 'Bo’s customer');
  // The customer must be on the backend before the deletion is tried, or finding it there after
  // the failure would prove nothing.
  await expect.poll(() => stored(app, 'cust', 'bo@example.com')).toHaveLength(1);
  // Read now because the row goes with the account; the end of the test searches the device for
  // this id.
  const [bo] = await app.backend.database.query<{ id: string }>(
    `select id from auth.users where email = 'bo@example.com'`,
  );
  await openSettings(page, 'Account');
  await press(page, ACCOUNT, 'Delete Account');
  const button = page.locator(ACCOUNT).getByRole('button', { name: 'Delete Forever' });
  for (const [word, isMeant] of [
    ['', false],
    ['DELET', false],
    ['DELETE NOW', false],
    [' delete ', true],
  ] as const) {
    await page.fill('#account-delete-word', word);
    expect(await button.isEnabled()).toBe(isMeant);
  }

  // It never got there: nothing is gone, here or there.
  const cancel = page.locator(`${ACCOUNT} [data-form="delete"] :text("Cancel")`);
  // Starts as true so that the check below also fails when no request is made. The route handler
  // reads the button while the request is under way, when it must be disabled; after the failure
  // it must work again.
  let couldCancel = true;
  await context.route('**/delete-account', async (route) => {
    couldCancel = await cancel.isEnabled();
    await route.abort();
  });
  // The last word of the loop is still in the field and keeps the button enabled.
  await button.click();
  await expectMessage(page, 'Connection error. Your account was not deleted.');
  expect([couldCancel, await cancel.isEnabled()]).toEqual([false, true]);
  expect(await stored(app, 'cust', 'bo@example.com')).toHaveLength(1);

  // Only the answer was lost.
  await context.unroute('**/delete-account');
  // Fetching first lets the backend carry out the deletion; the abort then hides its answer from
  // the page. To the page this looks like the failure before, yet it must report the account as
  // deleted.
  await context.route('**/delete-account', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await context.setOffline(false);
  await button.click();
  await expectMessage(page, 'Your account has been deleted');
  await page.waitForSelector('#auth-screen');
  expect(await page.inputValue('#auth-email')).toBe('');
  expect(await accounts()).not.toContain('bo@example.com');
  // Runs in the browser. Both reads share one transaction, which ends by itself once no request is
  // pending, so nothing but its own requests may be awaited between them.
  const left = await page.evaluate(async () => {
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) =>
        request.addEventListener('success', () => resolve(request.result)),
      );
    const database = await answer(indexedDB.open('kestravon'));
    const values = database.transaction('values').objectStore('values');
    const kept = [await answer(values.getAllKeys()), await answer(values.getAll())];
    database.close();
    return JSON.stringify(kept);
  });
  // One trace each of the records, the login and the account's key; the text holds keys as well as
  // values.
  for (const own of ['Bo’s customer', 'bo@example.com', bo!.id]) expect(left).not.toContain(own);
});

test('an office member’s last changes reach the business before her login ends', async () => {
  const [boss, office] = await Promise.all([app.openDevice(), app.openDevice()]);
  await signUp(boss.page, 'cy@example.com');
  // Signed up on a third device, so that the office device starts without anything of this
  // account.
  await signUp((await app.openDevice()).page, 'di@example.com');
  await join('cy@example.com', 'di@example.com', 'office');
  const { page, context } = office;
  await logIn(page, 'di@example.com');
  await page.waitForSelector('#auth-screen', { state: 'hidden' });
  // Keeps the new customer on the device: the deletion has to stop while a change is unsent.
  await context.route('**/vlm_records', (route) => route.abort());
  await addCustomer(page, 'Di’s last');
  await openSettings(page, 'Account');
  await page.waitForSelector('text=Automatic backups belong to the account owner');
  await typeDelete(page);
  await expectMessage(page, 'Your last changes haven’t reached the business yet');
  expect(await accounts()).toContain('di@example.com');

  await context.unroute('**/vlm_records');
  // The form is still open with its word, so only the last button is pressed again.
  await page.click(`${ACCOUNT} >> text=Delete Forever`);
  await expectMessage(page, 'Your account has been deleted');
  expect(await accounts()).toContain('cy@example.com');
  // The customer is filed under the owner's account, not the member's, and so outlives the
  // member's login. The array must match in length too: exactly one customer.
  expect(await stored<Customer>(app, 'cust', 'cy@example.com')).toMatchObject([
    { name: 'Di’s last' },
  ]);
});

test('a supervisor has settings of her own', async () => {
  const { page } = await app.openDevice();
  await signUp((await app.openDevice()).page, 'ed@example.com');
  await signUp((await app.openDevice()).page, 'flo@example.com');
  await join('ed@example.com', 'flo@example.com', 'supervisor');
  await logIn(page, 'flo@example.com');
  await page.click('#tb-settings');
  const screen = '#m-personal-settings';
  await page.waitForSelector(`${screen} >> text=Business settings stay with the owner and office.`);
  expect(await page.isVisible('text=Leave this crew')).toBe(false);
  await page.uncheck('#ps-jobReminder');
  await page.fill('#ps-lead', '3');
  await press(page, screen, '✓ Save Settings');
  await expectMessage(page, 'Settings saved ✓');
  // After a reload the boxes can't show what the page merely remembered. One was unchecked and
  // must stay so, the other was left alone and must still be checked.
  await page.reload();
  await page.click('#tb-settings');
  expect(await page.isChecked('#ps-jobReminder')).toBe(false);
  expect(await page.isChecked('#ps-lookahead')).toBe(true);
  expect(await page.inputValue('#ps-lead')).toBe('5');
  await press(page, screen, 'Log Out');
  await press(page, 'dialog', 'Log out');
  await page.waitForSelector('#auth-screen');
});
