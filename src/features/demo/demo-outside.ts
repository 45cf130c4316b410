/**
 * The demo's world outside. Nothing that the page does reaches anybody: what its features ask for is
 * answered here, and what would open another app or page is stopped.
 */
import { parseObject } from '#core/text';
import type { Coordinates } from '#core/types';
import { _isDemoMode } from '#data/mode';
import { toast } from '#ui/message-bar';
import { demoRoute } from './demo-places';
import { later } from './demo-steps';

/** Between the message that the email was sent and the one that may follow it. */
const NOTE_DELAY_MS = 1400;

const NOT_HERE = 'Not in the demo — this needs an account';

/** The page's own way out, while the demo has taken its place. */
let realFetch: typeof fetch | undefined;

export function closeWaysOut(): void {
  realFetch ??= globalThis.fetch;
  globalThis.fetch = answerInPage;
  for (const event of ['click', 'auxclick'] as const) {
    document.addEventListener(event, stopAtLink, { capture: true });
  }
}

export function openWaysOut(): void {
  if (realFetch) globalThis.fetch = realFetch;
  realFetch = undefined;
  for (const event of ['click', 'auxclick'] as const) {
    document.removeEventListener(event, stopAtLink, { capture: true });
  }
}

/** Whether the page may not open anything outside; says so. */
export function staysInDemo(): boolean {
  if (_isDemoMode) toast('The demo stays in the app');
  return _isDemoMode;
}

/** Phone numbers, maps, mail programs and web pages. */
function stopAtLink(event: Event): void {
  const link = (event.target as Element).closest<HTMLAnchorElement>('a[href]');
  // Files that the page has made itself are the person's to look at and to keep.
  if (!link || ['blob:', 'data:'].includes(link.protocol)) return;
  event.preventDefault();
  event.stopPropagation();
  staysInDemo();
}

async function answerInPage(request: RequestInfo | URL, options?: RequestInit): Promise<Response> {
  const address = request instanceof Request ? request.url : String(request);
  // The page's own pictures and files are in it already.
  if (/^(blob|data):/.test(address)) return realFetch!(request, options);
  const name = new URL(address, document.baseURI).pathname.split('/').at(-1)!;
  const body = typeof options?.body === 'string' ? parseObject(options.body) : null;
  return (
    ANSWERS[name]?.(body ?? {}) ??
    Response.json({ error: NOT_HERE, message: NOT_HERE, code: 'DEMO' }, { status: 503 })
  );
}

/** By the last part of the address; undefined refuses. */
const ANSWERS: Record<string, (body: Record<string, unknown>) => Response | undefined> = {
  'send-email': () => {
    sayNothingLeft();
    return Response.json({ ok: true });
  },
  // To the phones of the crew.
  'push-event': () => Response.json({ ok: true, seq: 1 }),
  'xero-oauth': () => Response.json({ connected: false, error: 'not_connected' }),
  members: ({ action }) => (action === 'roster' ? Response.json({ roster: [] }) : undefined),
  'google-route': ({ action, locations }) => {
    const route = action === 'route' && demoRoute(locations as Partial<Coordinates>[]);
    return route ? Response.json(route) : undefined;
  },
};

function sayNothingLeft(): void {
  later(NOTE_DELAY_MS, () => toast('It’s a demo: nobody has got this email'));
}
