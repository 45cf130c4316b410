/*
 * Checks that disconnecting reports what the service really answered, forgets failed invoices only
 * on success, and sends nothing without consent. The backend, the dialog and the message bar are
 * mocked, while the lists and the link's own code run for real.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { sbFetch } from '#data/backend-client';
import { hold } from '#data/lists';
import { ask } from '#ui/dialogs';
import { toast } from '#ui/message-bar';
import { xeroDisconnect, xeroUnsyncedInvoices } from './accounting-link';

vi.mock('#data/backend-client', () => ({ sbFetch: vi.fn(), sbHeaders: () => ({}) }));
// The dialog agrees by default, so only the last test has to override it.
vi.mock('#ui/dialogs', () => ({ ask: vi.fn(async () => true) }));
vi.mock('#ui/message-bar', () => ({ toast: vi.fn() }));

beforeEach(() => {
  vi.clearAllMocks();
  // The settings screen isn't there.
  vi.stubGlobal('document', { getElementById: () => null });
});

test.each<[string, () => Promise<Response>, string]>([
  ['agrees', async () => Response.json({ connected: false }), 'Xero disconnected'],
  [
    'refuses',
    async () => Response.json({ error: 'unauthorized' }, { status: 403 }),
    'Couldn’t disconnect',
  ],
  [
    'can’t be reached',
    () => Promise.reject(new TypeError('Failed to fetch')),
    'Couldn’t disconnect',
  ],
])('when the service %s, disconnecting it says so', async (_how, answer, message) => {
  vi.mocked(sbFetch).mockImplementation(answer);
  // An error without a xeroInvoiceId is what makes an invoice count as unsynced.
  hold('docs', [{ id: 'd_1', number: 'INV-001', type: 'invoice', xeroError: 'no connection' }]);
  await xeroDisconnect();
  // The status check that follows uses the same mocked answer, and must not add a message of its
  // own.
  expect(toast).toHaveBeenCalledExactlyOnceWith(message);
  expect(xeroUnsyncedInvoices()).toHaveLength(message === 'Xero disconnected' ? 0 : 1);
});

test('nothing is disconnected before the owner has agreed', async () => {
  vi.mocked(ask).mockResolvedValueOnce(false);
  await xeroDisconnect();
  expect(sbFetch).not.toHaveBeenCalled();
});
