import 'fake-indexeddb/auto';
import { expect, test, vi } from 'vitest';
import { FakeBackend } from '#data/backend-for-tests';
import { hold, lists } from '#data/lists';
import { setPushGate } from '#data/mode';
import { OWNER_TAG_KEY, setSession } from '#data/session';
import { openStorage, writeText } from '#data/storage';
import { ask } from '#ui/dialogs';
import { backupRestore } from './backup-restore';
import { backupBuild } from './backup-snapshot';

vi.mock('#ui/paint');

const OWNER = '11111111-1111-4111-8111-111111111111';

test('a restore leaves the links to crew phones and property managers in use', async () => {
  vi.stubGlobal('fetch', new FakeBackend().fetch);
  vi.stubGlobal('location', { reload: vi.fn() });
  const cover = { addEventListener: vi.fn(), showModal: vi.fn(), remove: vi.fn() };
  vi.stubGlobal('document', { createElement: () => cover, body: { append: vi.fn() } });
  vi.mocked(ask).mockResolvedValue(true);
  await openStorage();
  setSession({ access_token: 'token', user: { id: OWNER } });
  writeText(OWNER_TAG_KEY, OWNER);
  setPushGate(true);

  hold('custs', [{ id: 'c1', name: 'Cara' }]);
  hold('railConnections', [
    { id: 'kim', token: 'old' },
    { id: 'lee', token: 'ended since' },
  ]);
  const backup = backupBuild();
  hold('custs', [{ id: 'c2', name: 'Added since' }]);
  hold('railConnections', [
    { id: 'kim', token: 'renewed' },
    { id: 'max', token: 'linked since' },
  ]);

  expect(await backupRestore(backup)).toBe(true);
  expect(lists.custs).toMatchObject([{ id: 'c1' }]);
  expect(lists.railConnections.map(({ id, token }) => [id, token])).toEqual([
    ['kim', 'renewed'],
    ['max', 'linked since'],
  ]);
});
