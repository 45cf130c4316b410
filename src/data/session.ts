/** The signed-in person, and whose business data this device works on. */

export interface SessionUser {
  id: string;
  email?: string;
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

export let SB_SESSION: Session | null = null;

/** Sets the session in memory only; `storeSession` of the backend client also keeps it. */
export function setSession(session: Session | null): void {
  SB_SESSION = session;
}

export function sbUser(): string | null {
  return SB_SESSION?.user?.id || null;
}

export function dataOwner(): string | null {
  return null;
}

export function isSupervisorDevice(): boolean {
  return false;
}

export function supRole(): 'office' | 'supervisor' | null {
  return null;
}

export function supRestricted(): boolean {
  return false;
}

export function uidKey(base: string): string {
  return base;
}
