/*
 * Puts the app through a backend that can't be reached, storage that is full or damaged and a
 * database that doesn't open, and checks that it says what is wrong and keeps what was entered.
 * Trouble is made in two ways: routes of the browser context answer for the backend, and scripts
 * in the page replace methods of the browser's storage. Several tests move the page's clock
 * forward to bring on a retry or a time limit. The order of breaking, reloading and repairing
 * matters, because a reload drops what the page held in memory.
 */
import type { Page, Route } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Customer } from '#core/types';
import {
  addCustomer,
  expectMessage,
  logIn,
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

const BACKEND = /\/v1\//;

async function expectCustomer(page: Page, name: string): Promise<void> {
  await page.click('.nb[data-s="clients"]');
  await page.waitForSelector(`.card:has-text("${name}")`);
}

/** Waits until the backend holds a customer. */
async function expectUploaded(name: string): Promise<void> {
  await expect
    .poll(() => stored<Customer>(app, 'cust'))
    .toContainEqual(expect.objectContaining({ name }));
}

// Three kinds of trouble: a request that fails at once, one that hangs because its handler does
// nothing with the route, and one that succeeds with a web page where the app expects data.
test.each<[what: string, answer: (route: Route) => unknown]>([
  ['is away', (route) => route.abort()],
  ['takes its time', () => {}],
  [
    'is hidden behind a log-in page',
    (route) => route.fulfill({ body: '<p>Wifi</p>', contentType: 'text/html' }),
  ],
])('the app opens and loses nothing while the backend %s', async (what, answer) => {
  const { context, page } = await app.openDevice();
  await signUp(page, `${what.replaceAll(' ', '-')}@example.com`);
  // The route belongs to the context, so it outlasts the reload and would also hold for the page
  // opened later, if it weren't lifted before that.
  await context.route(BACKEND, answer);
  await page.reload();
  await page.waitForSelector('#starting', { state: 'detached' });
  expect(await page.isVisible('#s-week')).toBe(true);
  await addCustomer(page, what);
  // The window closes at once, and opens again when all is well.
  await page.close();
  await context.unroute(BACKEND);
  // A new page in the same context has the storage of the closed one. The customer can reach the
  // backend from nowhere else.
  await (await context.newPage()).goto(app.backend.address);
  await expectUploaded(what);
});

test('a new device keeps trying until it has the business', async () => {
  await signUp((await app.openDevice()).page, 'ann@example.com');
  await storeRecords(app, 'cust', 'ann@example.com', [{ id: 'c1', name: 'From before' }]);
  const { context, page } = await app.openDevice();
  // Installed before the login, so that the wait before the next attempt runs on this clock and
  // can be skipped.
  await page.clock.install();
  await context.route('**/vlm_records*', (route) => route.abort());
  await logIn(page, 'ann@example.com');
  await expectMessage(page, 'Couldn’t load your business yet — Kestravon keeps trying');
  await context.unroute('**/vlm_records*');
  await page.clock.fastForward(15_000);
  await expectCustomer(page, 'From before');
});

test('a full device says so and stores what it owes as soon as there is room', async () => {
  const { context, page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  await page.clock.install();
  // The real `put` is kept in a closure, and `makeRoom` brings it back. The replacement lives in
  // the loaded page, so a reload would end the shortage too early.
  await page.evaluate(() => {
    const { put } = IDBObjectStore.prototype;
    IDBObjectStore.prototype.put = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
    Object.assign(window, { makeRoom: () => (IDBObjectStore.prototype.put = put) });
  });
  // The backend stays out of reach until the end of the test, so what is shown after the reload
  // must come from the device.
  await context.route(BACKEND, (route) => route.abort());
  await addCustomer(page, 'One too many');
  await expectMessage(page, 'Device storage full — saved to cloud only');
  await context.setOffline(true);
  await addCustomer(page, 'Nowhere else');
  await expectMessage(page, 'Device storage full and no signal');
  await context.setOffline(false);
  await expectCustomer(page, 'One too many');
  await page.evaluate('makeRoom()');
  // The waiting changes have to be written before the reload, as until then they exist in the
  // page's memory alone.
  await page.clock.fastForward(30_000);
  await page.reload();
  await expectCustomer(page, 'One too many');
  await expectCustomer(page, 'Nowhere else');
});

test('a device without room for a login says at the start why nobody is logged in', async () => {
  const { context, page } = await app.openDevice();
  // An init script runs before the page's own scripts on later loads, hence the reload that
  // follows. It closes both IndexedDB and web storage to the login.
  await context.addInitScript(() => {
    IDBObjectStore.prototype.put = Storage.prototype.setItem = () => {
      throw new DOMException('', 'QuotaExceededError');
    };
  });
  await page.reload();
  await signUp(page, 'eve@example.com');
  await page.reload();
  await page.waitForSelector('#auth-err:has-text("its storage may be full")');
});

test('a list that can’t be read any more comes back from the backend', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'cy@example.com');
  await addCustomer(page, 'Still there');
  await expectUploaded('Still there');
  await page.click('#quick-add-btn');
  await page.click('#qa-newquote');
  await page.fill('#d-cname', 'Kelby Roofing');
  await press(page, '#m-doc', 'Save & preview');
  await page.evaluate(async () => {
    const opening = indexedDB.open('kestravon');
    await new Promise((resolve) => opening.addEventListener('success', resolve));
    const writing = opening.result.transaction('values', 'readwrite');
    const store = writing.objectStore('values');
    // The text breaks off in the middle of a string, so parsing it as JSON throws.
    store.put('[{"id":"c', 'vlm_cust');
    // The device has long had everything that the backend holds.
    const owner = store.get('quorvel_data_owner');
    // With the cursor in 2100, asking for what changed since would bring nothing. The customer
    // comes back only if the damaged list makes the app fetch from the start again.
    owner.addEventListener('success', () => {
      store.put('2100-01-01', `quorvel_sync_cursor_${owner.result}`);
    });
    // Waiting for the transaction, not just for the requests, makes sure that the writes are in
    // place before the page reloads.
    await new Promise((resolve) => writing.addEventListener('complete', resolve));
    opening.result.close();
  });
  await page.reload();
  await expectCustomer(page, 'Still there');
});

test('a start that gets nowhere says so', async () => {
  const { page } = await app.openDevice();
  await page.clock.install();
  await page.addInitScript(() => {
    // A bare event target fires neither success nor error, so opening the database stays undecided
    // until the app's patience runs out.
    IDBFactory.prototype.open = () => new EventTarget() as IDBOpenDBRequest;
  });
  await page.reload();
  await page.clock.fastForward(20_000);
  await page.waitForSelector('text=Kestravon couldn’t start. Your data is still on this device.');
});
