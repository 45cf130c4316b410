/** Documents that somebody has changed before they heard that the customer has them. */
import { dollars, shownTotal } from '#core/money';
import { changedAt, isUnheard } from '#core/record-versions';
import type { Doc } from '#core/types';
import { amend, find } from '#data/records';
import { sbUser } from '#data/session';
import { tell } from '#ui/dialogs';
import { tellOtherPrice } from './approvals';

/** What the total comes from. */
const ASKED = ['items', 'gst'];

/** Documents that a pull has shown to have gone out; `before` are the changed ones as they were. */
export function sendsPulled(before: readonly Doc[]): void {
  for (const was of before) {
    const doc = find('docs', was.id);
    if (!doc?.sentAt || doc.sentAt === was.sentAt) continue;
    if (doc.type === 'invoice') invoicePulled(was, doc);
    else quotePulled(was, doc);
  }
}

/** An invoice is put back to what went out. Whoever has sent it themselves has asked for it as it was. */
function invoicePulled(was: Doc, doc: Doc): void {
  const asked = [...ASKED, 'sentAt'];
  const isDropped = asked.some((path) => isUnheard(was, path, doc));
  if (!isDropped || !mayBeOurs(was) || shownTotal(doc) === shownTotal(was)) return;
  const total = dollars(shownTotal(doc));
  const isLater = asked.some((path) => changedAt(was, path) > changedAt(doc, 'sentAt'));
  const how = isLater ? 'before you changed it' : 'without your change';
  void tell(`${doc.number} had gone out at ${total} ${how}. It stands as it was sent.`);
}

/** A quote keeps what was changed and agreed meanwhile, which its customer hasn't got. */
function quotePulled(was: Doc, doc: Doc): void {
  const { id, number, status, invoicedId } = doc;
  if (was.status === 'approved' && status === 'sent' && isUnheard(was, 'status', doc)) {
    if (shownTotal(was) === shownTotal(doc)) amend('docs', id, { status: 'approved' });
    else tellOtherPrice(doc, shownTotal(was));
  }
  // Of two changes to one price only the later one is still to go.
  const isMissing = ASKED.some((path) => [was, doc].every((one) => isUnheard(one, path, doc)));
  if (!isMissing || !mayBeOurs(was) || invoicedId || status === 'cancelled') return;
  void tell(`${number} has gone out without your change. Send it again.`);
}

/**
 * What this device has only heard of is news for whoever changed it. The line of an expense doesn't sign its
 * document.
 */
function mayBeOurs({ _by, items = [] }: Doc): boolean {
  const people = [_by, ...items.map(({ fromExpense }) => find('exps', fromExpense)?._by)];
  return !_by || people.includes(sbUser() ?? '');
}
