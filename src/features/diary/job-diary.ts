/** Everything that happened to a job, read from all the records that know of it. */
import { fmtTime } from '#core/days';
import { isFinished } from '#core/job-statuses';
import { dollars } from '#core/money';
import { toNumber } from '#core/numbers';
import { dotted, streetOf } from '#core/text';
import type { Doc, Expense, Job, Photo, Trip } from '#core/types';
import { lists } from '#data/lists';
import { find } from '#data/records';
import { maySee } from '#data/roles';
import { chargedFor, isCharged } from '#features/expenses/billing-on';
import { _logRowsFor } from './diary-changes';
import { docPhotos, emailEntry, lifeOf, photoEntry } from './diary-documents';
import { _diaryDayTs, _diaryTs, type DiaryEntry, endOfDay, inOrder } from './diary-entry';

/**
 * Collects rows from each kind of record and leaves the sorting to inOrder. An unknown job gives
 * an empty diary. Documents are found by their jobId, and their ids are kept because an e-mail may
 * name just its document.
 */
export function buildJobDiary(jobId: string): DiaryEntry[] {
  const job = find('jobs', jobId);
  if (!job) return [];
  const docs = lists.docs.filter((doc) => doc.jobId === jobId);
  const docIds = new Set(docs.map(({ id }) => id));
  // Somebody who may not see expenses gets the diary without those rows, not an error.
  const expenses = maySee('exps') ? lists.exps : [];
  const isInvoice = (doc: Doc) => doc.type === 'invoice';
  // Quotes stand before the scheduling and invoices after the completion, so the rows are handed
  // over roughly as a job runs; the times decide in inOrder.
  return inOrder([
    ...docs.filter((doc) => !isInvoice(doc)).flatMap(linkedLife),
    scheduled(job),
    ...expenses.filter(({ billedTo }) => isBilledOn(billedTo, jobId)).map(billedOn),
    ...lists.kms.filter((trip) => trip.jobId === jobId && isDriven(trip)).map(tripLogged),
    ...(isFinished(job) ? [completed(job)] : []),
    ...docs.filter(isInvoice).flatMap(linkedLife),
    ..._logRowsFor(job),
    ...docs.flatMap(linkedChanges),
    ...lists.sentLog
      .filter((email) => docIds.has(email.docId) || email.jobId === jobId)
      .map((email) => emailEntry(email, email.docType)),
    ...photosOf(job, docs),
  ]);
}

/**
 * Only the first row opens the document. The '!' relies on lifeOf giving at least one row: with
 * none, the result would be a row holding nothing but its link.
 */
function linkedLife(doc: Doc): DiaryEntry[] {
  const [created, ...later] = lifeOf(doc);
  return [{ ...created!, opens: { what: 'doc', id: doc.id } }, ...later];
}

/**
 * The number in front tells changes of different documents apart, since they stand among the job's
 * own changes. A document without a number keeps the plain title.
 */
function linkedChanges(doc: Doc): DiaryEntry[] {
  return _logRowsFor(doc).map((entry) => ({
    ...entry,
    title: doc.number ? `${doc.number}: ${entry.title}` : entry.title,
    opens: { what: 'doc', id: doc.id },
  }));
}

/**
 * Without both a date and a time the row counts as day-only. '08:00' at '1 Lake St, Bayside' reads
 * '8:00am · 1 Lake St'.
 */
function scheduled({ date, time, address }: Job): DiaryEntry {
  return {
    ts: _diaryDayTs(date, time),
    dateOnly: !time || !date,
    kind: 'job',
    hue: 'gold',
    title: 'Job scheduled',
    detail: dotted(fmtTime(time), streetOf(address)),
  };
}

/**
 * With doneAt the row has its real moment. Otherwise it goes to the end of the last day, dateTo
 * before date, and says that the time is unknown, so that it follows the work of that day.
 */
function completed({ doneAt, dateTo, date }: Job): DiaryEntry {
  return {
    ...(doneAt
      ? { ts: _diaryTs(doneAt) }
      : { ...endOfDay(dateTo || date), detail: '(time not recorded)' }),
    kind: 'done',
    hue: 'green',
    title: 'Job completed',
  };
}

/**
 * The kind is compared as well as the id, because an expense may be billed to something other than
 * a job. An expense billed to nothing is left out.
 */
function isBilledOn(billedTo: Expense['billedTo'], jobId: string): boolean {
  return billedTo?.kind === 'job' && billedTo.id === jobId;
}

function billedOn(expense: Expense): DiaryEntry {
  const { id, category, amount, date, billedTo } = expense;
  const markup = toNumber(billedTo?.markupPct);
  // A markup of 20 gives 'paid $110.00 +20%'; 0 or none adds nothing to the amount.
  const paid = `${dollars(amount)}${markup ? ` +${markup}%` : ''}`;
  // What a crew member paid waits until somebody says whether it's charged.
  const [title, detail] = isCharged(expense)
    ? ['Expense billed on', `paid ${paid} → charged ${dollars(chargedFor(expense))}`]
    : ['Expense', `paid ${paid}, not charged yet`];
  // The day on which it was billed on goes before the day of the expense itself.
  return {
    ts: _diaryDayTs(billedTo?.at || date),
    dateOnly: true,
    kind: 'expense',
    hue: 'red',
    title: `${title} — ${category || 'Materials'}`,
    detail,
    opens: { what: 'expense', id },
  };
}

/**
 * A planned trip counts as soon as its status is no longer 'booked'. Trips of 0 km are left out
 * even when they were driven.
 */
function isDriven({ scheduled: planned, status, totalKm }: Trip): boolean {
  return !(planned && status === 'booked') && toNumber(totalKm) > 0;
}

function tripLogged({ date, totalKm, from }: Trip): DiaryEntry {
  // One decimal is kept: 12.34 becomes '12.3 km'.
  const km = `${toNumber(totalKm).toFixed(1)} km`;
  return {
    ts: _diaryDayTs(date),
    dateOnly: true,
    kind: 'km',
    hue: 'blue',
    title: 'Trip logged',
    detail: from ? `${km} from ${from}` : km,
  };
}

/** An invoice takes the job's photos over: each shows once, where it was first. */
function photosOf(job: Job, docs: readonly Doc[]): DiaryEntry[] {
  // One set serves the job and its documents together, which is what stops a photo from showing
  // again under an invoice.
  const seen = new Set<string>();
  const isNew = (photo: Photo) => {
    const key = _diaryPhotoKey(photo);
    const isSeen = seen.has(key);
    // Photos without a key aren't remembered, so each of them shows: two that can't be told apart
    // are not taken for one.
    if (key) seen.add(key);
    return !isSeen;
  };
  // The job's photos must come first, because the first place a photo is met gives the row its
  // name.
  const sets = [
    { photos: job.photos ?? [], name: 'Job photo' },
    ...docs.map((doc) => ({ photos: doc.photos ?? [], name: docPhotos(doc) })),
  ];
  // isNew remembers what it is asked about, so it may run just once for each photo.
  return sets.flatMap(({ photos, name }) =>
    photos.filter(isNew).map((photo) => photoEntry(photo, name, job.date)),
  );
}

/** The same photo on any record; '' when it can't be told. */
function _diaryPhotoKey({ publicId, url, id, data }: Photo): string {
  // The prefixes keep an id from matching a publicId with the same text. The first field that is
  // filled in decides.
  if (publicId) return `pid:${publicId}`;
  // What follows the '?' is dropped, so '/a.jpg?w=200' and '/a.jpg' count as one photo.
  if (url) return `url:${url.split('?', 1)[0]}`;
  if (id) return `id:${id}`;
  // The start of the data is enough of a key and keeps the set small.
  return data ? `dat:${data.slice(0, 120)}` : '';
}
