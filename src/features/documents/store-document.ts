/** Stores documents that the app has built, without the editor. */
import { guarded } from '#core/guard';
import type { Doc } from '#core/types';
import { logChanges } from '#data/change-log';
import { lists } from '#data/lists';
import { find, putShared } from '#data/records';
import { geoStampDoc } from '#features/places/geocoding';
import { _stampQuoteInvoiced } from './quote-billing';
import { freshDoc } from './doc-start';

/** Stores a document that has just been built, and answers it as it's stored. */
export function storeBuilt(doc: Doc): Doc {
  const stored = logChanges(null, { ...doc }, []);
  // Somebody may be billing the same work on another device: that is one invoice.
  putShared('docs', stored, stored);
  _stampQuoteInvoiced(stored);
  if (stored.visitDate) guarded('place of the visit', () => geoStampDoc(stored.id));
  return find('docs', stored.id) ?? stored;
}

/** The same for one that has waited for somebody's yes. */
export function storeOffered(doc: Doc): Doc {
  // Another device may have used the number since, or put a photo's address onto the job.
  const isTaken = lists.docs.some(({ number }) => number === doc.number);
  const job = find('jobs', doc.jobId);
  return storeBuilt({
    ...doc,
    ...(isTaken && { number: freshDoc(doc.type).number }),
    ...(job && { photos: job.photos ?? [] }),
  });
}
