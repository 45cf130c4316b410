import { afterAll, beforeAll, expect, test } from 'vitest';
import {
  addCustomer,
  expectMessage,
  press,
  type RunningApp,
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
  expect(await page.inputValue('#people-invite-email')).toBe('');

  await signUp(member, 'bea@example.com');
  await member.getByText('has invited you to be a').waitFor();
  await press(member, '#m-supinvite', 'Accept');
  await member.click('.nb[data-s="clients"]');
  await member.waitForSelector('.card:has-text("Ann’s customer")');
  await addCustomer(member, 'Bea’s find');
  await expect.poll(() => stored(app, 'cust', 'ann@example.com')).toHaveLength(2);

  await press(page, '#m-set-team', 'Back');
  await page.locator('#set-sections').getByText('Team', { exact: true }).click();
  await page.getByText('Has access').waitFor();
  await press(page, '#people-settings', 'Remove Bea');
  await press(page, 'dialog', 'Remove');
  await expectMessage(page, 'Access removed ✓');
  // Nothing that a removed member goes on writing would arrive.
  await addCustomer(member, 'Bea’s next');
  await member.getByText('Your access to this business changed — please log in again').waitFor();
});
