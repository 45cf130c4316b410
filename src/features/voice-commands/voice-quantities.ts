import type { SavedItem } from '#core/types';
import { _voiceProdMatch } from './voice-names';

/** Counts that speech recognition has left in an item's name: "ten bags of concrete", "bags x10". */

const BELOW_TWENTY =
  'zero one two three four five six seven eight nine ten eleven twelve thirteen fourteen fifteen sixteen seventeen eighteen nineteen'.split(
    ' ',
  );
const TENS = ['twenty', 'thirty', 'forty', 'fifty', 'sixty', 'seventy', 'eighty', 'ninety'];

const _VOICE_NUMWORD: ReadonlyMap<string, number> = new Map([
  ...BELOW_TWENTY.map((word, value) => [word, value] as const),
  ...TENS.map((word, at) => [word, at * 10 + 20] as const),
  ['fourty', 40],
]);

/**
 * What makes the number before it a measure or a kind, not a count: "20 mm pipe", "two pack epoxy",
 * "3 bedroom house". "20 litres of paint" are counted.
 */
const MEASURE =
  /^(?:(?:square |cubic )?(?:mm|mils?|millimet(?:re|er)s?|cm|centimet(?:re|er)|m|met(?:re|er)|inch|inches|foot|feet|ft)|amps?|volts?|v|watts?|w|kw|kilowatts?|lit(?:re|er)|l|ml|kg|kilo|kilogram|g|gram|tonne|ton|degrees?|gauge|grit|pack|ply|gang|phase|pole|way|core|burner|storey|story|bedroom|minute|hour|day|week|month|year)\b(?! of\b)/i;
/** "Bags of cement", "double GPOs". A "900 cooktop" and a "4 star WELS mixer" are one each. */
const COUNTED = /^\d|\b[Oo]f\b|\b(?!wels\b)\w+\w[^suSU]s\b/;
const ENDS_IN_MEASURE = /\d\s*(?:mm|mil|cm|m)?$/i;

interface SpokenQuantity {
  /** Null when the text holds no count. */
  readonly qty: number | null;
  readonly desc: string;
  /** The number as it was written. */
  readonly said: string;
  /** It can't belong to the item's name: "x10". */
  readonly isMultiplier: boolean;
}

/** The quantity, the name without it, and the saved item that was found on the way. */
export function _voiceQtyItem(
  desc: string,
  aiQty: number,
): { qty: number; desc: string; item: SavedItem | null } {
  const found = _voiceExtractQty(desc);
  if (!found.qty) return { qty: aiQty, desc, item: null };
  const item = _voiceProdMatch(found.desc);
  if (!found.isMultiplier) {
    // "Two pack epoxy" keeps its two when that's how it is saved, and so does what isn't saved.
    const name = item?.desc?.toLowerCase();
    const isInName = _voiceNumEquivs(found.said).some((form) => name?.includes(form));
    if (!item || isInName) return { qty: aiQty, desc, item: null };
  }
  return { qty: aiQty > 1 ? aiQty : found.qty, desc: found.desc, item };
}

export function _voiceExtractQty(text: string): SpokenQuantity {
  const desc = text.trim();
  const none = { qty: null, desc, said: '', isMultiplier: false };

  const [, before, times] = /^(.+?)(?:\s+x|\s*×)\s*(\d{1,4})$/i.exec(desc) ?? [];
  if (before && Number(times) > 0 && !ENDS_IN_MEASURE.test(before)) {
    return { qty: Number(times), desc: before.trim(), said: times!, isMultiplier: true };
  }
  const [, timesFirst, after] = /^(\d{1,4})\s*[x×]\s+(\D.*)$/i.exec(desc) ?? [];
  if (after && Number(timesFirst) > 0) {
    return { qty: Number(timesFirst), desc: after, said: timesFirst!, isMultiplier: true };
  }

  const tokens = desc.split(/\s+/);
  const number = /^\d{1,4}$/.test(tokens[0]!)
    ? { value: Number(tokens[0]), used: 1 }
    : _voiceWordsToNum(tokens);
  const rest = tokens.slice(number?.used).join(' ');
  if (!number?.value || !rest || isMeasured(rest)) return none;
  if (number.value > 1 && !COUNTED.test(rest)) return none;
  const said = tokens.slice(0, number.used).join(' ');
  return { qty: number.value, desc: rest, said, isMultiplier: false };
}

/** Whether the words after a number make it a size: also "by 45 pine" and "x forty-five". */
function isMeasured(rest: string): boolean {
  const [, other] = /^(?:by|x|×)\s*(\S+)/i.exec(rest) ?? [];
  if (MEASURE.test(rest) || /^and a /i.test(rest)) return true;
  return !!other && (/^\d/.test(other) || valueOf(other) !== null);
}

/** The number that a list of words begins with, and how many of them it takes. */
export function _voiceWordsToNum(
  tokens: readonly string[],
): { value: number; used: number } | null {
  let total = 0;
  let group = 0;
  let used = 0;
  for (const [at, token] of tokens.entries()) {
    const word = lettersOf(token);
    const next = lettersOf(tokens[at + 1] ?? '');
    const value = valueOf(token);
    if (/^an?$/.test(word) && /^(?:hundred|dozen)$/.test(next)) group ||= 1;
    else if (word === 'hundred') group = (group || 1) * 100;
    else if (word === 'dozen') {
      total += (group || 1) * 12;
      group = 0;
    } else if (value !== null) group += value;
    // "Three hundred and twenty", but not "two and a half".
    else if (word !== 'and' || !used || valueOf(next) === null) break;
    used = at + 1;
  }
  return total + group > 0 ? { value: total + group, used } : null;
}

/** The value of a number word: "twenty-five" is written as one and said as two. */
function valueOf(token: string): number | null {
  const values = token.split('-').map((part) => _VOICE_NUMWORD.get(lettersOf(part)));
  return values.reduce<number | null>(
    (sum, value) => (sum === null || value === undefined ? null : sum + value),
    0,
  );
}

function lettersOf(token: string): string {
  return token.toLowerCase().replace(/[^a-z]/g, '');
}

/** How else a number may be written: "ten" is "10". */
export function _voiceNumEquivs(numberText: string): string[] {
  const text = numberText.toLowerCase().trim();
  const value = /^\d+$/.test(text) ? Number(text) : _voiceWordsToNum(text.split(/\s+/))?.value;
  if (!value) return text ? [text] : [];
  const word = [..._VOICE_NUMWORD].find(([, other]) => other === value)?.[0];
  return [...new Set([text, String(value), word ?? (value === 100 ? 'hundred' : text)])];
}
