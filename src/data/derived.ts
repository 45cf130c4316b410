import { type ListName, lists } from './lists';

/**
 * A function that finds something in the record lists. It looks again only when one of them has
 * changed since, or when it's asked something else: a repaint asks for the same things many times,
 * and a business has tens of thousands of records.
 */
export function derived<Asked extends readonly unknown[], Found>(
  reads: readonly ListName[],
  find: (...asked: Asked) => Found,
): (...asked: Asked) => Found {
  let last: { from: readonly unknown[]; found: Found } | undefined;
  return (...asked) => {
    const from = [...reads.map((name) => lists[name]), ...asked];
    if (!last || from.some((value, at) => value !== last!.from[at])) {
      last = { from, found: find(...asked) };
    }
    return last.found;
  };
}
