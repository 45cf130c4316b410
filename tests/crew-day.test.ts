/*
 * Plays two working days through the real pages of a running app: jobs go from the owner's page to
 * crew phones, and what the phones report is checked on the owner's page and in the stored
 * records. One app and one owner page, made in `beforeAll`, serve both tests, so the second begins
 * with the records that the first left behind. `joinCrew` gives each member a phone page, and
 * `sendJob` needs the job's row to be in view on the owner's page, which is why stored jobs are
 * fetched there first. Signal is switched off and on per phone, to show what waits and what
 * arrives.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, fmtDate, todayStr } from '#core/days';
import type { CrewMember, Doc, Expense, Job, TimeEntry, Trip } from '#core/types';
import {
  expectMessage,
  fetchEvents,
  fetchNews,
  openSettings,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

/** The owner at the desktop and a crew member with their phone, each on the app's own page. */

const EMAIL = 'ann@example.com';
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAgAAAAGCAIAAABxZ0isAAAAEUlEQVR42mOomBaFFTEMpAQAzdNDgdvjy64AAAAASUVORK5CYII=',
  'base64',
);
const today = todayStr();

let app: RunningApp;
let owner: Page;

beforeAll(async () => {
  app = await startApp();
  ({ page: owner } = await app.openDevice());
  // Hints that lie over the page are closed as they come.
  const hint = owner.locator('.coach-card button:visible');
  await owner.addLocatorHandler(hint, () => hint.click());
  // Playwright's clock takes the place of `Date` and the timers in the page. It goes in before
  // sign-up, so that what the app schedules from there on runs on it.
  await owner.clock.install();
  await signUp(owner, EMAIL);
  await storeRecords(app, 'settings', EMAIL, [{ id: 'biz', name: 'Reed & Sons' }]);
});

// Runs even when `startApp` has failed; `app` is then still undefined.
afterAll(() => app?.close());

/** Reads a code out at the owner's desk, and types it into a phone. */
async function joinCrew(name: string, isKnown?: 'OK'): Promise<Page> {
  // An earlier step may have left screens open over the page, and the settings are reached from
  // home.
  await goHome(owner);
  await openSettings(owner, 'Team');
  await press(owner, '#m-set-team', 'Add a crew member');
  const code = await owner.locator('#crew-code strong').textContent();
  const { page: phone } = await app.openPhone();
  await phone.click('#auth-join-crew');
  await phone.fill('#crew-join-code', code!);
  // The phone is linked before it has a name: the owner types that in next, in the form that the
  // link brings up.
  await expectMessage(phone, "You're on the crew");
  await owner.fill('#crew-name', name);
  await press(owner, '#m-crewsetup', 'Save');
  // A name that the crew already has raises a question. 'OK' is the button that says it's the same
  // person, so the new phone takes over that member.
  if (isKnown) await press(owner, 'dialog', isKnown);
  await goHome(owner);
  // The greeting shows that the name saved at the desk has reached the phone. Callers can use the
  // page at once.
  await phone.getByText(`G'day ${name}`).waitFor();
  return phone;
}

async function sendJob(jobId: string, name: string): Promise<void> {
  await owner.locator(`.tlr[data-id="${jobId}"] .tl-name`).click();
  // The button carries the name of whoever has the job, so this label finds only a job that nobody
  // in the crew has yet.
  await press(owner, '#m-jobd', 'Me — tap to send to crew');
  await owner.locator('#rp-list').getByText(name).click();
  await expectMessage(owner, `Sent to ${name}`);
  await press(owner, '#m-jobd', 'Back');
}

/** The browser's Back closes one screen at a time. */
async function goHome(page: Page): Promise<void> {
  // Counted anew after each step back. With no screen open it doesn't go back at all, as that
  // would leave the app's page.
  while (await page.locator('.fs-screen.open').count()) await page.goBack();
}

async function allSent(phone: Page): Promise<void> {
  await expect.poll(() => phone.locator('#emp-pending').count()).toBe(0);
}

async function takePicture(phone: Page, open: () => Promise<void>, mark = ''): Promise<void> {
  // The wait has to be in place before `open` runs: a file chooser that came earlier would be
  // missed, and the wait would time out.
  const [camera] = await Promise.all([phone.waitForEvent('filechooser'), open()]);
  // Without a mark these are just the picture's bytes. A mark is added behind them as text, so one
  // picture can stand for different receipts.
  const buffer = Buffer.concat([PICTURE, Buffer.from(mark)]);
  await camera.setFiles({ name: 'photo.png', mimeType: 'image/png', buffer });
}

test('a day with crew', async () => {
  // `as const` keeps 'confirmed' a literal, which the job's status type accepts where a plain
  // string would not do.
  const work = { date: today, status: 'confirmed' } as const;
  await storeRecords<Job>(app, 'jobs', EMAIL, [
    {
      id: 'fence',
      type: 'Mend the fence',
      customerName: 'Kelby',
      address: '12 High St, Bardon QLD 4065',
      siteContact: 'Jo Nguyen 0491 570 156',
      time: '09:00',
      price: 300,
      ...work,
    },
    { id: 'roof', type: 'Roof leak', address: '3 Hill Rd, Paddington QLD 4064', ...work },
  ]);
  // The jobs went straight into storage, past the owner's page, which has to fetch them before
  // their rows can be clicked.
  await fetchNews(owner);
  const phone = await joinCrew('Kim');
  await sendJob('fence', 'Kim');
  await sendJob('roof', 'Kim');
  await phone.locator('.tl-name', { hasText: 'Roof leak' }).click();
  await press(phone, '#m-empjob', 'On my way');
  await press(phone, '#m-empjob', 'Back');
  await fetchEvents(owner);
  await owner.click('.crew-bar');
  await owner.locator('#m-crewtoday .crew-row:has-text("3 Hill Rd")').waitFor();
  await goHome(owner);

  await phone.locator('.tl-name', { hasText: 'Mend the fence' }).click();
  await press(phone, '#m-empjob', '▶ Start timer');
  // Behind the house there's no signal: all of it waits, in the order in which it was done.
  await phone.context().setOffline(true);
  await press(phone, '#m-empjob', 'After');
  await takePicture(phone, () => press(phone, '#photo-picker-sheet', 'Take Photo'));
  await phone.getByText('Waiting to upload').waitFor();
  await press(phone, '#m-empjob', '+ What I did');
  await phone.fill('#emp-line-desc', 'Two new posts');
  await phone.fill('#emp-line-qty', '2');
  await press(phone, '#m-empline', 'Send');
  await press(phone, '#m-empjob', '+ Expense');
  await phone.fill('#emp-exp-what', 'Concrete');
  // Typed by hand, since the scan fails without signal. The picture must still go along as the
  // receipt: the stored expense has both 24.50 and an image address.
  await phone.fill('#emp-exp-amount', '24.50');
  await takePicture(phone, () => phone.click('.emp-scan'));
  await phone.getByText('No signal for the scan').waitFor();
  await press(phone, '#m-empexp', 'Send to your boss');
  await press(phone, '#m-empjob', 'Back');
  await phone.getByText("updates waiting for signal — they'll send themselves").waitFor();
  await phone.context().setOffline(false);
  // The queue has to be empty before the second expense is made, because the check below expects
  // the two in this order.
  await allSent(phone);

  await phone.locator('.tl-name', { hasText: 'Mend the fence' }).click();
  await press(phone, '#m-empjob', '+ Expense');
  // Nothing is typed this time: the amount of 86.35 and the shop's name, checked below, can only
  // come from the scan.
  await takePicture(phone, () => phone.click('.emp-scan'), 'sample-receipt: hardware');
  await phone.getByText("Got it — check it's right").waitFor();
  await press(phone, '#m-empexp', 'Send to your boss');
  await press(phone, '#m-empjob', '+ Trip');
  // The first trip asks for the member's home and vehicle before its own form opens; the distance
  // is then estimated from the addresses.
  await phone.fill('#emp-home', '5 Wattle St, Toowong QLD 4066');
  await phone.fill('#emp-veh-nick', 'My ute');
  await press(phone, '#m-empsetup', 'Done');
  await phone.getByText('Estimated from the addresses').waitFor();
  await press(phone, '#m-emptrip', 'Send to your boss');
  await press(phone, '#m-empjob', '✓ Done');
  await press(phone, 'dialog', 'OK');
  await press(phone, '#m-empjob', 'Back');
  await phone.click('.nb[data-e="msgs"]');
  await phone.fill('#emp-msg', 'The gate hangs straight again');
  await phone.press('#emp-msg', 'Enter');

  await fetchEvents(owner);
  await expectMessage(owner, 'Kim: The gate hangs straight again');
  const [kim] = await stored<CrewMember>(app, 'crew');
  const image = expect.stringContaining('/images/');
  // `toMatchObject` on a list also demands its length and order, so an expense that was sent twice
  // would fail here, as would a receipt without an uploaded image.
  await expect
    .poll(() => stored<Expense>(app, 'exp'))
    .toMatchObject([
      { amount: '24.50', receiptUrl: image, billedTo: { id: 'fence' } },
      { amount: '86.35', receiptUrl: image, paidTo: 'Harbour Hardware' },
    ]);
  // 'fence' was stored first, hence index 0. The member's line comes in at price 0, as the crew
  // reports quantities and the owner sets the price later.
  await expect
    .poll(async () => (await stored<Job>(app, 'jobs'))[0])
    .toMatchObject({
      status: 'done',
      lineItems: [{ desc: 'Two new posts', qty: '2', price: 0 }],
      photos: [{ label: 'after', url: image }],
    });
  // No step above pressed Stop, so the end of this session has to come with marking the job done.
  await expect
    .poll(() => stored<TimeEntry>(app, 'times'))
    .toMatchObject([{ jobId: 'fence', who: kim!.id, end: expect.any(String) }]);
  await expect.poll(() => stored<Trip>(app, 'km')).toMatchObject([{ km: 5.1, crewId: kim!.id }]);

  await press(owner, '#s-week', 'Invoice');
  await press(owner, '#m-autoinv', 'Finish & send ➤');
  await owner.fill('#d-line-price-1', '40');
  await press(owner, '#m-doc', 'Save & preview');
  const lines = [{ price: 300 }, { desc: 'Two new posts', qty: '2', price: '40' }];
  await expect.poll(() => stored<Doc>(app, 'docs')).toMatchObject([{ items: lines }]);
  await goHome(owner);

  // The other job gets a note, and then the owner does it after all.
  await phone.click('.nb[data-e="today"]');
  // The phone has this job open while the owner writes the note, so the text must appear on a
  // screen that is already showing.
  await phone.locator('.tl-name', { hasText: 'Roof leak' }).click();
  await owner.locator('.tlr[data-id="roof"] .tl-name').click();
  await owner.locator('#m-jobd .note').click();
  await owner.fill('#m-jobd textarea', 'Mind the dog');
  await press(owner, '#m-jobd', 'Save Note');
  await phone.getByText('Mind the dog').waitFor();
  // Off before the picture is taken, so that it still waits when the job is taken away. Back on
  // signal, the phone loses the job, yet its photo must reach the owner.
  await phone.context().setOffline(true);
  await press(phone, '#m-empjob', 'Before');
  await takePicture(phone, () => press(phone, '#photo-picker-sheet', 'Take Photo'));
  await phone.getByText('Waiting to upload').waitFor();
  await press(owner, '#m-jobd', 'Kim');
  await owner.locator('#rp-list').getByText('Me (nobody assigned)').click();
  await expectMessage(owner, 'Unassigned');
  await phone.context().setOffline(false);
  await expectMessage(phone, "That job isn't on your list any more");
  // Each try of the poll fetches the owner's events again before it looks in storage. While the
  // job has no photos this gives undefined, and the poll goes on.
  const photosOfRoof = async () => {
    await fetchEvents(owner);
    return (await stored<Job>(app, 'jobs')).find(({ id }) => id === 'roof')?.photos;
  };
  await expect.poll(photosOfRoof).toMatchObject([{ label: 'before', url: image }]);
  await phone.click('#tb-notifs');
  const notices = phone.locator('#emp-notifs .card-title');
  // Newest first, and exact: one notice for each of the two jobs sent, one for the note, one for
  // the removal. A repeated notice would fail.
  expect(await notices.allTextContents()).toEqual([
    'Taken off a job',
    'Job changed',
    'New job',
    'New job',
  ]);

  // Overnight the phone lies in the ute, and nothing new comes in.
  await phone.goBack();
  // A full 24 hours on, so it's the next date at whatever hour the test runs: 15:00 today becomes
  // 15:00 tomorrow.
  await phone.clock.setFixedTime(Date.now() + 24 * 60 * 60 * 1000);
  await fetchEvents(phone);
  await phone.getByText(fmtDate(addDays(today, 1))).waitFor();
});

test('off the crew', async () => {
  const phone = await joinCrew('Sam');
  await storeRecords<Job>(app, 'jobs', EMAIL, [
    { id: 'gate', type: 'Hang a gate', date: today, status: 'confirmed' },
    { id: 'shed', type: 'Paint the shed', date: today, status: 'confirmed' },
  ]);
  await fetchNews(owner);
  await sendJob('gate', 'Sam');
  await phone.locator('.tl-name', { hasText: 'Hang a gate' }).click();
  await press(phone, '#m-empjob', '▶ Start timer');
  // Whoever taps twice with gloves on doesn't start it again.
  await phone.locator('#m-empjob').getByText('■ Stop timer').dblclick();
  // This button is only there if the double tap left the timer stopped. Pressing it begins a
  // second session, which is still running when the member is removed.
  await press(phone, '#m-empjob', '▶ Start timer');
  await press(phone, '#m-empjob', 'Back');
  await allSent(phone);

  // Taken off in the middle of the work: the hours stay on the phone until it's cleared.
  await openSettings(owner, 'Team');
  await press(owner, '#m-set-team', 'Manage crew');
  await press(owner, '#m-crew', 'Remove Sam');
  await press(owner, 'dialog', 'Remove');
  await expectMessage(owner, 'Sam removed');
  // Nobody else can end the timer that still runs.
  await owner.getByText('When did Sam finish?').waitFor();
  await owner.fill('#tmr-finish', '');
  await press(owner, '#m-tmr-edit', 'Save');
  await expectMessage(owner, 'Add the finish time too');
  // An empty finish was refused above. The day's last minute can't lie before a start from earlier
  // the same day.
  await owner.fill('#tmr-finish', '23:59');
  await press(owner, '#m-tmr-edit', 'Save');
  // Looks at the sessions of both tests: none in the whole account may be left open.
  await expect
    .poll(async () => (await stored<TimeEntry>(app, 'times')).filter((session) => !session.end))
    .toEqual([]);
  await fetchEvents(phone);
  await phone.getByText("You've been taken off this crew.").waitFor();
  // The phone still shows its own timer as running. Stopping it makes one update that can't be
  // delivered any more, which is the 1 counted in the next two messages.
  await press(phone, '#e-today', '■ Stop timer');
  await phone.getByText("1 update that your boss didn't get").waitFor();
  await press(phone, '#e-today', 'Clear this phone & join another crew');
  await phone.getByText('1 update on this phone never reached your boss').waitFor();
  await press(phone, 'dialog', 'OK');
  await phone.waitForSelector('#auth-join-crew');

  // Whoever leaves sends what waits first.
  const other = await joinCrew('Lee');
  await sendJob('shed', 'Lee');
  await other.locator('.tl-name', { hasText: 'Paint the shed' }).click();
  await press(other, '#m-empjob', '▶ Start timer');
  await press(other, '#m-empjob', 'Back');
  await allSent(other);
  await other.click('.nb[data-e="msgs"]');
  await other.context().setOffline(true);
  await other.fill('#emp-msg', 'Good luck to all of you');
  await press(other, '#e-msgs', 'Send');
  await other.click('.nb[data-e="me"]');
  await press(other, '#e-me', 'Leave this crew');
  await press(other, 'dialog', 'OK');
  // The queue was empty before the signal went, so one update is the message and the other comes
  // from leaving with the timer running. 'Stay' starts the timer again.
  await other.getByText('2 updates never reached your boss and would be lost.').waitFor();
  await press(other, 'dialog', 'Stay');
  await expectMessage(other, 'Timer started');
  await other.context().setOffline(false);
  await press(other, '#e-me', 'Leave this crew');
  await press(other, 'dialog', 'OK');
  await other.waitForSelector('#auth-join-crew');
  await fetchEvents(owner);
  // Arrives although its sender has already left: leaving with signal sends what waits before the
  // phone is cleared.
  await expectMessage(owner, 'Lee: Good luck to all of you');

  // And is back the next week, with a new code.
  await fetchEvents(owner);
  await owner.click('.crew-bar');
  await owner.getByText('Phone not linked').waitFor();
  await press(owner, '#m-crewtoday', 'Message Lee');
  // Written while the member has no linked phone. It must still be there for the new one, where
  // the last step reads it.
  await owner.fill('#crewmsg-in', 'Come back');
  await press(owner, '#m-crewmsg', 'Send');
  const back = await joinCrew('Lee', 'OK');
  await expectMessage(owner, 'Lee — new phone linked, everything moved across');
  await fetchEvents(back);
  await back.getByText('Paint the shed').waitFor();
  await fetchEvents(owner);
  await back.click('.nb[data-e="msgs"]');
  await fetchEvents(back);
  await back.getByText('Come back').waitFor();
});
