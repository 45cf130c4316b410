/*
 * Checks how `matchMoney` brings payments and status into line when a saved form changes an
 * invoice. Each test starts from one invoice of 500 that was paid in cash, edits a draft of it and
 * passes the untouched version along for comparison. The first test also joins two such edits, as
 * when two people save before they hear of each other.
 */
import { expect, test } from 'vitest';
import { changedVersion, draftOf, joined } from '#core/record-versions';
import type { Doc } from '#core/types';
import { matchMoney } from './doc-money';

const paid: Doc = {
  id: 'd_1',
  number: 'INV-001',
  type: 'invoice',
  status: 'paid',
  sentAt: '2026-02-01T00:00:00Z',
  items: [{ id: 'l_1', desc: 'Gutter', qty: 1, price: 500 }],
  amountPaid: 500,
  payments: [{ id: 'rest_0', amount: 500, date: '2026-02-03T00:00:00Z', method: 'cash' }],
  _u: 1,
};

function edited(change: Partial<Doc>, time: number): Doc {
  const doc = { ...draftOf(paid), ...draftOf({ id: 'd_1', ...change }) };
  matchMoney(doc, paid);
  return changedVersion(paid, doc, time)!;
}

// Both edits correct the same payment and so give their correction the same id. Joined, the later
// one stands: 60 leaves a correction of -440, not -450 and -440 together.
test.each<[string, Partial<Doc>, Partial<Doc>, number]>([
  ['take a payment back', { status: 'sent' }, { status: 'sent' }, 0],
  ['correct a typing error', { amountPaid: 50 }, { amountPaid: 60 }, 60],
])('two people who %s at once do it once', (_what, one, other, left) => {
  const doc = joined(edited(one, 10), edited(other, 20));
  expect(doc).toMatchObject({ status: 'sent', amountPaid: left });
  expect(doc.payments?.map(({ amount }) => amount)).toEqual([500, left - 500]);
});

test.each<[string, Partial<Doc>, Doc['status']]>([
  ['that its customer has', {}, 'sent'],
  ['whose PDF was made', { sentAt: undefined, payToken: 't' }, 'sent'],
  ['that never left', { sentAt: undefined }, 'draft'],
])('a paid invoice %s owes again, with more work on it: %s', (_what, fields, status) => {
  const before = { ...paid, ...fields };
  // The lines now come to 590, which the 500 paid no longer covers.
  const doc = draftOf({ ...before, items: [...paid.items!, { desc: 'Tap', qty: 1, price: 90 }] });
  matchMoney(doc, before);
  expect(doc).toMatchObject({ status, amountPaid: 500 });
});

test('of money that was noted twice the card payment stays', () => {
  const charge = { id: 'c', amount: 500, date: '2026-02-03T01:00:00Z', method: 'stripe' };
  const twice: Doc = { ...paid, amountPaid: 1000, payments: [...paid.payments!, charge] };
  const doc = draftOf({ ...twice, amountPaid: 500 });
  matchMoney(doc, twice);
  // The first two entries are the listed payments, which stay as they are. The third takes back
  // the cash, because a charge is doubted last.
  expect(doc.payments?.slice(2)).toMatchObject([{ amount: -500, method: 'cash' }]);
});
