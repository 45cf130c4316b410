/** What a saved form means for a document's money: the payments behind it and its status. */
import { _localDay, todayStr } from '#core/days';
import { neverLeft, SETTLEMENT, standingPayments } from '#core/document-figures';
import { docTotal, isSettled, shownTotal } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import { CORRECTION, isCharge } from '#core/payment-methods';
import { grouped } from '#core/records';
import type { Doc, Draft, Payment } from '#core/types';
import { _who } from '#data/session';

/**
 * Keeps an invoice's status in line with its money: paid exactly when the money covers the total.
 * Answers what is missing on an invoice that was set to Paid by hand: the caller records it as
 * the payment that it is, and that makes the invoice paid.
 */
export function matchMoney(doc: Draft<Doc>, before: Doc | null): number {
  if (doc.type === 'quote') {
    doc.amountPaid = 0;
  } else {
    if (before?.status === 'paid' && doc.status !== 'paid' && isCovered(doc)) {
      // Turned back, it was paid by mistake: what settled it hasn't come in.
      const last = standingPayments(doc.payments).at(-1);
      doc.amountPaid = last ? toCents(toNumber(doc.amountPaid) - toNumber(last.amount)) : 0;
    }
    matchStatus(doc, before);
  }
  correctPayments(doc, before);

  if (doc.status !== 'paid' || before?.status === 'paid') return 0;
  const missing = toCents(docTotal(doc) - toNumber(doc.amountPaid));
  if (missing > 0) {
    doc.status = before?.status ?? 'draft';
    return missing;
  }
  Object.assign(doc, { paidAt: new Date().toISOString(), paidBy: _who() });
  return 0;
}

/** While an edit leaves the money as good as it was, the status is the person's choice. */
function matchStatus(invoice: Draft<Doc>, before: Doc | null): void {
  const covered = isCovered(invoice);
  if (covered === (before !== null && isCovered(before))) return;
  if (covered) invoice.status = 'paid';
  // Work added to a paid invoice makes it owe again.
  else if (before?.status === 'paid' && invoice.status === 'paid') {
    invoice.status = neverLeft(invoice) ? 'draft' : 'sent';
  }
}

function isCovered(invoice: Doc): boolean {
  const paid = toNumber(invoice.amountPaid);
  return paid > 0 && isSettled(paid, docTotal(invoice));
}

/**
 * Listed payments are never changed: an entry of its own corrects one, on that payment's day. So a
 * payment that never came, or a typing error, leaves no trace in any quarter's income. What comes on top
 * of all that is new money, and counts today.
 */
function correctPayments(doc: Draft<Doc>, before: Doc | null): void {
  const paid = toNumber(doc.amountPaid);
  const more = toCents(paid - toNumber(before?.amountPaid));
  // What had come in before the invoice was written has no day of its own.
  if (more === 0 || !before) return;
  const { payments = [] } = doc;
  const corrections = more > 0 ? givenBack(payments, more) : takenOff(payments, paid);
  const rest = toCents(more - sumOf(corrections));
  if (corrections.length) {
    const entries = corrections.map((entry) => ({ ...entry, id: correctionId(entry, payments) }));
    doc.payments = [...payments.map(corrected), ...entries];
  }
  if (rest <= 0) return;
  // Two people may type the same money in: under one id it's there once.
  const id = isCovered(doc) ? settlementId(doc) : `typed_${payments.length}`;
  const received = { id, amount: rest, date: new Date().toISOString(), method: 'other' };
  doc.payments = [...(doc.payments ?? []), received];
}

/**
 * What takes payments down to what was paid, the latest first. What somebody has entered is more likely
 * wrong than the charge of a card.
 */
function takenOff(payments: readonly Payment[], paid: number): Payment[] {
  const standing = standingPayments(payments);
  // What was paid beyond the listed payments goes first.
  let excess = toCents(sumOf(standing) - paid);
  const corrections: Payment[] = [];
  const byDoubt = standing
    .toReversed()
    .toSorted((one, other) => Number(isCharge(one.method)) - Number(isCharge(other.method)));
  for (const payment of byDoubt) {
    const taken = Math.min(excess, toNumber(payment.amount));
    if (taken > 0) corrections.push({ ...payment, amount: -taken });
    excess = toCents(excess - taken);
  }
  return corrections;
}

/** How much of an amount undoes earlier corrections, or corrects the last payment on its own day. */
function givenBack(payments: readonly Payment[], amount: number): Payment[] {
  let left = amount;
  const corrections: Payment[] = [];
  const each = [...grouped(payments, ({ date, method }) => `${date} ${method}`).values()];
  for (const entries of each) {
    const { date, method } = entries[0]!;
    const sums = entries.map((_, place) => sumOf(entries.slice(0, place + 1)));
    const isOfToday = entries === each.at(-1) && _localDay(date) === todayStr();
    const missing = isOfToday ? left : toCents(Math.max(...sums) - sums.at(-1)!);
    const back = Math.min(left, missing);
    if (back > 0) corrections.push({ date, method, amount: back });
    left = toCents(left - back);
  }
  return corrections;
}

function sumOf(payments: readonly Payment[]): number {
  return payments.reduce((sum, { amount }) => sum + toNumber(amount), 0);
}

/**
 * What settles an invoice comes in once. Two people may note it before they hear of each other: under
 * one id it's one payment.
 */
export function settlementId({ payments = [] }: Doc): string {
  return `${SETTLEMENT}${payments.length}`;
}

/**
 * Two people may correct a payment before they hear of each other: under one id it's one correction.
 * It follows from the payment and from how often that was corrected.
 */
export function correctionId({ date, method }: Payment, payments: readonly Payment[]): string {
  const earlier = payments.filter((entry) => entry.date === date && entry.method === method);
  return `${CORRECTION}${earlier.length}_${date}_${method}`;
}

/**
 * The correction is for this payment: one that settles the invoice later keeps its own entry. The new
 * id is the same wherever the payment is corrected.
 */
function corrected(payment: Draft<Payment>): Draft<Payment> {
  const { id, date, method } = payment;
  return id?.startsWith(SETTLEMENT) ? { ...payment, id: `was_${date}_${method}` } : payment;
}

/** The card payments that a saved form has taken off: the customer has been charged all the same. */
export function forgottenCharges({ payments = [] }: Doc, before: Doc | null): Payment[] {
  const added = payments.slice(before?.payments?.length ?? 0);
  return added.filter(({ amount, method }) => toNumber(amount) < 0 && isCharge(method));
}

/**
 * An approval holds for the price that the customer approved: with another one the quote waits for a
 * new answer, and with the old one again it doesn't.
 */
export function matchApproval(quote: Draft<Doc>, before: Doc | null): void {
  if (quote.type !== 'quote' || quote.invoicedId) return;
  const total = shownTotal(quote);
  if (quote.status === 'approved' && quote.approvedExternal) {
    // Older approvals don't say their price: it's the one that the quote had until now.
    quote.approvedTotal ??= shownTotal(before ?? quote);
    if (quote.approvedTotal !== total) quote.status = 'sent';
  } else if (quote.status === 'sent' && quote.approvedTotal === total) {
    quote.status = 'approved';
    quote.approvedExternal = true;
  }
}
