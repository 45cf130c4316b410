/*
 * Runs noteTry and autoMarkSent against records that hold puts straight into lists, then reads the
 * documents and jobs back. A send touches both lists: the document gets its stamps, and an invoice
 * then closes its job through endBilledJob. The last table plays two devices, joining a send with
 * an edit that it hadn't heard of.
 */
import { expect, test, vi } from 'vitest';
import { joined } from '#core/record-versions';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { change } from '#data/records';
import { autoMarkSent, noteTry } from './sent-mark';

// The second call finds the status sent, so autoMarkSent passes on the same sentTotal and returns
// before endBilledJob: the document stays the very same object, and the job that was put back to
// done stays done.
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

// noteTry turns a cancelled quote back into a draft, and only a draft gets the stamps. An approved
// one keeps its status through both calls.
test.each([
  ['draft', 'sent', true],
  ['cancelled', 'sent', true],
  ['approved', 'approved', undefined],
] as const)('a quote that is %s is %s once it went out', (status, then, sendTried) => {
  hold('docs', [{ id: 'd_1', number: 'QT-001', type: 'quote', status }]);
  noteTry(lists.docs[0]!);
  expect(lists.docs[0]!.sendTried).toBe(sendTried);
  autoMarkSent('d_1');
  expect(lists.docs[0]!.status).toBe(then);
  expect(lists.docs[0]!.sendTried).toBeFalsy();
});

// endBilledJob is called for a sent invoice only, so a quote on the same job leaves it confirmed.
test('a quote for extra work ends no job whose invoice is only a draft', () => {
  const invoice: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice', status: 'draft' };
  const quote: Doc = { ...invoice, id: 'd_2', number: 'QT-001', type: 'quote' };
  hold('docs', [
    { ...invoice, jobId: 'j_1' },
    { ...quote, jobId: 'j_1' },
  ]);
  hold('jobs', [{ id: 'j_1', status: 'confirmed' }]);
  autoMarkSent('d_2');
  expect(lists.docs[1]?.status).toBe('sent');
  expect(lists.jobs[0]?.status).toBe('confirmed');
});

// An edit is lost to the later send where autoMarkSent hands its field to putAnew: type and number
// for both kinds, and on an invoice also customer, address and dates.
test.each<[Doc['type'], changed: Partial<Doc>, stands: boolean]>([
  ['invoice', { date: '2026-03-01', dueDate: '2026-03-08' }, false],
  ['invoice', { customerId: 'c_2', customerName: 'Gus', phone: '0491 570 156' }, false],
  ['invoice', { siteAddress: '2 Elm St' }, false],
  ['invoice', { type: 'quote' }, false],
  ['invoice', { visitNotes: 'Gate code 4471' }, true],
  ['quote', { type: 'invoice', number: 'INV-009' }, false],
  ['quote', { customerName: 'Gus' }, true],
])('an %s goes out, and somebody had set %o without signal: stands %s', (type, changed, stands) => {
  vi.useFakeTimers({ now: new Date(2026, 1, 4, 9) });
  const customer = { customerId: null, customerName: 'Flo' };
  const draft: Doc = { id: 'd', number: 'N-001', type, status: 'draft', ...customer };
  hold('docs', [draft]);
  const unheard = change('docs', 'd', changed)!;
  vi.setSystemTime(new Date(2026, 1, 4, 10));
  hold('docs', [draft]);
  autoMarkSent('d');
  const sent = lists.docs[0]!;
  expect({ ...joined(sent, unheard), _when: 0 }).toEqual({
    ...sent,
    ...(stands && changed),
    _when: 0,
  });
  vi.useRealTimers();
});
