/** What the person changed in the document form, on the document as it is stored by now. */
import { toNumber } from '#core/numbers';
import { draftOf } from '#core/record-versions';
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
  doc.dueDate ||= dueDateFor(doc.date ?? '');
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

/** The fields that differ from what they were. */
export function changedFields<T extends object>(before: Partial<T>, now: T): Partial<T> {
  const changed = Object.entries(now).filter(
    ([field, value]) => !isSame(value, before[field as keyof T]),
  );
  return Object.fromEntries(changed) as Partial<T>;
}

function isSame(a: unknown, b: unknown): boolean {
  return a === b || JSON.stringify(a) === JSON.stringify(b);
}

interface Entry {
  id?: string;
}

/**
 * A list in the form's order. Each entry is as it is stored by now, with what the form changed of
 * it; entries that reached the document since the form opened join at the end.
 */
export function editedEntries<T extends Entry>(
  opened: readonly T[] = [],
  form: readonly T[] = [],
  stored: readonly Draft<T>[] = [],
): Draft<T>[] {
  const before = byId(opened);
  const now = byId(stored as readonly T[]);
  const kept = form.flatMap((entry) => {
    const was = before.get(entry.id);
    if (!was) return entry;
    const changes = changedFields(was, entry);
    const current = now.get(entry.id);
    // What somebody else has removed stays only when the person worked on it.
    if (!current) return Object.keys(changes).length ? entry : [];
    return { ...current, ...changes };
  });
  const shown = new Set([...opened, ...form].map(({ id }) => id));
  return [...kept, ...[...now.values()].filter(({ id }) => !shown.has(id))] as Draft<T>[];
}

function byId<T extends Entry>(entries: readonly T[]): Map<string | undefined, T> {
  return new Map(entries.filter(({ id }) => id).map((entry) => [entry.id, entry]));
}
