/** Documents that somebody has changed before they heard that the customer has them. */
import { dollars, shownTotal } from '#core/money';
import { changedAt, isUnheard } from '#core/record-versions';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { sbUser } from '#data/session';
import { tell } from '#ui/dialogs';

/** What the total comes from. Whoever has sent it themselves has asked for that as it was. */
const ASKED = ['items', 'gst', 'sentAt'];

/** Names invoices that a pull has put back to what went out; `before` are the changed ones as they were. */
export function sendsPulled(before: readonly Doc[]): void {
  for (const was of before) {
    const doc = find('docs', was.id);
    if (doc?.type !== 'invoice' || !doc.sentAt || doc.sentAt === was.sentAt) continue;
    const isDropped = ASKED.some((asked) => isUnheard(was, asked, doc));
    if (!isDropped || !mayBeOurs(was) || shownTotal(doc) === shownTotal(was)) continue;
    const total = dollars(shownTotal(doc));
    const isLater = ASKED.some((asked) => changedAt(was, asked) > changedAt(doc, 'sentAt'));
    const how = isLater ? 'before you changed it' : 'without your change';
    void tell(`${doc.number} had gone out at ${total} ${how}. It stands as it was sent.`);
  }
}

/**
 * What this device has only heard of is news for whoever changed it. The line of an expense doesn't sign its
 * document.
 */
function mayBeOurs({ _by, items = [] }: Doc): boolean {
  const people = [_by, ...items.map(({ fromExpense }) => find('exps', fromExpense)?._by)];
  return !_by || people.includes(sbUser() ?? '');
}
