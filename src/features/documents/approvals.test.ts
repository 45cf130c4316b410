import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc } from '#core/types';
import { lists } from '#data/lists';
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

vi.mock('#data/store', async (original) => ({ ...(await original<object>()), save: vi.fn() }));
vi.mock('#features/schedule/schedule', () => ({ renderWeek: vi.fn() }));
vi.mock('#services/notifications', () => ({ desktopNotify: vi.fn() }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));
vi.mock('./doc-list', () => ({ renderDocs: vi.fn() }));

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
  lists.docs = [quote, invoice];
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

test('a link that finds no connection is registered later, unless its document is gone', async () => {
  fetchDouble.mockRejectedValue(new TypeError('Failed to fetch'));
  expect(await ensureApprovalTokenSaved(quote)).toBe('queued');
  expect(await ensureApprovalTokenSaved(quote)).toBe('queued');
  generateApprovalToken('d_gone');
  await vi.waitFor(() => expect(queue()).toEqual(['d_1', 'd_gone']));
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

test('only quotes that still wait for an answer are asked for, some at a time', async () => {
  const sent = Array.from({ length: 120 }, (_, n) => ({
    ...quote,
    id: `d_${n}`,
    approvalToken: `token-${n}`,
  }));
  lists.docs = [
    ...sent,
    { ...quote, id: 'd_invoiced', approvalToken: 'invoiced', invoicedId: 'd_2' },
    { ...quote, id: 'd_draft', approvalToken: 'draft', status: 'draft' },
  ];
  const groups: number[] = [];
  fetchDouble.mockImplementation(async (address) => {
    const filter = new URL(address, 'http://backend').searchParams.get('token') ?? '';
    const tokens = filter.replace(/^in\.\(|\)$/g, '').split(',');
    groups.push(tokens.length);
    // Meanwhile the owner marks one of them approved by hand.
    lists.docs = lists.docs.map((doc) =>
      doc.id === 'd_110' ? { ...doc, status: 'approved' } : doc,
    );
    // One group fails: the others count all the same.
    if (tokens.includes('token-60')) return new Response('too busy', { status: 503 });
    return Response.json(
      ['token-7', 'token-60', 'token-110', 'token-119']
        .filter((token) => tokens.includes(token))
        .map((token) => ({ token, approved_at: '2026-08-01T00:00:00Z' })),
    );
  });
  await pollApprovals();
  expect(groups).toEqual([50, 50, 20]);
  expect(lists.docs.filter((doc) => doc.approvedExternal).map(({ id }) => id)).toEqual([
    'd_7',
    'd_119',
  ]);
  expect(desktopNotify).toHaveBeenCalledTimes(2);
  expect(desktopNotify).toHaveBeenCalledWith(
    expect.objectContaining({ body: 'Quote QT-001 was approved by Anna', id: 'qad_7' }),
  );

  lists.docs = [];
  await pollApprovals();
  expect(fetchDouble).toHaveBeenCalledTimes(3);
});
