/*
 * Drives the running app in a browser to check what becomes of the money that a business spends:
 * charging it to a job, repeating it, reading it from a receipt and keeping it from a restricted
 * member. The tests share one app, started before them, and stay apart by signing up under
 * different e-mail addresses. They mostly act through the page and then poll the stored records,
 * because a save may reach the backend some time after the press. Records that a test takes for
 * granted are put in through helpers instead of being typed.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import { getFY } from '#core/financial-years';
import type { Doc, Expense, Job } from '#core/types';
import {
  expectMessage,
  fetchNews,
  logIn,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

// `app` is still unset when the start has failed; the optional call then keeps a second error from
// covering the first.
afterAll(() => app?.close());

const today = todayStr();
/**
 * It has no line items, so any line that a test finds on it later has come from an expense.
 */
const JOB: Job = { id: 'j1', date: today, time: '09:00', status: 'confirmed', customerName: 'Jo' };

async function openTab(page: Page, day = today): Promise<void> {
  await page.click('.nb[data-s="exp"]');
  // The tab lists one financial year at a time, so the year of the wanted day is chosen outright.
  // A year is known by the one it starts in: 30 June 2027 belongs to 2026, and 1 July 2027 to
  // 2027.
  await page.selectOption('#exp-fy', String(getFY(day)));
}

/** A receipt as a file, of which the backend knows what the AI would read. */
async function pickReceipt(page: Page, name: string): Promise<void> {
  const sample = await fetch(`${app.backend.address}/sample-receipts?name=${name}`);
  const buffer = Buffer.from(await sample.arrayBuffer());
  // The type is empty and the extension is in capitals, so a check for a MIME type or for a
  // lower-case ".pdf" alone would turn this file down.
  await page.setInputFiles('#scan-pdf', { name: `${name}.PDF`, mimeType: '', buffer });
}

test('what was bought for a job is charged to its customer once, and stays an expense', async () => {
  const email = 'ann@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await saveElsewhere(app, page, 'jobs', email, [JOB]);
  await page.click('.tl-name:has-text("Jo")');
  await press(page, '#jd-foot', '+ Expense');
  // Nothing has been filled in yet. The refused save must leave the form open, since the next
  // steps go on typing into it.
  await press(page, '#m-exp', 'Save Expense');
  await expectMessage(page, 'Date and amount required');
  await page.fill('#e-amount', '110');
  await page.fill('#e-markup', '20');
  // The customer's price is worked out while typing: 110 plus 20 % is 132.00, beside the 110.00
  // that was paid.
  await page.waitForSelector(
    '#e-bill-preview:has-text("Saving adds a line to Jo: $132.00 (paid $110.00")',
  );
  await press(page, '#m-exp', 'Save Expense');
  await expectMessage(page, 'Expense logged — added to the Jo job');

  await openTab(page);
  await page.waitForSelector('.expense:has-text("✓ Billed on +20% · $132.00")');
  await page.click('.expense');
  // The markup of 20 % is kept from the first save, so 50 becomes a line of 60.00.
  await page.fill('#e-amount', '50');
  await page.fill('#e-note', 'Sleepers');
  await press(page, '#m-exp', 'Save Expense');
  // The match compares the length of the list too: a second line beside the old one of 132.00
  // would fail it. The note has become the line's description.
  await expect
    .poll(async () => (await stored<Job>(app, 'jobs', email))[0]?.lineItems)
    .toMatchObject([{ desc: 'Sleepers', qty: '1', price: '60.00' }]);
  await press(page, '#s-exp', 'Summary');
  // The margin is what the customer pays less what was spent: 60 − 50 = 10.
  await page.waitForSelector('#exp-summary div:has-text("— margin recovered") dd:text("$10.00")');

  // Taken off the job, nobody is charged for it any more.
  await saveElsewhere(app, page, 'jobs', email, [{ ...JOB, lineItems: [] }]);
  await press(page, '#s-exp', 'Expenses');
  await page.waitForSelector('.expense:not(:has-text("Billed on"))');

  // Dated ahead it stays in sight, and counts from its day on.
  const tomorrow = addDays(today, 1);
  await page.click('.expense');
  await page.fill('#e-date', tomorrow);
  await press(page, '#m-exp', 'Save Expense');
  // Where today is 30 June, tomorrow lies in the next financial year, so the tab is opened for the
  // expense's own day.
  await openTab(page, tomorrow);
  await page.waitForSelector('.expense:has-text("Sleepers")');
  // The expense is listed but not yet counted, so the total at the head of the figures is still
  // $0.
  expect(await page.innerText('#exp-figures')).toMatch(/^Expenses\s+\$0\s/);

  // The save has put its line back, and nobody has been sent that.
  const charged = async () => (await stored<Job>(app, 'jobs', email))[0]?.lineItems?.length;
  await expect.poll(charged).toBe(1);
  await page.click('.expense');
  // With the box unticked, the save takes the line off the job again, as no invoice holds it yet.
  await page.uncheck('#e-bill');
  await press(page, '#m-exp', 'Save Expense');
  await expect.poll(charged).toBe(0);
});

test('an unsent invoice follows its expense, and keeps the money on it when that moves', async () => {
  const email = 'hal@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  // Bob's job exists only so that the expense has somewhere to move to later.
  await saveElsewhere(app, page, 'jobs', email, [JOB, { ...JOB, id: 'j2', customerName: 'Bob' }]);
  await page.click('.tl-name:has-text("Jo")');
  await press(page, '#jd-foot', '+ Expense');
  await page.fill('#e-amount', '200');
  await press(page, '#m-exp', 'Save Expense');
  await page.click('.tl-name:has-text("Jo")');
  await press(page, '#jd-foot', 'Invoice');
  await press(page, '#m-autoinv', 'Finish & send ➤');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Record payment');
  // Half of the 200 is paid, which leaves the balance of 100 and puts money on an invoice that is
  // still a draft.
  await page.fill('#rp-amount', '100');
  await press(page, '#m-recpay', 'Record ➤');
  await expectMessage(page, 'Payment recorded — balance $100.00');

  await openTab(page);
  await page.click('.expense');
  // Changing the amount alone must carry through to the invoice that was already made: its line
  // goes from 200 to 220.
  await page.fill('#e-amount', '220');
  await press(page, '#m-exp', 'Save Expense');
  await expectMessage(page, 'added to the Jo job, which is already invoiced');
  await page.click('.expense');
  await page.fill('#e-amount', '250');
  await page.click('#e-bill-btn');
  await page.click('#m-recpick .record:has-text("Bob")');
  await press(page, '#m-exp', 'Save Expense');
  await expectMessage(page, 'added to the Bob job. Jo is still charged $220.00');
  await fetchNews(page);
  // The move to Bob took the expense to 250, yet Jo's invoice keeps its line of 220 and the 100
  // paid on it. The match also demands that there is one document in all, so the move has made no
  // second invoice.
  await expect
    .poll(() => stored<Doc>(app, 'docs', email))
    .toMatchObject([{ status: 'draft', amountPaid: 100, items: [{ price: 220 }] }]);
});

test('two people settle what the crew has paid, and its customer pays what it says by then', async () => {
  const email = 'dan@example.com';
  const [office, ute] = await Promise.all([app.openDevice(), app.openDevice()]);
  await signUp(office.page, email);
  await logIn(ute.page, email);
  await storeRecords(app, 'jobs', email, [JOB]);
  const billedTo = { kind: 'job', id: JOB.id, markupPct: 0 } as const;
  const paid = { date: today, amount: '200.00', note: 'Timber', _crewBy: 'mia', _crewNew: true };
  await storeRecords<Expense>(app, 'exp', email, [{ id: 'e1', ...paid, billedTo, _u: 1 }]);
  // Both devices open the form before either saves, so each starts from an amount of 200 and a
  // markup of 0.
  for (const { page } of [office, ute]) {
    await fetchNews(page);
    await page.click('.crew-expense');
  }
  await ute.context.setOffline(true);
  // Offline, this device changes only the markup, while the office changes only the amount.
  // Neither save may put back the old value of the field that the other one changed.
  await ute.page.fill('#e-markup', '20');
  await press(ute.page, '#m-exp', 'Save Expense');
  await office.page.fill('#e-amount', '120');
  await press(office.page, '#m-exp', 'Save Expense');
  await ute.context.setOffline(false);
  const charged = async () => {
    // Fetching again on each attempt lets the device that was offline catch up, however many
    // rounds that takes.
    await fetchNews(ute.page);
    return (await stored<Job>(app, 'jobs', email))[0]?.lineItems?.map(({ price }) => price);
  };
  // Both changes count: 120 plus 20 % is 144.00. A price of 240.00 would mean that the office's
  // amount was lost, and 120.00 that the markup was. The single entry shows that the customer is
  // charged once.
  await expect.poll(charged).toEqual(['144.00']);
});

test('a recurring expense has one entry a period, moved or deleted', async () => {
  const email = 'bob@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await openTab(page);
  await press(page, '#s-exp', '+ Expense');
  // What the browser makes of a year that is typed with two digits.
  await page.fill('#e-date', addDays(today, -40).replace(/^20/, '00'));
  await page.fill('#e-amount', '89');
  await page.check('#e-recur');
  await press(page, '#m-exp', 'Save Expense');
  // A repeat a month apart fits into 40 days once, since two months take at least 59, hence two
  // entries. A year taken literally would start the series some two thousand years back and make
  // thousands.
  await expectMessage(page, 'Recurring set up (2 entries to date)');

  const entries = async () => {
    const all = await stored<Expense>(app, 'exp', email);
    // Dates written as year, month and day sort as text in the order of time, so the last one is
    // the latest entry.
    return all.map(({ date = '' }) => date).sort();
  };
  await expect.poll(entries).toHaveLength(2);
  const [first, latest = ''] = await entries();
  const moved = addDays(latest, -1);
  // The two entries may lie on either side of 1 July, so the tab is opened for the year of the one
  // to be moved.
  await openTab(page, latest);
  await page.click('.expense >> nth=0');
  await page.fill('#e-date', moved);
  await press(page, '#m-exp', 'Save Expense');
  // The moved entry still stands for its period: a series that looked for the exact date would add
  // a third entry on the old day.
  await expect.poll(entries).toEqual([first, moved]);

  await openTab(page, moved);
  await page.click('.expense >> nth=0');
  await press(page, '#m-exp', 'Delete');
  await page.click('#recur-del-sheet >> text=Delete this one');
  await expectMessage(page, 'Entry deleted');
  // A reload takes the app through its start again, where a series might fill in the entry that it
  // lacks. The deleted one has to stay away.
  await page.reload();
  await fetchNews(page);
  await openTab(page);
  await expect.poll(entries).toEqual([first]);
});

test('a window that stays open goes on to the new financial year', async () => {
  const { page } = await app.openDevice();
  await page.clock.install({ time: new Date('2027-06-30T12:00:00') });
  // The page was loaded under the true time; loading it again starts its scripts under the
  // installed clock.
  await page.reload();
  await signUp(page, 'gus@example.com');
  // Leaves the tab and comes back, so that the year is read as the tab shows it when opened anew.
  const shownYear = async () => {
    await page.click('.nb[data-s="week"]');
    await page.click('.nb[data-s="exp"]');
    return page.inputValue('#exp-fy');
  };
  expect(await shownYear()).toBe('2026');
  // This changes what the clock says without firing any timers, so the tab has to notice the new
  // year by itself on opening.
  await page.clock.setSystemTime(new Date('2027-07-01T07:00:00'));
  expect(await shownYear()).toBe('2027');
  await press(page, '#s-exp', '+ Expense');
  await page.fill('#e-date', '2027-06-30');
  await page.fill('#e-amount', '20');
  await press(page, '#m-exp', 'Save Expense');
  // A year chosen by hand outlasts leaving the tab, unlike the one shown by itself, which moved on
  // from 2026 to 2027.
  await page.selectOption('#exp-fy', '2026');
  expect(await shownYear()).toBe('2026');
});

test('a receipt is read, kept through a lost connection, and says why when it can’t be', async () => {
  const email = 'cleo@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  await page.click('#quick-add-btn');
  await page.click('#qa-scanreceipt');
  const expectAnswer = async (answer: string) => {
    await page.click('#scan-read');
    await page.waitForSelector(`#scan-result:has-text("${answer}")`);
  };
  await pickReceipt(page, 'not-a-receipt');
  await expectAnswer("That doesn't look like a receipt.");
  await pickReceipt(page, 'unreadable');
  await expectAnswer('Scan failed: Could not read this receipt');
  await pickReceipt(page, 'hardware');
  const { aiMonthlyTokens } = app.backend.settings;
  // The allowance is set on the backend that all tests of this file share, so the former value is
  // put back as soon as the answer has been seen.
  app.backend.settings.aiMonthlyTokens = 0;
  await expectAnswer('This month’s AI allowance is used up.');
  app.backend.settings.aiMonthlyTokens = aiMonthlyTokens;
  await context.setOffline(true);
  await expectAnswer('Please try again when online');
  // The picked file goes along into the form even though nothing could be read or sent, and waits
  // there for its upload.
  await press(page, '#m-photoscan', 'Add it by hand');
  await page.waitForSelector('#e-receipt:has-text("view (uploading…)")');
  await press(page, '#m-exp', 'Back');
  await context.setOffline(false);
  await page.click('#quick-add-btn');
  await page.click('#qa-scanreceipt');
  await pickReceipt(page, 'hardware');

  // Only the upload of the picture fails from here on; the reading still goes through and fills in
  // 86.35.
  await context.route(/image\/upload/, (route) => route.abort());
  await page.click('#scan-read');
  await page.waitForSelector('#e-receipt:has-text("view (uploading…)")');
  expect(await page.inputValue('#e-amount')).toBe('86.35');
  // The screen that it was scanned on has closed beneath the form.
  await page.check('#e-bill');
  await page.click('#e-bill-btn');
  await press(page, '#m-recpick', 'Back');
  await page.uncheck('#e-bill');
  await press(page, '#m-exp', 'Save Expense');
  await openTab(page);
  await page.waitForSelector('.expense >> text=Receipt uploading…');

  // It arrives while somebody corrects the expense.
  await page.click('.expense');
  await page.fill('#e-amount', '86.30');
  await context.unroute(/image\/upload/);
  await fetchNews(page);
  // The exact text matters: "view (uploading…)" would satisfy a looser match before the receipt
  // has arrived.
  await page.waitForSelector('#e-receipt button:text-is("view")');
  await press(page, '#m-exp', 'Save Expense');
  // The save has to keep both the amount typed into the open form and the address that arrived
  // meanwhile. The single record also shows that the form left with Back earlier has stored no
  // expense.
  await expect
    .poll(() => stored<Expense>(app, 'exp', email))
    .toMatchObject([{ amount: '86.30', receiptUrl: expect.stringContaining('/receipts/') }]);
  await press(page, '#s-exp', 'Receipts');
  // The GST credit is an eleventh of the amount: 86.30 / 11 = 7.845…, shown as 7.85.
  await page.waitForSelector(
    '#m-receipts:has-text("1 receipt · $86.30 spent · $7.85 GST credits")',
  );
});

test('a restricted supervisor neither sees nor adds what the business spends', async () => {
  const [owner, { page }] = await Promise.all([app.openDevice(), app.openDevice()]);
  await signUp(owner.page, 'di@example.com');
  await storeRecords(app, 'jobs', 'di@example.com', [JOB]);
  const billedTo = { kind: 'job', id: 'j1', at: today } as const;
  const timber: Expense = { id: 'e1', date: today, amount: '110.00', category: 'Other', billedTo };
  await storeRecords(app, 'exp', 'di@example.com', [timber]);
  // This sign-up only makes the account. It logs out again so that the next login finds the
  // membership written to the database in between.
  await signUp(page, 'ed@example.com');
  await page.click('#tb-settings');
  await press(page, '#m-settings', 'Log Out');
  await press(page, 'dialog', 'Log out');
  await app.backend.database.query(
    `insert into business_members (owner_uid, member_uid, role, status)
     select owner.id, member.id, 'supervisor', 'live' from auth.users owner, auth.users member
     where owner.email = 'di@example.com' and member.email = 'ed@example.com'`,
  );
  await logIn(page, 'ed@example.com');
  await page.click('.tl-name:has-text("Jo")');
  await press(page, '#jd-foot', 'Diary');
  expect(await page.isVisible('#jd-foot >> text=+ Expense')).toBe(false);
  // `isVisible` answers at once without waiting. The row about the job is awaited first, so that
  // the diary has been drawn by the time an expense is looked for in vain.
  await page.waitForSelector('.diary-row:has-text("Job scheduled")');
  expect(await page.isVisible('.diary-row:has-text("Expense")')).toBe(false);
});

test('an expense with an odd field keeps no other off the tab', async () => {
  const email = 'flo@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const right = { date: today, amount: '110.00', category: 'Fuel', gst: '10', note: 'Petrol' };
  // None of these is text, which is what the fields normally hold: a number, nothing, an object
  // and a list.
  const odd = [7, null, { street: 'Bay St' }, ['Bay St']];
  const expenses = [
    'amount',
    'category',
    'gst',
    'note',
    'receiptUrl',
    'billedTo',
    'seriesId',
  ].flatMap((field) =>
    odd.map((value, at) => ({ ...right, id: `${field}_${at}`, [field]: value })),
  );
  // These four have no usable date, so they belong to no financial year and are left out of the
  // count below.
  const dateless = odd.map((date, at) => ({ ...right, id: `date_${at}`, date }));
  await storeRecords(app, 'exp', email, [...expenses, ...dateless]);
  await fetchNews(page);
  await openTab(page);
  // Seven fields with four odd values each make 28 expenses, and all of them must be listed,
  // whichever field is odd.
  await page.waitForSelector(`#exp-count:has-text("${expenses.length} expenses")`);
  expect(await page.locator('#exp-list .card').count()).toBe(expenses.length);
  // The summary and the receipts read the same records in ways of their own, so each is opened as
  // well.
  await press(page, '#s-exp', 'Summary');
  await page.waitForSelector('#exp-summary:has-text("Vehicle (")');
  await press(page, '#s-exp', 'Expenses');
  await press(page, '#s-exp', 'Receipts');
  await page.waitForSelector('.receipt');
});
