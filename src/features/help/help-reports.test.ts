/*
 * Runs the queue of waiting reports against a faked backend. Before each test somebody is logged
 * in, the device is online and three reports wait; the table then gives an answer for each report
 * and checks what is left, how many were sent and whether a message was shown. The last test
 * changes the queue and the login while a report is on its way.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { efFetch } from '#data/backend-client';
import { setSession } from '#data/session';
import { toast } from '#ui/message-bar';
import { _helpQueueKey, _helpReadQueue, _helpWriteQueue, helpFlushReports } from './help-reports';

vi.mock('#data/backend-client', () => ({ efFetch: vi.fn() }));
vi.mock('#data/roles', () => ({ isEmployeeDevice: () => false }));
vi.mock('#features/demo/demo-outside', () => ({ staysInDemo: () => false }));

type Queue = ReturnType<typeof _helpReadQueue>;

/**
 * The queue tells reports apart by this id alone, so the other fields can stay away and the cast
 * hides that.
 */
const reports = (...ids: string[]) => ids.map((id) => ({ report_id: id })) as Queue;
const waiting = () => _helpReadQueue().map(({ report_id: id }) => id);

// The session has to be set before the queue is written, because the user is part of the key it's
// stored under.
beforeEach(() => {
  vi.clearAllMocks();
  vi.stubGlobal('navigator', { onLine: true });
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  setSession({ access_token: 'a', refresh_token: 'r', user: { id: 'ann' } });
  _helpWriteQueue(reports('first', 'second', 'third'));
});

/** Answers each report by its id; without an answer there's no network. */
function answer(answers: Record<string, [status: number, reply: unknown] | undefined>): void {
  // An id without an answer gives an empty pair, and the missing status throws just as fetch does
  // when there's no network.
  vi.mocked(efFetch).mockImplementation(async (_name, body) => {
    const [status, reply] = answers[(body as Queue[0]).report_id] ?? [];
    if (!status) throw new TypeError('Failed to fetch');
    return Response.json(reply, { status });
  });
}

const taken: [number, unknown] = [200, { accepted: true }];

// The last three columns are the ids still waiting, the number of requests and whether the message
// was shown. When the network goes at the second report, the third isn't tried although it would
// be taken: two requests, two left.
test.each([
  ['all are taken', { first: taken, second: taken, third: taken }, [], 3, true],
  ['the network goes', { first: taken, third: taken }, ['second', 'third'], 2, false],
  ['the service is down', { first: taken, second: [503, {}] }, ['second', 'third'], 2, false],
  ['the session has ended', { first: [401, {}] }, ['first', 'second', 'third'], 1, false],
  ['something else answers', { first: [200, {}] }, ['first', 'second', 'third'], 1, false],
  ['one is refused for good', { first: [400, {}], second: taken, third: taken }, [], 3, true],
  ['it says no', { first: [200, { accepted: false }], second: taken, third: taken }, [], 3, true],
] as const)('%s', async (_what, answers, left, sent, told) => {
  answer(answers as unknown as Parameters<typeof answer>[0]);
  await helpFlushReports();
  expect(waiting()).toEqual(left);
  expect(efFetch).toHaveBeenCalledTimes(sent);
  expect(vi.mocked(toast).mock.calls).toEqual(told ? [['Your waiting Help report was sent']] : []);
});

// Sending the first report queues another one, and sending the second logs somebody else in. The
// second still leaves its own queue, since the key was fixed at the start, and the third isn't
// sent.
test('what is queued meanwhile stays, and no other business sends it', async () => {
  vi.mocked(efFetch).mockImplementation(async (_name, body) => {
    if ((body as Queue[0]).report_id === 'first') {
      _helpWriteQueue([..._helpReadQueue(), ...reports('new')]);
    } else {
      setSession({ access_token: 'b', refresh_token: 'r', user: { id: 'bob' } });
    }
    return Response.json({ accepted: true });
  });
  // Taken now, because the login has changed by the time the queue is read back.
  const key = _helpQueueKey();
  // The second call finds the first at work and returns at once, hence two requests below and not
  // more.
  await Promise.all([helpFlushReports(), helpFlushReports()]);
  expect(efFetch).toHaveBeenCalledTimes(2);
  expect(_helpReadQueue(key).map(({ report_id: id }) => id)).toEqual(['third', 'new']);
  expect(waiting()).toEqual([]);

  vi.stubGlobal('navigator', { onLine: false });
  // The reports run from r0 to r20, one more than may wait, so the oldest, r0, is dropped.
  _helpWriteQueue(reports(...Array.from({ length: 21 }, (_, at) => `r${at}`)));
  await helpFlushReports();
  expect(waiting()).toHaveLength(20);
  expect(waiting()[0]).toBe('r1');
  expect(efFetch).toHaveBeenCalledTimes(2);
});
