/*
 * Checks what the owner, an office member and a supervisor are offered, and that what they save
 * reaches the one business they share. Two tables hold the expectations, and the first test walks
 * through them for each role, creating the accounts and memberships on its way. The later tests
 * log in with those accounts, so they depend on the first having run. To find records that never
 * arrived, the helpers compare the browser's IndexedDB with the database by type, id and version.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { StoredRecord } from '#core/types';
import { sampleWorkOrder } from './mail-files';
import {
  addCustomer,
  asPhoneApp,
  fetchNews,
  logIn,
  openTab,
  press,
  type RunningApp,
  signUp,
  startApp,
  stored,
  storeRecords,
} from './running-app';

const OWNER = 'ann@example.com';
const ROLES = ['owner', 'office', 'supervisor'] as const;
const tomorrow = addDays(todayStr(), 1);

let app: RunningApp;

beforeAll(async () => {
  app = await startApp();
  // The owner has to exist before the records, which are stored under that account.
  await signUp((await app.openDevice()).page, OWNER);
  const place = { address: '12 Smith St, Bayside QLD', lat: -27.4, lng: 153.1, verified: true };
  const job = { type: 'Gutters', customerName: 'Jo Tran', status: 'confirmed', date: tomorrow };
  const items = [{ desc: 'Downpipes', qty: '1', price: 500 }];
  const invoice = { type: 'invoice', number: 'INV-900', status: 'sent', customerName: 'Jo', items };
  const trip = { scheduled: true, status: 'booked', date: tomorrow, to: 'Depot', km: 0 };
  // The roles take their turns on the same records. There is therefore a trip and a crew expense
  // for each role, so that one turn doesn't use up what the next one needs.
  const records: Record<string, StoredRecord[]> = {
    settings: [{ id: 'ops', timerEnabled: true } as StoredRecord],
    jobs: [{ ...job, id: 'j1' }],
    km: ROLES.map((role) => ({ id: `t_${role}`, ...trip })),
    saved_addr: [{ id: 'a1', key: '12 smith st bayside qld', ...place } as StoredRecord],
    prods: [{ id: 'p1', desc: 'Callout fee', price: 95, qty: 1 } as StoredRecord],
    crew: [{ id: 'ann/1', name: 'Kim' } as StoredRecord],
    docs: [{ ...invoice, id: 'i1' }],
    subbies: [{ id: 's1', name: 'Harbour Electrical' } as StoredRecord],
    todos: [{ id: 'td1', text: 'Talk to Vic', jobId: 'j1', date: tomorrow } as StoredRecord],
    exp: [{}, ...ROLES.map(() => ({ _crewBy: 'ann/1' }))].map((crew, at) => {
      // The index makes the ids e0 to e3. The first has no `_crewBy`, so it stands for an expense
      // that isn't the crew's, while the other three name the crew member stored above.
      return { id: `e${at}`, amount: '2640.00', billedTo: { kind: 'job', id: 'j1' }, ...crew };
    }),
  };
  for (const [type, list] of Object.entries(records)) await storeRecords(app, type, OWNER, list);
});

afterAll(() => app?.close());

/**
 * One row of the table below. The test follows `way`, looks for `control`, and runs `act` only if
 * the role should be offered it; then it waits for a record of the kind in `saves`.
 */
interface Action {
  /**
   * Only the supervisor needs a flag, since the test expects the owner and the office to be
   * offered everything.
   */
  supervisor: boolean;
  /** The way to the screen that offers it, from the tabs. */
  way: (page: Page) => Promise<void>;
  /** What the screen offers it by. */
  control: string;
  /** The kind of record that it saves. */
  saves: string;
  /**
   * Has to write at least one record of the kind in `saves`. An edit should therefore change
   * something, even if another role made the same edit before.
   */
  act: (page: Page) => Promise<void>;
}

/**
 * Returns a function of the page, so that it can stand in the table as a `way` without being run
 * yet.
 */
const tab = (id: string) => (page: Page) => openTab(page, id);

const saved = (list: string) => async (page: Page) => {
  await tab('clients')(page);
  await press(page, '#s-clients', list);
};

async function openJob(page: Page): Promise<void> {
  await tab('jobs')(page);
  await page.click('#s-jobs .card:has-text("Gutters")');
}

async function openSettingsMenu(page: Page): Promise<void> {
  await page.click('#tb-settings');
}

async function openMenu(page: Page): Promise<void> {
  await page.click('#quick-add-btn');
}

/** What only opens a screen, and whether a supervisor has it too. */
const WAYS: Readonly<Record<string, boolean>> = {
  ...Object.fromEntries(
    ['week', 'jobs', 'docs', 'clients', 'inbox'].map((id) => [`.nb[data-s="${id}"]`, true]),
  ),
  '.nb[data-s="income"]': false,
  '.nb[data-s="exp"]': false,
  '#tb-todos': false,
  '#tb-settings': true,
};

/** What saves something, by kind of record: the owner and the office have it all. */
const ACTIONS: Readonly<Record<string, Action>> = {
  'a client': {
    saves: 'cust',
    supervisor: true,
    way: tab('clients'),
    control: '#s-clients >> text=+ New',
    act: (page) => addCustomer(page, 'Jo Tran'),
  },
  'a job at an address that nobody has used yet': {
    saves: 'jobs',
    supervisor: true,
    way: openMenu,
    control: '#qa-newjob',
    async act(page) {
      await page.click('#qa-newjob');
      await page.fill('#j-cname', 'Jo Tran');
      // The house number comes from the clock, so it varies between the turns: a time ending in
      // 456 gives "456 Lake St".
      await page.fill('#j-addr', `${Date.now() % 1000} Lake St, Toowong QLD 4066`);
      await page.click('#j-when-btn');
      // The first gap may be on a day off, where the app asks whether that is meant.
      await page.locator('.slot-best button').first().click();
      await page.fill('#j-type', 'Deck');
      await press(page, '#m-job', 'Save Job');
    },
  },
  'a quote with a saved item': {
    saves: 'docs',
    supervisor: true,
    way: openMenu,
    control: '#qa-newquote',
    async act(page) {
      await page.click('#qa-newquote');
      await page.fill('#d-cname', 'Jo Tran');
      await press(page, '#m-doc', 'Saved Items');
      await press(page, '#prod-list .card:has-text("Callout fee")', 'Add');
      await page.click('#p-done');
      await press(page, '#m-doc', 'Save & preview');
    },
  },
  'a payment': {
    saves: 'docs',
    supervisor: true,
    async way(page) {
      await tab('docs')(page);
      await page.click('#s-docs .card:has-text("INV-900")');
    },
    control: '#docd-foot >> text=Record payment',
    async act(page) {
      await press(page, '#docd-foot', 'Record payment');
      // A small part of the 500 on the invoice. Even three roles together pay only 60, so it stays
      // open and the next role can still record a payment.
      await page.fill('#rp-amount', '20');
      await press(page, '#m-recpay', 'Record ➤');
    },
  },
  'a message to the crew': {
    saves: 'crew',
    supervisor: true,
    async way(page) {
      await tab('week')(page);
      await page.click('#crew-today-bar button');
    },
    control: '#m-crewtoday >> text=Message',
    async act(page) {
      await press(page, '#m-crewtoday', 'Message Kim');
      await page.fill('#crewmsg-in', 'Bring the long ladder');
      await press(page, '#m-crewmsg', 'Send');
    },
  },
  'an e-mail': {
    saves: 'sent',
    supervisor: true,
    way: tab('inbox'),
    control: '#ib-cmp-send',
    async act(page) {
      await page.fill('#ib-cmp-to', 'jo@example.com');
      await page.fill('#ib-cmp-body', 'See you tomorrow');
      await page.click('#ib-cmp-send');
    },
  },
  'a work order': {
    saves: 'ib',
    supervisor: true,
    way: tab('inbox'),
    control: '#inbox-scan-card',
    async act(page) {
      const buffer = Buffer.from(await sampleWorkOrder(app, 'strata-order'));
      // The file goes straight from memory into the input, so nothing has to be written to disk
      // and no file dialog opens.
      await page.setInputFiles('#wo-file', {
        name: 'order.pdf',
        mimeType: 'application/pdf',
        buffer,
      });
    },
  },
  'an item': {
    saves: 'prods',
    supervisor: false,
    way: saved('Items & Prices'),
    control: '#m-prods >> text=Save Item',
    async act(page) {
      await press(page, '#m-prods', 'Edit Callout fee');
      // All roles that may do this edit the same item, so the price is taken from the clock to
      // differ from the one saved before.
      await page.fill('#p-price', String(Date.now() % 1000));
      await press(page, '#m-prods', 'Save Item');
    },
  },
  'a subbie': {
    saves: 'subbies',
    supervisor: false,
    way: saved('Subbies'),
    control: '#m-subbies >> text=Save Subbie',
    async act(page) {
      await press(page, '#m-subbies', 'Edit Harbour Electrical');
      await page.fill('#sub-note', String(Date.now()));
      await press(page, '#m-subbies', 'Save Subbie');
    },
  },
  'a nickname for an address': {
    saves: 'saved_addr',
    supervisor: false,
    way: saved('Addresses'),
    control: '#m-addresses >> text=+ Add',
    async act(page) {
      await page.click('#m-addresses .addr .cover');
      // Works on the one stored address each time; the time in the nickname makes the edit a real
      // change.
      await page.fill('#an-nick', `Depot ${Date.now()}`);
      await press(page, '#m-addrnick', 'Save');
    },
  },
  'a trip that has been driven': {
    saves: 'km',
    supervisor: false,
    way: tab('week'),
    control: '.tl-trip .tl-done >> nth=0',
    act: (page) => page.locator('.tl-trip .tl-done').first().click(),
  },
  'a trip ahead': {
    saves: 'km',
    supervisor: false,
    way: openMenu,
    control: '#qa-newtrip',
    async act(page) {
      await page.click('#qa-newtrip');
      await page.fill('#k-to', 'Depot');
      await press(page, '#m-km', 'Save Trip');
    },
  },
  'whether a customer pays for what the crew has bought': {
    saves: 'exp',
    supervisor: false,
    async way(page) {
      await openJob(page);
      await press(page, '#jd-foot', 'Invoice');
      // The press may lead to either screen. It has to be open before this returns, because the
      // check that a supervisor is not offered the control looks just once and would pass too
      // early on an empty page.
      await page.waitForSelector('#m-autoinv.open, #m-doc.open');
    },
    control: '#m-autoinv >> text=Don’t charge it >> nth=0',
    async act(page) {
      // Several crew expenses are billed to this job, so the text can occur more than once; a
      // click needs a single match.
      await page.locator('#m-autoinv >> text=Don’t charge it').first().click();
      await press(page, '#m-autoinv', 'Skip');
    },
  },
  'an expense': {
    saves: 'exp',
    supervisor: false,
    way: openJob,
    control: '#jd-foot >> text=+ Expense',
    async act(page) {
      await press(page, '#jd-foot', '+ Expense');
      await page.fill('#e-amount', '12');
      await press(page, '#m-exp', 'Save Expense');
    },
  },
  'time on a job': {
    saves: 'times',
    supervisor: false,
    way: openJob,
    control: '#m-jobd >> text=/(Start|Stop) timer/',
    // The pattern accepts both labels, so the click works whether or not a timer is already
    // running.
    act: (page) => page.click('#m-jobd >> text=/(Start|Stop) timer/'),
  },
  'a to-do of a job': {
    saves: 'todos',
    supervisor: false,
    way: openJob,
    control: '#jobd-todos .todo-tick',
    act: (page) => page.click('#jobd-todos .todo-tick'),
  },
  'a vehicle': {
    saves: 'vehicles',
    supervisor: false,
    way: openSettingsMenu,
    control: '#set-sections >> text=Business',
    async act(page) {
      // The exact match keeps out cards that merely have the word within a longer text.
      await page.click('#set-sections .card:has(:text-is("Business"))');
      await press(page, '#m-set-business', '+ Add vehicle');
      await page.fill('#v-nickname', 'The ute');
      await press(page, '#m-veh', 'Save vehicle');
    },
  },
  'the business’s settings': {
    saves: 'settings',
    supervisor: false,
    way: openSettingsMenu,
    control: '#set-sections >> text=Business',
    async act(page) {
      await page.click('#set-sections .card:has(:text-is("Business"))');
      await page.fill('#s-name', `Gutters & Co ${Date.now()}`);
      await press(page, '#m-set-business', '✓ Save Settings');
    },
  },
};

/**
 * Also used to log in again later, so the addresses must stay the same from test to test.
 */
const emailOf = (role: string) => (role === 'owner' ? OWNER : `${role}@example.com`);

/** Signs in on a new device, as a member of the owner's business or as the owner. */
async function workAs(role: (typeof ROLES)[number]): Promise<[page: Page, person: string]> {
  const email = emailOf(role);
  if (role !== 'owner') {
    // The account is made on a device of its own, so that the device handed back starts fresh,
    // with the membership already in place.
    await signUp((await app.openDevice()).page, email);
    // Finds both people by e-mail, so they must have signed up before. If either were missing, the
    // select would give no row and nothing would be inserted, without an error.
    await app.backend.database.query(
      `insert into business_members (owner_uid, member_uid, role, status)
       select owner.id, member.id, $3, 'live' from auth.users owner, auth.users member
       where owner.email = $1 and member.email = $2`,
      [OWNER, email, role],
    );
  }
  const { page } = await app.openDevice();
  await logIn(page, email);
  // The trips belong to the owner's business, so seeing one shows that its records have arrived on
  // this device.
  await page.waitForSelector('.tl-trip');
  const [user] = await app.backend.database.query<{ id: string }>(
    'select id from auth.users where email = $1',
    [email],
  );
  return [page, user!.id];
}

/** Closes what is open over the tabs. */
async function leaveScreens(page: Page): Promise<void> {
  await page.keyboard.press('Escape');
  const backs = page.locator('.fs-screen.open [aria-label="Back"]');
  // Counts again after each click, as closing one screen changes the list. The last in the page is
  // closed first, until none is left open.
  while (await backs.count()) await backs.last().click();
}

/**
 * The store uses plain strings as well as pairs as its keys, for example ['vlm_prods', 0] for a
 * row of the saved items.
 */
type Key = string | readonly [list: string, row: number];

/** What the device's storage holds, after it has taken in some changes. */
async function storage(
  page: Page,
  changes: readonly (readonly [Key, string])[] = [],
): Promise<[Key, string][]> {
  // The function runs inside the browser and can't reach variables of the test. That is why the
  // changes go in as an argument and the helper is defined within.
  return page.evaluate(async (written) => {
    // IndexedDB answers through events; this turns a request into a promise that can be awaited.
    const answer = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) =>
        request.addEventListener('success', () => resolve(request.result)),
      );
    const database = await answer(indexedDB.open('kestravon'));
    // Writing and reading share one transaction, in which requests run in the order they are made,
    // so the answer already includes the changes.
    const store = database.transaction('values', 'readwrite').objectStore('values');
    for (const [key, text] of written) store.put(text, key as IDBValidKey);
    // Both reads are requested before the first await, while the transaction is still active. Keys
    // and values come back in the same key order, so the same index belongs to the same entry.
    const [keys, texts] = await Promise.all([answer(store.getAllKeys()), answer(store.getAll())]);
    // A connection left open could hold up a later upgrade or deletion of the database.
    database.close();
    return keys.map((key, at): [Key, string] => [key as Key, texts[at] as string]);
  }, changes);
}

/** What a device holds that the business doesn't have, or has otherwise. */
async function stayedBehind(page: Page): Promise<string[]> {
  const rows = await app.backend.database.query<{ type: string; payload: StoredRecord }>(
    'select type, payload from vlm_records where not deleted',
  );
  // The version is part of the comparison: a device with "prods p1 9" counts as behind if the
  // business has "prods p1 5", although the id is the same.
  const versions = new Set(rows.map(({ type, payload }) => `${type} ${payload.id} ${payload._u}`));
  const held = (await storage(page)).flatMap(([key, text]) => {
    // Entries under plain string keys give false and are left out, as are pairs whose list lacks
    // the prefix. From 'vlm_prods' the type 'prods' remains, as the database has it.
    const type = typeof key === 'object' && /^vlm_(.+)/.exec(key[0])?.[1];
    if (!type) return [];
    return (JSON.parse(text) as StoredRecord[]).map(({ id, _u }) => `${type} ${id} ${_u}`);
  });
  // An empty storage would have nothing left behind either, and the comparison would prove
  // nothing.
  expect(held.length).toBeGreaterThan(0);
  return held.filter((version) => !versions.has(version));
}

async function expectNothingBehind(page: Page): Promise<void> {
  await expect
    .poll(async () => {
      // Each attempt asks for news again before comparing, so the device gets further chances to
      // catch up.
      await fetchNews(page);
      return stayedBehind(page);
    })
    .toEqual([]);
}

test.each(ROLES)('what the %s can save reaches the business', async (role) => {
  const [page, person] = await workAs(role);
  for (const [control, supervisor] of Object.entries(WAYS)) {
    expect(await page.isVisible(control), control).toBe(role !== 'supervisor' || supervisor);
  }
  for (const [what, { saves, supervisor, way, control, act }] of Object.entries(ACTIONS)) {
    // The supervisor goes the same way even where the control should be missing; otherwise its
    // absence would only show that the wrong screen is open.
    await way(page);
    const isOffered = role !== 'supervisor' || supervisor;
    if (isOffered) {
      await page.waitForSelector(control);
      // Taken right before the action, so that records saved by earlier actions don't count as
      // this one's.
      const start = Date.now();
      await act(page);
      // Both the person and the time must fit. A record without `_u` counts as 0 and can't match,
      // which rules out stored records that carry none.
      const isTheirs = ({ _by, _u = 0 }: StoredRecord) => _by === person && _u >= start;
      await expect
        .poll(async () => (await stored(app, saves)).some(isTheirs), { message: what })
        .toBe(true);
    } else {
      expect(await page.isVisible(control), what).toBe(false);
    }
    // The next way starts from the tabs, which a screen left open would cover.
    await leaveScreens(page);
  }
  // The checks above look for one record per action; this one compares everything the device holds
  // with the business.
  await expectNothingBehind(page);
});

test.each(ROLES)('whether the phone of the %s asks for the odometer', async (role) => {
  const device = await app.openDevice();
  const { page } = device;
  // Only logs in: the account and the membership come from the test before, so this one can't run
  // by itself.
  await logIn(page, emailOf(role));
  await page.waitForSelector('.tl-trip');
  await asPhoneApp(device);
  if (role !== 'supervisor') {
    await page.waitForSelector('#odo-prompt');
    return;
  }
  // Whoever is asked for it gets no directions before the answer.
  await page.evaluate(() => (globalThis.open = () => window));
  await page.locator('.tl-trip [aria-label="Navigate"]').first().click();
  expect(await page.isVisible('#odo-prompt')).toBe(false);
});

test('what an earlier version let a supervisor change gives way to what the business has', async () => {
  const { page } = await app.openDevice();
  await logIn(page, 'supervisor@example.com');
  await page.waitForSelector('.tl-trip');
  // Starts from a device in step with the business, so that whatever is behind later comes from
  // the changes written below.
  await expectNothingBehind(page);
  const now = Date.now();
  // The id is one the business knows, but price and version differ. The copy as 'p_own' below has
  // an id that exists on this device alone.
  const item = { id: 'p1', desc: 'Callout fee', price: 12_345, qty: 1, _u: now };
  const held = await storage(page);
  // The rest of the key is taken from what the device itself has stored. Keys that are pairs
  // become text such as 'vlm_prods,0' here, so they don't match the prefix.
  const met = held.find(([key]) => String(key).startsWith('quorvel_v2_reconciled_'))!;
  await storage(page, [
    [met[0], '1'],
    [['vlm_prods', 0], JSON.stringify([item, { ...item, id: 'p_own' }])],
    [['vlm_subbies', 0], JSON.stringify([{ id: 's_own', name: 'Own Find', _u: now }])],
  ]);
  // The three are p1 in another version, p_own and s_own, which proves that the changes took hold
  // before the app gets to deal with them.
  expect(await stayedBehind(page)).toHaveLength(3);

  // Loading the page again makes the app start from the changed storage.
  await page.reload();
  await expectNothingBehind(page);
  // Nothing would be behind either if the device had sent its own records to the business. The
  // list settles it: "Own Find" is gone and only the business's subbie remains.
  await saved('Subbies')(page);
  expect(await page.locator('#subbie-list .card-title').allInnerTexts()).toEqual([
    'Harbour Electrical',
  ]);
});
