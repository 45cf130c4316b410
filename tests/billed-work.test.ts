/*
 * Drives the running app in a browser to check what is billed for a job, and when the question for
 * its invoice goes away. One app serves the whole run, and each test signs up a business under an
 * email of its own: the records stay apart, while the mailbox is shared. openBusiness writes the
 * starting records to the backend and lets the page pull them. The tests then press their way
 * through the screens and compare what is shown, stored and mailed. expect.poll bridges the time
 * until a save made on the page has reached the backend.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { KeptMail } from '../backend/mail/mailbox';
import { todayStr } from '#core/days';
import { changedVersion } from '#core/record-versions';
import type { Doc, Job } from '#core/types';
import {
  expectMessage,
  fetchNews,
  newestMail,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

/**
 * Set once before the first test and shared by them all, so a test must not count on an empty
 * mailbox.
 */
let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

// If startApp fails, app is still undefined here; the question mark keeps a second error from
// covering the first.
afterAll(() => app?.close());

/**
 * Dated today and confirmed, so that its row with the Done button is there as soon as the week
 * opens. The notes hold words meant for the owner alone: the first test looks for 4471 in the mail
 * to the customer. Tests that need another price spread this record and replace it.
 */
const deck: Job = {
  id: 'deck',
  date: todayStr(),
  time: '09:00',
  status: 'confirmed',
  type: 'Deck',
  price: 1300,
  customerName: 'Anna',
  custEmail: 'anna@example.com',
  notes: 'alarm 4471, slow payer',
};
/**
 * One step at 80 with 10% GST comes to $88.00, the figure that the tests look for. The quote is
 * tied to the deck job by jobId; tests that need a quote without a job set that to null.
 */
const step: Doc = {
  id: 'step',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  jobId: 'deck',
  customerName: 'Anna',
  custEmail: 'anna@example.com',
  gst: '10',
  bundle: true,
  scope: 'One more step',
  items: [{ id: 's', desc: 'Step', qty: '1', price: '80' }],
};

/**
 * The records go straight to the backend, past the page, so fetchNews has to come last: before it
 * the page knows nothing of them. Signing up comes first because the records are stored under that
 * account's email.
 */
async function openBusiness(email: string, jobs: Job[], docs: Doc[]): Promise<Page> {
  const { page } = await app.openDevice();
  await signUp(page, email);
  // Nobody else bills the GST of a quote.
  const gstRegistered = docs.length > 0;
  // With no documents the business isn't registered, and a price of 250 is billed as $250.00. With
  // the quote above it is, and 10% comes on top.
  await storeRecords(app, 'settings', email, [{ id: 'tax', gstRegistered }]);
  await storeRecords(app, 'jobs', email, jobs);
  await storeRecords(app, 'docs', email, docs);
  await fetchNews(page);
  return page;
}

/** Agrees to send without photos, and reads what the customer gets. */
async function sendAnyway(page: Page, number: string): Promise<KeptMail> {
  // Has to be read before the press: read afterwards, it could already be the new mail, and the
  // poll below would wait for a still newer one. An empty mailbox counts as 0.
  const last = (await newestMail(app))?.id ?? 0;
  await press(page, 'dialog', 'Send');
  // The invoices of the other tests have the same numbers.
  await expect.poll(async () => (await newestMail(app))?.id ?? 0).toBeGreaterThan(last);
  // The poll has just seen an id above zero, so there is a mail to read. The subject is then
  // checked for the number, which shows that the right document went out.
  const mail = (await newestMail(app))!;
  expect(mail.subject).toMatch(number);
  return mail;
}

/**
 * The part of the week screen that asks for invoices. Waiting for it to be hidden also succeeds
 * when it isn't in the page at all.
 */
const NEEDS_INVOICE = '#needs-invoicing-section';

test('a job’s price, extra quote and late expense are each billed, whatever is left half-way', async () => {
  const email = 'ann@example.com';
  const page = await openBusiness(email, [deck], [step]);
  // Both helpers read the backend anew at each call, so that they can be polled and show later
  // changes. Invoices are sorted by number, which makes INV-001 the first whatever order they are
  // stored in.
  const job = async () => (await stored<Job>(app, 'jobs', email))[0];
  const invoices = async () =>
    (await stored<Doc>(app, 'docs', email))
      .filter(({ type }) => type === 'invoice')
      .toSorted((a, b) => a.number.localeCompare(b.number));

  // The row keeps the two sums apart: the quote with its GST, and the job's own price as it was
  // typed, without any.
  await page.waitForSelector('.tlr:has-text("$88.00 + $1,300.00 price")');
  await press(page, '.tlr', 'Done');
  // Nobody but the owner knows whether the quote covers the price.
  await page.waitForSelector('#ai-preview .total:has-text("$88.00")');
  // The price stays off the total until the owner answers, so the preview above holds the quote
  // alone.
  await page.waitForSelector('#ai-unclear:has-text("$1,300.00")');
  await press(page, '#ai-unclear', 'Add it');
  // The price joins the quote before tax: 80 + 1300 = 1380, and 10% on top makes 1518. Added after
  // tax it would have been 1388.
  await page.waitForSelector('#ai-preview .total:has-text("$1,518.00")');
  // Going to the editor and back leaves a draft behind that nobody has sent, which is the half-way
  // state the next steps start from.
  await press(page, '#m-autoinv', 'Edit First');
  await press(page, '#m-doc', 'Back');

  // What was made and never went out is asked for, and opened where it was left.
  await page.waitForSelector(`${NEEDS_INVOICE}:has-text("INV-001 not sent")`);
  await press(page, NEEDS_INVOICE, 'Invoice');
  await press(page, '#m-docd', 'Email Invoice');
  const { html } = await sendAnyway(page, 'INV-001');
  expect(html).toContain('$1,518.00');
  expect(html).toContain('One more step');
  expect(html).toContain('Deck');
  // The job's notes must not travel with its type and price onto the customer's paper.
  expect(html).not.toContain('4471');
  await press(page, '#m-docd', 'Back');
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
  // The screen can be ahead of the backend here, so the stored status is polled.
  await expect.poll(job).toMatchObject({ status: 'invoiced' });

  await page.click('[data-s="jobs"]');
  await page.click('#jobs-list .card-title');
  // The job is already invoiced at this point. An expense that comes now can't join INV-001, which
  // has been sent, and must bring the question back.
  await press(page, '#jd-foot', '+ Expense');
  await page.fill('#e-amount', '45');
  await page.fill('#e-note', 'Timber');
  await press(page, '#m-exp', 'Save Expense');
  await expectMessage(page, 'added to the Anna job, and needs an invoice of its own');
  await page.click('[data-s="week"]');
  await press(page, NEEDS_INVOICE, 'Invoice');
  // Only the timber is left to bill: 45 plus 10% is 49.50. The deck and the step are on the first
  // invoice and must not be billed twice.
  await page.waitForSelector('#ai-preview:has-text("Timber") .total:has-text("$49.50")');
  await press(page, '#m-autoinv', 'Send Invoice ➤');
  expect((await sendAnyway(page, 'INV-002')).html).not.toContain('Deck');

  // The repairs after the next pulls leave both as they went out.
  const [first, second] = await invoices();
  // The quote's scope and its bundling belong to the first invoice; the second carries neither,
  // though it is for the same job.
  expect(second).toMatchObject({ items: [{ desc: 'Timber' }], bundle: false, scope: '' });
  await page.reload();
  // A quote without a job gives the pull something new to bring in, while it has no bearing on the
  // two invoices compared below.
  await storeRecords(app, 'docs', email, [{ ...step, id: 'other', jobId: null, number: 'QT-009' }]);
  await fetchNews(page);
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
  // Compared with the copies read before the reload, so a line that was added, dropped or reworded
  // on either invoice would show.
  expect(await invoices()).toMatchObject([
    { items: first!.items, scope: first!.scope },
    { items: second!.items, scope: '' },
  ]);
});

test('the offered invoice follows its job, and a yes holds only for the price that was seen', async () => {
  const email = 'rise@example.com';
  const page = await openBusiness(email, [{ ...deck, price: 250 }], []);
  // Changes the job in the backend as another device would. It first waits until the page's own
  // "done" has arrived: a version built on the job before that would carry the old status along.
  const correct = async (change: Partial<Job>) => {
    await expect.poll(() => stored<Job>(app, 'jobs', email)).toMatchObject([{ status: 'done' }]);
    const [job] = await stored<Job>(app, 'jobs', email);
    const corrected = changedVersion(job, { ...job!, ...change }, Date.now())!;
    await storeRecords(app, 'jobs', email, [corrected]);
    await fetchNews(page);
  };
  await press(page, '.tlr', 'Done');
  await page.waitForSelector('#ai-preview .total:has-text("$250.00")');
  // The preview is open while the price changes, and has to redraw itself without a press.
  await correct({ price: 400 });
  await page.waitForSelector('#ai-preview .total:has-text("$400.00")');

  await press(page, '#m-autoinv', 'Send Invoice ➤');
  await page.waitForSelector('dialog:has-text("$400.00")');
  // The dialog still names $400.00 when the price moves to 450, so the yes that follows was given
  // for a sum that no longer holds.
  await correct({ price: 450 });
  await press(page, 'dialog', 'Send');
  await expectMessage(page, 'has just been changed');
  await page.waitForSelector('#ai-preview .total:has-text("$450.00")');
  // The refused send must leave nothing behind, not even a draft. That is also why the invoice
  // sent further down is still INV-001.
  expect(await stored(app, 'docs', email)).toEqual([]);

  await press(page, '#m-autoinv', 'Send Invoice ➤');
  await correct({ address: '2 Bay St' });
  // Waiting for the new address proves that the change has reached the page before the yes is
  // given. Without this the mail could go out first, and the test would pass without testing
  // anything.
  await page.waitForSelector('#ai-subtitle:has-text("2 Bay St")');
  // The address has changed but the price is still the 450 that the dialog asked about, so this
  // time the yes holds.
  const { html } = await sendAnyway(page, 'INV-001');
  expect(html).toContain('$450.00');

  await expect.poll(() => stored<Job>(app, 'jobs', email)).toMatchObject([{ status: 'invoiced' }]);
});

test('a price that rises after its invoice is asked about, on the draft or on a new one', async () => {
  const email = 'dear@example.com';
  const page = await openBusiness(email, [{ ...deck, price: 500 }], []);
  // Sets a new price and takes the job through Done again. The status has to go back to confirmed
  // first, as the job was finished before and its row needs a Done button once more.
  const finishAt = async (price: string) => {
    await page.click('.nb[data-s="jobs"]');
    await page.click('#jobs-list .card-title');
    await press(page, '#jd-foot', 'Edit');
    await page.fill('#j-price', price);
    await page.selectOption('#j-status', 'confirmed');
    await press(page, '#m-job', 'Save Job');
    await page.click('.nb[data-s="week"]');
    await press(page, '.tlr', 'Done');
  };
  await press(page, '.tlr', 'Done');
  await press(page, '#m-autoinv', 'Edit First');
  await press(page, '#m-doc', 'Back');
  await finishAt('650');
  // The rise is measured against the draft: 650 − 500 = 150.
  await page.waitForSelector('#ai-unclear:has-text("Price went up by $150.00 since INV-001")');
  await press(page, '#ai-unclear', 'Add it');
  // INV-001 hasn't gone out, so the 150 goes onto it, and it comes to 650, instead of a second
  // invoice being made.
  await expectMessage(page, 'INV-001 isn’t sent yet');
  await press(page, NEEDS_INVOICE, 'Invoice');
  await page.waitForSelector('#docd-body:has-text("$650.00")');
  await press(page, '#m-docd', 'Email Invoice');
  await press(page, 'dialog', 'Send');
  await expect.poll(() => stored<Doc>(app, 'docs', email)).toMatchObject([{ status: 'sent' }]);
  await press(page, '#m-docd', 'Back');

  await finishAt('700');
  // The 50 between 650 and 700 is waived, which settles the job at 700 without a new document.
  await press(page, '#ai-unclear', 'Leave it');
  await expectMessage(page, 'Nothing left to bill');
  await expect.poll(() => stored<Job>(app, 'jobs', email)).toMatchObject([{ status: 'invoiced' }]);
  await finishAt('780');
  await press(page, '#ai-unclear', 'Add it');
  // Counts from the 700 that was settled, not from the 650 that was billed: 780 − 700 = 80. A
  // result of 130 would ask again for the 50 that was let go. INV-001 is sent by now, so the sum
  // needs a number of its own.
  await page.waitForSelector('#ai-preview:has-text("INV-002") .total:has-text("$80.00")');
});

test('ongoing work stays booked after its first claim, and its rest is asked for', async () => {
  const email = 'claim@example.com';
  // Ongoing although its last day is today: the flag alone must keep the job booked, whatever the
  // date says.
  const ongoing = { ...deck, price: 10_000, ongoing: true, dateTo: todayStr() };
  const page = await openBusiness(email, [ongoing], []);
  await page.click('.tl-name:has-text("Anna")');
  await press(page, '#jd-foot', 'Invoice');
  await press(page, '#m-autoinv', 'Edit First');
  // Cuts the line from the full 10000 down to a first claim of 3000.
  await page.fill('#d-line-price-0', '3000');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Email Invoice');
  await sendAnyway(page, 'INV-001');
  await press(page, '#m-docd', 'Back');
  // Sending an invoice would otherwise make the job invoiced, as the other tests show; here it has
  // to stay confirmed.
  await page.waitForSelector('.tlr:has-text("Confirmed")');

  // With its last day known it isn't ongoing any more.
  await page.click('.tl-name:has-text("Anna")');
  await press(page, '#jd-foot', 'Edit');
  await page.uncheck('#j-ongoing');
  await press(page, '#m-job', 'Save Job');
  await press(page, '.tlr', 'Done');
  await page.waitForSelector('#ai-unclear:has-text("INV-001 bills $3,000.00 of $10,000.00")');
  await press(page, '#ai-unclear', 'Add the rest');
  // The rest is the price less the first claim: 10000 − 3000 = 7000.
  await page.waitForSelector('#ai-preview:has-text("INV-002") .total:has-text("$7,000.00")');
});

test('a paid deposit leaves the work to be done, and its rest is asked for then', async () => {
  const email = 'part@example.com';
  const page = await openBusiness(email, [{ ...deck, price: 4000 }], []);
  const job = async () => (await stored<Job>(app, 'jobs', email))[0];
  await page.click('.tl-name:has-text("Anna")');
  // Invoiced from the job's own screen, before any work is done. The status still turns to
  // invoiced, and the payment below has to undo that.
  await press(page, '#jd-foot', 'Invoice');
  await press(page, '#m-autoinv', 'Send Invoice ➤');
  await sendAnyway(page, 'INV-001');
  await expect.poll(job).toMatchObject({ status: 'invoiced' });

  // The customer pays half of it first.
  await page.click('.nb[data-s="docs"]');
  await page.click('#s-docs .card:has-text("INV-001")');
  await press(page, '#docd-foot', 'Edit');
  await page.fill('#d-line-price-0', '2000');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#docd-foot', 'Mark Paid');
  await page.click('.nb[data-s="week"]');
  // The row must read Confirmed again after half has been paid, or there would be no work left to
  // mark as done.
  await press(page, '.tlr:has-text("Confirmed")', 'Done');
  await page.waitForSelector('#ai-unclear:has-text("INV-001 bills $2,000.00 of $4,000.00")');
  // Skipping bills nothing and settles nothing, so the question has to come back on the week
  // screen.
  await press(page, '#m-autoinv', 'Skip');
  await page.waitForSelector(`${NEEDS_INVOICE}:has-text("Anything else to bill?")`);
  await press(page, NEEDS_INVOICE, 'Invoice');
  await press(page, '#ai-unclear', 'Add the rest');
  // The invoice for the rest says that it is a balance: 4000 − 2000 = 2000.
  await page.waitForSelector('#ai-preview:has-text("Deck (balance)") .total:has-text("$2,000.00")');
  await press(page, '#m-autoinv', 'Send Invoice ➤');
  await sendAnyway(page, 'INV-002');
  await expect.poll(job).toMatchObject({ status: 'invoiced' });
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
});

test('what is left of a job ends with “That’s all” once it’s done, and not before', async () => {
  const email = 'half@example.com';
  // Already paid, and its line bills 2000, half of the 4000 that the job below costs.
  const half: Doc = {
    id: 'half',
    number: 'INV-001',
    type: 'invoice',
    status: 'paid',
    jobId: 'deck',
    customerName: 'Anna',
    items: [{ id: 'deck', desc: 'Deck', qty: '1', price: 2000 }],
    pieces: [{ id: 'deck', amount: 4000, ongoing: true }],
  };
  const page = await openBusiness(email, [{ ...deck, price: 4000 }], [half]);
  const status = async () => (await stored<Job>(app, 'jobs', email))[0]?.status;
  // The same question is expected twice, before and after the work is done; only the effect of the
  // answer differs.
  const rest = '#ai-unclear:has-text("INV-001 bills $2,000.00 of $4,000.00")';
  await page.click('.tl-name:has-text("Anna")');
  await press(page, '#jd-foot', 'Invoice');
  await press(page, rest, 'That’s all');
  await expectMessage(page, 'Nothing to bill yet');
  // Before the work is done, the answer must not close the job.
  expect(await status()).toBe('confirmed');

  await press(page, '.tlr:has-text("Confirmed")', 'Done');
  await press(page, rest, 'That’s all');
  await expectMessage(page, 'Nothing left to bill');
  // Ends as paid, not invoiced: the one invoice of the job has its money already.
  await expect.poll(status).toBe('paid');
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
});

test('a quote that was invoiced for less needs no day once somebody says that’s all', async () => {
  const items = [{ id: 't', desc: 'Tap', qty: '1', price: '540' }];
  // A sent quote with no job behind it: 540 plus 10% GST is the $594.00 in the question below.
  const tap: Doc = { ...step, jobId: null, status: 'sent', bundle: false, items };
  const page = await openBusiness('tap@example.com', [], [tap]);
  await page.click('.nb[data-s="docs"]');
  await page.click('#s-docs .card:has-text("QT-001")');
  await press(page, '#docd-foot', 'Invoice');
  await press(page, '#docd-foot', 'Edit');
  // 490 plus 10% is $539.00, which leaves 55 of the quote open after the payment.
  await page.fill('#d-line-price-0', '490');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#docd-foot', 'Mark Paid');
  await page.click('.nb[data-s="week"]');
  const card = '.card:has-text("Needs Schedule")';
  const question =
    'dialog:has-text("INV-001 bills $539.00 of $594.00. Is nothing left to do or to bill of QT-001?")';
  // Cancelling must change nothing, which the second press on the same card proves. The card
  // leaves the page only after the yes.
  await press(page, card, 'That’s all');
  await press(page, question, 'Cancel');
  await press(page, card, 'That’s all');
  await press(page, question, 'That’s all');
  await page.waitForSelector(card, { state: 'detached' });
});

test('whoever works by the hour reads that a receipt is all that the invoice asks for', async () => {
  // A price of 0 stands for work whose price isn't known yet, so the timber is the one thing that
  // can be billed.
  const page = await openBusiness('hour@example.com', [{ ...deck, price: 0 }], []);
  await page.click('.tl-name:has-text("Anna")');
  await press(page, '#jd-foot', '+ Expense');
  await page.fill('#e-amount', '45');
  await page.fill('#e-note', 'Timber');
  await press(page, '#m-exp', 'Save Expense');
  await press(page, '.tlr', 'Done');
  await page.waitForSelector('#ai-preview:has-text("Timber")');
  await page.waitForSelector(
    '#ai-unclear:has-text("Only what you bought is on it: the work has no price yet.")',
  );
});

test('work without a price is asked for, and whoever makes it cheaper reads what its invoice says', async () => {
  const email = 'free@example.com';
  const page = await openBusiness(email, [{ ...deck, price: 0 }], []);
  // Leaves the job form open and unsaved, because one of its callers has a second field to fill
  // before saving.
  const edit = async (field: string, value: string) => {
    await page.click('.nb[data-s="jobs"]');
    await page.click('#jobs-list .card-title');
    await press(page, '#jd-foot', 'Edit');
    await page.fill(field, value);
  };
  await press(page, '.tlr', 'Done');
  await page.waitForSelector(`${NEEDS_INVOICE}:has-text("No price yet")`);
  // With nothing to preview, this press opens the invoice editor itself, with an empty first line
  // to fill in.
  await press(page, NEEDS_INVOICE, 'Invoice');
  await page.fill('#d-line-desc-0', 'Tap replaced');
  await page.fill('#d-line-price-0', '330');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#docd-foot', 'Email Invoice');
  await sendAnyway(page, 'INV-001');
  await press(page, '#m-docd', 'Back');

  // Filled in for the books, the price isn't billed again.
  await edit('#j-price', '330');
  await press(page, '#m-job', 'Save Job');
  // The goodwill line takes 50 off, so the job comes to 280 while the invoice that went out still
  // says 330. The app only points this out; the owner corrects the invoice by hand.
  await edit('#j-line-desc', 'Goodwill');
  await page.fill('#j-line-price', '-50');
  await press(page, '#m-job', 'Save Job');
  await expectMessage(page, 'INV-001 still comes to $330.00');
  await press(page, '#toast', 'Open');
  await press(page, '#docd-foot', 'Edit');
  await page.fill('#d-line-price-0', '280');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Back');
  await page.click('.nb[data-s="week"]');
  // Job and invoice agree at 280 again, so nothing is asked for.
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
  await expect.poll(() => stored<Job>(app, 'jobs', email)).toMatchObject([{ status: 'invoiced' }]);
});

test('a quote for extra work leaves its job booked, and is the one that goes out', async () => {
  const email = 'bob@example.com';
  const page = await openBusiness(email, [deck], [step]);
  await page.click('.tl-name:has-text("Anna")');
  // The job already has an approved quote, QT-001, so the new one becomes QT-002.
  await press(page, '#jd-foot', 'Quote');
  await page.fill('#d-line-desc-0', 'Handrail');
  await page.fill('#d-line-price-0', '200');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Back');
  await page.waitForSelector('#quote-pending-section:has-text("Deck")');
  // Making a quote must not take the job out of the bookings, although it now waits for an answer
  // as well.
  await page.waitForSelector('.tlr:has-text("Confirmed")');
  await page.click('#quote-pending-section .card');
  // Pressed on the job, which has two quotes by now: the new one has to go out, not the approved
  // one.
  await press(page, '#jd-foot', 'Send Quote');
  const mail = await sendAnyway(page, 'QT-002');
  expect(mail.html).toContain('Handrail');
});

test('each visit of a series that was agreed by quote costs what the quote says', async () => {
  const email = 'cat@example.com';
  const page = await openBusiness(email, [], [{ ...step, jobId: null }]);
  await press(page, '#s-week', 'Schedule');
  // Leaving the slot picker without choosing a time leads on to the job form, where the visit can
  // be made to repeat.
  await press(page, '#m-slotpick', 'Back');
  await page.check('#j-recur');
  await press(page, '#m-job', 'Save Job');
  for (const number of ['INV-001', 'INV-002']) {
    // Finished visits are left out, so the second round gets the next visit of the series and not
    // the one just billed.
    const row = page.locator('.tlr:has-text("$88.00"):not(.done)').first();
    await row.getByRole('button', { name: 'Done', exact: true }).click();
    await page.waitForSelector(`#ai-preview:has-text("${number}") .total:has-text("$88.00")`);
    await press(page, '#m-autoinv', 'Send Invoice ➤');
    // The quote's scope has to be on the second invoice too: the first visit must not use the
    // quote up.
    expect((await sendAnyway(page, number)).html).toContain('One more step');
  }
});

test('a job stays invoiced when its invoice goes out while somebody deletes the draft', async () => {
  const email = 'late@example.com';
  const doneAt = new Date().toISOString();
  const draft: Doc = { ...step, type: 'invoice', number: 'INV-001', status: 'draft' };
  // The piece names the deck job, which ties the invoice to the work it bills.
  const invoice = { ...draft, pieces: [{ id: 'deck' }] };
  const page = await openBusiness(email, [{ ...deck, status: 'invoiced', doneAt }], [invoice]);

  // Cut off from the backend, the page can't learn that the invoice has been sent, and still
  // offers to delete what it takes for a draft.
  await page.context().setOffline(true);
  await storeRecords(app, 'docs', email, [{ ...invoice, status: 'sent', sentAt: doneAt }]);
  await page.click('.nb[data-s="docs"]');
  await page.click('#s-docs .card:has-text("INV-001")');
  await press(page, '#docd-foot', 'Edit');
  await press(page, '#m-doc', 'Delete');
  await press(page, 'dialog', 'Delete');
  await page.click('.nb[data-s="week"]');
  // As far as this device knows the invoice is gone, so the job asks for one again. This has to be
  // seen before going online, or the wait for it to vanish would prove nothing.
  await page.waitForSelector(NEEDS_INVOICE);

  await page.context().setOffline(false);
  // Once both sides meet, the sent invoice outweighs the deletion, and the question goes away
  // without a press.
  await page.waitForSelector(NEEDS_INVOICE, { state: 'hidden' });
  await expect.poll(() => stored<Job>(app, 'jobs', email)).toMatchObject([{ status: 'invoiced' }]);
});
