import { afterAll, beforeAll, expect, test } from 'vitest';
import { todayStr } from '#core/days';
import { press, type RunningApp, signUp, startApp, storeRecords } from './running-app';

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
});

afterAll(() => app?.close());

const date = todayStr();
/** What other versions, imports and hands have been seen to store. */
const ODD = [7, true, null, { street: 'Bay St' }, ['Bay St'], ''];

/** A record for every field and every odd value in it, and one that is as it should be. */
function oddOnes(record: Record<string, unknown>): { id: string }[] {
  const odd = Object.keys(record).flatMap((field) =>
    ODD.map((value, at) => ({ ...record, id: `${field}_${at}`, [field]: value })),
  );
  return [...odd, { ...record, id: 'right' }];
}

test('a record with an odd field takes no other off the lists', async () => {
  const { page } = await app.openDevice();
  const email = 'odd@example.com';
  await signUp(page, email);
  const lists = {
    jobs: oddOnes({
      date,
      time: '09:00',
      duration: '2 hr',
      customerName: 'Right',
      type: 'Deck',
      address: '1 Bay St, Bayside',
      price: 80,
      lineItems: [{ desc: 'Nails', qty: '1', price: 5 }],
      photos: [],
      assignedTo: '',
      customerId: '',
    }),
    cust: oddOnes({ name: 'Right', type: 'Other', phone: '0412 345 678', address: '1 Bay St' }),
    subbies: oddOnes({ name: 'Right', abn: '51 824 753 556', phone: '0412 345 678', note: 'Hi' }),
  };
  for (const [type, records] of Object.entries(lists)) {
    await storeRecords(app, type, email, records);
  }
  await page.reload();
  await page.waitForSelector('#tl-list [data-id="right"]');
  const shown = async (list: string) => {
    await page.locator(`${list} .card`).last().scrollIntoViewIfNeeded();
    return page.locator(`${list} .card`).count();
  };
  await page.click('.nb[data-s="jobs"]');
  await expect.poll(() => shown('#jobs-list')).toBe(lists.jobs.length);
  await page.click('.nb[data-s="clients"]');
  await expect.poll(() => shown('#client-list')).toBe(lists.cust.length);
  await press(page, '#s-clients', 'Subbies');
  await expect.poll(() => page.locator('#subbie-list .card').count()).toBe(lists.subbies.length);
});
