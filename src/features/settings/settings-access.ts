import { _personalSettingsKind } from '#data/personal-settings';
import { toast } from '#ui/message-bar';
import type { ScreenId } from '#ui/screen-ids';

const BUSINESS_SCREENS: readonly ScreenId[] = [
  'm-settings',
  'm-set-account',
  'm-set-business',
  'm-set-schedule',
  'm-set-money',
  'm-set-reminders',
  'm-set-team',
];

/** Crew phones and restricted supervisors may not see the business settings. */
export function settingsScreenAllowed(id: ScreenId): boolean {
  return !BUSINESS_SCREENS.includes(id) || !_personalSettingsKind();
}

/** True, and says so, when this login may not change the business settings. */
export function _businessSettingsDenied(): boolean {
  if (!_personalSettingsKind()) return false;
  toast('Business settings are managed by the owner or office');
  return true;
}
