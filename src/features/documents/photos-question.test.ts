import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Photo } from '#core/types';
import { hold, lists } from '#data/lists';
import { ask } from '#ui/dialogs';
import { checkPhotosWarning } from './photos-question';

const photo: Photo = { id: 'p_1', label: 'after' };
const draft: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice', status: 'draft', jobId: 'j_1' };

beforeEach(() => {
  hold('docs', [draft]);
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
  await Promise.resolve();
  await Promise.resolve();
  expect(goOn).toHaveBeenCalledTimes(goesOn === 'never' ? 0 : 1);
});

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
