/*
 * Runs whole restores against an in-memory database and a fake backend. Each test builds a backup
 * from held lists, changes the state to stand for what came later, restores, and checks what the
 * lists hold then. Together they settle which later news survives a restore and how its time
 * stamps compete with deletes and incoming records. The setup signs the owner in and opens the
 * push gate, without which a restore is refused.
 */
import 'fake-indexeddb/auto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc, Payment, StoredRecord } from '#core/types';
import { FakeBackend } from '#data/backend-for-tests';
import { noteDelete } from '#data/known-deletes';
import { hold, lists } from '#data/lists';
import { setPushGate } from '#data/mode';
import { find, lastRestore, seed } from '#data/records';
import { OWNER_TAG_KEY, setSession } from '#data/session';
import { openStorage, writeText } from '#data/storage';
import { firstInvoiceId } from '#features/documents/invoice-from-job';
import { ask } from '#ui/dialogs';
import { backupRestore } from './backup-restore';
import { backupBuild } from './backup-snapshot';

// The cover below is a plain object, so nothing could really be painted into it.
vi.mock('#ui/paint');

const OWNER = '11111111-1111-4111-8111-111111111111';

beforeEach(async () => {
  vi.stubGlobal('fetch', new FakeBackend().fetch);
  vi.stubGlobal('location', { reload: vi.fn() });
  const cover = { addEventListener: vi.fn(), showModal: vi.fn(), remove: vi.fn() };
  vi.stubGlobal('document', { createElement: () => cover, body: { append: vi.fn() } });
  vi.mocked(ask).mockResolvedValue(true);
  await openStorage();
  setSession({ access_token: 'token', user: { id: OWNER } });
  writeText(OWNER_TAG_KEY, OWNER);
  setPushGate(true);
});

test('a restore leaves crew phones and property managers linked, and those who joined since', async () => {
  hold('custs', [{ id: 'c1', name: 'Cara' }]);
  hold('crew', [{ id: 'kim' }]);
  hold('railConnections', [
    { id: 'k', employeeId: 'kim', token: 'old' },
    { id: 'l', employeeId: 'lee', token: 'ended since' },
  ]);
  const backup = backupBuild();
  hold('custs', [{ id: 'c2', name: 'Added since' }]);
  // Both are missing from the backup's crew; only max still has a link by the time of the restore.
  hold('crew', [
    { id: 'max', name: 'Max', msgs: [{ id: 'm1', text: 'Hi', mine: false, at: 1 }] },
    { id: 'lee' },
  ]);
  hold('railConnections', [
    { id: 'k', employeeId: 'kim', token: 'renewed' },
    { id: 'm', employeeId: 'max', token: 'linked since' },
  ]);

  // A pull is under way: the restore waits for its end.
  setPushGate(false);
  // True also shows that the wait for the pull came first: with `_sbPulled` still false, the
  // answer would be false.
  expect(await backupRestore(backup)).toBe(true);
  expect(lists.custs).toMatchObject([{ id: 'c1' }]);
  // kim comes from the backup, max is added by `membersSince`, and lee goes because no current
  // link names him.
  expect(lists.crew).toMatchObject([{ id: 'kim' }, { id: 'max', msgs: [{ text: 'Hi' }] }]);
  expect(lists.railConnections.map(({ id, token }) => [id, token])).toEqual([
    ['k', 'renewed'],
    ['m', 'linked since'],
  ]);
});

test('what has happened outside the business since the backup stays', async () => {
  const pending = [{ id: 'p1', label: 'site' as const, pending: true }];
  const uploaded = [{ id: 'p1', label: 'site' as const, url: 'https://images/p1' }];
  const cash: Payment = { id: 'cash', amount: 20, date: '2026-02-02', method: 'cash' };
  const card: Payment = { id: 'card', amount: 30, date: '2026-02-03', method: 'stripe' };
  const quote: Doc = { id: 'q1', type: 'quote', number: 'QT-001' };
  const invoice: Doc = { id: 'i1', type: 'invoice', number: 'INV-001', status: 'sent' };
  const items = [{ desc: 'Gutter', qty: 1, price: 100 }];
  hold('jobs', [{ id: 'j1', status: 'done', photos: pending }, { id: 'j2' }]);
  hold('docs', [quote, { ...invoice, items }]);
  hold('exps', [{ id: 'e1', receiptPending: 'r1' }]);
  const backup = backupBuild();
  hold('jobs', [{ id: 'j1', status: 'paid', photos: uploaded }, { id: 'j2' }]);
  hold('docs', [
    { ...quote, invoicedId: 'q1_inv' },
    { ...invoice, items, payments: [cash, card], amountPaid: 50 },
    { ...invoice, id: 'q1_inv', number: 'INV-002', customerName: 'Cara', payments: [cash, card] },
  ]);
  hold('exps', [{ id: 'e1', receiptUrl: 'https://images/r1' }]);

  await backupRestore(backup);
  // Only INV-002 is unknown to the backup, so its card payment of 30 is named; its cash and the
  // card payment on INV-001 are not.
  expect(vi.mocked(ask).mock.lastCall![0]).toMatch(/invoices: \$30\.00 for INV-002 · Cara\.$/);
  // `toEqual` ignores keys that are undefined, which is how `withPhotos` clears `pending`.
  expect(lists.jobs[0]!.photos).toEqual(uploaded);
  expect(lists.exps).toMatchObject([{ receiptUrl: 'https://images/r1', receiptPending: null }]);
  // The backup knew neither payment on i1: the 30 by card stays, the 20 in cash goes, and
  // `amountPaid` drops from 50 to 30.
  expect(lists.docs).toMatchObject([quote, { payments: [card], amountPaid: 30, status: 'sent' }]);
  // Under the same id an invoice would bring back what was paid on the one that went.
  expect(firstInvoiceId(lists.docs[0]!)).toBe(`q1_inv${lastRestore()}`);
});

test('after a restore falls due again what it has taken back, but no older news comes back', async () => {
  hold('jobs', []);
  const backup = backupBuild();
  const before = Date.now();
  const made: StoredRecord[] = [{ id: 'next' }, { id: 'reported' }];
  hold('jobs', made);
  await backupRestore(backup);
  expect(lists.jobs).toEqual([]);
  seed('jobs', { id: 'next' });
  // Stamped before the restore began, this counts as older than the delete and stays out, while
  // the unstamped one above gets in.
  seed('jobs', { id: 'reported' }, before - 1);
  expect(lists.jobs).toEqual([{ id: 'next', _u: expect.any(Number) }]);
  expect(lists.jobs[0]!._u).toBeGreaterThan(before);
});

test('a second restore counts as later than the first, though that one’s clock was ahead', async () => {
  hold('jobs', []);
  const backup = backupBuild();
  const ahead = Date.now() + 3_600_000;
  hold('settings', [{ id: 'restore', restoredAt: ahead }]);
  // The delete lies an hour ahead of this clock. A restore stamped with the plain current time
  // would lose to it, and the record seeded below would stay away.
  noteDelete('jobs', 'next', ahead);
  await backupRestore(backup);
  seed('jobs', { id: 'next' });
  expect(find('jobs', 'next')).toBeDefined();
});
