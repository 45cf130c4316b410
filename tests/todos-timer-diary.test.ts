/*
 * Checks to-dos, job timers with their diary, corrections to timed sessions and saved addresses,
 * going through the screens as a user would. The tests build on a few helpers that sign up a new
 * business, give it two jobs for today and open one of them. Each test has an email of its own, so
 * their businesses don't mix although the app is shared. Where two devices take part, the stored
 * records tell what came of both.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Job, TimeEntry } from '#core/types';
import {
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

/** The page of a new business. */
async function openBusiness(email: string): Promise<Page> {
  const { page } = await app.openDevice();
  await signUp(page, email);
  return page;
}

/** The same with a job for Ann and one for Bob today. */
async function openWithJobs(email: string): Promise<Page> {
  const page = await openBusiness(email);
  const job: Partial<Job> = { status: 'confirmed', date: todayStr() };
  // The ids are fixed because other records point to them: the session in the test of corrections
  // names `j_ann` as its job.
  await saveElsewhere(app, page, 'jobs', email, [
    { ...job, id: 'j_ann', customerName: 'Ann' },
    { ...job, id: 'j_bob', customerName: 'Bob' },
  ]);
  return page;
}

/**
 * Goes back through both settings windows at the end, so that the caller finds the list of jobs
 * free to click.
 */
async function turnOnTimers(page: Page): Promise<void> {
  await openSettings(page, 'Business');
  await page.check('#s-timer-enabled');
  await press(page, '#m-set-business', 'Back');
  await press(page, '#m-settings', 'Back');
}

/**
 * Needs the day's list in view and a customer with one entry on it, since the name is what it
 * clicks.
 */
async function openJob(page: Page, customer: string): Promise<void> {
  await page.click(`.tl-name:has-text("${customer}")`);
}

test('a to-do belongs to its job, and the top bar counts it while it is overdue', async () => {
  const page = await openWithJobs('todos@example.com');
  await openJob(page, 'Ann');
  await press(page, '#m-jobd', 'Add to-do');
  await press(page, '#m-todo', 'Save To-Do');
  await expectMessage(page, 'Type the to-do first');
  await page.fill('#t-text', 'Order tiles');
  await press(page, '#m-todo', 'Save To-Do');
  await press(page, '#jobd-todos', 'Order tiles');
  expect(await page.textContent('#t-job-main')).toBe('Ann');
  // Yesterday is overdue at whatever hour the test runs.
  await page.fill('#t-date', addDays(todayStr(), -1));
  await press(page, '#m-todo', 'Save To-Do');
  await press(page, '#m-jobd', 'Back');

  await page.getByRole('button', { name: 'Reminders 1', exact: true }).waitFor();
  await page.click('#tb-todos');
  await press(page, '#m-todos', 'Overdue 1');
  // The arrow leads from the to-do to its job, where it is ticked off. Going back then lands on
  // the list of to-dos, which has to have noticed.
  await press(page, '#m-todos', '↗ Ann');
  await page.check('#jobd-todos input');
  await press(page, '#m-jobd', 'Back');
  expect(await page.textContent('#todo-groups')).toContain('No to-dos yet.');
  await press(page, '#m-todos', 'Back');
  await page.waitForSelector('#todo-badge', { state: 'hidden' });
});

test('one job is timed at a time, until it is done, and its diary tells of it', async () => {
  const page = await openWithJobs('timer@example.com');
  await turnOnTimers(page);
  await openJob(page, 'Ann');
  await press(page, '#m-jobd', '▶ Start timer');
  await page.waitForSelector('#jd-body :text("RUNNING")');
  await press(page, '#m-jobd', 'Back');
  await openJob(page, 'Bob');
  await press(page, '#m-jobd', '▶ Start timer');
  // Starting the second timer stops the first, and the message tells how far that one had come.
  await expectMessage(page, 'Timer moved to this job — Ann stopped at just started');

  await press(page, '#m-jobd', '+ Add time');
  await page.fill('#tmr-start', '22:00');
  await press(page, '#m-tmr-edit', 'Save');
  await expectMessage(page, 'Add the finish time too');
  // The finish is earlier on the clock than the start, so it belongs to the next day: two hours to
  // midnight and one after it make 3h.
  await page.fill('#tmr-finish', '01:00');
  await press(page, '#m-tmr-edit', 'Save');
  await page.waitForSelector('.timer-total:has-text("3h")');

  await press(page, '#jd-foot', 'Done');
  await expect.poll(() => page.locator('#m-jobd').isVisible()).toBe(false);
  await openJob(page, 'Bob');
  // The start button is back, so finishing the job has stopped the timer that was still running on
  // it.
  await page.waitForSelector('#jd-body button:has-text("▶ Start timer")');
  await press(page, '#jd-foot', 'Diary');
  await page.waitForSelector('#jdiary-body :text("Job completed")');
  await press(page, '#m-jobdiary', 'Back');
  await press(page, '#m-jobd', 'Back');
});

test('two people correct a session, and what each of them changed stands', async () => {
  const email = 'hours@example.com';
  const office = await openWithJobs(email);
  await turnOnTimers(office);
  const { page: ute, context } = await app.openDevice();
  await logIn(ute, email);
  // A date and time without a zone is read as local time, like what is typed into the fields, and
  // then turned into the UTC form that is stored.
  const at = (time: string) => new Date(`${addDays(todayStr(), -1)}T${time}`).toISOString();
  // The odd seconds give away a time that was rewritten without being changed, since the
  // corrections are typed in hours and minutes.
  const session = { id: 's1', jobId: 'j_ann', start: at('09:00:42'), end: at('10:00:07') };
  await storeRecords<TimeEntry>(app, 'times', email, [session]);
  // Both open the same session before either corrects it, so the second one saves from a form that
  // was filled before the first correction.
  for (const page of [office, ute]) {
    await fetchNews(page);
    await openJob(page, 'Ann');
    await page.click('.timer-session');
  }
  const correct = async (page: Page, field: string, time: string) => {
    await page.fill(field, time);
    await press(page, '#m-tmr-edit', 'Save');
    await expectMessage(page, 'Time saved');
  };
  const expectStored = (start: string, end: string) =>
    expect
      .poll(() => stored(app, 'times', email))
      .toMatchObject([{ start: at(start), end: at(end) }]);
  await correct(office, '#tmr-finish', '12:00');
  // The typed finish takes over the seconds of the start: 09:00:42 to 12:00:42 is three hours
  // sharp, where 12:00:00 would fall 42 seconds short.
  await expectStored('09:00:42', '12:00:42');
  await fetchNews(ute);
  await correct(ute, '#tmr-start', '08:30');
  // The new start has no seconds of its own, and the finish from the office stays at 12:00:42
  // although this form was opened when it was 10:00:07.
  await expectStored('08:30', '12:00:42');

  // Without signal, and before the other one.
  await context.setOffline(true);
  await ute.click('.timer-session');
  await correct(ute, '#tmr-finish', '13:00');
  await fetchNews(office);
  await office.click('.timer-session');
  await correct(office, '#tmr-start', '08:00');
  // The ute changed the finish and the office the start, so both corrections must survive once the
  // ute can send: 08:00 to 13:00.
  await context.setOffline(false);
  await expectStored('08:00', '13:00');
});

test('a place that was found answers to its nickname, and is forgotten on request', async () => {
  const page = await openBusiness('places@example.com');
  await page.click('.nb[data-s="clients"]');
  await press(page, '#s-clients', 'Addresses');
  const add = async (address: string, nickname: string) => {
    await press(page, '#m-addresses', '+ Add');
    await page.fill('#aa-addr', address);
    await page.fill('#aa-nick', nickname);
    await press(page, '#m-addradd', 'Save');
  };
  await add('12 High Street, Bardon QLD', 'The shed');
  await expectMessage(page, 'Saved — type “The shed” in any From/To field');
  // Nicknames are compared without regard to capitals. The form stays open after the refusal, and
  // the next lines fill it again.
  await add('5 Brisbane St, Toowoomba', 'the shed');
  await expectMessage(page, '“the shed” is already used for The shed');
  await page.fill('#aa-addr', 'Nowhere at all');
  // Without a nickname the duplicate can't be what stops this attempt, so the answer is about the
  // address.
  await page.fill('#aa-nick', '');
  await press(page, '#m-addradd', 'Save');
  await page.waitForSelector('#aa-status:has-text("Couldn’t find that address")');
  await press(page, '#m-addradd', 'Cancel');

  await press(page, '#m-addresses', 'Forget The shed');
  await press(page, 'dialog', 'Forget');
  // One removal empties the list, so neither of the two refused attempts had left an address
  // behind.
  await page.waitForSelector('#addr-body:has-text("No addresses yet")');
});
