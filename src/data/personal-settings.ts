import type { NotifyPreferences } from '#core/types';

export type PersonalKind = 'crew' | 'supervisor' | '';

export function _personalSettingsKind(): PersonalKind {
  return '';
}

export function _personalSettingsKey(): string {
  return '';
}

export function personalNotifyCfg(): NotifyPreferences & { todoReminder: boolean } {
  throw new Error('not written yet');
}
