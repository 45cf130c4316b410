/*
 * Puts a TCP relay between the browser and the backend that breaks chosen requests at a chosen
 * point, and checks that mails and accounting drafts still arrive exactly once. The tests share
 * one page, one account and one `line`; invoices are told apart by their number, which is also in
 * the customer's address. A test arms `line.breaks`, presses a button, waits for the app's message
 * and then counts in the backend's database what has arrived.
 */
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import type { Doc } from '#core/types';
import { allDrafts } from '../backend/outside/accounting-service';
import { allMail } from '../backend/mail/mailbox';
import {
  expectMessage,
  openTab,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
} from './running-app';

/** Where a connection breaks: on the way to the backend, or on the way back. */
type Break = 'before it arrives' | 'half way' | 'before the answer' | 'in the middle of the answer';

const BREAKS: Break[] = [
  'before it arrives',
  'half way',
  'before the answer',
  'in the middle of the answer',
];
/**
 * The relay looks these up exactly as they stand in a request's first line, so the query belongs
 * to the key.
 */
const MAIL = '/functions/v1/send-email';
const ACCOUNTING = '/functions/v1/xero-oauth?action=push';

/** The line between the devices and the backend. */
class Line {
  /** The next request to an address breaks, once. */
  readonly breaks = new Map<string, Break>();
  /** After the next break there is no signal. */
  goesDown = false;
  /**
   * While this is set, whatever a device sends cuts its connection.
   */
  isDown = false;
  address = '';
  private readonly server;

  constructor(port: number) {
    this.server = createServer((near) => this.join(near, connect(port, '127.0.0.1')));
  }

  async open(): Promise<void> {
    await once(this.server.listen(0, '127.0.0.1'), 'listening');
    this.address = `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  close(): void {
    this.server.close();
  }

  private join(near: Socket, far: Socket): void {
    // Belongs to this one connection: the break stays due from the chunk with the request line
    // until the cut, also when the body comes in later chunks.
    let due: Break | undefined;
    // With half an answer the device gets those bytes and then the end; without one its connection
    // is reset. Signal is lost for longer only if `goesDown` was set before.
    const cut = (half = '') => {
      this.isDown = this.goesDown;
      due = undefined;
      far.destroy();
      if (half) near.end(half);
      else near.resetAndDestroy();
    };
    near.on('error', () => far.destroy()).on('close', () => far.destroy());
    far.on('error', () => near.destroy()).on('close', () => near.destroy());
    near.on('data', (part) => {
      if (this.isDown) {
        cut();
        return;
      }
      // A chunk that goes on with a body gives '' here, for which no break is kept. Deleting the
      // entry below lets the app's next attempt through.
      const asked = /^POST (\S+)/.exec(part.toString('latin1'))?.[1] ?? '';
      due ??= this.breaks.get(asked);
      this.breaks.delete(asked);
      // The cut waits until the half is written, since destroying the socket earlier could drop
      // it. The two breaks on the way back send the request on whole, so the backend does its
      // work.
      if (due === 'half way') far.write(part.subarray(0, part.length / 2), () => cut());
      else if (due === 'before it arrives') cut();
      else far.write(part);
    });
    let answer = '';
    far.on('data', (part) => {
      if (!due) {
        near.write(part);
        return;
      }
      answer += part.toString('latin1');
      // The first position after the blank line. If the headers end at character 200, the device
      // gets up to 202: a good status and a body that breaks off after two characters.
      const body = answer.indexOf('\r\n\r\n') + 4;
      if (due === 'before the answer') cut();
      else if (answer.length > body) cut(answer.slice(0, body + 2));
    });
  }
}

const EMAIL = 'ann@example.com';

let app: RunningApp;
let line: Line;
let page: Page;

beforeAll(async () => {
  app = await startApp();
  line = new Line(app.backend.port);
  await line.open();
  // `openDevice` reads the address when it is called, so this must come first, or the page would
  // go round the relay.
  app.backend.address = line.address;
  ({ page } = await app.openDevice());
  await signUp(page, EMAIL);
  await app.backend.database.query(
    `insert into vlm_accounting_links select id, 'Books' from auth.users where email = $1`,
    [EMAIL],
  );
  await openTab(page, 'docs');
});

afterAll(async () => {
  await app?.close();
  line?.close();
});

async function openInvoice(number: string, price = '100'): Promise<void> {
  const invoice: Doc = {
    id: number,
    number,
    type: 'invoice',
    status: 'draft',
    date: todayStr(),
    customerName: 'Sue',
    custEmail: `${number}@example.com`,
    items: [{ desc: 'Tap', qty: '1', price }],
  };
  await saveElsewhere(app, page, 'docs', EMAIL, [invoice]);
  await page.click(`#s-docs .card:has-text("${number}")`);
}

async function email(): Promise<void> {
  await press(page, '#m-docd', 'Email Invoice');
  // It has no photos.
  await press(page, 'dialog', 'Send');
}

/** What the customer has got, and the accounting service. */
async function arrived(number: string): Promise<[mails: number, drafts: number]> {
  const { query } = app.backend.database;
  const mails = (await allMail(query)).filter(({ to }) => to === `${number}@example.com`);
  const drafts = (await allDrafts(query)).filter((draft) => draft.number === number);
  return [mails.length, drafts.length];
}

test.each(BREAKS)('when the line breaks %s, all arrives once, and the app says so', async (at) => {
  const number = `INV-00${BREAKS.indexOf(at) + 1}`;
  await openInvoice(number);
  line.breaks.set(MAIL, at).set(ACCOUNTING, at);
  await email();
  await expectMessage(page, `Email sent to ${number}@example.com ✓`);
  await expectMessage(page, 'Also sent to Xero ✓');
  // An empty map proves that both breaks took place; without it the test would also pass on a line
  // that held.
  expect([await arrived(number), line.breaks.size]).toEqual([[1, 1], 0]);

  line.breaks.set(MAIL, at);
  await press(page, '#m-docd', 'Message');
  await page.fill('#cmp-body', 'Thanks for having us. See you next year.');
  await press(page, '#m-compose', 'Send Email');
  await expectMessage(page, `Email sent to ${number}@example.com ✓`);
  expect([await arrived(number), line.breaks.size]).toEqual([[2, 1], 0]);
});

test('when the signal stays away, the app doesn’t know, and the next press finds out', async () => {
  await page.clock.install();
  await openInvoice('INV-010');
  // The backend has taken in the whole request by then, so the mail exists although the app can't
  // know. The count of one at the end shows that the second press added none.
  line.breaks.set(MAIL, 'before the answer');
  line.goesDown = true;
  await email();
  const unsure = page.locator('dialog:has-text("may have gone out")');
  // Each look moves the page's clock on by five seconds, so that its waits needn't pass in real
  // time.
  await expect
    .poll(async () => {
      await page.clock.fastForward(5000);
      return unsure.isVisible();
    })
    .toBe(true);
  expect(await unsure.innerText()).toContain('it won’t arrive twice');
  await press(page, 'dialog', 'OK');
  // Both flags go back: `isDown` lets data through again, and `goesDown` would bring the outage
  // back with another cut.
  Object.assign(line, { goesDown: false, isDown: false });
  // Whoever comes back to it has often closed the app.
  await page.reload();
  await openTab(page, 'docs');
  await page.click('#s-docs .card:has-text("INV-010")');
  await email();
  await expectMessage(page, 'Email sent to INV-010@example.com ✓');
  await expectMessage(page, 'Also sent to Xero ✓');
  expect(await arrived('INV-010')).toEqual([1, 1]);
});
