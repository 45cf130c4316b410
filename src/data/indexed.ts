import { type ListName, listOf, type RecordOf } from './lists';
import type { KeysOf, Order } from './record-index';

/**
 * Finds records of a list by what a function says of each: the one way to ask for the documents of a job
 * or the trips of a day, since a business has tens of thousands of records and every repaint asks. It
 * follows the records that change. The function must say the same of a record whenever it's asked:
 * what depends on today, a setting or another record is for the caller to look at. What is found under a
 * key stands in the order in which it was made, or in one that is asked for.
 */
export function indexed<Name extends ListName>(
  name: Name,
  keysOf: (record: RecordOf<Name>) => string | readonly string[] | undefined,
  order?: (one: RecordOf<Name>, other: RecordOf<Name>) => number,
): () => ReadonlyMap<string, readonly RecordOf<Name>[]> {
  // The demo and the business have lists of their own.
  return () =>
    listOf(name).by(keysOf as KeysOf, order as Order) as ReadonlyMap<
      string,
      readonly RecordOf<Name>[]
    >;
}
