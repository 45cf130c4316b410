import { beforeEach, expect, test, vi } from 'vitest';
import { addDays, todayStr } from '#core/days';
import type { Doc } from '#core/types';
import { hold, lists } from '#data/lists';
import { setSession } from '#data/session';
import { readText, removeKey, storedKeys } from '#data/storage';
import { toast } from '#ui/message-bar';
import {
  ensureApprovalTokenSaved,
  flushPendingApprovals,
  generateApprovalToken,
} from './customer-links';
import { repairDocNumberClashes } from './doc-repairs';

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
  const payToken = lists.docs[1]!.payToken;
  expect(payToken).toMatch(/^[0-9a-f]{48}$/);
  expect(await ensureApprovalTokenSaved(lists.docs[1]!)).toBe(true);
  expect(registered()).toEqual([
    'me_d_1 token-1 pending',
    `me_d_2 ${payToken} pay`,
    `me_d_2 ${payToken} pay`,
  ]);
});

test('an invoice has its new due day before its link and its PDF are made', async () => {
  hold('docs', [{ ...invoice, date: '2026-02-03', dueDate: '2026-02-10' }]);
  await ensureApprovalTokenSaved(lists.docs[0]!);
  expect(lists.docs[0]!.dueDate).toBe(addDays(todayStr(), 7));
});

test('of what devices give out at once, the one stands that the backend heard of first', async () => {
  const given = { token: 'first', number: 'INV-007' };
  fetchDouble.mockImplementation(async () => Response.json([given], { status: 201 }));
  expect(await ensureApprovalTokenSaved(invoice)).toBe(true);
  expect(lists.docs[1]).toMatchObject({ payToken: 'first', number: 'INV-007' });
});

test('a number that the backend has accepted is no older draft’s any more', async () => {
  const older = { ...invoice, id: 'd_1' };
  await ensureApprovalTokenSaved(invoice);
  hold('docs', [older, lists.docs[1]!]);
  repairDocNumberClashes();
  expect(lists.docs.map(({ number }) => number)).toEqual(['INV-002', 'INV-001']);
});

test('a draft takes the next number when another invoice went out with its own', async () => {
  const given = ['INV-001', 'INV-002'];
  fetchDouble.mockImplementation(async (_address, { body }) => {
    const { number } = JSON.parse(String(body)) as { number?: string };
    return given.includes(number ?? '')
      ? Response.json({ message: 'duplicate key … "vlm_approvals_number"' }, { status: 409 })
      : new Response(null, { status: 201 });
  });
  expect(await ensureApprovalTokenSaved(invoice)).toBe(true);
  expect(lists.docs[1]!.number).toBe('INV-003');

  // Its PDF was shared offline: the customer knows it by that number.
  hold('docs', [{ ...invoice, numberGiven: true }]);
  expect(await ensureApprovalTokenSaved(lists.docs[0]!)).toBe(true);
  expect(lists.docs[0]!.number).toBe('INV-001');
  expect(toast).not.toHaveBeenCalled();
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
