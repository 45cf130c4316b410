import { beforeEach, expect, test } from 'vitest';
import type { Doc, Job, NotifyPreferences, Todo, Trip } from '#core/types';
import { BIZ, resetBusiness } from '#data/business';
import { hold } from '#data/lists';
import { _personalSettingsKey } from '#data/personal-settings';
import { setSession } from '#data/session';
import { writeText } from '#data/storage';
import { nHash } from '#services/reminder-service';
import { buildReminders } from './reminders';

/** A Tuesday, at noon. */
const TODAY = '2026-06-23';
const TOMORROW = '2026-06-24';
const NOON = `${TODAY}T12:00`;

interface Records {
  jobs?: Partial<Job>[];
  docs?: Partial<Doc>[];
  todos?: Partial<Todo>[];
  kms?: Partial<Trip>[];
}

function holdRecords(records: Records) {
  for (const name of ['jobs', 'docs', 'todos', 'kms'] as const) {
    hold(
      name,
      (records[name] ?? []).map((record, place) => ({ id: `${name}${place}`, ...record })) as never,
    );
  }
}

/** The day, time and text of each reminder. */
function reminders(now = NOON): string[] {
  return buildReminders(new Date(now)).map(({ schedule, title, body }) => {
    const at = schedule.at.toLocaleString('sv').slice(0, 16);
    return `${at} ${title}: ${body}`;
  });
}

beforeEach(() => {
  resetBusiness();
  hold('custs', [{ id: 'c1', name: 'Ann Smith' }]);
});

const JOB: Partial<Job> = { status: 'confirmed', date: TODAY, time: '14:00', customerId: 'c1' };
const VISIT: Partial<Doc> = { type: 'quote', visitDate: TODAY, visitTime: '15:30' };
const INVOICE: Partial<Doc> = {
  type: 'invoice',
  status: 'sent',
  number: 'INV-7',
  date: '2026-06-20',
};
const QUOTE: Partial<Doc> = { type: 'quote', status: 'sent', number: 'QT-3', customerName: 'Bo' };

test.each<[string, Records, string[]]>([
  [
    'a job with an address',
    { jobs: [{ ...JOB, address: '1 High St, Bardon QLD' }] },
    ['2026-06-23 13:30 Upcoming job: 2:00pm · Ann Smith · 1 High St'],
  ],
  ['a job without a time', { jobs: [{ ...JOB, time: undefined }] }, []],
  ['a job whose moment has passed', { jobs: [{ ...JOB, time: '12:20' }] }, []],
  ['a cancelled job', { jobs: [{ ...JOB, status: 'cancelled' }] }, []],
  [
    'jobs that were billed before and after their work',
    {
      jobs: [
        { ...JOB, status: 'paid' },
        { ...JOB, status: 'paid', doneAt: `${TODAY}T01:00:00Z` },
      ],
    },
    ['2026-06-23 13:30 Upcoming job: 2:00pm · Ann Smith'],
  ],
  ['a hidden job of a series', { jobs: [{ ...JOB, seriesHidden: true }] }, []],
  ['a job with an odd date', { jobs: [{ ...JOB, date: 'soon' }] }, []],
  ['a site visit', { docs: [VISIT] }, ['2026-06-23 15:00 Site visit: 3:30pm · Quote visit']],
  [
    'a quote that went out after its visit',
    { docs: [{ ...VISIT, ...QUOTE, sentAt: '2026-06-22T10:00:00Z' }] },
    ['2026-06-25 20:00 Quote follow-up: QT-3 to Bo — no response yet. Worth a follow-up?'],
  ],
  [
    'a sent quote that only has its day',
    { docs: [{ ...QUOTE, date: '2026-06-22' }] },
    ['2026-06-25 09:00 Quote follow-up: QT-3 to Bo — no response yet. Worth a follow-up?'],
  ],
  [
    'an invoice without a due date',
    { docs: [INVOICE] },
    ['2026-06-28 09:00 Invoice overdue: INV-7 for client is overdue and unpaid.'],
  ],
  [
    'an invoice that is due today',
    { docs: [{ ...INVOICE, dueDate: TODAY }] },
    ['2026-06-24 09:00 Invoice overdue: INV-7 for client is overdue and unpaid.'],
  ],
  ['a paid invoice', { docs: [{ ...INVOICE, status: 'paid' }] }, []],
  [
    'to-dos: open, done, without a time',
    {
      todos: [
        { text: 'Call Bo', date: TODAY, time: '13:00' },
        { text: 'Done', date: TODAY, time: '13:00', done: true },
        { text: 'Some day', date: TOMORROW },
      ],
    },
    ['2026-06-23 13:00 Reminder: Call Bo'],
  ],
])('%s', (_, records, expected) => {
  holdRecords(records);
  expect(reminders()).toEqual(expected);
});

test.each<[string, Records, string | undefined]>([
  ['a day off', {}, undefined],
  [
    'jobs and a visit, the untimed last',
    {
      jobs: [
        { ...JOB, date: TOMORROW, time: '', type: 'Gutters' },
        { ...JOB, date: TOMORROW, time: '09:00', type: 'Taps', address: '1 High St, Bardon' },
      ],
      docs: [{ ...VISIT, visitDate: TOMORROW, visitTime: '07:30', customerName: 'Bo' }],
    },
    'First job tomorrow: 7:30am — Site visit — Bo (+2 more)',
  ],
  [
    'work that rolls on, without a time',
    { jobs: [{ ...JOB, date: '2026-06-22', dateTo: TOMORROW, multiDay: true, time: '' }] },
    'First job tomorrow: Ann Smith',
  ],
])('tomorrow has %s', (_, records, body) => {
  holdRecords(records);
  const evening = (now?: string) => reminders(now).filter((line) => line.includes('Tomorrow’s'));
  expect(evening()).toEqual(body ? [`2026-06-23 17:30 Tomorrow’s first job: ${body}`] : []);
  expect(evening(`${TODAY}T17:30`)).toEqual([]);
});

test.each<[string, Records, string | undefined]>([
  [
    'nothing but quotes that wait',
    { docs: [{ ...QUOTE, sentAt: '2026-01-01T00:00:00Z' }] },
    undefined,
  ],
  [
    'a job done, and part of it invoiced before',
    {
      jobs: [{ ...JOB, id: 'j', status: 'done' }],
      docs: [{ ...INVOICE, jobId: 'j' }],
    },
    '1 job done',
  ],
  [
    'a job done',
    { jobs: [{ ...JOB, status: 'done' }] },
    '1 finished job not invoiced yet  ·  1 job done',
  ],
  [
    'money, trips and a quote that waits',
    {
      docs: [
        { ...INVOICE, status: 'paid', date: TODAY, items: [{ desc: '', qty: 1, price: 1200 }] },
        { ...QUOTE, sentAt: '2026-01-01T00:00:00Z' },
      ],
      kms: [
        { date: TODAY, totalKm: 12.4 },
        { date: TODAY, needsKm: true },
        { date: TODAY, scheduled: true, status: 'booked' },
        { date: TODAY, scheduled: true, status: 'booked' },
      ],
    },
    '$1,200.00 invoiced  ·  12km logged  ·  1 trip saved with no km — needs attention  ·  2 planned trips never logged  ·  1 quote needs attention',
  ],
])('the day had %s', (_, records, body) => {
  holdRecords(records);
  const wrapUp = reminders().filter((line) => line.includes('wrap-up'));
  expect(wrapUp).toEqual(body ? [`2026-06-23 18:00 Today’s wrap-up: ${body}`] : []);
});

test('the trip home is asked for once a drive has been logged, until it is, too', () => {
  const jobs = [{ ...JOB, time: '', status: 'done' as const, address: '1 High St' }];
  const drive = { date: TODAY, cardLogged: true, jobId: 'jobs0' };
  const asked = [[], [drive], [drive, { date: TODAY, homeReturn: true }]].map((kms) => {
    holdRecords({ jobs, kms });
    return reminders().some((line) => line.startsWith('2026-06-23 18:00 Log your trip home'));
  });
  expect(asked).toEqual([false, true, false]);
});

test.each<[Partial<NotifyPreferences>, string[]]>([
  [{ on: false }, []],
  [{ jobReminder: false }, ['13:00 Reminder']],
  [{ jobLeadMin: 0 }, ['13:30 Upcoming job', '13:00 Reminder']],
  [{ jobLeadMin: 60 }, ['13:00 Upcoming job', '13:00 Reminder']],
])('with the preferences %o', (notify, expected) => {
  Object.assign(BIZ.notify, notify);
  holdRecords({ jobs: [JOB], todos: [{ date: TODAY, time: '13:00' }] });
  expect(reminders().map((line) => line.slice(11).split(':', 2).join(':'))).toEqual(expected);
});

test('a supervisor goes by preferences of his own, without the business’s reminders and To-Dos', () => {
  BIZ.notify.on = false;
  const claims = { sup_owner: '7d0c6c1e-52a8-4a43-9a3e-0f3f2a7f5b11', sup_role: 'supervisor' };
  setSession({ access_token: 'token', user: { id: 'sam', app_metadata: claims } });
  holdRecords({
    jobs: [JOB, { ...JOB, date: TOMORROW }, { ...JOB, status: 'done' }],
    docs: [INVOICE],
    todos: [{ date: TODAY, time: '13:00' }],
  });
  expect(buildReminders(new Date(NOON)).map(({ extra }) => extra.kind)).toEqual([
    'job',
    'job',
    'lookahead',
  ]);
  // An earlier version had a switch for To-Dos.
  const stored = { jobReminder: false, lookahead: false, todoReminder: true };
  writeText(_personalSettingsKey(), JSON.stringify(stored));
  expect(buildReminders(new Date(NOON))).toEqual([]);
  setSession(null);
});

test('ids stay the same on every device and version', () => {
  expect(['', 'abc'].map(nHash)).toEqual([1, 96355]);
  holdRecords({ todos: [{ id: 't1', date: TODAY, time: '13:00', jobId: 'j1' }] });
  expect(buildReminders(new Date(NOON))).toMatchObject([
    { id: nHash('todot1'), extra: { kind: 'todo', id: 't1', jobId: 'j1' } },
  ]);
});
