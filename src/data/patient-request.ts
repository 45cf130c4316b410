import { sbFetch, sbHeaders } from './backend-client';

/**
 * The requests of sync. A connection can die without a word, and the system takes minutes to notice:
 * whoever comes back to the app has those that have been silent for a while sent again.
 */

export const HUNG_MS = 120_000;
const SILENT_MS = 8000;

interface Attempt {
  readonly since: number;
  readonly again: AbortController;
}

export interface Answer {
  ok: boolean;
  status: number;
  text: string;
}

const underWay = new Set<Attempt>();

/** Sends a request that may safely arrive twice, and reads its answer whole. */
export async function patientRequest(address: string, options: RequestInit): Promise<Answer> {
  for (;;) {
    const attempt = { since: Date.now(), again: new AbortController() };
    const { signal } = attempt.again;
    const hung = setTimeout(() => attempt.again.abort('hung'), HUNG_MS);
    underWay.add(attempt);
    try {
      const response = await sbFetch(address, { ...options, headers: headersOf(options), signal });
      return { ok: response.ok, status: response.status, text: await response.text() };
    } catch (failure) {
      if (signal.reason !== 'silent') throw failure;
    } finally {
      clearTimeout(hung);
      underWay.delete(attempt);
    }
  }
}

function headersOf({ headers }: RequestInit): HeadersInit {
  return { ...sbHeaders(), ...(headers as Record<string, string> | undefined) };
}

/** Gives up on what has had no answer for some seconds, and sends it anew. */
export function resendSilent(): void {
  for (const { since, again } of underWay) {
    if (Date.now() - since >= SILENT_MS) again.abort('silent');
  }
}
