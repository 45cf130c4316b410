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
/** The send settles these with its customer. For the same one, whoever corrects them knows better. */
const CORRECTED = ['phone', 'siteAddress'] as const;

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
  if (was.customerId === doc.customerId && was.customerName === doc.customerName) {
    for (const path of CORRECTED) {
      if (isPassedOver(was, path, doc)) amend('docs', doc.id, { [path]: was[path] });
    }
  }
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
  const { id, number, status, sentTotal, invoicedId } = doc;
  if (was.status === 'approved' && status === 'sent' && isPassedOver(was, 'status', doc)) {
    if (shownTotal(was) === shownTotal(doc)) amend('docs', id, { status: 'approved' });
    else tellOtherPrice(doc, shownTotal(was));
  }
  const isChanged = ASKED.some((path) => isUnheard(was, path, doc)) && mayBeOurs(was);
  if (!isChanged || sentTotal === shownTotal(doc) || invoicedId || status === 'cancelled') return;
  void tell(`${number} has gone out without your change. Send it again.`);
}

/** Whether it was the send that undid a change here, and nobody who has heard of it since. */
function isPassedOver(was: Doc, path: string, doc: Doc): boolean {
  // An earlier send from here has set it as well, without changing it.
  const isChanged = changedAt(was, path) > changedAt(was, 'sentAt');
  const isSettled = changedAt(doc, path) === changedAt(doc, 'sentAt');
  return isChanged && isSettled && isUnheard(was, path, doc);
}

/**
 * What this device has only heard of is news for whoever changed it. The line of an expense doesn't sign its
 * document.
 */
function mayBeOurs({ _by, items = [] }: Doc): boolean {
  const people = [_by, ...items.map(({ fromExpense }) => find('exps', fromExpense)?._by)];
  return !_by || people.includes(sbUser() ?? '');
}
