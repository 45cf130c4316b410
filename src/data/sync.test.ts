import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SentLogEntry, StoredRecord } from '#core/types';
import { toast } from '#ui/message-bar';
import { storeSession } from './backend-client';
import { FakeBackend } from './backend-for-tests';
import { forgetLists, heldList } from './held-lists';
import { hold, lists } from './lists';
import { _sbPulled, setDemoMode, setPushGate } from './mode';
import { _enqueue, forgetOutbox, unsentCount } from './outbox';
import { resendSilent } from './patient-request';
import { amend, change, put, recordHooks, remove } from './records';
import { OWNER_TAG_KEY, setSession } from './session';
import { readText, removeKey, storedKeys, writeText } from './storage';
import { forgetSyncState, noteStrays, pullLatest, pullOnce, sbPullAll, syncHooks } from './sync';
import { drainOutbox, flushOutbox, uploadHooks } from './uploads';

const OWNER = '11111111-1111-4111-8111-111111111111';
const OTHER = '22222222-2222-4222-8222-222222222222';

let backend: FakeBackend;

function signIn(role?: 'office' | 'supervisor', owner = OWNER): void {
  const user = role
    ? { id: 'member', app_metadata: { sup_owner: owner, sup_role: role } }
    : { id: owner };
  storeSession({ access_token: 'token', user });
}

/** A device that has met its business before, with nothing left to do. */
function settledDevice(): void {
  signIn();
  writeText(OWNER_TAG_KEY, OWNER);
  writeText(`quorvel_v2_reconciled_${OWNER}`, '1');
  setPushGate(true);
}

function uploaded(): string[] {
  return backend.uploads
    .flat()
    .map((row) => `${row.type} ${row.record_id}${row.deleted ? ' gone' : ''}`);
}

beforeEach(() => {
  vi.useFakeTimers({ now: Date.UTC(2026, 1, 3, 9) });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  backend = new FakeBackend();
  vi.stubGlobal('fetch', backend.fetch);
  vi.stubGlobal('window', new EventTarget());
  settledDevice();
});

afterEach(async () => {
  setSession(null);
  setDemoMode(false);
  await vi.runAllTimersAsync();
  for (const key of storedKeys()) removeKey(key);
  for (const owner of [OWNER, OTHER]) forgetOutbox(owner);
  forgetLists('vlm_');
  forgetLists('demo_');
  syncHooks.rowsArrived = () => {};
  vi.useRealTimers();
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

/** Lets everything that waits on the network, but no timer, run. */
async function settle(): Promise<void> {
  await vi.advanceTimersByTimeAsync(0);
}

test('a change reaches the backend in its latest version, whenever it was made', async () => {
  let answer = () => {};
  backend.hold = new Promise((resolve) => (answer = resolve));
  put('jobs', { id: 'j1', notes: 'first' });
  await settle();
  // Within the same millisecond, while the first version is on its way.
  change('jobs', 'j1', { notes: 'second' });
  answer();
  await settle();
  expect(unsentCount(OWNER)).toBe(1);
  await vi.advanceTimersByTimeAsync(1500);
  expect(backend.rows).toMatchObject([{ record_id: 'j1', payload: { notes: 'second' } }]);
  expect(unsentCount(OWNER)).toBe(0);
});

test('what changes together goes up together', async () => {
  put('docs', { id: 'd1', type: 'invoice', number: 'INV-001', status: 'paid' });
  put('jobs', { id: 'j1', status: 'paid' });
  await settle();
  expect(backend.uploads).toHaveLength(1);
  expect(uploaded()).toEqual(['docs d1', 'jobs j1']);
});

test('offline changes wait, one entry a record, and go up at once when the network returns', async () => {
  backend.trouble = 'offline';
  put('custs', { id: 'c1', name: 'Jo' }, { id: 'c2', name: 'Al' });
  change('custs', 'c1', { name: 'Joe' });
  remove('custs', 'c2');
  await vi.advanceTimersByTimeAsync(120_000);
  expect(unsentCount(OWNER)).toBe(2);
  // 5 retries after 1.5 s each, then ever fewer: a dead backend isn't hammered.
  const tries = backend.uploads.length;
  expect(tries).toBeGreaterThan(6);
  expect(tries).toBeLessThan(16);

  backend.trouble = null;
  window.dispatchEvent(new Event('online'));
  await settle();
  expect(uploaded().slice(-2)).toEqual(['cust c1', 'cust c2 gone']);
  expect(unsentCount(OWNER)).toBe(0);
});

test('what the database refuses in a text or a name holds up nothing', async () => {
  put('jobs', { id: 'j1' });
  change('jobs', 'j1', { lineItems: [{ desc: 'Tap \0\ud83d 😀 \\u0000', qty: '1', price: 1 }] });
  await settle();
  const sent = JSON.stringify(backend.uploads);
  expect(sent).toContain('"desc":"Tap \ufffd 😀 \\\\u0000"');
  expect(sent).toMatch(/"lineItems\/[^"]*Tap \ufffd/);
  expect(sent.replaceAll('\\\\', '')).not.toMatch(/\\u/);
});

test('a large import goes up whole, in requests of at most 500 rows', async () => {
  const records = Array.from({ length: 2600 }, (_, place) => ({ id: `e${place}` }));
  backend.trouble = 500;
  put('exps', ...records);
  await settle();
  backend.trouble = 403;
  await flushOutbox();
  expect(unsentCount(OWNER)).toBe(2600);

  backend.trouble = null;
  backend.uploads = [];
  expect(await finished(drainOutbox(60_000))).toBe(0);
  expect(backend.uploads.map((rows) => rows.length)).toEqual([500, 500, 500, 500, 500, 100]);
  expect(backend.rows).toHaveLength(2600);
});

test('draining ends when its time is over and tells what is left', async () => {
  backend.trouble = 'offline';
  put('todos', { id: 't1' }, { id: 't2' });
  expect(await finished(drainOutbox(3000))).toBe(2);
});

async function finished<T>(promise: Promise<T>): Promise<T> {
  await vi.advanceTimersByTimeAsync(60_000);
  return promise;
}

test('what may be queued depends on who is, or last was, signed in', async () => {
  const queuedBy = (prepare: () => void): number => {
    forgetOutbox(OWNER);
    hold('exps', [{ id: 'e2' }]);
    for (const name of ['jobs', 'sentLog', 'ibJobs'] as const) hold(name, []);
    prepare();
    put('exps', { id: 'e1' });
    put('jobs', { id: 'j1' });
    remove('exps', 'e2');
    put('sentLog', { id: 's1' } as SentLogEntry);
    put('ibJobs', { id: 'w1' });
    return unsentCount(OWNER);
  };
  setPushGate(false);
  expect(queuedBy(() => signIn())).toBe(5);
  expect(queuedBy(() => setSession(null))).toBe(5);
  expect(queuedBy(() => signIn('office'))).toBe(5);
  expect(queuedBy(() => signIn('supervisor'))).toBe(3);
  expect(queuedBy(() => setSession(null))).toBe(3);
  expect(queuedBy(() => setDemoMode(true))).toBe(0);
  setDemoMode(false);
  expect(queuedBy(() => removeKey(OWNER_TAG_KEY))).toBe(0);
});

test('changes that only the owner may send wait for the owner and hold up nobody', async () => {
  setPushGate(false);
  put('exps', { id: 'e1' });
  put('jobs', { id: 'j1' });
  setPushGate(true);
  signIn('supervisor');
  await flushOutbox();
  expect(uploaded()).toEqual(['jobs j1']);
  signIn();
  await flushOutbox();
  expect(uploaded()).toEqual(['jobs j1', 'exp e1']);
});

test('a supervisor ends series of jobs, and none of expenses', async () => {
  signIn('supervisor');
  put('stoppedSeries', { id: 's_1', from: '2026-02-03' });
  put('stoppedSeries', { id: 'se_1' });
  await settle();
  expect(uploaded()).toEqual(['recur_stop s_1']);
});

test.each(['supervisor', 'office'] as const)(
  'changes that never left a supervisor’s device give way to the business’s version, also if they are %s by now',
  async (role) => {
    // As an earlier version left it: a price changed, one item added, one deleted, a mail not sent up.
    backend.put('prods', { id: 'p1', price: 95, _u: 5 } as StoredRecord);
    backend.put('prods', { id: 'p2', price: 110, _u: 5 } as StoredRecord);
    writeText(`quorvel_sync_cursor_${OWNER}`, backend.rows.at(-1)!.server_updated_at);
    const [callout, own] = [
      { id: 'p1', desc: '', price: 120, _u: 9 },
      { id: 'p3', desc: '', price: 7, _u: 9 },
    ];
    hold('prods', [callout, own]);
    hold('kms', [{ id: 'k1' }]);
    hold('sentLog', [{ id: 's1' } as SentLogEntry]);
    // Made in the office role, and still to be sent by somebody who may.
    put('exps', { id: 'e1' });
    signIn('supervisor');
    setSession(null);
    noteStrays();
    backend.trouble = 'offline';
    signIn('supervisor');
    expect(await pullOnce()).toBe(false);

    backend.trouble = null;
    signIn(role);
    await pullOnce();
    await settle();
    expect(lists.prods.map(({ id, price }) => [id, price])).toEqual([
      ['p1', 95],
      ['p2', 110],
    ]);
    const isOffice = role === 'office';
    expect(uploaded().sort()).toEqual(isOffice ? ['exp e1', 'sent s1'] : ['sent s1']);
    expect([lists.exps.length, unsentCount(OWNER)]).toEqual([1, isOffice ? 0 : 1]);

    backend.put('prods', { id: 'p1', price: 99, _u: 10 } as StoredRecord);
    const read = backend.pagesRead;
    await pullOnce();
    expect([lists.prods[0]?.price, backend.pagesRead]).toEqual([99, read + 1]);
  },
);

test('expenses that went with the role that could send them are told, and only those', async () => {
  const told: string[] = [];
  syncHooks.expensesLost = (expenses) => told.push(...expenses.map(({ id }) => id));
  signIn('office');
  put('exps', { id: 'sent' }, { id: 'deleted' });
  await settle();
  backend.put('exp', { id: 'deleted', _u: Date.now() + 1 } as StoredRecord, true);
  backend.trouble = 'offline';
  put('exps', { id: 'lost' });
  await settle();
  // Back as a supervisor, they have agreed to let go of what they can't send.
  forgetOutbox(OWNER);
  forgetSyncState(OWNER);
  backend.trouble = null;
  signIn('supervisor');
  await pullOnce();
  expect([told, lists.exps.map(({ id }) => id)]).toEqual([['lost'], ['sent']]);
});

test('another business than the one on the device syncs nothing and says so once', async () => {
  const drifted = vi.fn();
  uploadHooks.ownerDrifted = drifted;
  signIn(undefined, OTHER);
  put('jobs', { id: 'j1' });
  expect(await pullOnce()).toBe(false);
  expect(unsentCount(OTHER) + unsentCount(OWNER) + backend.pagesRead).toBe(0);
  expect(drifted).toHaveBeenCalledTimes(1);
  expect(toast).toHaveBeenCalledWith('Your access to this business changed — please log in again');
});

test('a pull reads every row once, even where many share a time across pages', async () => {
  backend.write(
    Array.from({ length: 2500 }, (_, place) => ({
      user_id: OWNER,
      type: place % 2 ? 'jobs' : 'kind_of_a_later_version',
      record_id: `r${place}`,
      payload: { id: `r${place}` },
      deleted: false,
      updated_at: '',
    })),
  );
  expect(await pullOnce()).toBe(true);
  expect(backend.pagesRead).toBe(3);
  expect(lists.jobs).toHaveLength(1250);
  expect(heldList('vlm_kind_of_a_later_version').records).toHaveLength(1250);
  // The next one asks only for what came after.
  expect(await pullOnce()).toBe(true);
  expect(backend.pagesRead).toBe(4);
});

test('what waits to go up is joined with what comes down, and then sent', async () => {
  hold('docs', [{ id: 'd1', number: '1', type: 'quote', _u: 1 }]);
  backend.trouble = 'offline';
  change('docs', 'd1', { notes: 'from here' });
  await settle();
  const theirs = { id: 'd1', number: '1', type: 'quote', scope: 'from there' };
  backend.put('docs', { ...theirs, _u: 9, _when: { '*': 1, scope: 9 } });
  backend.trouble = null;
  await pullOnce();
  expect(lists.docs).toMatchObject([{ notes: 'from here', scope: 'from there' }]);
  await settle();
  expect(backend.uploads.at(-1)).toMatchObject([{ payload: lists.docs[0] }]);
  expect(unsentCount(OWNER)).toBe(0);
});

test('what only this device still knows of a record is sent, once', async () => {
  const paid = { t: 2, by: 'ann', a: 'part-paid' };
  hold('docs', [{ id: 'd1', number: '1', type: 'quote', _u: 2, _log: [paid] }]);
  // Deleted meanwhile, and brought back by a device that hadn't heard of the payment.
  backend.put('docs', { id: 'd1', number: '2', type: 'quote', _u: 5 } as StoredRecord);
  await pullOnce();
  await settle();
  expect(backend.uploads.at(-1)).toMatchObject([{ payload: { number: '2', _log: [paid] } }]);
  await pullOnce();
  await settle();
  expect(backend.uploads).toHaveLength(1);
});

test('a lost page of a long pull is asked for again, the first one fails at once', async () => {
  backend.write(
    Array.from({ length: 2500 }, (_, place) => ({
      user_id: OWNER,
      type: 'jobs',
      record_id: `r${place}`,
      payload: { id: `r${place}` },
      deleted: false,
      updated_at: '',
    })),
  );
  let requests = 0;
  vi.stubGlobal('fetch', (address: string, options: RequestInit) =>
    ++requests === 2
      ? Promise.reject(new TypeError('Failed to fetch'))
      : backend.fetch(address, options),
  );
  const pulled = pullOnce();
  await vi.advanceTimersByTimeAsync(1000);
  expect([await pulled, lists.jobs.length, requests]).toEqual([true, 2500, 4]);
  backend.trouble = 'offline';
  expect(await pullOnce()).toBe(false);
  expect(requests).toBe(5);
});

test('who comes back to the app has what got no answer sent again', async () => {
  const silent = vi.fn(
    (_: string, { signal }: RequestInit) =>
      new Promise<Response>((_resolve, reject) => {
        signal!.addEventListener('abort', () => reject(signal!.reason));
      }),
  );
  vi.stubGlobal('fetch', silent);
  put('jobs', { id: 'j1' });
  await settle();
  const pulled = pullOnce();
  await vi.advanceTimersByTimeAsync(7000);
  resendSilent();
  await settle();
  expect(silent).toHaveBeenCalledTimes(2);
  vi.stubGlobal('fetch', backend.fetch);
  await vi.advanceTimersByTimeAsync(2000);
  resendSilent();
  expect(await pulled).toBe(true);
  await settle();
  expect(uploaded()).toEqual(['jobs j1']);
});

test('deletes from elsewhere spare what was edited after them; deletes from here hold', async () => {
  hold('jobs', [{ id: 'a', _u: 1 }, { id: 'b', _u: 9 }, { id: 'c' }]);
  for (const id of ['a', 'b', 'c']) backend.put('jobs', { id, _u: 5 }, true);
  // Deleted here while the pull that still brings it was on its way.
  backend.put('jobs', { id: 'd', _u: 5 });
  const pulled = pullOnce();
  remove('jobs', 'd');
  await pulled;
  expect(lists.jobs).toEqual([{ id: 'b', _u: 9 }]);
  await settle();
  expect(uploaded()).toEqual(['jobs d gone']);
});

test('late news of a job that outlives its delete stands', async () => {
  const job = { id: 'j', notes: 'Dog', lineItems: [] };
  const line = { id: 'l', desc: 'Washer', qty: 1, price: 0 };
  hold('jobs', [{ ...job, _u: 9, _when: { '*': 1, notes: 9 } }]);
  // As the backend stores the delete of a record that has had no payments.
  backend.put('jobs', { id: 'j', _u: 5, payments: null } as unknown as StoredRecord, true);
  _enqueue(OWNER, { type: 'jobs', recordId: 'j', op: 'upsert', ts: 9 });
  await pullOnce();
  amend('jobs', 'j', { lineItems: [line] }, 2);
  // The change has gone up before: the backend brings the job back, and counts the delete as a change of all.
  backend.put('jobs', { ...job, _u: 9, _when: { '*': 5, notes: 9 } });
  await pullOnce();
  expect(lists.jobs).toMatchObject([{ notes: 'Dog', lineItems: [line] }]);
});

test('what was paid on an invoice goes up, whoever has deleted it', async () => {
  const payment = { id: 'p1', amount: 50, date: '2026-02-02' };
  const invoice = { number: '1', type: 'invoice' } as const;
  hold('docs', [
    { id: 'here', ...invoice, _u: 1 },
    { id: 'there', ...invoice, _u: 1 },
  ]);
  backend.trouble = 'offline';
  for (const id of ['here', 'there']) change('docs', id, { payments: [payment] });
  remove('docs', 'here');
  backend.put('docs', { id: 'there', _u: Date.now() + 9 }, true);
  await settle();
  backend.trouble = null;
  await pullOnce();
  await settle();
  expect(backend.uploads.at(-1)).toMatchObject([
    { record_id: 'there', payload: { payments: [payment] } },
    { record_id: 'here', deleted: true, payload: { payments: [payment] } },
  ]);
  backend.put('docs', { id: 'there', _u: Date.now() + 9 }, true);
  await pullOnce();
  expect(lists.docs).toEqual([]);
});

test('a deleted invoice that somebody has brought back waits for what was paid on it here', async () => {
  const payments = [{ id: 'p1', amount: 50, date: '2026-02-02' }];
  hold('docs', [{ id: 'd1', number: '1', type: 'invoice', _u: 1 }]);
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) =>
    options.method === 'POST' ? new Response('', { status: 503 }) : backend.fetch(address, options),
  );
  change('docs', 'd1', { payments });
  remove('docs', 'd1');
  backend.put('docs', { id: 'd1', _u: Date.now() + 9 });
  await pullOnce();
  // A change would take the place of the delete that has them.
  change('docs', 'd1', { notes: 'Gate' });
  vi.stubGlobal('fetch', backend.fetch);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(backend.rows).toMatchObject([{ payload: { payments } }]);
});

test('the old single settings record is parked and never joins the groups', async () => {
  const arrived = vi.fn();
  syncHooks.rowsArrived = arrived;
  backend.put('settings', { id: 'settings', name: 'old' } as StoredRecord);
  await pullOnce();
  // What no group holds comes from it.
  expect(arrived.mock.lastCall?.[0]).toEqual({ settings: [] });
  expect(lists.settings).toEqual([]);
  expect(readText('vlm_settings_legacy')).toContain('old');
});

test('a first pull pushes what the backend lacks, once, and nothing that it has just sent', async () => {
  forgetSyncState(OWNER);
  hold('jobs', [{ id: 'only here' }, { id: 'newer here', _u: 9 }, { id: 'same', _u: 5 }]);
  backend.put('jobs', { id: 'newer here', _u: 5 });
  backend.put('jobs', { id: 'same', _u: 5 });
  backend.put('cust', { id: 'only there', _u: 5 });
  await pullOnce();
  await vi.advanceTimersByTimeAsync(2000);
  expect(uploaded()).toEqual(['jobs only here', 'jobs newer here']);
  await pullOnce();
  await vi.advanceTimersByTimeAsync(2000);
  expect(backend.uploads).toHaveLength(1);
});

test('a fresh device uploads nothing before its first pull, one with records goes on offline', async () => {
  forgetSyncState(OWNER);
  backend.trouble = 'offline';
  expect(await pullOnce()).toBe(false);
  put('settings', { id: 'biz', name: 'default' });
  await vi.advanceTimersByTimeAsync(14_000);
  expect([_sbPulled, backend.uploads.length]).toEqual([false, 0]);
  backend.trouble = null;
  await vi.advanceTimersByTimeAsync(2000);
  expect(_sbPulled).toBe(true);
  expect(uploaded()).toEqual(['settings biz']);

  backend.trouble = 503;
  expect(await pullOnce()).toBe(false);
  expect(_sbPulled).toBe(true);
});

test('what this device has sent itself comes back without a repaint', async () => {
  const arrived = vi.fn();
  syncHooks.rowsArrived = arrived;
  hold('docs', [{ id: 'd2', number: '2', type: 'quote' }]);
  put('docs', { id: 'd1', number: '1', type: 'quote', status: 'sent' });
  remove('docs', 'd2');
  await settle();
  recordHooks.changed = vi.fn();
  await pullOnce();
  // The backend keeps the fields in another order.
  const { id, number, ...rest } = lists.docs[0]!;
  backend.put('docs', { ...rest, number, id } as StoredRecord);
  await pullOnce();
  expect(arrived).not.toHaveBeenCalled();
  expect(recordHooks.changed).not.toHaveBeenCalled();
  const before = lists.docs;
  backend.put('docs', { ...rest, number: '3', id } as StoredRecord);
  await pullOnce();
  expect(arrived.mock.calls).toEqual([[{ docs: before }]]);
  expect(recordHooks.changed).toHaveBeenCalledExactlyOnceWith(new Set(['docs']));
});

test('a repaint that throws fails the pull but not the next one', async () => {
  backend.put('jobs', { id: 'j1' });
  syncHooks.rowsArrived = () => {
    throw new Error('no such screen');
  };
  expect(await pullOnce()).toBe(false);
  expect(_sbPulled).toBe(true);
  expect(await pullOnce()).toBe(true);
});

test('a business that has only settings asks for what is new, not for everything', async () => {
  backend.put('settings', { id: 'biz' });
  await pullOnce();
  const asked = vi.spyOn(backend, 'fetch');
  vi.stubGlobal('fetch', backend.fetch);
  await pullOnce();
  expect(asked.mock.lastCall?.[0]).toContain('server_updated_at=gt.');
});

test('records that were wiped while the cursor stayed come back whole', async () => {
  backend.put('jobs', { id: 'j1' });
  await pullOnce();
  hold('jobs', []);
  await pullOnce();
  expect(lists.jobs).toHaveLength(1);
});

test('a pull that ends after the login changed touches neither records nor gate', async () => {
  backend.put('jobs', { id: 'j1' });
  const changes = [
    () => setSession(null),
    () => setDemoMode(true),
    () => signIn(undefined, OTHER),
    // The same owner again, after a logout emptied the device: these rows are only the latest.
    () => forgetSyncState(OWNER),
  ];
  writeText(`quorvel_sync_cursor_${OWNER}`, '2026');
  hold('custs', [{ id: 'c1', name: 'Jo' }]);
  for (const change of changes) {
    const pulled = pullOnce();
    change();
    expect(await pulled).toBe(false);
    expect([_sbPulled, lists.jobs.length]).toEqual([false, 0]);
    setDemoMode(false);
    signIn();
  }
});

test('whoever asks for a running pull shares it', async () => {
  const pulled = Promise.all([pullOnce(), pullOnce()]);
  sbPullAll();
  expect(await pulled).toEqual([true, true]);
  expect(backend.pagesRead).toBe(1);
});

test('whoever decides by the latest isn’t content with a pull that was answered before', async () => {
  vi.stubGlobal('fetch', async (address: string, options: RequestInit) => {
    const answer = await backend.fetch(address, options);
    if (backend.pagesRead === 1) backend.put('jobs', { id: 'late' });
    return answer;
  });
  const running = pullOnce();
  const latest = [pullLatest(), pullLatest()];
  await running;
  expect(lists.jobs).toEqual([]);
  expect(await Promise.all(latest)).toEqual([true, true]);
  expect([lists.jobs.map(({ id }) => id), backend.pagesRead]).toEqual([['late'], 2]);
});
