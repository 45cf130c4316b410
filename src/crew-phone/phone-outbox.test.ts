/*
 * Runs the outbox against a stubbed fetch, from queueing an event to its arrival. Each test starts
 * with empty storage and one crew connection. The refusals set by a test decide, by event id, how
 * the stub answers; the ids it accepts are collected in the order they came, to be compared with
 * what is still stored. The tests cover the order of sending, what is kept or given up after a
 * refusal, and the limit on waiting events.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { removeKey, storedKeys } from '#data/storage';
import { railAddConn } from '#features/rail/rail-connections';
import { _empQueue, empFlushOutbox, empPush } from './phone-outbox';
import { _empOutbox, empNotifs } from './phone-store';

/** The status that the rail refuses an event with, by its id, and 0 for no signal. */
let refusals: Record<string, number>;
let arrived: string[];

beforeEach(() => {
  for (const key of storedKeys()) removeKey(key);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  refusals = {};
  arrived = [];
  railAddConn({ connection_id: 'c1', token: 't', kind: 'employee', employeeId: 'owner/1' });
  vi.stubGlobal('fetch', async (_address: string, { body }: { body: string }) => {
    const { client_event_id: cid } = JSON.parse(body);
    const status = refusals[cid] ?? 200;
    // A real fetch rejects with a TypeError when there's no connection; status 0 plays that case.
    if (!status) throw new TypeError('Failed to fetch');
    if (status === 200) arrived.push(cid);
    return Response.json({ ok: status === 200, seq: arrived.length }, { status });
  });
});

afterEach(() => vi.unstubAllGlobals());

const waiting = () => _empOutbox().map(({ cid }) => cid);
const spend = (at: number) => ({ jobId: 'fence', what: 'Screws', where: '', amount: 12, at });

test('nothing overtakes what waits, and the first chance sends all of it', async () => {
  // Only the expense is refused. The receipt would be accepted, so its false below shows that it's
  // held back behind the expense.
  refusals = { expense: 0 };
  expect(await empPush('expense.added', spend(1), 'expense')).toBe(false);
  expect(await empPush('expense.receipt', { at: 1, url: 'https://i.example' }, 'receipt')).toBe(
    false,
  );
  expect(arrived).toEqual([]);
  refusals = {};
  const message = { id: 'm', text: 'Done', at: 2 };
  // Rounds run one after the other: the push's round sends all three events, and the flush behind
  // it finds nothing and answers 0.
  expect(
    await Promise.all([empPush('message.sent', message, 'message'), empFlushOutbox()]),
  ).toEqual([true, 0]);
  expect(arrived).toEqual(['expense', 'receipt', 'message']);
  expect(waiting()).toEqual([]);
});

test('what is refused for good is told and holds up nothing; a phone off the crew keeps everything', async () => {
  refusals = { line: 400 };
  void empPush('line.added', { jobId: 'fence', desc: 'Posts', qty: 1, at: 1 }, 'line');
  expect(await empPush('expense.added', spend(1), 'hours')).toBe(true);
  expect(empNotifs()).toMatchObject([{ kind: 'refused' }]);

  // Each pass reuses the id 'late', and queueing replaces the event with the same id, so one entry
  // waits throughout.
  for (const status of [401, 403, 429, 502]) {
    refusals = { late: status };
    expect(await empPush('expense.added', spend(status), 'late'), String(status)).toBe(false);
    expect(waiting(), String(status)).toEqual(['late']);
  }
  expect(empNotifs()).toHaveLength(1);
});

test('a full outbox lets go only of what the next event says again', () => {
  _empQueue({ type: 'expense.added', payload: spend(0), cid: 'first' });
  // Odd numbers are job.onway, even ones job.done, 125 of each. With 'first' that makes 251, so
  // the 51 oldest job.onway go, numbers 1 to 101, and 74 + 125 + 1 = 200 remain.
  for (let at = 1; at <= 250; at++) {
    const type = at % 2 ? 'job.onway' : 'job.done';
    _empQueue({ type, payload: { jobId: 'fence', at }, cid: `${type} ${at}` });
  }
  expect(waiting()).toHaveLength(200);
  expect(waiting()[0]).toBe('first');
  expect(waiting().filter((cid) => cid.startsWith('job.done'))).toHaveLength(125);
  expect(waiting()).not.toContain('job.onway 1');
  expect(waiting()).toContain('job.onway 249');
});
