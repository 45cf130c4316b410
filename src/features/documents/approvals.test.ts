import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { readText, removeKey, storedKeys } from '#data/storage';
import { desktopNotify } from '#services/notifications';
import { toast } from '#ui/message-bar';
import {
  ensureApprovalTokenSaved,
  flushPendingApprovals,
  generateApprovalToken,
  pollApprovals,
} from './approvals';

vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));

interface LinkRow {
  id: string;
  token: string;
  status: string;
  metadata: object;
}

const quote: Doc = {
  id: 'd_1',
  number: 'QT-001',
  type: 'quote',
  status: 'sent',
  approvalToken: 'token-1',
  customerName: 'Anna',
};
const invoice: Doc = { id: 'd_2', number: 'INV-001', type: 'invoice', status: 'draft' };

const fetchDouble = vi.fn<(address: string, options: RequestInit) => Promise<Response>>();

/** The links that the backend was told, each by its document and token. */
function registered(): string[] {
  return fetchDouble.mock.calls
    .map(([, { body }]) => JSON.parse(String(body)) as LinkRow)
    .map(({ id, token, status }) => `${id} ${token} ${status}`);
}

function queue(): unknown {
  return JSON.parse(readText('quorvel_pending_approvals_me') ?? '[]');
}

beforeEach(() => {
  vi.clearAllMocks();
  for (const key of storedKeys()) removeKey(key);
  vi.stubGlobal('fetch', fetchDouble.mockReset());
  fetchDouble.mockImplementation(async () => new Response(null, { status: 201 }));
  setSession({ access_token: 'token', user: { id: 'me' } });
  hold('docs', [quote, invoice]);
});

test('a link is made once, and the one that another device has handed out stands', async () => {
  const opened = { ...quote, approvalToken: undefined };
  expect(await ensureApprovalTokenSaved(opened)).toBe(true);
  expect(await ensureApprovalTokenSaved(invoice)).toBe(true);
  const payToken = lists.docs[1].payToken;
  expect(payToken).toMatch(/^[0-9a-f]{48}$/);
  expect(await ensureApprovalTokenSaved(lists.docs[1])).toBe(true);
  expect(registered()).toEqual([
    'me_d_1 token-1 pending',
    `me_d_2 ${payToken} pay`,
    `me_d_2 ${payToken} pay`,
  ]);
});

test('of two links that devices make at once, the one stands that the backend heard of first', async () => {
  fetchDouble.mockImplementation(async () => Response.json([{ token: 'first' }], { status: 201 }));
  expect(await ensureApprovalTokenSaved(invoice)).toBe(true);
  expect(lists.docs[1].payToken).toBe('first');
});

test('a link that finds no connection is registered later, unless its document is gone', async () => {
  fetchDouble.mockRejectedValue(new TypeError('Failed to fetch'));
  expect(await ensureApprovalTokenSaved(quote)).toBe('queued');
  expect(await ensureApprovalTokenSaved(quote)).toBe('queued');
  generateApprovalToken('d_gone');
  await expect.poll(queue).toEqual(['d_1', 'd_gone']);
  expect(toast).not.toHaveBeenCalled();

  fetchDouble.mockClear().mockImplementation(async () => new Response('busy', { status: 503 }));
  await flushPendingApprovals();
  expect(toast).toHaveBeenCalledExactlyOnceWith('Token save failed: 503 busy');
  expect(queue()).toEqual(['d_1']);
  fetchDouble.mockImplementation(async () => new Response(null, { status: 201 }));
  await Promise.all([flushPendingApprovals(), flushPendingApprovals()]);
  expect(queue()).toEqual([]);
  expect(registered()).toEqual(['me_d_1 token-1 pending', 'me_d_1 token-1 pending']);
});

/** Customers approve quotes; the backend answers with what is new since the time that is asked for. */
function approve(...rows: { id: string; token?: string; total?: string | null }[]): void {
  const answers = rows.map(({ id, token = 'token-1', total = null }, place) => ({
    quote_id: id,
    token,
    approved_at: '2026-08-01T00:00:00Z',
    approved_total: total,
    changed_at: `2026-08-01T00:00:0${place}Z`,
  }));
  fetchDouble.mockImplementation(async (address) => {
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
  setSession({ access_token: 'token', user: { id: `me ${Math.random()}` } });
  const items = [{ desc: 'Tap', qty: '1', price: '285' }];
  hold('docs', [{ ...quote, gst: '10', items, ...doc }]);
  approve({ id: 'd_1', ...row });
  await pollApprovals();
  await pollApprovals();
  expect(lists.docs).toMatchObject([becomes]);
  const isApproved = lists.docs[0]?.status === 'approved';
  expect(desktopNotify).toHaveBeenCalledTimes(isApproved ? 1 : 0);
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
  await pollApprovals();
  expect(lists.docs[0]?.status).toBe('approved');
  hold('docs', [{ ...quote, status: 'draft' }]);
  await pollApprovals();
  expect(lists.docs[0]?.status).toBe('approved');
  const asked = fetchDouble.mock.calls.map(([address]) => address.includes('changed_at=gt'));
  expect(asked).toEqual([false, true, true]);
});
