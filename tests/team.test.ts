/*
 * Plays out how people come into a business and leave it, with a browser device for each person
 * and one backend behind them. The first test follows an invited member from the invitation
 * through her work to her removal, and the second confirms an account whose address two people
 * asked for. Both drive the real screens and look at mails or stored records in between. The tests
 * share the app and its settings, so a setting that one changes has to be put back.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  addCustomer,
  askForAccount,
  expectMessage,
  logIn,
  newestMail,
  openSettings,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
} from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

test('the owner invites a supervisor, who accepts, works in the business and is removed', async () => {
  const [{ page }, { page: member }] = [await app.openDevice(), await app.openDevice()];
  await signUp(page, 'ann@example.com');
  await addCustomer(page, 'Ann’s customer');
  await page.click('#tb-settings');
  await page.locator('#set-sections').getByText('Team', { exact: true }).click();
  await press(page, '#people-settings', 'Invite');
  await expectMessage(page, 'Enter their email address');
  await press(page, '#people-settings', 'Office');
  await page.getByText('Office: everything you can do').waitFor();
  await press(page, '#people-settings', 'Supervisor');
  await page.fill('#people-invite-name', 'Bea');
  await page.fill('#people-invite-email', 'bea@example.com');
  await press(page, '#people-settings', 'Invite');
  await expectMessage(page, 'Invited ✓');
  await page.getByText('Invited — waiting for them to accept').waitFor();
  // The emptied field shows that the invitation was taken and that a second press can't repeat it.
  expect(await page.inputValue('#people-invite-email')).toBe('');

  await signUp(member, 'bea@example.com');
  await member.getByText('has invited you to be a').waitFor();
  await press(member, '#m-supinvite', 'Accept');
  await member.click('.nb[data-s="clients"]');
  await member.waitForSelector('.card:has-text("Ann’s customer")');
  await addCustomer(member, 'Bea’s find');
  // Both customers count under the owner's email, though the member added the second one: her work
  // lands in the owner's business.
  await expect.poll(() => stored(app, 'cust', 'ann@example.com')).toHaveLength(2);
  // The clock is installed before the reload so that the timers which the app sets while starting
  // run on it and can be moved forward later.
  await member.clock.install();
  await member.reload();
  await member.waitForSelector('#starting', { state: 'detached' });
  // From here on her uploads fail, so the next customer stays on the device. It is the 1 unsent
  // change that the last step reads about.
  await member.route('**/rest/v1/vlm_records', (route) => route.abort());
  await addCustomer(member, 'Bea’s next');

  // The owner's list of people is older than her access.
  const [bea] = await app.backend.database.query<{ _by: string }>(
    `select id as _by from auth.users where email = 'bea@example.com'`,
  );
  // The query returns her user id under the name `_by`, so spreading the row marks the job as
  // changed by her. The job's window has to turn that id into her name and role.
  const deck = { id: 'j1', type: 'Deck', status: 'confirmed', ...bea };
  await saveElsewhere(app, page, 'jobs', 'ann@example.com', [deck]);
  await press(page, '#m-set-team', 'Back');
  await press(page, '#m-settings', 'Back');
  await page.click('.nb[data-s="jobs"]');
  await page.click('#s-jobs .card:has-text("Deck")');
  await page.getByText('Changed by Bea (Supervisor)').waitFor();
  await press(page, '#m-jobd', 'Back');
  await page.click('#tb-settings');
  await page.locator('#set-sections').getByText('Team', { exact: true }).click();
  await page.getByText('Has access').waitFor();
  await press(page, '#people-settings', 'Remove Bea');
  await press(page, 'dialog', 'Remove');
  await expectMessage(page, 'Access removed ✓');
  // The window closes by itself, and what it hadn't sent waits for her to be let in again.
  await member.clock.fastForward(40_000);
  await member.getByText('Your access to this business changed — please log in again').waitFor();
  expect(await member.isVisible('#auth-screen')).toBe(true);
  // Her own login still works after the removal; what ended is her access to the business.
  await logIn(member, 'bea@example.com');
  await member.getByText('This device has 1 unsent change for a business').waitFor();
});

test('an invited worker gets in through their own mail, though a stranger has taken their address', async () => {
  const [owner, stranger, worker] = [
    await app.openDevice(),
    await app.openDevice(),
    await app.openDevice(),
  ].map(({ page }) => page) as [Page, Page, Page];
  await signUp(owner, 'cleo@example.com');
  // Switched on after the owner has signed up, since that account needs no confirmation here. The
  // two requests for the other address do.
  app.backend.settings.confirmSignUps = true;
  const email = 'dan@example.com';
  const created = 'text=Account created! Check your email to confirm, then log in.';
  await askForAccount(stranger, email, 'stranger’s');
  await stranger.waitForSelector(created);
  // Picked up before the invitation and the worker's own request can send anything newer, so this
  // is the mail that the stranger's request set off.
  const confirmation = await newestMail(app);
  await openSettings(owner, 'Team');
  await owner.fill('#people-invite-email', email);
  await press(owner, '#people-settings', 'Invite');
  await expectMessage(owner, 'Invited ✓');
  await askForAccount(worker, email, 'worker’s');
  await worker.waitForSelector(created);

  const phone = (await app.openPhone()).page;
  await phone.goto(/href="([^"]+)"/.exec(confirmation!.html)![1]!);
  // The password is typed twice on the confirmation page: the first time it asks for it once more,
  // the second time it confirms the address.
  for (const answer of ['To use it from now on, type it once more.', 'Email address confirmed']) {
    await phone.fill('[name=password]', 'worker’s');
    await phone.click('button');
    await phone.getByText(answer).waitFor();
  }
  // The password typed on the confirmation page is the one that counts, so the stranger's, though
  // it was asked for first, opens nothing.
  await logIn(stranger, email, 'stranger’s');
  await stranger.waitForSelector('text=Wrong email or password.');
  await logIn(worker, email, 'worker’s');
  await press(worker, '#m-supinvite', 'Accept');
  await worker.waitForSelector('.nb[data-s="clients"]');
  app.backend.settings.confirmSignUps = false;
});
