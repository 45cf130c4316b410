/*
 * Drives the Inbox in a browser page against a running app: mails delivered to a business address
 * turn into order cards, which leave the list as a job or by a dismissal. One app serves all tests
 * here, and the first test signs up the account whose business name yields the mail address. Three
 * later tests log in to that account, so they need the first one to have run. New mail shows after
 * fetchNews, which openInbox calls before it opens the tab.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Job } from '#core/types';
import { deliver, sampleWorkOrder } from './mail-files';
import {
  fetchNews,
  logIn,
  openSettings,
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

const EMAIL = 'reed@example.com';
/**
 * The part before the @ is the handle made from the business name that the first test saves: "Reed
 * Maintenance" becomes reed-maintenance.
 */
const ADDRESS = 'reed-maintenance@in.kestravon.example';

/** Opens the Inbox once the page has asked for new mail. */
async function openInbox(page: Page): Promise<void> {
  await fetchNews(page);
  await page.click('.nb[data-s="inbox"]');
}

test('a forwarded work order is read from its PDF and becomes a job, or somebody dismisses it', async () => {
  const { page } = await app.openDevice();
  await signUp(page, EMAIL);
  await openSettings(page, 'Business');
  await page.fill('#s-name', 'Reed Maintenance');
  await press(page, '#m-set-business', '✓ Save Settings');
  // The handle has to be stored before any mail is sent, since the delivery below goes to the
  // address built from it.
  await expect
    .poll(async () => (await stored(app, 'settings', EMAIL)).find(({ id }) => id === 'biz'))
    .toMatchObject({ handle: 'reed-maintenance' });
  await page.click('#m-settings [aria-label="Back"]');
  await page.click('.nb[data-s="inbox"]');
  await page.waitForSelector(`#ib-fwd:has-text("${ADDRESS}")`);

  // Stored under the name that the order is expected to give, so the card can show SAVED CLIENT
  // and the job can take over c_1.
  const agency = { name: 'Harbourline Strata', phone: '07 5550 1400' };
  await storeRecords(app, 'cust', EMAIL, [{ id: 'c_1', ...agency }]);
  // The account holder forwards the mail, so the order's own sender stands in the text. The img
  // tag there must survive as plain characters, which the check of sourceEmail covers.
  await deliver(app, {
    from: EMAIL,
    to: ADDRESS,
    subject: 'Fwd: WO-48213',
    text: 'From: Desk <desk@mailer.example>\n\nSee attached <img src=x onerror=alert(1)>',
    pdfs: [await sampleWorkOrder(app, 'strata-order')],
  });
  await openInbox(page);
  const card = page.locator('#ib-list .inbox-order');
  await card.getByText('Read from attached PDF').waitFor();
  const text = await card.innerText();
  for (const part of [
    'Harbourline Strata SAVED CLIENT',
    'WO-48213',
    '7/41 Ferry Street',
    'Priya Nolan — 0491 570 156',
  ]) {
    expect(text).toContain(part);
  }

  await card.locator('.cover').click();
  await press(page, '#m-workorder', 'Job — book the work in');
  await press(page, '#m-job', 'Save Job');
  await card.waitFor({ state: 'detached' });
  await expect
    .poll(() => stored<Job>(app, 'jobs', EMAIL))
    .toMatchObject([
      {
        customerId: 'c_1',
        siteContact: 'Priya Nolan — 0491 570 156',
        date: addDays(todayStr(), 9),
        notes: expect.stringMatching(/^Work Order #WO-48213\n/),
        sourceEmail: expect.stringContaining('See attached <img'),
      },
    ]);

  // Without a PDF or an address, one bare sentence is still enough for a card. The locator is
  // looked up anew at each use, so card now means this second order.
  await deliver(app, { from: EMAIL, to: ADDRESS, subject: 'Fwd: Gate', text: 'Please attend' });
  await fetchNews(page);
  await card.waitFor();
  const second = await app.openDevice();
  await logIn(second.page, EMAIL);
  await openInbox(second.page);
  await press(second.page, '#ib-list', 'Dismiss');
  await second.page.waitForSelector('#ib-list .inbox-order', { state: 'detached' });
  await fetchNews(page);
  await card.waitFor({ state: 'detached' });
  expect(await page.isVisible('#notif')).toBe(false);
});

test('of a mail with papers and two orders, each order is done with once, on every device', async () => {
  const [first, second] = [(await app.openDevice()).page, (await app.openDevice()).page];
  for (const page of [first, second]) await logIn(page, EMAIL);
  const text = 'From: Josh <noreply@letting.example>\n\nSee attached';
  const pdf = (name: string) => sampleWorkOrder(app, name);
  // Three papers but two cards: the one without a work order must not make its own. The order of
  // the array matters below, where pdfs[2] is compared with the download.
  const pdfs = [await pdf('no-work-order'), await pdf('strata-order'), await pdf('quote-request')];
  await deliver(app, { from: EMAIL, to: ADDRESS, subject: 'Fwd: Two jobs', text, pdfs });
  const cards = (page: Page) => page.locator('#ib-list .inbox-order');
  for (const page of [first, second]) {
    await openInbox(page);
    await expect.poll(() => cards(page).count()).toBe(2);
  }

  await cards(first).filter({ hasText: 'Fernhill' }).locator('.cover').click();
  const order = first.locator('#m-workorder');
  await order.getByText('Josh <noreply@letting.example>', { exact: true }).waitFor();
  await order.getByText('See attached').waitFor();
  const saving = first.waitForEvent('download');
  await press(first, '#m-workorder', 'Save attached PDF');
  expect(await readFile(await (await saving).path())).toEqual(Buffer.from(pdfs[2]!));
  await press(first, '#m-workorder', 'Job — book the work in');
  // The sender is a noreply address, so it must not be put in as the client's email.
  expect(await first.inputValue('#j-cemail')).toBe('');
  await press(first, '#m-job', 'Save Job');
  await expect.poll(() => cards(first).count()).toBe(1);
  // The second device still has both cards until it fetches; then it dismisses the order that the
  // first one left. Both fetch again in the loop, so a card that came back on either would show.
  await fetchNews(second);
  await expect.poll(() => cards(second).count()).toBe(1);
  await press(second, '#ib-list', 'Dismiss');
  for (const page of [second, first]) {
    await fetchNews(page);
    await expect.poll(() => cards(page).count()).toBe(0);
  }
});

test('without the AI the text is enough, and another business on the device sees none of it', async () => {
  const { page } = await app.openDevice();
  await logIn(page, EMAIL);
  // A limit of zero keeps the PDF from being read, so the mail itself has to supply what the card
  // shows. It isn't set back, so the tests further down run under the same limit.
  app.backend.settings.aiMonthlyTokens = 0;
  await deliver(app, {
    from: 'desk@bayside.example',
    to: ADDRESS,
    subject: 'Work order',
    text: 'Please attend.\nSite address: 5 High St, Bardon QLD 4065\nDue: 2027-01-15',
    pdfs: [await sampleWorkOrder(app, 'strata-order')],
  });
  await openInbox(page);
  const card = page.locator('#ib-list .inbox-order');
  await card.getByText('PDF not read — monthly AI limit reached').waitFor();
  // The mail has no sender name and its text doesn't say Bayside, so that name has to come from
  // the domain. [^]* also spans line breaks, and 2027-01-15 must read as Fri 15 Jan 2027.
  expect(await card.innerText()).toMatch(
    /Bayside[^]*5 High St, Bardon QLD 4065[^]*Fri 15 Jan 2027/,
  );
  await page.waitForSelector('#notif:has-text("1")');

  // Leaves the Inbox with another chip chosen, so that the way in through the notification has to
  // bring the right list back: one step back from the order must land on its card.
  await page.click('#ib-chip-sent');
  await page.click('.nb[data-s="week"]');
  await page.click('#tb-notifs');
  await page.click('#notifs :text("New work order")');
  await page.waitForSelector('#m-workorder.open:has-text("5 High St, Bardon QLD 4065")');
  await page.goBack();
  await card.waitFor();
  expect(await page.isVisible('#m-workorder, #m-notifs')).toBe(false);

  await page.click('#tb-settings');
  await press(page, '#m-settings', 'Log Out');
  await press(page, 'dialog', 'Log out');
  await signUp(page, 'next@example.com');
  await openInbox(page);
  await page.waitForSelector('#ib-empty:has-text("No work orders yet")');
  expect(await page.isVisible('#notif')).toBe(false);
});

test('an agency’s answer shows its own words and where the work is now, and leads to the job', async () => {
  const { page } = await app.openDevice();
  await logIn(page, EMAIL);
  const order =
    'Please fix the tap at 14/220 Days Road, Grange QLD 4051. Her number is 0491 570 156.';
  const mail = { from: 'Tara Whitlock <tara@sands.example>', to: ADDRESS, subject: 'Tap' };
  await deliver(app, { ...mail, text: order });
  await openInbox(page);
  const cards = page.locator('#ib-list .inbox-order');
  const newer = cards.filter({ hasText: 'Wrong unit!' });
  const older = cards.filter({ hasNotText: 'Wrong unit!' }).filter({ hasText: 'Tara Whitlock' });
  await older.waitFor();
  // The answer names no suburb; "Grange QLD 4051" stands in the quoted mail below it. The card
  // must join the two into 9/220 Days Road, Grange QLD 4051, and not fall back on the old unit 14.
  const text = `Wrong unit! It’s 9/220 Days Road\r\n\r\nOn 4/1/27 9:12, Tara Whitlock wrote:\r\n> ${order}`;
  await deliver(app, { ...mail, subject: 'Re: Tap', text });
  await fetchNews(page);
  await newer.getByText('9/220 Days Road, Grange QLD 4051').waitFor();
  await older.getByText('A newer email answers this one').waitFor();

  await older.locator('.cover').click();
  await press(page, '#m-workorder', 'Job — book the work in');
  // The number belongs to the person at the site, not to the agency, so it fills the site contact
  // and leaves the client's phone empty.
  expect(await page.inputValue('#j-scontact')).toBe('0491 570 156');
  expect(await page.inputValue('#j-phone')).toBe('');
  await press(page, '#m-job', 'Save Job');
  await older.waitFor({ state: 'detached' });
  // The older order has become a job by now, so the newer card can point to it. That job keeps
  // 14/220, the address it was booked with.
  await newer.getByText('A job for this client may already exist').click();
  await page.waitForSelector('#m-jobd.open:has-text("14/220 Days Road")');

  // Most people write anew to call something off.
  await deliver(app, { ...mail, subject: 'Days Road', text: 'No need to come, it’s fixed.' });
  await fetchNews(page);
  await cards.filter({ hasText: 'No need to come, it’s fixed.' }).waitFor();
});

test('search opens what it finds, whatever part of it was typed', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'finder@example.com');
  await storeRecords(app, 'jobs', 'finder@example.com', [
    { id: 'j_1', type: 'Deck', customerName: 'Anna Lund', lineItems: [{ desc: 'Merbau decking' }] },
    { id: 'j_2', type: 'Fence', customerName: 'Tom Okafor' },
  ]);
  await fetchNews(page);
  // Typed in the same turn as the press.
  await page.evaluate(() => {
    document.querySelector<HTMLElement>('#tb-search')?.click();
    // insertText goes to whatever has the focus, so the press must focus the search field at once
    // or the text is lost. "merbau" is in a line item and "anna" in the client's name, so the
    // search has to match words across fields and in any case.
    document.execCommand('insertText', false, 'merbau anna');
  });
  await page.click('#search-results .search-row:has-text("Anna Lund")');
  await page.waitForSelector('#m-jobd.open:has-text("Anna Lund")');
  expect(await page.isVisible('#m-search')).toBe(false);
});
