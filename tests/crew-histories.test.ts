/**
 * Two devices of a business and the phones of its crew work, lose signal and requests, start again and are
 * replaced in a random order: each on the app's own storage, sync and rail, with a real backend and rail
 * between them. Their clocks are up to ten minutes off.
 *
 * `KESTRAVON_HISTORIES=1-500 npm test -- crew-histories` plays so many others.
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { todayStr } from '#core/days';
import { isToDo } from '#core/job-statuses';
import type { Job } from '#core/types';
import { EMPLOYEE_MODE_KEY } from '#data/roles';
import { OWNER_TAG_KEY } from '#data/session';
import { type RunningBackend, startBackend } from '../backend/server';
import { type Session, signUp } from '../backend/client-for-tests';
import { type RunningRail, startRail } from '../rail/rail-server';

vi.mock('#ui/message-bar', () => ({ toast: vi.fn(), toastAction: vi.fn() }));
vi.mock('#ui/dialogs', () => ({ ask: vi.fn(async () => true), tell: vi.fn() }));
// Each restart loads the modules anew. Without the screens and bells that hang on these it's quick.
vi.mock('#features/crew/crew-setup', () => ({ openCrewSetup: vi.fn() }));
vi.mock('#features/timer/timer-form', () => ({ openTimerEnd: vi.fn() }));
vi.mock('#ui/screens', () => ({ _screenStack: [], openScreen: vi.fn(), closeScreen: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({ ...(await original<object>()), paint: vi.fn() }));
vi.mock('#crew-phone/phone-reminders', () => ({ empScheduleNotifSync: vi.fn() }));
vi.mock('#platform/browser-adapter', async (original) => ({
  ...(await original<object>()),
  IS_WEB_APP: false,
}));

const MINUTE = 60_000;
const PHOTO = 'https://images.example';
/** The first and the last history, by the seeds of their chance. */
const [FIRST, LAST = FIRST] = (process.env.KESTRAVON_HISTORIES ?? '1').split('-').map(Number) as [
  number,
  number?,
];

let seed: number;
const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)];
/** People deal with what is new. */
const latest = <T>(things: readonly T[]) => things.at(-1);

let time = Date.now();
let backend: RunningBackend;
let rail: RunningRail;
const { fetch } = globalThis;

/** The device that the running code belongs to; none for the servers, whose clock is right. */
const running = new AsyncLocalStorage<Device>();

class DeviceDate extends Date {
  constructor(...given: [] | [number]) {
    super(...(given.length ? given : ([DeviceDate.now()] as const)));
  }

  static override now(): number {
    return time + (running.getStore()?.clock ?? 0);
  }
}

/** Loads the app's modules once more: each page has its own memory. */
async function openPage() {
  vi.resetModules();
  return {
    ...(await import('#platform/build-settings')),
    ...(await import('#data/storage')),
    ...(await import('#data/lists')),
    ...(await import('#data/records')),
    ...(await import('#data/outbox')),
    ...(await import('#data/uploads')),
    ...(await import('#data/sync')),
    ...(await import('#data/session')),
    ...(await import('#data/backend-client')),
    ...(await import('#features/rail/rail-connections')),
    ...(await import('#features/rail/rail-invites')),
    ...(await import('#features/rail/rail-links')),
    ...(await import('#features/rail/rail-outbox')),
    ...(await import('#features/rail/rail-pull')),
    ...(await import('#features/rail/rail-push')),
    ...(await import('#features/crew/crew-dispatch')),
    ...(await import('#features/crew/crew-joining')),
    ...(await import('#features/crew/crew-leaving')),
    ...(await import('#features/crew/crew-thread')),
    ...(await import('#crew-phone/phone-job-state')),
    ...(await import('#crew-phone/phone-outbox')),
    ...(await import('#crew-phone/phone-store')),
    ...(await import('#crew-phone/phone-timer')),
  };
}

type Page = Awaited<ReturnType<typeof openPage>>;

class Device {
  /** What can't be reached: the backend or the rail alone, or both. */
  offline: readonly string[] = [];
  /** What becomes of the next requests. */
  losses: ('request' | 'answer')[] = [];
  page!: Page;
  /** Up to ten minutes off. The last digit is a device's own: what two phones report has two times. */
  readonly clock = Math.floor(random() * 120_000 - 60_000) * 10 + devices.length;
  private readonly disk = new IDBFactory();

  constructor(readonly session: Session | null) {}

  async start(): Promise<void> {
    await this.at(async () => {
      const page = await openPage();
      Object.assign(page.SETTINGS, { SB_URL: 'http://backend', RAIL_URL: 'http://rail' });
      vi.stubGlobal('indexedDB', this.disk);
      page.storageHooks.takenOver = () => page.setSession(null);
      page.railLinkHooks.linked = page.crewOnLinked;
      page.syncHooks.rowsArrived = ({ crew = [] }) => crew.forEach(page.bringMessages);
      await page.openStorage();
      await page.readOutbox();
      await page.readLists('first');
      await page.readLists('rest');
      if (this.session) {
        page.storeSession(this.session);
        page.writeText(OWNER_TAG_KEY, this.session.user.id);
      } else {
        page.writeText(EMPLOYEE_MODE_KEY, '1');
      }
      this.page = page;
    });
  }

  /** Something that happens on this device, at the time that it believes it is. */
  at<T>(work: (page: Page) => T): T {
    return running.run(this, () => work(this.page));
  }

  /** Records and events come on ways of their own: either may be ahead of the other. */
  async sync(records = true, events = true): Promise<void> {
    if (this.session && records) await this.at((page) => page.pullOnce());
    if (events) await this.at((page) => page.railPull());
    if (this.session) this.at((page) => page.adoptFromFormerSlots());
  }

  /** Until nothing of it is under way any more. */
  async finish(): Promise<void> {
    Object.assign(this, { offline: [], losses: [] });
    await this.sync();
    await this.send();
  }

  /** A crew phone may have sent all without having heard what is new. */
  async send(): Promise<void> {
    Object.assign(this, { offline: [], losses: [] });
    const waiting = () =>
      this.at(async (page) => {
        await (this.session ? page.flushOutbox() : page.empFlushOutbox());
        if (!this.session) return page._empOutbox().length;
        await page.railFlushOutbox();
        return page.unsentCount(this.session.user.id) + page.waitingEvents().length;
      });
    await expect.poll(waiting, { interval: 10 }).toBe(0);
  }
}

async function fetchFor(address: string, options: RequestInit = {}): Promise<Response> {
  const device = running.getStore();
  if (!device) return fetch(address, options);
  time += 10;
  const { host, pathname, search } = new URL(address);
  const failure = new TypeError('Failed to fetch');
  const loss = device.losses.shift();
  if (device.offline.includes(host) || loss === 'request') throw failure;
  const headers = new Headers(options.headers);
  headers.set('apikey', backend.settings.key);
  const base = host === 'rail' ? rail.address : backend.address;
  const answer = await fetch(base + pathname + search, { ...options, headers });
  // The network may go after the other side has taken it.
  if (device.offline.includes(host) || loss === 'answer') throw failure;
  return answer;
}

const devices: Device[] = [];
/** The phones that work, and all that ever did. */
let phones: Device[] = [];
let everyPhone: Device[] = [];

beforeAll(async () => {
  vi.stubGlobal('Date', DeviceDate);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  backend = await startBackend({ accessTokenSeconds: 1e8 });
  rail = await startRail(backend);
  vi.stubGlobal('fetch', fetchFor);
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

afterAll(async () => {
  vi.unstubAllGlobals();
  await rail.close();
  await backend.close();
});

/** Somebody joins with a new phone: the code is on show in the office. */
async function join(office: Device): Promise<void> {
  const phone = new Device(null);
  await phone.start();
  const { code } = office.page.railPendingsAll()[0]!;
  const request = { method: 'POST', body: JSON.stringify({ code }) };
  const answer = await fetch(`${rail.address}/functions/v1/confirm-connection`, request);
  const { connection_id, employee_id: employeeId, your_token: token } = await answer.json();
  phone.at((page) => page.railAddConn({ connection_id, kind: 'employee', employeeId, token }));
  await office.at((page) => page.railPollLink());
  devices.push(phone);
  phones.push(phone);
  everyPhone.push(phone);
}

/** What has to be there in the end: of each thing that a phone reported, what became of it. */
const made = { lines: new Map<string, number>(), expenses: new Map<string, string>() };
const removed = new Set<string>();
const photos = new Set<string>();
const messages = new Set<string>();
const answers = new Set<string>();
let count = 0;

const PHONE_DOINGS: readonly ((page: Page, jobId: string, at: number) => unknown)[] = [
  (page, jobId, at) => {
    const desc = `Line ${++count}`;
    made.lines.set(desc, 0);
    return page.empPush('line.added', { jobId, desc, qty: 1, at });
  },
  (page, jobId, at) => {
    made.expenses.set(`e_crew_${at}`, '12.50');
    const expense = { jobId, what: 'Screws', where: '', amount: 12.5, at };
    void page.empPush('expense.added', expense);
    return page.empPush('expense.receipt', { at, url: `${PHOTO}/${at}` });
  },
  (page, jobId, at) => {
    const photo = { id: `p${++count}`, url: `${PHOTO}/${count}`, publicId: '', label: 'after' };
    photos.add(photo.id);
    return page.empPush('photo.added', { jobId, photo, at });
  },
  (page, _, at) => {
    const text = `Message ${++count}`;
    messages.add(text);
    return page.empPush('message.sent', { id: text, text, at });
  },
  (page, jobId) => page.empToggleTimer(jobId),
  (page, jobId) => random() < 0.5 && page.empSetState(jobId, 'done'),
  reopen,
];

function reopen(page: Page): void {
  const done = page.empJobs().filter(({ empState }) => empState === 'done');
  if (done.length) void page.empSetState(pick(done)!.id, '');
}

/** A change after a removal brings the thing back: one device corrects some, the other removes others. */
const isOdd = (name: string) => (Number(name.replace(/\D/g, '')) % 7) % 2 === 1;

function setStatus(page: Page, before: Job['status'], status: Job['status']): void {
  for (const { id } of page.lists.jobs.filter((job) => job.status === before)) {
    page.change('jobs', id, { status });
    page.crewSyncJobById(id);
  }
}

function answer(page: Page): void {
  const member = pick(page.lists.crew)!;
  const text = `Answer ${++count}`;
  answers.add(text);
  page.crewSay(member, text);
}

/** To the other member, or back to the owner. */
function handOver(page: Page): void {
  const crewId = pick(['', ...page.lists.crew.map(({ id }) => id)])!;
  void page.jobAssignTo(pick(page.lists.jobs)!.id, crewId);
}

/** What people do on the first device, and on the second. */
const OWNER_DOINGS: readonly (readonly ((page: Page) => unknown)[])[] = [
  [
    handOver,
    (page) => {
      const job = pick(page.lists.jobs)!;
      const line = latest((job.lineItems ?? []).filter(({ desc }) => !isOdd(desc)));
      if (!line) return;
      made.lines.set(line.desc, ++count);
      const lineItems = job.lineItems!.map((other) =>
        other === line ? { ...line, price: count } : other,
      );
      page.change('jobs', job.id, { lineItems });
    },
    (page) => {
      const expense = latest(page.lists.exps.filter(({ id }) => !isOdd(id)));
      if (!expense) return;
      made.expenses.set(expense.id, String(++count));
      page.change('exps', expense.id, { amount: String(count) });
    },
    (page) => setStatus(page, 'done', 'confirmed'),
    (page) => setStatus(page, 'invoiced', 'confirmed'),
    answer,
  ],
  [
    handOver,
    (page) => {
      const job = pick(page.lists.jobs)!;
      const line = latest((job.lineItems ?? []).filter(({ desc }) => isOdd(desc)));
      if (!line) return;
      removed.add(line.desc);
      const lineItems = job.lineItems!.filter((other) => other !== line);
      page.change('jobs', job.id, { lineItems });
    },
    (page) => {
      const expense = latest(page.lists.exps.filter(({ id }) => isOdd(id)));
      if (!expense) return;
      removed.add(expense.id);
      page.remove('exps', expense.id);
    },
    (page) => {
      const job = pick(page.lists.jobs)!;
      page.change('jobs', job.id, { notes: `Note ${++count}` });
      page.crewSyncJobById(job.id);
    },
    (page) => random() < 0.3 && setStatus(page, 'pending', 'done'),
    (page) => random() < 0.3 && setStatus(page, 'done', 'invoiced'),
    (page) => random() < 0.3 && setStatus(page, 'confirmed', 'invoiced'),
    (page) => setStatus(page, 'confirmed', 'pending'),
    answer,
  ],
];

async function step(): Promise<void> {
  time += 1000 + Math.floor(random() * 2000) * 10;
  const device = pick(devices)!;
  const doing = random();
  if (doing < 0.55) {
    device.at((page) => {
      const open = page.empJobs().filter(({ empState }) => empState !== 'done');
      if (device.session) pick(OWNER_DOINGS[devices.indexOf(device)]!)!(page);
      else if (open.length) void pick(PHONE_DOINGS)!(page, pick(open)!.id, Date.now());
      else reopen(page);
    });
  } else if (doing < 0.6) device.offline = pick([[], ['backend'], ['rail'], ['backend', 'rail']])!;
  else if (doing < 0.65) device.losses = [pick(['request', 'answer'])!];
  else if (doing < 0.66) await device.start();
  else await device.sync(random() < 0.3, random() < 0.6);
}

/**
 * A member gets a new phone. They have stopped their timer, and what they did has gone out. Some join with it
 * as if they were new, and somebody knows them.
 */
async function replacePhone(): Promise<void> {
  const [office] = devices as [Device];
  const phone = pick(phones)!;
  phone.at((page) => page.empStopTimer());
  await phone.send();
  await office.finish();
  phones = phones.filter((other) => other !== phone);
  devices.splice(devices.indexOf(phone), 1);
  const id = phone.page.empId();
  const isKnown = random() < 0.5;
  await office.at((page) => (isKnown ? page.crewReplacePhone(id) : page.openAddEmployee()));
  await join(office);
  const newId = latest(phones)!.page.empId();
  if (!isKnown) await office.at((page) => page.crewUnite(id, newId));
}

/** Until nothing is under way any more. */
async function settle(): Promise<void> {
  for (let again = 0; again < 4; again++) {
    time += MINUTE;
    for (const device of devices) await device.finish();
  }
}

async function begin(): Promise<void> {
  for (const known of [...Object.values(made), removed, photos, messages, answers]) known.clear();
  devices.length = 0;
  [phones, everyPhone] = [[], []];
  const session = await signUp(backend, `ann${seed}@example.com`);
  for (let office = 0; office < 2; office++) devices.push(new Device(session));
  for (const device of devices) await device.start();
  const [first] = devices as [Device];
  await first.sync();
  for (let phone = 0; phone < 2; phone++) {
    await first.at((page) => page.openAddEmployee());
    await join(first);
  }
  first.at((page) => {
    for (const [place, id] of ['deck', 'roof', 'fence', 'shed'].entries()) {
      const assignedTo = page.lists.crew[place % 2]!.id;
      // Where the day is still to come, an invoice leaves the job on its member's phone.
      const date = place < 2 ? '2999-12-31' : '';
      page.put('jobs', { id, type: id, date, status: 'confirmed', assignedTo });
      page.crewDispatchAssign('', page.find('jobs', id)!);
    }
  });
  await settle();
}

const HISTORIES = Array.from({ length: LAST - FIRST + 1 }, (_, place) => FIRST + place);

test.each(HISTORIES)(
  'nothing that a crew reports is lost, doubled or undone: %i',
  async (number) => {
    seed = number * 7919;
    await begin();
    for (let day = 0; day < 3; day++) {
      for (let steps = 0; steps < 50; steps++) await step();
      if (random() < 0.5) await replacePhone();
      for (let steps = 0; steps < 50; steps++) await step();
      await settle();
      compare();
    }
    expect(made.lines.size + made.expenses.size + photos.size).toBeGreaterThan(0);
  },
);

function compare(): void {
  const [first, second] = devices as [Device, Device];
  const { jobs, exps, timeEntries, crew } = first.page.lists;
  for (const name of ['jobs', 'exps', 'timeEntries', 'crew'] as const) {
    const byId = (device: Device) =>
      device.page.lists[name].toSorted((one, other) => (one.id < other.id ? -1 : 1));
    expect(byId(second), name).toEqual(byId(first));
  }
  const stands = <T>(things: Map<string, T>) =>
    Object.fromEntries([...things].filter(([name]) => !removed.has(name)));
  const lines = jobs.flatMap(({ lineItems = [] }) => lineItems);
  expect(lines).toHaveLength(Object.keys(stands(made.lines)).length);
  expect(Object.fromEntries(lines.map(({ desc, price }) => [desc, price]))).toEqual(
    stands(made.lines),
  );
  expect(Object.fromEntries(exps.map(({ id, amount }) => [id, amount]))).toEqual(
    stands(made.expenses),
  );
  expect(exps.filter(({ receiptUrl }) => !receiptUrl)).toEqual([]);
  const taken = jobs.flatMap((job) => (job.photos ?? []).map(({ id }) => id));
  expect(taken.toSorted()).toEqual([...photos].toSorted());
  const thread = crew.flatMap(({ msgs = [] }) => msgs.map(({ text }) => text));
  expect(thread.toSorted()).toEqual([...messages, ...answers].toSorted());
  const read = everyPhone.flatMap(({ page }) => page.empMsgs().map(({ text }) => text));
  expect(new Set(read)).toEqual(answers);
  const hours = everyPhone.flatMap(({ page }) =>
    page.empTimes().map(({ id, start, end }) => ({ id, start, end })),
  );
  expect(timeEntries).toHaveLength(hours.length);
  expect(timeEntries).toEqual(
    expect.arrayContaining(hours.map((session) => expect.objectContaining(session))),
  );

  const sheet = (list: readonly { id: string; notes?: string }[]) =>
    Object.fromEntries(list.map(({ id, notes = '' }) => [id, notes]));
  for (const { page } of phones) {
    const onPhone = page.empJobs().filter(({ empState }) => empState !== 'done');
    const theirs = jobs.filter(({ assignedTo }) => assignedTo === page.empId());
    expect(sheet(onPhone)).toEqual(sheet(theirs.filter((job) => isToDo(job, todayStr()))));
  }
}
