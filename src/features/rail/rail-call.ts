import { guarded } from '#core/guard';
import { parseObject } from '#core/text';
import { SETTINGS } from '#platform/build-settings';

/**
 * The rail is a hosted project of its own that knows nothing of the business: only connections, and
 * what their two ends have told each other. Every call proves itself by what its body carries.
 */

export interface RailAnswer<Reply = object> {
  status: number;
  /** Null when the answer isn't a JSON object. */
  body: (Partial<Reply> & { ok?: boolean; reason?: string; error?: string }) | null;
}

const WARM_MS = 60_000;
/** Where the signal is poor an answer may never come: everything else would wait for it. */
const HUNG_MS = 60_000;
/** In characters a millisecond. Jobs may carry photos, which take their time to go up. */
const SLOWEST = 10;

const warmedAt = new Map<string, number>();

/** Posts to a function of the rail. Fails only when no answer arrives in time. */
export async function railCall<Reply = object>(
  name: string,
  request: object = {},
  limitMs = HUNG_MS,
): Promise<RailAnswer<Reply>> {
  const body = JSON.stringify(request);
  const response = await fetch(addressOf(name), {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body,
    signal: AbortSignal.timeout(limitMs + Math.ceil(body.length / SLOWEST)),
  });
  const reply = parseObject(await response.text()) as RailAnswer<Reply>['body'];
  return { status: response.status, body: reply };
}

/**
 * A function that is rarely called starts slowly: whoever is about to need one lets it start while
 * the person still types.
 */
export function warmRail(name: string): void {
  if (Date.now() - (warmedAt.get(name) ?? 0) < WARM_MS) return;
  warmedAt.set(name, Date.now());
  const headers = { 'access-control-request-method': 'POST' };
  guarded('rail warm-up', () =>
    fetch(addressOf(name), { method: 'OPTIONS', headers }).catch(() => {}),
  );
}

function addressOf(name: string): string {
  return `${SETTINGS.RAIL_URL}/functions/v1/${name}`;
}
