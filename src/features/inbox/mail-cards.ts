/** A mail may bring several orders, each in a PDF of its own, and papers that are none. */
import { grouped } from '#core/records';
import { _digitsOnly, folded } from '#core/text';
import type { ForwardedOrder } from '#core/work-order';
import { isSameHouse } from '#features/customers/customer-matching';
import { onOneLine } from './inbox-row';

/**
 * What the Inbox shows of the orders that wait: a PDF without work in it adds nothing. As long as none
 * of a mail's PDFs is known to have some, one card stands for the mail, and its text is the order.
 */
export function cardsOf(orders: readonly ForwardedOrder[]): ForwardedOrder[] {
  return mailsOf(orders).flatMap((mail) => {
    const standIn = mail.find(isBeingRead) ?? mail[0]!;
    return isWhole(mail) ? standIn : mail.filter(isKnown);
  });
}

/** Where a part has been used or dismissed, somebody has dealt with the mail already. */
function isWhole(mail: readonly ForwardedOrder[]): boolean {
  return !mail.some(isKnown) && mail.length === mail[0]!.mailParts;
}

/** Papers beside the orders: nobody will ever use or dismiss them. */
export function papersBeside(orders: readonly ForwardedOrder[]): ForwardedOrder[] {
  return mailsOf(orders)
    .filter((mail) => !isWhole(mail) && !mail.some(isBeingRead))
    .flatMap((mail) => mail.filter((order) => !isKnown(order)));
}

/** What goes with a card: the whole mail, if it stands for that. */
export function partsOf(card: ForwardedOrder, orders: readonly ForwardedOrder[]): ForwardedOrder[] {
  return isKnown(card) ? [card] : orders.filter(({ mailId }) => mailId === card.mailId);
}

/** The newest mail that answers this order: it may be off, or somewhere else. */
export function answerTo(
  order: ForwardedOrder,
  mails: readonly ForwardedOrder[],
): ForwardedOrder | undefined {
  const place = ({ rowId }: ForwardedOrder) => Number(rowId);
  const answers = mails.filter(
    (later) =>
      later.isAnswer &&
      place(later) > place(order) &&
      later.mailId !== order.mailId &&
      isSameOrder(order, later),
  );
  return answers.toSorted((one, other) => place(other) - place(one))[0];
}

/** By the first thing that both mails tell: the order's number, where the work is, the subject. */
function isSameOrder(one: ForwardedOrder, other: ForwardedOrder): boolean {
  const isTheirs =
    folded(one.from) === folded(other.from) ||
    isSameHouse(one.full.senderEmail, other.full.senderEmail);
  if (!isTheirs) return false;
  const marks = ({ full, sites, subject }: ForwardedOrder) =>
    [[_digitsOnly(full.orderNo)], sites.map(onOneLine), [folded(subject)]].map((said) =>
      said.filter(Boolean),
    );
  const own = marks(one);
  const others = marks(other);
  const place = own.findIndex((said, at) => said.length > 0 && others[at]!.length > 0);
  return own[place]?.some((said) => others[place]!.includes(said)) ?? false;
}

function mailsOf(orders: readonly ForwardedOrder[]): ForwardedOrder[][] {
  return [...grouped(orders, ({ mailId }) => mailId).values()];
}

function isBeingRead({ pdfState }: ForwardedOrder): boolean {
  return pdfState === 'reading';
}

/** Work, or what may be some: a PDF that couldn't be read keeps its card. */
function isKnown({ hasPdf, pdfState }: ForwardedOrder): boolean {
  return !hasPdf || (pdfState !== '' && pdfState !== 'reading');
}
