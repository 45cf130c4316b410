import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import { type Device, PASSWORD, type RunningApp, signUp, startApp } from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/** The customers of an account that have reached the backend. */
async function uploaded(email: string): Promise<Customer[]> {
  const rows = await app.backend.database.query(
    `select payload from public.vlm_records join auth.users on id = user_id
     where type = 'cust' and not deleted and email = $1`,
    [email],
  );
  return rows.map((row) => row.payload as Customer);
}

const openSaved = (page: Page) => page.click('.nb[data-s="clients"]');

const saveForm = async (page: Page) => {
  await page.click('text=Save Customer');
  await page.waitForSelector('#m-client', { state: 'hidden' });
};

test('a file of thousands is imported whole; what holds no customers changes nothing', async () => {
  const email = 'ann@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await openSaved(page);
  await page.click('#s-clients >> text=Import');

  const choose = (name: string, content: string | Buffer) =>
    page.setInputFiles('#imp-file', { name, mimeType: 'text/csv', buffer: Buffer.from(content) });
  await choose('photo.csv', Buffer.from([0xff, 0xd8, 0xff, 0xe0, 0, 16, 0x4a, 0x46]));
  await page.waitForSelector('#toast:has-text("Could not read that file")');
  expect(await page.isVisible('text=Choose CSV file')).toBe(true);

  const rows = Array.from(
    { length: 3000 },
    (_, at) => `"Reed, ${at}",Anna,r${at}@reed.example,"${at} ""Lake"" St,\r\nBayside"`,
  );
  const headers = '\uFEFFLast Name,First Name,E-mail,Address';
  await choose('customers.csv', [headers, ...rows, rows[0], ''].join('\r\n'));
  await page.click('text=Preview import →');
  await page.waitForSelector('text=3000 new customers to import');
  await page.waitForSelector('text=1 skipped');
  await page.waitForSelector('text=… and 2988 more');
  await page.click('#imp-do-import');
  await page.waitForSelector('#toast:has-text("3000 customers imported")');

  await expect.poll(async () => (await uploaded(email)).length, { timeout: 30_000 }).toBe(3000);
  await page.reload();
  await openSaved(page);
  await page.click('.card >> text=Anna Reed, 20');
  expect(await page.inputValue('#c-address')).toBe('20 "Lake" St, Bayside');
});

test('two people edit one customer and neither loses what they wrote', async () => {
  const email = 'bob@example.com';
  const office = (await app.openDevice()).page;
  await signUp(office, email);
  await openSaved(office);
  await office.click('#s-clients >> text=+ New');
  await office.fill('#c-name', 'Anna');
  await office.fill('#c-phone', '0412 345 678');
  await saveForm(office);
  await expect.poll(() => uploaded(email)).toHaveLength(1);

  const ute = await app.openDevice();
  await ute.page.fill('#auth-email', email);
  await ute.page.fill('#auth-pass', PASSWORD);
  await ute.page.press('#auth-pass', 'Enter');
  await ute.page.waitForSelector('#auth-screen', { state: 'hidden' });
  await openSaved(ute.page);
  await ute.page.click('.card >> text=Anna');
  await ute.page.fill('#c-notes', 'Dog in the yard');

  await office.click('.card >> text=Anna');
  await office.fill('#c-name', 'Anna Reed');
  await saveForm(office);
  await expect.poll(() => uploaded(email)).toMatchObject([{ name: 'Anna Reed' }]);
  await backOnline(ute);
  await ute.page.waitForSelector('.card:has-text("Anna Reed")', { state: 'attached' });
  await saveForm(ute.page);
  await expect
    .poll(() => uploaded(email))
    .toMatchObject([{ name: 'Anna Reed', phone: '0412 345 678', notes: 'Dog in the yard' }]);
});

/** A device that comes back from a dead spot fetches what has changed. */
async function backOnline({ context }: Device): Promise<void> {
  await context.setOffline(true);
  await context.setOffline(false);
}
