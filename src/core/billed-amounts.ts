/**
 * What invoices note of the work that they bill, and how much of each piece they have settled, before GST: a
 * price may rise after its invoice, or have been corrected there first.
 */
import { lineTotal } from './money';
import { toCents } from './numbers';
import { isObject } from './text';
import type { Doc, LineItem } from './types';

interface Work {
  readonly id: string;
  readonly lines: readonly LineItem[];
}

/** What the invoices say of one note: two people may bill it, or leave it, apart from each other. */
interface Share {
  readonly of: string;
  billed?: number;
  left?: number;
  isBitByBit?: boolean;
}

/** Undefined on an invoice from before they noted their work. */
export function notes({ pieces }: Doc, id: string): boolean | undefined {
  return pieces?.some((piece) => piece.id === id && !piece.answer);
}

export function billsQuote(invoice: Doc, { id, invoicedId }: Doc): boolean {
  return notes(invoice, id) ?? invoicedId === invoice.id;
}

/** Answers for each piece; endless where an invoice bills whatever it comes to. */
export function settledAmounts(
  works: readonly Work[],
  invoices: readonly Doc[],
  isOngoing: boolean | undefined,
): (id: string) => {
  readonly billed: number;
  readonly settled: number;
  readonly isBitByBit: boolean;
} {
  const owners = new Map(works.flatMap(({ id, lines }) => lines.map((line) => [line.id, id])));
  const shares = new Map<string, Share>();
  for (const invoice of invoices) {
    const written = writtenFor(invoice, owners);
    for (const note of invoice.pieces ?? []) {
      const { id, of = id, amount = Infinity, ongoing, answer } = note;
      const share = shares.get(id) ?? { of };
      shares.set(id, share);
      if (answer === 'leave') share.left = Math.max(share.left ?? 0, amount);
      // Somebody else may have put it on the invoice all the same.
      if (answer && !written.has(id)) continue;
      const onLines = written.get(id) ?? 0;
      // Ongoing work is billed bit by bit; else a lower line is a better price.
      const isBitByBit = Boolean(isOngoing || ongoing) && amount < Infinity;
      share.isBitByBit ||= isBitByBit;
      const isPart = answer || isBitByBit;
      share.billed = (share.billed ?? 0) + (isPart ? onLines : Math.max(amount, onLines));
    }
  }
  return (id) => {
    const its = [...shares.values()].filter(({ of }) => of === id);
    const sum = (amounts: readonly number[]) =>
      toCents(amounts.reduce((total, one) => total + one, 0));
    return {
      billed: sum(its.map(({ billed = 0 }) => billed)),
      // A discount comes to less than nothing.
      settled: sum(its.map(({ left, billed = left ?? 0 }) => Math.max(billed, left ?? billed))),
      isBitByBit: its.some((share) => share.isBitByBit),
    };
  };
}

/** What an invoice's lines come to for each note: its own ones, or what was typed in their place. */
function writtenFor(
  invoice: Doc,
  owners: ReadonlyMap<string | undefined, string>,
): ReadonlyMap<string, number> {
  const { pieces = [] } = invoice;
  const noted = new Set(pieces.map(({ id }) => id));
  const sums = new Map<string, number>();
  let typed = 0;
  for (const line of linesOf(invoice)) {
    const id = [line.id, owners.get(line.id)].find((owner) => owner && noted.has(owner));
    if (id) sums.set(id, (sums.get(id) ?? 0) + lineTotal(line));
    else typed += lineTotal(line);
  }
  const replaced = pieces.filter(({ id, answer }) => !answer && !sums.has(id));
  for (const { id, amount = 0 } of replaced) {
    const isLast = id === replaced.at(-1)!.id;
    const taken = Math.max(0, isLast ? typed : Math.min(amount, typed));
    sums.set(id, taken);
    typed -= taken;
  }
  return sums;
}

/** What a customer reads for the rest of some work: what came on top, by its name. */
export function restLine(
  id: string,
  lines: readonly LineItem[],
  invoices: readonly Doc[],
  amount: number,
  word: string,
): LineItem {
  const ids = new Set(lines.map((line) => line.id));
  const billed = new Map<string | undefined, number>();
  for (const line of invoices.flatMap(linesOf)) {
    // A line that came on top before has only its name there.
    const key = ids.has(line.id) ? line.id : line.desc;
    billed.set(key, Math.max(billed.get(key) ?? 0, lineTotal(line)));
  }
  const billedOf = (line: LineItem) => billed.get(line.id) ?? billed.get(line.desc);
  const dearer = lines.filter((line) => lineTotal(line) > (billedOf(line) ?? 0));
  // Somebody may have billed it in words of their own.
  const isReworded = lines.every((line) => billedOf(line) === undefined);
  const names = (dearer.length ? dearer : lines).map((line) =>
    isReworded || billedOf(line) !== undefined ? `${line.desc} (${word})` : line.desc,
  );
  return { id, desc: names.join(', '), qty: '1', price: toCents(amount), unit: 'item' };
}

/** One record that arrived with something else there must not empty a whole list. */
function linesOf({ items }: Doc): readonly LineItem[] {
  return Array.isArray(items) ? items.filter((line: LineItem) => isObject(line)) : [];
}
