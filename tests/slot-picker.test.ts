/*
 * Books jobs, a quote visit and a to-do through the slot picker, and checks which times it offers
 * and what reaches the backend. `newJob` leaves the picker open, `tuesday` and `bands` read one
 * day of it, and `booked` reads the form's button after a choice. That day lies three to nine days
 * ahead (on a Saturday 9 - 6 = 3, on a Sunday 9 - 0 = 9), so it is never today. The tests have
 * accounts of their own, so their diaries don't mix.
 */
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { CrewMember, Doc, Job } from '#core/types';
import {
  expectMessage,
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

/** The Tuesday of next week. */
const TUESDAY = addDays(todayStr(), 9 - new Date().getDay());

async function newJob(page: Page, customer: string, type: string): Promise<void> {
  await page.click('#quick-add-btn');
  await page.click('#qa-newjob');
  await page.fill('#j-cname', customer);
  await page.click('#j-when-btn');
  await page.waitForSelector('#m-slotpick.open');
  // The rest of the form opens with a day; it's written first all the same.
  await page.locator('#j-type').evaluate((field, text) => {
    // Playwright's `fill` would wait for the field to show, so the value is set directly, and no
    // input event comes with it.
    (field as HTMLTextAreaElement).value = text;
  }, type);
}

function tuesday(page: Page): Locator {
  return page.locator(`#slot-list [data-date="${TUESDAY}"]`);
}

/**
 * Reads what is there at this moment and gives an empty list if the day isn't shown, so after a
 * change from elsewhere it has to be polled.
 */
function bands(page: Page): Promise<string[]> {
  return tuesday(page).locator('.slot-gap .slot-time').allInnerTexts();
}

const booked = (page: Page, text: string) =>
  page.waitForSelector(`#j-when-btn:has-text("${text}")`);

test('jobs are booked around one another, whoever saved them', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'ann@example.com');

  await newJob(page, 'Cara', 'Deck');
  expect(await bands(page)).toEqual(['7:00am – 4:00pm']);
  // Two hours from 9:00 take the time until 11:00, which splits the day into the two bands that
  // Dan's job finds below.
  await press(page, '#slot-bar', '2 hr');
  await tuesday(page).getByRole('button', { name: '9:00am', exact: true }).click();
  await booked(page, 'Nothing else booked that day');
  await press(page, '#m-job', 'Save Job');

  await newJob(page, 'Dan', 'Gutter');
  expect(await bands(page)).toEqual(['7:00am – 9:00am', '11:00am – 4:00pm']);
  // It has no duration and counts as one hour: the band from 11:00 to 4:00 becomes 11:00 to 12:00
  // and 1:00 to 4:00, while the picker is open.
  const elsewhere: Job = { id: 'j_1', date: TUESDAY, time: '12:00', customerName: 'Eve' };
  await saveElsewhere(app, page, 'jobs', 'ann@example.com', [elsewhere]);
  await expect
    .poll(() => bands(page))
    .toEqual(['7:00am – 9:00am', '11:00am – 12:00pm', '1:00pm – 4:00pm']);
  await press(page, '#slot-bar', '1.5 hr');
  expect(await tuesday(page).innerText()).toContain('1 hr only — too short for 1h 30m');

  // A time typed by hand may overlap: 10:00 falls into Cara's two hours and is taken, with a
  // warning.
  await page.fill(`#slot-own-${TUESDAY}`, '10:00');
  await press(page, `[data-date="${TUESDAY}"]`, 'Use this time');
  await booked(page, '⚠ Overlaps Cara');
  await page.click('#j-when-btn');
  // What was typed before isn't free any more.
  expect(await page.inputValue(`#slot-own-${TUESDAY}`)).toBe('07:00');
  // 18:00 lies after the last band's end at 4:00pm, so the app asks first. Cancel leaves the
  // picker open for the next choice.
  await page.fill(`#slot-own-${TUESDAY}`, '18:00');
  await page.press(`#slot-own-${TUESDAY}`, 'Enter');
  await page.getByRole('button', { name: 'Cancel', exact: true }).click();
  // Pressing a whole band books its start, here 13:00. The two earlier jobs are Cara's at 9:00 and
  // Eve's at 12:00.
  await tuesday(page).getByRole('button', { name: '1:00pm – 4:00pm' }).click();
  await booked(page, 'Clear from 1:00pm · 2 earlier that day');
  await press(page, '#m-job', 'Save Job');
  await expect
    .poll(() => stored<Job>(app, 'jobs', 'ann@example.com'))
    .toContainEqual(
      expect.objectContaining({ type: 'Gutter', date: TUESDAY, time: '13:00', duration: '1.5 hr' }),
    );

  await newJob(page, 'Fay', 'Roof');
  // With Dan's job from 1:00pm to 2:30pm the longest gap left is two hours, so the filter takes
  // the whole day out of the list.
  await press(page, '#slot-bar', '8 hr');
  await press(page, '#slot-bar', 'Only days that fit');
  expect(await tuesday(page).count()).toBe(0);
});

test('a crew member gets the job into a diary of their own', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'bob@example.com');
  // Nine hours from 7:00 fill the owner's day up to 4:00pm, while Sam's two hours leave his free
  // from 9:00: the two diaries can't be mistaken for each other.
  const mine: Job = { id: 'j_1', date: TUESDAY, time: '07:00', duration: '9 hr' };
  const sams: Job = { ...mine, id: 'j_2', duration: '2 hr', assignedTo: 'crew/1' };
  const sam: CrewMember = { id: 'crew/1', name: 'Sam' };
  // The page isn't told of this yet; the fetch after the jobs are stored brings the crew member
  // along.
  await storeRecords(app, 'crew', 'bob@example.com', [sam]);
  await saveElsewhere(app, page, 'jobs', 'bob@example.com', [mine, sams]);

  await newJob(page, 'Cara', 'Deck');
  await expect.poll(() => bands(page)).toEqual([]);
  await press(page, '#slot-bar', 'Sam');
  await tuesday(page).getByRole('button', { name: '9:00am – 4:00pm' }).click();
  await expectMessage(page, '9:00am · Sam');
  // The one earlier job is Sam's; the owner's, at the same hour, isn't counted.
  await booked(page, 'Clear from 9:00am · 1 earlier that day');
  await press(page, '#m-job', 'Save Job');
  await expect
    .poll(() => stored<Job>(app, 'jobs', 'bob@example.com'))
    .toContainEqual(expect.objectContaining({ type: 'Deck', time: '09:00', assignedTo: 'crew/1' }));
});

test('a site visit is booked on its quote', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'cat@example.com');
  await page.click('#quick-add-btn');
  await page.click('#qa-sitevisit');
  await page.fill('#d-cname', 'Cara');
  await page.click('#d-visit-btn');
  await page.waitForSelector('.slot-what:has-text("Quote visit · Cara")');
  await press(page, '#slot-bar', '30 min');
  await tuesday(page).getByRole('button', { name: '8:30am', exact: true }).click();
  await page.waitForSelector('#d-visit-btn:has-text("30 min site visit · tap to move")');
  await expectMessage(page, '8:30am — save to book it');
  await press(page, '#m-doc', 'Add to Schedule');
  // The visit is kept in fields of the quote itself, which is the account's one document.
  await expect
    .poll(() => stored<Doc>(app, 'docs', 'cat@example.com'))
    .toMatchObject([{ visitDate: TUESDAY, visitTime: '08:30', visitDuration: '30 min' }]);
});

test('a reminder that is saved isn’t called unsaved any more', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'dan@example.com');
  await page.click('#tb-todos');
  await press(page, '#m-todos', '+ ADD TO-DO');
  await page.fill('#t-text', 'Order tiles');
  await page.click('#t-when-btn');
  // With the clock stopped the message can't run out by itself, so it is the saving that must take
  // it away.
  await stopTime(page);
  await tuesday(page).getByRole('button', { name: '9:00am', exact: true }).click();
  await page.waitForSelector('#toast.show:has-text("9:00am — save to set it")');
  await press(page, '#m-todo', 'Save To-Do');
  await page.waitForSelector('#toast.show', { state: 'detached' });
});

test('the best slots stay in sight over today, and a later day comes to the top', async () => {
  const { page } = await app.openDevice();
  await signUp(page, 'eve@example.com');
  await page.click('#quick-add-btn');
  await page.click('#qa-newjob');
  await page.fill('#j-cname', 'Cara');
  await page.click('#j-when-toggle');
  await stopTime(page);
  // Picks a date, opens the picker and tells whether its list stays at the very top. The stopped
  // clock is moved on a second so that scrolling put off by a timer has happened, and 'Back'
  // closes the picker for the next call.
  const seesBest = async (date: string) => {
    await page.fill('#j-date', date);
    await page.click('#j-when-btn');
    await page.clock.runFor(1000);
    const top = await page.$eval('#slot-list', (list) => list.scrollTop);
    await press(page, '#m-slotpick', 'Back');
    return top === 0;
  };
  expect(await seesBest(todayStr())).toBe(true);
  expect(await seesBest(TUESDAY)).toBe(false);
});
