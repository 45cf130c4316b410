/*
 * Sixty numbered runs push messages and job updates through a `railCall` that often fails, then
 * compare what it logged with what was pushed. One random generator per run decides both the next
 * action and the fate of each call. Pushes are collected without being awaited, so several can be
 * under way at once, and flushes run between them. At the end the outbox is emptied before
 * anything is compared.
 */
import { expect, test, vi } from 'vitest';
import { pick, randomNumbers } from '#core/random-versions-for-tests';
import { hold } from '#data/lists';
import { removeKey } from '#data/storage';
import { railCall } from './rail-call';
import { railConnById } from './rail-connections';
import { waitingEvents } from './rail-outbox';
import { railFlushOutbox, railPush } from './rail-push';

vi.mock('./rail-call');

interface Sent {
  type: string;
  client_event_id: string;
  payload: { text?: string; job?: { notes: string } };
}

/**
 * A rail that fails in every way: before it has taken an event, after it, and slowly. What it has taken
 * it keeps once.
 */
function failingRail(random: () => number): Sent[] {
  const log: Sent[] = [];
  vi.mocked(railCall).mockImplementation(async (_name, body) => {
    const event = body as Sent;
    // 'lost' and 'busy' leave the log untouched. 'unheard' logs the event and then throws, so to
    // the sender it looks just like 'lost'.
    const fate = pick(random, ['fine', 'fine', 'lost', 'unheard', 'busy', 'slow']);
    if (fate === 'slow') await Promise.resolve();
    if (fate === 'lost') throw new TypeError('Failed to fetch');
    if (fate === 'busy') return { status: pick(random, [429, 502]), body: null };
    // A repeat under the same `client_event_id` adds no second entry, yet is still answered like a
    // first arrival unless its own fate is 'unheard'.
    const isNew = !log.some((held) => held.client_event_id === event.client_event_id);
    if (isNew) log.push(event);
    if (fate === 'unheard') throw new TypeError('Failed to fetch');
    return { status: 200, body: { ok: true } };
  });
  return log;
}

test.each(Array.from({ length: 60 }, (_, seed) => seed + 1))(
  'on bad day %i every message arrives once, and the job as it was last',
  async (seed) => {
    removeKey('vlm_rail_outbox');
    hold('railConnections', [{ id: 'crew', token: 't', kind: 'employee' }]);
    const random = randomNumbers(seed);
    const log = failingRail(random);
    const crew = railConnById('crew');
    const texts: string[] = [];
    let notes = '';
    const doings: Promise<unknown>[] = [];
    for (let step = 0; step < 30; step++) {
      const doing = pick(random, ['message', 'job', 'flush', 'wait']);
      if (doing === 'message') {
        texts.push(`${step}`);
        const message = { id: `m${step}`, text: `${step}`, at: step };
        doings.push(railPush('message.sent', message, message.id, crew));
      } else if (doing === 'job') {
        notes = `${step}`;
        doings.push(railPush('job.updated', { job: { id: 'j', notes } }, `u${step}`, crew));
      } else if (doing === 'flush') doings.push(railFlushOutbox());
      else await Promise.all(doings);
    }
    await Promise.all(doings);
    // The limit of 200 lets an outbox that never empties fail at the next expectation instead of
    // looping forever.
    for (let tries = 0; waitingEvents().length && tries < 200; tries++) await railFlushOutbox();

    expect(waitingEvents()).toEqual([]);
    const arrived = log.flatMap(({ payload }) => payload.text ?? []);
    expect(arrived.toSorted()).toEqual(texts.toSorted());
    // Earlier job updates may be missing from the log; just the last one counts. In a run without
    // any, both sides are ''.
    expect(log.findLast(({ payload }) => payload.job)?.payload.job?.notes ?? '').toBe(notes);
  },
);
