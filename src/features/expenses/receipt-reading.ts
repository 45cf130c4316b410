/** What the AI is asked about a receipt, and what its answer says of the expense. */
import { isDay } from '#core/days';
import { toCents } from '#core/numbers';
import { dashed, parseObject } from '#core/text';
import type { Expense } from '#core/types';
import {
  type AiBlock,
  type AiMessageRequest,
  type AiReply,
  QUICK_MODEL,
  textOf,
} from '#services/ai';
import { categoriesByGroup } from './expense-categories';

export function receiptRequest(receipt: AiBlock): AiMessageRequest {
  const content: AiBlock[] = [receipt, { type: 'text', text: instruction() }];
  return { model: QUICK_MODEL, max_tokens: 600, messages: [{ role: 'user', content }] };
}

/**
 * The keys asked for here are the ones that `readReceipt` looks up, so both have to change
 * together. The categories come from the same list that it checks the answer against.
 */
function instruction(): string {
  const categories = [...categoriesByGroup().values()].flat().map((name) => `"${name}"`);
  return `You read purchase receipts for an Australian sole-trader expense tracker.
Return only a JSON object, without markdown, with exactly these keys:
- "vendor": the store or merchant name
- "total": the final amount actually paid, after discounts; when there are several totals, the amount paid. A number without a currency sign
- "gst_included": true when the receipt shows GST charged or included, false when it is GST-free or shows none
- "date": the purchase date as YYYY-MM-DD when it is visible, else null
- "item": a short phrase naming what was bought
- "category": strictly one of ${categories.join(', ')}
- "ref": the receipt or invoice number when it is visible, else null
Hints for the category: purchases at a fuel station are "Fuel". At a hardware store, tools are "Tools & Equipment" and building materials "Materials & Supplies", whichever dominates. An office-supplies store is "Stationery". A telephone company is "Phone & Internet". When unsure, "Other".
When the picture is not a receipt, return {"not_receipt": true} and nothing else.`;
}

/** The expense that the answer describes; null when the picture shows no receipt. */
export function readReceipt(reply: AiReply): Partial<Expense> | null {
  // Takes everything from the first `{` to the last `}`, across lines, so a greeting or a Markdown
  // fence around the object does no harm. Without both braces there is no match, and the error
  // below follows.
  const answer = parseObject(/\{.*\}/s.exec(textOf(reply))?.[0] ?? null);
  if (!answer) throw new Error('Could not read this receipt');
  // Has to come before the total is checked: an answer of this kind has none, and would end in the
  // error about an unreadable total.
  if (answer.not_receipt === true) return null;
  const total = Number(answer.total);
  if (!total) throw new Error("Couldn't read the total — try a clearer photo");

  const { vendor, item, ref, date, category, gst_included } = answer;
  // Only the exact name counts, so `Petrol` is stored as `Other`.
  const isKnown = [...categoriesByGroup().values()].flat().includes(String(category));
  // Missing values become empty texts, which the note leaves out: with no vendor and no ref it is
  // just `Unleaded`. A numeric ref of 71 ends up as `receipt #71`. A date in another form is
  // omitted rather than set empty, and GST is 0 only on a clear false: null still gives 10.
  const [seller, bought, receipt] = [vendor, item, ref].map((text) => String(text || ''));
  return {
    amount: toCents(total).toFixed(2),
    ...(isDay(date) && { date }),
    category: isKnown ? String(category) : 'Other',
    gst: gst_included === false ? '0' : '10',
    note: dashed(seller, bought, receipt && `receipt #${receipt}`),
  };
}
