/*
 * Checks which jobs count as placeholders left by a quote's approval, and that the repair removes
 * them. Each case starts from one job that fits in every respect and changes a single thing, so a
 * failure points to the rule that broke.
 */
import { expect, test } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import {
  isLegacyApprovalPlaceholder,
  repairLegacyApprovalPlaceholders,
} from './approval-placeholders';

/**
 * 21:20 UTC on 1 March 2026. The placeholder's date of 2 March therefore matches only where local
 * time is at least 2 hours 40 minutes ahead of UTC.
 */
const APPROVED_AT = 1_772_400_000_000;

const QUOTE: Doc = {
  id: 'd1',
  number: 'QT-001',
  type: 'quote',
  status: 'approved',
  approvedAt: new Date(APPROVED_AT).toISOString(),
};

/**
 * Its id puts it 10 seconds after the approval, within the 15 allowed; the first case below uses
 * 20.
 */
const placeholder = (changes: Partial<Job> = {}): Job => ({
  id: `j_${APPROVED_AT + 10_000}`,
  date: '2026-03-02',
  time: '08:00',
  duration: '1 hr',
  status: 'confirmed',
  notes: 'From quote QT-001',
  price: 0,
  ...changes,
});

test.each<[string, Partial<Job>]>([
  ['was made later', { id: `j_${APPROVED_AT + 20_000}` }],
  ['was saved from the form with all its defaults', { _log: [{ t: 1, by: '', a: 'new' }] }],
  ['has other notes', { notes: 'From quote QT-001. Gate code 12' }],
  ['has a crew member', { assignedTo: 'c/1' }],
])('a job that %s is no placeholder', (_, changes) => {
  const job = placeholder(changes);
  expect(isLegacyApprovalPlaceholder({ ...QUOTE, jobId: job.id }, job)).toBe(false);
});

test('a placeholder goes, and its quote asks for a day again', () => {
  const job = placeholder();
  // The second job has no history either, but no quote points to it, so it must stay.
  hold('jobs', [job, { id: 'j2' }]);
  hold('docs', [{ ...QUOTE, jobId: job.id }]);
  expect(repairLegacyApprovalPlaceholders()).toBe(1);
  expect(lists.jobs.map(({ id }) => id)).toEqual(['j2']);
  expect(lists.docs[0]!.jobId).toBe('');
  expect(repairLegacyApprovalPlaceholders()).toBe(0);
});
