import { unpricedCrewLineIdx } from '#core/document-lines';
import { shownTotal } from '#core/money';
import type { Doc, Job } from '#core/types';
import { find } from '#data/records';
import { recipientOf } from '#features/documents/doc-recipient';
import { railJobForDoc } from '#features/rail/manager-reports';

/** Why a document can't go to its customer: no address, a crew line without a price, no price at all. */
export type Refusal = 'email' | 'crew' | 'zero';

export function refusalOf(doc: Doc): Refusal | null {
  // A property manager gets it over their link.
  if (!recipientOf(doc) && !railJobForDoc(doc)) return 'email';
  if (_voiceDocHasUnpricedCrew(doc)) return 'crew';
  return shownTotal(doc) === 0 ? 'zero' : null;
}

export function _voiceDocHasUnpricedCrew(doc: Doc): boolean {
  return unpricedCrewLineIdx(doc.items ?? []) >= 0;
}

/** Photos of its job go with a document, too. */
export function _voiceDocHasPhotos(doc: Doc): boolean {
  return Boolean(doc.photos?.length || find('jobs', doc.jobId)?.photos?.length);
}

export function isDoc(record: Job | Doc): record is Doc {
  return 'number' in record;
}
