import type { Expense } from '#core/types';

/** The expense form's state. */
export const expenseDraft = {
  /** The expense that is open in the form, as it was then; null for a new one. */
  opened: null as Expense | null,
  /** What the form said when it opened. */
  shown: {} as Partial<Expense>,
  /** The receipt of a new expense: in the photo queue, and once it's uploaded its address. */
  _pendingReceiptId: null as string | null,
  _pendingReceiptUrl: null as string | null,
};
