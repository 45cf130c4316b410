/*
 * Checks the logbook of trips as a driver fills it in: by a press or a swipe on the schedule, by
 * answers about the odometer, and by hand. The tests sign up their own accounts on one shared app,
 * feed it jobs and settings, act on the page, and read the trips from the database through logged,
 * which orders them by odometer so that they compare as a chain. Much of it turns on distances
 * that come late, for want of signal or after a changed address, and on two devices writing the
 * same record.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, fmtDate, todayStr } from '#core/days';
import type { Doc, Job, Trip } from '#core/types';
import {
  asPhoneApp,
  expectMessage,
  fetchNews,
  logIn,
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

const today = todayStr();
const HOME = { id: 'ops', homeAddr: '1 Home St, Bardon QLD 4065' };

const TAP: Job = {
  id: 'tap',
  date: today,
  time: '08:00',
  type: 'Tap',
  price: 80,
  customerName: 'Jo',
  status: 'confirmed',
  address: '2 Bay St, Toowong QLD 4066',
};
const DECK: Job = {
  ...TAP,
  id: 'deck',
  time: '13:00',
  type: 'Deck',
  customerName: 'Priya',
  address: '9 Dock Rd, Chermside QLD 4032',
};
/**
 * A quote with a visit instead of a job. At 10:00 it falls between Tap at 08:00 and Deck at 13:00,
 * so the chain of drives has to lead through it.
 */
const VISIT: Doc = {
  id: 'visit',
  type: 'quote',
  number: 'Q1',
  customerName: 'Sam',
  visitDate: today,
  visitTime: '10:00',
  siteAddress: '4 Hill St, Ashgrove QLD 4060',
};

/**
 * Reads the table itself and not the page, so it shows what has reached the server. Deleted trips
 * are left out.
 */
async function logged(email: string): Promise<Trip[]> {
  const rows = await app.backend.database.query<{ payload: Trip }>(
    `select payload from vlm_records join auth.users on id = user_id
     where email = $1 and type = 'km' and not deleted`,
    [email],
  );
  // Start plus end tells a drive of 0 km from the next one, which begins at the same reading: 100
  // to 110, 110 to 110 and 110 to 125 give 210, 220 and 235. By the start alone the last two would
  // tie. A trip without readings counts as 0 and comes first.
  const odometer = ({ odoStart, odoEnd }: Trip) => (odoStart ?? 0) + (odoEnd ?? 0);
  return rows.map(({ payload }) => payload).sort((a, b) => odometer(a) - odometer(b));
}

async function swipe(page: Page, jobId: string): Promise<void> {
  const row = page.locator(`[data-id="${jobId}"] .tl-name`);
  // Clear of the message bar and the navigation.
  await row.evaluate((name) => name.scrollIntoView({ block: 'center' }));
  const { x, y } = (await row.boundingBox())!;
  // Touches go in through the DevTools protocol, which needs a Chromium browser, so that the page
  // gets real touch events and not a mouse drag.
  const finger = await page.context().newCDPSession(page);
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd', right = 0) =>
    finger.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: type === 'touchEnd' ? [] : [{ x: x + 10 + right, y: y + 10 }],
    });
  await send('touchStart');
  // The finger moves in three steps to 150 pixels right of where it landed, so the page sees a
  // drag under way and not one jump.
  for (const right of [30, 90, 150]) await send('touchMove', right);
  await send('touchEnd');
}

test('a day as it is worked: booked, timed, swiped done, and its logbook writes itself', async () => {
  const email = 'ann@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  const hours = { enabled: true, start: '07:00', end: '16:00' };
  // Days 0 and 6 are Sunday and Saturday. Giving them hours lets the day be planned whatever
  // weekday the test runs on.
  const everyDay = { id: 'schedule', workHours: { 0: hours, 6: hours } };
  await storeRecords(app, 'settings', email, [{ ...HOME, timerEnabled: true }, everyDay]);
  await storeRecords(app, 'docs', email, [VISIT]);
  // Rail is at Deck's address an hour later, which gives the drive of 0 km expected below.
  await storeRecords(app, 'jobs', email, [TAP, DECK, { ...DECK, id: 'rail', time: '14:00' }]);
  await storeRecords(app, 'todos', email, [{ id: 'td_1', text: 'Screws', date: today, ts: 1 }]);
  const yesterday = addDays(today, -1);
  const lastReading = { id: `v1:${yesterday}`, vid: 'v1', date: yesterday, start: 45_228 };
  await storeRecords(app, 'odometer', email, [lastReading]);
  await asPhoneApp({ context, page });
  // 4523 has a digit left out and lies far below yesterday's 45,228, so the page asks before it
  // takes it. 45230 lies 2 above and is recorded.
  await page.fill('#odo-reading', '4523');
  await page.press('#odo-reading', 'Enter');
  await press(page, 'dialog.ask', 'Change it');
  await page.fill('#odo-reading', '45230');
  await press(page, '#odo-prompt', 'Save Odometer Reading');
  await expectMessage(page, 'Odometer recorded: 45,230 ✓');

  await page.click('#tb-todos');
  await page.click('#m-todos .todo-tick');
  await press(page, '#m-todos', 'Back');
  await page.click('#quick-add-btn');
  await page.click('#qa-newjob');
  await page.fill('#j-cname', 'Dan');
  await page.fill('#j-addr', '5 Lake St, Toowong QLD 4066');
  await page.click('#j-when-btn');
  await page.click('.slot-best:has-text("least driving") button:has-text("Today · 11:00am")');
  await page.fill('#j-type', 'Gutter');
  await press(page, '#m-job', 'Save Job');
  const gutter = '.tlr:has-text("Dan")';

  await page.click('[data-id="tap"] .tl-name');
  await press(page, '#m-jobd', '▶ Start timer');
  await press(page, '#m-jobd', 'Back');
  await page.click('[data-id="tap"] .tl-km');
  await expectMessage(page, 'km logged (Home → 2 Bay St)');
  // Tap's km were logged by the press before, so finishing it must not log them twice. It also has
  // to stop the timer, as nothing here presses stop: the entry in times is checked for its end
  // below.
  await swipe(page, 'tap');
  await expectMessage(page, 'Job done ✓ (KM already logged)');
  await press(page, '#m-autoinv', 'Skip');
  await page.click('.tl-name:has-text("Sam")');
  await press(page, '#m-visitd', '+ Log KM');
  await page.waitForSelector('#m-visitd button:has-text("KM logged ✓")');
  await press(page, '#m-visitd', 'Back');
  await swipe(page, (await page.getAttribute(gutter, 'data-id'))!);
  await expectMessage(page, 'km logged');
  await swipe(page, 'deck');
  await press(page, '#m-autoinv', 'Skip');
  // The last open job of the day: finishing it also logs the way home, the sixth trip.
  await swipe(page, 'rail');
  await expectMessage(page, 'Day finished ✓');
  await press(page, '#m-autoinv', 'Skip');

  const ways = async () => (await logged(email)).map(({ from, to }) => `${from} → ${to}`);
  await expect
    .poll(ways)
    .toEqual([
      'Home → 2 Bay St',
      '2 Bay St → 4 Hill St',
      '4 Hill St → 5 Lake St',
      '5 Lake St → 9 Dock Rd',
      '9 Dock Rd → 9 Dock Rd',
      '9 Dock Rd → Home',
    ]);
  const trips = await logged(email);
  expect(trips[0]?.odoStart).toBe(45_230);
  for (const [at, trip] of trips.entries()) {
    // Trip 4 runs from Deck to Rail at one address and may be 0 km; the others must have a
    // distance. Each later trip starts at the reading where the one before it ended, so the chain
    // has no gaps from 45,230 on.
    expect(trip.km).toBeGreaterThanOrEqual(at === 4 ? 0 : 0.1);
    if (at) expect(trip.odoStart).toBe(trips[at - 1]?.odoEnd);
  }
  expect(await stored(app, 'times', email)).toMatchObject([{ end: expect.any(String) }]);

  const reminder = { detail: { kind: 'dailysummary' } };
  await page.evaluate((tap) => dispatchEvent(new CustomEvent('reminder', tap)), reminder);
  // The visit isn't counted as a job, so six trips go with four jobs: Tap, Gutter, Deck and Rail.
  // The total is rounded after adding up, as rounding each trip first could give another figure.
  const km = Math.round(trips.reduce((sum, { totalKm = 0 }) => sum + totalKm, 0));
  await page.waitForSelector(`#wrapup:has-text("4 jobs completed"):has-text("${km}km")`);
});

test('nobody is asked for the odometer once somebody else has read it', async () => {
  const email = 'eve@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  await asPhoneApp({ context, page });
  await page.waitForSelector('#odo-prompt');
  const reading = { id: `v1:${today}`, vid: 'v1', date: today, start: 45_230 };
  await saveElsewhere(app, page, 'odometer', email, [reading]);
  await page.waitForSelector('#odo-prompt', { state: 'hidden' });
});

test('a mistyped odometer reading is put right, whatever arrives meanwhile', async () => {
  const email = 'gil@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  const yesterday = addDays(today, -1);
  const lastReading = { id: `v1:${yesterday}`, vid: 'v1', date: yesterday, start: 30_027 };
  await storeRecords(app, 'odometer', email, [lastReading]);
  await asPhoneApp({ context, page });
  // 30330 is 303 above yesterday's 30,027, so the question about the gap comes. After the "No" the
  // figure has to stay in the field to be corrected, even when a job arrives.
  await page.fill('#odo-reading', '30330');
  await press(page, '#odo-prompt', 'Save Odometer Reading');
  await press(page, '#m-odogap', "No — I'll sort it manually");
  await saveElsewhere(app, page, 'jobs', email, [TAP]);
  await page.waitForSelector('[data-id="tap"]');
  expect(await page.inputValue('#odo-reading')).toBe('30330');
  await page.fill('#odo-reading', '30031');
  await press(page, '#odo-prompt', 'Save Odometer Reading');
  // The correction shows in two records: today's start and yesterday's end, both 30,031.
  await expect
    .poll(() => stored(app, 'odometer', email))
    .toMatchObject([{ start: 30_027, end: 30_031 }, { start: 30_031 }]);
});

test('after a weekend the phone asks for its private km until somebody answers', async () => {
  const email = 'hal@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  const friday = addDays(today, -3);
  // This drive explains 46 km of what follows: 45,226 less 45,000 is 226, and less 46 leaves the
  // 180 km that are asked about.
  const drive: Trip = { id: 'k_1', date: friday, from: 'Home', to: 'Depot', km: 46, totalKm: 46 };
  await storeRecords(app, 'km', email, [drive]);
  const lastReading = { id: `v1:${friday}`, vid: 'v1', date: friday, start: 45_000 };
  await storeRecords(app, 'odometer', email, [lastReading]);
  await asPhoneApp({ context, page });
  const read = async (reading: string) => {
    await page.fill('#odo-reading', reading);
    await press(page, '#odo-prompt', 'Save Odometer Reading');
    await expectMessage(page, 'Odometer recorded');
  };
  // The days count from today, not from the last call. The reload stands for opening the app again
  // at six that morning.
  const sleep = async (days: number) => {
    await page.clock.setFixedTime(new Date(`${addDays(today, days)}T06:00`));
    await page.reload();
  };
  const question = page.locator('#m-odogap.open');
  await read('45226');
  await question.getByText(`180km since ${fmtDate(friday)}`).waitFor();
  // Closing is no answer, so the next morning asks again and for both gaps together: 180 and the
  // new 20 make 200.
  await press(page, '#m-odogap', 'Close');

  await sleep(1);
  await read('45246');
  await question.getByText(`200km since ${fmtDate(friday)}`).waitFor();
  await question.getByText('Were these private km?').waitFor();
  await press(page, '#m-odogap', 'Yes — Log as Personal Trip');
  await expectMessage(page, '200km logged as personal trip ✓');
  // One yes makes two personal trips, one for each gap, ending at the readings that were entered,
  // 45,226 and 45,246. The drive that was stored without readings gets its own, 45,000 to 45,046.
  await expect
    .poll(() => logged(email))
    .toMatchObject([
      { totalKm: 46, odoStart: 45_000, odoEnd: 45_046 },
      { totalKm: 180, odoEnd: 45_226, tripType: 'personal' },
      { totalKm: 20, odoEnd: 45_246, tripType: 'personal' },
    ]);

  // A mistyped reading was no answer yet; one that is right is.
  await sleep(2);
  await read('45346');
  await question.getByText(`100km on ${fmtDate(addDays(today, 1))}`).waitFor();
  await question.getByText('Was this a personal trip?').waitFor();
  // In the first round "No" closes the question about 45346, and the corrected 45276 still leaves
  // 30 km, so it asks again. In the second round "No" answers for a right reading, and the same
  // figure entered once more asks nothing.
  for (const reading of ['45276', '45276']) {
    await press(page, '#m-odogap', "No — I'll sort it manually");
    await read(reading);
  }
  expect(await question.count()).toBe(0);
  await sleep(3);
  // Counted from 45,276, so the 30 km refused above don't come back and 20 are left.
  await read('45296');
  await question.getByText(`20km on ${fmtDate(addDays(today, 2))}`).waitFor();
  await press(page, '#m-odogap', "No — I'll sort it manually");
  await press(page, '#odo-prompt', 'Close');
  await sleep(4);
  await read('45296');
  expect(await question.count()).toBe(0);

  // The phone was put away with the question open.
  await sleep(5);
  await read('45316');
  await question.getByText(`20km on ${fmtDate(addDays(today, 4))}`).waitFor();
  // The clock moves on without a reload, so the page lives into the next day with the question
  // open. The "No" must still count for the gap it was asked about.
  await page.clock.setFixedTime(new Date(`${addDays(today, 6)}T06:00`));
  await press(page, '#m-odogap', "No — I'll sort it manually");
  await read('45316');
  expect(await question.count()).toBe(0);
});

test('two devices that log the same drive make one trip', async () => {
  const email = 'bob@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  await saveElsewhere(app, page, 'settings', email, [HOME]);
  await saveElsewhere(app, page, 'jobs', email, [TAP]);
  const other = await app.openDevice();
  await logIn(other.page, email);
  await other.page.waitForSelector('[data-id="tap"] .tl-km');

  // This device logs first but without signal, so its trip has no distance and can't have reached
  // the server when the other one logs the same drive. The two have to meet as one record
  // afterwards.
  await context.setOffline(true);
  await page.click('[data-id="tap"] .tl-km');
  await expectMessage(page, 'Trip saved without the km');
  await other.page.click('[data-id="tap"] .tl-km');
  await expectMessage(other.page, 'km logged');
  await context.setOffline(false);
  // Either the other device's distance arrives or a press fetches one: then there's none to log.
  const answerToPress = async () => {
    await page.click('[data-id="tap"] .tl-km');
    return page.innerText('#toast');
  };
  await expect.poll(answerToPress).toBe('KMs already logged for this job today');
  await expect
    .poll(() => logged(email))
    .toMatchObject([{ jobId: 'tap', kmMethod: 'google_routes', km: expect.any(Number) }]);
});

test('the next press fills in the distance of a trip that was logged without one', async () => {
  const email = 'dee@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  await saveElsewhere(app, page, 'settings', email, [HOME]);
  await saveElsewhere(app, page, 'jobs', email, [TAP]);
  // Once the page hears that the signal is back, it would fill it in by itself.
  await context.route('**/google-route', (route) => route.abort());
  await page.click('[data-id="tap"] .tl-km');
  await expectMessage(page, 'Trip saved without the km');
  await context.unroute('**/google-route');
  // The button that logged the trip now completes it: the message says filled in, not logged.
  await page.click('[data-id="tap"] .tl-km');
  await expectMessage(page, 'km filled in (Home → 2 Bay St)');
});

test('a corrected address changes the kilometres, whoever corrects it and once there is signal', async () => {
  const email = 'flo@example.com';
  const { context, page } = await app.openDevice();
  await signUp(page, email);
  await saveElsewhere(app, page, 'settings', email, [HOME]);
  await saveElsewhere(app, page, 'jobs', email, [TAP]);
  await page.click('[data-id="tap"] .tl-km');
  await expectMessage(page, 'km logged (Home → 2 Bay St)');
  const correct = async (device: Page, address: string) => {
    await device.click('[data-id="tap"] .tl-name');
    await press(device, '#m-jobd', 'Edit');
    await device.fill('#j-addr', address);
    await press(device, '#m-job', 'Save Job');
  };
  // Collects the distance to each of four places. A trip that took the new address but kept the
  // old kilometres would add no new figure, and the size at the end would fall short of 4.
  const distances = new Set<number | undefined>();
  const expectWayTo = async (place: string) => {
    const trips = async () => {
      await fetchNews(page);
      return logged(email);
    };
    await expect.poll(trips).toMatchObject([{ to: place, kmMethod: 'google_routes' }]);
    const [trip] = await trips();
    distances.add(trip?.totalKm);
  };
  await expectWayTo('2 Bay St');
  await correct(page, '9 Dock Rd, Chermside QLD 4032');
  await expectWayTo('9 Dock Rd');

  const other = await app.openDevice();
  await logIn(other.page, email);
  // It can't measure anything: the first device does when it hears of the address.
  await other.context.route('**/google-route', (route) => route.abort());
  await correct(other.page, '4 Hill St, Ashgrove QLD 4060');
  await expectWayTo('4 Hill St');

  await context.setOffline(true);
  await correct(page, '5 Creek Rd, Kenmore QLD 4069');
  await context.setOffline(false);
  await expectWayTo('5 Creek Rd');
  expect(distances.size).toBe(4);
});

test('a trip is booked on the Schedule, logged when it is done, and corrected by hand', async () => {
  const email = 'cy@example.com';
  const { page } = await app.openDevice();
  await page.clock.install();
  await signUp(page, email);
  await saveElsewhere(app, page, 'settings', email, [HOME]);
  await page.click('#quick-add-btn');
  await press(page, '#quick-add', 'New Trip');
  await press(page, '#m-km', 'Save Trip');
  await expectMessage(page, 'Add a date and a destination');
  await page.fill('#k-to', 'Harbour Timber, Chermside QLD');
  await page.click('#k-when-toggle');
  await page.fill('#k-date', addDays(today, 1));
  await page.fill('#k-time', '07:00');
  await page.check('#k-recur');
  await press(page, '#m-km', 'Save Trip');
  await expectMessage(page, 'Trip added to your schedule — repeating');

  // The office says what for while the driver moves it.
  await page.click('.tl-trip .tl-name');
  await expect.poll(() => logged(email)).toHaveLength(1);
  const [booked] = await logged(email);
  const changed = { ...booked!, purpose: 'Decking', _u: Date.now() };
  // Reaches the record while its form is open on the page. The driver changes the time alone, so
  // the purpose set elsewhere has to survive beside 06:30.
  await saveElsewhere(app, page, 'km', email, [changed]);
  await page.click('#k-when-toggle');
  await page.fill('#k-time', '06:30');
  await press(page, '#m-km', 'Save Trip');
  await expect
    .poll(() => logged(email))
    .toMatchObject([{ time: '06:30', purpose: 'Decking', seriesId: booked!.seriesId }]);

  await page.click('.tl-trip [title="Done"]');
  await expectMessage(page, 'km logged (Home → Harbour Timber)');
  // Finishing the trip booked for tomorrow books the next one a week later: 1 day plus 7 is 8.
  await page.waitForSelector(`.tl-trip[data-day="${addDays(today, 8)}"]`);
  await expect
    .poll(() => logged(email))
    .toMatchObject([{ status: 'done', cardLogged: true }, { status: 'booked' }]);

  // A job without an address is driven to all the same, from the one before it.
  const before = { ...DECK, time: '07:00' };
  await saveElsewhere(app, page, 'jobs', email, [{ ...TAP, address: '' }, before]);
  await page.click('[data-id="deck"] .tl-km');
  await expectMessage(page, 'km logged (Home → 9 Dock Rd)');
  // The message that offers it leaves after six seconds.
  await stopTime(page);
  await page.click('[data-id="tap"] [title="Done"]');
  // Lets two of the six seconds go by, so the invoice sheet can be closed while the offer to add
  // the km is still there.
  await page.clock.runFor(2000);
  await press(page, '#m-autoinv', 'Close');
  await press(page, '#toast', 'Add KM?');
  await page.clock.resume();
  await page.fill('#k-to', '5 Creek Rd, Kenmore QLD');
  await press(page, '#m-km', 'Calculate');
  await page.waitForSelector('#k-km-status:has-text("km Google road distance")');
  // The distance belongs to the place that it was measured to.
  await page.fill('#k-to', '5 Creek Rd, Chermside QLD');
  expect(await page.inputValue('#k-km')).toBe('');
  await page.fill('#k-to', '5 Creek Rd, Kenmore QLD');
  await press(page, '#m-km', 'Calculate');
  await page.waitForSelector('#k-km-status:has-text("km Google road distance")');
  await press(page, '#m-km', 'Save Trip');
  await expect
    .poll(async () => (await logged(email)).find(({ jobId }) => jobId === 'tap'))
    .toMatchObject({ from: DECK.address, to: '5 Creek Rd, Kenmore QLD', purpose: 'Tap' });
});
