import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { localDayStr } from '#core/days';
import type { SentEvents, SentType } from '#core/rail-events';
import type { CrewMember, Expense, Job, TimeEntry } from '#core/types';
import {
  expectMessage,
  fetchEvents,
  fetchNews,
  openSettings,
  press,
  type RunningApp,
  saveElsewhere,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

/** The business's end of the crew: phones are played by what they say to the rail. */

const EMAIL = 'ann@example.com';
const HOUR = 3_600_000;

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

interface Phone {
  /** Answers the rail's status. */
  tell: <Type extends SentType>(type: Type, payload: Partial<SentEvents[Type]>) => Promise<number>;
  /** The types of what has reached it, and what they are about. */
  heard: () => Promise<string[]>;
}

async function call(name: string, body: object) {
  const response = await fetch(`${app.rail.address}/functions/v1/${name}`, {
    method: 'POST',
    body: JSON.stringify(body),
  });
  return { status: response.status, body: await response.json() };
}

/** Somebody types the code that the page shows, which closes by itself once the page has heard of that. */
async function join(page: Page): Promise<Phone> {
  const code = await page.locator('#crew-code strong').textContent();
  const { body } = await call('confirm-connection', { code: code!.replace(' ', '') });
  const ends = { connection_id: body.connection_id, token: body.your_token };
  const cancel = page.locator('#m-crewadd').getByRole('button', { name: 'Cancel' });
  await cancel.evaluateAll(([shown]) => (shown as HTMLElement | undefined)?.click());
  let sent = 0;
  return {
    tell: async (type, payload) => {
      const event = { type, payload, client_event_id: `${type}_${++sent}` };
      return (await call('push-event', { ...ends, ...event })).status;
    },
    heard: async () => {
      const log = await call('pull-events', { ...ends, after: 0 });
      const events: { type: string; payload: Record<string, { id?: string }> }[] = log.body.events;
      return events
        .filter(({ type }) => type !== 'addrbook.set')
        .map(({ type, payload: { job, jobId, text, name } }) => {
          return `${type} ${job?.id ?? jobId ?? text ?? name}`;
        });
    },
  };
}

test('a crew member joins, works, gets a new phone and leaves', async () => {
  const { page } = await app.openDevice();
  await page.clock.install();
  await signUp(page, EMAIL);
  const date = localDayStr(new Date());
  await storeRecords(app, 'jobs', EMAIL, [
    { id: 'deck', type: 'Deck repair', date, time: '09:00', status: 'confirmed' },
    { id: 'roof', type: 'Roof leak', date, time: '13:00', status: 'confirmed' },
  ]);
  await fetchNews(page);
  await page.clock.fastForward(5000);
  await openSettings(page, 'Team');
  await press(page, '#m-set-team', 'Add a crew member');
  const phone = await join(page);
  await page.getByText("They're in").waitFor();
  // What the phone tells while the form is open stands.
  await phone.tell('vehicle.added', { nickname: 'Old Drover' });
  await fetchEvents(page);
  await expect.poll(() => stored(app, 'vehicles')).toMatchObject([{ nickname: 'Old Drover' }]);
  await page.fill('#crew-name', 'Kim');
  await press(page, '#m-crewsetup', 'Save');
  await press(page, '#m-set-team', 'Back');
  await press(page, '#m-settings', 'Back');

  await page.locator('.tlr[data-id="deck"] .tl-name').click();
  await press(page, '#m-jobd', 'Me — tap to send to crew');
  await page.locator('#rp-list').getByText('Kim').click();
  await expectMessage(page, 'Sent to Kim');
  await press(page, '#m-jobd', 'Back');
  await expect
    .poll(phone.heard)
    .toEqual(['crew.profile ', 'crew.profile Kim', 'job.assigned deck']);

  const at = Date.now() - 2 * HOUR;
  const session = { sessionId: 's1', jobId: 'deck' };
  await phone.tell('time.started', { ...session, at: new Date(at).toISOString() });
  await phone.tell('expense.added', { amount: 86.35, what: 'Screws', jobId: 'deck', at });
  await phone.tell('expense.receipt', { at, url: 'https://images.example/receipt.jpg' });
  await phone.tell('message.sent', { id: 'm1', text: 'Two boards are rotten', at });
  await fetchEvents(page);
  await page.getByText('KIM ADDED AN EXPENSE').waitFor();
  await page.getByRole('button', { name: 'Crew 1 on the tools' }).click();
  await press(page, '#m-crewtoday', 'Message Kim');
  await page.getByText('Two boards are rotten').last().waitFor();

  // Whoever reads further up stays there until there's a new message.
  const thread = page.locator('#m-crewmsg :has(> #crew-msgs)');
  const below = () => thread.evaluate((it) => it.scrollHeight - it.clientHeight - it.scrollTop);
  await phone.tell('message.sent', { id: 'm2', text: `These:\n${'Board\n'.repeat(80)}`, at });
  await fetchEvents(page);
  await page.getByText('These:').last().waitFor();
  expect(await below()).toBeLessThan(2);
  await thread.evaluate((it) => it.scrollTo(0, 0));
  const roof = {
    id: 'roof',
    type: 'Roof tiles',
    date,
    time: '13:00',
    status: 'confirmed',
  } as const;
  await saveElsewhere<Job>(app, page, 'jobs', EMAIL, [{ ...roof, _u: Date.now() }]);
  await page.locator('.tlr:has-text("Roof tiles")').waitFor({ state: 'attached' });
  expect(await below()).toBeGreaterThan(100);
  await page.fill('#crewmsg-in', 'Replace them');
  await page.press('#crewmsg-in', 'Enter');
  await expect.poll(below).toBeLessThan(2);
  await expect.poll(phone.heard).toContain('message.sent Replace them');
  await press(page, '#m-crewmsg', 'Back');
  await press(page, '#m-crewtoday', 'Back');
  // Whoever only looks at it has charged nobody yet.
  await page.click('#crew-exp-banner button');
  await page.getByText('Saving adds a line to that job: $86.35').waitFor();
  await press(page, '#m-exp', 'Back');
  await page.click('#crew-exp-banner button');
  await press(page, '#m-exp', 'Save Expense');
  await expect.poll(() => page.locator('#crew-exp-banner button').count()).toBe(0);

  // The old phone's hours are on their way while it's taken off the crew.
  await openSettings(page, 'Team');
  await press(page, '#m-set-team', 'Manage crew');
  const end = new Date(at + HOUR).toISOString();
  await phone.tell('time.stopped', { ...session, at: end, ms: HOUR });
  await press(page, '#m-crew', 'Replace phone of Kim');
  await press(page, 'dialog', 'Replace phone');
  await page.locator('#crew-code strong').waitFor();
  expect(await phone.tell('job.done', { jobId: 'deck', at })).toBe(403);
  const next = await join(page);
  await expectMessage(page, 'Kim — new phone linked, everything moved across');
  // The old phone never collected the answer.
  await expect
    .poll(next.heard)
    .toEqual(['job.assigned deck', 'crew.profile Kim', 'message.sent Replace them']);
  await next.tell('job.done', { jobId: 'deck', at: at + HOUR });
  await press(page, '#m-crew', 'Remove Kim');
  await press(page, 'dialog', 'Remove');
  await page.getByText('Past crew').waitFor();

  const crew = () => stored<CrewMember>(app, 'crew');
  const vehicleId = expect.stringContaining('veh_crew_');
  const gone = { name: 'Kim', vehicleId, connectionId: '', removedAt: expect.any(Number) };
  await expect.poll(crew).toEqual([expect.objectContaining(gone)]);
  const [{ id: who } = { id: '' }] = await crew();
  await expect
    .poll(() => stored<Job>(app, 'jobs'))
    .toMatchObject([
      { id: 'deck', status: 'done', doneAt: end, assignedTo: who, lineItems: [{ price: '86.35' }] },
      { id: 'roof' },
    ]);
  await expect.poll(() => stored<TimeEntry>(app, 'times')).toMatchObject([{ id: 's1', end, who }]);
  await expect.poll(() => stored<Expense>(app, 'exp')).toMatchObject([{ _crewNew: false }]);
});
