/*
 * Drives railPull against a rail that exists only in memory. A test fills the logs of a
 * connection, sweeps once or more, and checks the records, the cursors, the toasts and the calls
 * made. Events from the property manager run through their real handlers, while those from the
 * crew end in a mock, so for the crew only delivery, order and repetition are tested. A log keeps
 * its events between sweeps, so the stored cursor decides what is new.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { RailEvent } from '#core/rail-events';
import type { Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { setDemoMode } from '#data/mode';
import { forgetOutbox } from '#data/outbox';
import { change, remove } from '#data/records';
import { OWNER_TAG_KEY } from '#data/session';
import { removeKey, writeText } from '#data/storage';
import { railApplyCrewEvent } from '#features/crew/crew-events';
import { toast } from '#ui/message-bar';
import { railCall } from './rail-call';
import { railConnById, railCursorFor } from './rail-connections';
import { railPull } from './rail-pull';

// Vitest hoists these mocks above the imports, so rail-pull already receives them when it loads.
vi.mock('./rail-call');
// True means that something changed, so each crew event taken in adds one to what railPull
// answers.
vi.mock('#features/crew/crew-events', () => ({ railApplyCrewEvent: vi.fn(() => true) }));
vi.mock('#features/crew/address-book', () => ({ crewSyncAddrBook: vi.fn() }));

const OWNER = 'owner';
/** The logs of the connections, each with the other end's events. */
const logs: Record<string, RailEvent[]> = {};
const MORNING = '2026-08-03T08:00:00Z';

/**
 * The events have no id or seq unless a test adds one. A status change then counts as the newest,
 * and all failures on one connection share a single count.
 */
function event(type: string, payload: object = {}, created_at = MORNING): RailEvent {
  return { type, payload: payload as RailEvent['payload'], created_at };
}

const order = { repair_id: 'r1', job_summary: 'Leaking tap', agency_name: 'Ray & Co' };

beforeEach(() => {
  vi.clearAllMocks();
  setDemoMode(false);
  // Storage outlives a test: a cursor left here would make the next log look read already.
  for (const key of ['vlm_rail_v2', 'vlm_rail_sent', 'vlm_rail_outbox']) removeKey(key);
  // A sweep needs both the owner and the mark that this device holds the whole business; otherwise
  // railPull answers 0 without calling the rail.
  writeText(OWNER_TAG_KEY, OWNER);
  writeText(`quorvel_v2_reconciled_${OWNER}`, '1');
  // The crew is read before the property manager, so a failure there shows whether the sweep goes
  // on. The entry without a kind is treated as a property manager's.
  hold('railConnections', [
    { id: 'crew', token: 't', kind: 'employee', employeeId: 'crew/1' },
    { id: 'pm', token: 't' },
  ]);
  hold('jobs', []);
  hold('docs', []);
  // The mock looks its logs up in this same object, so it is refilled in place, which also
  // restores logs that a test deleted.
  Object.assign(logs, { pm: [], crew: [] });
  vi.mocked(railCall).mockImplementation(async (name, body) => {
    if (name !== 'pull-events') return { status: 200, body: { ok: true, seq: 1 } };
    const { connection_id, after } = body as { connection_id: string; after: number };
    const log = logs[connection_id];
    // A deleted log stands for a connection that the rail has ended.
    if (!log) return { status: 403, body: null };
    // Pages hold two events whatever limit is asked for. A log of three gives two with next_cursor
    // 2 and has_more true, then one with next_cursor 3 and has_more false.
    const events = log.slice(after, after + 2);
    const next_cursor = after + events.length;
    const has_more = next_cursor < log.length;
    return { status: 200, body: { ok: true, events, next_cursor, has_more, peer_seq: 3 } };
  });
});

test('every page is read in one sweep, and what came from whom decides who takes it', async () => {
  logs.pm = [event('job.created', order), event('job.done'), event('nonsense')];
  logs.crew = [event('job.done'), event('status.changed')];
  // One order from the property manager and two crew events count; "job.done" and "nonsense" from
  // the property manager change nothing.
  expect(await railPull()).toBe(3);
  expect(lists.jobs).toMatchObject([{ id: 'j_rail_r1', type: 'Leaking tap', status: 'pending' }]);
  expect(railApplyCrewEvent).toHaveBeenCalledTimes(2);
  expect(railConnById('pm')).toMatchObject({ cursor: 3, peerSeq: 3 });
  expect(toast).toHaveBeenCalledWith('New work order from your PM');
  expect(await railPull()).toBe(0);
});

test('an order with an id that the backend would refuse is left out', async () => {
  logs.pm = [event('job.created', { ...order, repair_id: 'r'.repeat(3000) })];
  expect(await railPull()).toBe(0);
  // A refused order is not a failure: the cursor passes it, so it isn't read again.
  expect([lists.jobs, railCursorFor('pm')]).toEqual([[], 1]);
  expect(toast).not.toHaveBeenCalled();
});

test('a page that fails is read again, and the others go on', async () => {
  logs.crew = [event('line.added'), event('job.done')];
  logs.pm = [event('job.created', order)];
  vi.mocked(railApplyCrewEvent).mockImplementationOnce(() => {
    throw new Error('storage');
  });
  expect(await railPull()).toBe(1);
  // The crew's cursor stays at 0 because the page broke off at its first event, so the next sweep
  // applies both of its events.
  expect([railCursorFor('crew'), railCursorFor('pm')]).toEqual([0, 1]);
  expect(await railPull()).toBe(2);
});

test('an event that fails on and on lets the others past, and isn’t lost', async () => {
  // Failure counts live in the module and outlast a test. Without a seq, these events would share
  // the count that the test above left at 1, and the event would be set aside one sweep early.
  logs.crew = [event('line.added'), event('time.stopped')].map((one, seq) => ({ ...one, seq }));
  let isBroken = true;
  vi.mocked(railApplyCrewEvent).mockImplementation(({ type }) => {
    if (isBroken && type === 'line.added') throw new Error('odd record');
    return true;
  });
  // The first two sweeps break off at "line.added". The third failure sets it aside and lets
  // "time.stopped" through, which makes 1; the fourth retries it in vain, without another toast.
  for (const applied of [0, 0, 1, 0]) expect(await railPull()).toBe(applied);
  expect(railCursorFor('crew')).toBe(2);
  expect(toast).toHaveBeenCalledExactlyOnceWith(
    'An update from Crew 1 couldn’t be read — ask what it was',
  );

  // The cursor is already past the event, so it can only come from those set aside, and it leaves
  // them once applied.
  isBroken = false;
  expect(await railPull()).toBe(1);
  expect(await railPull()).toBe(0);
  // Clearing the mocks forgets their calls but keeps their implementations, so this one is
  // replaced by hand.
  vi.mocked(railApplyCrewEvent).mockImplementation(() => true);
});

test('what a phone reports on a deleted job is taken in when the job comes back', async () => {
  const [job, now] = [{ jobId: 'j' }, new Date().toISOString()];
  logs.crew = [event('line.added', job, now), event('photo.added', job)];
  await railPull();
  await railPull();
  // The mock accepted the events while the job was missing. Only calls after its return count, and
  // the second sweep shows that the report isn't applied twice.
  vi.mocked(railApplyCrewEvent).mockClear();
  hold('jobs', [{ id: 'j' }]);
  for (const _sweep of [1, 2]) await railPull();
  expect(vi.mocked(railApplyCrewEvent).mock.calls.map(([{ type }]) => type)).toEqual([
    'line.added',
  ]);
});

test('a new device starts where the business is, and not before it holds its records', async () => {
  logs.pm = [event('job.created', order)];
  await railPull();
  expect(lists.railConnections.find(({ id }) => id === 'pm')).not.toHaveProperty('applied');
  // The records have gone up by the next sweep.
  forgetOutbox(OWNER);
  // Nothing new is read here, yet progress is shared, because no record waits to go up any more.
  await railPull();
  expect(lists.railConnections.find(({ id }) => id === 'pm')).toMatchObject({ applied: 1 });

  remove('jobs', 'j_rail_r1');
  // Without its own position the device starts from the shared 1, so the order isn't read again
  // and the deleted job stays away.
  removeKey('vlm_rail_v2');
  await railPull();
  expect(lists.jobs).toEqual([]);

  // In a new role, what the device has kept to itself so far goes up after the next pull.
  logs.pm.push(event('nonsense'));
  forgetOutbox(OWNER);
  const answer = vi.mocked(railCall).getMockImplementation()!;
  // The mark goes while the sweep is under way: the check at the start has passed, but the one
  // before sharing fails, so applied stays at 1 although a second event was read.
  vi.mocked(railCall).mockImplementation(async (...request) => {
    removeKey(`quorvel_v2_reconciled_${OWNER}`);
    return answer(...request);
  });
  await railPull();
  expect(lists.railConnections.find(({ id }) => id === 'pm')).toMatchObject({ applied: 1 });

  vi.mocked(railCall).mockClear();
  await railPull();
  expect(railCall).not.toHaveBeenCalled();
});

test('a crew connection that was ended goes, a property manager’s stays', async () => {
  delete logs.crew;
  delete logs.pm;
  await railPull();
  expect(lists.railConnections.map(({ id }) => id)).toEqual(['pm']);
});

test('one sweep at a time, and none in the demo', async () => {
  logs.crew = [event('job.done')];
  // The second call finds a sweep running and answers 0 at once instead of waiting for it.
  expect(await Promise.all([railPull(), railPull()])).toEqual([1, 0]);
  setDemoMode(true);
  vi.mocked(railCall).mockClear();
  expect(await railPull()).toBe(0);
  expect(railCall).not.toHaveBeenCalled();
});

const quote = { id: 'd_1', number: 'QT-1', type: 'quote', jobId: 'j_1' } as const;
const APPROVED = 'Quote APPROVED by your PM — needs scheduling';
const CANCELLED = 'A job was CANCELLED by your PM';

test.each<[string, Job['status'], boolean, Job['status'], string | undefined]>([
  ['Approved', 'pending', false, 'confirmed', 'Your PM approved a job'],
  ['approved', 'done', false, 'done', undefined],
  ['approved', 'invoiced', true, 'invoiced', APPROVED],
  ['approved', 'quote-pending', true, 'quote-pending', APPROVED],
  ['cancelled', 'done', false, 'cancelled', CANCELLED],
  ['cancelled', 'cancelled', false, 'cancelled', undefined],
  ['paid', 'invoiced', false, 'invoiced', undefined],
])('"%s" for a job at %s with a quote: %s', async (status, before, hasQuote, after, message) => {
  // A last change at 1 ms is far older than the event, so the decision never counts as late.
  hold('jobs', [{ id: 'j_1', railRepairId: 'r1', status: before, _u: 1 }]);
  hold('docs', hasQuote ? [{ ...quote, status: 'sent', _u: 1 }] : []);
  logs.pm = [event('status.changed', { repair_id: 'r1', status })];
  expect(await railPull()).toBe(message ? 1 : 0);
  expect(lists.jobs[0]!.status).toBe(after);
  expect(vi.mocked(toast).mock.calls.flat()).toEqual(message ? [message] : []);
  if (hasQuote) expect(lists.docs[0]).toMatchObject({ status: 'approved', approvedByPM: true });
  // Their own decision isn't reported back.
  const told = vi.mocked(railCall).mock.calls.filter(([name]) => name === 'push-event');
  // Only rows where the status moved are checked, since only there could the decision be echoed.
  if (before !== after) expect(told).toEqual([]);
});

test('what one device has heard from the property manager no other one tells them', async () => {
  hold('jobs', [{ id: 'j_1', railRepairId: 'r1', status: 'pending', _u: 1 }]);
  logs.pm = [event('status.changed', { repair_id: 'r1', status: 'cancelled' })];
  await railPull();
  expect(lists.jobs[0]!.status).toBe('cancelled');
  // The other one has the job from the backend.
  for (const key of ['vlm_rail_v2', 'vlm_rail_sent']) removeKey(key);
  vi.mocked(railCall).mockClear();
  await railPull();
  expect(vi.mocked(railCall).mock.calls.map(([name]) => name)).not.toContain('push-event');
});

test('a decision that arrives late leaves alone what somebody has changed since', async () => {
  // The record starts one millisecond older than the decision, so it is the change on the next
  // line that makes the decision late.
  hold('jobs', [{ id: 'j_1', railRepairId: 'r1', status: 'pending', _u: Date.parse(MORNING) - 1 }]);
  change('jobs', 'j_1', { status: 'cancelled' });
  logs.pm = [event('status.changed', { repair_id: 'r1', status: 'approved' })];
  expect(await railPull()).toBe(0);
  expect(lists.jobs[0]!.status).toBe('cancelled');

  change('jobs', 'j_1', { status: 'pending' });
  change('jobs', 'j_1', { notes: 'Dog' });
  // This date lies after both changes, so the approval wins; it replaces the status and leaves the
  // notes.
  logs.pm.push(event('status.changed', { repair_id: 'r1', status: 'approved' }, '2100-01-01'));
  await railPull();
  expect(lists.jobs[0]).toMatchObject({ status: 'confirmed', notes: 'Dog' });
});
