import { beforeEach, describe, expect, test, vi } from 'vitest';
import { toast } from '#ui/message-bar';
import {
  _personalSettingsKey,
  _personalSettingsKind,
  personalNotifyCfg,
} from './personal-settings';
import { isEmployeeDevice, supervisorFeatureDenied } from './roles';
import { setSession } from './session';
import { removeKey, storedKeys, writeText } from './storage';

const platform = vi.hoisted(() => ({ IS_WEB_APP: false }));
vi.mock('#platform/browser-adapter', () => platform);

const OWNER = '11111111-1111-4111-8111-111111111111';

function signInAs(role: 'owner' | 'office' | 'supervisor'): void {
  const app_metadata = role === 'owner' ? {} : { sup_owner: OWNER, sup_role: role };
  setSession({ access_token: 't', user: { id: role, app_metadata } });
}

beforeEach(() => {
  for (const key of storedKeys()) removeKey(key);
  setSession(null);
  platform.IS_WEB_APP = false;
  vi.mocked(toast).mockClear();
});

test.each([
  ['a phone that joined a crew', false, '1', null, true],
  ['a browser or desktop window', true, '1', null, false],
  ['a phone without the flag', false, 'true', null, false],
  ['a phone with somebody signed in', false, '1', '{"access_token":"t"}', false],
  ['a phone whose session was cleared', false, '1', '{"access_token":""}', true],
  ['a phone whose session is unreadable', false, '1', '{"access', true],
])('%s', (_, web, flag, session, crewPhone) => {
  platform.IS_WEB_APP = web;
  writeText('vlm_employee_mode', flag);
  if (session !== null) writeText('quorvel_auth', session);
  expect(isEmployeeDevice()).toBe(crewPhone);
});

test('only a restricted supervisor is refused, and told so unless the caller is quiet', () => {
  signInAs('owner');
  expect(supervisorFeatureDenied('To-Dos')).toBe(false);
  signInAs('office');
  expect(supervisorFeatureDenied('To-Dos')).toBe(false);
  signInAs('supervisor');
  expect(supervisorFeatureDenied('To-Dos', true)).toBe(true);
  expect(toast).not.toHaveBeenCalled();
  expect(supervisorFeatureDenied('To-Dos')).toBe(true);
  expect(toast).toHaveBeenCalledExactlyOnceWith('To-Dos is managed by the owner or office');
});

test('a session that can’t be read opens nothing', () => {
  const user = {
    id: 'odd',
    get app_metadata(): never {
      throw new Error('unreadable');
    },
  };
  setSession({ access_token: 't', user });
  expect(supervisorFeatureDenied('To-Dos', true)).toBe(true);
});

describe('personal reminder preferences', () => {
  test('start from what the person can use', () => {
    signInAs('supervisor');
    expect(_personalSettingsKind()).toBe('supervisor');
    expect(personalNotifyCfg()).toMatchObject({ on: true, lookahead: true });

    setSession(null);
    writeText('vlm_employee_mode', '1');
    expect(_personalSettingsKind()).toBe('crew');
    expect(personalNotifyCfg()).toMatchObject({ on: true, lookahead: false });
  });

  test('are kept by person and business, and unreadable ones count as none', () => {
    signInAs('supervisor');
    writeText(_personalSettingsKey(), '{"jobLeadMin":60,"later":1}');
    expect(personalNotifyCfg()).toMatchObject({ on: true, jobLeadMin: 60, later: 1 });

    signInAs('office');
    expect(personalNotifyCfg().jobLeadMin).toBe(30);
    writeText(_personalSettingsKey(), '[1]');
    expect(personalNotifyCfg().jobLeadMin).toBe(30);
  });
});
