/*
 * Has a language model read a photo of a receipt and turns its reply into the fields of an
 * expense. `scanReceipt` admits the caller, has the scan counted, asks the model and then checks
 * each field, since the reply is free text. Whatever stops it on the way leaves as a refusal with
 * a status and a short code.
 */
import { parseObject } from '#core/text';
import { aiProxy } from '../backend/functions/ai-proxy';
import { textOf } from '../backend/json-body';
import type { Rail, RailRequest } from './rail';
import { type Connection, liveConnectionOf, refusal } from './rail-access';

/** Reads a crew member's receipt: they have no account, so it goes on the business's allowance. */

const MODEL = 'claude-haiku-4-5-20251001';
const DAY = /^\d{4}-\d\d-\d\d$/;
const INSTRUCTION = `You read purchase receipts for an Australian tradesperson.
Return only a JSON object, without markdown, with exactly these keys:
- "vendor": the store's name
- "total": the final amount actually paid, a number without a currency sign
- "gst_included": true when the receipt shows GST charged or included, else false
- "date": the purchase date as YYYY-MM-DD when it is visible, else null
- "item": a short phrase naming what was bought
- "unsure": true when the total is hard to read
When the picture is not a receipt, return {"not_receipt": true} and nothing else.`;

export async function scanReceipt(request: RailRequest): Promise<object> {
  const { rail, body } = request;
  const { connection, end } = await liveConnectionOf(request);
  // A property manager has nothing to read at the business's cost.
  if (connection.kind !== 'employee' || end !== 'peer') throw refusal(403, 'no_crew_phone');
  // Counted before the model is asked, in a transaction of its own: a scan that fails later has
  // still used up a place.
  await countScan(rail, connection);
  const data = textOf(body.image_b64);
  const image = { type: 'base64', media_type: textOf(body.mime) || 'image/jpeg', data };
  const content = [
    { type: 'image', source: image },
    { type: 'text', text: INSTRUCTION },
  ];
  const reply = await askModel(rail, connection, {
    model: MODEL,
    max_tokens: 400,
    messages: [{ role: 'user', content }],
  });
  // Greedy and across lines, this takes everything from the first brace to the last, so words or a
  // code fence around the object do no harm.
  const answer = parseObject(/\{.*\}/s.exec(reply)?.[0] ?? null);
  if (!answer || answer.not_receipt === true) throw refusal(422, 'unreadable');
  const { vendor, item, date, gst_included, unsure } = answer;
  // "12.50" becomes 12.5, while "$12.50", a missing total and 0 all become null, which lowers the
  // confidence below.
  const total = Number(answer.total) || null;
  return {
    total,
    shop: textOf(vendor),
    what: textOf(item),
    date: DAY.test(textOf(date)) ? date : null,
    gst: gst_included === false ? '0' : '10',
    confidence: unsure === true || total === null ? 'low' : 'high',
  };
}

/**
 * Locking the connection's row makes simultaneous scans from one connection take turns; otherwise
 * two could both see the last free place and both take it.
 */
async function countScan({ database, settings }: Rail, { id }: Connection): Promise<void> {
  await database.transaction(async (query) => {
    await query('select from connections where id = $1 for update', [id]);
    const [scans] = await query<{ day: number; month: number }>(
      `select count(*) filter (where scanned_at > now() - interval '1 day')::int as day,
         count(*)::int as month
       from receipt_scans where connection_id = $1 and scanned_at > now() - interval '30 days'`,
      [id],
    );
    // With a limit of 20, the scan that finds 19 earlier ones passes and the one that finds 20 is
    // refused. Refusals come before the insert, so they don't count.
    if (scans!.day >= settings.scansPerDay) throw refusal(429, 'rate_limited_day');
    if (scans!.month >= settings.scansPerMonth) throw refusal(429, 'rate_limited_month');
    await query('insert into receipt_scans (connection_id) values ($1)', [id]);
  });
}

async function askModel(
  { backend }: Rail,
  { business }: Connection,
  body: object,
): Promise<string> {
  // The business stands in as the caller here, by its id.
  const response = await aiProxy({
    backend,
    caller: { role: 'authenticated', sub: business },
    action: 'POST',
    parameters: new URLSearchParams(),
    body: body as Record<string, unknown>,
  }).catch(() => {
    throw refusal(503, 'not_configured');
  });
  const reply = (await response.json()) as {
    cap_reached?: boolean;
    content?: { type: string; text?: string }[];
  };
  // A used-up allowance arrives as a flag in an ordinary reply, not as a failure, so the catch
  // above doesn't see it.
  if (reply.cap_reached) throw refusal(429, 'cap_reached');
  return (reply.content ?? []).map(({ text = '' }) => text).join('');
}
