import { guarded } from '#core/guard';
import { parseObject } from '#core/text';
import { IS_WEB_APP } from '#platform/browser-adapter';
import { toast } from '#ui/message-bar';
import { type ListName, typeOf } from './lists';
import { AUTH_KEY, supRestricted } from './session';
import { readText } from './storage';

/** The kinds that a supervisor writes: `is_supervised` of the backend's schema says the same. */
const SUP_WRITE_TYPES = ['jobs', 'docs', 'cust', 'crew', 'sent', 'ib'];
/** What is closed to supervisors altogether: what the business spends, and its own reminders. */
const CLOSED_TO_SUPERVISORS: readonly ListName[] = ['exps', 'todos'];

/** Holds '1' from a phone's joining a crew until it leaves; survives logout and account switches. */
export const EMPLOYEE_MODE_KEY = 'vlm_employee_mode';

/**
 * Whether the backend takes a record from a supervisor. Of the series that have ended they end those of
 * jobs, not of expenses.
 */
export function isSupervised(type: string, recordId: string): boolean {
  return SUP_WRITE_TYPES.includes(type) || (type === 'recur_stop' && recordId.startsWith('s_'));
}

/**
 * Whether what this login saves in a list reaches the business. Every screen asks before it offers to
 * save: what would stay behind on the device would be lost with it, and differ from everybody else's.
 */
export function maySave(name: ListName): boolean {
  return !supRestricted() || SUP_WRITE_TYPES.includes(typeOf(name));
}

/** Whether this login sees anything of a list, on whichever screen, in reminders or aloud. */
export function maySee(name: ListName): boolean {
  return !supRestricted() || !CLOSED_TO_SUPERVISORS.includes(name);
}

/**
 * True when a restricted supervisor may not use the feature; says so unless `quiet`. Where nobody can tell
 * who it is, the feature stays closed.
 */
export function supervisorFeatureDenied(feature?: string, quiet = false): boolean {
  if (guarded('restricted supervisor', () => !supRestricted())) return false;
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
