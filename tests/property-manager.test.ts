import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Doc } from '#core/types';
import {
  expectMessage,
  fetchEvents,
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

const EMAIL = 'ann@example.com';

/** Links the business with a property manager, whose page it answers. */
async function linkManager(page: Page): Promise<Page> {
  await openSettings(page, 'Team');
  await press(page, '#m-set-team', 'Link with PM');
  const link = await page.locator('#rail-settings .rail-link').textContent();
  const { page: manager } = await app.openDevice();
  await manager.goto(link!);
  await manager.fill('[name="name"]', 'Ray & Co');
  await manager.click('button');
  await manager.getByRole('heading', { name: 'Reed & Sons' }).waitFor();
  await page.getByText('Connected to Ray & Co').waitFor();
  return manager;
}

/** What the property manager's page says of the repair, after a look for news. */
async function reports(manager: Page): Promise<string[]> {
  await manager.reload();
  return manager.locator('.rows > li').allInnerTexts();
}

/** Nobody has taken a photo: it goes out all the same. */
async function sendAnyway(page: Page, place: string, button: string): Promise<void> {
  await press(page, place, button);
  await press(page, 'dialog', 'Send');
}

/** A new business and its property manager, whose first work order has just arrived. */
async function receiveOrder(email: string): Promise<{ page: Page; manager: Page }> {
  const { page } = await app.openDevice();
  await signUp(page, email);
  await storeRecords(app, 'settings', email, [
    { id: 'biz', name: 'Reed & Sons' },
    { id: 'tax', gstRegistered: true },
  ]);
  await fetchNews(page);
  const manager = await linkManager(page);
  await manager.fill('[name="job_summary"]', 'Leaking tap');
  await manager.fill('[name="work_order_no"]', 'WO-77');
  await manager.fill('[name="site_address"]', '12 High St, Bardon QLD 4065');
  await manager.click('text=Send work order');
  await press(page, '#m-set-team', 'Check now');
  await page.getByText('1 work order received').waitFor();
  await press(page, '#m-set-team', 'Back');
  await press(page, '#m-settings', 'Back');
  await page.getByText('Leaking tap — 12 High St, Bardon QLD 4065').waitFor();
  return { page, manager };
}

/** Writes a quote for the new work order, which it leaves open. */
async function writeQuote(page: Page, price: string): Promise<void> {
  await press(page, '#rail-banner', 'View job');
  await press(page, '#m-jobd', 'Quote');
  await page.fill('#d-line-desc-0', 'New washer');
  await page.fill('#d-line-price-0', price);
  await page.selectOption('#d-gst', '10');
  await press(page, '#m-doc', 'Save & preview');
}

async function correctPrice(page: Page, price: string): Promise<void> {
  await press(page, '#m-docd', 'Edit');
  await page.fill('#d-line-price-0', price);
  await page.click('#d-save');
  await page.waitForSelector('#m-doc', { state: 'hidden' });
}

test('a job from a property manager, from the link to the invoice', async () => {
  const { page, manager } = await receiveOrder(EMAIL);
  await writeQuote(page, '150');
  await sendAnyway(page, '#m-docd', 'Email Quote');
  await expectMessage(page, 'Quote sent to Ray & Co');
  expect((await reports(manager)).join()).toMatch(/\$165\.00[^]*New washer\s+\$150\.00[^]*GST/);

  await press(manager, 'form', 'Approve');
  await manager.getByText('You: approved').waitFor();
  await fetchEvents(page);
  await expectMessage(page, 'Quote APPROVED by your PM — needs scheduling');
  await press(page, '#m-docd', 'Schedule Job');
  await press(page, '#m-slotpick', 'Back');
  await page.click('text=Save Job');
  await page.waitForSelector('#m-job', { state: 'hidden' });
  await page.click('[data-s="week"]');
  await press(page, '#tl-today + .tlr', 'Done');
  // While it waits for signal, the next status would take its place.
  await expect.poll(() => reports(manager)).toContain('Work completed');
  // Without signal the invoice waits, and counts as sent only once it has arrived.
  app.rail.trouble = { status: 502 };
  await sendAnyway(page, '#m-autoinv', 'Send Invoice ➤');
  await expectMessage(page, 'Saved — the invoice will send to Ray & Co when signal returns');
  const invoice = async () =>
    (await stored<Doc>(app, 'docs')).find(({ type }) => type === 'invoice');
  await expect.poll(invoice).toMatchObject({ status: 'draft' });
  app.rail.trouble = {};
  await fetchEvents(page);
  const notes = expect.stringMatching(/^Work Order #WO-77\n/);
  await expect.poll(invoice).toMatchObject({ status: 'sent', notes });

  await expect
    .poll(async () => (await reports(manager)).slice(1))
    .toEqual([
      'You: approved',
      'Work completed',
      'Invoiced',
      expect.stringMatching(/^Invoice INV-001 · \$165\.00/),
    ]);
  const pdf = await manager.getAttribute('text=Open the PDF', 'href');
  expect((await fetch(pdf!)).headers.get('content-type')).toBe('application/pdf');

  await openSettings(page, 'Team');
  await press(page, '#m-set-team', 'Unlink');
  await press(page, 'dialog', 'OK');
  await page.getByRole('button', { name: 'Link with PM' }).waitFor();
  // Nobody goes on sending work orders into nothing.
  await manager.reload();
  await manager.getByRole('heading', { name: 'Not found' }).waitFor();
});

test('what waits for signal arrives as it stands, and a yes counts for the price that was seen', async () => {
  const { page, manager } = await receiveOrder('bea@example.com');
  const { page: other } = await app.openDevice();
  await logIn(other, 'bea@example.com');
  await other.getByText('Leaking tap — 12 High St, Bardon QLD 4065').waitFor();
  // This device's clock is ahead of everybody else's.
  await page.clock.install({ time: Date.now() + 3_600_000 });
  const quotes = async () => (await reports(manager)).map((text) => text.split('\n')[0]);
  const quote = async () => (await stored<Doc>(app, 'docs', 'bea@example.com'))[0];

  // The quote arrives, but its answer is lost: nobody knows.
  await page.route('**/push-event', async (route) => {
    await route.fetch();
    await route.abort();
  });
  await writeQuote(page, '150');
  await sendAnyway(page, '#m-docd', 'Email Quote');
  await expectMessage(page, 'Saved — the quote will send to Ray & Co when signal returns');
  await correctPrice(page, '500');
  expect(await quotes()).toEqual(['Quote QT-001 · $165.00']);
  await page.unroute('**/push-event');
  await press(manager, 'form', 'Approve');
  await fetchEvents(page);
  await expect
    .poll(quotes)
    .toEqual(['Quote QT-001 · $165.00', 'You: approved', 'Quote QT-001 · $550.00']);
  await expect.poll(quote).toMatchObject({ status: 'sent' });

  // A yes to what was sent last, while the next price is being written.
  await correctPrice(page, '990');
  await press(manager, 'form', 'Approve');
  await fetchEvents(page);
  await expectMessage(page, 'Quote QT-001 was approved at $550.00, not $1,089.00');
  await expect.poll(quote).toMatchObject({ status: 'sent', approvedTotal: 550 });

  // Both devices have it waiting.
  app.rail.trouble = { status: 502 };
  await fetchNews(other);
  for (const device of [page, other]) {
    if (device === other) {
      await other.click('[data-s="docs"]');
      await other.locator('#s-docs').getByText('QT-001').click();
    }
    await sendAnyway(device, '#m-docd', 'Email Quote');
    await expectMessage(device, 'Saved — the quote will send to Ray & Co when signal returns');
  }
  app.rail.trouble = {};
  for (const device of [page, other, page]) await fetchEvents(device);
  await expect.poll(quotes).toContain('Quote QT-001 · $1,089.00');
  await press(manager, 'form', 'Approve');
  await fetchEvents(other);
  await expectMessage(other, 'Quote APPROVED by your PM — needs scheduling');
  await expect.poll(quote).toMatchObject({ status: 'approved', approvedTotal: 1089 });
  expect(await quotes()).toEqual([
    'Quote QT-001 · $165.00',
    'You: approved',
    'Quote QT-001 · $550.00',
    'You: approved',
    'Quote QT-001 · $1,089.00',
    'You: approved',
  ]);
});

test('a corrected invoice is sent again, and by e-mail once the link has ended', async () => {
  const { page, manager } = await receiveOrder('cy@example.com');
  await page.clock.install();
  await press(page, '#rail-banner', 'View job');
  await press(page, '#m-jobd', 'Invoice');
  await page.fill('#d-line-desc-0', 'New washer');
  await page.fill('#d-line-price-0', '165');
  await page.selectOption('#d-gst', '0');
  await press(page, '#m-doc', 'Save & preview');
  await sendAnyway(page, '#m-docd', 'Send Invoice to Ray & Co');
  await expectMessage(page, 'Invoice sent to Ray & Co');

  await correctPrice(page, '242');
  await page.getByText('Your PM has $165.00. Send it again.').waitFor();
  // A press right after the last one would count as a double click.
  await page.clock.fastForward(3000);
  await sendAnyway(page, '#m-docd', 'Send Invoice to Ray & Co');
  await page.getByText('Your PM has').waitFor({ state: 'detached' });
  expect((await reports(manager)).join()).toContain('Invoice INV-001 · $242.00');

  await correctPrice(page, '300');
  await press(page, '#m-docd', 'Back');
  await openSettings(page, 'Team');
  await press(page, '#m-set-team', 'Unlink');
  await press(page, 'dialog', 'OK');
  await page.getByRole('button', { name: 'Link with PM' }).waitFor();
  await press(page, '#m-set-team', 'Back');
  await press(page, '#m-settings', 'Back');
  await page.click('[data-s="docs"]');
  await page.click('#s-docs .card');
  await page.getByText('Your PM has $242.00. Send it again.').waitFor();
  await press(page, '#m-docd', 'Edit');
  await page.fill('#d-cemail', 'ray@example.com');
  await press(page, '#m-doc', 'Save & preview');
  await page.clock.fastForward(3000);
  await sendAnyway(page, '#m-docd', 'Email Invoice');
  await expectMessage(page, 'Email sent to ray@example.com ✓');
  await page.getByText('Your PM has').waitFor({ state: 'detached' });
});
