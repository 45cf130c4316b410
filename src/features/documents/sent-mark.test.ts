import { expect, test } from 'vitest';
import { hold, lists } from '#data/lists';
import { autoMarkSent } from './sent-mark';

test('only the first send marks an invoice sent and closes its job', () => {
  hold('docs', [{ id: 'd_1', number: 'INV-001', type: 'invoice', status: 'draft', jobId: 'j_1' }]);
  hold('jobs', [{ id: 'j_1', status: 'done' }]);
  autoMarkSent('d_1');
  const [sent] = lists.docs;
  expect(sent).toMatchObject({ status: 'sent', sentAt: expect.any(String), _log: [{ a: 'sent' }] });
  expect(lists.jobs[0]?.status).toBe('invoiced');
  hold('jobs', [{ id: 'j_1', status: 'done' }]);
  autoMarkSent('d_1');
  expect(lists.docs[0]).toBe(sent);
  expect(lists.jobs[0]?.status).toBe('done');
});
