import { addDays, todayStr } from './days';
import { docTotal, hasGst, isSettled, shownTotal } from './money';
import { toCents, toNumber } from './numbers';
import type { Doc, Payment } from './types';

/**
 * What a quote or invoice comes to for its customer: its days, its deposit and what is still owing.
 * Screens, e-mails, PDFs and the customer's own pages all ask here.
 */

/**
 * What a document calls itself. By 'Tax Invoice' a customer claims the GST back; without GST nobody
 * may write that.
 */
export function kindOf(doc: Doc): 'Quote' | 'Tax Invoice' | 'Invoice' {
  if (doc.type !== 'invoice') return 'Quote';
  return hasGst(doc) ? 'Tax Invoice' : 'Invoice';
}

/** Half of what a quote comes to by now, where one is asked for; 0 otherwise. */
export function depositOf(doc: Partial<Doc>): number {
  return doc.type === 'quote' && doc.depositRequired ? toCents(docTotal(doc) / 2) : 0;
}

export function issueDay(doc: Partial<Doc>): string {
  return doc.date || todayStr();
}

export function dueDay(doc: Partial<Doc>): string {
  return doc.dueDate || addDays(issueDay(doc), 7);
}

/** Also a draft may have: somebody has edited it elsewhere since. */
export function hasGoneOut({ status = 'draft', sentAt }: Partial<Doc>): boolean {
  return status !== 'draft' || Boolean(sentAt);
}

/**
 * Whether its customer can't have it, also where it's paid: nobody has sent it or marked it as sent, and without a
 * link there is no PDF of it.
 */
export function neverLeft({ sentAt, payToken, _log = [] }: Partial<Doc>): boolean {
  return !sentAt && !payToken && !_log.some(({ f, n }) => f === 'status' && n === 'sent');
}

export function isPaidInvoice(doc: Partial<Doc>): boolean {
  if (doc.type !== 'invoice') return false;
  const total = docTotal(doc);
  return doc.status === 'paid' || (total > 0 && isSettled(toNumber(doc.amountPaid), total));
}

/**
 * What is left to pay; below zero when too much was paid. An invoice that was marked paid by hand
 * may have recorded less than its total and still owes nothing.
 */
export function balanceDue(doc: Partial<Doc>): number {
  // Rounded first: half a cent of the total is nothing that anybody could pay.
  const balance = toCents(shownTotal(doc) - toNumber(doc.amountPaid));
  return isPaidInvoice(doc) ? Math.min(balance, 0) : balance;
}

/** What is still to come in; 0 when too much was paid. */
export function owingOn(doc: Partial<Doc>): number {
  return Math.max(0, balanceDue(doc));
}

/** How the id of a payment begins that settled its invoice. */
export const SETTLEMENT = 'rest_';

/** What is left of each payment after its corrections. */
export function standingPayments(payments: readonly Payment[] = []): Payment[] {
  const standing = new Map<string, Payment>();
  for (const { date, method, amount } of payments) {
    const key = `${date} ${method}`;
    const sum = toCents(toNumber(standing.get(key)?.amount) + toNumber(amount));
    standing.set(key, { date, method, amount: sum });
  }
  return [...standing.values()].filter(({ amount }) => toNumber(amount) > 0);
}

/** The payments as the customer knows them: a mistake and what took it back are no payments. */
export function paymentsMade({ payments = [] }: Doc): readonly Payment[] {
  const isCorrected = payments.some(({ amount }) => toNumber(amount) < 0);
  return isCorrected ? standingPayments(payments) : payments;
}
