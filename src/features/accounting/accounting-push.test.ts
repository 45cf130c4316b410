/*
 * Checks how invoices reach the accounting service, both by button and by themselves after an
 * e-mail. The real push code runs against a mocked callXero, and the results are read from the
 * held lists and the messages. The set of announced failure kinds lives in the push module and
 * isn't cleared between tests.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Doc } from '#core/types';
import { BIZ } from '#data/business';
import { hold, lists } from '#data/lists';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { callXero, noteLink, xeroUnsyncedInvoices } from './accounting-link';
import { autoSendXeroOnIssue, sendInvoiceToXero } from './accounting-push';

vi.mock('#core/waits', () => ({ wait: async () => {} }));
// Only the backend call and the status refresh are replaced. noteLink and xeroUnsyncedInvoices
// stay real, so the tests work on the same link note and lists as the push code.
vi.mock('./accounting-link', async (original) => ({
  ...(await original<object>()),
  callXero: vi.fn(),
  updateXeroUI: vi.fn(async () => true),
}));
vi.mock('#features/documents/doc-viewer', () => ({ viewDoc: vi.fn() }));

const invoice: Doc = { id: 'd_1', number: 'INV-001', type: 'invoice', status: 'draft' };
/**
 * Its xeroInvoiceId makes the automatic send pass it over, which is why it never appears among the
 * failures.
 */
const linked: Doc = { ...invoice, id: 'd_0', xeroInvoiceId: 'x0' };

function answer(reply: object, status = 200): void {
  vi.mocked(callXero).mockImplementation(async () => Response.json(reply, { status }));
}

beforeEach(() => {
  vi.clearAllMocks();
  BIZ.autoXero = undefined;
  hold('docs', [linked, invoice, { ...invoice, id: 'd_2', number: 'INV-002' }]);
});

test('failures stay with their invoices, are announced once a kind, and go with a later success', async () => {
  answer({ error: 'xero_rejected', detail: 'No such account' }, 422);
  // Two of the three invoices are sent and fail with the same kind, xero_rejected, so both get a
  // note but only one message appears.
  await Promise.all(lists.docs.map(autoSendXeroOnIssue));
  expect(xeroUnsyncedInvoices().map(({ number, xeroError }) => [number, xeroError])).toEqual([
    ['INV-001', 'Xero rejected it: No such account'],
    ['INV-002', 'Xero rejected it: No such account'],
  ]);
  vi.mocked(callXero).mockRejectedValue(new TypeError('Failed to fetch'));
  // A lost answer is another kind of failure, so it's announced although INV-002 has failed
  // before.
  await autoSendXeroOnIssue(lists.docs[2]!);
  expect(vi.mocked(toast).mock.calls).toEqual([
    ['Not sent to Xero — Xero rejected it: No such account'],
    ['No answer from Xero — send the invoice again: it won’t be there twice'],
  ]);

  vi.mocked(callXero).mockClear();
  answer({ ok: true, xeroInvoiceId: 'x1', xeroNumber: 'INV-9' });
  // The first call marks the invoice as leaving before it waits for anything, so the second
  // returns at once and the service is called a single time.
  const pushed = Promise.all([sendInvoiceToXero('d_1'), sendInvoiceToXero('d_1')]);
  // The send that set this off marks the invoice sent meanwhile.
  hold(
    'docs',
    lists.docs.map((doc) => ({ ...doc, status: 'sent' })),
  );
  await pushed;
  // The result must be merged into the record as it stands now: writing back the copy taken before
  // the send would lose the new status.
  expect(lists.docs[1]).toMatchObject({
    ...invoice,
    status: 'sent',
    xeroInvoiceId: 'x1',
    xeroNumber: 'INV-9',
    xeroSyncedAt: expect.any(String),
  });
  expect(xeroUnsyncedInvoices()).toHaveLength(1);
  expect(callXero).toHaveBeenCalledTimes(1);

  // The invoice now has a xeroInvoiceId, so sending it again needs a yes first.
  vi.mocked(ask).mockResolvedValue(false);
  await sendInvoiceToXero('d_1');
  expect(callXero).toHaveBeenCalledTimes(1);
});

test('invoices go by themselves only where somebody wants it', async () => {
  // Only an explicit false switches the automatic send off; undefined counts as on.
  BIZ.autoXero = false;
  await autoSendXeroOnIssue(invoice);
  expect(callXero).not.toHaveBeenCalled();

  BIZ.autoXero = undefined;
  hold('docs', [invoice]);
  // This answer comes from the service itself, so it notes the business as not linked, and the
  // failure is dropped silently.
  answer({ error: 'not_connected' }, 409);
  await autoSendXeroOnIssue(invoice);
  expect([lists.docs, vi.mocked(toast).mock.calls]).toEqual([[invoice], []]);
  // A lost connection tells nothing about the link, so the last note decides: silent while not
  // linked, kept with the invoice once noteLink(true) has run.
  vi.mocked(callXero).mockRejectedValue(new TypeError('Failed to fetch'));
  await autoSendXeroOnIssue(invoice);
  expect([lists.docs, vi.mocked(toast).mock.calls]).toEqual([[invoice], []]);
  noteLink(true);
  await autoSendXeroOnIssue(invoice);
  expect(xeroUnsyncedInvoices()).toMatchObject([{ xeroError: 'no answer from Xero' }]);
});
