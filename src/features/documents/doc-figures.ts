import { addDays, todayStr } from '#core/days';
import { docTotal, isSettled } from '#core/money';
import { toCents, toNumber } from '#core/numbers';
import type { Doc, LineItem, Payment } from '#core/types';

/** What the customer's copies of a document say of it: its days and what is still owing. */

/**
 * What a document calls itself. By 'Tax Invoice' a customer claims the GST back; without GST nobody
 * may write that.
 */
export function kindOf({ type, gst }: Doc): 'Quote' | 'Tax Invoice' | 'Invoice' {
  if (type !== 'invoice') return 'Quote';
  return gst === '10' ? 'Tax Invoice' : 'Invoice';
}

/** Half of what a quote comes to by now, where one is asked for; 0 otherwise. */
export function depositOf(doc: Doc): number {
  return doc.type === 'quote' && doc.depositRequired ? toCents(docTotal(doc) / 2) : 0;
}

export function issueDay(doc: Doc): string {
  return doc.date || todayStr();
}

export function dueDay(doc: Doc): string {
  return doc.dueDate || addDays(issueDay(doc), 7);
}

export function isPaidInvoice(doc: Doc, total: number): boolean {
  if (doc.type !== 'invoice') return false;
  return doc.status === 'paid' || (total > 0 && isSettled(toNumber(doc.amountPaid), total));
}

/**
 * What is left to pay; below zero when too much was paid. An invoice that was marked paid by hand
 * may have recorded less than its total and still owes nothing.
 */
export function balanceDue(doc: Doc, total: number): number {
  const balance = toCents(total - toNumber(doc.amountPaid));
  return isPaidInvoice(doc, total) ? Math.min(balance, 0) : balance;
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

/** '95.00', or '0.1234' where a cent is too much for one: the amount for many has to follow. */
export function unitPrice({ price }: LineItem, currency = ''): string {
  const amount = toNumber(price);
  const digits = Math.abs(amount)
    .toFixed(4)
    .replace(/0{1,2}$/, '');
  return `${amount < 0 ? '-' : ''}${currency}${digits}`;
}

/** What a bundle's customer reads: the scope in somebody's own words, else its lines. */
export function scopeOf({ scope, items = [] }: Doc): string[] {
  const text = String(scope ?? '').trim();
  return text ? [text] : items.map(scopeLine);
}

/** A line of a bundle, which shows no prices: '3× Downlight'. */
export function scopeLine(item: LineItem): string {
  const quantity = toNumber(item.qty);
  return `${quantity === 0 || quantity === 1 ? '' : `${quantity}× `}${item.desc ?? ''}`;
}
