/**
 * An invoice that waits for somebody's yes. Its job goes on meanwhile: others may change it, bill it or
 * delete it, and a yes only holds for what was seen or heard.
 */
import { docTotal, lineTotal } from '#core/money';
import type { Doc } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { billedName } from './doc-recipient';
import { freshDoc } from './doc-start';
import { buildInvoiceFromJob } from './invoice-from-job';
import { otherInvoiceFor } from './job-billing';
import { storeBuilt } from './store-document';

/** Why a yes doesn't hold any more. */
export type Lapse =
  /** Somebody else has billed some of the same work, with this invoice. */
  | { readonly is: 'billed'; readonly invoice: Doc }
  /** The job comes to something else by now. */
  | { readonly is: 'changed' }
  /** The job has been deleted. */
  | { readonly is: 'gone' };

/**
 * Stores an offered invoice, and answers it as it's stored; or why it isn't. What somebody has dictated
 * holds whatever its job comes to.
 */
export function takeOffered(
  offered: Doc,
  isDictated = false,
): { readonly is: 'stored'; readonly invoice: Doc } | Lapse {
  const offer = offerByNow(offered, isDictated);
  if (offer.is !== 'open') return offer;
  // Another device may have used the number since.
  const isUsed = lists.docs.some(({ number }) => number === offered.number);
  const number = isUsed ? freshDoc(offered.type).number : offered.number;
  return { is: 'stored', invoice: storeBuilt({ ...offer.invoice, number }) };
}

/** The same without storing anything, for several that are taken together or not at all. */
export function offerByNow(
  offered: Doc,
  isDictated = false,
): { readonly is: 'open'; readonly invoice: Doc } | Lapse {
  const job = find('jobs', offered.jobId);
  if (offered.jobId && !job) return { is: 'gone' };
  const other = otherInvoiceFor(offered);
  if (other) return { is: 'billed', invoice: other };
  if (isDictated) {
    return { is: 'open', invoice: { ...offered, photos: job?.photos ?? offered.photos ?? [] } };
  }
  // A corrected address or a photo that has been uploaded since belongs on it, and needs no new yes.
  const current = buildInvoiceFromJob(job);
  const isSame = current && agreedOn(current) === agreedOn(offered);
  return isSame ? { is: 'open', invoice: current } : { is: 'changed' };
}

/** Who pays, for what, and how much. */
function agreedOn(invoice: Doc): string {
  const lines = invoice.items?.map((line) => [line.desc, lineTotal(line)]);
  return JSON.stringify([billedName(invoice), lines, docTotal(invoice)]);
}
