/*
 * Lets two devices work on the same records, often with one or both offline, and checks what the
 * backend and the screens hold once they have heard of each other. Most tests run the same course:
 * store records, let both devices fetch them, cut a connection, act on both sides, reconnect and
 * wait for the result. What was sent is read from the backend's mailbox and drafts. Uploads go on
 * in the background, so results are polled for, and a device is told to fetch when a test needs it
 * to know something.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Doc, Job } from '#core/types';
import { allMail } from '../backend/mail/mailbox';
import { allDrafts } from '../backend/outside/accounting-service';
import {
  addCustomer,
  type Device,
  expectMessage,
  fetchNews,
  logIn,
  openTab,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stopTime,
  stored,
  storeRecords,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

/** The office and the ute, both signed in to one account and on its list of customers. */
async function twoDevices(email: string): Promise<[office: Device, ute: Device]> {
  // The devices can start side by side, but the ute logs in to the account that the office
  // creates, so the sign-up has to be finished first.
  const [office, ute] = await Promise.all([app.openDevice(), app.openDevice()]);
  await signUp(office.page, email);
  await logIn(ute.page, email);
  for (const { page } of [office, ute]) await page.click('.nb[data-s="clients"]');
  return [office, ute];
}

async function open(page: Page, name: string): Promise<void> {
  // The quotes make the selector match the whole text exactly, so one name can't open a card whose
  // title merely contains it.
  await page.click(`.card-title >> text="${name}"`);
}

/** The customer's phone number tells who wrote last. */
async function edit(page: Page, name: string, phone: string): Promise<void> {
  await open(page, name);
  await page.fill('#c-phone', phone);
  await press(page, '#m-client', 'Save Customer');
}

async function remove(page: Page, name: string): Promise<void> {
  await open(page, name);
  await press(page, '#m-client', 'Delete');
  await press(page, 'dialog', 'Delete');
}

/** Waits until the device shows these customers; the other one may still be sending them. */
async function expectCustomers(page: Page, expected: readonly string[]): Promise<void> {
  const shown = async () => {
    await fetchNews(page);
    const cards = await page.locator('#client-list .card').allInnerTexts();
    // Boils a card down to its first word and the phrase used as phone number: a card for Ann with
    // that phrase gives “Ann from the ute”, one without it just “Ed”.
    return cards.map((card) => card.match(/^\w+|from the \w+/g)?.join(' '));
  };
  // Compares the order as well as the names, and fetches again on each attempt, as the other
  // device may not have finished sending.
  await expect.poll(shown).toEqual(expected);
}

test('of two changes the later one holds, whichever goes up first', async () => {
  const [office, ute] = await twoDevices('ann@example.com');
  const names = ['Ann', 'Bob', 'Cy', 'Di'];
  for (const name of names) await addCustomer(office.page, name);
  await expectCustomers(ute.page, names);

  // What the ute does now is older than what the office does next, yet goes up later. The four
  // customers cover edit against edit, deletion against edit, edit against deletion, and a
  // deletion followed by an edit.
  await ute.context.setOffline(true);
  await edit(ute.page, 'Ann', 'from the ute');
  await remove(ute.page, 'Bob');
  await edit(ute.page, 'Cy', 'from the ute');

  await edit(office.page, 'Ann', 'from the office');
  await edit(office.page, 'Bob', 'from the office');
  await remove(office.page, 'Cy');
  await remove(office.page, 'Di');

  // Unlike the ute's other changes this one is made after the office has deleted the customer, so
  // the edit is the later of the two and brings her back.
  await edit(ute.page, 'Di', 'from the ute');
  await addCustomer(ute.page, 'Ed');
  await ute.context.setOffline(false);

  // Bob outlives the earlier deletion, and Cy is gone because the office deleted him after the
  // ute's edit.
  const settled = ['Ann from the office', 'Bob from the office', 'Di from the ute', 'Ed'];
  // The ute comes first because it holds the unsent changes. Once its own list has settled, the
  // office can be expected to hear of them.
  await expectCustomers(ute.page, settled);
  await expectCustomers(office.page, settled);
});

test('a visit of a series that both finish has one next visit', async () => {
  const email = 'cy@example.com';
  const devices = await twoDevices(email);
  const visit: Job = { id: 'mow', date: todayStr(), status: 'confirmed', customerName: 'Flo' };
  // The series repeats after 7 days, so finishing today's visit puts the next one on the day that
  // `next` looks for.
  await storeRecords(app, 'jobs', email, [{ ...visit, seriesId: 's_1', seriesFreq: '7' }]);
  for (const { page } of devices) {
    await fetchNews(page);
    await page.click('.nb[data-s="week"]');
  }
  // With both offline, each device has to make the next visit by itself, without knowing that the
  // other does so too.
  for (const { context } of devices) await context.setOffline(true);
  const next = `.tlr[data-day="${addDays(todayStr(), 7)}"]`;
  for (const { page } of devices) {
    await page.click('[data-id="mow"] [title="Done"]');
    await page.waitForSelector(next);
  }
  for (const { context } of devices) await context.setOffline(false);

  // Two records, not three: the visits that the devices made separately have to end up as one.
  await expect
    .poll(async () => (await stored<Job>(app, 'jobs', email)).map(({ status }) => status))
    .toEqual(['done', 'confirmed']);
  for (const { page } of devices) {
    await fetchNews(page);
    expect(await page.locator(next).count()).toBe(1);
  }
});

test('work that both bill, book and settle without hearing of each other is there once', async () => {
  const email = 'deb@example.com';
  const devices = await twoDevices(email);
  const work = { customerName: 'Flo', items: [{ id: 'l1', desc: 'Deck', qty: 1, price: 90 }] };
  await storeRecords<Job>(app, 'jobs', email, [
    { id: 'tap', date: todayStr(), status: 'confirmed', customerName: 'Gus', price: 80 },
  ]);
  await storeRecords<Doc>(app, 'docs', email, [
    { id: 'deck', number: 'QT-001', type: 'quote', status: 'approved', ...work },
    { id: 'bill', number: 'INV-001', type: 'invoice', status: 'sent', ...work },
  ]);
  // Both learn of the records first and are then cut off, so neither can see that the other has
  // already done the same work.
  for (const { page, context } of devices) {
    await fetchNews(page);
    await context.setOffline(true);
  }
  // Each device goes through three pieces of work: it finishes a job and bills it, marks an
  // invoice as paid, and books an approved quote. Done twice over, this could leave two new
  // invoices, a double payment and two bookings.
  for (const { page } of devices) {
    await page.click('.nb[data-s="week"]');
    await page.click('[data-id="tap"] [title="Done"]');
    await press(page, '#m-autoinv', 'Finish & send ➤');
    await press(page, '#m-doc', 'Save & preview');
    await press(page, '#m-docd', 'Back');
    await page.click('.nb[data-s="docs"]');
    await page.click('#s-docs .card:has-text("INV-001")');
    await press(page, '#m-docd', 'Mark Paid');
    await page.click('#s-docs .card:has-text("QT-001")');
    await press(page, '#m-docd', 'Schedule Job');
    await page.click('#m-slotpick .slot-best button');
    await press(page, '#m-job', 'Save Job');
  }
  for (const { context } of devices) await context.setOffline(false);

  for (const { page } of devices) {
    await fetchNews(page);
    await page.click('.nb[data-s="docs"]');
    await expect.poll(() => page.locator('#s-docs .card:has-text("INV-002")').count()).toBe(1);
  }
  // The finished job and the one booked from the quote make two.
  await expect.poll(() => stored<Job>(app, 'jobs', email)).toHaveLength(2);
  const docs = await stored<Doc>(app, 'docs', email);
  // Both devices wrote an invoice for the same job, and INV-002 has to be there once, with no
  // INV-003 beside it.
  expect(docs.map(({ number }) => number).sort()).toEqual(['INV-001', 'INV-002', 'QT-001']);
  const bill = docs.find(({ id }) => id === 'bill');
  // One payment of 90, where counting both devices would give two of them and 180.
  expect(bill).toMatchObject({ status: 'paid', amountPaid: 90, payments: [{ amount: 90 }] });
});

test('what depends on a price or a status follows on the device that shows it', async () => {
  const email = 'gil@example.com';
  const [{ page: office }, { page: ute }] = await twoDevices(email);
  const work = { customerName: 'Flo', date: todayStr() };
  const items = [{ id: 'l1', desc: 'Deck', qty: 1, price: 250 }];
  await storeRecords<Job>(app, 'jobs', email, [{ ...work, id: 'deck', status: 'invoiced' }]);
  await storeRecords<Doc>(app, 'docs', email, [
    {
      ...work,
      id: 'bill',
      number: 'INV-001',
      type: 'invoice',
      status: 'sent',
      jobId: 'deck',
      items,
    },
  ]);
  // Reads the place without moving the office to another screen, so the text has to change in the
  // view that is already open.
  const expectOn = (place: string, text: string) =>
    expect
      .poll(async () => {
        await fetchNews(office);
        return office.innerText(place);
      })
      .toContain(text);
  await openTab(office, 'income');
  await expectOn('#s-income', '$250.00');
  await fetchNews(ute);
  await openTab(ute, 'docs');
  await ute.click('#s-docs .card:has-text("INV-001")');
  await press(ute, '#m-docd', 'Edit');
  // The office still shows its income while the price goes from 250 to 400 on the ute, and the
  // total must follow.
  await ute.fill('#d-line-price-0', '400');
  await press(ute, '#m-doc', 'Save & preview');
  await expectOn('#s-income', '$400.00');

  await openTab(office, 'jobs');
  await office.click('#s-jobs .card-title:has-text("Flo")');
  await expectOn('#m-jobd', 'Invoiced');
  // The job is open on the office's screen and the invoice names it by `jobId`, so paying the
  // invoice on the ute has to change the job's status there.
  await press(ute, '#m-docd', 'Mark Paid');
  await expectOn('#m-jobd', 'Paid');
});

test('an invoice that both mail arrives once, and what both record of it came in once', async () => {
  const email = 'eve@example.com';
  const devices = await twoDevices(email);
  const items = [{ id: 'l1', desc: 'Deck', qty: 1, price: 90 }];
  const invoice = { id: 'deck', number: 'INV-001', type: 'invoice', status: 'draft' } as const;
  await storeRecords<Doc>(app, 'docs', email, [
    { ...invoice, items, date: todayStr(), customerName: 'Flo', custEmail: 'flo@example.com' },
  ]);
  // This contact isn't an email address, so replies can't go to it. The mail is expected to name
  // the account's own address instead.
  await storeRecords(app, 'settings', email, [{ id: 'settings', email: 'eve at home' }]);
  for (const { page } of devices) {
    await fetchNews(page);
    await page.click('.nb[data-s="docs"]');
    await page.click('#s-docs .card:has-text("INV-001")');
    await press(page, '#m-docd', 'Email Invoice');
  }
  const { query } = app.backend.database;
  // The link to the accounting service is written straight into the database, after both devices
  // have opened the dialog for sending.
  await query(
    `insert into vlm_accounting_links select id, 'Books' from auth.users where email = $1`,
    [email],
  );
  // Both dialogs are open before either is confirmed, and both are then confirmed together, so
  // neither device can be warned by the other's mail.
  await Promise.all(devices.map(({ page }) => press(page, 'dialog', 'Send')));
  for (const { page } of devices) await expectMessage(page, 'Also sent to Xero ✓');
  expect(await allDrafts(query)).toHaveLength(1);
  const mails = await allMail(query);
  // Takes the first mail to the customer and keeps the rest, which must be empty: both devices
  // report success, but the customer gets one mail.
  const [mail, ...others] = mails.filter(({ to }) => to === 'flo@example.com');
  expect(others).toEqual([]);
  expect(mail!.replyTo).toBe(email);
  // The link in the mail is cut down to its path and fetched from the test's own backend, to prove
  // that the customer can open it.
  const [link] = /\/pay\?token=\w+/.exec(mail!.html)!;
  expect((await fetch(app.backend.address + link)).status).toBe(200);

  for (const { context } of devices) await context.setOffline(true);
  const [{ page: office }, { page: ute }] = devices;
  await press(office, '#m-docd', 'Record payment');
  await office.fill('#rp-amount', '40');
  await press(office, '#m-recpay', 'Record ➤');
  await press(ute, '#m-docd', 'Mark Paid');
  for (const { context } of devices) await context.setOffline(false);
  // The office records 40 and the ute, not knowing of it, the full 90. Together that is 130 on an
  // invoice of 90, so a third entry of -40 is expected to bring the sum back to 90.
  await expect
    .poll(async () => {
      for (const { page } of devices) await fetchNews(page);
      return stored<Doc>(app, 'docs', email);
    })
    .toMatchObject([{ status: 'paid', amountPaid: 90, payments: [{}, {}, { amount: -40 }] }]);
});

test('two customers get two numbers, and who has a PDF already keeps theirs', async () => {
  const email = 'fay@example.com';
  const [office, ute] = await twoDevices(email);
  const business = { name: 'Fay’s Fences', abn: '51 824 753 556', payid: '0400 000 000' };
  await storeRecords(app, 'settings', email, [{ id: 'settings', ...business }]);
  // Leaves the new invoice to whichever button the caller names, so the same steps serve for
  // saving with a preview and for sending at once.
  const write = async ({ page }: Device, name: string, button: string) => {
    await page.click('#quick-add-btn');
    await page.click('#qa-newinvoice');
    await page.fill('#d-cname', name);
    await page.fill('#d-cemail', `${name}@example.com`);
    await page.fill('#d-line-price-0', '90');
    await press(page, '#m-doc', button);
  };
  const send = async (device: Device, name: string) => {
    await write(device, name, 'Save & Send Invoice');
    await press(device.page, 'dialog', 'Send');
    await expectMessage(device.page, `Email sent to ${name}@example.com`);
  };
  const subjectTo = async (name: string) => {
    const mails = await allMail(app.backend.database.query);
    return mails.find(({ to }) => to === `${name}@example.com`)?.subject;
  };
  for (const { page } of [office, ute]) {
    await fetchNews(page);
    // What the other one does is heard of half a minute later.
    await page.route('**/vlm_records?*', (route) =>
      route.request().method() === 'GET' ? route.abort() : route.fallback(),
    );
  }
  // Neither knows of the other's invoice, so both start out from the same next number, and the
  // customers must still get different ones.
  await Promise.all([send(office, 'gus'), send(ute, 'hal')]);
  // Which device gets the lower number depends on who is quicker, so the subjects are sorted
  // before they are compared.
  const subjects = [await subjectTo('gus'), await subjectTo('hal')].toSorted();
  expect(subjects).toEqual(['Invoice INV-001 — Fay’s Fences', 'Invoice INV-002 — Fay’s Fences']);

  for (const { page } of [office, ute]) {
    await page.unroute('**/vlm_records?*');
    await fetchNews(page);
  }
  // The ute numbers this invoice without hearing of the one that the office sends next. Its PDF is
  // made before the connection returns, although sharing it is refused for now.
  await ute.context.setOffline(true);
  await write(ute, 'ida', 'Save & preview');
  await press(ute.page, '#m-docd', 'Preview');
  await press(ute.page, '#m-pdfprev', 'Share PDF file');
  await expectMessage(ute.page, 'No connection');
  await send(office, 'joe');
  await ute.context.setOffline(false);
  await fetchNews(ute.page);
  await press(ute.page, '#m-docd', 'Email Invoice');
  await press(ute.page, 'dialog', 'Send');
  await expectMessage(ute.page, 'Email sent to ida@example.com');
  // Both carry INV-003. The ute's invoice was already on a PDF under that number, so it isn't
  // given another when the office turns out to have used the same one.
  for (const name of ['ida', 'joe']) expect(await subjectTo(name)).toContain('INV-003');
});

test('a business of thousands comes down whole, page by page', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  const customers = Array.from({ length: 2500 }, (_, at) => ({ id: `c${at}`, name: `No. ${at}` }));
  await storeRecords(app, 'cust', 'bob@example.com', customers);
  const ute = await app.openDevice();
  const pages: number[] = [];
  // Listening starts before the login, so that the first answer is counted too.
  ute.page.on('response', async (response) => {
    if (response.request().method() !== 'GET' || !response.url().includes('/vlm_records')) return;
    // The page goes on asking for news, and there is none.
    const { length } = await response.json();
    if (length) pages.push(length);
  });
  await logIn(ute.page, 'bob@example.com');
  await ute.page.click('.nb[data-s="clients"]');
  await ute.page.waitForSelector('#client-list .card');
  // The 2500 records are expected in three answers that hold anything. A device that stopped after
  // the first would show customers and still lack most of them.
  await expect.poll(() => pages).toHaveLength(3);

  await ute.page.click('#quick-add-btn');
  await ute.page.click('#qa-newquote');
  await ute.page.click('#d-cust-btn');
  // The picker counts what the device itself holds, so this shows that the three answers were put
  // together without loss.
  await ute.page.waitForSelector('text=2500 to choose from');
});

test('an invoice comes back when somebody was paid for it before they heard that it was deleted', async () => {
  const email = 'ida@example.com';
  const devices = await twoDevices(email);
  const [{ page: office }, { page: ute, context }] = devices;
  await storeRecords<Job>(app, 'jobs', email, [
    { id: 'deck', date: todayStr(), status: 'invoiced', price: 90, customerName: 'Flo' },
  ]);
  const items = [{ id: 'deck', desc: 'Deck', qty: 1, price: 90 }];
  const cash = { id: 'p', amount: 30, date: new Date().toISOString(), method: 'cash' };
  // 30 of the 90 is already paid, which leaves 60 for the ute to settle and gives the office
  // something to be warned about.
  const paid = { payments: [cash], amountPaid: 30 };
  const ofJob = { jobId: 'deck', customerName: 'Flo', pieces: [{ id: 'deck' }] };
  await storeRecords<Doc>(app, 'docs', email, [
    { id: 'bill', number: 'INV-001', type: 'invoice', status: 'sent', items, ...ofJob, ...paid },
  ]);
  for (const { page } of devices) {
    await fetchNews(page);
    await openTab(page, 'docs');
    await page.click('#s-docs .card:has-text("INV-001")');
  }
  await context.setOffline(true);
  // Marked as paid without a connection, before the office deletes the invoice, so neither side
  // knows what the other is doing.
  await press(ute, '#m-docd', 'Mark Paid');

  await press(office, '#m-docd', 'Edit');
  // Turning the invoice into a quote would drop the payment just as deleting it does, so the same
  // warning is due. It is cancelled here to leave the invoice for the deletion.
  await office.selectOption('#d-type', 'quote');
  await press(office, '#m-doc', 'Save & preview');
  await office.waitForSelector('dialog:has-text("$30.00 has been paid on it and won’t count")');
  await press(office, 'dialog', 'Cancel');
  await press(office, '#m-doc', 'Delete');
  await office.waitForSelector('dialog:has-text("$30.00 has been paid on it and won’t count")');
  await press(office, 'dialog', 'Delete');
  const docs = () => stored<Doc>(app, 'docs', email);
  // The deletion has to have reached the backend before the ute reconnects; otherwise the payment
  // wouldn't meet a deleted invoice.
  await expect.poll(docs).toEqual([]);

  await context.setOffline(false);
  // The payment wins over the deletion: the invoice is back with the 30 from before and the 60
  // from the ute, 90 together.
  await expect.poll(docs).toMatchObject([{ type: 'invoice', status: 'paid', amountPaid: 90 }]);
  await fetchNews(office);
  await press(office, '#s-docs', '✓ Finalised');
  await office.waitForSelector('#s-docs .card:has-text("INV-001")');
  // The job follows its invoice, from invoiced to paid, although the office had deleted that
  // invoice in between.
  await expect.poll(async () => (await stored<Job>(app, 'jobs', email))[0]?.status).toBe('paid');
});

test('a job that one opens again stays booked, whatever the other one sends or is paid meanwhile', async () => {
  const email = 'hal@example.com';
  const devices = await twoDevices(email);
  const [{ page: office }, { page: ute, context }] = devices;
  // A minute in the past, so that opening the job again during the test is clearly later than its
  // completion.
  const doneAt = new Date(Date.now() - 60_000).toISOString();
  const ofJob = { jobId: 'deck', customerName: 'Flo', custEmail: 'flo@example.com' };
  await storeRecords<Job>(app, 'jobs', email, [
    { id: 'deck', date: todayStr(), status: 'invoiced', doneAt, price: 90, customerName: 'Flo' },
  ]);
  const line = { id: 'l', desc: 'Deck', qty: 1, price: 90 };
  const invoice = { id: 'bill', number: 'INV-001', type: 'invoice', status: 'sent' } as const;
  const extra = { id: 'rail', number: 'QT-002', type: 'quote', status: 'draft' } as const;
  await storeRecords<Doc>(app, 'docs', email, [
    { ...invoice, items: [line], pieces: [{ id: 'deck' }], sentAt: doneAt, ...ofJob },
    { ...extra, items: [line], ...ofJob },
  ]);
  const status = async () => (await stored<Job>(app, 'jobs', email))[0]?.status;
  // Goes round the devices twice, because what the ute sends in the first round reaches the
  // office, whose turn came earlier, in the second.
  const bothHear = async () => {
    for (const { page } of [...devices, ...devices]) await fetchNews(page);
  };
  await bothHear();

  // The payment is marked on the ute while it can't send, and the office opens the job again
  // afterwards. When the payment arrives at last, it must not close the job.
  await context.setOffline(true);
  await ute.click('.nb[data-s="docs"]');
  await ute.click('#s-docs .card:has-text("INV-001")');
  await press(ute, '#m-docd', 'Mark Paid');
  await office.click('.nb[data-s="jobs"]');
  await office.click('#jobs-list .card-title');
  await press(office, '#jd-foot', 'Re-open');
  await press(office, '#m-jobd', 'Back');
  await context.setOffline(false);
  // The invoice has to count as paid; what must not follow from it is a change to the job.
  await expect
    .poll(async () => (await stored<Doc>(app, 'docs', email))[0])
    .toMatchObject({ status: 'paid' });
  // This quote belongs to the same job, so sending it is a second occasion on which the job's
  // status could be overwritten.
  await ute.click('#s-docs .card:has-text("QT-002")');
  await press(ute, '#m-docd', 'Email Quote');
  await press(ute, 'dialog', 'Send');
  await expectMessage(ute, 'Email sent');
  await press(ute, '#m-docd', 'Back');
  await bothHear();
  for (const { page } of devices) {
    await page.click('.nb[data-s="week"]');
    await page.waitForSelector('.tlr:has-text("Flo"):has-text("Confirmed")');
  }
  // The backend must agree with the two screens: the reopened job is booked, neither paid nor
  // quoted.
  expect(await status()).toBe('confirmed');

  await ute.click('[data-id="deck"] [title="Done"]');
  // Finishing the job a second time takes it straight to paid, as its invoice has been settled in
  // the meantime.
  await expect.poll(status).toBe('paid');
});

test('whoever sends an invoice hears first what others have done to it', async () => {
  const email = 'owner@example.com';
  const [{ page }, { page: office }] = [await app.openDevice(), await app.openDevice()];
  await signUp(page, email);
  await signUp(office, 'office@example.com');
  // Makes the second account a live member of the first one's business directly in the database.
  // The two conditions on the emails narrow the pairs of users to the one that is meant.
  await app.backend.database.query(
    `insert into business_members (owner_uid, member_uid, display_name, role, status)
     select owner.id, member.id, 'Ann', 'office', 'live' from auth.users owner, auth.users member
     where owner.email = $1 and member.email = 'office@example.com'`,
    [email],
  );
  const invoice = (number: string, price: string): Doc => ({
    id: number,
    number,
    type: 'invoice',
    status: 'draft',
    date: todayStr(),
    custEmail: 'sue@example.com',
    items: [{ desc: 'Tap', qty: '1', price }],
  });
  await storeRecords(app, 'docs', email, [invoice('INV-001', '100'), invoice('INV-002', '100')]);
  const open = async (on: Page, number: string) => {
    await openTab(on, 'docs');
    await on.click(`#s-docs .card:has-text("${number}")`);
  };
  const send = async (on: Page) => {
    await press(on, '#m-docd', 'Email Invoice');
    // It has no photos.
    await press(on, 'dialog', 'Send');
  };
  // Both accounts were signed in before the membership and the invoices existed, so the pages
  // start afresh to pick them up.
  for (const device of [page, office]) await device.reload();
  await open(page, 'INV-001');
  // The owner's device asks for no news by itself.
  await stopTime(page);
  await open(office, 'INV-001');
  await send(office);
  await expectMessage(office, 'Email sent to sue@example.com ✓');
  // Unless the office's sending is stored first, the owner's device could ask the backend and
  // rightly hear that nothing has happened.
  await expect
    .poll(() => stored<Doc>(app, 'docs', email))
    .toContainEqual(expect.objectContaining({ id: 'INV-001', status: 'sent' }));

  // The owner's window still shows a draft. Pressing the button has to ask the backend first, and
  // the question then names who sent it.
  await send(page);
  await page.getByText(/^Ann sent it (at|on) .+\. Send it again\?$/).waitFor();
  await press(page, 'dialog', 'Cancel');
  await press(page, '#m-docd', 'Back');

  await open(page, 'INV-002');
  // Replaces the invoice behind the open window, which still shows 100. The question has to name
  // the new price before anything is mailed.
  await storeRecords(app, 'docs', email, [invoice('INV-002', '300')]);
  await send(page);
  await page.getByText('INV-002 comes to $300.00 now. Send it?').waitFor();
  await press(page, 'dialog', 'Send');
  await expectMessage(page, 'Email sent to sue@example.com ✓');
  const mails = await allMail(app.backend.database.query);
  const bills = mails.filter(({ to }) => to === 'sue@example.com');
  // Two mails, the later one first: the owner's cancelled attempt at INV-001 has added none.
  expect(bills.map(({ subject }) => subject)).toEqual([
    expect.stringContaining('INV-002'),
    expect.stringContaining('INV-001'),
  ]);
  expect(bills[0]!.html).toContain('$300.00');
});

test('an invoice stands as its customer got it, and whoever hadn’t heard of that reads so', async () => {
  const email = 'stan@example.com';
  const [{ page: office }, { page: ute, context }] = await twoDevices(email);
  // At 10 percent GST the 4000 comes to $4,400.00, the amount that both messages name as what the
  // customer got.
  const invoice = (number: string): Doc => ({
    id: number,
    number,
    type: 'invoice',
    status: 'draft',
    gst: '10',
    customerName: 'Flo',
    items: [{ id: 'l1', desc: 'Deck', qty: '1', price: '4000' }],
  });
  await storeRecords(app, 'docs', email, [invoice('INV-001'), invoice('INV-002')]);
  const open = async (page: Page, number: string) => {
    await openTab(page, 'docs');
    await page.click(`#s-docs .card:has-text("${number}")`);
  };
  // Returns once the backend holds the invoice as sent, so that whatever the ute does or fetches
  // next really comes after it.
  const send = async (number: string) => {
    await open(office, number);
    await press(office, '#docd-foot', 'Mark Sent');
    await expect
      .poll(() => stored<Doc>(app, 'docs', email))
      .toContainEqual(expect.objectContaining({ id: number, status: 'sent' }));
    await press(office, '#m-docd', 'Back');
  };
  // Needs the ute's editor open on an invoice with one line, as it fills the fields of the second,
  // which are numbered from 0.
  const addWork = async () => {
    await press(ute, '#m-doc', '+ Add Line');
    await ute.fill('#d-line-desc-1', 'Handrail');
    await ute.fill('#d-line-price-1', '200');
    await press(ute, '#m-doc', 'Save & preview');
  };
  for (const page of [office, ute]) await fetchNews(page);

  // In the first case the ute saves its change offline while the office has already sent the
  // invoice. The change comes too late, so the ute is told and shown the invoice as it went out.
  await context.setOffline(true);
  await send('INV-001');
  await open(ute, 'INV-001');
  await press(ute, '#docd-foot', 'Edit');
  await addWork();
  await context.setOffline(false);
  await fetchNews(ute);
  const text = 'INV-001 had gone out at $4,400.00 before you changed it. It stands as it was sent.';
  await press(ute, `dialog:has-text("${text}")`, 'OK');
  await press(ute, '#m-docd', 'Back');

  await open(ute, 'INV-002');
  // In the second case the editor is open before the office sends, and the news arrives while it
  // is still open. Saving happens with that knowledge at hand, so the change is kept and the user
  // is asked to send again.
  await press(ute, '#docd-foot', 'Edit');
  await send('INV-002');
  await fetchNews(ute);
  await addWork();
  await expectMessage(ute, 'INV-002 has gone out meanwhile, at $4,400.00. Send it again.');
  // INV-001 is left with the one line it was sent with, and INV-002 has the added one. Comparing
  // arrays this way also checks their length, so an extra line on the first would fail.
  await expect
    .poll(async () => {
      for (const page of [office, ute]) await fetchNews(page);
      return stored<Doc>(app, 'docs', email);
    })
    .toMatchObject([{ items: [{ desc: 'Deck' }] }, { items: [{}, { desc: 'Handrail' }] }]);
});

test.each(['Mark Sent', 'Email Quote'])(
  'what was noted on a visit outlasts the other one’s “%s”',
  async (button) => {
    // The first four letters of the button give the two runs different accounts: “mark” and
    // “emai”.
    const email = `${button.slice(0, 4).toLowerCase()}@example.com`;
    const devices = await twoDevices(email);
    const [{ page: office }, { page: ute, context }] = devices;
    const quote = { id: 'deck', number: 'QT-001', type: 'quote', status: 'draft' } as const;
    const visit = { visitDate: todayStr(), customerName: 'Flo', custEmail: 'flo@example.com' };
    const items = [{ id: 'l1', desc: 'Deck', qty: '1', price: '4000' }];
    await storeRecords<Doc>(app, 'docs', email, [{ ...quote, ...visit, items }]);
    for (const { page } of devices) await fetchNews(page);

    await context.setOffline(true);
    await openTab(ute, 'week');
    await ute.click('.tl-visit button:has-text("Flo")');
    await press(ute, '#m-visitd', '+ Add Photo');
    // A small piece of the screen serves as a real PNG, so no picture has to be kept beside the
    // tests.
    const buffer = await ute.screenshot({ clip: { x: 0, y: 0, width: 40, height: 40 } });
    const photo = { name: 'photo.png', mimeType: 'image/png', buffer };
    await ute.setInputFiles('#picker-gallery', photo);
    await ute.waitForSelector('#m-visitd .photo');
    await press(ute, '#photo-picker-sheet', 'Cancel');
    await ute.click('text=+ Add site note');
    await ute.keyboard.type('Gate code 4471');
    await press(ute, '#m-visitd', 'Save Note');
    await press(ute, '#m-visitd', 'Price this quote');
    await press(ute, '#m-doc', '+ Add Line');
    await ute.fill('#d-line-desc-1', 'Handrail');
    await ute.fill('#d-line-price-1', '200');
    await press(ute, '#m-doc', 'Save & preview');

    await openTab(office, 'docs');
    await office.click('#s-docs .card:has-text("QT-001")');
    await press(office, '#m-docd', button);
    if (button === 'Email Quote') await press(office, 'dialog', 'Send');
    const docs = () => stored<Doc>(app, 'docs', email);
    // The quote goes out with its single line, as the office can't know of the ute's handrail yet.
    await expect.poll(docs).toMatchObject([{ status: 'sent', items }]);

    await context.setOffline(false);
    await press(ute, 'dialog:has-text("QT-001 has gone out without your change")', 'OK');
    const noted = { visitNotes: 'Gate code 4471', photos: [{}], items: [{}, { desc: 'Handrail' }] };
    // The ute's note, photo and extra line are all added to the quote, and it still counts as
    // sent. The dialog has told the ute that the customer hasn't seen the change.
    await expect.poll(docs).toMatchObject([{ status: 'sent', ...noted }]);
    // Both devices must show the result, so the office too gets the photo and the line that it
    // knew nothing about when it sent the quote.
    for (const { page } of devices) {
      await fetchNews(page);
      await page.waitForSelector('#m-docd:has-text("Handrail") .photo');
    }
  },
);

test('a payment that was taken back doesn’t count again once its invoice is sent', async () => {
  const email = 'pat@example.com';
  const { page, context } = await app.openDevice();
  await signUp(page, email);
  const items = [{ id: 'l1', desc: 'Deck', qty: '1', price: '4400' }];
  const invoice = { id: 'deck', number: 'INV-001', type: 'invoice', status: 'sent' } as const;
  await saveElsewhere<Doc>(app, page, 'docs', email, [{ ...invoice, customerName: 'Flo', items }]);
  const docs = () => stored<Doc>(app, 'docs', email);
  await openTab(page, 'docs');
  await page.click('#s-docs .card:has-text("INV-001")');
  await press(page, '#m-docd', 'Mark Paid');
  // The payment has to be known to the backend before it is taken back, or there would be nothing
  // that could count again.
  await expect.poll(docs).toMatchObject([{ status: 'paid', amountPaid: 4400 }]);

  await context.setOffline(true);
  // A paid invoice is listed among the finalised ones, so that list has to be opened to find it
  // again.
  await press(page, '#s-docs', '✓ Finalised');
  await page.click('#s-docs .card:has-text("INV-001")');
  await press(page, '#m-docd', 'Edit');
  // Going back to draft takes the payment back, and marking it as sent follows while the device is
  // still offline. The backend therefore hears of both steps after the fact.
  await page.selectOption('#d-status', 'draft');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Mark Sent');
  await context.setOffline(false);
  // Nothing is paid in the end. If the backend's older copy were simply merged in, its 4400 would
  // turn up again on an invoice that is merely sent.
  await expect.poll(docs).toMatchObject([{ status: 'sent', amountPaid: 0 }]);
});
