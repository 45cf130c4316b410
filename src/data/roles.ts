import { guarded } from '#core/guard';
import { parseObject } from '#core/text';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { toast } from '#ui/message-bar';
import { AUTH_KEY, supRestricted } from './session';
import { readText } from './storage';

/** Holds '1' from a phone's joining a crew until it leaves; survives logout and account switches. */
export const EMPLOYEE_MODE_KEY = 'vlm_employee_mode';

/**
 * True when a restricted supervisor may not use the feature; says so unless `quiet`.
 */
export function supervisorFeatureDenied(feature?: string, quiet = false): boolean {
  if (!guarded('restricted supervisor', supRestricted)) return false;
  if (!quiet) toast(`${feature || 'That feature'} is managed by the owner or office`);
  return true;
}

/**
 * Whether this device runs as a crew phone: a phone build with the flag set and nobody signed in.
 * Asked before the session is restored, so it reads what is stored.
 */
export function isEmployeeDevice(): boolean {
  if (IS_WEB_APP || readText(EMPLOYEE_MODE_KEY) !== '1') return false;
  return !parseObject(readText(AUTH_KEY))?.access_token;
}
