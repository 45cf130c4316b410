/*
 * Checks that the income screen and the files of the Tax Time menu put the same money into the
 * right financial year. The records are built around the turn of the year, with an invoice from
 * June that is paid on 1 July, so the cash and accruals methods give different answers. One test
 * stores them, reads the screen for both years, saves files and finally switches the method from
 * elsewhere. The year chosen on the screen carries over to the files, so the order of the steps
 * matters.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import { fyLabel, getFY } from '#core/financial-years';
import type { Doc, Expense, Trip, Vehicle } from '#core/types';
import {
  expectMessage,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  storeRecords,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/**
 * The number is the calendar year in which the financial year begins: with 2025, 1 July 2025 falls
 * inside it and 20 June 2025 in the year before.
 */
const fy = getFY(todayStr());
const YEAR = fyLabel(fy).replace(/[ /]/g, '_');

/** Issued in June, paid half an hour into the new financial year. */
const INVOICE: Doc = {
  id: 'd1',
  type: 'invoice',
  number: 'INV-1',
  status: 'paid',
  date: `${fy}-06-20`,
  gst: '10',
  customerName: '=Jo',
  items: [{ desc: 'Deck', qty: '1', price: '1000' }],
  amountPaid: 1100,
  payments: [{ amount: 1100, date: new Date(`${fy}-07-01T00:30:00`).toISOString() }],
};
const FUEL: Expense = { id: 'e1', date: `${fy}-07-01`, category: 'Fuel', amount: '110', gst: '10' };
const TRIP: Trip = { id: 'k1', date: `${fy}-07-01`, from: 'Home', to: 'Shop', km: 9, totalKm: 9 };
/**
 * The logbook is saved for one vehicle picked by name, and the spaces in "Work Ute 2" show up as
 * underscores in the file name.
 */
const VEHICLES: Vehicle[] = [
  { id: 'v1', nickname: 'Work Ute 2' },
  { id: 'v2', nickname: 'Van' },
];

/**
 * Reads the figures as they are at this moment, without waiting for particular values; poll it
 * where news may still be on its way.
 */
async function figures(page: Page): Promise<string[]> {
  return page.locator('#fin-figures dd').allInnerTexts();
}

/** Chooses an entry of the Tax Time menu; answers the name and the content of its file. */
async function saved(page: Page, choose: () => Promise<unknown>): Promise<[string, string]> {
  // The wait for the download begins before the choice is made, otherwise a quick download could
  // be missed.
  const [file] = await Promise.all([page.waitForEvent('download'), choose()]);
  // In latin1 each byte becomes one character, so a binary PDF can be read as text too and its
  // first five characters compared.
  return [file.suggestedFilename(), await readFile(await file.path(), 'latin1')];
}

test('the year’s income is on one screen, and in the files for the accountant', async () => {
  const { page } = await app.openDevice();
  const email = 'ann@example.com';
  await signUp(page, email);
  await storeRecords(app, 'settings', email, [{ id: 'tax', gstRegistered: true }]);
  await storeRecords(app, 'exp', email, [FUEL]);
  await storeRecords(app, 'km', email, [TRIP]);
  await storeRecords(app, 'vehicles', email, VEHICLES);
  await saveElsewhere(app, page, 'docs', email, [INVOICE]);
  await page.click('.nb[data-s="income"]');

  // Received, outstanding, invoiced and the number of invoices.
  await expect.poll(() => figures(page)).toEqual(['$1,100', '$0', '$1,100', '1']);
  expect(await page.innerText('#fin-months li')).toMatch(/^Jul \d+\s+\$1,100$/);
  // The payment of $1,100.00 holds $100.00 of GST, the fuel for $110 holds $10.00, and $90.00
  // remains between the two.
  expect(await page.locator('.quarter').first().locator('dd').allInnerTexts()).toEqual([
    '$1,100.00',
    '$100.00',
    '$10.00',
    '$90.00',
  ]);
  // In the year before, nothing was received, yet the invoice still counts as invoiced there
  // because it is dated in June.
  await page.selectOption('#fin-fy', String(fy - 1));
  expect(await figures(page)).toEqual(['$0', '$0', '$1,100', '1']);

  // Gives back a function and not a running selection, so that `saved` can start listening first.
  const pick = (value: string) => () => page.selectOption('#taxtime-dd', value);
  const [csv, rows] = await saved(page, pick('xero'));
  expect(csv).toBe(`Kestravon_Xero_${fyLabel(fy - 1).replace(/[ /]/g, '_')}.csv`);
  // The apostrophe before "=Jo" makes a spreadsheet take the name as text and not as a formula.
  expect(rows).toContain(`\r\n'=Jo,,INV-1,20/06/${fy},`);
  await page.selectOption('#fin-fy', String(fy));
  const [report, content] = await saved(page, pick('report'));
  expect([report, content.slice(0, 5)]).toEqual([`Financial_Report_${YEAR}.pdf`, '%PDF-']);
  // This entry asks for a vehicle before there is a file, so it runs outside `saved`; the download
  // only follows the click on the vehicle.
  await pick('km')();
  const [logbook] = await saved(page, () =>
    page.click('#m-recpick .record:has-text("Work Ute 2")'),
  );
  expect(logbook).toBe(`Travel_Logbook_${YEAR}_Work_Ute_2.pdf`);
  await pick('subbies')();
  await expectMessage(page, `No subcontractor payments for ${fyLabel(fy)}`);
  expect(await page.inputValue('#taxtime-dd')).toBe('');

  // Somebody changes the accounting method on another device: the invoice is June's again.
  const tax = { id: 'tax', gstRegistered: true, accountingMethod: 'accruals' };
  await saveElsewhere(app, page, 'settings', email, [tax]);
  await expect.poll(() => figures(page)).toEqual(['$0', '$0', '$0', '0']);
});
