import { guarded } from '#core/guard';
import { isObject, parseObject } from '#core/text';
import type { BusinessSettings, Coordinates, SettingsGroup } from '#core/types';
import { BIZ, businessDefaults, HOME_ADDR, HOME_COORDS, resetBusiness, setHome } from './business';
import { lists } from './lists';
import { find, putShared, seed } from './records';
import { readText, removeKey, writeText } from './storage';
import { dk, K, SETTINGS_LEGACY_KEY } from './store';

/**
 * The business settings are a short synced list of group records, so that two people who change
 * different groups on different devices never overwrite each other. In memory they are `BIZ`.
 */

export type SettingsPatch = Partial<BusinessSettings> & {
  homeAddr?: string;
  homeCoords?: Coordinates | null;
  [field: string]: unknown;
};

/** Calls that go up: filled in src/app. */
export const settingsHooks = {
  /** The coach marks that this person has seen on this device. */
  coachSeen: (): Record<string, unknown> => ({}),
  /** Repaint the "changed by" lines of an open settings screen. */
  changed: (): void => {},
};

/** What `BIZ` takes from a stored value; undefined leaves what is in memory. */
type Taken = (stored: unknown) => unknown;

/** Empty text counts: bank details that were cleared on another device must go here, too. */
const stored: Taken = (value) => value ?? undefined;
const filled: Taken = (value) => value || undefined;
const list: Taken = (value) => (Array.isArray(value) ? value : undefined);
const object: Taken = (value) => (isObject(value) ? value : undefined);
const days: Taken = (value) => (value ? parseInt(String(value), 10) || 7 : undefined);
const reminders: Taken = (value) =>
  isObject(value) ? { ...businessDefaults().notify, ...value } : undefined;

/** The group of each field and how it reaches `BIZ`; a field that isn't here goes into `misc`. */
const SETTING_GROUPS: Record<string, [group: string, taken?: Taken]> = {
  // A business always has one.
  name: ['biz', filled],
  abn: ['biz', stored],
  phone: ['biz', stored],
  email: ['biz', stored],
  bccEmail: ['biz', stored],
  fwdEmails: ['biz', list],
  web: ['biz', stored],
  ig: ['biz', stored],
  review: ['biz', stored],
  logo: ['biz', stored],
  trade: ['biz', stored],
  licences: ['biz', list],
  handle: ['biz', stored],

  bank: ['money', stored],
  bsb: ['money', stored],
  acc: ['money', stored],
  accName: ['money', stored],
  payid: ['money', stored],
  stripeAccountId: ['money', stored],
  // In memory it may be what the payment provider has just answered.
  stripeChargesEnabled: ['money', filled],

  gstRegistered: ['tax', stored],
  accountingMethod: ['tax', stored],

  defaultPaymentDays: ['defaults', days],
  defaultNotes: ['defaults', stored],
  autoReminders: ['defaults', stored],
  autoXero: ['defaults', stored],

  notify: ['notify', reminders],

  workHours: ['schedule', object],

  homeAddr: ['ops'],
  homeCoords: ['ops'],
  kmEnabled: ['ops', stored],
  timerEnabled: ['ops', stored],

  firstStepsClosed: ['misc', stored],
};

/** What every record carries beside its settings. */
const RECORD_FIELDS = ['id', '_u', '_by', '_when', '_unpaid', '_log'];
/** Never stored as settings: coach marks are per person and device. */
const SETTING_DROP = ['coachSeen', ...RECORD_FIELDS];

/** The coach marks that the older object carried. */
export const SETTINGS_COACH_KEY = 'vlm_coach_seen';

/** The only writer of business settings. */
export function setSetting(patch: SettingsPatch): void {
  _migrateSettings();
  const groups = groupsOf(patch);
  if (!groups.length) return;
  // Another device may have set something else of a group that isn't here yet.
  for (const group of groups) putShared('settings', { ...find('settings', group.id), ...group });
  loadSettings();
  guarded('settings changed', () => settingsHooks.changed());
}

/** Takes the stored settings into `BIZ`, `HOME_ADDR` and `HOME_COORDS`. */
export function loadSettings(): void {
  _migrateSettings();
  const flat = _settingsFlat();
  for (const [field, [, taken]] of Object.entries(SETTING_GROUPS)) {
    const value = taken?.(flat[field]);
    if (value !== undefined) Object.assign(BIZ, { [field]: value });
  }
  const { homeAddr = HOME_ADDR, homeCoords = HOME_COORDS } = flat;
  setHome(
    String(homeAddr ?? ''),
    isObject(homeCoords) ? (homeCoords as unknown as Coordinates) : null,
  );
  BIZ.coachSeen = guarded('coach marks', () => settingsHooks.coachSeen()) ?? BIZ.coachSeen;
}

/** All settings as one object: the groups over the older object. */
export function _settingsFlat(): Record<string, unknown> {
  const older = parseObject(readText(dk(SETTINGS_LEGACY_KEY)));
  const flat: Record<string, unknown> = Object.assign({}, older, ..._settingsArr());
  for (const field of RECORD_FIELDS) delete flat[field];
  return flat;
}

/** The stored groups. */
export function _settingsArr(): readonly SettingsGroup[] {
  return lists.settings;
}

function _settingGroupOf(field: string): string {
  return SETTING_GROUPS[field]?.[0] ?? 'misc';
}

/** The fields by the groups that they belong to; those that are no settings are left out. */
export function groupsOf(fields: object): SettingsGroup[] {
  const groups = new Map<string, SettingsGroup>();
  for (const [field, value] of Object.entries(fields)) {
    if (value === undefined || SETTING_DROP.includes(field)) continue;
    const id = _settingGroupOf(field);
    groups.set(id, { ...groups.get(id), id, [field]: value });
  }
  return [...groups.values()];
}

/**
 * Turns the single settings object of older versions into groups, once. Another device may have been
 * first and somebody has changed its groups since: these ones lose every merge against a real edit.
 */
function _migrateSettings(): boolean {
  const older = parseObject(readText(dk(K.settings)));
  if (!older) return false;
  writeText(dk(SETTINGS_LEGACY_KEY), JSON.stringify(older));
  if (isObject(older.coachSeen)) {
    writeText(dk(SETTINGS_COACH_KEY), JSON.stringify(older.coachSeen));
  }
  removeKey(dk(K.settings));
  for (const group of groupsOf(older)) seed('settings', group);
  return true;
}

/** A pull has changed the stored settings. What a restore has taken back must not stay in force here. */
export function settingsAfterPull(): void {
  const { stripeAccountId, stripeChargesEnabled } = BIZ;
  resetBusiness();
  loadSettings();
  // A supervisor's device has it from the payment provider alone.
  if (BIZ.stripeAccountId === stripeAccountId) BIZ.stripeChargesEnabled ||= stripeChargesEnabled;
  guarded('settings changed', () => settingsHooks.changed());
}
