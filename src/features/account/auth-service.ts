import { parseObject } from '#core/text';
import { SETTINGS } from '#platform/build-settings';

/** Long enough for a weak signal, short enough that nobody waits before a dead line. */
const ANSWER_LIMIT_MS = 20_000;

export interface AuthAnswer {
  ok: boolean;
  /** Null when what came back can't be read: not every machine on the way speaks for the service. */
  reply: Record<string, unknown> | null;
}

/** A call of somebody who has no session yet. Fails only without network. */
export async function askAuthService(path: string, body: object): Promise<AuthAnswer> {
  const response = await fetch(`${SETTINGS.SB_URL}/auth/v1/${path}`, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', apikey: SETTINGS.SB_KEY },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(ANSWER_LIMIT_MS),
  });
  return { ok: response.ok, reply: parseObject(await response.text()) };
}

/** Ends the session on the backend; nothing waits for it. */
export function endServerSession(accessToken: string): void {
  fetch(`${SETTINGS.SB_URL}/auth/v1/logout`, {
    method: 'POST',
    headers: { apikey: SETTINGS.SB_KEY, Authorization: `Bearer ${accessToken}` },
    keepalive: true,
  }).catch(() => {});
}

/** Why the auth service refused, in its own words where it gives any; `message` is the server's trouble. */
export function refusal({ reply }: AuthAnswer, otherwise: string): string {
  const said = reply?.error_description || reply?.msg || reply?.message;
  return typeof said === 'string' ? said : otherwise;
}
