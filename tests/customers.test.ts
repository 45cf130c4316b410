import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import {
  expectMessage,
  fetchNews,
  logIn,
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

const openSaved = (page: Page) => page.click('.nb[data-s="clients"]');

test('a file of thousands is imported whole, and a job form finds each of them', async () => {
  const email = 'ann@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await openSaved(page);
  await press(page, '#s-clients', 'Import');

  const choose = (name: string, content: string | Buffer) =>
    page.setInputFiles('#imp-file', { name, mimeType: 'text/csv', buffer: Buffer.from(content) });
  await choose('photo.csv', Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46]));
  await expectMessage(page, 'Could not read that file');
  await choose('headers.csv', 'Name,Phone\r\n\r\n');
  await expectMessage(page, 'No rows found in that file');
  expect(await page.isVisible('text=Choose CSV file')).toBe(true);

  const rows = Array.from(
    { length: 3000 },
    (_, at) => `"Reed, ${at}",Anna,r${at}@reed.example,"${at} ""Lake"" St,\r\nBayside"`,
  );
  const headers = '\uFEFFLast Name,First Name,E-mail,Address';
  await choose('customers.csv', [headers, ...rows, rows[0], ',,no@name.example', ''].join('\r\n'));
  await press(page, '#m-import', 'Preview import →');
  await page.waitForSelector('text=3000 new customers to import');
  await page.waitForSelector('text=1 skipped');
  await page.waitForSelector('text=1 left out');
  await page.waitForSelector('text=… and 2988 more');
  await press(page, '#m-import', 'Import customers');
  await expectMessage(page, '3000 customers imported');
  const uploaded = () => stored<Customer>(app, 'cust', email);
  await expect.poll(async () => (await uploaded()).length).toBe(3000);

  await page.reload();
  await page.click('#quick-add-btn');
  await page.click('#qa-newjob');
  await page.click('#j-cust-btn');
  // With every row drawn, each key would have to wait.
  expect(await page.locator('.record').count()).toBeLessThan(100);
  await page.keyboard.type('lake 2987');
  expect(await page.innerText('#rp-count')).toBe('1 of 3000');
  await page.keyboard.press('ArrowDown');
  await page.keyboard.press('Enter');
  expect(await page.inputValue('#j-addr')).toBe('2987 "Lake" St, Bayside');
  const customer = (await uploaded()).find((one) => one.email === 'r2987@reed.example');
  expect(await page.inputValue('#j-cust')).toBe(customer?.id);
});

test('what one device adds, changes and deletes, the other one shows', async () => {
  const email = 'bob@example.com';
  const [{ page: office }, { page: phone }] = [await app.openDevice(), await app.openDevice()];
  await phone.setViewportSize({ width: 390, height: 844 });
  await signUp(office, email);
  await logIn(phone, email);
  for (const page of [office, phone]) await openSaved(page);

  await press(office, '#s-clients', '+ New');
  await office.fill('#c-name', 'Anna');
  await office.fill('#c-phone', '0412 345 678');
  await press(office, '#m-client', 'Save Customer');
  await press(office, '#s-clients', 'Subbies');
  await office.fill('#sub-name', 'Harbour Electrical');
  await press(office, '#m-subbies', 'Save Subbie');

  await expectNews(phone, '#client-list .card:has-text("Anna")');
  const [anna] = await stored<Customer>(app, 'cust', email);
  await storeRecords(app, 'jobs', email, [{ id: 'tap', customerId: anna!.id }]);
  await expectNews(phone, '#client-list .card:has-text("1 job")');
  await press(phone, '#s-clients', 'Subbies');
  await press(phone, '#m-subbies', 'Edit Harbour Electrical');
  await phone.fill('#sub-abn', '51 824 753 556');
  await press(phone, '#m-subbies', 'Save Subbie');
  await expectNews(office, '#subbie-list .card:has-text("ABN 51 824 753 556")');
  await press(office, '#m-subbies', 'Remove Harbour Electrical');
  await press(office, 'dialog', 'Remove');
  await expectNews(phone, '#subbie-list >> text=No subbies saved yet.');
  await press(phone, '#m-subbies', 'Back');

  // Both write about one customer, and neither loses a word.
  await phone.click('.card >> text=Anna');
  await phone.fill('#c-notes', 'Dog in the yard');
  await press(office, '#m-subbies', 'Back');
  await office.click('.card >> text=Anna');
  await office.fill('#c-name', 'Anna Reed');
  await press(office, '#m-client', 'Save Customer');
  await expectNews(phone, '.card:has-text("Anna Reed")');
  await press(phone, '#m-client', 'Save Customer');
  await expect
    .poll(() => stored(app, 'cust', email))
    .toMatchObject([{ name: 'Anna Reed', phone: '0412 345 678', notes: 'Dog in the yard' }]);

  await phone.click('.card >> text=Anna Reed');
  await press(phone, '#m-client', 'Delete');
  await press(phone, 'dialog', 'Delete');
  await expectNews(office, '#client-list >> text=No customers yet');
});

/** The other device may still be sending: this one asks until it shows something. */
async function expectNews(page: Page, shown: string): Promise<void> {
  const isShown = async () => {
    await fetchNews(page);
    return page.locator(shown).count();
  };
  await expect.poll(isShown).toBe(1);
}
