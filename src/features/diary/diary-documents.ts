/** What a quote or an invoice adds to a diary. */
import { docTotal, dollars } from '#core/money';
import { dotted, spaced } from '#core/text';
import type { Doc, Photo, SentLogEntry } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { _byBit, _byTxt } from '#features/team/attribution';
import { _logRowsFor } from './diary-changes';
import { _diaryDayTs, _diaryTs, type DiaryEntry, endOfDay, inOrder } from './diary-entry';

/** The diary of one document that belongs to no job. */
export function buildDocDiary(docId: string): DiaryEntry[] {
  const doc = find('docs', docId);
  if (!doc) return [];
  const emails = lists.sentLog.filter((email) => email.docId === docId);
  // The parts are gathered without regard to time, and `inOrder` sorts them at the end. An email
  // that was logged without a type takes the document's.
  return inOrder([
    ...lifeOf(doc),
    ..._logRowsFor(doc),
    ...emails.map((email) => emailEntry(email, email.docType || doc.type)),
    ...(doc.photos ?? []).map((photo) => photoEntry(photo, docPhotos(doc), doc.date)),
  ]);
}

/** From its making to the last payment. */
export function lifeOf(doc: Doc): DiaryEntry[] {
  const { type, number, createdAt, sentAt, approvedAt, approvedBy } = doc;
  const isInvoice = type === 'invoice';
  const name = spaced(isInvoice ? 'Invoice' : 'Quote', number);
  // This entry is there for every document. Without `createdAt` it stands at midnight of the
  // document's date, and `dateOnly` keeps that midnight from being shown as a time.
  const entries: DiaryEntry[] = [
    {
      ...(createdAt ? { ts: _diaryTs(createdAt) } : { ts: _diaryDayTs(doc.date), dateOnly: true }),
      kind: isInvoice ? 'invoice' : 'quote',
      hue: isInvoice ? 'blue' : 'gold',
      title: `${name} created`,
      detail: `${dollars(docTotal(doc))}${_byBit(doc.createdBy)}`,
    },
  ];
  // Comes from the document's own stamp, not from the email log, so one sending can show as two
  // rows.
  if (sentAt) {
    entries.push({
      ts: _diaryTs(sentAt),
      kind: 'sent',
      hue: 'blue',
      title: `${name} sent`,
      detail: _byTxt(doc.sentBy),
    });
  }
  if (approvedAt) {
    entries.push({
      ts: _diaryTs(approvedAt),
      kind: 'approved',
      hue: 'green',
      title: 'Quote approved by client',
      detail: approvedBy && `by ${approvedBy}`,
    });
  }
  return [...entries, ...paymentsOf(doc)];
}

function paymentsOf({ status, payments = [], paidAt, paidBy, date }: Doc): DiaryEntry[] {
  // A plain day such as '2026-02-03' has exactly 10 characters; anything longer carries a time as
  // well.
  const entries = payments.map(({ amount, date: day, method }): DiaryEntry => ({
    // Older payments hold only their day.
    ...(day?.length > 10 ? { ts: _diaryTs(day) } : { ts: _diaryDayTs(day), dateOnly: true }),
    kind: 'payment',
    hue: 'green',
    title: 'Payment received',
    detail: dotted(dollars(amount), method),
  }));
  // The status alone decides this. Payments that add up to the total don't make the closing row,
  // and a paid invoice gets it even with no payments listed.
  if (status !== 'paid') return entries;
  const who = paidBy ?? undefined;
  // Without `paidAt` the row goes to 23:59:59 of the document's date, behind that day's other
  // events, and its text says that the time isn't known.
  return [
    ...entries,
    {
      ...(paidAt ? { ts: _diaryTs(paidAt) } : endOfDay(date)),
      kind: 'paid',
      hue: 'green',
      title: 'Invoice paid in full',
      detail: paidAt ? _byTxt(who) : `(time not recorded)${_byBit(who)}`,
    },
  ];
}

/**
 * The type comes from the caller, because a logged email may have none of its own.
 */
export function emailEntry(email: SentLogEntry, docType: SentLogEntry['docType']): DiaryEntry {
  const { id, docNumber, to, subject, status, at } = email;
  // Whatever is neither an invoice nor a message is called a quote, a missing type included.
  const kind = docType === 'invoice' || docType === 'message' ? docType : 'quote';
  // 'sent' and a missing status add nothing to the row. Any other status is written in the detail,
  // but only 'failed' turns it red.
  const trouble = status && status !== 'sent' ? status : '';
  return {
    ts: _diaryTs(at),
    kind: 'email',
    hue: status === 'failed' ? 'red' : 'blue',
    title: spaced('Email —', kind, docNumber),
    detail: dotted(`to ${to}`, subject, trouble),
    opens: { what: 'email', id },
  };
}

export function docPhotos({ type }: Doc): string {
  return type === 'invoice' ? 'Invoice photo' : 'Quote photo';
}

/** Photos of this app carry the time in their id; others stand at the record's day. */
export function photoEntry(photo: Photo, set: string, day: string | undefined): DiaryEntry {
  // 'p_1770000000000' gives 1770000000000. Fewer than ten digits, another prefix or no id at all
  // give 0, which stands for an unknown time below.
  const taken = Number(/^p_(\d{10,})/.exec(photo.id ?? '')?.[1] ?? 0);
  // A photo that is placed by its day stands at midnight, so it comes before that day's timed
  // events.
  return {
    ...(taken ? { ts: taken } : { ts: _diaryDayTs(day), dateOnly: true }),
    kind: 'photo',
    hue: 'grey',
    title: photo.label ? `${set} — ${photo.label}` : set,
    detail: photo.pending && !photo.url ? 'uploading…' : '',
    photo,
  };
}
