import { beforeEach, expect, test, vi } from 'vitest';
import type { SentType } from '#core/rail-events';
import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import { removeKey } from '#data/storage';
import { crewSendWaiting, noteCollected } from '#features/crew/crew-thread';
import { toast } from '#ui/message-bar';
import { railCall } from './rail-call';
import { railConnById, railConns } from './rail-connections';
import { railOutboxHas, waitingEvents } from './rail-outbox';
import { railFlushOutbox, railPush } from './rail-push';

vi.mock('./rail-call');

/** What the rail answers from now on; 0 is no answer. */
function answer(status: number, body: object = { ok: status === 200, seq: 7 }): void {
  vi.mocked(railCall).mockImplementation(async () => {
    if (!status) throw new TypeError('Failed to fetch');
    return { status, body };
  });
}

/** The types and ids that have gone out since the last look. */
function sent(): string[] {
  const calls = vi.mocked(railCall).mock.calls.splice(0);
  return calls.map(([, body]) => {
    const { type, client_event_id } = body as { type: string; client_event_id: string };
    return `${type} ${client_event_id}`;
  });
}

const job = { id: 'j_1', type: 'Gutter' };
const text = { id: 'm_1', text: 'Hi', at: 1 };
const toCrew = () => railConnById('crew');

beforeEach(() => {
  vi.clearAllMocks();
  removeKey('vlm_rail_outbox');
  hold('railConnections', [
    { id: 'pm', token: 't1', name: 'Ray & Co' },
    { id: 'crew', token: 't2', kind: 'employee', employeeId: 'crew/1' },
  ]);
  hold('jobs', [job]);
  answer(200);
});

test.each<[number, object | undefined, number | boolean, boolean]>([
  [200, undefined, 7, false],
  [200, { ok: true }, true, false],
  [200, { ok: false }, false, false],
  ...[0, 404, 408, 409, 425, 429, 500, 502].map((status): [number, object, boolean, boolean] => [
    status,
    {},
    false,
    true,
  ]),
  [400, {}, false, false],
  [403, {}, false, false],
])('an event answered %s %j: %s, waits: %s', async (status, body, landed, waits) => {
  answer(status, body);
  expect(await railPush('message.sent', text, 'm_1', toCrew())).toBe(landed);
  expect(railOutboxHas('crew', 'm_1')).toBe(waits);
  // A single refusal doesn't end a connection.
  expect(railConns()).toHaveLength(2);
});

test('what waits goes out in its order under the same ids, and stays while it can’t', async () => {
  answer(0);
  await railPush('message.sent', text, 'a', toCrew());
  await railPush('job.assigned', { job }, 'b', toCrew());
  expect(sent()).toHaveLength(2);
  answer(429);
  expect(await railFlushOutbox()).toBe(0);
  expect(sent()).toEqual(['message.sent a']);
  answer(200);
  expect(await railFlushOutbox()).toBe(2);
  expect(sent()).toEqual(['message.sent a', 'job.assigned b']);
  expect(lists.jobs[0]).toMatchObject({ railSentSeq: 7, railSentConn: 'crew' });
  expect(toast).toHaveBeenLastCalledWith('2 waiting team updates sent');
});

test.each<[SentType[], string]>([
  [['job.updated', 'job.updated'], 'job.updated 1'],
  // The phone must still open a job that was handed over.
  [['job.assigned', 'job.updated'], 'job.assigned 1'],
  [['job.assigned', 'job.removed'], 'job.removed 1'],
  [['job.unassigned', 'job.assigned'], 'job.assigned 1'],
])('of %j about one job only the newest arrives', async (types, expected) => {
  answer(0);
  for (const [at, type] of types.entries()) {
    await railPush(type, { job, jobId: job.id } as never, `${at}`, toCrew());
  }
  sent();
  answer(200);
  await railFlushOutbox();
  expect(sent()).toEqual([expected]);
});

test('a message is on its way until the member’s phone has collected it, or another one has', async () => {
  const message = { ...text, mine: true, onWay: {} };
  hold('crew', [{ id: 'crew/1', connectionId: 'crew', msgs: [message] }]);
  crewSendWaiting();
  const onWay = () => lists.crew[0]!.msgs![0]!.onWay;
  await expect.poll(onWay).toEqual({ connection: 'crew', seq: 7 });
  crewSendWaiting();
  noteCollected('crew', 6);
  expect(sent()).toEqual(['message.sent m_1']);

  // The member gets a new phone: what the old one had collected doesn't come again.
  hold('railConnections', [{ id: 'next', token: 't3', kind: 'employee', employeeId: 'crew/1' }]);
  change('crew', 'crew/1', { connectionId: 'next' });
  crewSendWaiting();
  await expect.poll(onWay).toMatchObject({ connection: 'next' });
  noteCollected('next', 7);
  crewSendWaiting();
  expect(sent()).toEqual(['message.sent m_1']);
  expect(lists.crew[0]!.msgs![0]).not.toHaveProperty('onWay');
});

test('a newer change that goes out at once takes the waiting one’s place', async () => {
  answer(0);
  await railPush('job.updated', { job }, 'old', toCrew());
  answer(200);
  await railPush('job.updated', { job }, 'new', toCrew());
  await railFlushOutbox();
  expect(sent()).toEqual(['job.updated old', 'job.updated new']);
});

test('a refused event is told and holds up nothing; an ended connection goes', async () => {
  answer(0);
  for (const id of ['a', 'b']) await railPush('message.sent', text, id, toCrew());
  await railPush('message.sent', text, 'c');
  vi.mocked(railCall)
    .mockResolvedValueOnce({ status: 403, body: null })
    .mockResolvedValueOnce({ status: 400, body: null });
  sent();
  await railFlushOutbox();
  expect(sent()).toEqual(['message.sent a', 'message.sent c']);
  expect(railConnById('crew')).toBeNull();
  expect(toast).toHaveBeenCalledWith(expect.stringContaining('[TEAM-REJECTED]'));
  expect(waitingEvents()).toEqual([]);
});

test('a full outbox keeps what exists nowhere else', async () => {
  answer(0);
  await railPush('message.sent', text, 'first', toCrew());
  for (let at = 0; at < 501; at++) {
    await railPush('job.updated', { job: { id: `j_${at}` } }, `u${at}`, toCrew());
  }
  expect(waitingEvents()).toHaveLength(500);
  expect(railOutboxHas('crew', 'first')).toBe(true);
  expect(railOutboxHas('crew', 'u0')).toBe(false);
});
