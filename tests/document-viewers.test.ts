/*
 * These tests save documents as another device would and then check what the list, the document's
 * view, the visit and the preview show and do with them. The app is shared, but each test opens a
 * device and signs up with an address of its own, so it meets only its own records. What a test
 * does in the page is checked by messages and badges, and where it matters also in the stored
 * records or the newest mail.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, fmtShort, todayStr } from '#core/days';
import type { Doc } from '#core/types';
import {
  expectMessage,
  newestMail,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

async function saveDocs(
  page: Page,
  email: string,
  docs: readonly (Partial<Doc> & Pick<Doc, 'id'>)[],
) {
  // The id serves as the number unless the document brings its own, so a test can find a card by
  // the id it gave. The document's own fields come last and win.
  const whole = docs.map((doc) => ({ number: doc.id, date: todayStr(), ...doc }));
  await saveElsewhere(app, page, 'docs', email, whole);
}

const items = [{ desc: 'Repoint the ridge', qty: '1', price: '100' }];

test('the list tells what is owed, what is due and what waits for an answer', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await page.click('[data-s="docs"]');
  // Each of these comes to 110: one item of 100 and 10 of tax.
  const invoice = {
    type: 'invoice',
    status: 'sent',
    gst: '10',
    items,
    customerName: 'Jo',
  } as const;
  // INV-1 has no due date, so its seven days count from its own date. The others lie one day
  // before, on and two days after their due date, and a draft isn't due at all.
  await saveDocs(page, 'ann@example.com', [
    { ...invoice, id: 'INV-1', date: todayStr() },
    { ...invoice, id: 'INV-2', dueDate: addDays(todayStr(), 1), amountPaid: 40 },
    { ...invoice, id: 'INV-3', dueDate: todayStr() },
    { ...invoice, id: 'INV-4', dueDate: addDays(todayStr(), -2) },
    { ...invoice, id: 'INV-5', status: 'draft' },
    { id: 'QT-1', type: 'quote', status: 'sent' },
    // Something else than texts arrived from an import: it must not keep the others from showing.
    { id: 'odd', number: 77, customerName: 12, siteAddress: 4, items: 5, date: 20260203 } as never,
  ]);
  const badges = (number: string) =>
    page.locator(`#s-docs .card:has-text("${number}") .doc-state .badge`).allInnerTexts();
  // All seven documents are saved together, so once one card is there the others can be read too.
  await page.waitForSelector('#s-docs .card:has-text("QT-1")');
  expect(await badges('INV-1')).toEqual(['Sent', 'Due in 7 days']);
  expect(await badges('INV-2')).toEqual(['Sent', 'Due tomorrow']);
  expect(await badges('INV-3')).toEqual(['Sent', 'Due today']);
  expect(await badges('INV-4')).toEqual(['Sent', 'Overdue 2 days']);
  expect(await badges('INV-5')).toEqual(['Draft']);
  // The first figure is four invoices of 110, the draft among them, and the 70 that is left of
  // INV-2. The second is the 40 paid on it.
  expect(await page.locator('.doc-figures dd').allInnerTexts()).toEqual(['$510', '$40']);

  // The last quote behind an urgent chip takes the chip with it, and the list doesn't stay empty.
  await page.click('#chip-attn');
  await page.click('#s-docs .card');
  await press(page, '#m-docd', 'Approved');
  await expectMessage(page, 'Quote approved');
  expect(await page.isVisible('#chip-attn')).toBe(false);
  expect(await page.getAttribute('#chip-active', 'aria-pressed')).toBe('true');
  expect(await page.locator('#s-docs .card').count()).toBe(7);
});

test('an invoice names what was recorded beyond its total, and a total below zero is no payment', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'flo@example.com');
  await page.click('[data-s="docs"]');
  // This invoice has no tax, so its total is 100, and the 150 recorded is 50 too much.
  const invoice = { id: 'INV-1', type: 'invoice', status: 'sent', items, amountPaid: 150 } as const;
  await saveDocs(page, 'flo@example.com', [invoice]);
  await page.click('#s-docs .card');
  const notice = page.locator('#docd-body :text("more than the total was recorded")');
  expect(await notice.innerText()).toContain('$50.00');
  // With a total of -20 and nothing paid, the paid amount is still 20 above the total. No money
  // was recorded, though, so the notice must go.
  const credit = { ...invoice, amountPaid: 0, items: [{ ...items[0]!, price: '-20' }] };
  await saveDocs(page, 'flo@example.com', [credit]);
  // The open view has to show the new total first, or the count below would be taken from the old
  // state.
  await page.waitForSelector('#docd-body:has-text("-$20.00")');
  expect(await notice.count()).toBe(0);
});

test('an open visit follows other devices, and its note is kept', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  const visit = { id: 'QT-1', type: 'quote', status: 'draft', visitDate: todayStr() } as const;
  await saveDocs(page, 'bob@example.com', [{ ...visit, customerName: 'Jo' }]);
  await page.click('.tl-visit button:has-text("Jo")');
  await page.click('text=+ Add site note');
  // The note is typed but not saved when the other device's change arrives, so the redraw must
  // leave the field alone.
  await page.keyboard.type('Gate code 4471');
  await saveDocs(page, 'bob@example.com', [{ ...visit, customerName: 'Jo Tran' }]);
  // Saving waits until the new name has arrived. The note must then be added to the new version,
  // and the stored record has to hold both.
  await page.waitForSelector('.tl-visit button:has-text("Jo Tran")');
  await press(page, '#m-visitd', 'Save Note');
  await expectMessage(page, 'Site note saved');
  expect(await page.innerText('#visitd-title')).toBe('Jo Tran');
  await expect
    .poll(() => stored(app, 'docs', 'bob@example.com'))
    .toMatchObject([{ customerName: 'Jo Tran', visitNotes: 'Gate code 4471' }]);

  // This marks the documents of all accounts as deleted, so a test that comes later has to save
  // its own. QT-2 is saved after it and stays.
  await app.backend.database.query(`update vlm_records set deleted = true where type = 'docs'`);
  await saveDocs(page, 'bob@example.com', [{ id: 'QT-2', type: 'quote' }]);
  await expectMessage(page, 'This visit has been deleted');
  expect(await page.isVisible('#m-visitd')).toBe(false);
});

test('the preview shows the e-mail, follows no link and leads to the missing address', async () => {
  const { page, context } = await app.openDevice();
  await signUp(page, 'cy@example.com');
  await page.click('[data-s="docs"]');
  const quote = { id: 'QT-1', type: 'quote', status: 'draft', items, customerName: 'Jo' } as const;
  await saveDocs(page, 'cy@example.com', [quote]);
  await page.click('#s-docs .card');
  await press(page, '#m-docd', 'Preview');
  const email = page.frameLocator('.email-page');
  await email.locator('a:has-text("Approve Quote")').click();
  expect(await email.locator('body').innerText()).toContain('Hi Jo,');
  // The link was pressed inside the preview, but no second tab opened, and the greeting shows that
  // the e-mail is still in its frame.
  expect(context.pages()).toHaveLength(1);

  // Without an address the button to send leads to the editor instead, where the empty field is
  // pointed out.
  await press(page, '#m-pdfprev', 'Add email to send');
  await page.waitForSelector('#d-cemail.field-flash');
  await page.fill('#d-cemail', 'jo@example.com');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Preview');
  // The PDF tools are fetched when they're first needed, so without a network there is only a
  // message. The second try, online again, must work without a reload.
  await context.setOffline(true);
  await press(page, '#m-pdfprev', 'Share PDF file');
  await expectMessage(page, 'PDF tools loading, try again');
  await context.setOffline(false);
  await press(page, '#m-docd', 'Preview');
  // The new tab is waited for from before the press, and the download likewise, so neither can be
  // missed.
  const opened = context.waitForEvent('page');
  await press(page, '#m-pdfprev', 'Share PDF file');
  const viewer = await opened;
  const saved = viewer.waitForEvent('download');
  await viewer.click('text=Save');
  expect((await saved).suggestedFilename()).toBe('QT-1.pdf');
});

test('what didn’t leave without signal is asked for, and isn’t due before its customer can pay', async () => {
  const { page, context } = await app.openDevice();
  const email = 'di@example.com';
  await signUp(page, email);
  await page.click('[data-s="docs"]');
  const draft = {
    status: 'draft',
    items,
    customerName: 'Jo',
    custEmail: 'jo@example.com',
  } as const;
  // Begun nine days ago and due after seven, so both invoices are two days late before their
  // customer has seen them.
  const begun = { date: addDays(todayStr(), -9), dueDate: addDays(todayStr(), -2) };
  // QT-2 is a draft that nobody tries to send. It must not be asked for later, unlike QT-1.
  await saveDocs(page, email, [
    { ...draft, id: 'QT-1', type: 'quote' },
    { ...draft, id: 'QT-2', type: 'quote' },
    { ...draft, id: 'INV-1', type: 'invoice', ...begun },
    { ...draft, id: 'INV-2', type: 'invoice', ...begun, custEmail: 'jo@example,com' },
  ]);
  const open = (number: string) => page.click(`#s-docs .card:has-text("${number}")`);
  const send = async (button: string) => {
    await press(page, '#m-docd', button);
    await press(page, 'dialog', 'Send');
  };
  await open('QT-1');
  await context.setOffline(true);
  await send('Email Quote');
  await expectMessage(page, 'not sent');
  await press(page, '#m-docd', 'Back');
  await open('INV-1');
  await send('Email Invoice');
  await expectMessage(page, 'not sent');
  await press(page, '#m-docd', 'Back');
  await page.click('[data-s="week"]');
  // Just the quote whose sending failed is listed: a plain draft isn't waiting for anything.
  expect(await page.locator('#quote-pending-section .card').allInnerTexts()).toEqual([
    expect.stringContaining('QT-1 still to send'),
  ]);
  await context.setOffline(false);
  await page.click('#needs-invoicing-section .card:has-text("INV-1 still to send")');
  await send('Email Invoice');
  await expectMessage(page, 'Email sent to jo@example.com ✓');
  await press(page, '#m-docd', 'Back');
  // INV-2 hasn't been tried yet, so once INV-1 is sent nothing keeps this section on the screen.
  await page.waitForSelector('#needs-invoicing-section', { state: 'hidden' });
  // The seven days start again on the day of sending, so the mail names this day and not the one
  // that was stored with the draft.
  const due = addDays(todayStr(), 7);
  expect((await newestMail(app))!.html).toContain(`Due: ${fmtShort(due)}`);

  // An address that can't be right is none.
  await page.click('[data-s="docs"]');
  await open('INV-2');
  // The comma makes the address unusable, so the preview with its offer to add one comes up in
  // place of the question to send.
  await send('Email Invoice');
  await page.getByRole('button', { name: 'Add email to send' }).waitFor();
  const opened = context.waitForEvent('page');
  await press(page, '#m-pdfprev', 'Share / Save PDF');
  await opened;
  // Marking by hand counts as sending too: the due date moves to seven days from today, just as
  // after an e-mail.
  await press(page, '#m-docd', 'Mark Sent');
  const invoice = async () =>
    (await stored<Doc>(app, 'docs', email)).find(({ id }) => id === 'INV-2');
  await expect.poll(invoice).toMatchObject({ status: 'sent', dueDate: due });
});
