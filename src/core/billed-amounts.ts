/**
 * What invoices note of the work that they bill, and how much of each piece they have settled, before GST. An
 * invoice bills what its lines come to. What it lacks as a whole is still to bill; what has only been moved
 * between its lines, split or put in other words isn't.
 */
import { HALF_CENT, lineTotal } from './money';
import { toCents, toNumber } from './numbers';
import { isObject } from './text';
import type { BilledPiece, Doc, LineItem } from './types';

interface Work {
  readonly id: string;
  readonly lines: readonly LineItem[];
  /** What it's worth by now. */
  readonly amount: number;
}

/** Endless where an invoice bills a piece whole, whatever it comes to later. */
interface Settled {
  readonly billed: number;
  /** With what somebody has let go beside it. */
  readonly settled: number;
  /** What the piece was worth when that was noted: what is left of it was never billed. */
  readonly noted: number;
  /** Its invoices were for a part of it, whether or not it has become dearer as well. */
  readonly isPart: boolean;
}

/** Nobody is asked for less. */
const LEAST_MISSING = 1;

/** Undefined on an invoice from before they noted their work. */
export function notes({ pieces }: Doc, id: string): boolean | undefined {
  return pieces?.some((piece) => piece.id === id && !piece.answer);
}

export function billsQuote(invoice: Doc, { id, invoicedId }: Doc): boolean {
  return notes(invoice, id) ?? invoicedId === invoice.id;
}

/** Whether an invoice leaves some of its work for another one, as far as it tells by itself. */
export function billsPart(invoice: Doc): boolean {
  const { pieces = [] } = invoice;
  // A business has thousands of older ones.
  if (!pieces.some(({ ongoing }) => ongoing)) return false;
  let missing = 0;
  for (const { from, to, isByLines } of sharesOf(invoice).values()) {
    if (isByLines && to < Infinity) missing += to - from;
  }
  for (const { amount = 0, answer } of pieces) {
    if (answer === 'leave') missing -= amount;
  }
  const { written, typed } = writtenFor(invoice, []);
  for (const amount of [...written.values(), typed]) missing -= amount;
  return toCents(missing) >= LEAST_MISSING;
}

/**
 * Whether an invoice bills the rest of what another one has begun. There a line below zero takes off what was billed
 * before, and is no discount: else nobody would ask for that again.
 */
function billsRest(invoice: Doc): boolean {
  const { pieces = [] } = invoice;
  return pieces.some(({ of, ongoing }) => of && ongoing && !notes(invoice, of));
}

/** Answers for each piece. */
export function settledAmounts(
  works: readonly Work[],
  invoices: readonly Doc[],
  isOngoing = false,
): (id: string) => Settled {
  const sums = new Map<string, { billed: number; left: number; noted: number }>();
  for (const invoice of invoices) {
    for (const [id, amount] of billedOn(invoice, invoices, works, isOngoing)) {
      const sum = sums.get(id) ?? { billed: 0, left: 0, noted: 0 };
      sums.set(id, { ...sum, billed: sum.billed + amount });
    }
    for (const note of invoice.pieces ?? []) {
      const sum = sums.get(note.of ?? note.id)!;
      const { amount = Infinity, answer } = note;
      if (answer === 'charge') continue;
      if (answer) sum.left += amount;
      sum.noted = Math.max(sum.noted, settledBefore(note) + amount);
    }
  }
  return (id) => {
    const { billed = 0, left = 0, noted = 0 } = sums.get(id) ?? {};
    // Two people may bill the same, or leave it, apart from each other.
    const settled = toCents(Math.max(billed, Math.min(billed + left, noted)));
    return { billed, settled, noted, isPart: settled < noted - HALF_CENT };
  };
}

/**
 * The rest of a piece is named after what had been settled of it: whoever finds it apart names it alike. One that
 * was billed and taken off that invoice again is another one, and so is what is missing beside one that was left.
 */
export function restId(id: string, settled: number, invoices: readonly Doc[]): string {
  const taken = invoices.flatMap(({ pieces = [] }) =>
    pieces.flatMap((piece) => (piece.answer === 'charge' ? [] : piece.id)),
  );
  let name = `${id}+${settled}`;
  while (taken.includes(name)) name += '_';
  return name;
}

/** What had been settled of a piece before an invoice billed this of it. */
export function settledBefore({ id, of }: BilledPiece): number {
  return of ? toNumber(id.slice(of.length + 1)) : 0;
}

/**
 * How much an invoice bills of each piece. A job has a deck at 4,000 and a towel rail at 250:
 *
 *     its lines                                        bill
 *     INV-1   "Deposit" 1,000                          deck 1,000
 *     INV-2   "Stage 1" 2,500   "Less deposit" −1,000  deck 1,500
 *     INV-3   deck 1,600        towel rail 150         deck 1,500   towel rail 250
 *
 * A "Thank you" at −50 is a discount on INV-1 and asked about on the later ones: nobody can tell it from a deposit.
 */
function billedOn(
  invoice: Doc,
  invoices: readonly Doc[],
  works: readonly Work[],
  isOngoing: boolean,
): ReadonlyMap<string, number> {
  const { written, typed, reworded } = writtenFor(invoice, works);
  const parts = Array.from(sharesOf(invoice), ([id, { from, to, isByLines }]) => {
    const lines = written.get(id) ?? 0;
    const most = Math.max(to - from, lines);
    if (!(isOngoing || isByLines) || most === Infinity) {
      // It bills that whole, and what was typed may stand for it.
      const lacks = written.has(id) || most === Infinity ? 0 : most;
      return { id, billed: most, lacks, short: 0, left: 0 };
    }
    const work = works.find((one) => one.id === id);
    // What a crew member has added is priced on the invoice first.
    const worth = work?.amount ? work.amount - from : Infinity;
    const lacks = Math.min(worth, most) - lines;
    const short = Math.max(0, lacks);
    const end = Math.min(to, from + worth);
    const left = short && Math.max(0, leftForOthers(id, from, end, invoice, invoices));
    return { id, billed: lines + short, lacks, short, left: Math.min(left, short) };
  });
  // A line that was typed or raised makes up for a lower one, and for what has none.
  const lacking = toCents(parts.reduce((sum, { lacks }) => sum + Math.max(0, lacks), -typed));
  let missing = Math.max(0, lacking);
  const amounts = new Map(parts.map(({ id, billed }) => [id, billed]));
  const takeOff = (id: string, most: number) => {
    const amount = Math.min(most, missing);
    missing -= amount;
    amounts.set(id, toCents(amounts.get(id)! - amount));
  };
  // What a raised line makes up for is billed there, and not a second time as its own work.
  for (const { id, lacks } of parts) takeOff(id, Math.max(0, -lacks));
  if (missing < LEAST_MISSING) missing = 0;
  // What it has left for others is missing first, whatever words are on it.
  for (const { id, left } of parts) takeOff(id, left);
  for (const { id, short, left } of parts.toReversed()) takeOff(id, short - left);
  if (reworded && lacking < 0) amounts.set(reworded, toCents(amounts.get(reworded)! - lacking));
  return amounts;
}

/** How much of a piece an invoice has left by the time that somebody billed the rest of it, or left that. */
function leftForOthers(
  id: string,
  from: number,
  to: number,
  invoice: Doc,
  invoices: readonly Doc[],
): number {
  const rests = invoices.flatMap((other) =>
    (other.pieces ?? []).filter(
      ({ of, answer }) => of === id && answer !== 'charge' && (answer || other !== invoice),
    ),
  );
  const begin = Math.min(...rests.map(settledBefore).filter((settled) => settled >= from));
  // What the piece has become dearer by may have joined the invoice since.
  const added = (invoice.pieces ?? []).filter(
    (note) => note.of === id && !note.answer && settledBefore(note) >= begin,
  );
  return added.reduce((left, { amount = 0 }) => left - amount, to - begin);
}

/** What an invoice notes of a piece. */
interface Share {
  /** From which amount of it to which. */
  readonly from: number;
  readonly to: number;
  readonly isByLines: boolean;
}

function sharesOf({ pieces = [] }: Doc): ReadonlyMap<string, Share> {
  const shares = new Map<string, Share>();
  for (const note of pieces) {
    const { id, of = id, amount = Infinity, ongoing = false, answer } = note;
    const begin = settledBefore(note);
    const share = shares.get(of) ?? { from: begin, to: begin, isByLines: true };
    shares.set(of, {
      from: Math.min(share.from, begin),
      to: answer ? share.to : Math.max(share.to, begin + amount),
      isByLines: share.isByLines && (ongoing || answer !== undefined),
    });
  }
  return shares;
}

/**
 * What an invoice's lines come to for each piece, what was typed beside them, and the largest piece that has none:
 * it may have been billed in other words.
 */
function writtenFor(
  invoice: Doc,
  works: readonly Work[],
): {
  readonly written: ReadonlyMap<string, number>;
  readonly typed: number;
  readonly reworded: string | undefined;
} {
  const { pieces = [] } = invoice;
  const own = new Map(
    works.flatMap(({ id, lines }) => lines.map((line) => [line.id, { id, line }] as const)),
  );
  const noted = new Map<string | undefined, string>(pieces.map(({ id, of = id }) => [id, of]));
  const isLater = billsRest(invoice);
  const found = new Set<string | undefined>();
  const written = new Map<string, number>();
  let typed = 0;
  for (const line of linesOf(invoice)) {
    const work = own.get(line.id);
    const id = noted.has(line.id) ? line.id : work?.id;
    const of = noted.get(id);
    // A discount is no work that was left out, unless the work itself had it.
    const least = isLater ? -Infinity : Math.min(0, lineTotal(work?.line ?? null));
    const amount = Math.max(least, lineTotal(line));
    found.add(id);
    if (of) written.set(of, (written.get(of) ?? 0) + amount);
    else typed += amount;
  }
  // Beyond what was typed beside it, what is taken off comes off the work's own lines.
  for (const [id, amount] of isLater ? written : []) {
    const takenOff = Math.max(0, Math.min(amount, -typed));
    written.set(id, amount - takenOff);
    typed += takenOff;
  }
  const [largest] = pieces
    .filter(({ id, amount, answer }) => amount !== undefined && !answer && !found.has(id))
    .toSorted((one, other) => other.amount! - one.amount!);
  return { written, typed, reworded: largest && (largest.of ?? largest.id) };
}

/** How much less invoices come to by discounts that were typed on them. */
export function typedDiscounts(invoices: readonly Doc[]): number {
  const lines = invoices
    .filter((invoice) => !billsRest(invoice))
    .flatMap((invoice) => linesOf(invoice).filter(({ id = '' }) => notes(invoice, id) === false));
  return lines.reduce((sum, line) => sum - Math.min(0, lineTotal(line)), 0);
}

/** What a customer reads for the rest of some work: what was left out or came on top, by its name. */
export function restLine(
  id: string,
  lines: readonly LineItem[],
  invoices: readonly Doc[],
  amount: number,
  word: string,
): { readonly line: LineItem; readonly isLeftOut: boolean } {
  const ids = new Set(lines.map((line) => line.id));
  const billed = new Map<string | undefined, number>();
  for (const line of invoices.flatMap(linesOf)) {
    // A line that came on top before has only its name there.
    const key = ids.has(line.id) ? line.id : line.desc;
    billed.set(key, Math.max(billed.get(key) ?? 0, lineTotal(line)));
  }
  const billedOf = (line: LineItem) => billed.get(line.id) ?? billed.get(line.desc);
  const missing = lines.filter((line) => billedOf(line) === undefined);
  const sum = missing.reduce((total, line) => total + lineTotal(line), 0);
  const isLeftOut = Math.abs(sum - amount) < HALF_CENT;
  if (isLeftOut && missing.length === 1) return { line: { ...missing[0]!, id }, isLeftOut };
  const dearer = lines.filter((line) => lineTotal(line) > (billedOf(line) ?? 0));
  // Somebody may have billed it in words of their own.
  const isReworded = !isLeftOut && missing.length === lines.length;
  const names = (dearer.length ? dearer : lines).map((line) =>
    isReworded || billedOf(line) !== undefined ? `${line.desc} (${word})` : line.desc,
  );
  const desc = names.join(', ');
  return { line: { id, desc, qty: '1', price: toCents(amount), unit: 'item' }, isLeftOut };
}

/** One record that arrived with something else there must not empty a whole list. */
function linesOf({ items }: Doc): readonly LineItem[] {
  return Array.isArray(items) ? items.filter((line: LineItem) => isObject(line)) : [];
}
