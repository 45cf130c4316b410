import { readText, writeText } from './storage';

/** The signed-in person, and whose business data this device works on. */

export interface SessionUser {
  id: string;
  email?: string;
  /** Claims that only the backend writes: the business a team member works on, and as what. */
  app_metadata?: { sup_owner?: unknown; sup_role?: unknown };
}

/** The auth service's token response, kept whole. */
export interface Session {
  access_token: string;
  refresh_token?: string;
  user?: SessionUser;
}

export const AUTH_KEY = 'quorvel_auth';
export const OWNER_TAG_KEY = 'quorvel_data_owner';
export const LAST_EMAIL_KEY = 'quorvel_last_email';
const ROLE_KEY = 'quorvel_role';

const UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{4}-[0-9a-f]{12}$/i;

export let SB_SESSION: Session | null = null;

/** Sets the session in memory only; `storeSession` of the backend client also keeps it. */
export function setSession(session: Session | null): void {
  SB_SESSION = session;
}

/** The person at the device, for attribution. Rows and per-business keys belong to `dataOwner`. */
export function sbUser(): string | null {
  return SB_SESSION?.user?.id || null;
}

/** The same for the stamps of an event; '' when nobody is signed in. */
export function _who(): string {
  return sbUser() ?? '';
}

/**
 * The owner of the business data that the session works on. Null means refuse: falling back to the
 * person's own id would write a member's work where the business never finds it.
 */
export function dataOwner(): string | null {
  const person = sbUser();
  const claim = SB_SESSION?.user?.app_metadata?.sup_owner ?? '';
  if (!person || claim === '') return person;
  return typeof claim === 'string' && UUID.test(claim) ? claim : null;
}

/** True when the session works on somebody else's business. */
export function isSupervisorDevice(): boolean {
  const owner = dataOwner();
  return owner !== null && owner !== sbUser();
}

/** What kind of team member the session belongs to: anything unclear gets the least access. */
export function supRole(): 'office' | 'supervisor' | null {
  if (!isSupervisorDevice()) return null;
  return SB_SESSION?.user?.app_metadata?.sup_role === 'office' ? 'office' : 'supervisor';
}

export function supRestricted(): boolean {
  return supRole() === 'supervisor';
}

/**
 * Keeps the role with the business, for changes that are made while nobody is signed in. True when this
 * device has worked in another one.
 */
export function rememberRole(): boolean {
  const owner = dataOwner();
  if (!owner) return false;
  const role = supRole() ?? 'owner';
  const before = readText(`${ROLE_KEY}_${owner}`);
  writeText(`${ROLE_KEY}_${owner}`, role);
  return before !== null && before !== role;
}

/** Like `supRestricted`, but while nobody is signed in it goes by whoever was last. */
export function lastKnownRestricted(): boolean {
  return SB_SESSION ? supRestricted() : readText(uidKey(ROLE_KEY)) === 'supervisor';
}

/** The owner id of the data that the device holds, whether or not anybody is signed in. */
export function ownerTag(): string | null {
  return readText(OWNER_TAG_KEY) || null;
}

/** The key under which a device value of the current business is kept. */
export function uidKey(base: string): string {
  return `${base}_${dataOwner() ?? ownerTag() ?? 'anon'}`;
}
