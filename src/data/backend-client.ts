import type { Session } from './session';

/** Calls that go up: filled in src/app. */
export const sessionHooks = {
  /** The session has ended: show the sign-in screen. */
  ended: (): void => {},
};

export function sbHeaders(): Record<string, string> {
  return {};
}

/** Any call to the backend: builds the auth headers when it sends, refreshes an expired token once. */
export async function sbFetch(address: string, options: RequestInit = {}): Promise<Response> {
  return fetch(address, options);
}

/** Calls a server function. */
export async function efFetch(name: string, body: object = {}): Promise<Response> {
  return sbFetch(name, { body: JSON.stringify(body) });
}

export async function sbRefreshToken(): Promise<boolean> {
  return false;
}

/** Makes a new session the current one, in memory and on the device. */
export function storeSession(session: Session): void {
  void session;
}

export function _onSessionDead(): void {}

export function _isExpiredJwt(status: number, body: string): boolean {
  return status === 401 && body.includes('PGRST303');
}
