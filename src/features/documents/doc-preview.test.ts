/*
 * Covers what happens around sending: the marks that a first send leaves on an invoice and its
 * job, the question asked when there are no photos, and the wording of event times. The tests hold
 * records in the shared lists, run a step and read the lists or the callback's calls.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Photo } from '#core/types';
import { hold, lists } from '#data/lists';
import { ask } from '#ui/dialogs';
import { eventTime } from './activity-log';
import { checkPhotosWarning } from './doc-preview';
import { autoMarkSent } from './sent-mark';

vi.mock('#features/schedule/schedule', () => ({
  renderWeek: vi.fn(),
}));

const photo: Photo = { id: 'p_1', label: 'after' };
const draft: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice', status: 'draft', jobId: 'j_1' };

beforeEach(() => {
  hold('docs', [draft]);
  hold('jobs', [{ id: 'j_1', status: 'done' }]);
});

test('only the first send marks an invoice sent and closes its job', () => {
  autoMarkSent('d_1');
  const [sent] = lists.docs;
  expect(sent).toMatchObject({ status: 'sent', sentAt: expect.any(String), _log: [{ a: 'sent' }] });
  expect(lists.jobs[0]?.status).toBe('invoiced');
  // Set back to done, so that a second closing of the job would show.
  hold('jobs', [{ id: 'j_1', status: 'done' }]);
  autoMarkSent('d_1');
  // The same object, not just an equal one: the second call has written nothing to the record.
  expect(lists.docs[0]).toBe(sent);
  expect(lists.jobs[0]?.status).toBe('done');
});

test.each([
  { what: 'photos of its job', photos: [photo], goesOn: 'at once' },
  { what: 'no photos and a yes', answer: true, goesOn: 'later' },
  { what: 'no photos and a no', answer: false, goesOn: 'never' },
])('a document with $what goes on $goesOn', async ({ photos = [], answer = false, goesOn }) => {
  hold('jobs', [{ id: 'j_1', photos }]);
  vi.mocked(ask).mockResolvedValue(answer);
  const goOn = vi.fn();
  checkPhotosWarning(draft, goOn);
  expect(goOn).toHaveBeenCalledTimes(goesOn === 'at once' ? 1 : 0);
  // The answer is a promise, so going on takes a few microtasks. Before them only the case with
  // photos may have called goOn.
  await Promise.resolve();
  await Promise.resolve();
  expect(goOn).toHaveBeenCalledTimes(goesOn === 'never' ? 0 : 1);
});

// After a yes the callback gets the record as it is now, not the one that was passed in; a deleted
// record gets no call.
test.each([
  { what: 'changed', now: [{ ...draft, notes: 'New' }], sent: [[{ ...draft, notes: 'New' }]] },
  { what: 'deleted', now: [], sent: [] },
])('a record that was $what while the question was open', async ({ now, sent }) => {
  hold('jobs', []);
  vi.mocked(ask).mockImplementation(async () => {
    hold('docs', now);
    return true;
  });
  const goOn = vi.fn();
  checkPhotosWarning(draft, goOn);
  await expect.poll(() => lists.docs).toEqual(now);
  await Promise.resolve();
  expect(goOn.mock.calls).toEqual(sent);
});

// The expected times are ten hours ahead of UTC: 14:00 on the 2nd is midnight on the 3rd.
test.each([
  ['2026-02-02T23:05:00Z', '3 Feb 2026 at 09:05 am'],
  ['2026-02-02T14:00:00.000Z', '3 Feb 2026 at 12:00 am'],
  ['2026-02-03T02:30:00Z', '3 Feb 2026 at 12:30 pm'],
  ['soon', ''],
  [undefined, ''],
])('the time of an event, %s: %s', (stamp, text) => {
  expect(eventTime(stamp)).toBe(text);
});
