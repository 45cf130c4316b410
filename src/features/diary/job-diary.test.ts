/*
 * Checks how the records of a job and its documents are told as diary rows, how single change-log
 * entries are worded, and what text can be rebuilt for an e-mail already sent. Before each test
 * the lists are filled with one job, one paid invoice and the expenses, trips and e-mail around
 * them; a test then replaces a list with hold where it needs another state. The diary tests
 * flatten entries to lines with told, so order, day, time and wording are compared at once.
 */
import { beforeEach, expect, test } from 'vitest';
import type { ChangeLogEntry, Doc, Job, Photo } from '#core/types';
import { hold, lists } from '#data/lists';
import { _logRowsFor } from './diary-changes';
import { buildDocDiary } from './diary-documents';
import type { DiaryEntry } from './diary-entry';
import { buildJobDiary } from './job-diary';
import { rebuiltText } from './sent-email-preview';

const DAY = '2026-03-02';
/**
 * A date and time without a zone is read as local time, and told prints local time too, so 15:00
 * comes back as 15:00 in whatever zone the tests run.
 */
const at = (time: string) => new Date(`${DAY}T${time}`).toISOString();

const photo = (id: string, fields: Partial<Photo> = {}): Photo => ({
  id,
  label: 'after',
  ...fields,
});

/**
 * The second photo has neither publicId nor url, so it is told apart by its id alone.
 */
const job: Job = {
  id: 'j',
  status: 'paid',
  date: DAY,
  time: '08:00',
  address: '1 Lake St, Bayside',
  photos: [photo('p_1772402400000_1', { publicId: 'x' }), photo('crew')],
};

/**
 * Two at 50 make $100.00, which the payments of 40 and 60 cover exactly. The first payment has a
 * bare day, the second a time, so both forms are read. The photo shares its publicId with one of
 * the job's photos and must not appear a second time.
 */
const invoice: Doc = {
  id: 'd',
  number: 'INV-1',
  type: 'invoice',
  status: 'paid',
  jobId: 'j',
  date: DAY,
  createdAt: at('15:00'),
  sentAt: at('15:05'),
  paidAt: at('16:00'),
  items: [{ id: 'l', desc: 'Work', qty: 2, price: 50 }],
  payments: [
    { id: 'p', amount: 40, date: '2026-03-01' },
    { id: 'q', amount: 60, date: at('16:00'), method: 'cash' },
  ],
  photos: [photo('other', { publicId: 'x' })],
};

/** Each row as 'day time title: detail'. */
function told(entries: readonly DiaryEntry[]): string[] {
  return entries.map(({ ts, dateOnly, title, detail }) => {
    const date = new Date(ts);
    // A ts of 0 or none counts as no day at all, and dateOnly hides the time: such a row begins
    // '2/3 ' and goes straight on to its title.
    const day = ts ? `${date.getDate()}/${date.getMonth() + 1}` : 'undated';
    const time = ts && !dateOnly ? ` ${date.toTimeString().slice(0, 5)}` : '';
    return `${day}${time} ${title}${detail ? `: ${detail}` : ''}`;
  });
}

beforeEach(() => {
  // 110 plus 20% would be 132, so the $140.00 expected further down can only come from this line,
  // which names the expense it was made from.
  hold('jobs', [
    { ...job, lineItems: [{ desc: 'Timber', qty: '1', price: 140, fromExpense: 'e' }] },
  ]);
  hold('docs', [invoice]);
  // No line on the job names the second expense, so its row must read 'not charged yet'.
  hold('exps', [
    { id: 'e', amount: 110, date: DAY, billedTo: { kind: 'job', id: 'j', markupPct: 20 } },
    { id: 'crew', amount: 9, date: DAY, billedTo: { kind: 'job', id: 'j', markupPct: 0 } },
  ]);
  // Just the first trip may show: the second is still booked and the third has no distance.
  hold('kms', [
    { id: 'k', jobId: 'j', date: DAY, totalKm: 12.34, from: 'Home' },
    { id: 'booked', jobId: 'j', date: DAY, totalKm: 5, scheduled: true, status: 'booked' },
    { id: 'unknown', jobId: 'j', date: DAY, totalKm: 0 },
  ]);
  // The empty jobId means that this e-mail can be matched to the job only through its docId.
  hold('sentLog', [
    {
      id: 's',
      docId: 'd',
      docNumber: 'INV-1',
      docType: 'invoice',
      jobId: '',
      cust: '',
      to: 'ann@example.com',
      subject: '',
      status: 'failed',
      at: at('15:05'),
      body: '',
    },
  ]);
});

test('a job’s diary tells its story in order, each photo once', () => {
  // Within the day, rows without a time come before the timed ones, except the completion, which
  // closes the day although its time is unknown.
  expect(told(buildJobDiary('j'))).toEqual([
    '1/3 Payment received: $40.00',
    '2/3 Job photo — after',
    '2/3 Trip logged: 12.3 km from Home',
    '2/3 Expense billed on — Materials: paid $110.00 +20% → charged $140.00',
    '2/3 Expense — Materials: paid $9.00, not charged yet',
    '2/3 08:00 Job scheduled: 8:00am · 1 Lake St',
    '2/3 08:00 Job photo — after',
    '2/3 15:00 Invoice INV-1 created: $100.00',
    '2/3 15:05 Invoice INV-1 sent',
    '2/3 15:05 Email — invoice INV-1: to ann@example.com · failed',
    '2/3 16:00 Payment received: $60.00 · cash',
    '2/3 16:00 Invoice paid in full',
    '2/3 Job completed: (time not recorded)',
  ]);
});

test('a document without a job has a diary of its own; what has no day comes first', () => {
  // sentAt is still set here, so the comparison stops after the three rows that have lost their
  // day.
  hold('docs', [{ ...invoice, date: undefined, createdAt: undefined, paidAt: null, payments: [] }]);
  expect(told(buildDocDiary('d')).slice(0, 3)).toEqual([
    'undated Invoice photo — after',
    'undated Invoice INV-1 created: $100.00',
    'undated Invoice paid in full: (time not recorded)',
  ]);
  hold('jobs', [{ id: 'j' }]);
  expect(told(buildJobDiary('j'))).toContain('undated Job scheduled');
});

test.each<[Partial<ChangeLogEntry>, string | undefined]>([
  [{ a: 'new' }, undefined],
  [
    { a: 'set', f: 'price', o: '', n: '90', w: 'Sam' },
    'Job price changed: (blank) → $90.00 · by Sam',
  ],
  [
    { a: 'price', f: 'Tap', o: '10', n: '', w: 'Sam' },
    'Price changed — Tap: $10.00 → $0.00 · by Sam',
  ],
  [{ a: 'line+', f: 'Tap', n: '0' }, 'Line added — Tap: no price yet'],
  [{ a: 'set-status', f: 'done', w: 'Sam' }, 'Marked done: by Sam'],
  [{ a: 'approved', w: 'Ann Lee' }, 'Approved by client: Ann Lee'],
  [{ a: 'photo+', f: 'after', w: 'Sam' }, 'photo+: after · by Sam'],
])('the change %j reads %s', (entry, text) => {
  const rows = _logRowsFor({ id: 'x', _log: [{ t: 1, by: '', a: '', ...entry }] });
  // An entry that makes no row must give an empty list, not a row with blank text.
  expect(rows.map(({ title, detail }) => `${title}: ${detail}`)).toEqual(text ? [text] : []);
});

test('reading a sent quote again never gives it an approval link', () => {
  const quote: Doc = { ...invoice, type: 'quote', status: 'sent' };
  expect(rebuiltText(quote)).toBe('');
  expect(rebuiltText({ ...quote, approvalToken: 'tok' })).toContain('tok');
  expect(rebuiltText(invoice)).toContain('$100.00');
  // The quote has the id of the held invoice, so a token written to the lists by that id would
  // show up here.
  expect(lists.docs).toEqual([invoice]);
});
