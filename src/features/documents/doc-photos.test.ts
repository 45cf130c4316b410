import { expect, test, vi } from 'vitest';
import type { Photo } from '#core/types';
import { lists } from '#data/lists';
import { save } from '#data/store';
import { addPickedPhotos } from '#features/photos/photo-queue';
import { draft } from './doc-draft';
import { addDocPhoto } from './doc-photos';

vi.mock('#data/store', async (original) => ({ ...(await original<object>()), save: vi.fn() }));
vi.mock('#features/photos/photo-queue', () => ({ addPickedPhotos: vi.fn(), _pqHydrate: vi.fn() }));
vi.mock('#features/schedule/schedule', () => ({ renderWeek: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  element: vi.fn(),
  paint: vi.fn(),
}));
vi.mock('./doc-list', () => ({ renderDocs: vi.fn() }));

test('pictures that are still being read when the form is saved are on the document', () => {
  addDocPhoto({} as HTMLInputElement, 'after');
  const [, , , list, repaint] = vi.mocked(addPickedPhotos).mock.lastCall!;
  const add = (id: string) => {
    const photo: Photo = { id, label: 'after', pending: true };
    (list as () => Photo[])().push(photo);
    repaint();
  };
  add('p_1');
  lists.docs = [{ id: 'd_1', number: 'QT-001', type: 'quote', photos: [...draft._docPhotos] }];
  draft.opening.savedAs = 'd_1';
  // The next document is in the form by now.
  Object.assign(draft, { opening: { savedAs: '' }, _docPhotos: [] });
  expect(save).not.toHaveBeenCalled();
  add('p_2');
  expect(save).toHaveBeenCalledTimes(1);
  expect(lists.docs[0].photos?.map(({ id }) => id)).toEqual(['p_1', 'p_2']);
});
