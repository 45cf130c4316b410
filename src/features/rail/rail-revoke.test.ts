import { beforeEach, expect, test, vi } from 'vitest';
import { hold } from '#data/lists';
import { setSession } from '#data/session';
import { removeKey } from '#data/storage';
import { toast } from '#ui/message-bar';
import { railCall } from './rail-call';
import { railConns } from './rail-connections';
import { railRevokeConn } from './rail-revoke';

vi.mock('./rail-call');

const read = { status: 200, body: { ok: true } };
const refused = (reason: string) => ({ status: 403, body: { ok: false, reason } });
const STILL = /they are still connected/;

beforeEach(() => {
  vi.clearAllMocks();
  removeKey('vlm_rail_v2');
  setSession({ access_token: 'a', user: { id: 'owner' } });
  hold('railConnections', [{ id: 'c', token: 't', kind: 'employee' }]);
});

test.each([
  ['it is read to its end and ended', [read, read, refused('revoked')], true, undefined],
  ['it has ended already', [refused('revoked'), read], true, undefined],
  ['its last events can’t be read', [{ status: 502, body: null }], false, STILL],
  ['there is no signal', [read, { status: 0, body: null }], false, STILL],
  ['a supervisor asks', [read, refused('supervisor_refused')], false, /Only the business owner/],
])('ending a connection, when %s', async (_when, answers, ends, message) => {
  for (const answer of answers) vi.mocked(railCall).mockResolvedValueOnce(answer);
  expect(await railRevokeConn('c')).toBe(ends);
  expect(railCall).toHaveBeenCalledTimes(answers.length);
  expect(railConns()).toHaveLength(ends ? 0 : 1);
  if (message) expect(toast).toHaveBeenLastCalledWith(expect.stringMatching(message));
});
