/** Stores documents that the app has built, without the editor. */
import { guarded } from '#core/guard';
import type { Doc } from '#core/types';
import { logChanges } from '#data/change-log';
import { find, putShared } from '#data/records';
import { geoStampDoc } from '#features/places/geocoding';
import { _stampQuoteInvoiced } from './quote-billing';

/** Stores a document that has just been built, and answers it as it's stored. */
export function storeBuilt(doc: Doc): Doc {
  const stored = logChanges(null, { ...doc }, []);
  // Somebody may be billing the same work on another device: that is one invoice.
  putShared('docs', stored, stored);
  _stampQuoteInvoiced(stored);
  if (stored.visitDate) guarded('place of the visit', () => geoStampDoc(stored.id));
  return find('docs', stored.id) ?? stored;
}
