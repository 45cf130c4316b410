import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Doc } from '#core/types';
import {
  expectMessage,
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
  const whole = docs.map((doc) => ({ number: doc.id, date: todayStr(), ...doc }));
  await saveElsewhere(app, page, email, 'docs', whole);
}

const items = [{ desc: 'Repoint the ridge', qty: '1', price: '100' }];

test('the list tells what is owed, what is due and what waits for an answer', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await page.click('[data-s="docs"]');
  const invoice = {
    type: 'invoice',
    status: 'sent',
    gst: '10',
    items,
    customerName: 'Jo',
  } as const;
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
    page.locator(`#s-docs .card:has-text("${number}") .card-side .badge`).allInnerTexts();
  await page.waitForSelector('#s-docs .card:has-text("QT-1")');
  expect(await badges('INV-1')).toEqual(['Sent', 'Due in 7 days']);
  expect(await badges('INV-2')).toEqual(['Sent', 'Due tomorrow']);
  expect(await badges('INV-3')).toEqual(['Sent', 'Due today']);
  expect(await badges('INV-4')).toEqual(['Sent', 'Overdue 2 days']);
  expect(await badges('INV-5')).toEqual(['Draft']);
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

test('an open visit follows other devices, and its note is kept', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  const visit = { id: 'QT-1', type: 'quote', status: 'draft', visitDate: todayStr() } as const;
  await saveDocs(page, 'bob@example.com', [{ ...visit, customerName: 'Jo' }]);
  await page.click('.tl-visit button:has-text("Jo")');
  await page.click('text=+ Add site note');
  await page.keyboard.type('Gate code 4471');
  await saveDocs(page, 'bob@example.com', [{ ...visit, customerName: 'Jo Tran' }]);
  await page.waitForSelector('.tl-visit button:has-text("Jo Tran")');
  await press(page, '#m-visitd', 'Save Note');
  await expectMessage(page, 'Site note saved');
  expect(await page.innerText('#visitd-title')).toBe('Jo Tran');
  await expect
    .poll(() => stored(app, 'docs', 'bob@example.com'))
    .toMatchObject([{ customerName: 'Jo Tran', visitNotes: 'Gate code 4471' }]);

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
  expect(context.pages()).toHaveLength(1);

  await press(page, '#m-pdfprev', 'Add email to send');
  await page.waitForSelector('#d-cemail.field-flash');
  await page.fill('#d-cemail', 'jo@example.com');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Preview');
  const opened = context.waitForEvent('page');
  await press(page, '#m-pdfprev', 'Share PDF file');
  const viewer = await opened;
  const saved = viewer.waitForEvent('download');
  await viewer.click('text=Save');
  expect((await saved).suggestedFilename()).toBe('QT-1.pdf');
});
