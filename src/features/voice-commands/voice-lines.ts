import { dollars } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { freshId } from '#core/records';
import type { LineItem, SavedItem } from '#core/types';
import type { VoiceLine } from '#features/voice/voice-intent';
import { _voiceProdMatch } from './voice-names';
import { _voiceQtyItem } from './voice-quantities';

/**
 * The lines of a spoken job or document. The AI says what was said; every price is worked out here,
 * and none is made up: where nobody said one and none is saved, a note asks for it.
 */

const HIGHEST_MARKUP = 500;

/** Notes on prices that nobody said go to `checks`. */
export function _voiceLines(
  lines: readonly VoiceLine[] | null | undefined,
  checks: string[],
  mode: 'job' | 'doc',
): LineItem[] {
  return (lines ?? []).flatMap((line) => {
    const said = line.desc?.trim();
    if (!said) return [];
    const { qty, desc, item } = _voiceQtyItem(said, line.qty && line.qty > 0 ? line.qty : 1);
    const price = priceOf(line, desc, item, checks);
    const common = { id: freshId('l_'), desc, qty: String(qty) };
    if (mode === 'job') return { ...common, price, unit: 'item' };
    const _vl = line.vl?.trim();
    return { ...common, price: String(price), ...(_vl && { _vl }) };
  });
}

function priceOf(
  { price, basePrice, markupPct }: VoiceLine,
  desc: string,
  item: SavedItem | null,
  checks: string[],
): number {
  const markup = Math.min(Math.max(markupPct ?? 0, 0), HIGHEST_MARKUP);
  const withMarkup = (cost: number) => toCents(cost * (1 + markup / 100));

  // The AI at times repeats the cost as the price: the cost with its markup counts.
  const cost = Math.max(basePrice ?? 0, 0) || Math.max(price ?? 0, 0);
  if (cost && markup) {
    const marked = withMarkup(cost);
    checks.push(`“${desc}” priced ${dollars(cost)} + ${markup}% = ${dollars(marked)}`);
    return marked;
  }
  if (typeof price === 'number') return Math.max(price, 0);

  const saved = toNumber((item ?? _voiceProdMatch(desc))?.price);
  if (saved <= 0) {
    checks.push(
      markup
        ? `no saved item matched “${desc}” — price to fill in`
        : `price to fill in on “${desc}”`,
    );
    return 0;
  }
  const marked = markup ? withMarkup(saved) : saved;
  const sum = markup ? `${dollars(saved)} + ${markup}% = ${dollars(marked)}` : dollars(saved);
  checks.push(`“${desc}” priced from saved items (${sum})`);
  return marked;
}
