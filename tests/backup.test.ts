/*
 * Takes backups through the real settings screen, restores them, and compares what the backend and
 * other devices hold afterwards. The tests share one running app but sign up an account each, so
 * their records stay apart. Data mostly gets in by writing to the backend and letting the page
 * fetch it; a file then comes from a download, is put into the file input and confirmed in a
 * dialog, after which the page reloads. Because uploads go on in the background, results in the
 * backend are polled for before they are checked once.
 */
import { readFile } from 'node:fs/promises';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Customer, Doc, Expense, Job, SettingsGroup, StoredRecord } from '#core/types';
import { largeBusiness } from './bench/large-business';
import {
  addCustomer,
  expectMessage,
  fetchNews,
  logIn,
  openSettings,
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

afterAll(() => app?.close());

/**
 * Leaves the settings by a reload, and returns once the starting screen is gone from the page.
 */
async function closeSettings(page: Page): Promise<void> {
  await page.reload();
  await page.waitForSelector('#starting', { state: 'detached' });
}

async function backUp(page: Page): Promise<Buffer> {
  // The wait begins before the press, or a quick download could be over before anybody listens.
  const downloading = page.waitForEvent('download');
  await press(page, '#m-set-account', '⬇ Back Up Now');
  const download = await downloading;
  expect(download.suggestedFilename()).toMatch(/^kestravon-backup-\d{8}-\d{4}\.json$/);
  return readFile(await download.path());
}

/** Chooses a backup file; what comes of it is for the caller to see. */
async function choose(page: Page, backup: Buffer | object): Promise<void> {
  // A buffer goes in byte by byte, so a test can offer something that isn't JSON; an object is
  // written as JSON first.
  const buffer = Buffer.isBuffer(backup) ? backup : Buffer.from(JSON.stringify(backup));
  const file = { name: 'backup.json', mimeType: 'application/json', buffer };
  await page.setInputFiles('#backup-file', file);
}

async function confirmRestore(page: Page): Promise<void> {
  // A confirmed restore reloads the page. Listening starts before the press so that the event
  // can't be missed, and callers go on with the fresh page.
  const loaded = page.waitForEvent('load');
  await press(page, 'dialog', 'Restore');
  await loaded;
}

/** What differs in a restored record; the places of coming jobs are looked up again by themselves. */
const OWN_WAYS = [
  '_u',
  '_when',
  '_unpaid',
  '_set',
  'lat',
  'lng',
  'geoKey',
  'googlePlaceId',
  'googleGeoKey',
];

/** The records of an account as the backend holds them. */
async function business(email: string, kinds: readonly string[]): Promise<Map<string, string>> {
  // A replacer for `JSON.stringify`: a property for which it returns undefined is left out of the
  // text. Entries of arrays lose their `id` in the same way, so a line item or log entry counts as
  // equal when the rest of it is.
  const lasting = (name: string, value: unknown) => {
    if (OWN_WAYS.includes(name)) return undefined;
    return Array.isArray(value) ? value.map((entry) => ({ ...entry, id: undefined })) : value;
  };
  const held = new Map<string, string>();
  for (const kind of kinds) {
    for (const record of await stored(app, kind, email)) {
      // The kind is part of the key because ids need to be unique within a kind alone. Records are
      // kept as text, so comparing two of them is a plain `===`, in which the order of properties
      // counts too.
      held.set(`${kind} ${record.id}`, JSON.stringify(record, lasting));
    }
  }
  return held;
}

/**
 * Removes the rows themselves instead of marking them as deleted, so a device that logs in
 * afterwards finds no trace of the business.
 */
async function emptyBackend(email: string): Promise<void> {
  await app.backend.database.query(
    'delete from vlm_records where user_id = (select id from auth.users where email = $1)',
    [email],
  );
}

// The file is taken while the invoice is merely sent. Every change after that is newer than the
// backup, and the restore must still win on this device, in the backend and on the phone.
test('a restore beats newer data everywhere; one that the device can’t store changes nothing', async () => {
  const email = 'ann@example.com';
  const [desktop, phone] = await Promise.all([app.openDevice(), app.openDevice()]);
  const { page } = desktop;
  await signUp(page, email);
  const invoice = { type: 'invoice', status: 'sent', number: 'INV-001', customerName: 'Cara Fox' };
  const items = [{ id: 'l1', desc: 'Gutter', qty: 1, price: 300 }];
  await storeRecords<Doc>(app, 'docs', email, [{ id: 'd1', ...invoice, items } as Doc]);
  await storeRecords<Customer>(app, 'cust', email, [{ id: 'c1', name: 'Cara Fox' }]);
  await fetchNews(page);
  await openSettings(page, 'Account');
  const file = await backUp(page);

  // Since then the invoice was paid, its customer deleted and another one added, elsewhere too.
  await storeRecords<Doc>(app, 'docs', email, [
    {
      id: 'd1',
      ...invoice,
      items,
      status: 'paid',
      amountPaid: 300,
      payments: [{ id: 'p1', amount: 300, date: '2026-12-20' }],
    } as Doc,
  ]);
  // A deletion is a mark, set in both the column and the payload, and the row stays.
  await app.backend.database.query(
    `update vlm_records set deleted = true, payload = payload || '{"deleted": true}'
     where record_id = 'c1'`,
  );
  await fetchNews(page);
  await logIn(phone.page, email);
  await addCustomer(phone.page, 'Added since');
  await fetchNews(page);
  // Customers marked as deleted don't show up here: Cara Fox is missing from the next expectation
  // although her row still exists.
  const names = async () => (await stored<Customer>(app, 'cust', email)).map(({ name }) => name);
  await expect.poll(names).toEqual(['Added since']);

  await choose(page, file);
  // Cancelling first also shows that the same file can be chosen again afterwards.
  await press(page, 'dialog', 'Cancel');
  // From here each write to IndexedDB in this page throws as a full disk would. The replacement
  // lives in the page's memory, so the next load brings the real `put` back.
  await page.evaluate(() => {
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('The disk is full', 'QuotaExceededError');
    };
  });
  await choose(page, file);
  await press(page, 'dialog', 'Restore');
  await page.waitForSelector('dialog:has-text("Nothing has been changed")');
  // Even the failed restore ends in a reload, so the list below is read from what the device
  // really kept.
  const loaded = page.waitForEvent('load');
  await press(page, 'dialog', 'OK');
  await loaded;
  await page.click('.nb[data-s="clients"]');
  await page.waitForSelector('.card:has-text("Added since")');
  await fetchNews(page);
  expect(await names()).toEqual(['Added since']);
  // Somebody adds another one right before, and this device hasn't heard of it.
  await addCustomer(phone.page, 'Added just now');
  // Both customers must have reached the backend before the restore starts, otherwise the late one
  // could arrive after it and prove nothing.
  await expect.poll(names).toHaveLength(2);

  await openSettings(page, 'Account');
  await choose(page, file);
  await confirmRestore(page);
  await expect.poll(names).toEqual(['Cara Fox']);
  await expect
    .poll(async () => (await stored<Doc>(app, 'docs', email))[0])
    .toMatchObject({ status: 'sent' });
  // Merging would have kept the payment of 300 while setting the status back. A missing list and
  // an empty one both count as no payments.
  expect((await stored<Doc>(app, 'docs', email))[0]!.payments ?? []).toEqual([]);
  await fetchNews(phone.page);
  await phone.page.waitForSelector('.card:has-text("Cara Fox")');
  expect(await phone.page.isVisible('.card:has-text("Added since")')).toBe(false);
});

// Does the same day's work twice, with a restore in between. What the first round created (the
// next visit, the second expense, the invoice) must vanish with the restore and then be created
// again, once each, without the first round's payment.
test('the day after a restore brings what the day after the backup had brought', async () => {
  const email = 'dee@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const photo = { id: 'p1', label: 'before', pending: true } as const;
  const visit = { seriesId: 's_j1', seriesFreq: '7', date: todayStr(), time: '09:00' } as const;
  const job: Job = { id: 'j1', status: 'confirmed', customerName: 'Jo', photos: [photo], ...visit };
  const rent = { recurring: true, recurFreq: 'monthly', seriesId: 'se_1', gst: '10' } as const;
  const items = [{ id: 'l1', desc: 'Gutter', qty: 1, price: 300 }];
  const quote = { type: 'quote', number: 'QT-001', status: 'sent', customerName: 'Cara' } as const;
  // With a start 40 days ago the entry of the following month is due, as no month is longer than
  // 31 days, and the one after that isn't yet. That makes two entries in all.
  const entry: Expense = { id: 'e1', amount: '89', date: addDays(todayStr(), -40), ...rent };
  await storeRecords<Job>(app, 'jobs', email, [job]);
  await storeRecords<Expense>(app, 'exp', email, [entry]);
  await storeRecords<Doc>(app, 'docs', email, [{ id: 'q1', ...quote, items }]);
  await fetchNews(page);
  await openSettings(page, 'Account');
  const backup = JSON.parse((await backUp(page)).toString());
  // It's from before the second month's entry fell due.
  backup.keys.vlm_exp = [entry];
  await closeSettings(page);

  // Finishing the visit makes the next one of its series, and turning the quote into an invoice
  // gives INV-001. The second round waits for that number as well, so a restore has to free it.
  const work = async () => {
    await page.click('.nb[data-s="week"]');
    await page.click('.tl-name:has-text("Jo")');
    await press(page, '#jd-foot', 'Done');
    await page.click('.nb[data-s="docs"]');
    await page.click('.card:has-text("QT-001")');
    await press(page, '#m-docd', 'Invoice');
    await page.waitForSelector('#m-docd:has-text("INV-001")');
  };
  const visits = async () => (await stored<Job>(app, 'jobs', email)).map(({ status }) => status);
  const entries = async () => (await stored<Expense>(app, 'exp', email)).length;
  const invoices = async () =>
    (await stored<Doc>(app, 'docs', email)).filter(({ type }) => type === 'invoice');
  await work();
  await press(page, '#m-docd', 'Mark Paid');
  await expect.poll(visits).toEqual(['done', 'confirmed']);
  await expect.poll(entries).toBe(2);
  await expect.poll(invoices).toMatchObject([{ status: 'paid', amountPaid: 300 }]);
  // Another device has meanwhile uploaded the photo, which the backup still holds as pending.
  const uploaded = { id: 'p1', label: 'before', url: `${app.backend.address}/p1.png` } as const;
  const [done] = await stored<Job>(app, 'jobs', email);
  const photos = [uploaded];
  await saveElsewhere<Job>(app, page, 'jobs', email, [{ ...done!, photos, _u: Date.now() }]);

  await openSettings(page, 'Account');
  await choose(page, backup);
  await confirmRestore(page);
  await expect.poll(visits).toEqual(['confirmed']);
  await expect.poll(invoices).toEqual([]);
  await work();
  await expect.poll(visits).toEqual(['done', 'confirmed']);
  await expect.poll(entries).toBe(2);
  // It's a draft this time because nobody presses Mark Paid in the second round.
  await expect.poll(invoices).toMatchObject([{ status: 'draft' }]);
  // Two more fetches give surplus visits or entries the chance to appear; the counts must stay as
  // they are.
  await fetchNews(page);
  await fetchNews(page);
  expect(await visits()).toEqual(['done', 'confirmed']);
  expect(await entries()).toBe(2);
  expect((await invoices())[0]!.payments ?? []).toEqual([]);
  // The photo is an exception to the restore: its uploaded address survives, since the older
  // pending state would lose it.
  expect((await stored<Job>(app, 'jobs', email))[0]!.photos).toMatchObject([uploaded]);
});

// Tries files from the plainly wrong to the merely old: no JSON, a version of the wrong type,
// another owner, and finally one with outdated shapes.
test('only this account’s backups are taken, those of older versions too', async () => {
  const email = 'old@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  // These records are there before the restore, so that old shapes have to replace something and
  // not just fill a gap.
  await storeRecords<SettingsGroup>(app, 'settings', email, [{ id: 'biz', name: 'Now' }]);
  await storeRecords(app, 'odometer', email, [{ id: 'v1:2024-07-01', vid: 'v1', start: 5 }]);
  await storeRecords(app, 'recur_stop', email, [{ id: 'se_1' }]);
  await fetchNews(page);
  const [user] = await app.backend.database.query<{ id: string }>(
    'select id from auth.users where email = $1',
    [email],
  );
  const backup = { app: 'kestravon', v: 1, owner: user!.id, keys: {} };
  await openSettings(page, 'Account');
  await choose(page, Buffer.from('%PDF'));
  await expectMessage(page, 'That’s not a Kestravon backup file');
  // The version has to be a number; the text '1' is turned down with the same message as a PDF.
  await choose(page, { ...backup, v: '1' });
  await expectMessage(page, 'That’s not a Kestravon backup file');
  await choose(page, { ...backup, owner: 'somebody else' });
  await page.waitForSelector('dialog:has-text("This backup belongs to a different account")');
  await press(page, 'dialog', 'OK');

  // Here the settings are one object, odometer readings are keyed by date without a vehicle,
  // stopped series are bare ids, and a job's id is a number. The restore has to convert each to
  // the records of today.
  await choose(page, {
    ...backup,
    keys: {
      vlm_settings: { name: 'As it was', gstRegistered: true },
      vlm_odometer: { '2024-07-01': { start: 41_000 } },
      vlm_recur_stop: ['se_1'],
      vlm_jobs: [{ id: 7, type: 'Gutters' }],
    },
  });
  await page.waitForSelector('dialog:has-text("Restore the backup from this file?")');
  await confirmRestore(page);
  await expect.poll(() => stored(app, 'jobs', email)).toMatchObject([{ type: 'Gutters' }]);
  await fetchNews(page);
  // The one settings object comes out as two groups, with `gstRegistered` under `tax`. Arrays must
  // match in length too, so the `restore` record is expected and a fourth one would fail.
  expect(await stored(app, 'settings', email)).toMatchObject([
    { id: 'biz', name: 'As it was' },
    { id: 'restore' },
    { id: 'tax', gstRegistered: true },
  ]);
  // A single reading is left: 41,000 has taken the place of the 5 instead of standing beside it.
  expect(await stored(app, 'odometer', email)).toMatchObject([{ start: 41_000 }]);
  expect(await stored(app, 'recur_stop', email)).toMatchObject([{ id: 'se_1' }]);
});

test('the owner’s open app stores a snapshot a day, and each can be brought back', async () => {
  const email = 'cy@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  await addCustomer(page, 'Kept');
  const snapshots = () =>
    app.backend.database.query<{ local_day: Date; suspect: boolean }>(
      `select local_day, suspect from vlm_backups join auth.users on users.id = user_id
       where email = $1 order by taken_at`,
      [email],
    );
  // Lets the test move the page's clock, so that a day passes in moments.
  await page.clock.install();
  await page.clock.fastForward(40_000);
  await expect.poll(snapshots).toHaveLength(1);
  // Another 40 seconds on the same day must not add a snapshot. The list of exactly two further
  // down would show it.
  await page.clock.fastForward(40_000);

  await page.click('.nb[data-s="clients"]');
  await page.click('.card:has-text("Kept")');
  await press(page, '#m-client', 'Delete');
  await press(page, 'dialog', 'Delete');
  // The day after, with its only client gone, the business is much smaller, which marks the second
  // snapshot as suspect.
  await page.clock.fastForward(24 * 3_600_000);
  await page.clock.fastForward(40_000);
  await expect
    .poll(async () => (await snapshots()).map(({ suspect }) => suspect))
    .toEqual([false, true]);

  await openSettings(page, 'Account');
  // The cards run from the newest to the oldest, against the order of the query, so the last card
  // is the snapshot that still has the client.
  const cards = page.locator('#backup-cloud .card');
  await expect
    .poll(() => cards.allInnerTexts())
    .toEqual([
      expect.stringContaining('Much smaller than the one before it'),
      expect.stringContaining('0 jobs, 0 quotes/invoices, 1 clients'),
    ]);
  await cards.last().click();
  await page.waitForSelector('dialog:has-text("It holds 0 jobs, 0 quotes/invoices, 1 clients")');
  await press(page, 'dialog', 'Restore');
  await expect
    .poll(async () => (await stored<Customer>(app, 'cust', email)).map(({ name }) => name))
    .toEqual(['Kept']);
});

test('a business of thousands comes back on an empty device and reaches the backend whole', async () => {
  const email = 'busy@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const kinds: string[] = [];
  for (const [kind, records] of Object.entries(largeBusiness())) {
    // Enough for several pages down and several requests up.
    const some = (records as StoredRecord[]).filter((_, at) => at % 20 === 0);
    // Each twentieth of the 53,000 records leaves 750 jobs, 500 documents, 150 clients, 1000 trips
    // and 250 expenses, the first three of which the message below repeats.
    await storeRecords(app, kind, email, some);
    kinds.push(kind);
  }
  await fetchNews(page);
  const before = await business(email, kinds);
  await openSettings(page, 'Account');
  const file = await backUp(page);
  await expectMessage(page, 'Backup ready ✓ 750 jobs, 500 documents, 150 clients');
  // With the old device closed, whatever reaches the emptied backend must come from the fresh one.
  await page.context().close();

  await emptyBackend(email);
  const fresh = (await app.openDevice()).page;
  await logIn(fresh, email);
  await openSettings(fresh, 'Account');
  // A restore waits for nobody: it's refused until the device has the business.
  await fetchNews(fresh);
  await fresh.waitForSelector('#ptr', { state: 'hidden' });
  await choose(fresh, file);
  await fresh.waitForSelector('dialog:has-text("This device holds 0 jobs, 0 quotes/invoices")');
  await confirmRestore(fresh);
  await fresh.click('.nb[data-s="clients"]');
  await fresh.waitForSelector('#s-clients .card');
  // Waits for the number of records first, asking once a second because each look reads the whole
  // business.
  await expect
    .poll(async () => (await business(email, kinds)).size, { interval: 1000 })
    .toBe(before.size);
  const after = await business(email, kinds);
  // A record that never arrived gives undefined and counts as different too. One example is enough
  // for the failure message, which could otherwise run to thousands of lines.
  const different = [...before].filter(([id, record]) => after.get(id) !== record);
  expect(different.slice(0, 1)).toEqual([]);
});
