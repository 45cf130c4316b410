import { guarded } from '#core/guard';
import { parseObject } from '#core/text';
import type { NotifyPreferences } from '#core/types';
import { isEmployeeDevice } from './roles';
import { dataOwner, sbUser, supRestricted } from './session';
import { readText } from './storage';

/** Who may not touch the business settings and has reminder preferences of their own instead. */
export type PersonalKind = 'crew' | 'supervisor' | '';

export function _personalSettingsKind(): PersonalKind {
  if (guarded('crew phone', isEmployeeDevice)) return 'crew';
  return guarded('restricted supervisor', supRestricted) ? 'supervisor' : '';
}

/** Where the preferences are kept: on this device only, by person and business. */
export function _personalSettingsKey(): string {
  if (_personalSettingsKind() === 'crew') return 'vlm_emp_settings';
  return `vlm_member_settings_${sbUser() ?? 'member'}_${dataOwner() ?? 'business'}`;
}

export function personalNotifyCfg(): NotifyPreferences {
  return {
    on: true,
    jobReminder: true,
    jobLeadMin: 30,
    lookahead: _personalSettingsKind() === 'supervisor',
    // The owner's business reminders.
    kmHome: false,
    quoteFollowup: false,
    invoiceOverdue: false,
    dailySummary: false,
    ...parseObject(readText(_personalSettingsKey())),
  };
}
