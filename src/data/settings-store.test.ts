import { beforeEach, expect, test, vi } from 'vitest';
import { BIZ, HOME_ADDR, HOME_COORDS, resetBusiness } from './business';
import {
  _settingsArr,
  _settingsFlat,
  loadSettings,
  setSetting,
  settingsAfterPull,
  settingsHooks,
} from './settings-store';
import { forgetLists } from './held-lists';
import { hold, lists } from './lists';
import { readText, removeKey, storedKeys, writeText } from './storage';
import { K } from './store';
import { queueChanges } from './uploads';

vi.mock('./uploads', () => ({ queueChanges: vi.fn() }));

/** What a device holds that last ran a version with a single settings object. */
const OLDER = {
  id: 'settings',
  _u: 1700000000000,
  name: 'Jo’s Plumbing',
  bank: 'Big Bank',
  gstRegistered: true,
  defaultPaymentDays: '14',
  notify: { on: false },
  homeAddr: '1 Long St',
  someday: 'kept',
  coachSeen: { week: 1 },
};

beforeEach(() => {
  forgetLists('vlm_');
  for (const key of storedKeys()) removeKey(key);
  resetBusiness();
  vi.mocked(queueChanges).mockClear();
});

function group(id: string) {
  return _settingsArr().find((record) => record.id === id);
}

test('a change goes into its own group and leaves the others as they were', () => {
  setSetting({ name: 'Jo', bank: 'Big Bank' });
  const { _u } = group('money')!;
  vi.useFakeTimers({ now: Date.now() + 1000 });
  setSetting({ name: 'Jo’s Plumbing', bank: 'Big Bank', unheardOf: 1 });
  vi.useRealTimers();

  expect(group('money')).toMatchObject({ bank: 'Big Bank', _u });
  expect(group('biz')!._u).toBeGreaterThan(_u!);
  expect(group('misc')).toMatchObject({ unheardOf: 1 });
  expect(BIZ).toMatchObject({ name: 'Jo’s Plumbing', bank: 'Big Bank' });
  expect(BIZ).not.toHaveProperty('unheardOf');
});

test('coach marks and what belongs to the record itself are no settings', () => {
  setSetting({ coachSeen: { week: 1 }, id: 'biz', _by: 'somebody' });
  expect(lists.settings).toEqual([]);
});

test('stored values reach the business by their own rules', () => {
  setSetting({ name: 'Jo', payid: 'jo@example.com', workHours: {}, defaultPaymentDays: 14 });
  // As a pull brings them from another device.
  const pulled = [
    { id: 'biz', name: '', licences: 'none' },
    { id: 'money', payid: '' },
    { id: 'defaults', defaultPaymentDays: 'abc' },
    { id: 'notify', notify: { on: false } },
    { id: 'ops', kmEnabled: false, homeAddr: '1 Long St', homeCoords: { lat: -27, lng: 153 } },
  ];
  hold('settings', pulled);
  loadSettings();
  expect(BIZ).toMatchObject({
    name: 'Jo',
    licences: [],
    payid: '',
    defaultPaymentDays: 7,
    kmEnabled: false,
    notify: { on: false, jobReminder: true, jobLeadMin: 30, lookahead: true },
  });
  expect([HOME_ADDR, HOME_COORDS]).toEqual(['1 Long St', { lat: -27, lng: 153 }]);
});

test('what a restore elsewhere takes back is no longer in force here', () => {
  setSetting({ name: 'Jo', gstRegistered: true, stripeAccountId: 'a', homeAddr: '1 Long St' });
  BIZ.stripeChargesEnabled = true;
  hold('settings', [{ id: 'money', stripeAccountId: 'a' }]);
  settingsAfterPull();
  expect(BIZ).toMatchObject({ name: '', gstRegistered: false, stripeChargesEnabled: true });
  expect(HOME_ADDR).toBe('');
  hold('settings', []);
  settingsAfterPull();
  expect(BIZ.stripeChargesEnabled).toBe(false);
});

test('a failing coach-mark hook leaves the settings in force', () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const hook = vi.spyOn(settingsHooks, 'coachSeen').mockImplementation(() => {
    throw new Error('unreadable');
  });
  setSetting({ name: 'Jo' });
  expect(BIZ.name).toBe('Jo');
  hook.mockRestore();
  warn.mockRestore();
});

test('the older single object becomes groups that lose every merge, and nothing is lost', () => {
  writeText(K.settings, JSON.stringify(OLDER));
  // A change that comes before anything else has looked at the settings.
  setSetting({ bank: 'Small Bank' });

  expect(BIZ).toMatchObject({ name: 'Jo’s Plumbing', bank: 'Small Bank', defaultPaymentDays: 14 });
  expect(HOME_ADDR).toBe('1 Long St');
  expect(group('biz')).toEqual({ id: 'biz', _u: 1, name: 'Jo’s Plumbing' });
  expect(group('misc')).toEqual({ id: 'misc', _u: 1, someday: 'kept' });
  expect(group('money')!._u).toBeGreaterThan(1);
  expect(JSON.parse(readText('vlm_settings_legacy')!)).toEqual(OLDER);
  expect(JSON.parse(readText('vlm_coach_seen')!)).toEqual({ week: 1 });
});

test('what only the older object holds still counts, until a group says otherwise', () => {
  writeText('vlm_settings_legacy', JSON.stringify(OLDER));
  setSetting({ phone: '0400 000 000', bank: '' });
  expect(_settingsFlat()).toMatchObject({ name: 'Jo’s Plumbing', phone: '0400 000 000', bank: '' });
});

test('migrated groups go up once, as versions that lose against every real one', () => {
  writeText(K.settings, JSON.stringify(OLDER));
  loadSettings();
  loadSettings();
  const sent = vi.mocked(queueChanges).mock.calls.flatMap(([entries]) => entries);
  expect(sent).toEqual(
    lists.settings.map(({ id }) => ({ type: 'settings', recordId: id, op: 'upsert', ts: 1 })),
  );
  expect(readText(K.settings)).toBeNull();
});
