/*
 * Checks where a connection ends up, in the synced list or in the state kept on the device, and
 * which of the two railConns reads. Reading may also migrate older text, so stored keys and lists
 * are emptied before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { hold, lists } from '#data/lists';
import { EMPLOYEE_MODE_KEY } from '#data/roles';
import { removeKey, writeText } from '#data/storage';
import { railAddConn, railConnById, railConns, railRemoveConn } from './rail-connections';

const crew = { connection_id: 'c1', token: 't', kind: 'employee', employeeId: 'crew/1' } as const;

vi.mock('#platform/browser-adapter', async (original) => ({
  ...(await original<object>()),
  IS_WEB_APP: false,
}));

beforeEach(() => {
  for (const key of ['vlm_rail_v2', 'vlm_rail', EMPLOYEE_MODE_KEY]) removeKey(key);
  hold('railConnections', []);
  hold('railInvites', []);
});

test.each([
  [
    'vlm_rail_v2',
    {
      v: 2,
      conns: [{ ...crew, cursor: 4, peerSeq: 3, linked_at: 9 }, { connection_id: 'no token' }],
    },
    { ...crew, name: '', cursor: 4, peerSeq: 3, linked_at: 9 },
  ],
  [
    'vlm_rail',
    { connection_id: 'c1', token: 't', cursor: 2, agency: 'Ray & Co', linked_at: 9 },
    { connection_id: 'c1', token: 't', kind: 'pm', name: 'Ray & Co', cursor: 2 },
  ],
])('connections that an older version kept under %s are taken over', (key, stored, expected) => {
  writeText(key, JSON.stringify(stored));
  // This first read migrates: it drops the entry without a token and stores a state with v 3 under
  // vlm_rail_v2. Later reads find that state first and leave the older text alone.
  expect(railConns()).toMatchObject([expected]);
  // Removed on another device, they don't come back.
  hold('railConnections', []);
  expect(railConns()).toEqual([]);
});

test('only the business’s own end is shared with its other devices', () => {
  expect(railAddConn({ ...crew, token: '' })).toBe(false);
  railAddConn(crew);
  // With no invite for crew/1 the connection counts as the crew phone's own end, so it stays out
  // of the synced list.
  expect([lists.railConnections, railConns()]).toMatchObject([[], [crew]]);
  expect([railRemoveConn('c1'), railRemoveConn('c1')]).toEqual([true, false]);

  // An invite for the same employeeId makes this the owner's end, even though railAddConn gets no
  // jti.
  hold('railInvites', [{ id: 'i', jti: 'i', tok: 't', employeeId: 'crew/1' }]);
  railAddConn(crew);
  expect(lists.railConnections).toMatchObject([{ id: 'c1', employeeId: 'crew/1' }]);
  expect(railConnById('c1')).toMatchObject({ cursor: 0 });
});

test('a crew phone speaks for its own member, also where a business was left on it', () => {
  hold('railConnections', [{ ...crew, id: 'c1' }]);
  railAddConn({ ...crew, connection_id: 'c2', employeeId: 'crew/2' });
  // In employee mode railConns skips the synced list, so c1 is still held but not returned.
  writeText(EMPLOYEE_MODE_KEY, '1');
  expect(railConns()).toMatchObject([{ connection_id: 'c2' }]);
});
