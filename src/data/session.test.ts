import { afterEach, expect, test } from 'vitest';
import {
  dataOwner,
  isSupervisorDevice,
  OWNER_TAG_KEY,
  setSession,
  supRestricted,
  supRole,
  uidKey,
} from './session';
import { removeKey, writeText } from './storage';

const PERSON = '11111111-2222-4333-8444-555555555555';
const BOSS = 'AAAAAAAA-bbbb-4ccc-8ddd-eeeeeeeeeeee';

afterEach(() => {
  setSession(null);
  removeKey(OWNER_TAG_KEY);
});

test.each([
  ['the owner', {}, PERSON, null],
  ['an owner whose claim was emptied', { sup_owner: '' }, PERSON, null],
  ['an office member', { sup_owner: BOSS, sup_role: 'office' }, BOSS, 'office'],
  ['a supervisor', { sup_owner: BOSS, sup_role: 'supervisor' }, BOSS, 'supervisor'],
  ['a role that is not quite right', { sup_owner: BOSS, sup_role: 'Office' }, BOSS, 'supervisor'],
  ['a member of their own business', { sup_owner: PERSON, sup_role: 'x' }, PERSON, null],
  ['a claim cut short', { sup_owner: BOSS.slice(0, 30), sup_role: 'office' }, null, null],
  ['a claim with something after it', { sup_owner: `${BOSS}\n` }, null, null],
  ['a claim that is a number', { sup_owner: 7 }, null, null],
])('%s', (_who, app_metadata, owner, role) => {
  setSession({ access_token: 'token', user: { id: PERSON, app_metadata } });
  expect(dataOwner()).toBe(owner);
  expect(supRole()).toBe(role);
  expect(isSupervisorDevice()).toBe(role !== null);
  expect(supRestricted()).toBe(role === 'supervisor');
});

test('device keys follow the business, signed in or not', () => {
  expect(uidKey('key')).toBe('key_anon');
  writeText(OWNER_TAG_KEY, BOSS);
  expect(uidKey('key')).toBe(`key_${BOSS}`);
  setSession({ access_token: 'token', user: { id: PERSON } });
  expect(uidKey('key')).toBe(`key_${PERSON}`);
});
