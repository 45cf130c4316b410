/*
 * Checks how approvals given on the web reach the quotes, either by polling the backend or through
 * changes pulled from another device. approve makes a fake fetch answer like the backend,
 * including its filter on time; pollApprovals or approvalsPulled then works on quotes held in the
 * lists. The tests compare the resulting documents and the messages shown. What was heard outlives
 * a single poll, so the signed-in user and the order of polls matter.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import { approvalsPulled, pollApprovals } from './approvals';

vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));

const quote: Doc = {
  id: 'd_1',
  number: 'QT-001',
  type: 'quote',
  status: 'sent',
  approvalToken: 'token-1',
  customerName: 'Anna',
};

const fetchDouble = vi.fn<(address: string) => Promise<Response>>();

beforeEach(() => {
  vi.clearAllMocks();
  // mockReset also drops the answers that approve set for the test before.
  vi.stubGlobal('fetch', fetchDouble.mockReset());
  setSession({ access_token: 'token', user: { id: 'me' } });
});

/** Customers approve quotes; the backend answers with what is new since the time that is asked for. */
function approve(...rows: { id: string; token?: string; total?: string | null }[]): void {
  // Each row changes one second after the one before it, from 00 on, so a later poll can be asked
  // for newer rows only. The place fills a single digit, which is enough for ten rows.
  const answers = rows.map(({ id, token = 'token-1', total = null }, place) => ({
    quote_id: id,
    token,
    approved_at: '2026-08-01T00:00:00Z',
    approved_total: total,
    changed_at: `2026-08-01T00:00:0${place}Z`,
  }));
  fetchDouble.mockImplementation(async (address) => {
    // The first poll sends no changed_at, and each row is greater than ''. Later the 'gt.' texts
    // are compared as strings, which works because the times share one format.
    const after = new URL(address, 'http://backend').searchParams.get('changed_at') ?? '';
    return Response.json(answers.filter(({ changed_at }) => `gt.${changed_at}` > after));
  });
}

test.each<{ what: string; doc?: Partial<Doc>; total?: string; token?: string; becomes: object }>([
  {
    what: 'sent',
    becomes: { status: 'approved', approvedExternal: true, approvedAt: '2026-08-01T00:00:00Z' },
  },
  { what: 'edited elsewhere since', doc: { status: 'draft' }, becomes: { status: 'approved' } },
  { what: 'sent at that price', total: '313.50', becomes: { status: 'approved' } },
  { what: 'dearer by now', total: '300.00', becomes: { status: 'sent', approvedTotal: 300 } },
  {
    what: 'approved, with a line on top by now',
    doc: { status: 'approved', approvedExternal: true, approvedTotal: 300 },
    total: '300.00',
    becomes: { status: 'sent', approvedTotal: 300 },
  },
  { what: 'invoiced', doc: { invoicedId: 'd_2' }, becomes: { status: 'sent' } },
  { what: 'sent again with another link', token: 'token-0', becomes: { status: 'sent' } },
])('the approval of a quote that is $what', async ({ doc, becomes, ...row }) => {
  // What was heard is kept in the module for one owner. A new user for each case makes it start
  // empty; otherwise the row would count as old and not be sent again.
  setSession({ access_token: 'token', user: { id: `me ${Math.random()}` } });
  // 285 plus 10% is 313.50, the price that the totals in the table are measured against.
  const items = [{ desc: 'Tap', qty: '1', price: '285' }];
  hold('docs', [{ ...quote, gst: '10', items, ...doc }]);
  approve({ id: 'd_1', ...row });
  await pollApprovals();
  // The second poll must change nothing and tell nothing twice.
  await pollApprovals();
  expect(lists.docs).toMatchObject([becomes]);
  const isApproved = lists.docs[0]?.status === 'approved';
  expect(desktopNotify).toHaveBeenCalledTimes(isApproved ? 1 : 0);
  // A differing price is told only when it isn't noted on the quote yet. The case that starts with
  // approvedTotal 300 therefore goes back to 'sent' without a message.
  expect(vi.mocked(toast).mock.calls.flat()).toEqual(
    isApproved
      ? ['Quote QT-001 approved by customer! ✅']
      : row.total && !doc?.approvedTotal
        ? ['Quote QT-001 was approved at $300.00, not $313.50']
        : [],
  );
});

test('each approval is sent once, and holds for a quote that arrives or is put back later', async () => {
  hold('docs', []);
  approve({ id: 'd_1' }, { id: 'd_3', token: 'token-3' });
  await pollApprovals();
  hold('docs', [quote]);
  // The backend has nothing new by now, so this approval can come only from the rows kept since
  // the first poll.
  await pollApprovals();
  expect(lists.docs[0]?.status).toBe('approved');
  // As if an older edit had come in from another device: the kept approval must be applied again.
  hold('docs', [{ ...quote, status: 'draft' }]);
  await pollApprovals();
  expect(lists.docs[0]?.status).toBe('approved');
  // '=gt' is part of the search because the bare name changed_at is also in the list of selected
  // columns.
  const asked = fetchDouble.mock.calls.map(([address]) => address.includes('changed_at=gt'));
  expect(asked).toEqual([false, true, true]);
});

test('a yes by phone to the price of today makes an older one on the web old news', () => {
  // The first quote was approved by hand and is passed over in silence. The second is still
  // 'sent', so its price of 440 is told against today's, which is $0.00 because the quote has no
  // items.
  hold('docs', [
    { ...quote, status: 'approved', approvedExternal: false, approvedTotal: 440 },
    { ...quote, id: 'd_2', number: 'QT-002', approvedExternal: false, approvedTotal: 440 },
  ]);
  approvalsPulled(lists.docs.map((doc) => ({ ...doc, status: 'sent', approvedTotal: undefined })));
  expect(vi.mocked(toast).mock.calls).toEqual([
    ['Quote QT-002 was approved at $440.00, not $0.00'],
  ]);
});

// Without gst the price is also the total. 285 matches what was approved and is announced; 900
// doesn't, and then the status makes no difference to the message.
test.each([
  ['285', 'approved', 'Quote QT-001 approved by customer! ✅'],
  ['900', 'approved', 'Quote QT-001 was approved at $285.00, not $900.00'],
  ['900', 'sent', 'Quote QT-001 was approved at $285.00, not $900.00'],
] as const)(
  'an approval heard of elsewhere, of a quote that is $%s and %s by now',
  (price, status, message) => {
    const corrected = { ...quote, items: [{ desc: 'Tap', qty: '1', price }] };
    // A property manager's yes to another price comes without the mark of the web page.
    const approved = { status, approvedExternal: status === 'approved', approvedTotal: 285 };
    hold('docs', [{ ...corrected, ...approved }]);
    // The list holds the quote as it is after the pull, and the argument is how it was before,
    // without any approved price.
    approvalsPulled([corrected]);
    expect(vi.mocked(toast).mock.calls).toEqual([[message]]);
  },
);
