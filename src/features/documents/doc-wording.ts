/** Wording by the AI: the scope of work from the lines, and one line at a time. Never with prices. */
import { messageOf } from '#core/guard';
import { toNumber } from '#core/numbers';
import { paragraphs } from '#core/text';
import type { LineItem } from '#core/types';
import { _aiProxy, ABLE_MODEL, textOf } from '#services/ai';
import { ICO } from '#ui/icons';
import { toast } from '#ui/message-bar';
import { control, element, html, paint } from '#ui/paint';
import { draft, isStillOpen } from './doc-draft';
import { renderLI } from './doc-lines';

/** The lines whose new wording is on its way. */
const rewording = new WeakSet<LineItem>();

/**
 * Lines are told apart by object, not by position or text, so the answer holds when lines move or
 * two read alike.
 */
export function isRewording(line: LineItem): boolean {
  return rewording.has(line);
}

/** A form that has just opened hasn't asked for a scope yet. */
export function resetScopeButton(): void {
  // This also makes the scope field writable again, as busy is left out. It matters after a form
  // was left during a request, because generateScope then returns without painting the button.
  paintScopeButton('Generate scope from items');
}

/**
 * The button and the lock on the scope field change together here. Whoever paints it busy has to
 * paint it once more without, or the field stays read-only.
 */
function paintScopeButton(label: string, busy = false): void {
  paint('d-scope-btn', html`${busy ? '' : ICO.star}${label}`);
  element('d-scope-btn').classList.toggle('busy', busy);
  // What is typed while the answer is on its way would be lost.
  control('d-scope').readOnly = busy;
}

/**
 * Asks for a scope from the lines that have a description and puts the answer in the place of what
 * the scope field held. Lines without one are left out, and with none at all no request is made.
 */
export async function generateScope(): Promise<void> {
  const lines = draft.lineItems.filter((line) => line.desc.trim());
  if (!lines.length) {
    toast('Add some line items first');
    return;
  }
  if (isOffline()) return;
  // Kept from before the wait, to tell afterwards whether the same form is still open.
  const { opening } = draft;
  paintScopeButton('Generating...', true);
  const answer = await askAi(scopePrompt(lines), 700);
  // Another document may stand in the form by now.
  if (!isStillOpen(opening)) return;
  // Painted before the kind of answer is looked at, so that the field can be typed in again after
  // a failure or a reached limit too.
  paintScopeButton('Regenerate scope');
  // The key is tested rather than its value, since the message may be an empty string; the toast
  // then falls back to its own words.
  if ('capReached' in answer) {
    toast(answer.capReached || 'Monthly AI limit reached — you can type the scope manually');
  } else if ('failure' in answer) {
    toast(`Could not generate scope${answer.failure}. You can type it manually.`);
  } else {
    // The draft is set as well as the field, because a value set by code fires no input event.
    draft._docScope = answer.text;
    control('d-scope').value = answer.text;
    toast('Scope drafted — please review and edit');
  }
}

/**
 * The index only serves to find the line at the start. From there on the line object itself is
 * used, as lines may be added or removed during the wait. A line that is already waiting is not
 * asked for twice.
 */
export async function genLineReword(lineIndex: number): Promise<void> {
  const line = draft.lineItems[lineIndex];
  if (!line || rewording.has(line)) return;
  if (!line.desc.trim()) {
    toast('Type the work in this line first');
    return;
  }
  if (isOffline()) return;
  const { opening } = draft;
  rewording.add(line);
  renderLI();
  const answer = await askAi(rewordPrompt(line), 400);
  // Unmarked before the check below, or a line whose form was left would count as being reworded
  // for as long as it exists.
  rewording.delete(line);
  // A line that was deleted during the wait gets neither the new wording nor a toast.
  if (!isStillOpen(opening) || !draft.lineItems.includes(line)) return;
  if ('text' in answer) line.desc = answer.text;
  renderLI();
  if ('capReached' in answer) {
    toast(answer.capReached || 'Monthly AI limit reached — you can edit this line manually');
  } else if ('failure' in answer) {
    toast(`Could not reword${answer.failure}. You can edit it manually.`);
  } else {
    toast('Reworded — please review and edit');
  }
}

/**
 * Besides answering, this tells the user, so callers just return.
 */
function isOffline(): boolean {
  if (!navigator.onLine) toast('Please try again when online');
  return !navigator.onLine;
}

/**
 * Exactly one key is present and says how the request ended. The strings under capReached and
 * failure may be empty.
 */
type Answer = { text: string } | { capReached: string } | { failure: string };

/**
 * Turns a request that fails into an answer instead of a rejection, so the callers can clear their
 * busy state without a try of their own.
 */
async function askAi(prompt: string, maxTokens: number): Promise<Answer> {
  try {
    const reply = await _aiProxy({
      model: ABLE_MODEL,
      max_tokens: maxTokens,
      messages: [{ role: 'user', content: [{ type: 'text', text: prompt }] }],
    });
    if (reply.cap_reached) return { capReached: reply.message ?? '' };
    const text = textOf(reply).trim();
    // Thrown to the catch below, so an empty reply reads like other failures: "Could not reword:
    // Empty response."
    if (!text) throw new Error('Empty response');
    return { text };
  } catch (failure) {
    // The callers put their own full stop after the reason, so one at its end is dropped. Without
    // a reason the failure is an empty string and the sentence still closes properly.
    const reason = messageOf(failure, '').replace(/\.$/, '');
    return { failure: reason && `: ${reason}` };
  }
}

function jobContext(): string {
  const description = control('d-desc').value.trim();
  return description && `Job: ${description}`;
}

/**
 * A quantity of 3 gives "- 3x Tile"; 0 and 1 give "- Tile", since neither tells the client
 * anything. The price is not read here, which keeps the price field out of the prompt.
 */
function scopeItem({ qty, desc }: LineItem): string {
  const quantity = toNumber(qty);
  return `- ${quantity === 0 || quantity === 1 ? '' : `${quantity}x `}${desc.trim()}`;
}

function scopePrompt(lines: readonly LineItem[]): string {
  return paragraphs(
    'Write a professional scope of work for the client quote of an Australian sole trader.',
    'Style: plain, factual and clear. No sales language or flowery words. Australian English.',
    jobContext(),
    [
      'Items (quantities are shown, prices are not; never mention or invent a price or dollar amount):',
      ...lines.map(scopeItem),
    ].join('\n'),
    [
      'Write exactly three sections under these plain headings:',
      'Scope: one to three short sentences that describe the work, combining the items.',
      'Inclusions: a short list with hyphens of what is included, drawn from the items.',
      'Exclusions: a short list of reasonable things that are not included for this kind of work.',
    ].join('\n'),
    'End with this sentence on a line of its own: "Any work required outside the above scope will be discussed with you and a new price agreed before proceeding."',
    'Return only the scope text, with no preamble and no markdown characters such as # or *.',
  );
}

/**
 * Only the description is passed on, without the quantity or price fields of the line.
 */
function rewordPrompt({ desc }: LineItem): string {
  return paragraphs(
    'Reword one line item of an Australian sole trader’s quote so that it reads professionally for the client.',
    'Style: plain, factual Australian English. No sales language or flowery words, no prices or dollar amounts, no markdown characters such as # or *.',
    jobContext(),
    `What the tradesperson typed:\n${desc.trim()}`,
    'Write one flowing description of one or two sentences. Keep every detail and measurement given. No headings, no scope-of-works or inclusions list, no invented work.',
    'Return only the reworded description.',
  );
}
