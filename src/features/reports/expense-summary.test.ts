/*
 * Runs the expense summary export with the phone's file functions and the PDF saving mocked, while
 * the PDF itself is really built. Each case makes one step fail or succeed and checks the exact
 * list of messages shown, so a second message for the same failure would be noticed.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { shareWritten, writeOnPhone } from '#platform/phone-files';
import { savePdf } from '#services/pdf-file';
import { toast } from '#ui/message-bar';
import { exportExpenseSummary } from './expense-summary';

vi.mock('#platform/phone-files', () => ({ writeOnPhone: vi.fn(), shareWritten: vi.fn() }));
vi.mock('#services/pdf-file', () => ({ savePdf: vi.fn(), phoneFileOf: vi.fn() }));

beforeEach(() => {
  // A reset, not just a clearing, because a rejection set up by one case would otherwise carry
  // over into the next.
  vi.resetAllMocks();
  vi.mocked(writeOnPhone).mockResolvedValue('');
});

// A null message means silence: after sharing from a phone nothing more is said.
test.each<[what: string, prepare: () => void, message: string | null]>([
  ['is saved', () => {}, 'Expense summary saved'],
  [
    'cannot be saved',
    () => vi.mocked(savePdf).mockRejectedValue(new Error('no room')),
    'PDF error: no room',
  ],
  [
    'cannot be written on a phone',
    () => vi.mocked(writeOnPhone).mockRejectedValue(new Error('no room')),
    'File error: no room',
  ],
  [
    'cannot be shared from a phone',
    () => {
      vi.mocked(writeOnPhone).mockResolvedValue('file://summary');
      vi.mocked(shareWritten).mockRejectedValue(new Error('no app'));
    },
    'Share error: no app',
  ],
  ['is shared from a phone', () => vi.mocked(writeOnPhone).mockResolvedValue('file://x'), null],
])('a summary that %s says so', async (_what, prepare, message) => {
  prepare();
  await exportExpenseSummary(2025);
  expect(vi.mocked(toast).mock.calls).toEqual(message ? [[message]] : []);
  if (message === 'Expense summary saved') {
    expect(savePdf).toHaveBeenCalledWith(
      expect.objectContaining({ name: 'Expense-Summary-FY2025-2026.pdf' }),
    );
  }
});
