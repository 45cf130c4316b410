import { hasGst } from './money';
import { toNumber } from './numbers';
import type { Doc, LineItem } from './types';

/** How the lines of quotes and invoices are written, wherever somebody reads them. */

/** What work is priced by. */
export const UNITS: Record<string, string> = { item: 'Item', hr: 'Hour', day: 'Day', m2: 'm²' };

/** The tax code beside each line: all of a document's lines have the same. */
export function taxCode(doc: Pick<Doc, 'gst'>): 'GST' | 'FRE' {
  return hasGst(doc) ? 'GST' : 'FRE';
}

/** What stands beside the GST: on top of the lines, or within a bundle's one price. */
export function gstLabel({ bundle }: Pick<Doc, 'bundle'>): string {
  return bundle ? 'Includes GST (10%)' : 'GST (10%)';
}

/** What a bundle's customer reads: the scope in somebody's own words, else its lines. */
export function scopeOf({ scope, items = [] }: Partial<Doc>): string[] {
  const text = String(scope ?? '').trim();
  return text ? [text] : items.map(scopeLine);
}

/** A line of a bundle, which shows no prices: '3× Downlight'. */
export function scopeLine(item: LineItem): string {
  const quantity = toNumber(item.qty);
  return `${quantity === 0 || quantity === 1 ? '' : `${quantity}× `}${item.desc ?? ''}`;
}

/** The first line from a crew phone that nobody has priced yet, or -1: it must not be sent. */
export function unpricedCrewLineIdx(lines: readonly LineItem[]): number {
  return lines.findIndex((line) => line._crew && toNumber(line.price) <= 0);
}
