/** Stores documents that the app has built, without the editor. */
import { guarded } from '#core/guard';
import { changedAt, withEntryIds } from '#core/record-versions';
import type { Doc } from '#core/types';
import { logChanges } from '#data/change-log';
import { find, putShared } from '#data/records';
import { geoStampDoc } from '#features/places/geocoding';
import { _stampQuoteInvoiced } from './quote-billing';

/** Stores a document that has just been built, and answers it as it's stored. */
export function storeBuilt(doc: Doc): Doc {
  const stored = logChanges(null, { ...withEntryIds(doc) }, []);
  // Somebody may be billing the same work on another device: that is one invoice.
  putShared('docs', stored, stored, agesOf(stored));
  _stampQuoteInvoiced(stored);
  if (stored.visitDate) guarded('place of the visit', () => geoStampDoc(stored.id));
  return find('docs', stored.id) ?? stored;
}

/**
 * Of two invoices that were built apart the newer price of the work stands, with what is noted of it. Ages count
 * in seconds: so they're below all that somebody has changed on the invoice itself, or sent.
 */
function agesOf({ jobId, items = [], pieces = [] }: Doc): Record<string, number> {
  const job = find('jobs', jobId);
  const quotes = pieces.flatMap(({ id }) => find('docs', id) ?? []);
  const ageOf = (id = '') => {
    const changes = [
      job ? changedAt(job, id === job.id ? 'price' : `lineItems/${id}`) : 0,
      ...quotes.map((quote) => changedAt(quote, id === quote.id ? 'items' : `items/${id}`)),
    ];
    return Math.max(1, Math.round(Math.max(...changes) / 1000));
  };
  const listAges = (list: string, entries: readonly { readonly id?: string }[]) => {
    const ages = entries.map(({ id }) => [`${list}/${id}`, ageOf(id)] as const);
    // Without one for their order the customer would read the newest line last.
    return [...ages, [list, Math.max(1, ...ages.map(([, age]) => age))] as const];
  };
  return Object.fromEntries([...listAges('items', items), ...listAges('pieces', pieces)]);
}
