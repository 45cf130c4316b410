/**
 * What the rules' tests can't have without a page. It holds for all of them; a test that needs
 * another one, or the real thing, says so itself (`vi.mock`, `vi.unmock`).
 */
import { vi } from 'vitest';

vi.mock('#ui/message-bar', () => ({
  isMessageShown: () => false,
  toast: vi.fn(),
  toastAction: vi.fn(),
}));
vi.mock('#ui/dialogs', () => ({ ask: vi.fn(), tell: vi.fn() }));
vi.mock('#ui/flash-field', () => ({ flashField: vi.fn() }));
