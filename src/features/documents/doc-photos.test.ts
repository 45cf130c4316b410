/*
 * Checks that a picture which arrives late goes to the document its form was saved as, not to the
 * next form.
 */
import { expect, test, vi } from 'vitest';
import { hold, lists } from '#data/lists';
import { addPickedPhotos } from '#features/photos/photo-queue';
import { draft } from './doc-draft';
import { addDocPhoto } from './doc-photos';

vi.mock('#features/photos/photo-queue', () => ({ addPickedPhotos: vi.fn(), _pqHydrate: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  element: vi.fn(),
  paint: vi.fn(),
}));

test('pictures that are still being read when the form is saved are on the document', () => {
  addDocPhoto({} as HTMLInputElement, 'after');
  // The fourth argument is the callback that takes each picture as it arrives.
  const [, , , addTo] = vi.mocked(addPickedPhotos).mock.lastCall!;
  const add = (id: string) => addTo({ id, label: 'after', pending: true });
  add('p_1');
  hold('docs', [{ id: 'd_1', number: 'QT-001', type: 'quote', photos: [...draft._docPhotos] }]);
  // Set on the object that the callback captured, before draft gets another one; so 'p_2' goes to
  // 'd_1'.
  draft.opening.savedAs = 'd_1';
  // The next document is in the form by now.
  Object.assign(draft, { opening: { savedAs: '' }, _docPhotos: [] });
  add('p_2');
  expect(lists.docs[0]!.photos?.map(({ id }) => id)).toEqual(['p_1', 'p_2']);
});
