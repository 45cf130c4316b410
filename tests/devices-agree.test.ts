/**
 * Three devices of one business work, lose the network and start again in a random order, on the
 * app's own storage and sync and a real backend. Their clocks differ by minutes.
 */
import { IDBFactory } from 'fake-indexeddb';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { toNumber } from '#core/numbers';
import type { StoredRecord } from '#core/types';
import { OWNER_TAG_KEY } from '#data/session';
import { type RunningBackend, startBackend } from '../backend/server';
import { send, type Session, signUp } from '../backend/test-client';

const MINUTE = 60_000;

let seed = 20_260_203;
const random = () => (seed = (seed * 16_807) % 2_147_483_647) / 2_147_483_647;
const pick = <T>(choices: readonly T[]) => choices[Math.floor(random() * choices.length)];

let time = Date.UTC(2026, 1, 3);
let backend: RunningBackend;
const devices: Device[] = [];
const { fetch } = globalThis;

/** Loads the app's data modules once more: each page has its own memory. */
async function openPage() {
  vi.resetModules();
  return {
    ...(await import('#data/storage')),
    ...(await import('#data/lists')),
    ...(await import('#data/store')),
    ...(await import('#data/sync')),
    ...(await import('#data/session')),
    ...(await import('#data/backend-client')),
  };
}

class Device {
  offline = false;
  page!: Awaited<ReturnType<typeof openPage>>;
  private readonly disk = new IDBFactory();

  constructor(
    readonly session: Session,
    private readonly clock: number,
  ) {}

  async start(): Promise<void> {
    const page = await openPage();
    vi.stubGlobal('indexedDB', this.disk);
    page.storageHooks.takenOver = () => page.setSession(null);
    page.syncHooks.rowsArrived = page.readLists;
    await page.openStorage();
    page.readLists();
    page.storeSession(this.session);
    page.writeText(OWNER_TAG_KEY, this.session.user.id);
    this.page = page;
  }

  /** Something that the person does, at the time that the device believes it is. */
  act(work: () => void): void {
    vi.setSystemTime(time + this.clock);
    work();
  }

  records(): StoredRecord[] {
    const { custs, docs } = this.page.lists;
    return [...custs, ...docs].toSorted((a, b) => (a.id < b.id ? -1 : 1));
  }
}

/** Requests know their device by its session. */
async function fetchFor(address: string, options: RequestInit = {}): Promise<Response> {
  const headers = new Headers(options.headers);
  const device = devices.find(
    ({ session }) => headers.get('Authorization') === `Bearer ${session.access_token}`,
  )!;
  headers.set('apikey', backend.settings.key);
  const failure = new TypeError('Failed to fetch');
  if (device.offline) throw failure;
  const answer = await fetch(backend.address + address, { ...options, headers });
  // The network may go after the backend has taken a change.
  if (device.offline) throw failure;
  return answer;
}

/** A number on each change, kept in the record's notes. */
let changes = 0;
/** What somebody changed further or deleted. */
const outdated = new Set<string>();
const made = new Set<string>();
const deleted = new Set<string>();
/** The invoice of each payment. */
const payments = new Map<string, string>();

function work({ lists, K, save, sbDeleteRecord }: Device['page']): void {
  const notes = String(++changes);
  const customer = pick(lists.custs);
  const invoice = pick(lists.docs);
  const doing = random();
  if (!customer || doing < 0.05) {
    made.add(`c${notes}`);
    lists.custs = [...lists.custs, { id: `c${notes}`, name: 'Ann', notes }];
    save(K.cust, lists.custs);
  } else if (!invoice || doing < 0.1) {
    const items = [{ desc: 'Call-out', qty: 1, price: 30 }];
    lists.docs = [...lists.docs, { id: `d${notes}`, number: '', type: 'invoice', items, notes }];
    save(K.docs, lists.docs);
  } else if (doing < 0.2) {
    outdated.add(customer.notes!);
    deleted.add(customer.id);
    lists.custs = lists.custs.filter((other) => other !== customer);
    save(K.cust, lists.custs);
    sbDeleteRecord(K.cust, customer.id);
  } else if (doing < 0.6) {
    outdated.add(customer.notes!);
    lists.custs = lists.custs.map((other) => (other === customer ? { ...other, notes } : other));
    save(K.cust, lists.custs);
  } else {
    outdated.add(invoice.notes!);
    const changed = { ...invoice, notes };
    if (doing < 0.75) {
      payments.set(notes, invoice.id);
      const payment = { amount: 10, date: new Date().toISOString(), method: notes };
      changed.payments = [...(invoice.payments ?? []), payment];
      changed.amountPaid = toNumber(invoice.amountPaid) + 10;
      changed.status = changed.amountPaid >= 30 ? 'paid' : 'sent';
    } else if (doing < 0.85) changed.status = 'sent';
    lists.docs = lists.docs.map((other) => (other === invoice ? changed : other));
    save(K.docs, lists.docs);
  }
}

async function step(device: Device): Promise<void> {
  time += random() * 5000;
  const doing = random();
  if (doing < 0.7) device.act(() => work(device.page));
  else if (doing < 0.8) device.offline = !device.offline;
  else if (doing < 0.85) await device.start();
  else if (doing < 0.95) await device.page.pullOnce();
  else void device.page.pullOnce();
}

/** Until nothing waits to go up and nothing new comes down any more. */
async function settle(): Promise<void> {
  for (const device of devices) device.offline = false;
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
  vi.useFakeTimers({ toFake: ['Date'], now: time });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  backend = await startBackend({ accessTokenSeconds: 1e8 });
  await signUp(backend, 'ann@example.com');
  for (const clock of [0, 4 * MINUTE, -3 * MINUTE]) {
    const { body } = await send(backend, '/auth/v1/token?grant_type=password', {
      method: 'POST',
      body: { email: 'ann@example.com', password: 'correct horse' },
    });
    devices.push(new Device(body, clock));
  }
  vi.stubGlobal('fetch', fetchFor);
});

afterAll(async () => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  await backend.close();
});

test('devices that work apart agree in the end, and no last change is lost', async () => {
  for (const device of devices) await device.start();
  const [first, ...others] = devices as [Device, ...Device[]];
  for (let day = 0; day < 15; day++) {
    await settle();
    for (let count = 0; count < 40; count++) await step(pick(devices)!);
    await settle();

    const records = first.records();
    for (const device of others) expect(device.records()).toEqual(records);
    await first.start();
    expect(first.records()).toEqual(records);

    const { custs, docs } = first.page.lists;
    expect([...custs, ...docs].filter(({ notes }) => outdated.has(notes!))).toEqual([]);
    const kept = new Set(records.map(({ id }) => id));
    expect([...made].filter((id) => !kept.has(id) && !deleted.has(id))).toEqual([]);
    for (const [payment, id] of payments) {
      const listed = docs.find((doc) => doc.id === id)?.payments;
      expect(listed?.map(({ method }) => method)).toContain(payment);
    }
  }
});
