/** Invoices that somebody has changed before they heard that the customer has them. */
import { dollars, shownTotal } from '#core/money';
import { changedAt } from '#core/record-versions';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { tell } from '#ui/dialogs';

/** Names those that a pull has put back to what went out; `before` are the changed documents as they were. */
export function sendsPulled(before: readonly Doc[]): void {
  for (const was of before) {
    const doc = find('docs', was.id);
    if (doc?.type !== 'invoice' || !doc.sentAt || doc.sentAt === was.sentAt) continue;
    const sentAt = changedAt(doc, 'sentAt');
    const isDropped = ['items', 'gst'].some((asked) => changedAt(was, asked) > sentAt);
    if (!isDropped || shownTotal(doc) === shownTotal(was)) continue;
    const total = dollars(shownTotal(doc));
    void tell(
      `${doc.number} had gone out at ${total} before you changed it. It stands as it was sent.`,
    );
  }
}
