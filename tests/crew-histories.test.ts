/**
 * Two devices of a business and a crew phone work, lose signal and requests, and start again in a
 * random order: each on the app's own storage, sync and rail, with a real backend and rail between them.
 */
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { EMPLOYEE_MODE_KEY } from '#data/roles';
import { OWNER_TAG_KEY } from '#data/session';
import { type RunningBackend, startBackend } from '../backend/server';
import { type Session, signUp } from '../backend/client-for-tests';
import { type RunningRail, startRail } from '../rail/rail-server';

vi.mock('#ui/message-bar', () => ({ toast: vi.fn(), toastAction: vi.fn() }));
vi.mock('#ui/dialogs', () => ({ ask: vi.fn(async () => true), tell: vi.fn() }));
// Each restart loads the modules anew. Without the screens and bells that hang on these it's quick.
vi.mock('#crew-phone/phone-notices', () => ({ _empNotifAdd: vi.fn(), noteRefused: vi.fn() }));
vi.mock('#crew-phone/phone-reminders', () => ({ empScheduleNotifSync: vi.fn() }));
vi.mock('#crew-phone/phone-shell', () => ({ empCutOff: vi.fn(), empOnPulled: vi.fn() }));
vi.mock('#platform/browser-adapter', async (original) => ({
  ...(await original<object>()),
  IS_WEB_APP: false,
}));

const MINUTE = 60_000;
const CREW = 'owner/1';
const PHOTO = 'https://images.example';

let seed = 20_260_204;
const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)];
/** People deal with what is new. */
const latest = <T>(things: readonly T[]) => things.at(-1);

let time = Date.now();
let backend: RunningBackend;
let rail: RunningRail;
const { fetch } = globalThis;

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
    ...(await import('#features/rail/rail-outbox')),
    ...(await import('#features/rail/rail-pull')),
    ...(await import('#features/rail/rail-push')),
    ...(await import('#features/crew/crew-dispatch')),
    ...(await import('#crew-phone/phone-job-state')),
    ...(await import('#crew-phone/phone-outbox')),
    ...(await import('#crew-phone/phone-store')),
    ...(await import('#crew-phone/phone-timer')),
  };
}

class Device {
  /** What can't be reached: the backend or the rail alone, or both. */
  offline: readonly string[] = [];
  /** What becomes of the next requests. */
  losses: ('request' | 'answer')[] = [];
  page!: Awaited<ReturnType<typeof openPage>>;
  private readonly disk = new IDBFactory();

  constructor(
    readonly name: string,
    private readonly clock: number,
    readonly session: Session | null,
  ) {}

  async start(): Promise<void> {
    const page = await openPage();
    Object.assign(page.SETTINGS, {
      SB_URL: `http://${this.name}.backend`,
      RAIL_URL: `http://${this.name}.rail`,
    });
    vi.stubGlobal('indexedDB', this.disk);
    page.storageHooks.takenOver = () => page.setSession(null);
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
  }

  /** Something that happens at the time that the device believes it is. */
  at<T>(work: () => T): T {
    vi.setSystemTime(time + this.clock);
    return work();
  }

  /** Records and events come on ways of their own: either may be ahead of the other. */
  async sync(records = true, events = true): Promise<void> {
    if (this.session && records) await this.at(() => this.page.pullOnce());
    if (events) await this.at(() => this.page.railPull());
  }
}

/** Requests name their device in the address. */
async function fetchFor(address: string, options: RequestInit = {}): Promise<Response> {
  const { host, pathname, search } = new URL(address);
  const [name, service] = host.split('.');
  const device = devices.find((other) => other.name === name)!;
  const failure = new TypeError('Failed to fetch');
  const loss = device.losses.shift();
  if (device.offline.includes(service!) || loss === 'request') throw failure;
  const headers = new Headers(options.headers);
  headers.set('apikey', backend.settings.key);
  const base = service === 'rail' ? rail.address : backend.address;
  const answer = await fetch(base + pathname + search, { ...options, headers });
  // The network may go after the other side has taken it.
  if (device.offline.includes(service!) || loss === 'answer') throw failure;
  return answer;
}

const devices: Device[] = [];
let phone: Device;

beforeAll(async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: time });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  backend = await startBackend({ accessTokenSeconds: 1e8 });
  rail = await startRail(backend);
  const session = await signUp(backend, 'ann@example.com');
  phone = new Device('phone', MINUTE, null);
  devices.push(new Device('office0', 0, session), new Device('office1', -MINUTE, session), phone);
  vi.stubGlobal('fetch', fetchFor);
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

afterAll(async () => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  await rail.close();
  await backend.close();
});

async function call(name: string, body: object) {
  const request = { method: 'POST', body: JSON.stringify(body) };
  return (await fetch(`${rail.address}/functions/v1/${name}`, request)).json();
}

/** Links the phone, as its code and the business's next look at the rail would. */
async function link({ page, session }: Device): Promise<void> {
  const invite = await call('issue-link', {
    access_token: session!.access_token,
    kind: 'employee',
  });
  const joined = await call('confirm-connection', { code: invite.code });
  const { connection_id } = joined;
  const connection = { connection_id, kind: 'employee', employeeId: CREW } as const;
  phone.page.railAddConn({ ...connection, token: joined.your_token });
  page.put('railConnections', { ...connection, id: connection_id, token: invite.tok });
  page.seed('crew', { id: CREW, name: 'Kim', connectionId: connection_id });
}

/** What has to be there in the end: of each thing that the phone reported, what became of it. */
const made = { lines: new Map<string, number>(), expenses: new Map<string, string>() };
const removed = new Set<string>();
const photos = new Set<string>();
const messages = new Set<string>();
let count = 0;

const PHONE_DOINGS: readonly ((jobId: string, at: number) => unknown)[] = [
  (jobId, at) => {
    const desc = `Line ${++count}`;
    made.lines.set(desc, 0);
    return phone.page.empPush('line.added', { jobId, desc, qty: 1, at });
  },
  (jobId, at) => {
    made.expenses.set(`e_crew_${at}`, '12.50');
    const expense = { jobId, what: 'Screws', where: '', amount: 12.5, at };
    void phone.page.empPush('expense.added', expense);
    return phone.page.empPush('expense.receipt', { at, url: `${PHOTO}/${at}` });
  },
  (jobId, at) => {
    const photo = { id: `p${++count}`, url: `${PHOTO}/${count}`, publicId: '', label: 'after' };
    photos.add(photo.id);
    return phone.page.empPush('photo.added', { jobId, photo, at });
  },
  (_, at) => {
    const text = `Message ${++count}`;
    messages.add(text);
    return phone.page.empPush('message.sent', { id: text, text, at });
  },
  (jobId) => phone.page.empToggleTimer(jobId),
  (jobId) => random() < 0.5 && phone.page.empSetState(jobId, 'done'),
];

/** A change after a removal brings the thing back: one device corrects some, the other removes others. */
const isOdd = (name: string) => Number(name.slice(-1)) % 2 === 1;

/** What people do on the first device, and on the second. */
const OWNER_DOINGS: readonly (readonly ((page: Device['page']) => void)[])[] = [
  [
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
    (page) => {
      for (const { id } of page.lists.jobs.filter(({ status }) => status === 'done')) {
        page.change('jobs', id, { status: 'confirmed' });
        page.crewSyncJobById(id);
      }
    },
  ],
  [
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
  ],
];

async function step(): Promise<void> {
  time += 1000 + random() * 20_000;
  const device = pick(devices)!;
  const doing = random();
  if (doing < 0.55) {
    device.at(() => {
      const open = phone.page.empJobs().filter(({ empState }) => empState !== 'done');
      if (device !== phone) pick(OWNER_DOINGS[devices.indexOf(device)]!)!(device.page);
      else if (open.length) void pick(PHONE_DOINGS)!(pick(open)!.id, Date.now());
    });
  } else if (doing < 0.6) device.offline = pick([[], ['backend'], ['rail'], ['backend', 'rail']])!;
  else if (doing < 0.65) device.losses = [pick(['request', 'answer'])!];
  else if (doing < 0.66) await device.start();
  else await device.sync(random() < 0.3, random() < 0.6);
}

/** Until nothing is under way any more. */
async function settle(): Promise<void> {
  for (const device of devices) Object.assign(device, { offline: [], losses: [] });
  for (let again = 0; again < 4; again++) {
    time += MINUTE;
    for (const device of devices) {
      await device.sync();
      const waiting = async () => {
        const { page, session } = device;
        await (session ? page.flushOutbox() : page.empFlushOutbox());
        if (session) await page.railFlushOutbox();
        return session ? page.unsentCount(session.user.id) : page._empOutbox().length;
      };
      await expect.poll(waiting, { interval: 10 }).toBe(0);
    }
  }
}

test('nothing that a crew phone reports is lost, counted twice or brought back', async () => {
  for (const device of devices) await device.start();
  const [first, second] = devices as [Device, Device];
  await first.sync();
  await link(first);
  for (const id of ['deck', 'roof', 'fence']) {
    first.page.put('jobs', { id, type: id, status: 'confirmed', assignedTo: CREW });
    first.page.crewDispatchAssign('', first.page.find('jobs', id)!);
  }
  await settle();
  for (let day = 0; day < 3; day++) {
    for (let steps = 0; steps < 100; steps++) await step();
    await settle();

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
    const thread = (crew[0]!.msgs ?? []).map(({ text }) => text);
    expect(thread.toSorted()).toEqual([...messages].toSorted());
    const hours = phone.page.empTimes().map(({ id, start, end }) => ({ id, start, end }));
    expect(timeEntries).toHaveLength(hours.length);
    expect(timeEntries).toEqual(
      expect.arrayContaining(hours.map((session) => expect.objectContaining(session))),
    );

    const sheet = (list: readonly { id: string; notes?: string }[]) =>
      Object.fromEntries(list.map(({ id, notes = '' }) => [id, notes]));
    const onPhone = phone.page.empJobs().filter(({ empState }) => empState !== 'done');
    expect(sheet(onPhone)).toEqual(sheet(jobs.filter(({ status }) => status !== 'done')));
  }
  expect(made.lines.size + made.expenses.size + photos.size).toBeGreaterThan(30);
});
