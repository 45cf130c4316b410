import { guarded } from '#core/guard';
import { SETTINGS } from '#platform/build-settings';
import { toast } from '#ui/message-bar';
import { AUTH_KEY, rememberRole, SB_SESSION, sbUser, type Session, setSession } from './session';
import { removeKey, writeText } from './storage';

/** Calls that go up: filled in src/app. */
export const sessionHooks = {
  /** The session has ended: show the sign-in screen. */
  ended: (): void => {},
  /** The session has been renewed: what the person may do can be different now. */
  renewed: (): void => {},
  /** The device works in another role from now on. */
  roleChanged: (): void => {},
};

/** Opening the app waits for the refresh, so a weak signal must not hold it for longer. */
const REFRESH_LIMIT_MS = 4000;
/** What the auth service answers when it refuses the refresh token itself, not for being busy. */
const REFUSED = [400, 401, 403];

interface RefreshReply extends Partial<Session> {
  error?: unknown;
  error_description?: unknown;
  msg?: unknown;
  code?: unknown;
}

/** The refresh in flight: its token is spent by the first use, so every caller must share it. */
let _sbRefreshing: { session: Session; renewed: Promise<boolean> } | null = null;
let _sessionDeadShown = false;

function accessHeaders(): Record<string, string> {
  return {
    apikey: SETTINGS.SB_KEY,
    Authorization: `Bearer ${SB_SESSION?.access_token ?? SETTINGS.SB_KEY}`,
  };
}

export function sbHeaders(): Record<string, string> {
  return { 'Content-Type': 'application/json', ...accessHeaders() };
}

/** Any call to the backend: builds the auth headers when it sends, refreshes an expired token once. */
export async function sbFetch(address: string, options: RequestInit = {}): Promise<Response> {
  const session = SB_SESSION;
  const person = sbUser();
  const response = await send(address, options);
  if (response.ok || !_isExpiredJwt(response.status, await response.clone().text())) {
    return response;
  }
  // Another call may have had the token renewed while this refusal was on its way.
  const renewed = SB_SESSION !== session || (await sbRefreshToken());
  // Whoever signed in meanwhile must not send what the person before them asked for.
  return renewed && sbUser() === person ? send(address, options) : response;
}

async function send(address: string, options: RequestInit): Promise<Response> {
  const headers = new Headers(options.headers);
  for (const [name, value] of Object.entries(accessHeaders())) headers.set(name, value);
  const response = await fetch(address, { ...options, headers });
  // A wifi's log-in page says that all went well: changes sent to it would count as safe.
  if (response.ok && response.headers.get('Content-Type')?.startsWith('text/html')) {
    throw new TypeError('A web page answered in place of the backend');
  }
  return response;
}

/** Calls a server function. */
export async function efFetch(
  name: string,
  body: object = {},
  signal?: AbortSignal,
): Promise<Response> {
  return sbFetch(`${SETTINGS.SB_URL}/functions/v1/${name}`, {
    method: 'POST',
    headers: sbHeaders(),
    body: JSON.stringify(body),
    signal,
  });
}

/** Exchanges the refresh token for a new session; false leaves the caller with what it has. */
export async function sbRefreshToken(): Promise<boolean> {
  const session = SB_SESSION;
  if (!session?.refresh_token) return false;
  if (_sbRefreshing?.session !== session) {
    const renewed = refresh(session).finally(() => {
      if (_sbRefreshing?.session === session) _sbRefreshing = null;
    });
    _sbRefreshing = { session, renewed };
  }
  return _sbRefreshing.renewed;
}

async function refresh(session: Session): Promise<boolean> {
  let status: number;
  let reply: RefreshReply | null;
  try {
    const response = await fetch(`${SETTINGS.SB_URL}/auth/v1/token?grant_type=refresh_token`, {
      method: 'POST',
      headers: { 'Content-Type': 'application/json', apikey: SETTINGS.SB_KEY },
      body: JSON.stringify({ refresh_token: session.refresh_token }),
      signal: AbortSignal.timeout(REFRESH_LIMIT_MS),
    });
    status = response.status;
    reply = (await response.json()) as RefreshReply | null;
  } catch {
    return false;
  }
  // A reply that comes after logout or another login must not bring the old session back.
  if (SB_SESSION !== session) return false;
  if (reply?.access_token) {
    storeSession({ ...reply, access_token: reply.access_token });
    guarded('renewed session', sessionHooks.renewed);
    return true;
  }
  const reason = reply?.error ?? reply?.error_description ?? reply?.msg ?? reply?.code;
  if (REFUSED.includes(status) && reason != null) _onSessionDead();
  return false;
}

/** Makes a new session the current one, in memory and on the device. */
export function storeSession(session: Session): void {
  setSession(session);
  _sessionDeadShown = false;
  writeText(AUTH_KEY, JSON.stringify(session), () =>
    toast("Couldn't save your login — device storage may be full"),
  );
  if (rememberRole()) guarded('changed role', sessionHooks.roleChanged);
}

/**
 * Ends the session once. Records, owner tag and outbox stay: the same owner signs in again and
 * finds everything, unsent changes included.
 */
export function _onSessionDead(): void {
  if (_sessionDeadShown) return;
  _sessionDeadShown = true;
  setSession(null);
  removeKey(AUTH_KEY);
  toast('Your session expired — please log in again');
  sessionHooks.ended();
}

export function _isExpiredJwt(status: number, body: string): boolean {
  return status === 401 && /PGRST303|JWT[^]*expired/i.test(body);
}
