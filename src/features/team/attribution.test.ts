import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setSession } from '#data/session';
import { removeKey, writeText } from '#data/storage';
import { byLine, byName } from './attribution';

const OWNER = '11111111-1111-4111-8111-111111111111';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date('2026-02-03T18:00:00+10:00') });
  const app_metadata = { sup_owner: OWNER, sup_role: 'office' };
  setSession({ access_token: 't', user: { id: 'me', app_metadata } });
});
afterEach(() => {
  vi.useRealTimers();
  setSession(null);
  removeKey('vlm_people_roster');
});

test('a writer is named as far as this device knows them', () => {
  const names = () => ['me', 'kim', 'lee', 'max', OWNER, 'gone', ''].map(byName);
  const stranger = 'A team member';
  writeText('vlm_people_roster', '{broken');
  expect(names()).toEqual(['You', stranger, stranger, stranger, 'The owner', stranger, '']);
  const roster = [
    { member_uid: 'kim', display_name: 'Kim', role: 'office' },
    { member_uid: 'lee', email: 'lee@example.com', role: 'supervisor' },
    { member_uid: 'max' },
  ];
  writeText('vlm_people_roster', JSON.stringify(roster));
  expect(names().slice(1, 4)).toEqual(['Kim (Office)', 'lee@example.com (Supervisor)', stranger]);
});

test('the line tells the time of today and the day of any other', () => {
  const at = (time: string) => byLine({ id: 'j', _by: 'me', _u: Date.parse(time) });
  expect(at('2026-02-03T16:12:00+10:00')).toBe('Changed by You · 4:12pm');
  expect(at('2026-02-02T23:59:00+10:00')).toBe('Changed by You · Mon 2 Feb');
  expect(byLine({ id: 'j', _u: 1 })).toBe('');
});
