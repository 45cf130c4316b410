import { addDays, todayStr } from '#core/days';
import { dueDay } from '#core/document-figures';
import { freshId } from '#core/records';
import { counted } from '#core/text';
import type { Doc, DocType, Job } from '#core/types';
import { orderLineOf } from '#core/work-order';
import { BIZ, businessDefaults } from '#data/business';
import { _who } from '#data/session';
import { counter } from './doc-numbers';

/**
 * What every new document starts with: an id and a number of its own, and its days. Documents that
 * are built before any of them joins the list take places 0, 1, 2 …
 */
export function freshDoc(type: DocType, place = 0, date = todayStr()): Doc {
  const prefix = type === 'invoice' ? 'INV' : 'QT';
  const number = String(Number(counter(prefix)) + place).padStart(3, '0');
  return _stampCreated({
    id: freshId('d_'),
    number: `${prefix}-${number}`,
    type,
    status: 'draft',
    date,
    dueDate: dueDateFor(date),
  });
}

function _stampCreated(doc: Doc): Doc {
  return { ...doc, createdAt: new Date().toISOString(), createdBy: _who() };
}

export function dueDateFor(date: string): string {
  return addDays(date, paymentDays());
}

/**
 * When an invoice is due that goes out today: its customer has all the time to pay, however long it was a
 * draft. Once it has gone out, the day that they know stands.
 */
export function dueWhenSent(doc: Doc): string | undefined {
  const { type, status = 'draft', dueDate } = doc;
  if (type !== 'invoice' || status !== 'draft') return dueDate;
  const [due, soonest] = [dueDay(doc), dueDateFor(todayStr())];
  return due > soonest ? due : soonest;
}

/** How long customers have to pay; a business that has set no sensible time gives a week. */
export function paymentDays(): number {
  return BIZ.defaultPaymentDays > 0 ? BIZ.defaultPaymentDays : 7;
}

/**
 * The notes of a new document. A job's own are for whoever works on it: of those the customer gets the
 * number of their order alone.
 */
export function notesFor(job: Job | undefined, notes = usualNotes()): string {
  const order = job && orderLineOf(job);
  return !order || notes.split('\n').includes(order) ? notes : `${order}\n${notes}`;
}

/** The notes that new documents begin with. Until somebody edits them they name the payment terms. */
export function usualNotes(): string {
  const { defaultNotes } = businessDefaults();
  if (BIZ.defaultNotes && BIZ.defaultNotes !== defaultNotes) return BIZ.defaultNotes;
  const days = paymentDays();
  return defaultNotes.replace('7 days', counted(days, 'day'));
}
