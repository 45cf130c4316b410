/** Has the rail read a docket, on the owner's AI allowance: a crew phone has no account of its own. */
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { wait } from '#core/waits';
import { railCall, type RailAnswer } from '#features/rail/rail-call';
import { _downscaleImage, imageType } from '#services/downscale-image';
import { empConn } from './phone-store';

export const SCAN_FUNCTION = 'scan-receipt';
/** The first may wake the rail, the second finds it awake. */
const SCAN_TRIES = 2;
const RETRY_MS = 1200;

export interface ReadReceipt {
  total: number | null;
  shop: string;
  what: string;
  date?: string;
  gst?: string | number;
}

/** What the panel says afterwards, and what was read, if anything was. */
interface ScanResult {
  main: string;
  sub: string;
  read?: ReadReceipt;
}

type Reply = Omit<ReadReceipt, 'total'> & { total: unknown; confidence: string };

const BY_REASON: Readonly<Record<string, string>> = {
  rate_limited_day: 'Scanning limit reached — type the total in',
  rate_limited_month: 'Scanning limit reached — type the total in',
  cap_reached: "Your boss's AI allowance is used up for this month — type the total in",
  not_configured: "Scanning isn't switched on yet — type the total in",
  limiter_unavailable: 'Server busy — try again, or type the total in',
};
const BY_STATUS: Readonly<Record<number, string>> = {
  401: "This phone isn't linked properly — type the total in",
  403: 'Your boss has ended this link — type the total in',
};

/**
 * Reads a photo, given as a data address. `beginTry` runs before each request and answers how many
 * there have been. Never fails: whatever happens, the total can still be typed.
 */
export async function readReceiptPhoto(photo: string, beginTry: () => number): Promise<ScanResult> {
  const link = empConn();
  if (!link) return saved("Type the total in — your phone isn't linked right now");
  const [head = '', data = ''] = photo.split(',');
  const type = /^data:([^;]+)/.exec(head)?.[1] ?? 'image/jpeg';
  const image_b64 = await _downscaleImage(data, 1600, 0.8, type);
  const mime = imageType(image_b64) ?? type;
  const { connection_id, token } = link;
  for (;;) {
    const tries = beginTry();
    try {
      const request = { connection_id, token, image_b64, mime };
      return resultOf(await railCall<Reply>(SCAN_FUNCTION, request));
    } catch {
      if (tries >= SCAN_TRIES) return saved('No signal for the scan — type the total in');
      await wait(RETRY_MS);
    }
  }
}

function saved(sub: string): ScanResult {
  return { main: 'Photo saved', sub };
}

function resultOf({ status, body }: RailAnswer<Reply>): ScanResult {
  if (status !== 200 || !body?.ok) {
    const { reason = '', error } = body ?? {};
    console.warn(`[SCAN] refused status=${status} reason=${reason || '-'} error=${error || '-'}`);
    const message =
      BY_REASON[reason] ?? BY_STATUS[status] ?? "Couldn't read it — type the total in";
    return saved(`${message}  [${reason || `http_${status}`}]`);
  }
  const { shop = '', what = '', date, gst, confidence } = body;
  const total = toNumber(body.total) || null;
  const read = { total, shop, what, date, gst };
  if (total === null) {
    const sub = "Photo's saved — type the amount in yourself";
    return { main: "Couldn't make out the total", sub, read };
  }
  if (confidence === 'low') {
    const sub = 'Have a look before you send it';
    return { main: 'Read it, but check the total', sub, read };
  }
  const sub = `${dollars(total)}${shop ? ` at ${shop}` : ''}`;
  return { main: "Got it — check it's right", sub, read };
}
