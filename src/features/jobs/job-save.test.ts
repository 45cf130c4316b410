/*
 * Runs saveJob and delJobSeries against the real lists in memory, while the controls, dialogs,
 * messages, crew dispatch and invoice offer are mocks. A test sets what the form was opened with
 * through openForm and what it holds now through form.fields, then saves and reads the lists or
 * the recorded calls. Timers are faked, so a test has to run them before it can expect the invoice
 * offer.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { isOpen } from '#core/job-account';
import { dollars } from '#core/money';
import type { Doc, Job } from '#core/types';
import { accountOf } from '#data/job-accounts';
import { hold, lists } from '#data/lists';
import { remove } from '#data/records';
import { crewDispatchAssign, crewSendJob } from '#features/crew/crew-dispatch';
import { checkAutoInvoice } from '#features/documents/auto-invoice';
import { scheduling } from '#features/documents/schedule-approved';
import { unclearWork } from '#features/documents/unclear-work';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { delJobSeries } from './job-deletion';
import { jobDraft } from './job-draft';
import type { JobFields } from './job-record';
import { saveJob } from './job-save';
import { isDeletedOn } from './job-series';

/** What the form holds; the screen itself is driven in the browser. */
const form = vi.hoisted(() => ({ fields: {} as Partial<JobFields>, recurring: false }));

// Vitest moves these mocks above the imports, which is why form is created with vi.hoisted. The
// function reads form.fields at each call, so a test can replace the object between saves.
vi.mock('./job-form', () => ({ jobFields: () => form.fields, unlockAllSteps: vi.fn() }));
vi.mock('#ui/paint', async (original) => ({
  ...(await original<object>()),
  // Whatever its id, a control reports form.recurring as its checked state; only the frequency has
  // a value, a week.
  control: (id: string) => ({ value: id === 'j-freq' ? '7' : '', checked: form.recurring }),
}));
vi.mock('#ui/screens', () => ({ closeScreen: vi.fn(), _screenStack: [] }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('#ui/flash-field', () => ({ flashField: vi.fn() }));
vi.mock('#ui/dialogs', () => ({ ask: vi.fn() }));
// The real functions still run and change the lists; the spy only records the calls, as the test
// of remove needs.
vi.mock('#data/records', { spy: true });
vi.mock('#features/crew/crew-dispatch', () => ({
  crewDispatchAssign: vi.fn(),
  crewSendJob: vi.fn(),
}));
vi.mock('#features/documents/auto-invoice', () => ({ checkAutoInvoice: vi.fn() }));

/**
 * A complete form for a done job, which tests vary one field at a time where they can.
 */
const fields: Partial<JobFields> = { date: '2026-02-02', type: 'Deck', status: 'done' };

beforeEach(() => {
  // Call counts start at zero for each test, which the checks for exactly one call depend on.
  vi.clearAllMocks();
  vi.useFakeTimers();
  hold('jobs', []);
  openForm(null);
  form.fields = fields;
  form.recurring = false;
});

/**
 * Sets only the part of jobDraft that tells a save what it started from. Without a record the save
 * makes a new job.
 */
function openForm(record: Job | null, shown: Partial<JobFields> = {}): void {
  jobDraft.editJobId = record?.id ?? null;
  jobDraft.opened = {
    record,
    fields: shown,
    lines: [],
    photos: [],
    madeFrom: '',
    savedAs: '',
    stepsOpen: false,
  };
}

// Each case blanks one required field and expects a single message with nothing stored.
test.each<[Partial<JobFields>, string]>([
  [{ date: '' }, 'Pick a slot for this job first'],
  [{ type: '' }, 'Add a job description'],
])('a form that lacks something saves nothing: %o', (lack, message) => {
  form.fields = { ...fields, ...lack };
  saveJob();
  expect(toast).toHaveBeenCalledExactlyOnceWith(message);
  expect(lists.jobs).toEqual([]);
});

test('the invoice is offered when a job becomes done, not when a done one is saved again', () => {
  saveJob();
  // The offer is looked for only after the pending timers have run.
  vi.runAllTimers();
  const [job] = lists.jobs;
  expect(checkAutoInvoice).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ id: job?.id, status: 'done' }),
  );
  expect(job).toMatchObject({ doneAt: expect.any(String), _log: [{ a: 'new' }] });

  // The form is opened again as already done, so the second save changes the notes alone: the
  // count of offers stays at one and doneAt keeps its first value.
  openForm(job!, fields);
  form.fields = { ...fields, notes: 'Paid cash' };
  saveJob();
  vi.runAllTimers();
  expect(checkAutoInvoice).toHaveBeenCalledTimes(1);
  expect(lists.jobs).toMatchObject([{ notes: 'Paid cash', doneAt: job?.doneAt }]);
});

// The invoice bills 300. At a price of 350 there is still 50 to bill and the job stays done; at
// 300 nothing is left and the status becomes invoiced.
test('a done job is invoiced once what was left to bill is taken off it', () => {
  const items = [{ id: 'j', desc: 'Deck', qty: 1, price: 300 }];
  const bill = {
    id: 'i',
    number: 'I1',
    type: 'invoice',
    status: 'sent',
    jobId: 'j',
    items,
  } as const;
  hold('docs', [{ ...bill, pieces: [{ id: 'j', amount: 300 }] }]);
  hold('jobs', [{ id: 'j', status: 'done', price: 400 }]);
  // The second round opens the job as the first one saved it, so the steps cannot be swapped.
  for (const [price, status] of [
    [350, 'done'],
    [300, 'invoiced'],
  ] as const) {
    openForm(lists.jobs[0]!, fields);
    form.fields = { ...fields, price };
    saveJob();
    expect(lists.jobs).toMatchObject([{ price, status }]);
  }
});

// The deposit invoice bills 1,000 of 10,000, and the remaining 9,000 was answered with leave.
// Booking the work, or opening its paid job again, has to make that answer lapse, so that the
// question about the remainder returns.
test.each<[string, Job[]]>([
  ['booked', []],
  ['opened again', [{ id: 'j', status: 'paid' }]],
])('work that is %s after somebody has said that’s all is asked for again', (_, jobs) => {
  const items = [{ id: 'p', desc: 'Pergola', qty: 1, price: 10_000 }];
  const pieces: Doc['pieces'] = [
    { id: 'q', amount: 10_000, ongoing: true },
    { id: 'q+1000', of: 'q', amount: 9000, answer: 'leave' },
  ];
  const jobId = jobs[0]?.id;
  const deposit = [{ ...items[0]!, price: 1000 }];
  hold('jobs', jobs);
  hold('docs', [
    { id: 'q', number: 'QT-001', type: 'quote', invoicedId: 'i', jobId, items },
    { id: 'i', number: 'INV-001', type: 'invoice', status: 'paid', jobId, items: deposit, pieces },
  ]);
  // The form starts as paid and is saved as confirmed, so the save sees a change of status.
  openForm(jobs[0] ?? null, { status: 'paid' });
  // Where no job exists yet, the quote's id is what ties the new one to its documents.
  if (!jobs.length) scheduling._scheduleFromDocId = 'q';
  form.fields = { ...fields, status: 'confirmed' };
  saveJob();
  const questions = unclearWork(lists.jobs[0]!).map(({ text }) => text(dollars));
  expect(questions).toEqual(['INV-001 bills $1,000.00 of $10,000.00']);
});

// The quote and both invoices still point to the deleted job. Booking the quote again has to move
// all three to the new job, including the second invoice, which the quote's own invoicedId does
// not name.
test('a quote that is booked anew, as its job was deleted, brings all its invoices along', () => {
  const items = [{ id: 'p', desc: 'Pergola', qty: 1, price: 10_000 }];
  const bill = { number: 'INV-001', type: 'invoice', status: 'paid', jobId: 'gone' } as const;
  const rest = { id: 'q+1000', of: 'q', amount: 9000, ongoing: true };
  hold('docs', [
    {
      id: 'q',
      number: 'QT-001',
      type: 'quote',
      status: 'approved',
      invoicedId: 'i',
      jobId: 'gone',
      items,
    },
    {
      ...bill,
      id: 'i',
      items: [{ ...items[0]!, price: 1000 }],
      pieces: [{ id: 'q', amount: 10_000, ongoing: true }],
    },
    { ...bill, id: 'x', items: [{ ...items[0]!, id: rest.id, price: 9000 }], pieces: [rest] },
  ]);
  scheduling._scheduleFromDocId = 'q';
  form.fields = { ...fields, status: 'confirmed' };
  saveJob();
  const [job] = lists.jobs;
  expect(lists.docs.map(({ jobId }) => jobId)).toEqual([job!.id, job!.id, job!.id]);
  // The two invoices bill 1,000 and 9,000, which covers the quoted 10,000, so nothing is left
  // open.
  expect(isOpen(accountOf(job!))).toBe(false);
});

// The first save only sets the series up, since the job is not done yet. Saving it as done adds
// the visit seven days later under the same series id, although the mocked switch is still on.
test('a job becomes the first of a series, and later saves leave the series alone', () => {
  form.recurring = true;
  form.fields = { ...fields, status: 'confirmed' };
  saveJob();
  const [job] = lists.jobs;
  expect(job).toMatchObject({ seriesFreq: '7', seriesStart: '2026-02-02', seriesHidden: false });
  expect(toast).toHaveBeenCalledExactlyOnceWith('Recurring job set up');

  vi.advanceTimersByTime(5);
  openForm(job!, form.fields);
  form.fields = { ...form.fields, status: 'done' };
  saveJob();
  expect(lists.jobs.map(({ date, seriesId }) => [date, seriesId])).toEqual([
    ['2026-02-02', job?.seriesId],
    ['2026-02-09', job?.seriesId],
  ]);
});

// Both rounds start from the same source, so newJobId gives d_1_job each time, the id being free
// again after the deletion. The traces of the deleted series must not keep the new one from
// getting its second visit.
test('work that is booked of its quote again recurs, also when its first series was deleted', async () => {
  form.recurring = true;
  for (const _ of ['first', 'again']) {
    openForm(null);
    jobDraft.opened.madeFrom = 'd_1';
    saveJob();
    expect(lists.jobs.map(({ date }) => date)).toEqual(['2026-02-02', '2026-02-09']);
    // The series is deleted from its first visit, which removes both and leaves the list empty for
    // the next round.
    openForm(lists.jobs[0]!);
    vi.mocked(ask).mockResolvedValueOnce(true);
    await delJobSeries();
  }
});

// The save clears the assignee, so the former one has to be passed separately; the job handed over
// already has the empty value.
test('the crew hears who had the job before', () => {
  const job: Job = { id: 'j_1', assignedTo: 'owner/1' };
  hold('jobs', [job]);
  openForm(job, { assignedTo: 'owner/1' });
  form.fields = { ...fields, assignedTo: '' };
  saveJob();
  expect(crewDispatchAssign).toHaveBeenCalledExactlyOnceWith(
    'owner/1',
    expect.objectContaining({ id: 'j_1', assignedTo: '' }),
  );
  expect(lists.jobs[0]?.assignedTo).toBe('');
});

// The form is open on the second visit, 9 February, so that one and the 16th go, while the 2nd and
// the unrelated job stay.
test('deleting a series keeps its earlier jobs and tells devices and crew of the others', async () => {
  const days = ['2026-02-02', '2026-02-09', '2026-02-16'];
  hold(
    'jobs',
    days.map((date) => ({ id: date, date, seriesId: 's_1', assignedTo: 'owner/1' })),
  );
  hold('jobs', [...lists.jobs, { id: 'other', date: '2026-02-20' }]);
  openForm(lists.jobs[1]!);
  // Declining the question leaves all four jobs in place.
  vi.mocked(ask).mockResolvedValueOnce(false);
  await delJobSeries();
  expect(lists.jobs).toHaveLength(4);
  vi.mocked(ask).mockResolvedValueOnce(true);
  await delJobSeries();
  expect(lists.jobs.map(({ id }) => id)).toEqual(['2026-02-02', 'other']);
  // Both visits go in one call to remove, whereas the crew is sent each of them separately.
  expect(remove).toHaveBeenCalledExactlyOnceWith('jobs', ...days.slice(1));
  expect(crewSendJob).toHaveBeenCalledTimes(2);

  // A visit that another device had moved goes as well, and the series has still ended before it.
  hold('jobs', [{ id: 'moved', date: '2026-02-18', seriesId: 's_1' }]);
  // This deletion starts from a visit on the 18th, but the series had already ended before the
  // 9th. The later deletion must not move that end forward, so the 9th still counts as deleted.
  openForm(lists.jobs[0]!);
  vi.mocked(ask).mockResolvedValueOnce(true);
  await delJobSeries();
  expect(isDeletedOn('s_1', '2026-02-09')).toBe(true);
});

// Setting up the series and finishing its first visit happen in one save here, and neither may
// keep the other from taking effect: the visit on the 9th is there, and the offer is made once.
test('a series whose first job was done already has its next visit and the invoice offer', () => {
  form.recurring = true;
  saveJob();
  vi.runAllTimers();
  expect(lists.jobs.map(({ date }) => date)).toEqual(['2026-02-02', '2026-02-09']);
  expect(checkAutoInvoice).toHaveBeenCalledTimes(1);
});

// A date control reports a year such as 0002 after its first digit is typed, so a date can be
// present and well formed and still has to be refused.
test('a year that is half typed is no date', () => {
  form.fields = { ...fields, date: '0002-02-03' };
  saveJob();
  expect(lists.jobs).toEqual([]);
});
