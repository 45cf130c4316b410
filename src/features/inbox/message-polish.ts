/**
 * Tidies a message that somebody has typed in a hurry, as soon as they pause. Whatever goes wrong,
 * their own words stay and nobody hears of it.
 */
import { paragraphs } from '#core/text';
import { BIZ } from '#data/business';
import { _aiProxy, QUICK_MODEL, textOf } from '#services/ai';
import { control, html, nothing, paint } from '#ui/paint';
import { _polishFactsIntact, _polishIsMeta } from './message-facts';

const _POLISH_MIN = 25;
const PAUSE_MS = 1500;

const INSTRUCTION = `This is a short e-mail that an Australian tradesperson dictated or typed in a hurry. It will be sent to their client.

Rewrite it so that it reads clearly and professionally, in Australian English.

RULES, all mandatory:
- Fix spelling, grammar, punctuation, capitalisation and sentence breaks.
- Keep it short and plain, without padding or flowery language: a tradesperson must still sound like one.
- NEVER change, add or remove a fact: dates, days, times, prices, quantities, addresses, names, job numbers or commitments. "Tuesday the 8th at 7:30am" must come out word for word.
- Invent nothing: no new promises or times, and no apologies for things that aren't mentioned.
- A brief greeting is fine when there is a name to use, but no sign-off, signature, business name or contact details: those are added automatically.
- Keep the writer's intent and level of politeness. Don't make it formal or corporate.
- Return ONLY the rewritten body: no preamble, quotes, explanation or subject line.`;

let _polishTimer: ReturnType<typeof setTimeout> | undefined;
let _polishBusy = false;
/** The message has been sent on: what is still being tidied comes too late. */
let isStopped = false;

/** By field: what its writer had typed before it was tidied. */
const _polishUndo = new Map<string, string>();
/** By field: the text that stays as it is, tidied already or put back by its writer. */
const settled = new Map<string, string>();

/** On every keystroke in a message. */
export function polishOnIdle(fieldId: string, chipId: string): void {
  clearTimeout(_polishTimer);
  paint(chipId, nothing);
  _polishTimer = setTimeout(() => void _polishRun(fieldId, chipId), PAUSE_MS);
}

export function stopPolish(): void {
  clearTimeout(_polishTimer);
  isStopped = true;
}

export async function _polishRun(fieldId: string, chipId: string): Promise<void> {
  const field = control(fieldId);
  const typed = field.value.trim();
  if (_polishBusy || typed.length < _POLISH_MIN || typed === settled.get(fieldId)) return;
  _polishBusy = true;
  isStopped = false;
  paint(chipId, html`<span class="soft">Tidying up…</span>`);
  const tidied = await _aiPolish(typed).catch(() => null);
  _polishBusy = false;
  if (!tidied || isStopped || field.value.trim() !== typed) {
    paint(chipId, nothing);
    return;
  }
  _polishUndo.set(fieldId, typed);
  settled.set(fieldId, tidied);
  field.value = tidied;
  paint(
    chipId,
    html`<span class="green">✓ Tidied up</span> ·
      <button type="button" class="link" @click=${() => polishUndo(fieldId, chipId)}>
        use my wording
      </button>`,
  );
}

function polishUndo(fieldId: string, chipId: string): void {
  const own = _polishUndo.get(fieldId);
  paint(chipId, nothing);
  if (own === undefined) return;
  control(fieldId).value = own;
  settled.set(fieldId, own);
}

/** The text as the AI would write it; null when that doesn't say the same. */
async function _aiPolish(text: string): Promise<string | null> {
  const typed = text.trim();
  if (typed.length < _POLISH_MIN) return null;
  const sender = BIZ.name && `The sender is ${BIZ.name}.`;
  const prompt = paragraphs(INSTRUCTION, sender, `MESSAGE:\n${typed}`);
  const reply = await _aiProxy({
    model: QUICK_MODEL,
    max_tokens: 700,
    messages: [{ role: 'user', content: [{ type: 'text', text: prompt }] }],
  });
  if (reply.cap_reached) return null;
  const tidied = textOf(reply)
    .trim()
    .replace(/^["'“]([^]*)["'”]$/, '$1')
    .trim();
  const isSound =
    !_polishIsMeta(tidied, typed) &&
    _polishFactsIntact(typed, tidied) &&
    tidied.length >= typed.length / 2 &&
    tidied !== typed;
  return isSound ? tidied : null;
}
