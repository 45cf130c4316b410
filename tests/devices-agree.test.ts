/**
 * Three devices of one business work, lose requests and start again in a random order, on the app's
 * own storage and sync and a real backend. Their clocks differ by minutes.
 */
import { IDBFactory, IDBKeyRange } from 'fake-indexeddb';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { toNumber } from '#core/numbers';
import type { StoredRecord } from '#core/types';
import type { ListName } from '#data/lists';
import { OWNER_TAG_KEY } from '#data/session';
import { type RunningBackend, startBackend } from '../backend/server';
import { send, type Session, signUp } from '../backend/client-for-tests';
import { WhatStands } from './what-stands';

const MINUTE = 60_000;

/**
 * The fixed seed makes every run draw the same numbers. It must not be 0, which would stay 0 for
 * ever. The product stays below 2^53, so no digits are lost.
 */
let seed = 20_260_203;
const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
/**
 * An empty list gives undefined, and callers count on that to skip the doing or to make a new
 * record.
 */
const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)];

let time = Date.UTC(2026, 1, 3);
let backend: RunningBackend;
const devices: Device[] = [];
/**
 * This is taken before the tests put fetchFor in its place, which would otherwise call itself.
 */
const { fetch } = globalThis;

/** Loads the app's data modules once more: each page has its own memory. */
async function openPage() {
  // One reset before all the imports gives modules that are new to this page but shared among
  // themselves, so its lists, outbox and sync see the same state.
  vi.resetModules();
  return {
    ...(await import('#data/storage')),
    ...(await import('#data/lists')),
    ...(await import('#data/records')),
    ...(await import('#data/outbox')),
    ...(await import('#data/uploads')),
    ...(await import('#data/sync')),
    ...(await import('#data/session')),
    ...(await import('#data/backend-client')),
  };
}

class Device {
  offline = false;
  /** What becomes of the next requests. */
  losses: ('request' | 'answer')[] = [];
  page!: Awaited<ReturnType<typeof openPage>>;
  /**
   * The disk belongs to the device and outlives its pages: what a page hadn't stored before
   * start() is lost, as when a real one is closed.
   */
  private readonly disk = new IDBFactory();

  constructor(
    readonly session: Session,
    private readonly clock: number,
  ) {}

  async start(): Promise<void> {
    const page = await openPage();
    vi.stubGlobal('indexedDB', this.disk);
    // A replaced page isn't stopped, and a pull that step() didn't wait for may still run in it.
    // Once its storage is taken over it gives up its session.
    page.storageHooks.takenOver = () => page.setSession(null);
    await page.openStorage();
    await page.readOutbox();
    await page.readLists('first');
    await page.readLists('rest');
    page.storeSession(this.session);
    page.writeText(OWNER_TAG_KEY, this.session.user.id);
    // The new page is put in place last, when its storage, outbox and lists have been read.
    this.page = page;
  }

  /** Something that the person does, at the time that the device believes it is. */
  act(work: () => void): void {
    // There is one Date for all devices, so it's set anew for each act. The work has to be
    // synchronous, or another device's act would change the time under it. With clocks at +4 and
    // -3 minutes, two acts at one moment can be stamped seven minutes apart.
    vi.setSystemTime(time + this.clock);
    work();
  }

  records(): StoredRecord[] {
    // Sorted by id, because the order within the lists may differ between devices that hold the
    // same records.
    const { custs, docs, jobs } = this.page.lists;
    return [...custs, ...docs, ...jobs].toSorted((a, b) => (a.id < b.id ? -1 : 1));
  }
}

/** Requests know their device by its session. */
async function fetchFor(address: string, options: RequestInit = {}): Promise<Response> {
  const headers = new Headers(options.headers);
  // Each device signed in for itself and so has a token of its own. A request without one of these
  // tokens would find no device and fail here.
  const device = devices.find(
    ({ session }) => headers.get('Authorization') === `Bearer ${session.access_token}`,
  )!;
  headers.set('apikey', backend.settings.key);
  const failure = new TypeError('Failed to fetch');
  // Each request uses up one loss, even when the device is offline anyway.
  const loss = device.losses.shift();
  // Here the backend hears nothing of the request. After the fetch below it may have stored the
  // change although the device sees the same failure, so the device will send again what is
  // already there.
  if (device.offline || loss === 'request') throw failure;
  const answer = await fetch(backend.address + address, { ...options, headers });
  // The network may go after the backend has taken a change.
  if (device.offline || loss === 'answer') throw failure;
  return answer;
}

const stands = new WhatStands();
/** Documents that were paid, and those of them that may be open again all the same. */
const paid = new Set<string>();
/**
 * Deleting and restoring put an id in here as well as openAgain(), because an older state without
 * the full payment may then stand.
 */
const openedAgain = new Set<string>();
/** Older versions of documents, for restores. */
const backups = new Map<string, StoredRecord>();

interface Entry {
  readonly id?: string;
  readonly [field: string]: unknown;
}

/** What one person does with one record. Every value is a new one, so that it tells its change. */
class Work {
  /**
   * The record as it was before the doing. The methods work out their change from it, so one Work
   * is good for one doing.
   */
  private readonly record: StoredRecord & Readonly<Record<string, unknown>>;

  constructor(
    private readonly page: Device['page'],
    private readonly name: ListName,
    private readonly id: string,
    private readonly news: string,
  ) {
    this.record = page.find(name, id) as unknown as typeof this.record;
  }

  private note(path: string, value: unknown): void {
    // The record is looked up again, so this must come after the change, when it carries the new
    // state.
    stands.changed(this.page.find(this.name, this.id)!, path, value);
  }

  set(field: string, value: unknown = this.news): void {
    // A status drawn at random can be the one it has already. That is no change, and so nothing is
    // noted.
    if (this.record[field] === value) return;
    this.page.change(this.name, this.id, { [field]: value });
    this.note(field, value);
  }

  /** The day of one person and the time of another are nobody's. */
  move(): void {
    // One of the two gets the new number, but both are noted: the pair as this person saw it has
    // to stand together.
    const moved = this.page.change('jobs', this.id, { [pick(['date', 'time'])!]: this.news })!;
    this.note('date', moved.date);
    this.note('time', moved.time);
  }

  private entries(list: string): readonly Entry[] {
    return (this.record[list] ?? []) as readonly Entry[];
  }

  add(list: string, entry: Entry, fields: object = {}): void {
    // The whole list is written, though only one entry is new. What is noted is that entry alone,
    // so entries added meanwhile on other devices are expected to stay too.
    const entries = [...this.entries(list), entry];
    this.page.change(this.name, this.id, { [list]: entries, ...fields });
    this.note(`${list}/${entry.id}`, true);
  }

  /** With `amend` it's the app that writes, as after an upload. */
  setEntry(list: string, field: string, how: 'change' | 'amend' = 'change'): void {
    const chosen = pick(this.entries(list));
    if (!chosen) return;
    const changed = { ...chosen, [field]: this.news };
    // The entry is found by being the same object, so it has to come from the same list that it
    // was picked from.
    const entries = this.entries(list).map((entry) => (entry === chosen ? changed : entry));
    this.page[how](this.name, this.id, { [list]: entries });
    this.note(`${list}/${chosen.id}/${field}`, this.news);
  }

  removeEntry(list: string): void {
    const chosen = pick(this.entries(list));
    if (!chosen) return;
    const entries = this.entries(list).filter((entry) => entry !== chosen);
    this.page.change(this.name, this.id, { [list]: entries });
    this.note(`${list}/${chosen.id}`, false);
  }

  delete(): void {
    this.page.remove(this.name, this.id);
    // The time of the deletion and the fields that carry times are read from the queued entry.
    // This happens in the same turn as the removal, before a flush could take the entry out.
    const queued = this.page._outbox(this.page.dataOwner()!);
    const { ts, payload } = queued.find(({ recordId }) => recordId === this.id)!;
    stands.deleted(this.id, ts, Object.keys((payload as StoredRecord)._when ?? {}));
    openedAgain.add(this.id);
  }

  pay(): void {
    const payment = { id: `p${this.news}`, amount: 10, date: new Date().toISOString() };
    // Three payments of 10 reach the 30 of the one line, and the third makes it 'paid'. Two
    // devices apart may each write 10 here with a payment of their own. The test still wants 20 in
    // the end, so the sum has to follow the merged payments.
    const amountPaid = toNumber(this.record.amountPaid) + 10;
    const status = amountPaid >= 30 ? 'paid' : 'sent';
    this.add('payments', payment, { amountPaid, status });
    if (status === 'paid') paid.add(this.id);
  }

  /** Paid by mistake: the last payment is taken back. */
  openAgain(): void {
    const last = this.entries('payments').at(-1);
    // Only a paid document is opened again. After four payments this leaves 30 with the status
    // 'sent', which pay() would have called paid, so the id is exempted from the check.
    if (this.record.status !== 'paid' || !last) return;
    const payments = this.entries('payments').filter((payment) => payment !== last);
    const amountPaid = toNumber(this.record.amountPaid) - 10;
    this.page.change(this.name, this.id, { payments, amountPaid, status: 'sent' });
    this.note(`payments/${last.id}`, false);
    openedAgain.add(this.id);
  }

  bringBack(): void {
    const backup = backups.get(this.id);
    // Current and older version change places: the first call only keeps a copy, and each later
    // one restores the copy of the call before.
    backups.set(this.id, this.record);
    if (!backup) return;
    this.page.restore('docs', backup as never);
    stands.restored(this.page.find(this.name, this.id)!);
    openedAgain.add(this.id);
  }
}

const LINE = { desc: 'Call-out', qty: 1, price: 30 };
const NEW = {
  custs: { name: 'Ann' },
  jobs: { status: 'confirmed', lineItems: [LINE, LINE] },
  docs: { number: '', type: 'invoice', items: [LINE] },
};

/**
 * A doing that is listed twice is twice as likely. The 0.3 makes the loss of a record rare: a job
 * is deleted in about 2 of 100 doings, so most live long enough to collect changes from several
 * devices.
 */
const DOINGS: Record<keyof typeof NEW, readonly ((work: Work, news: string) => void)[]> = {
  custs: [
    (work) => work.set('notes'),
    (work) => work.set('phone'),
    (work) => work.set('address'),
    (work) => work.delete(),
  ],
  jobs: [
    (work) => work.set('notes'),
    (work) => work.set('price'),
    (work) => work.move(),
    (work) => work.move(),
    (work) => work.set('status', pick(['confirmed', 'done', 'invoiced', 'paid'])),
    (work, news) => work.add('photos', { id: `f${news}`, label: 'site', pending: true }),
    (work, news) => work.add('photos', { id: `f${news}`, label: 'before', pending: true }),
    (work) => work.setEntry('photos', 'url', 'amend'),
    (work) => work.removeEntry('photos'),
    (work, news) => work.add('lineItems', { ...LINE, id: `l${news}` }),
    (work) => work.setEntry('lineItems', 'price'),
    (work) => work.setEntry('lineItems', 'desc'),
    (work) => work.removeEntry('lineItems'),
    (work) => random() < 0.3 && work.delete(),
  ],
  docs: [
    (work) => work.set('notes'),
    (work) => work.set('scope'),
    (work) => work.setEntry('items', 'desc'),
    (work) => work.pay(),
    (work) => work.pay(),
    (work) => work.openAgain(),
    (work) => random() < 0.3 && work.delete(),
    (work) => random() < 0.3 && work.bringBack(),
  ],
};

/** A number on each change. */
let changes = 0;

function work(page: Device['page']): void {
  const news = String(++changes);
  const name = pick(['custs', 'jobs', 'docs'] as const)!;
  const record = pick<StoredRecord>(page.lists[name]);
  // One time in ten a record is made instead of changed, and also whenever the list is still
  // empty. The number in its id is used once over all devices, so two of them can't make the same
  // id.
  if (record && random() > 0.1) {
    pick(DOINGS[name])!(new Work(page, name, record.id, news), news);
  } else {
    const id = name + news;
    page.put(name, { id, notes: news, ...NEW[name] } as never);
    stands.changed(page.find(name, id)!, 'notes', news);
  }
}

async function step(device: Device): Promise<void> {
  // Up to five seconds pass between steps, much less than the clocks differ, so the order of the
  // stamps is often not the order of the acts.
  time += random() * 5000;
  const doing = random();
  // Of 100 steps about 70 are work, 5 switch the network, 5 plan two losses, 5 start the page
  // again, 10 pull and wait, and 5 pull without waiting, so that the next steps fall into the
  // middle of a sync.
  if (doing < 0.7) device.act(() => work(device.page));
  else if (doing < 0.75) device.offline = !device.offline;
  else if (doing < 0.8)
    device.losses = [pick(['request', 'answer'])!, pick(['request', 'answer'])!];
  else if (doing < 0.85) await device.start();
  else if (doing < 0.95) await device.page.pullOnce();
  else void device.page.pullOnce();
}

/** Until nothing waits to go up and nothing new comes down any more. */
async function settle(): Promise<void> {
  for (const device of devices) {
    device.offline = false;
    device.losses = [];
  }
  // One round isn't enough: the first device pulls before the others have sent. A later round
  // brings their changes down, and what a device sends after that needs one more.
  for (let again = 0; again < 3; again++) {
    for (const { page, session } of devices) {
      await page.pullOnce();
      const sent = async () => {
        await page.flushOutbox();
        return page.unsentCount(session.user.id) === 0;
      };
      await expect.poll(sent, { interval: 10 }).toBe(true);
    }
  }
}

beforeAll(async () => {
  // Only Date is faked. Timers must run on, as the backend, the storage and the polling need them.
  vi.useFakeTimers({ toFake: ['Date'], now: time });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Long enough that no token runs out: the 600 steps take at most 50 minutes of the test's time.
  backend = await startBackend({ accessTokenSeconds: 1e8 });
  await signUp(backend, 'ann@example.com');
  for (const clock of [0, 4 * MINUTE, -3 * MINUTE]) {
    const { body } = await send(backend, '/auth/v1/token?grant_type=password', {
      method: 'POST',
      body: { email: 'ann@example.com', password: 'correct horse' },
    });
    devices.push(new Device(body, clock));
  }
  // The sign-ins above carry no device's token, so fetchFor may take over only after them.
  vi.stubGlobal('fetch', fetchFor);
  vi.stubGlobal('IDBKeyRange', IDBKeyRange);
});

afterAll(async () => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  await backend.close();
});

test('devices that work apart agree in the end, and of every thing the last change stands', async () => {
  for (const device of devices) await device.start();
  const [first, ...others] = devices as [Device, ...Device[]];
  for (let day = 0; day < 15; day++) {
    await settle();
    // A day is just a round of 40 steps, at most 200 seconds by the shared clock.
    for (let count = 0; count < 40; count++) await step(pick(devices)!);
    await settle();

    const records = first.records();
    for (const device of others) expect(device.records()).toEqual(records);
    // The new page reads from the disk, so this shows that what was in memory had also been
    // stored.
    await first.start();
    expect(first.records()).toEqual(records);

    expect(stands.faults(records)).toEqual([]);
    for (const { id, status, payments = [], amountPaid } of first.page.lists.docs) {
      // Each payment is 10, so the sum must match the payments that are left, whichever device
      // wrote its own sum last.
      expect(toNumber(amountPaid), id).toBe(payments.length * 10);
      if (paid.has(id) && !openedAgain.has(id)) expect(status, id).toBe('paid');
    }
  }
});
