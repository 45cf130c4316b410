/*
 * Drives the running app in a browser through one whole sale, from sign-up and quote to approval,
 * scheduling, invoice, card payment and the sums in the books. The single test goes strictly in
 * order, as later steps work on records and mails that earlier ones produce. The business works on
 * its own device page, while the customer acts on fresh pages opened from links in the mail. The
 * helpers bridge the two sides by reading mail and stored records from the shared `app`, which has
 * to be started first.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openBusinessAccount } from '../backend/documents/card-accounts';
import { submitCardDetails } from '../backend/outside/card-service';
import { addDays, localDayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import { periodGst, periodSales } from '#data/accounting';
import { BIZ } from '#data/business';
import {
  expectMessage,
  loseSignalForAMoment,
  newestMail,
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

// If the start fails, `app` is still undefined here; the optional call then keeps a second error
// from covering the first.
afterAll(() => app?.close());

const EMAIL = 'ann@example.com';

/** Opens the link in the newest mail, as its reader would. */
async function followLink(page: Page, kind: 'approve' | 'pay'): Promise<Page> {
  // Only the newest mail is looked at, so call this after the app has confirmed the sending and
  // before another mail goes out.
  const { html } = (await newestMail(app))!;
  // The kind is part of the pattern, so a mail with the wrong sort of link gives no match, and
  // taking the result apart throws at this point.
  const [, link = ''] = new RegExp(`href="([^"]*/${kind}\\?token=\\w+)"`).exec(html)!;
  // A page opened from the browser itself gets its own context, so the customer shares neither
  // cookies nor storage with the business that is signed in.
  const customer = await page.context().browser()!.newPage();
  await customer.goto(link);
  return customer;
}

/** The app asks for news as soon as the network is back, and not only every half minute. */

/** The business set up its card payments earlier. */
async function takeCards(): Promise<void> {
  const { query } = app.backend.database;
  const [account] = await query<{ owner: string }>(
    'select id as owner from auth.users where email = $1',
    [EMAIL],
  );
  // The account comes first because its id is needed twice: for handing in the card details and
  // for the 'money' settings record that ties the account to the business.
  const stripeAccountId = await openBusinessAccount(query, account!.owner, EMAIL);
  await submitCardDetails(query, stripeAccountId, true);
  await storeRecords(app, 'settings', EMAIL, [{ id: 'money', stripeAccountId }]);
}

/** The one record that is paid, as soon as the backend has it. */
async function paid<T extends Doc | Job>(type: 'docs' | 'jobs'): Promise<T> {
  const find = async () => (await stored<T>(app, type)).filter(({ status }) => status === 'paid');
  // Exactly one paid record ends the wait. The poll hands back no value, so the list is read once
  // more for the answer.
  await expect.poll(find).toHaveLength(1);
  return (await find())[0]!;
}

/** The first and the last day of this quarter, or of the one before. */
function quarter(offset: 0 | -1): [string, string] {
  const now = new Date();
  // Counts from 0 for January. In February the quarter before gives (0 - 1) * 3 = -3, which Date
  // turns into October of the previous year, so the year needs no correction.
  const month = (Math.floor(now.getMonth() / 3) + offset) * 3;
  const year = now.getFullYear();
  // Day 0 of a month is the last day of the month before it: for April to June, month is 3, and
  // day 0 of month 6 is 30 June.
  return [localDayStr(new Date(year, month, 1)), localDayStr(new Date(year, month + 3, 0))];
}

test('from a first quote to the money in the books', async () => {
  const { page } = await app.openDevice();
  await signUp(page, EMAIL);
  await saveElsewhere(app, page, 'settings', EMAIL, [{ id: 'tax', gstRegistered: true }]);
  await takeCards();

  await page.click('[data-s="docs"]');
  await press(page, '#s-docs', '+ New');
  await page.fill('#d-cname', 'Shane O’Brien');
  await page.check('#d-saveclient');
  await page.fill('#d-cemail', "o'brien@example.com");
  await page.fill('#d-addr', '12 Smith St, Bondi');
  // 20 × 12.50 and 2 × 125 make 250 each, so with the 500 the lines come to 1,000. GST of 10%
  // brings that to the $1,100.00 on the approval button; the $550.00 expected in the mail is half
  // of it.
  const lines = [
    ['Repoint the ridge', '1', '500'],
    ['Ridge caps', '20', '12.50'],
    ['Labour', '2', '125'],
  ] as const;
  for (const [index, [description, quantity, price]] of lines.entries()) {
    // The form already offers a first line, so only the later ones have to be added.
    if (index > 0) await press(page, '#m-doc', '+ Add Line');
    await page.fill(`#d-line-desc-${index}`, description);
    // The groups are labelled from 1, while the ids of the other fields count from 0.
    await page
      .getByRole('group', { name: `Line ${index + 1}` })
      .getByLabel('Qty')
      .fill(quantity);
    await page.fill(`#d-line-price-${index}`, price);
  }
  await page.selectOption('#d-gst', '10');
  await page.check('#d-deposit-req');
  await press(page, '#m-doc', 'Save & Send Quote');
  // Nobody could tell whom it comes from.
  await page.getByText('Your customer sees no business name, ABN or bank details here.').waitFor();
  await press(page, '#m-pdfprev', 'Email Quote');
  await press(page, 'dialog', 'Send');
  await expectMessage(page, "Email sent to o'brien@example.com ✓");
  expect(await newestMail(app)).toMatchObject({
    to: "o'brien@example.com",
    subject: 'Quote QT-001 — 12 Smith St, Bondi',
    html: expect.stringContaining('$550.00'),
    attachments: [{ fileName: 'QT-001.pdf' }],
  });

  const reader = await followLink(page, 'approve');
  await reader.click('text=Approve This Quote · $1,100.00');
  await reader.waitForSelector('text=Quote approved');
  // The approval was given on the customer's page, so this device has to hear of it from the
  // backend.
  await loseSignalForAMoment(page);
  await expectMessage(page, 'Quote QT-001 approved by customer! ✅');
  await page.waitForSelector('#s-docs .card:has-text("QT-001") >> text=Approved');

  await page.click('[data-s="week"]');
  await press(page, '#s-week', 'Schedule');
  // Going back from the choice of a slot leads to the job form, which is then saved as it stands.
  await press(page, '#m-slotpick', 'Back');
  await press(page, '#m-job', 'Save Job');
  await expectMessage(page, 'Job scheduled from quote ✓');
  await press(page, '#tl-today + .tlr', 'Done');

  // The invoice is dated back to the quarter before: the money comes in this one.
  const issued = addDays(quarter(0)[0], -1);
  // Finishing the job brings up this prompt. Editing first leads to the invoice form, where the
  // date can still be changed before anything is sent.
  await press(page, '#m-autoinv', 'Edit First');
  await page.fill('#d-date', issued);
  await press(page, '#m-doc', 'Save & Send Invoice');
  await press(page, '#m-pdfprev', 'Email Invoice');
  await press(page, 'dialog', 'Send');
  await expectMessage(page, "Email sent to o'brien@example.com ✓");

  // The invoice is now the newest mail. No deposit was paid along the way, so the whole $1,100.00
  // is still due.
  const payer = await followLink(page, 'pay');
  await payer.click('button:has-text("Pay $1,100.00")');
  await payer.waitForSelector('text=Nothing left to pay');
  await loseSignalForAMoment(page);
  await expectMessage(page, 'Invoice INV-001 paid ✓');
  await page.click('[data-s="docs"]');
  await press(page, '#s-docs', '✓ Finalised');
  await page.waitForSelector('#s-docs .card:has-text("INV-001") >> text=Paid');
  await paid<Job>('jobs');

  const invoice = await paid<Doc>('docs');
  // On a cash basis the sale counts on the day of the payment, on accruals on the day of the
  // invoice, so the same 1,100 moves from one quarter to the other.
  for (const [method, now, before] of [
    ['cash', 1100, 0],
    ['accruals', 0, 1100],
  ] as const) {
    // The sums take no method as an argument. They follow this shared setting, which has to be set
    // before they are called.
    BIZ.accountingMethod = method;
    expect([periodSales(invoice, ...quarter(0)), periodSales(invoice, ...quarter(-1))]).toEqual([
      now,
      before,
    ]);
    // A price with 10% GST included holds one eleventh of it as tax: 1,100 / 11 = 100. The
    // comparison is approximate because of floating-point division.
    expect(periodGst(invoice, ...quarter(0))).toBeCloseTo(now / 11);
  }
});
