/*
 * Runs the reports to a property manager with the call to the rail mocked. Each test starts from
 * one link and one pending job, changes the lists or a status, and lets railSyncStatuses compare
 * what is held with what was told. The calls that follow are read off the mock by sent, so an
 * expectation sees just what came since the last look.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Job } from '#core/types';
import { hold } from '#data/lists';
import { change } from '#data/records';
import { removeKey } from '#data/storage';
import { railCall } from './rail-call';
import { railJobForDoc, railSyncStatuses } from './manager-reports';

vi.mock('./rail-call');

const job: Job = { id: 'j_1', railRepairId: 'r1', status: 'pending', _u: 1 };

/** What has been sent since the last look. */
async function sent(): Promise<{ type: string; payload: object; client_event_id: string }[]> {
  // railSyncStatuses gives nothing to await and its pushes finish later, so the event loop is
  // turned a fixed number of times first.
  for (let turn = 0; turn < 40; turn++) await new Promise(setImmediate);
  return vi
    .mocked(railCall)
    .mock.calls.splice(0)
    .map(([, body]) => body as never);
}

beforeEach(() => {
  vi.clearAllMocks();
  for (const key of ['vlm_rail_sent', 'vlm_rail_outbox']) removeKey(key);
  hold('railConnections', [{ id: 'pm', token: 't' }]);
  hold('jobs', [job]);
  vi.mocked(railCall).mockResolvedValue({ status: 200, body: { ok: true } });
});

test('a job tells each status that the property manager has a word for, once', async () => {
  const told = [];
  const statuses = [
    'pending',
    'confirmed',
    'done',
    'confirmed',
    'done',
    'invoiced',
    'paid',
  ] as const;
  // Eight statuses give six reports: the first pending is skipped because nothing has been told
  // yet, and paid has no entry in RAIL_STATUS_MAP, while finalised is told as paid.
  for (const status of [...statuses, 'finalised'] as const) {
    change('jobs', 'j_1', { status });
    railSyncStatuses();
    told.push(...(await sent()));
    railSyncStatuses();
    expect(await sent()).toEqual([]);
  }
  expect(told.map(({ payload }) => Reflect.get(payload, 'status'))).toEqual([
    'scheduled',
    'completed',
    'scheduled',
    'completed',
    'invoiced',
    'paid',
  ]);
  // railPushStatus builds the id from repair, status and _u, so the two completed reports for r1
  // need a different _u.
  expect(new Set(told.map(({ client_event_id }) => client_event_id)).size).toBe(told.length);
});

test('a new property manager hears nothing of what came from the one before', async () => {
  hold('railConnections', [{ id: 'pm', token: 't', name: 'New & Co' }]);
  hold('jobs', [
    { ...job, status: 'done', railManager: 'Old & Co' },
    { id: 'j_2', railRepairId: 'r2', status: 'done', railManager: 'New & Co' },
  ]);
  expect([railJobForDoc({ jobId: 'j_1' }), railJobForDoc({ jobId: 'j_2' })?.id]).toEqual([
    null,
    'j_2',
  ]);
  railSyncStatuses();
  // toMatchObject compares the array's length, too: a report for r1 would fail here.
  expect(await sent()).toMatchObject([{ payload: { repair_id: 'r2' } }]);
  // Without a link their documents go by e-mail.
  hold('railConnections', []);
  expect(railJobForDoc({ jobId: 'j_2' })).toBe(null);
});

test('what didn’t arrive is told again, once', async () => {
  vi.mocked(railCall).mockRejectedValueOnce(new TypeError('Failed to fetch'));
  change('jobs', 'j_1', { status: 'done' });
  railSyncStatuses();
  expect(await sent()).toHaveLength(1);
  // It waits by now, and goes out with the others that do.
  railSyncStatuses();
  expect(await sent()).toEqual([]);
});
