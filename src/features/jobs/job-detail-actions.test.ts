import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { JOB_ACTIONS } from './job-detail-actions';

const invoice: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice' };
const quote: Doc = { id: 'd_2', number: 'QT-001', type: 'quote' };

test.each<[Partial<Job>, { invoice?: Doc; quote?: Doc }, string[]]>([
  [{ status: 'pending' }, {}, ['Done', 'Confirm', 'Quote', 'Invoice', 'Edit']],
  [{ status: 'confirmed' }, {}, ['Done', 'Quote', 'Invoice', 'Edit']],
  [{ status: 'quote-pending' }, {}, ['Done', 'Quote', 'Invoice', 'Edit']],
  [{ status: 'quote-pending' }, { quote }, ['Done', 'Invoice', 'Send Quote', 'Edit']],
  [{ status: 'cancelled' }, {}, ['Done', 'Invoice', 'Edit']],
  [{ status: 'done' }, {}, ['Re-open', 'Invoice', 'Edit']],
  [{ status: 'invoiced' }, { invoice }, ['Re-open', 'Invoice', 'Send Invoice', 'Edit']],
  [{ status: 'paid' }, { invoice }, ['Invoice', 'Send Invoice', 'Edit']],
  [{ status: 'finalised' }, {}, ['Invoice', 'Edit']],
  [
    { status: 'done', seriesId: 's_1', sourceEmail: 'Hi' },
    {},
    ['Re-open', 'Invoice', 'Del Series', 'Original Email', 'Edit'],
  ],
])('%j offers its next steps', (fields, docs, expected) => {
  const open = { job: { id: 'j_1', ...fields }, invoice: undefined, quote: undefined, ...docs };
  const shown = JOB_ACTIONS.filter(({ when }) => !when || when(open));
  expect(shown.map(({ label }) => label)).toEqual(expected);
});
