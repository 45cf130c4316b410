/** The server function that knows who works in which business. */
import { efFetch } from '#data/backend-client';

type Answer = Record<string, unknown>;

/** What the server function answers, refusals included; null without a connection. */
export async function callMembers(request: object): Promise<Answer | null> {
  try {
    const response = await efFetch('members', request);
    const answer = (await response.json().catch(() => ({}))) as Answer;
    return response.ok ? answer : { error: answer.error };
  } catch {
    return null;
  }
}

/** Why a request came to nothing. */
export function refusal(answer: Answer | null, fallback: string, offline: string): string {
  return answer ? String(answer.error || fallback) : `No connection — ${offline}`;
}
