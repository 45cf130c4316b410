/** What the person changed in the document form, on the document as it is stored by now. */
import { toNumber } from '#core/numbers';
import { draftOf } from '#core/record-versions';
import { changedFields, editedEntries } from '#core/records';
import type { Doc, Draft } from '#core/types';
import { dueDateFor } from './doc-start';

/** `opened` is the document as the form showed it first, `stored` as it is by now. */
export function editedDoc(opened: Doc, stored: Doc, fields: Partial<Doc>): Draft<Doc> {
  const { items, photos, ...others } = fields;
  const doc = draftOf(stored);
  doc.items = editedEntries(opened.items, items, doc.items);
  doc.photos = editedEntries(opened.photos, photos, doc.photos);
  Object.assign(doc, changedFields(opened, others));
  doc.date ||= stored.date;
  // Once an invoice has gone out, its customer knows the day.
  const isUnsent = doc.type === 'invoice' && (stored.status ?? 'draft') === 'draft';
  const isMoved = isUnsent && doc.date !== stored.date;
  if (isMoved || !doc.dueDate) doc.dueDate = dueDateFor(doc.date ?? '');
  if (doc.type === 'quote') {
    // The statuses of an invoice say nothing about a quote, and the other way round.
    if (opened.type === 'invoice') doc.status = 'draft';
    return doc;
  }
  if (doc.status === 'approved') doc.status = 'draft';
  const isPaidMeanwhile = stored.status === 'paid' && opened.status !== 'paid';
  if (isPaidMeanwhile) doc.status = 'paid';
  if (isPaidMeanwhile || toNumber(stored.amountPaid) !== toNumber(opened.amountPaid)) {
    // A payment that came in while the form was open stands.
    doc.amountPaid = stored.amountPaid;
  }
  return doc;
}
