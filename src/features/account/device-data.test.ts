/*
 * Plays one device through a change of role against a fake backend: as supervisor it pulls and
 * gathers crew records and a rail cursor, then the same member signs in as office. The role hook
 * must drop the cursor, and the next pull must lead to the crew's records going up.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { RailConnection } from '#core/types';
import { sessionHooks, storeSession } from '#data/backend-client';
import { FakeBackend } from '#data/backend-for-tests';
import { seed } from '#data/records';
import { OWNER_TAG_KEY } from '#data/session';
import { writeText } from '#data/storage';
import { pullOnce } from '#data/sync';
import { railConnById, railSetCursorFor } from '#features/rail/rail-connections';
import { startInNewRole } from './device-data';

const OWNER = '11111111-1111-4111-8111-111111111111';

function workAs(sup_role: 'office' | 'supervisor'): void {
  const app_metadata = { sup_owner: OWNER, sup_role };
  storeSession({ access_token: 'token', user: { id: 'member', app_metadata } });
}

beforeEach(() => {
  sessionHooks.roleChanged = startInNewRole;
});

test('a supervisor who becomes office hands over what the crew had told the device', async () => {
  const backend = new FakeBackend();
  vi.stubGlobal('fetch', backend.fetch);
  // `startInNewRole` forgets the pull progress only when the device has an owner tag.
  writeText(OWNER_TAG_KEY, OWNER);
  workAs('supervisor');
  backend.put('rail_conn', { id: 'kim', token: 't', applied: 3, _u: 1 } as RailConnection);
  await pullOnce();
  seed('timeEntries', { id: 'tm1', jobId: 'j1', start: '2026-02-03T00:00:00Z' });
  seed('exps', { id: 'e_crew_1', amount: '12.50' });
  railSetCursorFor('kim', 9);
  // The session is renewed every hour, mostly in the same role.
  workAs('supervisor');
  expect(railConnById('kim')?.cursor).toBe(9);

  workAs('office');
  // With the device's own 9 forgotten, the cursor falls back to the row's `applied`, 3.
  expect(railConnById('kim')?.cursor).toBe(3);
  await pullOnce();
  const ids = () => backend.rows.map(({ record_id }) => record_id).sort();
  // Polled because uploads run on unawaited; `kim` was there from the start, so the other two ids
  // prove the hand-over.
  await expect.poll(ids).toEqual(['e_crew_1', 'kim', 'tm1']);
});
