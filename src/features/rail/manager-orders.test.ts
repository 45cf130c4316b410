/*
 * Checks which quotes a property manager's yes approves, and at what price. Places in the log
 * decide, not clocks: what counts is the last price that landed on the same connection before the
 * yes. A quote that never landed there but was sent is judged by its last known total, or else its
 * present one. `railTakeApprovals` then goes over the noted approvals again.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Job } from '#core/types';
import { hold, lists } from '#data/lists';
import { amend, change } from '#data/records';
import { toast } from '#ui/message-bar';
import { railApplyStatusChanged, railTakeApprovals } from './manager-orders';

const HOUR = 3_600_000;
/**
 * An approval leaves a 'quote-pending' job's status alone, so what `sayYes` returns here depends
 * on the quote.
 */
const job: Job = { id: 'j_1', railRepairId: 'r1', status: 'quote-pending', _u: 1 };
const items = [{ id: 'l1', desc: 'Tap', qty: '1', price: '550' }];
const quote: Doc = { id: 'd', number: 'QT-1', type: 'quote', status: 'sent', jobId: 'j_1', items };

const landed = (seq: number, total: number, connection = 'pm') => ({
  connection,
  seq,
  total,
  as: `${total}`,
});

/** They say yes with the fifth event of the log. */
const sayYes = (seq = 5) =>
  railApplyStatusChanged(
    { repair_id: 'r1', status: 'approved' },
    { connection: 'pm', seq, at: new Date().toISOString() },
  );

beforeEach(() => {
  vi.clearAllMocks();
  hold('jobs', [job]);
});

const APPROVED = 'Quote APPROVED by your PM — needs scheduling';
const OTHER_PRICE = 'Quote QT-1 was approved at $165.00, not $550.00';

// The yes is event 5. With landings of 165 at 4 and 550 at 6 they had seen 165, so the quote stays
// as sent.
test.each<[string, Partial<Doc>, Doc['status'], string?]>([
  ['that they have', { railLanded: [landed(4, 550)] }, 'approved', APPROVED],
  ['dearer by now', { railLanded: [landed(4, 165)] }, 'sent', OTHER_PRICE],
  [
    'whose new price came after it',
    { railLanded: [landed(4, 165), landed(6, 550)] },
    'sent',
    OTHER_PRICE,
  ],
  ['that came after it', { railLanded: [landed(6, 550)] }, 'sent'],
  ['from an earlier link', { railLanded: [landed(9, 165, 'old')] }, 'sent', OTHER_PRICE],
  ['that went by e-mail', {}, 'approved', APPROVED],
  ['that is still being written', { status: 'draft' }, 'draft'],
  ['that is invoiced', { invoicedId: 'd_2' }, 'sent'],
  ['that was withdrawn', { status: 'void' }, 'void'],
])('a yes and a quote %s', (_which, fields, status, message) => {
  // The device's clock is an hour ahead.
  hold('docs', [{ ...quote, ...fields, _u: Date.now() + HOUR }]);
  expect(sayYes()).toBe(!!message);
  // The second pass must not repeat a message: exactly one is expected, or none.
  railTakeApprovals();
  expect(lists.docs[0]!.status).toBe(status);
  expect(vi.mocked(toast).mock.calls.flat()).toEqual(message ? [message] : []);
});

test('a yes counts when only later it’s known that the quote had arrived', () => {
  hold('docs', [{ ...quote, status: 'draft' }]);
  // False, but the yes is noted on the job all the same, which lets the sweep take it up later.
  expect(sayYes()).toBe(false);
  amend('docs', 'd', { status: 'sent', railLanded: [landed(4, 550)] });
  railTakeApprovals();
  expect(lists.docs[0]).toMatchObject({ status: 'approved', approvedByPM: true });
});

test('a second yes, to the new price, counts', () => {
  hold('docs', [{ ...quote, railLanded: [landed(4, 165)] }]);
  sayYes();
  change('docs', 'd', { railLanded: [landed(4, 165), landed(6, 550)] });
  // Event 7 comes after the landing at 6, so now 550 is the price they saw.
  sayYes(7);
  expect(lists.docs[0]).toMatchObject({ status: 'approved', approvedTotal: 550 });
});
