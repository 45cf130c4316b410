/*
 * Checks which buttons a job's screen offers, and in what order, for different statuses and
 * documents. Each case builds an open job, filters JOB_ACTIONS by their conditions as they stand,
 * and compares the labels that remain.
 */
import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { JOB_ACTIONS } from './job-detail-actions';

const invoice: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice' };
const quote: Doc = { id: 'd_2', number: 'QT-001', type: 'quote' };

// The two 'quote-pending' cases differ only in the quote: without one 'Quote' is offered once
// more, with one 'Send Quote' takes over.
test.each<[Partial<Job>, { invoice?: Doc; quote?: Doc }, string[]]>([
  [
    { status: 'pending' },
    {},
    ['Done', 'Confirm', 'Quote', 'Invoice', '+ Expense', 'Diary', 'Edit'],
  ],
  [{ status: 'confirmed' }, {}, ['Done', 'Quote', 'Invoice', '+ Expense', 'Diary', 'Edit']],
  [{ status: 'quote-pending' }, {}, ['Done', 'Quote', 'Invoice', '+ Expense', 'Diary', 'Edit']],
  [
    { status: 'quote-pending' },
    { quote },
    ['Done', 'Invoice', '+ Expense', 'Send Quote', 'Diary', 'Edit'],
  ],
  [{ status: 'cancelled' }, {}, ['Done', 'Invoice', '+ Expense', 'Diary', 'Edit']],
  [{ status: 'done' }, {}, ['Re-open', 'Invoice', '+ Expense', 'Diary', 'Edit']],
  [
    { status: 'invoiced' },
    { invoice },
    ['Re-open', 'Invoice', '+ Expense', 'Send Invoice', 'Diary', 'Edit'],
  ],
  [{ status: 'paid' }, { invoice }, ['Invoice', '+ Expense', 'Send Invoice', 'Diary', 'Edit']],
  [{ status: 'finalised' }, {}, ['Invoice', '+ Expense', 'Diary', 'Edit']],
  [
    { status: 'done', seriesId: 's_1', sourceEmail: 'Hi' },
    {},
    ['Re-open', 'Invoice', '+ Expense', 'Diary', 'Del Series', 'Original Email', 'Edit'],
  ],
])('%j offers its next steps', (fields, docs, expected) => {
  // The documents of the case come last, so they replace the undefined ones. isDue is left out
  // because it changes only the look of 'Invoice', not whether it is offered.
  const open = { job: { id: 'j_1', ...fields }, invoice: undefined, quote: undefined, ...docs };
  const shown = JOB_ACTIONS.filter(({ when }) => !when || when(open));
  expect(shown.map(({ label }) => label)).toEqual(expected);
});
