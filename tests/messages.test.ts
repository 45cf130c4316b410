import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Job, SentLogEntry } from '#core/types';
import type { AiBlock, AiMessageRequest } from '#services/ai';
import { sampleWorkOrder } from './mail-files';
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

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

const CLIENTS = [
  { id: 'c_1', name: 'Harbourline Strata', email: 'orders@harbourline.example' },
  { id: 'c_2', name: 'Sam O’Brien', email: "sam.o'brien@example.com" },
];

async function openInboxOf(email: string): Promise<Page> {
  const { page } = await app.openDevice();
  await signUp(page, email);
  await storeRecords(app, 'cust', email, CLIENTS);
  await fetchNews(page);
  await page.click('.nb[data-s="inbox"]');
  return page;
}

async function upload(page: Page, name: string): Promise<void> {
  const buffer = Buffer.from(await sampleWorkOrder(app, name));
  await page.setInputFiles('#wo-file', { name: 'order.pdf', mimeType: 'application/pdf', buffer });
}

/** Lets an order arrive as the mail function stores it. */
async function receiveOrder(email: string, body: string): Promise<void> {
  await app.backend.database.query(
    `insert into vlm_inbox (user_id, sender, subject, body)
     select id, 'desk@bayside.example', 'Work order 7731', $2 from auth.users where email = $1`,
    [email, body],
  );
}

test('an uploaded work order becomes a job on its due day, and waits until that is saved', async () => {
  const page = await openInboxOf('upload@example.com');
  await upload(page, 'no-work-order');
  await page.waitForSelector('#wo-result:has-text("doesn\'t look like a work order")');
  await upload(page, 'unreadable-order');
  await page.waitForSelector('#wo-result:has-text("Scan failed: Could not read this document")');

  await upload(page, 'strata-order');
  await page.click('#wo-result .cover');
  await press(page, '#m-workorder', 'Quote — write a quote now');
  expect(await page.inputValue('#d-notes')).toMatch(/^Due: .*\nWork Order #WO-48213\n/);
  await page.click('#m-doc [aria-label="Back"]');

  await page.click('#wo-result .cover');
  await press(page, '#m-workorder', 'Site Visit — book a visit to quote');
  await page.click('#m-slotpick .chip:text-is("1.5 hr")');
  await page.getByRole('button', { name: '9:00am' }).first().click();
  await expectMessage(page, '9:00am — save to book it');
  expect(await page.inputValue('#d-visit-duration')).toBe('1.5 hr');
  await page.click('#m-doc [aria-label="Back"]');
  expect(await page.isVisible('#toast.show:has-text("save to book it")')).toBe(false);

  await page.click('#wo-result .cover');
  await press(page, '#m-workorder', 'Job — book the work in');
  await press(page, '#m-job', 'Save Job');
  await page.waitForSelector('#wo-result .cover', { state: 'detached' });
  await expect
    .poll(() => stored<Job>(app, 'jobs', 'upload@example.com'))
    .toMatchObject([
      {
        customerId: 'c_1',
        type: 'Replace Door Lock',
        address: '7/41 Ferry Street, Bardon QLD 4065',
        siteContact: 'Priya Nolan — 0491 570 156',
        date: addDays(todayStr(), 9),
        notes: expect.stringContaining('Work Order #WO-48213'),
      },
    ]);
  await page.waitForSelector('#ib-list:has-text("Replace Door Lock")');
});

test('a picture goes to the AI as what it is, or as a kind that the AI takes', async () => {
  const page = await openInboxOf('pictures@example.com');
  const sent = async (name: string, mimeType: string, base64: string) => {
    const request = page.waitForRequest('**/ai-proxy');
    const buffer = Buffer.from(base64, 'base64');
    await page.setInputFiles('#wo-file', { name, mimeType, buffer });
    const { messages } = (await request).postDataJSON() as AiMessageRequest;
    const [picture] = messages[0].content as AiBlock[];
    return picture?.type === 'image' ? picture.source : null;
  };
  const png =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';
  expect(await sent('named.jpg', 'image/jpeg', png)).toMatchObject({
    media_type: 'image/png',
    data: png,
  });
  const bitmap = Buffer.alloc(58);
  bitmap.write('BM');
  for (const [place, value] of [
    [2, 58],
    [10, 54],
    [14, 40],
    [18, 1],
    [22, 1],
    [34, 4],
  ] as const) {
    bitmap.writeUInt32LE(value, place);
  }
  bitmap.writeUInt32LE(1 + (24 << 16), 26);
  expect(await sent('scan.bmp', 'image/bmp', bitmap.toString('base64'))).toMatchObject({
    media_type: 'image/jpeg',
    data: expect.stringMatching(/^\/9j\//),
  });
});

test('without the AI a forwarded order’s text makes the job, and saving it empties the Inbox', async () => {
  const email = 'forward@example.com';
  const page = await openInboxOf(email);
  app.backend.settings.aiMonthlyTokens = 0;
  await upload(page, 'strata-order');
  await page.waitForSelector('#wo-result:has-text("AI allowance is used up")');

  await receiveOrder(
    email,
    'Please attend.\nSite address: 5 High St, Bardon QLD 4065\nTenant: Mia Chan 0491 570 157\nJob type: Repair gutter\nDue date: ASAP',
  );
  await fetchNews(page);
  for (const ending of ['Back', 'Save Job']) {
    await page.click('#ib-list .cover');
    await press(page, '#m-workorder', 'Job — book the work in');
    await press(page, '#m-job', ending);
  }
  await page.waitForSelector('#ib-list .cover', { state: 'detached' });
  await expect
    .poll(() => stored<Job>(app, 'jobs', email))
    .toMatchObject([
      {
        type: 'Repair gutter',
        address: '5 High St, Bardon QLD 4065',
        siteContact: 'Mia Chan — 0491 570 157',
        phone: '',
        date: todayStr(),
        notes: expect.stringMatching(/^Due: ASAP\nWork Order #7731/),
        sourceEmail: expect.stringContaining('Please attend.'),
      },
    ]);
  await expect
    .poll(() => app.backend.database.query('select processed from vlm_inbox'))
    .toEqual([{ processed: true }]);
  app.backend.settings.aiMonthlyTokens = 1_000_000;
});

test('a message is tidied without losing a fact, and shows in its document’s diary', async () => {
  const email = 'writer@example.com';
  const page = await openInboxOf(email);
  const quote = { id: 'd_1', number: 'QT-001', type: 'quote', customerId: 'c_2', items: [] };
  await storeRecords(app, 'docs', email, [{ ...quote, jobId: 'j_1' }]);
  await fetchNews(page);
  await page.click('.nb[data-s="docs"]');
  await page.click('#s-docs .card:has-text("QT-001")');
  await press(page, '#m-docd', 'Message');
  expect(await page.inputValue('#cmp-to')).toBe("sam.o'brien@example.com");

  // The AI makes ten o'clock of it.
  const typed = 'can come monday at 9am to look at the gutter';
  const answer = page.waitForResponse('**/ai-proxy');
  await page.fill('#cmp-body', typed);
  await answer;
  await page.waitForSelector('#cmp-polish:not(:has(*))', { state: 'attached' });
  expect(await page.inputValue('#cmp-body')).toBe(typed);

  const late = 'hi sam running 20 min late see you about 8.30';
  await page.fill('#cmp-body', late);
  await press(page, '#cmp-polish', 'use my wording');
  expect(await page.inputValue('#cmp-body')).toBe(late);
  await page.fill('#cmp-body', late.replace('hi', 'Hi'));
  await page.waitForSelector('#cmp-polish:has-text("Tidied up")');
  await press(page, '#m-compose', 'Send Email');
  await expectMessage(page, "Email sent to sam.o'brien@example.com ✓");
  expect(await page.isVisible('#m-compose')).toBe(false);

  const mail = await newestMail(app);
  expect(mail).toMatchObject({
    to: "sam.o'brien@example.com",
    subject: 'Hi Sam, I’m running 20 min late',
    html: expect.stringContaining('See you at about 8:30.'),
  });
  await expect
    .poll(() => stored<SentLogEntry>(app, 'sent', email))
    .toMatchObject([{ docType: 'message', jobId: 'j_1', cust: 'Sam O’Brien', status: 'sent' }]);

  // It's a mail of its own: its card opens it, and has no PDF.
  await page.click('.nb[data-s="inbox"]');
  await page.click('#ib-chip-sent');
  const card = page.locator('#ib-panel-sent .card');
  await card.getByRole('button', { name: 'View email' }).waitFor();
  expect(await card.getByRole('button', { name: 'View PDF' }).count()).toBe(0);
});

test('what was typed stays: refused, offline, and while another message is on its way', async () => {
  const page = await openInboxOf('stays@example.com');
  const write = async (body: string) => {
    await page.fill('#ib-cmp-to', 'sam');
    await page.click('#ib-cmp-to-ac .aci');
    await page.fill('#ib-cmp-body', body);
    await press(page, '#ib-panel-inbox', 'Send');
  };
  app.backend.settings.mailServer = 'smtp://127.0.0.1:1';
  await write('First try');
  await expectMessage(page, 'Send failed — opening your mail app');
  app.backend.settings.mailServer = null;
  await page.context().setOffline(true);
  await write('Second try');
  await expectMessage(page, 'No connection — opening your mail app');
  await page.context().setOffline(false);
  expect(await page.inputValue('#ib-cmp-body')).toBe('Second try');

  let letGo!: () => void;
  const held = new Promise<void>((resolve) => (letGo = resolve));
  await page.route('**/send-email', async (route) => {
    await held;
    await route.continue();
  });
  await write('Third try');
  await page.fill('#ib-cmp-body', 'Third try, and bring the key');
  letGo();
  await expectMessage(page, "Email sent to sam.o'brien@example.com ✓");
  expect(await page.inputValue('#ib-cmp-body')).toBe('Third try, and bring the key');
  await press(page, '#ib-panel-inbox', 'Send');
  await expect.poll(() => page.inputValue('#ib-cmp-body')).toBe('');
});
