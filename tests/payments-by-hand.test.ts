import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  expectMessage,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

async function pay(page: Page, amount: string | null, message: string): Promise<void> {
  await press(page, '#m-docd', 'Record payment');
  if (amount) await page.fill('#rp-amount', amount);
  else await press(page, '#m-recpay', 'Pay full balance');
  await press(page, '#m-recpay', 'Record ➤');
  await expectMessage(page, message);
}

test('a quote goes out, becomes an invoice and is paid in two parts', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');
  await saveElsewhere(app, page, 'settings', 'ann@example.com', [
    { id: 'tax', gstRegistered: true },
  ]);
  await page.click('[data-s="docs"]');
  await press(page, '#s-docs', '+ New');
  await press(page, '#m-doc', 'Save & preview');
  await expectMessage(page, 'Customer name required');
  await page.fill('#d-cname', 'Kelby Roofing');
  await page.fill('#d-line-desc-0', 'Repoint the ridge');
  await page.fill('#d-line-price-0', '300');
  await page.selectOption('#d-gst', '10');
  await press(page, '#m-doc', 'Save & preview');
  expect(await page.innerText('#docd-title')).toBe('QT-001');

  await press(page, '#m-docd', 'Mark Sent');
  await press(page, '#m-docd', 'Invoice');
  expect(await page.innerText('#docd-title')).toBe('INV-001');
  await pay(page, '100', 'Payment recorded — balance $230.00');
  await page.click('#s-docs .card:has-text("INV-001")');
  await pay(page, null, 'Invoice paid in full ✓');

  await page.reload();
  await page.click('[data-s="docs"]');
  await press(page, '#s-docs', '✓ Finalised');
  const cards = await page.locator('#s-docs .card').allInnerTexts();
  expect(cards.map((card) => card.split(' ')[0]).sort()).toEqual(['INV-001', 'QT-001']);
});
