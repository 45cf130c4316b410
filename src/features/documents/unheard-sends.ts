/** Documents that somebody has changed before they heard that the customer has them. */
import { dollars, shownTotal } from '#core/money';
import { changedAt } from '#core/record-versions';
import type { Doc } from '#core/types';
import { find } from '#data/records';
import { sbUser } from '#data/session';
import { tell } from '#ui/dialogs';
import { toastAction } from '#ui/message-bar';
import { viewDoc } from './doc-viewer';
import { askedAt } from './sent-mark';

/** Names invoices that a pull has put back to what went out; `before` are the changed ones as they were. */
export function sendsPulled(before: readonly Doc[]): void {
  for (const was of before) {
    const doc = find('docs', was.id);
    if (doc?.type !== 'invoice' || !doc.sentAt || doc.sentAt === was.sentAt) continue;
    const sentAt = changedAt(doc, 'sentAt');
    const isDropped = askedAt(was) > (doc.sentAsOf ?? sentAt);
    if (!isDropped || !mayBeOurs(was) || shownTotal(doc) === shownTotal(was)) continue;
    const total = dollars(shownTotal(doc));
    const how = askedAt(was) > sentAt ? 'before you changed it' : 'without your change';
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

/** The customer has a document as it was when it was `sent`. True when that needs a word. */
export function tellSent(doc: Doc, sent: Doc): boolean {
  const total = shownTotal(sent);
  if (shownTotal(doc) === total) return false;
  const text = `${doc.number} has gone out meanwhile, at ${dollars(total)}. Send it again.`;
  toastAction(text, 'Open', () => viewDoc(doc.id), { stays: true });
  return true;
}
