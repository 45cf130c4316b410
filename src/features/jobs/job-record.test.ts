/*
 * Checks how editedJob merges the open form with the stored job, and which fields stampsOf adds
 * when a status changes. Before each test the same job is stored and open in the form; a test then
 * alters the draft, the store or the fields and looks at the job that comes back. Nothing is saved
 * here, and the real clock returns after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { draftOf } from '#core/record-versions';
import type { Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { formJobPulled, jobDraft } from './job-draft';
import { editedJob, type JobFields, stampsOf } from './job-record';

/**
 * Neither line has an id, and the two differ in price alone, so the merge has to tell them apart
 * by that.
 */
const stored: Job = {
  id: 'j_1',
  date: '2026-02-02',
  dateTo: '2026-02-04',
  multiDay: true,
  ongoing: false,
  status: 'quote-pending',
  type: 'Deck',
  lineItems: [
    { desc: 'Sleeper', qty: '1', price: 50 },
    { desc: 'Sleeper', qty: '1', price: 80 },
  ],
  photos: [
    { id: 'p_1', label: 'before', pending: true },
    { id: 'p_2', label: 'after', pending: true },
  ],
};

/**
 * The switch is on although the stored job has ongoing false, just as the form shows planned work
 * over several days.
 */
const shown = {
  date: '2026-02-02',
  ongoing: true,
  status: 'quote-pending',
  type: 'Deck',
  notes: '',
  price: 0,
} as JobFields;

beforeEach(() => {
  hold('jobs', [stored]);
  openForm(stored, shown);
});

afterEach(() => void vi.useRealTimers());

/**
 * Leaves jobDraft as an opened form would, without any controls. The draft gets copies of the
 * lists, so that a splice in a test does not alter the state it is compared with.
 */
function openForm(record: Job | null, fields: Partial<JobFields>): void {
  const { lineItems: lines = [], photos = [] } = draftOf<Job>(record ?? { id: '' });
  jobDraft.opened = { record, fields, lines, photos, madeFrom: '', savedAs: '', stepsOpen: false };
  jobDraft._jobLines = [...lines];
  jobDraft._jobPhotos = [...photos];
}

// The form drops the line for 80 and photo p_1 and adds a line for 200. Meanwhile the store gains
// a crew line, the status paid and the address of the uploaded p_2. The result has to carry both
// sets of changes, and p_1 stays away although the store still has it.
test('a save undoes nothing that reached the job while its form was open', () => {
  jobDraft._jobLines.splice(1, 1);
  jobDraft._jobLines.push({ desc: 'Skip', qty: '1', price: 200 });
  jobDraft._jobPhotos.shift();

  // As a pull brings it back, with a crew member's line, a payment and an upload.
  const crewLine = { desc: 'Nails', qty: '2', price: 0, _crew: 'crew:1:Nails' };
  // The lines come back as new objects with their properties in another order, so neither identity
  // nor property order can match them.
  hold('jobs', [
    {
      ...stored,
      status: 'paid',
      lineItems: [
        ...stored.lineItems!.map(({ desc, qty, price }) => ({ price, qty, desc })),
        crewLine,
      ],
      photos: [stored.photos![0]!, { id: 'p_2', label: 'after', url: 'https://host/2' }],
    },
  ]);
  expect(editedJob({ ...shown, notes: 'Gate code 12' })).toMatchObject({
    ...lists.jobs[0],
    notes: 'Gate code 12',
    lineItems: [
      { desc: 'Sleeper', qty: '1', price: 50 },
      { desc: 'Skip', qty: '1', price: 200 },
      crewLine,
    ],
    photos: [{ id: 'p_2', label: 'after', url: 'https://host/2' }],
  });
});

test('a job that was deleted while its form was open comes back whole, with what had reached it', () => {
  const lineItems = [...stored.lineItems!, { id: 'l', desc: 'Nails', qty: '2', price: 0 }];
  hold('jobs', []);
  // The pull also brings a job that the form is not about, which must not end up in the result.
  formJobPulled([{ id: 'j_2' }, { ...stored, lineItems, seriesAdvanced: true }]);
  // The visit that followed it may have been deleted as well.
  const back = { ...stored, type: 'Pergola', lineItems, seriesAdvanced: false };
  expect(editedJob({ ...shown, type: 'Pergola' })).toMatchObject(back);
});

// From 2 to 4 February is a length of two days, so a start on the 5th gives an end on the 7th. In
// the second case the switch was on at opening and is off now, which clears the range.
test.each<[string, Partial<JobFields>, Partial<Job>]>([
  ['keeps its length when it moves', { date: '2026-02-05' }, { dateTo: '2026-02-07' }],
  ['is for one day without the switch', { ongoing: false }, { dateTo: null, multiDay: false }],
])('work over several days %s', (_what, change, expected) => {
  expect(editedJob({ ...shown, ...change })).toMatchObject(expected);
});

test('a new job has an id of its own and all that the form holds', () => {
  openForm(null, {});
  // The stored job already has the id made of the prefix and the current time alone, so a new id
  // needs something more behind the time.
  hold('jobs', [{ id: `j_${Date.now()}` }]);
  const job = editedJob(shown);
  expect(job).toMatchObject({ ...shown, id: expect.stringMatching(/^j_\d{13}_/), lineItems: [] });
  expect(job.id).not.toBe(lists.jobs[0]?.id);
});

test('a job is stamped the first time it is done, and open-ended work ends then', () => {
  // At this hour it is 10 February in UTC and in every zone east of it, so the expected day holds
  // there.
  vi.setSystemTime('2026-02-10T02:00:00Z');
  const job: Job = { id: 'j_1', status: 'done', ongoing: true, date: '2026-02-02' };
  const stamps = stampsOf(job, { ...job, status: 'confirmed' });
  expect(stamps).toEqual({ dateTo: '2026-02-10', doneAt: '2026-02-10T02:00:00.000Z' });
  // With both stamps already on the job, a second pass adds nothing, and the first time it was
  // done stays.
  expect(stampsOf({ ...job, ...stamps }, { ...job, status: 'confirmed' })).toEqual({});
  // The work was to start on the 12th, after today, so its last day is the 12th and not the 10th.
  expect(stampsOf({ ...job, date: '2026-02-12' }).dateTo).toBe('2026-02-12');
});

// Today is the 10th. An end on that day is removed, one on the 11th is kept, and planned days stay
// even when the last of them is today.
test.each<[string, Partial<Job>, string | null]>([
  ['goes on without an end', { dateTo: '2026-02-10' }, null],
  ['keeps a last day that is still ahead', { dateTo: '2026-02-11' }, '2026-02-11'],
  ['keeps its days when they were planned', { dateTo: '2026-02-10', multiDay: true }, '2026-02-10'],
])('ongoing work that is opened again %s', (_what, fields, dateTo) => {
  vi.setSystemTime('2026-02-10T02:00:00Z');
  const job: Job = { id: 'j_1', status: 'confirmed', ongoing: true, date: '2026-02-02', ...fields };
  // The stamps are laid over the job, so where stampsOf leaves dateTo out, the job's own value is
  // what gets compared.
  expect({ ...job, ...stampsOf(job, { ...job, status: 'done' }) }.dateTo).toBe(dateTo);
});

test('whoever opens a job again has opened it, also where a part payment did so before', () => {
  const job: Job = { id: 'j_1', status: 'confirmed', ongoing: false, openedByPayment: true };
  // The exact comparison also shows that no dateTo is added for work that is not open-ended.
  expect(stampsOf(job, { ...job, status: 'invoiced' })).toEqual({ openedByPayment: false });
});
