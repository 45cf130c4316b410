/*
 * Takes new businesses through their first steps in a browser: saving a job, loading on a second
 * device, adding the details that a customer would miss, and getting a first quote out. One app
 * serves all the tests, and each signs up under its own e-mail address. Where another device or
 * the backend is involved, `fetchNews` makes a page catch up before the test looks at it.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import {
  fetchNews,
  logIn,
  openTab,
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

test('a date can be typed after a save that lacked everything', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'typist@example.com');
  await page.click('.nb[data-s="jobs"]');
  await press(page, '#s-jobs', '+ New');
  await press(page, '#m-job', 'Save Job');
  // The save with nothing filled in brings up the picker for a time, which has to be gone again
  // before the form beneath can be used.
  await page.waitForSelector('#m-slotpick.open');
  await page.press('#m-slotpick', 'Escape');
  await page.waitForSelector('#m-slotpick', { state: 'hidden' });
  await page.click('#j-when-toggle');
  await page.focus('#j-date');
  // The digits are typed one by one, as a person would: `fill` sets a date in one go and would not
  // notice a form that disturbs the field between two keys.
  await page.keyboard.type('02032027', { delay: 20 });
  await page.fill('#j-type', 'Deck');
  await press(page, '#m-job', 'Save Job');
  await page.waitForSelector('#jobs-list .card');
  // Only the year is checked, because 02/03 is 2 March or 3 February depending on the browser's
  // locale.
  expect(await page.textContent('#jobs-list .card')).toMatch(/2027/);
});

test('a device that can’t load its business says so, and shows it once it can', async () => {
  const email = 'second@example.com';
  const first = await app.openDevice();
  await signUp(first.page, email);
  const job = { id: 'j_1', date: todayStr(), time: '09:00', status: 'confirmed', type: 'Deck' };
  await storeRecords(app, 'jobs', email, [job]);

  const { page } = await app.openDevice();
  const rows = '**/rest/v1/vlm_records*';
  // The block stands before the login, so that not even the first load gets through. Only the
  // records are held back; signing in still works.
  await page.route(rows, (route) => route.abort());
  await logIn(page, email);
  await page.waitForSelector('#tl-list:has-text("Couldn’t load your business yet")');
  // A list that failed to load is not an empty one, and must not be passed off as such.
  expect(await page.textContent('#tl-list')).not.toContain('No upcoming jobs');
  await page.unroute(rows);
  await fetchNews(page);
  await page.waitForSelector('#tl-list .tlr:has-text("Deck")');
});

test('what a customer would miss is named until it’s there', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'beginner@example.com');
  await page.click('.nb[data-s="docs"]');
  await press(page, '#s-docs', '+ New');
  await page.fill('#d-cname', 'Jo');
  await page.fill('#d-line-price-0', '80');
  await press(page, '#m-doc', 'Save & preview');
  await page.waitForSelector('#m-docd .missing:has-text("no business name or ABN")');
  await press(page, '#m-docd', 'Add');
  await page.fill('#s-name', 'Reed Roofing');
  await page.fill('#s-abn', '51 824 753 556');
  await press(page, '#m-set-business', '✓ Save Settings');
  // The preview beneath the settings has to follow the save without being opened again. `detached`
  // asks that the hint is gone from the document, not merely hidden.
  await page.waitForSelector('#m-docd .missing', { state: 'detached' });
  await page.waitForSelector('#m-docd :text("Reed Roofing")');
});

test('the invoice of the first job says what it lacks before it goes out', async () => {
  const email = 'eager@example.com';
  const { page } = await app.openDevice();
  await signUp(page, email);
  const job = { id: 'j_1', date: todayStr(), status: 'confirmed', type: 'Tap', price: 80 };
  await saveElsewhere(app, page, 'jobs', email, [{ ...job, customerName: 'Jo' }]);
  await press(page, '.tlr[data-id="j_1"]', 'Done');
  await page.waitForSelector('#m-autoinv .missing:has-text("bank details")');
  await press(page, '#m-autoinv', 'Add');
  await page.fill('#s-name', 'Reed Roofing');
  await press(page, '#m-set-business', '✓ Save Settings');
  await press(page, '#needs-invoicing-section', 'Invoice');
  // The hint must still be there, as the bank details are still lacking, but without the business
  // name that was just given.
  await page.waitForSelector('#m-autoinv .missing:not(:has-text("business name"))');
});

test('a new business sees what it needs, until its first quote is out', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'newcomer@example.com');
  const isDone = '#first-steps button:has([aria-label="Done"])';
  await press(page, '#first-steps', 'Add your bank account or PayID');
  await page.fill('#s-payid', '0400 000 000');
  await press(page, '#m-set-money', '✓ Save Settings');
  await page.waitForSelector(isDone);
  // Exactly one step is ticked, so the payment details haven't ticked the quote as well.
  expect(await page.locator(isDone).allInnerTexts()).toEqual(['Add your bank account or PayID']);

  await press(page, '#first-steps', 'Send your first quote or invoice');
  await page.fill('#d-cname', 'Jo');
  await page.fill('#d-line-price-0', '80');
  await press(page, '#m-doc', 'Save & preview');
  await press(page, '#m-docd', 'Back');
  // A saved draft doesn't complete the step. Pressed again, it now leads to the list with that
  // draft instead of to another new form.
  await press(page, '#first-steps', 'Send your first quote or invoice');
  await page.click('#doc-list .card:has-text("Jo")');
  await press(page, '#m-docd', 'Mark Sent');
  await press(page, '#m-docd', 'Back');
  await openTab(page, 'week');
  // With the second step done as well, the whole list goes, not just its last button.
  await page.waitForSelector('#first-steps button', { state: 'detached' });
});

test('what a new business needs is closed on all its devices', async () => {
  const email = 'closer@example.com';
  const first = await app.openDevice();
  await signUp(first.page, email);
  // The steps must have been seen here first; otherwise the wait for their absence at the end
  // could pass before they were ever drawn.
  await first.page.waitForSelector('#first-steps button');
  const { page } = await app.openDevice();
  await logIn(page, email);
  await press(page, '#first-steps', 'Close for good');
  // The closing has to be stored before the first device asks for news, or there would be nothing
  // for it to fetch.
  await expect
    .poll(() => stored(app, 'settings', email))
    .toContainEqual(expect.objectContaining({ firstStepsClosed: true }));
  await fetchNews(first.page);
  await first.page.waitForSelector('#first-steps button', { state: 'detached' });
});
